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
/// Plays like a child of three: touches with the whole hand near anything that catches the eye, drags, double taps, and
/// has no patience. In every view, the game has to respond with a sound, a voiceover or a movement before the child
/// gives up.
/// </summary>
[Trait("Process", "2")]
public sealed class RandomTouchTests : IDisposable
{
    private const float ResponseTimeout = 5, PlayingTime = 60;
    private const float MaxAimError = 200;                        // in pixels

    private readonly Play _play = new();
    private Random _random = new(0);
    private readonly HashSet<AudioSource> _playingSources = [];
    private readonly Queue<string> _recentTouches = [];
    private double _lastResponseTime;
    private readonly Dictionary<Transform, Vector3> _lastValues = [];

    public void Dispose() => _play.Dispose();

    private static ICharacter? Character => CoreServices.Get<ICharactersService>()?.ActiveCharacter;

    [Theory, InlineData("first visit", 3), InlineData("new start", 3), InlineData("bubbles", 44), InlineData("choosing figures", 5), InlineData("drawing figures", 6), InlineData("gathering", 3), InlineData("room", 4), InlineData("room", 5), InlineData("first time in the room", 3), InlineData("first time in the room", 4)]
    public void Random_touches_get_a_response_within_five_seconds(string where, int seed)
    {
        _random = new(seed);
        Enter(where);
        _lastResponseTime = Clock.Time;
        for (double end = Clock.Time + PlayingTime; Clock.Time < end;) Touch();
    }

    private void Enter(string where)
    {
        if (where == "first visit")
        {
            Preferences.Set("Intro_WasShown", 1);
            _play.Begin();
            _play.AwaitView("LandingPage");
            _play.Tap("Play");
            _play.Arrive("SaltmereBay");
            // Wait until the flight over the town is over.
            _play.StepUntil(
                static () => Objects.FindFirst<FtuxNavigatableProp>() is { } mat
                    && mat.Transform.FindBelow("Arrow")!.Object.Get<SpriteRenderer>()!.Color.A == 1,
                seconds: 25);
            return;
        }
        if (where.EndsWith("room", StringComparison.Ordinal))
        {
            _play.Start();
            CoreServices.Get<IFtuxService>()!.SetDollhouseFtuxCompleted(where == "room");
            _play.Tap("Play");
            _play.Arrive("SaltmereBay");
            _play.Travel("CrystalLumenhall");
            return;
        }
        _play.StartIn(where == "gathering" ? "NimbrelHeights" : "SaltmereBay");
        if (where == "new start") return;
        _play.Tap("Tansy");
        _play.StepUntil(static () => Character?.SceneObject is not null);
        switch (where)
        {
            case "bubbles":
                _play.EnterBubbles();
                break;
            case "gathering":
                _play.StepUntil(static () => Objects.FindActive<GatherNpcSpotHandler>().Length == 2, seconds: 15);
                var questGivers = Objects.FindActive<GatherNpcSpotHandler>();
                var questGiver = questGivers.Single(static spot => spot.ThemeData.IsTimed).NPCSpot!.NpcReference!;
                MoveTo(questGiver.Position + questGiver.Forward * 1.3f);
                _play.StepFor(6);
                break;
            default:
                _play.EnterFlightShow();
                _play.StepUntil(static () => Objects.FindActive<MoveSelectionHandler>().Any());
                _play.StepFor(1);
                if (where == "choosing figures") return;
                foreach (var token in (string[])["Upper1", "Upper3", "Upper4"]) _play.Tap(token);
                _play.StepFor(0.6f);
                _play.Tap("Button");
                _play.StepUntil(static () => Objects.FindActive<TimerMeter>().Any(), seconds: 20);
                break;
        }
    }

    private void MoveTo(Vector3 position)
    {
        Character!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(position);
        _play.Step(3);
    }

    // ---- Touches ----

    private void Touch()
    {
        var point = FindAim();
        switch (_random.Next(4))
        {
            case 0:
                Record("drags from", point);
                _play.Hand.Press(point);
                for (int i = 0; i < 12; i++)
                {
                    _play.Hand.Move(point += new Vector2(_random.Next(-25, 26), _random.Next(-25, 26)));
                    Wait(1 / 30f);
                }
                _play.Hand.Lift();
                break;
            case 1:
                Record("taps twice at", point);
                _play.Hand.Tap(point);
                Wait(0.15f);
                _play.Hand.Tap(point);
                break;
            default:
                Record("taps at", point);
                _play.Hand.Tap(point);
                break;
        }
        Wait(0.2f + _random.NextSingle() * 0.6f);
    }

