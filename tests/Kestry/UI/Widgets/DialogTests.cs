using Kestry.Flow;
using Kestry.UI;

namespace Kestry.Tests.UI.Widgets;

public sealed class DialogTests : IDisposable
{
    private readonly TestContent _content = new TestContent().IncludeGameContent();
    private readonly Play _play = new();
    private readonly List<string> _events = [];

    public DialogTests()
    {
        _content.Write("test/XML/Flow.xml", """<flow><view key="MEADOW" name="Meadow" exitsOnBack="true"/><view key="SHOP" name="Shop"/><action key="GO_TO_SHOP" view="SHOP"/><action key="NOTE" view="SHOP" popup="true"/><action key="SAIL" view="QUAY" loading="true"/><view key="QUAY" name="Quay"/></flow>""");
        foreach (var name in (string[])["Meadow", "Shop", "Quay"]) _content.Write($"test/Scenes/{name}.scene.json", $$"""{"objects": [{"name": "{{name}}", "components": [{"type": "View"}]}]}""");
        FlowManager.Instance.Launch("XML/Flow", "MEADOW");
        Settle();
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private void Settle()
    {
        _play.Step();
        _play.StepUntil(() => !FlowManager.Instance.IsBusy, seconds: 5);
        _play.Step(3);
    }

    private DialogBuilder Builder(bool hasHandlers = true)
    {
        var builder = new DialogBuilder { TitleText = "Rain", MessageText = "Shall we go in?\\nIt is wet.", ConfirmButtonText = "Yes", CancelButtonText = "No" };
        builder.Opened += () => _events.Add("opened");
        builder.Closed += () => _events.Add("closed");
        if (!hasHandlers) return builder;
        builder.Confirmed += () => _events.Add("confirmed");
        builder.Cancelled += () => _events.Add("cancelled");
        return builder;
    }

    private static string? CurrentView => FlowManager.Instance.CurrentViewNode?.Key;
    private static NavigationLinks LinkOf(string button) => Objects.Find(button)!.Get<KUIButton>()!.Navigation;
    private static bool IsShown(string name) => Objects.Find(name) is not null;

    [Theory]
    [InlineData("Yes", "opened confirmed closed")]
    [InlineData("No", "opened cancelled closed")]
    [InlineData("Close", "opened closed")]
    [InlineData("Yes", "opened closed", false)]
    [InlineData("No", "opened closed", false)]
    public void Dialog_reports_the_pressed_button_and_that_it_was_closed(
        string button, string expected, bool hasHandlers = true)
    {
        Builder(hasHandlers).ShowDialog();
        Settle();
        Assert.Equal(("DIALOG_PROMPT", "Shall we go in?\nIt is wet."), (CurrentView, Objects.Find("Message")!.Get<KUIText>()!.Value));
        _play.Tap(button);
        Settle();
        Assert.Equal(("MEADOW", expected), (CurrentView, string.Join(" ", _events)));
        Assert.False(IsShown("DialogPrompt"));
    }

    [Fact]
    public void Back_button_asks_for_confirmation_before_the_app_quits()
    {
        Kestry.TouchInput.TouchManager.PrewarmInstance();
        FlowManager.Instance.BackButton = Kestry.Platforms.BackButton.Create();
        FlowManager.Instance.AppQuitConfirmationDialog = new AppQuitConfirmationDialog();
        _play.Hand.PressKey(Key.Escape);
        Settle();
        Assert.Equal("DIALOG_PROMPT", CurrentView);
        _play.Hand.PressKey(Key.Escape);
        Settle();
        _play.StepFor(1);
        Assert.Equal(("MEADOW", false), (CurrentView, App.IsQuitting));

        _play.Hand.PressKey(Key.Escape);
        Settle();
        _play.Tap("Yes");
        Settle();
        Assert.Equal(("MEADOW", false), (CurrentView, App.IsQuitting));
        _play.StepFor(0.6f);
        Assert.True(App.IsQuitting);
    }

    [Theory]
    [InlineData(true, true, "No Yes")]
    [InlineData(true, false, "No")]
    [InlineData(false, false, "")]
    public void Dialog_shows_only_the_elements_that_its_builder_defines(bool hasCancel, bool hasConfirm, string buttons)
    {
        var builder = new DialogBuilder
        {
            CancelButtonText = hasCancel ? "No" : null,
            IsOverlayEnabled = false,
            IsCloseButtonActive = false,
            IsBackgroundButtonEnabled = false
        };
        if (hasConfirm) builder.Confirmed += () => { };
        builder.FlowParameters["TITLE"] = "Hello";
        builder.ShowDialog();
        Settle();
        Assert.Equal("Hello", Objects.Find("Title")!.Get<KUIText>()!.Value);
        Assert.Equal(buttons, string.Join(" ", ((string[])["No", "Yes", "Close", "Shade", "Message", "Content"]).Where(IsShown)));
        _play.Hand.Tap(new(30, 30));
        Settle();
        Assert.Equal("DIALOG_PROMPT", CurrentView);
    }

    [Theory, InlineData(40, true), InlineData(50, true), InlineData(60, false), InlineData(400, false)]
    public void Buttons_are_visible_however_long_the_message_is(int words, bool fits)
    {
        var builder = new DialogBuilder
        {
            TitleText = "Rain",
            MessageText = string.Join(' ', Enumerable.Repeat("puddle", words)),
            ConfirmButtonText = "Yes"
        };
        builder.ShowDialog();
        Settle();
        Assert.Equal((fits, !fits), (IsShown("Message"), IsShown("Content")));
        Assert.All((string[])["Yes", "Close"], static button =>
        {
            var (middle, size) = ScreenBounds.Of(Objects.Find(button)!)!.Value;
            Assert.InRange(middle.Y, size / 2, Display.Main.RenderingSize.Y - size / 2);
        });
    }

    [Fact]
    public void Dialog_without_a_message_shows_its_additional_content()
    {
        var drum = Objects.New("Drum", layoutRectangle: true);
        drum.Add<Image>();
        var builder = new DialogBuilder { TitleText = "Rain" };
        builder.AddContent((LayoutRect)drum.Transform);
        builder.ShowDialog();
        Settle();
        Assert.Equal((true, false), (IsShown("Drum"), IsShown("Message")));
    }

    [Fact]
    public void Dialog_opened_by_a_flow_action_shows_its_title()
    {
        FlowManager.Instance.TriggerAction("GO_TO_DIALOG_PROMPT", new() { ["TITLE"] = "Rain" });
        Settle();
        Assert.Equal(("Rain", 50), (Objects.Find("Title")!.Get<KUIText>()!.Value, Objects.Find("Title")!.Get<KUIText>()!.MaxSize));
    }

    /// <summary>The popup "NOTE" was opened before the dialog, or is opened by the handler.</summary>
    [Theory, InlineData("does nothing", "SHOP"), InlineData("closes the dialog", "SHOP"), InlineData("opens the popup", "SHOP"), InlineData("keeps the dialog", "DIALOG_PROMPT")]
    public void Handler_of_a_dialog_button_can_close_replace_or_keep_the_dialog(string reaction, string view)
    {
        if (reaction != "opens the popup") FlowManager.Instance.TriggerAction("NOTE");
        Settle();
        var builder = Builder();
        builder.StaysOpen = reaction == "keeps the dialog";
        if (reaction == "closes the dialog") builder.Confirmed += DialogPromptView.CloseView;
        if (reaction == "opens the popup") builder.Confirmed += static () => FlowManager.Instance.TriggerAction("NOTE");
        builder.ShowDialog();
        Settle();
        _play.Tap("Yes");
        Settle();
        Assert.Equal(view, CurrentView);
    }

    [Fact]
    public void Dialog_opened_behind_a_loading_screen_stays_open()
    {
        FlowManager.Instance.LoadingScreenTemplate = Objects.NewTemplate("Curtain").Add<SlowLoadingScreen>();
        var builder = Builder();
        static void Welcome() => new DialogBuilder { TitleText = "Welcome" }.ShowDialog();
        builder.Confirmed += static () => FlowManager.Instance.TriggerAction("SAIL", onViewDisplayed: Welcome);
        FlowManager.Instance.TriggerAction("NOTE");
        Settle();
        builder.ShowDialog();
        Settle();
        _play.Tap("Yes");
        for (int i = 0; i < 3; i++) Settle();
        Assert.Equal(("DIALOG_PROMPT", "Welcome"), (CurrentView, Objects.Find("Title")?.Get<KUIText>()!.Value));
    }

    private sealed class SlowLoadingScreen : Kestry.LoadingScreens.LoadingScreen
    {
        protected override void StartShowSequence() => StartTask(ShowSlowly());

        private IEnumerator ShowSlowly()
        {
            yield return Wait.Seconds(0.2f);
            OnShown();
        }
    }

    [Fact]
    public void Additional_dialog_buttons_are_copied_from_the_confirm_button()
    {
        var builder = Builder();
        builder.StaysOpen = true;
        builder.Confirmed += DialogPromptView.CloseView;
        builder.AddButton("Maybe", () => _events.Add("maybe"));
        builder.AddButton("Maybe", () => _events.Add("twice"));
        builder.ShowDialog();
        Settle();
        Assert.Equal("Maybe", Objects.Find("MaybeButton")!.Get<KUIButton>()!.Text!.Value);
        Assert.Equal(("Yes", "MaybeButton", "Close"), (LinkOf("No").Right?.Name, LinkOf("Yes").Right?.Name, LinkOf("MaybeButton").Up?.Name));
        _play.Tap("MaybeButton");
        _play.Tap("Yes");
        Settle();
        Assert.Equal("opened maybe confirmed closed", string.Join(" ", _events));
    }

    [Fact]
    public void Opening_a_second_dialog_replaces_the_first_one()
    {
        Builder().ShowDialog();
        Settle();
        new DialogBuilder { TitleText = "Sun" }.ShowDialog();
        Settle();
        Assert.Equal(("Sun", "opened closed"), (Objects.Find("Title")!.Get<KUIText>()!.Value, string.Join(" ", _events)));
    }

    [Fact]
    public void Dialog_that_is_covered_immediately_receives_no_input()
    {
        FlowManager.Instance.TriggerAction(
            "GO_TO_DIALOG_PROMPT",
            Builder().CreateFlowParameters(),
            static () => FlowManager.Instance.TriggerAction("NOTE"));
        Settle();
        Assert.Equal(("SHOP", true, false), (CurrentView, IsShown("DialogPrompt"), IsShown("Events")));
    }

    [Fact]
    public void DialogBuilder_raises_Closed_when_another_view_replaces_the_dialog()
    {
        Builder().ShowDialog();
        Settle();
        FlowManager.Instance.TriggerAction("GO_TO_SHOP");
        Settle();
        Assert.Equal(("SHOP", "opened closed"), (CurrentView, string.Join(" ", _events)));
    }

    [Fact]
    public void Confirm_button_is_disabled_while_the_internet_is_unreachable()
    {
        Kestry.Networking.KestryInternetReachability.PrewarmInstance();
        var builder = Builder();
        builder.IsInternetEnabled = true;
        builder.ShowDialog();
        Settle();
        var yes = Objects.Find("Yes")!.Get<KUIButton>()!;
        var close = Objects.Find("Close")!.Transform;
        var message = Objects.Find("Message")!.Get<KUIText>()!;
        foreach (bool isCovered in (bool[])[false, true])
        {
            if (isCovered) FlowManager.Instance.TriggerAction("NOTE");
            Settle();
            foreach (bool isReachable in (bool[])[false, true])
            {
                Kestry.Networking.KestryInternetReachability.Instance.InternetIsReachableCallback(isReachable ? "true" : "false");
                Assert.Equal((isReachable, isReachable ? 1 : 1.25f), (yes.Interactable, close.LocalScale.X));
                Assert.EndsWith("Shall we go in?\nIt is wet.", message.Value);
            }
        }
    }

    [Fact]
    public void Objects_behind_a_dialog_receive_no_touches()
    {
        Kestry.Cameras.CameraManager.Init();
        Kestry.TouchInput.TouchManager.PrewarmInstance();
        _play.Step();
        var target = Objects.New("Toy").Add<Touch.TouchRecorder>();
        target.Object.Add<BoxCollider>().Size = new(1000, 700, 1);
        new Kestry.TouchInput.TouchableComponent(target, swallowsTouches: true).RegisterTouchComponent();
        _play.Hand.Tap(new(640, 100));
        Assert.Equal("began ended", target.TakeEvents());
        var builder = Builder();
        builder.IsBackgroundButtonEnabled = false;
        builder.ShowDialog();
        Settle();
        _play.Hand.Tap(new(640, 100));
        _play.Hand.Tap(Play.PointOf(Objects.Find("Message")!));
        Assert.Equal("", target.TakeEvents());
        _play.Tap("No");
        Settle();
        _play.Hand.Tap(new(640, 100));
        Assert.Equal("began ended", target.TakeEvents());
    }
}
