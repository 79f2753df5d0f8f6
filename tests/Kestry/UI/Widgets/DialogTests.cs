using Kestry.Flow;
using Kestry.UI;

namespace Kestry.Tests.Frame.Widgets;

public sealed class DialogTests : IDisposable
{
    private readonly TestContent _content = new TestContent().IncludeGameContent();
    private readonly Play _play = new();
    private readonly List<string> _told = [];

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

    private DialogBuilder Builder(bool hears = true)
    {
        var builder = new DialogBuilder { TitleText = "Rain", MessageText = "Shall we go in?\\nIt is wet.", ConfirmButtonText = "Yes", CancelButtonText = "No" };
        builder.Opened += () => _told.Add("opened");
        builder.Closed += () => _told.Add("closed");
        if (!hears) return builder;
        builder.Confirmed += () => _told.Add("confirmed");
        builder.Cancelled += () => _told.Add("cancelled");
        return builder;
    }

    private static string? Screen => FlowManager.Instance.CurrentViewNode?.Key;
    private static NavigationLinks LinkOf(string button) => Objects.Find(button)!.Get<KUIButton>()!.Navigation;
    private static bool IsShown(string name) => Objects.Find(name) is not null;

    [Theory]
    [InlineData("Yes", "opened confirmed closed")]
    [InlineData("No", "opened cancelled closed")]
    [InlineData("Close", "opened closed")]
    [InlineData("Yes", "opened closed", false)]
    [InlineData("No", "opened closed", false)]
    public void A_dialog_tells_what_was_pressed_and_that_it_is_closed(string button, string expected, bool isHeard = true)
    {
        Builder(isHeard).ShowDialog();
        Settle();
        Assert.Equal(("DIALOG_PROMPT", "Shall we go in?\nIt is wet."), (Screen, Objects.Find("Message")!.Get<KUIText>()!.Value));
        _play.Tap(button);
        Settle();
        Assert.Equal(("MEADOW", expected), (Screen, string.Join(" ", _told)));
        Assert.False(IsShown("DialogPrompt"));
    }

    [Fact]
    public void The_device_asks_before_the_program_ends()
    {
        Kestry.TouchInput.TouchManager.PrewarmInstance();
        FlowManager.Instance.BackButton = Kestry.Platforms.BackButton.Create();
        FlowManager.Instance.AppQuitConfirmationDialog = new AppQuitConfirmationDialog();
        _play.Hand.PressKey(Key.Escape);
        Settle();
        Assert.Equal("DIALOG_PROMPT", Screen);
        _play.Hand.PressKey(Key.Escape);
        Settle();
        _play.StepFor(1);
        Assert.Equal(("MEADOW", false), (Screen, App.IsQuitting));

        _play.Hand.PressKey(Key.Escape);
        Settle();
        _play.Tap("Yes");
        Settle();
        Assert.Equal(("MEADOW", false), (Screen, App.IsQuitting));
        _play.StepFor(0.6f);
        Assert.True(App.IsQuitting);
    }

    [Theory]
    [InlineData(true, true, "No Yes")]
    [InlineData(true, false, "No")]
    [InlineData(false, false, "")]
    public void Only_what_the_builder_names_is_seen(bool hasCancel, bool hasConfirm, string buttons)
    {
        var builder = new DialogBuilder { CancelButtonText = hasCancel ? "No" : null, IsOverlayEnabled = false, IsCloseButtonActive = false, IsBackgroundButtonEnabled = false };
        if (hasConfirm) builder.Confirmed += () => { };
        builder.FlowParameters["TITLE"] = "Hello";
        builder.ShowDialog();
        Settle();
        Assert.Equal("Hello", Objects.Find("Title")!.Get<KUIText>()!.Value);
        Assert.Equal(buttons, string.Join(" ", ((string[])["No", "Yes", "Close", "Shade", "Message", "Content"]).Where(IsShown)));
        _play.Hand.Tap(new(30, 30));
        Settle();
        Assert.Equal("DIALOG_PROMPT", Screen);
    }

    [Theory, InlineData(40, true), InlineData(50, true), InlineData(60, false), InlineData(400, false)]
    public void However_long_the_message_is_the_buttons_are_seen(int words, bool fits)
    {
        new DialogBuilder { TitleText = "Rain", MessageText = string.Join(' ', Enumerable.Repeat("puddle", words)), ConfirmButtonText = "Yes" }.ShowDialog();
        Settle();
        Assert.Equal((fits, !fits), (IsShown("Message"), IsShown("Content")));
        Assert.All((string[])["Yes", "Close"], static button =>
        {
            var (middle, size) = ScreenBounds.Of(Objects.Find(button)!)!.Value;
            Assert.InRange(middle.Y, size / 2, Display.Main.RenderingSize.Y - size / 2);
        });
    }

    [Fact]
    public void What_a_builder_adds_is_seen_without_a_message()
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
    public void One_that_a_screen_asks_for_without_a_builder_can_be_read()
    {
        FlowManager.Instance.TriggerAction("GO_TO_DIALOG_PROMPT", new() { ["TITLE"] = "Rain" });
        Settle();
        Assert.Equal(("Rain", 50), (Objects.Find("Title")!.Get<KUIText>()!.Value, Objects.Find("Title")!.Get<KUIText>()!.MaxSize));
    }

