using Kestry.Analytics;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Platforms;

namespace Kestry.Tests.Frame.Flow;

/// <summary>What screens are given, where they stand, what covers them, and what the back button does.</summary>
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
    public void A_screen_hears_the_caller_before_the_action_before_itself()
    {
        using var stage = new FlowFixture(Graph).Launch();
        stage.Flow.TriggerAction("P", new() { ["DRINK"] = "Tea" });
        stage.Settle();
        var view = stage.Flow.CurrentView!;
        Assert.Equal(["A", "P", "Tea", "Apple", "Kitchen"], ((string[])["FROM", "ACTION", "DRINK", "FOOD", "ROOM"]).Select(view.GetParameter));
        Assert.Equal(("A", "P"), (view.FromViewKey, view.FromActionKey));
    }

    [Theory]
    [InlineData("P", -4, -3f), InlineData("P Q", -5, -4f), InlineData("P Q CLOSE", -4, -2.9f), InlineData("P CLOSE", 0, null), InlineData("Bare", -4, null), InlineData("P B", 0, null), InlineData("Home", 0, null)]
    public void Popups_stand_before_what_they_cover_and_dim_it(string actions, float depth, float? dimming)
    {
        using var stage = new FlowFixture(Graph).Launch();
        stage.Flow.OverlayTemplate = Objects.NewTemplate("Dimming");
        foreach (var action in actions.Split(' '))
        {
            stage.Trigger(action);
            stage.Settle();
        }
        Assert.Equal(depth, stage.Flow.CurrentView!.Transform.LocalPosition.Z);
        Assert.Equal(dimming, Objects.Find("Dimming(Clone)")?.Transform.LocalPosition.Z);
    }

    [Fact]
    public void The_back_button_asks_to_quit_closes_popups_or_obeys_who_listens()
    {
        using var stage = new FlowFixture(Graph).Launch();
        var question = new Question();
        stage.Flow.AppQuitConfirmationDialog = question;
        var button = BackButton.Create();
        stage.Flow.BackButton = button;
        _ = TouchInput.TouchManager.Instance;

        stage.Play.Hand.PressKey(Key.Escape);
        Assert.Equal(1, question.Asked);

        stage.Trigger("P");
        stage.Settle();
        int heard = 0;
        stage.Flow.BackButtonReleased += () => heard++;
        stage.Play.Hand.PressKey(Key.Escape);
        Assert.Equal((1, "P"), (heard, stage.Flow.CurrentView!.Key));
        stage.Flow.ClearBackButtonAction();
        stage.Play.Hand.PressKey(Key.Escape);
        stage.Settle();
        Assert.Equal("A", stage.Flow.CurrentView!.Key);

        // A screen that goes when the button is pressed does not hand the release on to the next one.
        stage.Trigger("P");
        stage.Settle();
        button.Pressed += Close;
        Input.Devices.Keys.Add(Key.Escape);
        stage.Settle();
        button.Pressed -= Close;
        Input.Devices.Keys.Clear();
        stage.Settle();
        Assert.Equal((1, "A"), (question.Asked, stage.Flow.CurrentView!.Key));

        void Close() => stage.Trigger("CLOSE");
    }

    private sealed class Question : IConfirmationDialog
    {
        public int Asked { get; private set; }
        public void Show() => Asked++;
    }

    /// <summary>The loading screen covers the change, leaves before the new screen opens, and is there for a second change that begins meanwhile.</summary>
    [Theory]
    [InlineData("", "cover, A close, B loaded, uncover, B open")]
    [InlineData("B", "cover, A close, B loaded, B close, B loaded, uncover, B open")]
    public void A_loading_screen_covers_the_change(string thenAtOnce, string notes)
    {
        using var stage = new FlowFixture(Graph.Replace("loading=\"true\"", "loading=\"true\" reload=\"true\"")).Launch();
        var cover = Objects.NewTemplate("Cover");
        cover.Add<RecordingLoadingScreen>();
        stage.Flow.LoadingScreenTemplate = cover.Get<LoadingScreen>();
        if (thenAtOnce.Length > 0) stage.On("B loaded", thenAtOnce);
        stage.Trigger("B");
        stage.Settle();
        // The old screen closes before anything is shown: what it plays then is to be seen.
        Assert.Equal(notes.Replace("cover, A close", "A close, cover"), stage.TakeEvents());
        Assert.False(stage.Flow.LoadingScreen!.Object.ActiveSelf);
    }

    [Fact]
    public void Each_screen_is_a_context_of_the_telemetry_from_its_opening_to_its_end()
    {
        using var stage = new FlowFixture(Graph).Launch();
        Assert.Equal("A.", KestryTelemetry.GetFullContext());
        stage.Trigger("P");
        stage.Settle();
        Assert.Equal("A.P.", KestryTelemetry.GetFullContext());
        stage.Trigger("B");                                  // takes both away without asking them
        stage.Settle();
        Assert.Equal("B.", KestryTelemetry.GetFullContext());
    }
}

public sealed class RecordingLoadingScreen : LoadingScreen
{
    protected override void OnShowSequenceStarted() => Later("cover", OnShown);
    protected override void OnHidingSequenceStarted() => Later("uncover", OnHidden);

    private void Later(string note, Action then)
    {
        FlowFixture.Current.Note(note);
        StartTask(Wait());

        IEnumerator Wait()
        {
            for (int i = 0; i < 3; i++) yield return null;
            then();
        }
    }
}
