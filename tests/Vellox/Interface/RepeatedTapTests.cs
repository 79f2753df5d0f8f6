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

/// <summary>
/// A small child puts the whole hand on a button, and taps twice more. The result has to be the same as after a single
/// tap, for every button.
/// </summary>
public sealed class RepeatedTapTests
{
    private static readonly Dictionary<string, Action<Play>> s_views = new()
    {
        ["landing page"] = static play => play.Start(),
        ["quit dialog"] = static play => Open(play, static play => play.Start(), static play => play.Hand.PressKey(Key.Escape)),
        ["age gate"] = static play => Open(play, static play => play.Start(), static play => play.Tap("Gear")),
        ["first character selection"] = static play => play.StartIn("NimbrelHeights"),
        ["character tray"] = static play => Open(play, static play => StartWithCharacter(play, "NimbrelHeights"), static play => play.Tap("Tansy")),
        ["character tray at the gull"] = GoToGull,
        ["map"] = static play => Open(play, static play => StartWithCharacter(play, "NimbrelHeights"), static play => play.Tap("MapButton")),
        ["room"] = static play => play.StartIn("CrystalLumenhall"),
        ["furniture"] = static play => Open(play, static play => play.StartIn("CrystalLumenhall"), static play => play.Tap("Furniture")),
        ["closed trays"] = static play => Open(play, static play => play.StartIn("CrystalLumenhall"), static play => play.Tap("CloseButton")),
        ["figure selection"] = OpenFlightShow,
        ["quit menu of the show"] = static play => Open(play, OpenFlightShow, static play => play.Hand.Tap(Play.PointOf(Objects.Find("Quit(Clone)")!.Transform.FindBelow("Panel")!.Object))),
        ["bubbles"] = StartBubbles
    };

    public static TheoryData<string> Views => [.. s_views.Keys];

    [Theory, MemberData(nameof(Views)), Trait("Process", "2")]
    public void Palm_touches_and_repeated_taps_act_like_a_single_tap(string view)
    {
        Vector2[]? buttons = null;                           // chosen when the view is open for the first time
        for (int i = 0; buttons is null || i < buttons.Length; i++)
        {
            var expected = GetStateAfter(view, play => play.Hand.Tap((buttons ??= ChooseButtons())[i]));
            var actual = GetStateAfter(view, play => TouchWithHand(play, buttons![i]));
            Assert.True(actual == expected, $"The button at {buttons![i]} has led to\n{actual}\ninstead of\n{expected}");
        }
    }

    private static string GetStateAfter(string view, Action<Play> act)
    {
        using var play = new Play();
        s_views[view](play);
        play.StepFor(1);
        act(play);
        play.StepFor(1, 1 / 30f);
        play.StepUntil(static () => App.IsQuitting || !FlowManager.Instance.IsBusy && !Game.IsCovered, seconds: 30);
        play.StepFor(1.5f, 1 / 30f);
        return DescribeState();
    }

    private static void TouchWithHand(Play play, Vector2 at)
    {
        foreach (var (finger, offset) in ((int, Vector2)[])[(0, default), (1, new(45, 20)), (2, new(-40, 30))])
        {
            Input.Devices.Touches[finger] = at + offset;
            play.Step();
        }
        play.Hand.Lift();
        for (int i = 0; i < 2; i++)
        {
            play.StepFor(0.15f);
            play.Hand.Tap(at);
        }
    }

    // ---- Visible state ----

    private static string DescribeState() => string.Join(" ",
    [
        App.IsQuitting ? "quitting" : FlowManager.Instance.CurrentView!.Name, CoreServices.Get<ICharactersService>()?.ActiveCharacter?.ID,
        .. Objects.FindActive<EditModeProp>().Select(static prop => prop.Id).Order(), .. Objects.FindActive<MoveSlot>().Where(static slot => slot.IsFilled).Select(static _ => "figure"),
        .. FindButtons().Keys.Where(static button => button.InParents<ScrollRect>() is null).Select(static button => button.Name).Order()
    ]);

