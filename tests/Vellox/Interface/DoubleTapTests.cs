using Kestry.AgeGates;
using Kestry.Flow;
using Kestry.Settings;
using Kestry.UI;
using Kestry.Vellox.CrystalLumenhall;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Tests.Parents;
using Kestry.Vellox.UI;
using Kestry.Vellox.WorldMap;

namespace Kestry.Vellox.Tests;

/// <summary>Small children often tap twice instead of once.</summary>
/// <remarks>The second tap may hit the view that the first one has opened.</remarks>
public sealed class DoubleTapTests : IDisposable
{
    private readonly TestContent _content = new TestContent().IncludeGameContent();
    private readonly Play _play = new();

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    [Theory, InlineData(1280), InlineData(960)]
    public void Second_tap_presses_no_navigation_button_of_the_view_that_has_just_opened(int width)
    {
        Display.Main.RenderingSize = new(width, 720);
        _content.Write("test/Configs/LegalPopup_GooglePlay.json", """{"Enabled": true, "MessageKey": "CONFIRM_BUTTON_MSG"}""");
        Preferences.Set("FtuxCompleted", 1);
        Preferences.Set("FtuxDollhouseCompleted", 1);
        Preferences.Set("Intro_WasShown", 1);
        _play.Begin();
        _play.AwaitView("LegalPrompt");
        _play.StepFor(1);
        Tap("Yes", "LandingPage");
        OpenAndCloseSettings("LandingPage");
        _play.Hand.PressKey(Key.Escape);
        _play.AwaitView("QuitPrompt");
        _play.StepFor(1);
        Tap("Stay", "LandingPage");

        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        OpenAndCloseMap("SaltmereBay_Stage");
        _play.Travel("CrystalLumenhall");
        OpenAndCloseMap("CrystalLumenhall_Stage");
    }

    [Fact]
    public void Double_tap_on_the_gear_leaves_the_age_gate_open()
    {
        _play.Start();
        _play.StepFor(1);
        var gear = Play.PointOf(Objects.Find("Gear")!);
        for (float seconds = 0; seconds < 0.6f; seconds += 0.1f)
        {
            _play.Hand.Tap(gear);
            _play.StepFor(seconds);
            _play.Hand.Tap(gear);
            _play.StepFor(1);
            Assert.Equal("AgeGate", FlowManager.Instance.CurrentView!.Name);
            _play.Hand.Tap(gear);                            // a later tap is deliberate, and closes the age gate
            _play.AwaitView("LandingPage");
            // Without this pause, the next tap would count as a repetition of this one.
            _play.StepFor(1);
        }
    }

    [Fact]
    public void Button_that_has_appeared_beside_a_resting_finger_can_be_tapped()
    {
        _play.Start();
        _play.Hand.PressKey(Key.Escape);
        _play.AwaitView("QuitPrompt");
        _play.StepFor(1);
        var stay = Play.PointOf(Objects.Find("Stay")!);
        Tap("Stay", "LandingPage");
        Input.Devices.Touches[1] = stay - new Vector2(50, 0);
        _play.StepFor(1);
        _play.Hand.PressKey(Key.Escape);
        _play.AwaitView("QuitPrompt");
        _play.StepFor(1);
        Input.Devices.Touches[2] = stay;
        _play.Step();
        Input.Devices.EndTouch(2);
        _play.AwaitView("LandingPage");
    }

    [Fact]
    public void Single_tap_beside_the_age_gate_closes_it_without_delay()
    {
        _play.Start();
        _play.StepFor(1);
        _play.Tap("Gear");
        _play.AwaitView("AgeGate");
        _play.StepFor(TapSeries.ReactionTime);
        _play.Hand.Tap(new(632, 40));
        _play.AwaitView("LandingPage");
    }

    [Fact]
    public void Double_tap_that_closes_the_settings_leaves_the_map_open()
    {
        // At this size, the back buttons of both views are at the same position.
        Display.Main.RenderingSize = new(960, 720);
        _play.StartIn("SaltmereBay");
        _play.OpenMap();
        for (float seconds = 0; seconds < 0.6f; seconds += 0.1f)
        {
            _play.OpenSettings();
            _play.StepFor(TapSeries.ReactionTime);
            var back = Play.PointOf(Objects.Find("Home")!);
            _play.Hand.Tap(back);
            _play.StepFor(seconds);
            _play.Hand.Tap(back);
            _play.StepFor(1);
            Assert.Equal("WorldMap", FlowManager.Instance.CurrentView!.Name);
        }
        _play.Hand.Tap(Play.PointOf(Objects.Find("Back")!));
        _play.AwaitView("SaltmereBay_Stage");
    }

    private void OpenAndCloseMap(string stageView)
    {
        _play.StepFor(1);
        Tap("MapButton", "WorldMap");
        OpenAndCloseSettings("WorldMap");
        Tap("Back", stageView);
    }

    private void OpenAndCloseSettings(string view)
    {
        Tap("Gear", "AgeGate");
        Tap("Close", view);
        Tap("Gear", "AgeGate");
        var answer = ((IAnswerableChallenge)Objects.FindActive<AgeGate>().Single().Challenge!).Answer;
        foreach (char digit in answer[..^1]) _play.Tap("Key" + digit);
        Tap("Key" + answer[^1], "Settings");
        Tap("Home", view);
    }

