using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Tracing;
using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Minigames.Bubbles;
using Kestry.Vellox.Minigames.FlightShow;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Tests;

/// <summary>
/// A child of three: a whole hand near whatever catches the eye, drags, double taps, and no patience. Wherever she is, something sounds, speaks or
/// goes where she wants before she gives up.
/// </summary>
[Trait("Length", "Long")]
public sealed class RandomTouchTests : IDisposable
{
    private const float Patience = 5, PlayingTime = 60;
    private const float Reach = 200;                        // pixels from what she means

    private readonly Play play = new();
    private Random whim = new(0);
    private readonly HashSet<AudioSource> sounding = [];
    private readonly Queue<string> lately = [];
    private double answered;
    private readonly Dictionary<Transform, Vector3> seen = [];

    public void Dispose() => play.Dispose();

    private static ICharacter? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter;

    [Theory, InlineData("first visit", 3), InlineData("new start", 3), InlineData("bubbles", 44), InlineData("choosing figures", 5), InlineData("drawing figures", 6), InlineData("gathering", 3), InlineData("room", 4), InlineData("room", 5), InlineData("first time in the room", 3), InlineData("first time in the room", 4)]
    public void Nobody_touches_for_long_without_an_answer(string where, int seed)
    {
        whim = new(seed);
        Come(where);
        answered = Clock.Time;
        for (double end = Clock.Time + PlayingTime; Clock.Time < end;) Touch();
    }

    private void Come(string where)
    {
        if (where == "first visit")
        {
            Preferences.Set("Intro_WasShown", 1);
            play.Begin();
            play.AwaitScreen("LandingPage");
            play.Tap("Play");
            play.Arrive("SaltmereBay");
            // After the flight over the town.
            play.StepUntil(static () => Objects.FindFirst<FtuxNavigatableProp>() is { } mat && mat.Transform.FindBelow("Arrow")!.Object.Get<SpriteRenderer>()!.Color.A == 1, seconds: 25);
            return;
        }
        if (where.EndsWith("room", StringComparison.Ordinal))
        {
            play.Start();
            CoreServices.Get<IFtuxService>()!.SetDollhouseFtuxCompleted(where == "room");
            play.Tap("Play");
            play.Arrive("SaltmereBay");
            play.Travel("CrystalLumenhall");
            return;
        }
        play.StartIn(where == "gathering" ? "NimbrelHeights" : "SaltmereBay");
        if (where == "new start") return;
        play.Tap("Tansy");
        play.StepUntil(static () => Friend?.SceneObject is not null);
        switch (where)
        {
            case "bubbles":
                GoTo(new(13.6f, 0, -4.4f));
                play.StepUntil(static () => Objects.FindActive<BubbleMakerMachine>().Length == 1);
                play.StepFor(2);
                GoTo(Objects.FindActive<BubbleMakerProximityHotspot>().Single().Transform.Position + new Vector3(-0.5f, 0, -0.2f));
                play.StepUntil(static () => Objects.FindActive<BubbleDisk>().Length > 0);
                break;
            case "gathering":
                play.StepUntil(static () => Objects.FindActive<GatherNpcSpotHandler>().Length == 2, seconds: 15);
                var asking = Objects.FindActive<GatherNpcSpotHandler>().Single(static asker => asker.ThemeData.IsTimed).NPCSpot!.NpcReference!;
                GoTo(asking.Position + asking.Forward * 1.3f);
                play.StepFor(6);
                break;
            default:
                GoTo(Objects.FindActive<MinigameHotspot>().Single().Transform.Position);
                play.AwaitScreen("FlightShow");
                play.StepUntil(static () => Objects.FindActive<MoveSelectionHandler>().Any());
                play.StepFor(1);
                if (where == "choosing figures") return;
                foreach (var token in (string[])["Upper1", "Upper3", "Upper4"]) play.Tap(token);
                play.StepFor(0.6f);
                play.Tap("Button");
                play.StepUntil(static () => Objects.FindActive<TimerMeter>().Any(), seconds: 20);
                break;
        }
    }

    private void GoTo(Vector3 place)
    {
        Friend!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(place);
        play.Step(3);
    }

    // ---- What she does ----