    /// <summary>The shop's note lies below it, or comes over it.</summary>
    [Theory, InlineData("does nothing", "SHOP"), InlineData("closes it", "SHOP"), InlineData("leads on", "SHOP"), InlineData("keeps it", "DIALOG_PROMPT")]
    public void Who_hears_of_a_press_may_see_to_the_dialog(string what, string screen)
    {
        if (what != "leads on") FlowManager.Instance.TriggerAction("NOTE");
        Settle();
        var builder = Builder();
        builder.StaysOpen = what == "keeps it";
        if (what == "closes it") builder.Confirmed += DialogPromptView.CloseView;
        if (what == "leads on") builder.Confirmed += static () => FlowManager.Instance.TriggerAction("NOTE");
        builder.ShowDialog();
        Settle();
        _play.Tap("Yes");
        Settle();
        Assert.Equal(screen, Screen);
    }

    [Fact]
    public void A_question_that_the_next_screen_asks_behind_its_loading_screen_stays()
    {
        FlowManager.Instance.LoadingScreenTemplate = Objects.NewTemplate("Curtain").Add<SlowCurtain>();
        var builder = Builder();
        builder.Confirmed += static () => FlowManager.Instance.TriggerAction("SAIL", onViewDisplayed: static () => new DialogBuilder { TitleText = "Welcome" }.ShowDialog());
        FlowManager.Instance.TriggerAction("NOTE");
        Settle();
        builder.ShowDialog();
        Settle();
        _play.Tap("Yes");
        for (int i = 0; i < 3; i++) Settle();
        Assert.Equal(("DIALOG_PROMPT", "Welcome"), (Screen, Objects.Find("Title")?.Get<KUIText>()!.Value));
    }

    private sealed class SlowCurtain : Kestry.LoadingScreens.LoadingScreen
    {
        protected override void StartShowSequence() => StartTask(Fall());

        private IEnumerator Fall()
        {
            yield return Wait.Seconds(0.2f);
            OnShown();
        }
    }

    [Fact]
    public void More_buttons_are_copies_of_the_one_that_confirms()
    {
        var builder = Builder();
        builder.StaysOpen = true;
        builder.Confirmed += DialogPromptView.CloseView;
        builder.AddButton("Maybe", () => _told.Add("maybe"));
        builder.AddButton("Maybe", () => _told.Add("twice"));
        builder.ShowDialog();
        Settle();
        Assert.Equal("Maybe", Objects.Find("MaybeButton")!.Get<KUIButton>()!.Text!.Value);
        Assert.Equal(("Yes", "MaybeButton", "Close"), (LinkOf("No").Right?.Name, LinkOf("Yes").Right?.Name, LinkOf("MaybeButton").Up?.Name));
        _play.Tap("MaybeButton");
        _play.Tap("Yes");
        Settle();
        Assert.Equal("opened maybe confirmed closed", string.Join(" ", _told));
    }

    [Fact]
    public void One_asked_for_while_another_is_open_comes_in_its_place()
    {
        Builder().ShowDialog();
        Settle();
        new DialogBuilder { TitleText = "Sun" }.ShowDialog();
        Settle();
        Assert.Equal(("Sun", "opened closed"), (Objects.Find("Title")!.Get<KUIText>()!.Value, string.Join(" ", _told)));
    }

    [Fact]
    public void A_dialog_that_is_covered_as_soon_as_it_stands_does_not_listen()
    {
        FlowManager.Instance.TriggerAction("GO_TO_DIALOG_PROMPT", Builder().CreateFlowParameters(), static () => FlowManager.Instance.TriggerAction("NOTE"));
        Settle();
        Assert.Equal(("SHOP", true, false), (Screen, IsShown("DialogPrompt"), IsShown("Events")));
    }

    [Fact]
    public void A_screen_that_replaces_the_dialog_closes_it_for_its_builder_too()
    {
        Builder().ShowDialog();
        Settle();
        FlowManager.Instance.TriggerAction("GO_TO_SHOP");
        Settle();
        Assert.Equal(("SHOP", "opened closed"), (Screen, string.Join(" ", _told)));
    }

    [Fact]
    public void Nobody_confirms_while_the_internet_is_gone()
    {
        Kestry.Networking.KestryInternetReachability.PrewarmInstance();
        var builder = Builder();
        builder.IsInternetEnabled = true;
        builder.ShowDialog();
        Settle();
        var (yes, close, message) = (Objects.Find("Yes")!.Get<KUIButton>()!, Objects.Find("Close")!.Transform, Objects.Find("Message")!.Get<KUIText>()!);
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
    public void Nothing_in_the_world_is_touched_through_a_dialog()
    {
        Kestry.Cameras.CameraManager.Init();
        Kestry.TouchInput.TouchManager.PrewarmInstance();
        _play.Step();
        var toy = Objects.New("Toy").Add<Touch.TouchRecorder>();
        toy.Object.Add<BoxCollider>().Size = new(1000, 700, 1);
        new Kestry.TouchInput.TouchableComponent(toy, swallowsTouches: true).RegisterTouchComponent();
        _play.Hand.Tap(new(640, 100));
        Assert.Equal("began ended", toy.TakeEvents());
        var builder = Builder();
        builder.IsBackgroundButtonEnabled = false;
        builder.ShowDialog();
        Settle();
        _play.Hand.Tap(new(640, 100));
        _play.Hand.Tap(Play.PointOf(Objects.Find("Message")!));
        Assert.Equal("", toy.TakeEvents());
        _play.Tap("No");
        Settle();
        _play.Hand.Tap(new(640, 100));
        Assert.Equal("began ended", toy.TakeEvents());
    }
}
