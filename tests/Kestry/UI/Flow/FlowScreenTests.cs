using Kestry.Analytics;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Platforms;

namespace Kestry.Tests.UI.Flow;

/// <summary>Tests the parameters, depths, overlays and loading screens of views, and the back button.</summary>
public sealed class FlowScreenTests
{
    private const string Graph = """
        <flow popupDepth="-3">
            <action key="P" view="P" popup="true"><parameter key="FOOD" type="string">Apple</parameter><parameter key="DRINK" type="string">Milk</parameter></action>
            <action key="Q" view="Q" popup="true"/> <action key="Home" view="A" popup="true"/> <action key="Bare" view="B" popup="true" overlay="false"/> <action key="B" view="B" loading="true"/>
            <action key="CLOSE"/>
            <view key="A" name="A" exitsOnBack="true"/> <view key="B" name="B"/>
            <view key="P" name="P" defaultAction="CLOSE"><parameter key="ROOM" type="string">Kitchen</parameter><parameter key="FOOD" type="string">Pear</parameter></view>
            <view key="Q" name="Q" defaultAction="CLOSE"/>
        </flow>
        """;

    [Fact]
    public void Parameters_of_TriggerAction_override_those_of_the_action_and_the_view()
    {
        using var fixture = new FlowFixture(Graph).Launch();
        fixture.Flow.TriggerAction("P", new() { ["DRINK"] = "Tea" });
        fixture.Settle();
        var view = fixture.Flow.CurrentView!;
        Assert.Equal(["A", "P", "Tea", "Apple", "Kitchen"], ((string[])["FROM", "ACTION", "DRINK", "FOOD", "ROOM"]).Select(view.GetParameter));
        Assert.Equal(("A", "P"), (view.FromViewKey, view.FromActionKey));
    }

    [Theory]
    [InlineData("P", -4, -3f), InlineData("P Q", -5, -4f), InlineData("P Q CLOSE", -4, -2.9f), InlineData("P CLOSE", 0, null), InlineData("Bare", -4, null), InlineData("P B", 0, null), InlineData("Home", 0, null)]
    public void Popup_is_drawn_in_front_of_the_dimmed_view_that_it_covers(
        string actions, float depth, float? overlayDepth)
    {
        using var fixture = new FlowFixture(Graph).Launch();
        fixture.Flow.OverlayTemplate = Objects.NewTemplate("Overlay");
        foreach (var action in actions.Split(' '))
        {
            fixture.Trigger(action);
            fixture.Settle();
        }
        Assert.Equal(depth, fixture.Flow.CurrentView!.Transform.LocalPosition.Z);
        Assert.Equal(overlayDepth, Objects.Find("Overlay(Clone)")?.Transform.LocalPosition.Z);
    }

    [Fact]
    public void Back_button_asks_to_quit_or_closes_popups_unless_it_has_a_handler()
    {
        using var fixture = new FlowFixture(Graph).Launch();
        var dialog = new CountingDialog();
        fixture.Flow.AppQuitConfirmationDialog = dialog;
        var button = BackButton.Create();
        fixture.Flow.BackButton = button;
        _ = TouchInput.TouchManager.Instance;

        fixture.Play.Hand.PressKey(Key.Escape);
        Assert.Equal(1, dialog.TimesShown);

        fixture.Trigger("P");
        fixture.Settle();
        int calls = 0;
        fixture.Flow.BackButtonReleased += () => calls++;
        fixture.Play.Hand.PressKey(Key.Escape);
        Assert.Equal((1, "P"), (calls, fixture.Flow.CurrentView!.Key));
        fixture.Flow.ClearBackButtonAction();
        fixture.Play.Hand.PressKey(Key.Escape);
        fixture.Settle();
        Assert.Equal("A", fixture.Flow.CurrentView!.Key);

        // If a view closes when the button is pressed, the next view must ignore the release.
        fixture.Trigger("P");
        fixture.Settle();
        button.Pressed += Close;
        Input.Devices.Keys.Add(Key.Escape);
        fixture.Settle();
        button.Pressed -= Close;
        Input.Devices.Keys.Clear();
        fixture.Settle();
        Assert.Equal((1, "A"), (dialog.TimesShown, fixture.Flow.CurrentView!.Key));

        void Close() => fixture.Trigger("CLOSE");
    }

    private sealed class CountingDialog : IConfirmationDialog
    {
        public int TimesShown { get; private set; }
        public void Show() => TimesShown++;
    }

    /// <summary>
    /// The loading screen disappears before the new view opens. If another action starts before that, the loading
    /// screen stays until the view of this action is loaded.
    /// </summary>
    [Theory]
    [InlineData("", "cover, A close, B loaded, uncover, B open")]
    [InlineData("B", "cover, A close, B loaded, B close, B loaded, uncover, B open")]
    public void Loading_screen_covers_the_change_of_views(string nestedAction, string events)
    {
        using var fixture = new FlowFixture(Graph.Replace("loading=\"true\"", "loading=\"true\" reload=\"true\"")).Launch();
        var loadingScreen = Objects.NewTemplate("Cover");
        loadingScreen.Add<RecordingLoadingScreen>();
        fixture.Flow.LoadingScreenTemplate = loadingScreen.Get<LoadingScreen>();
        if (nestedAction.Length > 0) fixture.On("B loaded", nestedAction);
        fixture.Trigger("B");
        fixture.Settle();
        // The old view closes before the loading screen appears, so that the closing animation is visible.
        Assert.Equal(events.Replace("cover, A close", "A close, cover"), fixture.TakeEvents());
        Assert.False(fixture.Flow.LoadingScreen!.Object.ActiveSelf);
    }

    [Fact]
    public void Open_view_is_part_of_the_telemetry_context()
    {
        using var fixture = new FlowFixture(Graph).Launch();
        Assert.Equal("A.", KestryTelemetry.GetFullContext());
        fixture.Trigger("P");
        fixture.Settle();
        Assert.Equal("A.P.", KestryTelemetry.GetFullContext());
        fixture.Trigger("B");                                // removes both views without asking them to close
        fixture.Settle();
        Assert.Equal("B.", KestryTelemetry.GetFullContext());
    }
}

public sealed class RecordingLoadingScreen : LoadingScreen
{
    protected override void OnShowSequenceStarted() => RunForSomeFrames("cover", OnShown);
    protected override void OnHidingSequenceStarted() => RunForSomeFrames("uncover", OnHidden);

    private void RunForSomeFrames(string eventName, Action finish)
    {
        FlowFixture.Current.RecordEvent(eventName);
        StartTask(Wait());

        IEnumerator Wait()
        {
            for (int i = 0; i < 3; i++) yield return null;
            finish();
        }
    }
}
