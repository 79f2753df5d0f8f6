using Kestry.AgeGates;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.TouchInput;
using Kestry.UI.Components;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Minigames.Bubbles;
using Kestry.Vellox.Minigames.FlightShow;
using Kestry.Vellox.Props;
using Kestry.Vellox.Skills;

namespace Kestry.Vellox.Tests;

/// <summary>A small child lays the whole hand on a button, and taps twice more. Whatever button it is, she gets what one tap brings.</summary>
public sealed class EveryButtonTests
{
    private static readonly Dictionary<string, Action<Play>> screens = new()
    {
        ["landing page"] = static play => play.Start(),
        ["leaving"] = static play => Open(play, static play => play.Start(), static play => play.Hand.PressKey(Key.Escape)),
        ["question for grown-ups"] = static play => Open(play, static play => play.Start(), static play => play.Tap("Gear")),
        ["first friend"] = static play => play.StartIn("NimbrelHeights"),
        ["friends"] = static play => Open(play, static play => Come(play, "NimbrelHeights"), static play => play.Tap("Tansy")),
        ["friends before the gull"] = BeforeGull,
        ["map"] = static play => Open(play, static play => Come(play, "NimbrelHeights"), static play => play.Tap("MapButton")),
        ["room"] = static play => play.StartIn("CrystalLumenhall"),
        ["furniture"] = static play => Open(play, static play => play.StartIn("CrystalLumenhall"), static play => play.Tap("Furniture")),
        ["closed trays"] = static play => Open(play, static play => play.StartIn("CrystalLumenhall"), static play => play.Tap("CloseButton")),
        ["figures"] = Show,
        ["end of the show"] = static play => Open(play, Show, static play => play.Hand.Tap(Play.PointOf(Objects.Find("Quit(Clone)")!.Transform.FindBelow("Panel")!.Object))),
        ["bubbles"] = Bubbles
    };

    public static TheoryData<string> Screens => [.. screens.Keys];

    [Theory, MemberData(nameof(Screens)), Trait("Length", "Long")]
    public void A_hasty_hand_gets_what_one_tap_brings(string screen)
    {
        Vector2[]? buttons = null;                           // found when she is there for the first time
        for (int i = 0; buttons is null || i < buttons.Length; i++)
        {
            var meant = After(screen, play => play.Hand.Tap((buttons ??= Choose())[i]));
            var got = After(screen, play => LayHandOn(play, buttons![i]));
            Assert.True(got == meant, $"the button at {buttons![i]} brings\n{got}\nand not\n{meant}");
        }
    }

    private static string After(string screen, Action<Play> act)
    {
        using var play = new Play();
        screens[screen](play);
        play.StepFor(1);
        act(play);
        play.StepFor(1, 1 / 30f);
        play.StepUntil(static () => App.IsQuitting || !FlowManager.Instance.IsBusy && !Game.IsCovered, seconds: 30);
        play.StepFor(1.5f, 1 / 30f);
        return Look();
    }

    private static void LayHandOn(Play play, Vector2 at)
    {
        foreach (var (finger, aside) in ((int, Vector2)[])[(0, default), (1, new(45, 20)), (2, new(-40, 30))])
        {
            Input.Devices.Touches[finger] = at + aside;
            play.Step();
        }
        play.Hand.Lift();
        for (int i = 0; i < 2; i++)
        {
            play.StepFor(0.15f);
            play.Hand.Tap(at);
        }
    }

    // ---- What she sees ----

    private static string Look() => string.Join(" ",
    [
        App.IsQuitting ? "the end" : FlowManager.Instance.CurrentView!.Name, CoreServices.Get<ICharactersService>()?.ActiveCharacter?.ID,
        .. Objects.FindActive<EditModeProp>().Select(static thing => thing.Id).Order(), .. Objects.FindActive<MoveSlot>().Where(static slot => slot.IsFilled).Select(static _ => "figure"),
        .. FindButtons().Keys.Where(static button => button.InParents<ScrollRect>() is null).Select(static button => button.Name).Order()
    ]);

