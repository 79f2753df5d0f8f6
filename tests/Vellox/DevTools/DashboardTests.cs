using Kestry.Debugging.Dashboard;
using Kestry.Flow;

namespace Kestry.Vellox.Tests.DevTools;

public sealed class DashboardTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    [Fact]
    public void Dashboard_opens_after_three_quick_clicks_in_the_corner()
    {
        Panel.Allow();
        _play.Start();
        _play.OpenPanel();
        var corner = Display.Main.RenderingSize - Vector2.One;
        // While the dashboard is open, the clicks lead to the home tab.
        Assert.True(Opens(corner, 0.3f, 0.3f));
        _play.Tap("ClosePanel");
        Assert.False(Panel.IsOpen);

        Assert.False(Opens(corner, 0.3f));
        Assert.False(Opens(corner, 0.3f, 0.5f));
        // The second click is too late, so it counts as the first of three new clicks.
        Assert.True(Opens(corner, 0.5f, 0.3f, 0.3f));
        _play.Tap("ClosePanel");
        Assert.False(Opens(new(1280 * 0.89f, 700), 0.1f, 0.1f));
        Assert.False(Opens(new(1270, 720 * 0.89f), 0.1f, 0.1f));
        Assert.True(Opens(new(1280 * 0.91f, 720 * 0.91f), 0.1f, 0.1f));
        _play.Tap("ClosePanel");

        Display.Main.RenderingSize = new(2000, 1000);
        Assert.False(Opens(corner, 0.1f, 0.1f));
        Assert.True(Opens(new(1900, 950), 0.1f, 0.1f));

        // Clicks once, and once more after each delay.
        bool Opens(Vector2 position, params float[] delays)
        {
            _play.StepFor(1);
            _play.Hand.Tap(position);
            foreach (float delay in delays)
            {
                _play.Step(1, delay - 1 / 60f);
                _play.Hand.Tap(position);
            }
            // The dashboard may have a button here now, which ignores touches for a moment.
            _play.StepFor(0.6f);
            return Panel.IsOpen;
        }
    }

    [Fact]
    public void Dashboard_that_was_closed_while_locked_can_be_reopened()
    {
        Panel.Allow();
        _play.Start();
        _play.OpenPanel();
        var panel = Objects.FindFirst<Dashboard>()!;
        panel.OnLockedButtonFired();
        panel.Deactivate();
        _play.OpenPanel();
        Assert.True(Panel.IsOpen);
    }

    [Fact]
    public void Dashboard_cannot_be_opened_unless_the_program_allows_it()
    {
        _play.Start();
        _play.ClickCorner();
        _play.StepFor(2);
        Assert.Equal("LandingPage", FlowManager.Instance.CurrentView!.Name);
        Assert.Null(Objects.FindFirst<Dashboard>());
    }

    [Fact]
    public void Open_tabs_are_restored_in_their_order()
    {
        Panel.Allow();
        _play.Start();
        _play.OpenPanel();
        _play.ShowTab("Performance");
        _play.ShowTab("Console");
        Assert.Equal("Home Performance Console", Panel.Tabs);
        _play.Restart();

        Panel.Allow();
        _play.Start();
        _play.OpenPanel();
        Assert.Equal("Home Performance Console", Panel.Tabs);
        _play.Tap(Objects.Find("Tabs")!.Transform.Child(1).FindBelow("Close")!.Object);
        _play.Tap("ClosePanel");
        _play.OpenPanel();
        Assert.Equal("Home Console", Panel.Tabs);
    }

    private sealed class FailingTab : ContentTab
    {
        public override string ContentName => "Trouble";
        protected override string ContentTemplateUri => "DevTools/MarketingTab";
        protected override void ContentInstantiated(SceneObject createdObject) => throw new InvalidOperationException("ContentInstantiated failed");
        public override void Save() => throw new InvalidOperationException("Save failed");
    }

    [Fact]
    public void Failing_tab_does_not_affect_other_tabs()
    {
        _play.ExpectErrors();
        Panel.Allow();
        _play.Start();
        Dashboard.GameTabs = [static () => new FailingTab(), .. Dashboard.GameTabs];
        _play.OpenPanel();
        _play.ShowTab("Trouble");
        Assert.Contains(_play.LogErrors, static error => error.Contains("ContentInstantiated failed"));
        Assert.Null(Objects.Find("MarketingTab(Clone)"));
        _play.ShowTab("Marketing");
        Assert.NotNull(Objects.Find("MarketingTab(Clone)"));
        _play.Tap("ClosePanel");
        Assert.False(Panel.IsOpen);
    }
}