    /// <summary>Returns a point near an object that catches the eye.</summary>
    private Vector2 FindAim()
    {
        List<SceneObject> targets =
        [
            .. Find<CharacterButton>(), .. Find<BubbleDisk>(), .. Find<Kestry.UI.Components.UIButton>(), .. Find<TracingHandler>(), .. Find<GatherItemController>(), .. Find<KUICarouselItem>(), .. Find<EditModeProp>(),
            .. Find<FtuxDollhouseUIHintPointer>()
        ];
        var size = Display.Main.RenderingSize;
        var target = targets.Count > 0 ? ScreenBounds.Of(targets[_random.Next(targets.Count)]) : null;
        var middle = target?.Middle ?? size / 2;
        var aimError = new Vector2(_random.NextSingle() * 2 - 1, _random.NextSingle() * 2 - 1) * MaxAimError;
        return Vector2.Clamp(middle + aimError, Vector2.One, size - Vector2.One);

        static IEnumerable<SceneObject> Find<T>() where T : Component =>
            Objects.FindActive<T>().Select(static component => component.Object);
    }

    private void Record(string action, Vector2 point)
    {
        var touched = Kestry.TouchInput.TouchManager.Instance.FindFirst(point)?.Name;
        _recentTouches.Enqueue($"{Clock.Time:0.0} s: {action} {point:0}, {touched}");
        if (_recentTouches.Count > 12) _recentTouches.Dequeue();
    }

    // ---- Responses ----

    private void Wait(float seconds)
    {
        for (double end = Clock.Time + seconds; Clock.Time < end;)
        {
            _play.Step(delta: 1 / 30f);
            if (HasResponse() || Game.IsCovered || FlowManager.Instance.IsBusy) _lastResponseTime = Clock.Time;
            if (Clock.Time - _lastResponseTime <= ResponseTimeout) continue;
            var view = FlowManager.Instance.CurrentView?.Name;
            Assert.Fail($"no response for {ResponseTimeout} s in view {view}:\n{string.Join('\n', _recentTouches)}");
        }
    }

    private bool HasResponse()
    {
        bool hasResponse = false;
        // Checks only the sources of the audio manager: other sounds in the stage play without a touch. Music and
        // ambience are loops, and don't count.
        foreach (var source in AudioManager.Instance.Object.GetAll<AudioSource>())
            if (!source.IsPlaying) _playingSources.Remove(source);
            else if (_playingSources.Add(source) && !source.Loop) hasResponse = true;
        hasResponse |= HasChanged(Character?.SceneObject?.Transform, static character => character.VisualPosition);
        // The camera flies over the town, or follows the character.
        hasResponse |= HasChanged(Camera.Main?.Transform, static view => view.VisualPosition);
        hasResponse |= HasChanged(Objects.Find("Sheet(Clone)")?.Transform.FindBelow("Star"), static star => star.VisualPosition);
        var flying = Objects.Find("FlightShow")?.InChildren<SkinnedRenderer>()?.Transform.Parent;
        hasResponse |= HasChanged(flying, static character => character.VisualPosition);
        foreach (var name in (string[])["Stay", "Button"])
            hasResponse |= HasChanged(Objects.Find(name)?.Transform, static button =>
                Vector3.Transform(Vector3.UnitY, button.VisualRotation) * 3);
        foreach (var figure in Objects.FindActive<MoveTrayItem>())
            hasResponse |= HasChanged(figure.Transform, static item => item.WorldScale / item.Parent!.WorldScale * 2);
        return hasResponse;
    }

    private bool HasChanged(Transform? transform, Func<Transform, Vector3> getValue)
    {
        if (transform is null) return false;
        bool hasOldValue = _lastValues.TryGetValue(transform, out var before);
        if (hasOldValue && Vector3.Distance(getValue(transform), before) < 0.2f) return false;
        _lastValues[transform] = getValue(transform);
        return true;
    }
}
