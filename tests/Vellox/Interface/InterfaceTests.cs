using Kestry.Core;
using Kestry.LoadingScreens;
using Kestry.UI;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Tests;

public sealed class InterfaceTests
{
    [Fact]
    public void A_pulsing_thing_shrinks_swells_and_has_its_own_size_again()
    {
        using var play = new Play();
        var button = Objects.New("Button");
        button.Transform.LocalScale = new(2);
        button.Add<PulsingEffect>();
        var (least, most) = (float.MaxValue, 0f);
        for (int i = 0; i < 60; i++)
        {
            play.Step();
            (least, most) = (Math.Min(least, button.Transform.LocalScale.X), Math.Max(most, button.Transform.LocalScale.X));
        }
        Assert.Equal(0.8f, least, 0.02f);
        Assert.Equal(2.1f, most, 0.02f);
        Assert.Equal(2, button.Transform.LocalScale.X, 0.001f);

        button.SetActive(false);                            // it misses its next turn, and goes on with the one after that
        play.StepFor(4);
        button.SetActive(true);
        play.StepUntil(() => button.Transform.LocalScale.X < 1, seconds: 4);
    }

    [Fact]
    public void One_that_is_switched_off_rests_also_while_nobody_does_anything()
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
    public void The_button_to_the_map_shows_itself_to_who_has_done_nothing_for_a_while()
    {
        using var play = new Play();
        play.StartIn("Beach");
        play.StepUntil(static () => Objects.Find("MapButton")!.Transform.LocalScale.X < 0.97f, seconds: 17);
    }

    [Theory, InlineData("_introStateID", 25), InlineData("_outroStateID", 15)]
    public void Nobody_stays_behind_a_loading_screen_that_waits_for_a_misspelt_state(string misspelt, float seconds)
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("test/Waves.template.json", $$$$"""{"name": "Waves", "template": "Interface/LoadingSea", "set": {":AnimationLoadingScreen": {"{{{{misspelt}}}}": "Inn"}}}""");
        using var play = new Play();
        var screen = Objects.Copy(Resources.Load<SceneObject>("Waves")!).Need<LoadingScreen>();
        Clock.TimeScale = 0;                                 // as under a pause menu
        bool isGone = false;
        screen.Show(() => screen.Hide(() => isGone = true));
        play.StepUntil(() => isGone, seconds);
        Assert.Contains(play.LogLines, static line => line.Contains("Inn"));
    }

    [Fact]
    public void Markers_know_the_room_that_an_element_takes_up_wherever_it_goes()
    {
        using var play = new Play();
        var element = Objects.New("Selector");
        element.Add<BoxCollider2D>().Size = new(4, 2);
        var area = element.Add<UIOccupyArea>();
        typeof(UIOccupyArea).GetField("_occupyArea", System.Reflection.BindingFlags.Instance | System.Reflection.BindingFlags.NonPublic)!.SetValue(area, element.Get<BoxCollider2D>());
        area.OccupyAreaKey = "Selector";

        using var service = new Vellox.UI.UIService();      // comes with the place, later than the element
        CoreServices.Set<IUIService>(service);
        play.Step();
        Assert.Equal(new Rect(-2, -1, 4, 2), Assert.Single(service.GetOccupiedSpaces()));
        element.Transform.Position = new(10, 0, 0);
        play.Step();
        Assert.Equal(new Rect(8, -1, 4, 2), Assert.Single(service.GetOccupiedSpaces()));
        element.SetActive(false);
        Assert.Empty(service.GetOccupiedSpaces());
        area.OccupyAreaKey = "Closed";                      // it takes up nothing until it is seen again
        Assert.Empty(service.GetOccupiedSpaces());
    }

    [Fact]
    public void What_was_away_when_a_journey_ended_can_be_touched()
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