    private void Touch()
    {
        var at = FindAim();
        switch (whim.Next(4))
        {
            case 0:
                Note("drags from", at);
                play.Hand.Press(at);
                for (int i = 0; i < 12; i++)
                {
                    play.Hand.Move(at += new Vector2(whim.Next(-25, 26), whim.Next(-25, 26)));
                    Pass(1 / 30f);
                }
                play.Hand.Lift();
                break;
            case 1:
                Note("taps twice at", at);
                play.Hand.Tap(at);
                Pass(0.15f);
                play.Hand.Tap(at);
                break;
            default:
                Note("taps at", at);
                play.Hand.Tap(at);
                break;
        }
        Pass(0.2f + whim.NextSingle() * 0.6f);
    }

    /// <summary>Somewhere around a thing that catches the eye.</summary>
    private Vector2 FindAim()
    {
        List<SceneObject> things =
        [
            .. Find<CharacterButton>(), .. Find<BubbleDisk>(), .. Find<Kestry.UI.Components.UIButton>(), .. Find<TracingHandler>(), .. Find<GatherItemController>(), .. Find<KUICarouselItem>(), .. Find<EditModeProp>(),
            .. Find<FtuxDollhouseUIHintPointer>()
        ];
        var size = Display.Main.RenderingSize;
        var middle = things.Count > 0 && ScreenBounds.Of(things[whim.Next(things.Count)]) is { } spot ? spot.Middle : size / 2;
        return Vector2.Clamp(middle + new Vector2(whim.NextSingle() * 2 - 1, whim.NextSingle() * 2 - 1) * Reach, Vector2.One, size - Vector2.One);

        static IEnumerable<SceneObject> Find<T>() where T : Component => Objects.FindActive<T>().Select(static thing => thing.Object);
    }

    private void Note(string what, Vector2 at)
    {
        lately.Enqueue($"{Clock.Time:0.0} s: {what} {at:0}, {Kestry.TouchInput.TouchManager.Instance.FindFirst(at)?.Name}");
        if (lately.Count > 12) lately.Dequeue();
    }

    // ---- What comes of it ----

    private void Pass(float seconds)
    {
        for (double end = Clock.Time + seconds; Clock.Time < end;)
        {
            play.Step(delta: 1 / 30f);
            if (IsAnswered() || Game.IsCovered || FlowManager.Instance.IsBusy) answered = Clock.Time;
            if (Clock.Time - answered > Patience) Assert.Fail($"nothing has answered her for {Patience} s, on {FlowManager.Instance.CurrentView?.Name}:\n{string.Join('\n', lately)}");
        }
    }

    private bool IsAnswered()
    {
        bool isAnswered = false;
        // What the place sounds like by itself stands in the world; music and ambience never end.
        foreach (var source in AudioManager.Instance.Object.GetAll<AudioSource>())
            if (!source.IsPlaying) sounding.Remove(source);
            else if (sounding.Add(source) && !source.Loop) isAnswered = true;
        isAnswered |= HasChanged(Friend?.SceneObject?.Transform, static friend => friend.VisualPosition);
        isAnswered |= HasChanged(Camera.Main?.Transform, static view => view.VisualPosition);             // it flies over the town, or goes along
        isAnswered |= HasChanged(Objects.Find("Sheet(Clone)")?.Transform.FindBelow("Star"), static star => star.VisualPosition);
        isAnswered |= HasChanged(Objects.Find("FlightShow")?.InChildren<SkinnedRenderer>()?.Transform.Parent, static flying => flying.VisualPosition);
        foreach (var asked in (string[])["Stay", "Button"]) isAnswered |= HasChanged(Objects.Find(asked)?.Transform, static button => Vector3.Transform(Vector3.UnitY, button.VisualRotation) * 3);
        foreach (var figure in Objects.FindActive<MoveTrayItem>()) isAnswered |= HasChanged(figure.Transform, static figure => figure.WorldScale / figure.Parent!.WorldScale * 2);
        return isAnswered;
    }

    private bool HasChanged(Transform? thing, Func<Transform, Vector3> look)
    {
        if (thing is null || seen.TryGetValue(thing, out var before) && Vector3.Distance(look(thing), before) < 0.2f) return false;
        seen[thing] = look(thing);
        return true;
    }
}
