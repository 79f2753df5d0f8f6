using Kestry.Debugging.Dashboard;
using Kestry.Flow;

namespace Kestry.Vellox.Tests.DevTools;

public sealed class DashboardTests : IDisposable
{
    private readonly Play play = new();

    public void Dispose() => play.Dispose();

    [Fact]
    public void Three_quick_clicks_into_the_corner_open_it()
    {
        Panel.Allow();
        play.Start();
        play.OpenPanel();
        var corner = Display.Main.RenderingSize - Vector2.One;
        Assert.True(Opens(corner, 0.3f, 0.3f));              // on an open one they lead home
        play.Tap("ClosePanel");
        Assert.False(Panel.IsOpen);

        Assert.False(Opens(corner, 0.3f));
        Assert.False(Opens(corner, 0.3f, 0.5f));
        Assert.True(Opens(corner, 0.5f, 0.3f, 0.3f));        // the late one begins anew
        play.Tap("ClosePanel");
        Assert.False(Opens(new(1280 * 0.89f, 700), 0.1f, 0.1f));
        Assert.False(Opens(new(1270, 720 * 0.89f), 0.1f, 0.1f));
        Assert.True(Opens(new(1280 * 0.91f, 720 * 0.91f), 0.1f, 0.1f));
        play.Tap("ClosePanel");

        Display.Main.RenderingSize = new(2000, 1000);
        Assert.False(Opens(corner, 0.1f, 0.1f));
        Assert.True(Opens(new(1900, 950), 0.1f, 0.1f));

        // A click, and one more after each of these times.
        bool Opens(Vector2 place, params float[] seconds)
        {
            play.StepFor(1);
            play.Hand.Tap(place);
            foreach (float wait in seconds)
            {
                play.Step(1, wait - 1 / 60f);
                play.Hand.Tap(place);
            }
            play.StepFor(0.6f);                              // a button of the panel may lie there now
            return Panel.IsOpen;
        }
    }

    [Fact]
    public void Closed_while_it_was_locked_it_opens_again()
    {
        Panel.Allow();
        play.Start();
        play.OpenPanel();
        var panel = Objects.FindFirst<Dashboard>()!;
        panel.OnLockedButtonFired();
        panel.Deactivate();
        play.OpenPanel();
        Assert.True(Panel.IsOpen);
    }

    [Fact]
    public void Nobody_sees_anything_of_it_who_was_not_let_in()
    {
        play.Start();
        play.ClickCorner();
        play.StepFor(2);
        Assert.Equal("LandingPage", FlowManager.Instance.CurrentView!.Name);
        Assert.Null(Objects.FindFirst<Dashboard>());
    }

    [Fact]
    public void Open_tabs_are_there_again_in_their_order()
    {
        Panel.Allow();
        play.Start();
        play.OpenPanel();
        play.ShowTab("Performance");
        play.ShowTab("Console");
        Assert.Equal("Home Performance Console", Panel.Tabs);
        play.Restart();

        Panel.Allow();
        play.Start();
        play.OpenPanel();
        Assert.Equal("Home Performance Console", Panel.Tabs);
        play.Hand.Tap(Play.PointOf(Objects.Find("Tabs")!.Transform.Child(1).FindBelow("Close")!.Object));
        play.Tap("ClosePanel");
        play.OpenPanel();
        Assert.Equal("Home Console", Panel.Tabs);
    }

    private sealed class Trouble : ContentTab
    {
        public override string ContentName => "Trouble";
        protected override string ContentTemplateUri => "DevTools/MarketingTab";
        protected override void ContentInstantiated(SceneObject createdObject) => throw new InvalidOperationException("it broke");
        public override void Save() => throw new InvalidOperationException("it breaks again");
    }

    [Fact]
    public void A_tab_that_fails_leaves_the_others_alone()
    {
        play.ExpectErrors();
        Panel.Allow();
        play.Start();
        Dashboard.GameTabs = [static () => new Trouble(), .. Dashboard.GameTabs];
        play.OpenPanel();
        play.ShowTab("Trouble");
        Assert.Contains(play.LogErrors, static error => error.Contains("it broke"));
        Assert.Null(Objects.Find("MarketingTab(Clone)"));
        play.ShowTab("Marketing");
        Assert.NotNull(Objects.Find("MarketingTab(Clone)"));
        play.Tap("ClosePanel");
        Assert.False(Panel.IsOpen);
    }
}
