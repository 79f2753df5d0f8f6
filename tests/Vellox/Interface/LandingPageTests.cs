using Kestry.UI;

namespace Kestry.Vellox.Tests;

public sealed class LandingPageTests
{
    [Fact]
    public void Touched_character_laughs_and_the_landing_page_stays_open()
    {
        using var play = new Play();
        play.Start();
        var garrow = Objects.Find("Garrow")!.Transform;
        var laugh = garrow.FindBelow("Laugh")!.Object;
        play.StepFor(TapSeries.ReactionTime);
        play.Hand.Tap(Play.PointOf(garrow.FindBelow("Touch")!.Object));
        play.StepFor(0.3f);
        Assert.True(laugh.ActiveInHierarchy);
        play.StepFor(1.3f);
        Assert.False(laugh.ActiveInHierarchy);
        Assert.Equal("LandingPage", Kestry.Flow.FlowManager.Instance.CurrentView?.Name);
    }

    [Fact]
    public void Play_button_starts_the_game_despite_an_invalid_remote_configuration()
    {
        using var play = new Play();
        play.Start();
        KUIInitializer.Configuration!.LoadFromJsonString("""{"ButtonEffects": {"LANDING_PLAY": {"FlowAction": -1}}}""");
        play.Tap("Play");
        play.Arrive("SaltmereBay");
    }

    [Fact]
    public void Landing_page_stays_open_while_the_window_is_minimised()
    {
        using var play = new Play();
        play.Start();
        play.StepFor(0.5f);
        foreach (bool isVisible in (bool[])[false, true])
        {
            App.SetWindowState(isVisible, isVisible);
            play.StepFor(1);
            Assert.Equal("LandingPage", Kestry.Flow.FlowManager.Instance.CurrentView?.Name);
        }
    }
}
