using Kestry.LoadingScreens;
using Kestry.Pausing;
using Kestry.TouchInput;

namespace Kestry.Tests.UI.LoadingScreens;

public sealed class LoadingScreenTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestContent _folder = new();
    private readonly List<string> _events = [];

    public LoadingScreenTests()
    {
        foreach (var (clip, length) in ((string, float)[])[("Start", 1), ("Cycle", 2), ("End", 1)])
            _folder.Write($"test/Clips/{clip}.asset.json", $$"""{"type": "Clip", "Length": {{length}}, "Loops": {{(clip == "Cycle" ? "true" : "false")}}}""");
        foreach (var id in (string[])["Bay", "Default"])
            _folder.Write($"test/Scenes/{id}.scene.json", $$"""
                {"objects": [{"name": "Lamp"}, {"name": "{{id}}", "components": [{"type": "FlowLoadingScreenBehaviour", "_id": "{{id}}", "_instance": "#./Screen"}],
                 "children": [{"name": "Screen", "components": [{"type": "AnimatedLoadingScreen"}, {"type": "ClipPlayer", "clips": ["Clips/Start", "Clips/Cycle", "Clips/End"]}]}]}]}
                """);
        _folder.Write("test/Scenes/Empty.scene.json", """{"objects": [{"name": "Lamp"}]}""");
        foreach (var id in (string[])["Bay", "Default", "Empty"])
            _folder.Write($"test/Screens/{id}.asset.json", $$"""{"type": "LoadingScreenDescriptorAsset", "_data": {"_id": "{{id}}", "_sceneReference": "Scenes/{{id}}"} }""");
        _ = TouchManager.Instance;
    }

    public void Dispose()
    {
        _play.Dispose();
        _folder.Dispose();
    }

    // ---- Animated loading screen ----

    private AnimatedLoadingScreen Screen()
    {
        _play.Load("Default", LoadMode.Additive);
        return Objects.Find("Screen")!.Need<AnimatedLoadingScreen>();
    }

    [Theory]
    [InlineData(0.5f, 4), InlineData(1.5f, 4)]               // hidden early: the screen still appears completely and plays one loop before it disappears
    [InlineData(5.5f, 6.5f)]                                 // has already completed a loop, so it disappears immediately
    public void Loading_screen_plays_at_least_one_loop_before_it_disappears(float hideAfter, float hidden)
    {
        var screen = Screen();
        double start = Clock.Time, shownAt = 0, hiddenAt = 0;
        screen.Show(() => shownAt = Clock.Time - start);
        _play.StepFor(hideAfter);
        screen.Hide(() => hiddenAt = Clock.Time - start);
        Assert.True(screen.IsBusy);
        _play.StepUntil(() => !screen.IsBusy);
        Assert.Equal(1, shownAt, 0.1);
        Assert.Equal(hidden, hiddenAt, 0.1);
        Assert.Equal((false, false), (screen.IsBusy, screen.Object.ActiveSelf));
    }

    [Fact]
    public void Loading_screen_stays_when_it_is_shown_again_before_it_has_disappeared()
    {
        var screen = Screen();
        screen.Show(() => _events.Add("shown"));
        screen.Hide(() => _events.Add("hidden"));
        _play.StepFor(0.5f);
        screen.Show(() => _events.Add("shown again"));
        _play.StepFor(6);
        Assert.Equal(["shown", "shown again"], _events);
        Assert.Equal((false, true), (screen.IsBusy, screen.Object.ActiveSelf));
        screen.Hide();
        _play.StepFor(1.1f);
        Assert.Equal((3, false), (_events.Count, screen.Object.ActiveSelf));
    }

    [Fact]
    public void Hide_calls_its_callback_even_if_the_loading_screen_is_not_shown()
    {
        var screen = Screen();
        for (int i = 0; i < 2; i++)
        {
            screen.Hide(() => _events.Add("hidden"));
            _play.StepUntil(() => !screen.IsBusy);
        }
        Assert.Equal(["hidden", "hidden"], _events);
    }

    private sealed class BrokenLoadingScreen : LoadingScreen
    {
        protected override void OnShowSequenceStarted() => throw new InvalidOperationException("on purpose");
        protected override void OnHidingSequenceStarted() => throw new InvalidOperationException("on purpose");
    }

    [Fact]
    public void Loading_screen_can_still_be_hidden_after_an_exception()
    {
        _play.ExpectErrors();
        var screen = Objects.New("Broken").Add<BrokenLoadingScreen>();
        screen.Show(static () => throw new InvalidOperationException("on purpose"));
        Assert.False(screen.IsBusy);
        screen.Hide(() => _events.Add("hidden"));
        Assert.Equal((false, false, "hidden"), (screen.IsBusy, screen.Object.ActiveSelf, Assert.Single(_events)));
    }

    [Fact]
    public void Animated_loading_screen_pauses_with_the_game()
    {
        var screen = Screen();
        screen.Show();
        PauseManager.Instance.Pause();
        _play.StepFor(3);
        Assert.True(screen.IsBusy);
        PauseManager.Instance.Resume();
        _play.StepFor(1.1f);
        Assert.False(screen.IsBusy);
    }

    [Fact]
    public void Loading_screen_without_clips_appears_and_disappears_immediately()
    {
        var screen = Objects.New("Plain").Add<AnimatedLoadingScreen>();
        screen.Show(() => _events.Add("shown"));
        screen.Hide(() => _events.Add("hidden"));
        Assert.Equal(["shown", "hidden"], _events);
    }

    [Fact]
    public void ScreenBufferLoadingScreen_disables_all_cameras_until_it_is_hidden()
    {
        var camera = Objects.New("Camera").Add<Camera>();
        var screen = Objects.New("Frozen").Add<ScreenBufferLoadingScreen>();
        screen.Show();
        _play.StepUntil(() => !screen.IsBusy);
        Assert.Empty(Camera.All);
        screen.Hide();
        Assert.Equal([camera], Camera.All);
        Assert.Equal((ClearMode.Color, true), (camera.Clear, screen.Object.ActiveSelf));

        screen.Show(() => _events.Add("shown"));            // hidden before it has appeared
        screen.Hide(() => _events.Add("hidden"));
        _play.Step(3);
        Assert.Equal(["shown", "hidden"], _events);
        Assert.Equal([camera], Camera.All);

        screen.Show();
        _play.Step(3);
        screen.Hide(() => screen.Show());
        Assert.True(screen.IsBusy);
        _play.Step(3);
        Assert.False(screen.IsBusy || Camera.All.Any());
        screen.Hide();

        screen.Show(() => screen.Hide());
        _play.Step(3);
        Assert.Equal([camera], Camera.All);
        screen.Show();
        _play.Step(3);
        Objects.DestroyNow(screen.Object);                   // destroyed while it is shown
        Assert.Equal([camera], Camera.All);
    }

    // ---- Service ----

    private LoadingScreenService Service()
    {
        var service = new LoadingScreenService(Resources.Load<LoadingScreenDescriptorAsset>("Screens/Default")!);
        service.AddScreen(Resources.Load<LoadingScreenDescriptorAsset>("Screens/Bay")!);
        service.AddScreen(Resources.Load<LoadingScreenDescriptorAsset>("Screens/Empty")!);
        service.LoadingScreenShown += (_, screen) => _events.Add($"shown {screen?.ID}{GetTouchState()}");
        service.LoadingScreenHidden += (_, screen) => _events.Add($"hidden {screen?.ID}{GetTouchState()}");
        return service;

        static string GetTouchState() => TouchManager.Instance.IsHandlingTouches ? "" : " untouchable";
    }

    [Theory]
    [InlineData("bay", "shown Bay untouchable, hidden Bay")]                   // IDs are not case-sensitive
    [InlineData("Moon", "shown Default untouchable, hidden Default")]
    [InlineData("Empty", "shown , hidden ")]                                   // the scene has no loading screen, but the events are raised nevertheless
    public void Service_shows_and_hides_the_requested_loading_screen(string id, string events)
    {
        var service = Service();
        if (id == "Empty") _play.ExpectErrors();
        foreach (bool hidesImmediately in (bool[])[false, true])
        {
            service.ShowScreen(id);
            if (!hidesImmediately) _play.StepUntil(() => _events.Count > 0);
            service.HideScreen();
            service.HideScreen();
            _play.StepUntil(() => _events.Count > 1);
            _play.StepFor(5);
            Assert.Equal(events, string.Join(", ", _events.Take(2)));
            Assert.Equal(["Untitled"], Scene.Loaded.Select(static scene => scene.Name));
            _events.Clear();
        }
    }

    [Fact]
    public void Scene_without_a_loading_screen_can_be_hidden_at_any_time()
    {
        _play.ExpectErrors();
        var service = Service();
        // Hidden while the scene is loading, while it is unloading, and after that.
        for (int frames = 0; frames < 8; frames++)
        {
            service.ShowScreen("Empty");
            _play.Step(frames);
            service.HideScreen();
            _play.StepFor(1);
            Assert.Equal(["shown ", "hidden "], _events);
            _events.Clear();
        }
    }

    [Fact]
    public void LoadingScreenService_throws_if_another_loading_screen_is_already_shown()
    {
        var service = Service();
        service.HideScreen();
        service.ShowScreen("Moon", fallbackDefault: false);
        Assert.Equal(["hidden ", "shown "], _events);

        service.ShowScreen("Bay");
        Assert.Contains("Attempted to show \"Default\" while \"Bay\" is active.", Assert.Throws<InvalidOperationException>(service.ShowScreen).Message);
        _play.StepFor(2);
        Assert.Throws<InvalidOperationException>(() => service.ShowScreen("Bay"));
        service.HideScreen();
        _play.StepFor(5);
        service.ShowScreen();
    }
}
