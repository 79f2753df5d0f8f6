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

/// <summary>Many tap twice where once would do, and the second time another screen lies under the finger.</summary>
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
    public void It_leads_neither_to_the_question_for_grown_ups_nor_out_of_the_game_nor_to_another_place(int width)
    {
        Display.Main.RenderingSize = new(width, 720);
        _content.Write("test/Configs/LegalPopup_GooglePlay.json", """{"Enabled": true, "MessageKey": "CONFIRM_BUTTON_MSG"}""");
        Preferences.Set("FtuxCompleted", 1);
        Preferences.Set("FtuxDollhouseCompleted", 1);
        Preferences.Set("Intro_WasShown", 1);
        _play.Begin();
        _play.AwaitScreen("LegalPrompt");
        _play.StepFor(1);
        Tap("Yes", "LandingPage");
        LookAtSettings("LandingPage");
        _play.Hand.PressKey(Key.Escape);
        _play.AwaitScreen("QuitPrompt");
        _play.StepFor(1);
        Tap("Stay", "LandingPage");

        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        LookAtMap("SaltmereBay_Stage");
        _play.Travel("CrystalLumenhall");
        LookAtMap("CrystalLumenhall_Stage");
    }

    [Fact]
    public void A_double_click_on_the_gear_leaves_the_question_open()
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
            _play.Hand.Tap(gear);                            // now it is meant
            _play.AwaitScreen("LandingPage");
            _play.StepFor(1);                                // at once it would be a second tap beside the question
        }
    }

    [Fact]
    public void Who_thinks_better_of_the_gear_need_not_wait_to_touch_beside_the_question()
    {
        _play.Start();
        _play.StepFor(1);
        _play.Tap("Gear");
        _play.AwaitScreen("AgeGate");
        _play.Hand.Tap(new(632, 40));
        _play.AwaitScreen("LandingPage");
    }

    [Fact]
    public void A_double_click_that_closes_the_settings_leaves_the_map_open()
    {
        Display.Main.RenderingSize = new(960, 720);          // here one back button lies over the other
        _play.StartIn("SaltmereBay");
        _play.OpenMap();
        for (float seconds = 0; seconds < 0.6f; seconds += 0.1f)
        {
            _play.OpenSettings();
            var back = Play.PointOf(Objects.Find("Home")!);
            _play.Hand.Tap(back);
            _play.StepFor(seconds);
            _play.Hand.Tap(back);
            _play.StepFor(1);
            Assert.Equal("WorldMap", FlowManager.Instance.CurrentView!.Name);
        }
        _play.Hand.Tap(Play.PointOf(Objects.Find("Back")!));
        _play.AwaitScreen("SaltmereBay_Stage");
    }

    private void LookAtMap(string place)
    {
        _play.StepFor(1);
        Tap("MapButton", "WorldMap");
        LookAtSettings("WorldMap");
        Tap("Back", place);
    }

    private void LookAtSettings(string from)
    {
        Tap("Gear", "AgeGate");
        Tap("Close", from);
        Tap("Gear", "AgeGate");
        var answer = ((IAnswerableChallenge)Objects.FindActive<AgeGate>().Single().Challenge!).Answer;
        foreach (char digit in answer[..^1]) _play.Tap("Key" + digit);
        Tap("Key" + answer[^1], "Settings");
        Tap("Home", from);
    }

    /// <summary>Once, and then looks for a second what has come to lie under any part of the button.</summary>
    private void Tap(string name, string screen)
    {
        var button = Objects.Find(FlowManager.Instance.CurrentView!.Name)!.Transform.FindBelow(name)!;
        var points = PointsOf(button);
        Assert.NotEmpty(points);
        _play.Hand.Tap(Play.PointOf(button.Object));
        _play.AwaitScreen(screen);
        for (int i = 0; i < 6; i++, _play.StepFor(0.2f))
            foreach (var point in points)
                if (Under(point) is { } there && LeadsAway(there)) Assert.Fail($"a second tap on \"{name}\" meets \"{there.Name}\" of {screen}");
    }

    private static List<Vector2> PointsOf(Transform button)
    {
        var points = new List<Vector2>();
        var (middle, size) = ScreenBounds.Of(button.Object)!.Value;
        for (float x = -0.5f; x <= 0.5f; x += 0.1f)
            for (float y = -0.5f; y <= 0.5f; y += 0.1f)
                if (Under(middle + new Vector2(x, y) * size) is { } met && ReferenceEquals(met.Transform, button)) points.Add(middle + new Vector2(x, y) * size);
        return points;
    }

    /// <summary>The button that a finger would press.</summary>
    private static KUIButton? Under(Vector2 point)
    {
        var hits = new List<RayResult>();
        EventSystem.Current!.RaycastAll(new PointerEvent(EventSystem.Current) { Position = point }, hits);
        return hits.Count > 0 ? hits[0].Object!.InParents<KUIButton>() : null;
    }

    private static bool LeadsAway(KUIButton button) =>
        button is KUISettingsButton || button.Get<AgeGateButtonEffect>() is not null || button.Get<LeaveButtonEffect>() is not null || button.Get<WorldMapButton>() is not null
        || button.Get<CrystalLumenhallExitButton>() is not null || button.Get<FlowButtonEffect>() is { Action: "PLAY" };
}