    /// <summary>Returns the positions of the first and the last button of each kind.</summary>
    private static Vector2[] ChooseButtons()
    {
        var buttons = FindButtons().Where(static found => IsFullyVisible(found.Key));
        var groups = buttons.GroupBy(static found => KindOf(found.Key), static found => CenterOf(found.Value));
        return [.. groups.SelectMany(static kind => (Vector2[])[kind.First(), kind.Last()]).Distinct()];
    }

    /// <summary>
    /// False for a card that is cut off by the edge of its tray, since a whole hand would also hit the next card.
    /// </summary>
    private static bool IsFullyVisible(SceneObject button)
    {
        if (button.InParents<ScrollRect>() is null) return true;
        return EventSystem.FindFirst(Play.PointOf(button)) is { } hit && hit.Transform.IsChildOf(button.Transform);
    }

    private static string KindOf(SceneObject button) =>
        string.Join(" ", button.GetAll<Component>().Select(static part => part.GetType().Name));

    private static Vector2 CenterOf(List<Vector2> points)
    {
        var center = points.Aggregate(static (a, b) => a + b) / points.Count;
        return points.MinBy(point => Vector2.Distance(point, center));
    }

    /// <summary>Finds all buttons, each with the points where a touch hits it.</summary>
    private static Dictionary<SceneObject, List<Vector2>> FindButtons()
    {
        var found = new Dictionary<SceneObject, List<Vector2>>();
        for (float x = 8; x < Display.Main.RenderingSize.X; x += 16)
            for (float y = 8; y < Display.Main.RenderingSize.Y; y += 16)
            {
                if (FindButton(new(x, y)) is not { } button) continue;
                if (!found.TryGetValue(button, out var points)) found[button] = points = [];
                points.Add(new(x, y));
            }
        return found;
    }

    private static SceneObject? FindButton(Vector2 point)
    {
        var hits = new List<RayResult>();
        EventSystem.Current?.RaycastAll(new PointerEvent(EventSystem.Current) { Position = point }, hits);
        var clicked = hits.Count > 0 ? Engine.Events.HandlerAbove(hits[0].Object, EventKind.PointerClick) : null;
        if (clicked is not null) return clicked;
        if (TouchManager.IsInstanceNull || TouchManager.Instance.FindFirst(point) is not { } sceneObject) return null;
        return sceneObject.Get<UIButton>() is not null ? sceneObject : null;
    }

    // ---- Setup ----

    private static void Open(Play play, Action<Play> start, Action<Play> open)
    {
        start(play);
        play.StepFor(1);
        open(play);
    }

    private static void StartWithCharacter(Play play, string location, string character = "Tansy")
    {
        play.StartIn(location, character);
        play.StepFor(1.5f);
    }

    private static void GoTo(Play play, Vector3 position)
    {
        Stages.Stage.GetActiveCharacter()!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(position);
        play.Step(3);
    }

    private static void GoToGull(Play play)
    {
        StartWithCharacter(play, "Beach", "Brisa");
        var rescue = (CritterRescueActivityManager)CoreServices.Get<Activities.IActivitiesService>()!.GetActivity("CritterRescueActivityManager")!;
        play.StepUntil(() => rescue is { CurrentStartPoint: not null, NPC.ActiveInHierarchy: true }, seconds: 15);
        GoTo(play, rescue.NPC!.Transform.Position + new Vector3(0, 0, -1.2f));
        play.StepFor(2);
    }

    private static void OpenFlightShow(Play play)
    {
        StartWithCharacter(play, "SaltmereBay");
        play.EnterFlightShow();
        play.StepUntil(static () => Objects.FindActive<MoveSelectionHandler>().Any() && !Game.IsCovered);
    }

    private static void StartBubbles(Play play)
    {
        StartWithCharacter(play, "SaltmereBay");
        play.EnterBubbles();
    }
}