    /// <summary>The whole hand wipes the screen, or another child taps what the view has covered.</summary>
    /// <param name="seconds">From the opening of the view until the button is tapped, and between further taps.</param>
    /// <param name="drums">True if the other child has begun to tap there before, and goes on.</param>
    [Theory]
    [InlineData("", "Stop", "Leave", 0.05f, false, false)]
    [InlineData("", "Stop", "Leave", 0.5f, false, false)]
    [InlineData("", "Stop", "Leave", 0.6f, false, true)]
    [InlineData("", "Stop", "Leave", 0.3f, true, false)]
    [InlineData("SaltmereBay", "MapButton", "Beach", 0.5f, false, false)]
    [InlineData("SaltmereBay", "MapButton", "Beach", 0.6f, false, true)]
    [InlineData("FlightShow", "Quit(Clone)/Panel", "Leave", 0.5f, false, false)]
    [InlineData("FlightShow", "Quit(Clone)/Panel", "Leave", 0.6f, false, true)]
    public void Tap_that_was_meant_for_what_a_new_view_has_covered_is_ignored(
        string start, string opener, string button, float seconds, bool drums, bool counts)
    {
        if (start.Length == 0) _play.Start();
        else _play.StartIn("SaltmereBay", "Tansy");
        if (start == "FlightShow")
        {
            _play.EnterFlightShow();
            _play.StepUntil(() => Objects.Find("Quit(Clone)") is not null);
        }
        _play.StepFor(2);
        var path = opener.Split('/');
        var openerButton = Objects.Find(path[0])!;
        if (path.Length > 1) openerButton = openerButton.Transform.FindBelow(path[1])!.Object;
        var openerPoint = Play.PointOf(openerButton);
        Open();
        _play.StepFor(1);
        var point = Play.PointOf(FindButton()!);
        _play.Hand.PressKey(Key.Escape);
        _play.StepUntil(() => FindButton() is null);
        _play.StepFor(3);

        if (drums) _play.Hand.Tap(point);
        Open();
        for (int i = 0; i < (drums ? 4 : 1); i++)
        {
            _play.StepFor(seconds);
            _play.Hand.Tap(point);
        }
        _play.StepFor(1);
        Assert.Equal(counts, HasLeft());
        if (counts) return;
        _play.Hand.Press(point);                             // a finger that stays on the button presses it
        _play.StepFor(1.5f);
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.True(HasLeft());

        void Open()
        {
            _play.Hand.Tap(openerPoint);
            _play.StepUntil(() => FindButton() is not null);
        }

        SceneObject? FindButton() => button == "Leave" ? Objects.Find("Leave") : Objects.Find("WorldMap")?.Transform.FindBelow(button)?.Object;
        static bool HasLeft() => App.IsQuitting || Game.IsCovered;
    }

    /// <summary>Taps a button.</summary>
    /// <remarks>Then checks for a second that no navigation button has appeared under any part of it.</remarks>
    private void Tap(string name, string view)
    {
        var button = Objects.Find(FlowManager.Instance.CurrentView!.Name)!.Transform.FindBelow(name)!;
        var points = PointsOf(button);
        Assert.NotEmpty(points);
        _play.Hand.Tap(Play.PointOf(button.Object));
        _play.AwaitView(view);
        for (int i = 0; i < 6; i++, _play.StepFor(0.2f))
            foreach (var point in points)
                if (ButtonAt(point) is { } hit && IsNavigation(hit)) Assert.Fail($"A second tap on \"{name}\" would press \"{hit.Name}\" of {view}");
    }

    private static List<Vector2> PointsOf(Transform button)
    {
        var points = new List<Vector2>();
        var (center, size) = ScreenBounds.Of(button.Object)!.Value;
        for (float x = -0.5f; x <= 0.5f; x += 0.1f)
            for (float y = -0.5f; y <= 0.5f; y += 0.1f)
            {
                var point = center + new Vector2(x, y) * size;
                if (ButtonAt(point) is { } hit && ReferenceEquals(hit.Transform, button)) points.Add(point);
            }
        return points;
    }

    /// <summary>Returns the button that a touch at this point would press.</summary>
    /// <remarks>Null if there is none, or if another UI element covers it.</remarks>
    private static KUIButton? ButtonAt(Vector2 point)
    {
        var hits = new List<RayResult>();
        EventSystem.Current!.RaycastAll(new PointerEvent(EventSystem.Current) { Position = point }, hits);
        return hits.Count > 0 ? hits[0].Object!.InParents<KUIButton>() : null;
    }

    private static bool IsNavigation(KUIButton button) =>
        button is KUISettingsButton
        || button.Get<AgeGateButtonEffect>() is not null
        || button.Get<LeaveButtonEffect>() is not null
        || button.Get<WorldMapButton>() is not null
        || button.Get<CrystalLumenhallExitButton>() is not null
        || button.Get<FlowButtonEffect>() is { Action: "PLAY" };
}
