using Kestry.Core;
using Kestry.LoadingScreens;
using Kestry.UI;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Tests;

public sealed class InterfaceTests
{
    [Fact]
    public void Pulsing_effect_shrinks_swells_and_restores_the_original_scale()
    {
        using var play = new Play();
        var button = Objects.New("Button");
        button.Transform.LocalScale = new(2);
        button.Add<PulsingEffect>();
        var (min, max) = (float.MaxValue, 0f);
        for (int i = 0; i < 60; i++)
        {
            play.Step();
            (min, max) = (Math.Min(min, button.Transform.LocalScale.X), Math.Max(max, button.Transform.LocalScale.X));
        }
        Assert.Equal(0.8f, min, 0.02f);
        Assert.Equal(2.1f, max, 0.02f);
        Assert.Equal(2, button.Transform.LocalScale.X, 0.001f);

        // The effect skips the pulses of an inactive button, and continues when the button is active again.
        button.SetActive(false);
        play.StepFor(4);
        button.SetActive(true);
        play.StepUntil(() => button.Transform.LocalScale.X < 1, seconds: 4);
    }

    [Fact]
    public void Disabled_pulsing_effect_does_not_react_to_inactivity()
    {
        using var play = new Play();
        var button = Objects.New("Button");
        button.Add<InactivityPulsingEffect>().Enabled = false;
        for (int i = 0; i < 30; i++)
        {
            play.Step();
            Assert.Equal(1, button.Transform.LocalScale.X);
        }
    }

    [Fact]
    public void Map_button_pulses_when_the_player_has_been_inactive()
    {
        using var play = new Play();
        play.StartIn("Beach");
        play.StepUntil(static () => Objects.Find("MapButton")!.Transform.LocalScale.X < 0.97f, seconds: 17);
    }

    [Theory, InlineData("_introStateID", 25), InlineData("_outroStateID", 15)]
    public void Loading_screen_with_a_misspelt_animation_state_closes_after_a_timeout(string fieldName, float seconds)
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("test/Waves.template.json", $$$$"""{"name": "Waves", "template": "Interface/LoadingSea", "set": {":AnimationLoadingScreen": {"{{{{fieldName}}}}": "Inn"}}}""");
        using var play = new Play();
        var screen = Objects.Copy(Resources.Load<SceneObject>("Waves")!).Need<LoadingScreen>();
        Clock.TimeScale = 0;                                // paused, as by a menu
        bool isHidden = false;
        screen.Show(() => screen.Hide(() => isHidden = true));
        play.StepUntil(() => isHidden, seconds);
        Assert.Contains(play.LogLines, static line => line.Contains("Inn"));
    }

    [Fact]
    public void Screen_area_reserved_by_a_UI_element_moves_with_it()
    {
        using var play = new Play();
        var element = Objects.New("Selector");
        element.Add<BoxCollider2D>().Size = new(4, 2);
        var area = element.Add<UIOccupyArea>();
        var field = typeof(UIOccupyArea).GetField("_occupyArea",
            System.Reflection.BindingFlags.Instance | System.Reflection.BindingFlags.NonPublic)!;
        field.SetValue(area, element.Get<BoxCollider2D>());
        area.OccupyAreaKey = "Selector";

        using var service = new Vellox.UI.UIService();      // created after the element, as in a stage
        CoreServices.Set<IUIService>(service);
        play.Step();
        Assert.Equal(new Rect(-2, -1, 4, 2), Assert.Single(service.GetOccupiedSpaces()));
        element.Transform.Position = new(10, 0, 0);
        play.Step();
        Assert.Equal(new Rect(8, -1, 4, 2), Assert.Single(service.GetOccupiedSpaces()));
        element.SetActive(false);
        Assert.Empty(service.GetOccupiedSpaces());
        // A new key must not register the area while the element is inactive.
        area.OccupyAreaKey = "Closed";
        Assert.Empty(service.GetOccupiedSpaces());
    }

    [Fact]
    public void Touch_blocker_reactivated_after_loading_blocks_nothing()
    {
        using var content = new TestContent().IncludeGameContent();
        using var play = new Play();
        content.Write("test/Page.template.json", """{"name": "Page", "components": [{"type": "LoadingScreenTouchBlocker", "_touchBlocker": "#./Blocker"}], "children": [{"name": "Blocker", "active": false}]}""");
        var screens = new LoadingScreenService(Resources.Load<LoadingScreenDescriptorAsset>("LoadingScreens/Lantern")!);
        CoreServices.Set<ILoadingScreensService>(screens);
        var page = Objects.Copy(Resources.Load<SceneObject>("Page")!);
        var blocker = page.Transform.Child(0).Object;
        screens.ShowScreen();
        play.StepUntil(() => blocker.ActiveSelf);
        page.SetActive(false);
        screens.HideScreen();
        play.StepUntil(() => !screens.IsScreenUp);
        page.SetActive(true);
        Assert.False(blocker.ActiveSelf);
    }
}