    /// <summary>Of many alike, the first and the last will do.</summary>
    private static Vector2[] Choose()
    {
        var kinds = FindButtons().Where(static found => IsWhole(found.Key)).GroupBy(static found => KindOf(found.Key), static found => MiddleOf(found.Value));
        return [.. kinds.SelectMany(static alike => (Vector2[])[alike.First(), alike.Last()]).Distinct()];
    }

    /// <summary>Of a card that only looks in at the edge of its tray, a whole hand meets the next one.</summary>
    private static bool IsWhole(SceneObject button) => button.InParents<ScrollRect>() is not { } tray || EventSystem.FindFirst(Play.PointOf(button)) is { } met && met.Transform.IsChildOf(button.Transform);

    private static string KindOf(SceneObject button) => string.Join(" ", button.GetAll<Component>().Select(static part => part.GetType().Name));

    private static Vector2 MiddleOf(List<Vector2> points)
    {
        var middle = points.Aggregate(static (a, b) => a + b) / points.Count;
        return points.MinBy(point => Vector2.Distance(point, middle));
    }

    /// <summary>Each with the points where a finger meets it.</summary>
    private static Dictionary<SceneObject, List<Vector2>> FindButtons()
    {
        var found = new Dictionary<SceneObject, List<Vector2>>();
        for (float x = 8; x < Display.Main.RenderingSize.X; x += 16)
            for (float y = 8; y < Display.Main.RenderingSize.Y; y += 16)
                if (FindButton(new(x, y)) is { } button) (found.TryGetValue(button, out var points) ? points : found[button] = []).Add(new(x, y));
        return found;
    }

    private static SceneObject? FindButton(Vector2 point)
    {
        var hits = new List<RayResult>();
        EventSystem.Current?.RaycastAll(new PointerEvent(EventSystem.Current) { Position = point }, hits);
        return hits.Count > 0 && Engine.Events.HandlerAbove(hits[0].Object, EventKind.PointerClick) is { } button ? button
            : !TouchManager.IsInstanceNull && TouchManager.Instance.FindFirst(point) is { } thing && thing.Get<UIButton>() is not null ? thing : null;
    }

    // ---- How she comes there ----

    private static void Open(Play play, Action<Play> come, Action<Play> open)
    {
        come(play);
        play.StepFor(1);
        open(play);
    }

    private static void Come(Play play, string place, string friend = "Tansy")
    {
        play.StartIn(place);
        play.Tap(friend);
        play.StepUntil(static () => Stages.Stage.GetActiveCharacter()?.SceneObject is not null);
        play.StepFor(1.5f);
    }

    private static void GoTo(Play play, Vector3 place)
    {
        Stages.Stage.GetActiveCharacter()!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(place);
        play.Step(3);
    }

    private static void BeforeGull(Play play)
    {
        Come(play, "Beach", "Brisa");
        var rescue = (CritterRescueActivityManager)CoreServices.Get<Activities.IActivitiesService>()!.GetActivity("CritterRescueActivityManager")!;
        play.StepUntil(() => rescue is { CurrentStartPoint: not null, NPC.ActiveInHierarchy: true }, seconds: 15);
        GoTo(play, rescue.NPC!.Transform.Position + new Vector3(0, 0, -1.2f));
        play.StepFor(2);
    }

    private static void Show(Play play)
    {
        Come(play, "SaltmereBay");
        GoTo(play, Objects.FindActive<MinigameHotspot>().Single().Transform.Position);
        play.AwaitScreen("FlightShow");
        play.StepUntil(static () => Objects.FindActive<MoveSelectionHandler>().Any() && !Game.IsCovered);
    }

    private static void Bubbles(Play play)
    {
        Come(play, "SaltmereBay");
        GoTo(play, new(13.6f, 0, -4.4f));
        play.StepUntil(static () => Objects.FindActive<BubbleMakerMachine>().Length == 1);
        play.StepFor(2);
        GoTo(play, Objects.FindActive<BubbleMakerProximityHotspot>().Single().Transform.Position + new Vector3(-0.5f, 0, -0.2f));
        play.StepUntil(static () => Objects.FindActive<BubbleDisk>().Length > 0);
    }
}
