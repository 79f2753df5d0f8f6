using Kestry.LoadingScreens;
using Kestry.Pausing;
using Kestry.TouchInput;

namespace Kestry.Tests.Frame.LoadingScreens;

public sealed class LoadingScreenTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestContent _folder = new();
    private readonly List<string> _notes = [];

    public LoadingScreenTests()
    {
        foreach (var (clip, length) in ((string, float)[])[("Start", 1), ("Cycle", 2), ("End", 1)])
            _folder.Write($"test/Clips/{clip}.asset.json", $$"""{"type": "Clip", "Length": {{length}}, "Loops": {{(clip == "Cycle" ? "true" : "false")}}}""");
        foreach (var id in (string[])["Bay", "Usual"])
            _folder.Write($"test/Scenes/{id}.scene.json", $$"""
                {"objects": [{"name": "Lamp"}, {"name": "{{id}}", "components": [{"type": "FlowLoadingScreenBehaviour", "_id": "{{id}}", "_instance": "#./Screen"}],
                 "children": [{"name": "Screen", "components": [{"type": "AnimatedLoadingScreen"}, {"type": "ClipPlayer", "clips": ["Clips/Start", "Clips/Cycle", "Clips/End"]}]}]}]}
                """);
        _folder.Write("test/Scenes/Empty.scene.json", """{"objects": [{"name": "Lamp"}]}""");
        foreach (var id in (string[])["Bay", "Usual", "Empty"])
            _folder.Write($"test/Screens/{id}.asset.json", $$"""{"type": "LoadingScreenDescriptorAsset", "_data": {"_id": "{{id}}", "_sceneReference": "Scenes/{{id}}"} }""");
        _ = TouchManager.Instance;
    }

    public void Dispose()
    {
        _play.Dispose();
        _folder.Dispose();
    }

    // ---- A screen that is animated ----

    private AnimatedLoadingScreen Screen()
    {
        _play.Load("Usual", LoadMode.Additive);
        return Objects.Find("Screen")!.Need<AnimatedLoadingScreen>();
    }

    [Theory]
    [InlineData(0.5f, 4), InlineData(1.5f, 4)]               // it comes, moves once and leaves, however soon it is sent away
    [InlineData(5.5f, 6.5f)]                                 // or at once, when it was long enough there
    public void It_stays_for_a_moment_at_least(float hideAfter, float hidden)
    {
        var screen = Screen();
        double begin = Clock.Time, shownAt = 0, hiddenAt = 0;
        screen.Show(() => shownAt = Clock.Time - begin);
        _play.StepFor(hideAfter);
        screen.Hide(() => hiddenAt = Clock.Time - begin);
        Assert.True(screen.IsBusy);
        _play.StepUntil(() => !screen.IsBusy);
        Assert.Equal(1, shownAt, 0.1);
        Assert.Equal(hidden, hiddenAt, 0.1);
        Assert.Equal((false, false), (screen.IsBusy, screen.Object.ActiveSelf));
    }

    [Fact]
    public void It_stays_when_it_is_wanted_again_before_it_has_left()
    {
        var screen = Screen();
        screen.Show(() => _notes.Add("shown"));
        screen.Hide(() => _notes.Add("hidden"));
        _play.StepFor(0.5f);
        screen.Show(() => _notes.Add("shown again"));
        _play.StepFor(6);
        Assert.Equal(["shown", "shown again"], _notes);
        Assert.Equal((false, true), (screen.IsBusy, screen.Object.ActiveSelf));
        screen.Hide();
        _play.StepFor(1.1f);
        Assert.Equal((3, false), (_notes.Count, screen.Object.ActiveSelf));
    }

    [Fact]
    public void Nobody_waits_for_a_screen_to_leave_that_never_came_or_has_left()
    {
        var screen = Screen();
        for (int i = 0; i < 2; i++)
        {
            screen.Hide(() => _notes.Add("hidden"));
            _play.StepUntil(() => !screen.IsBusy);
        }
        Assert.Equal(["hidden", "hidden"], _notes);
    }

    private sealed class BrokenLoadingScreen : LoadingScreen
    {
        protected override void OnShowSequenceStarted() => throw new InvalidOperationException("on purpose");
        protected override void OnHidingSequenceStarted() => throw new InvalidOperationException("on purpose");
    }

    [Fact]
    public void Nobody_waits_for_a_screen_that_fails_nor_for_who_listens_to_it()
    {
        _play.ExpectErrors();
        var screen = Objects.New("Broken").Add<BrokenLoadingScreen>();
        screen.Show(static () => throw new InvalidOperationException("on purpose"));
        Assert.False(screen.IsBusy);
        screen.Hide(() => _notes.Add("hidden"));
        Assert.Equal((false, false, "hidden"), (screen.IsBusy, screen.Object.ActiveSelf, Assert.Single(_notes)));
    }

    [Fact]
    public void It_stands_still_while_the_game_is_paused()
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
    public void Without_clips_it_comes_and_leaves_at_once()
    {
        var screen = Objects.New("Plain").Add<AnimatedLoadingScreen>();
        screen.Show(() => _notes.Add("shown"));
        screen.Hide(() => _notes.Add("hidden"));
        Assert.Equal(["shown", "hidden"], _notes);
    }

    [Fact]
    public void The_last_picture_stays_while_no_camera_draws()
    {
        var camera = Objects.New("Camera").Add<Camera>();
        var screen = Objects.New("Frozen").Add<ScreenBufferLoadingScreen>();
        screen.Show();
        _play.StepUntil(() => !screen.IsBusy);
        Assert.Empty(Camera.All);
        screen.Hide();
        Assert.Equal([camera], Camera.All);
        Assert.Equal((ClearMode.Color, true), (camera.Clear, screen.Object.ActiveSelf));

        screen.Show(() => _notes.Add("shown"));             // and away again before it has come
        screen.Hide(() => _notes.Add("hidden"));
        _play.Step(3);
        Assert.Equal(["shown", "hidden"], _notes);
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
        Objects.DestroyNow(screen.Object);                   // another one takes its place
        Assert.Equal([camera], Camera.All);
    }

    // ---- The service ----

    private LoadingScreenService Service()
    {
        var service = new LoadingScreenService(Resources.Load<LoadingScreenDescriptorAsset>("Screens/Usual")!);
        service.AddScreen(Resources.Load<LoadingScreenDescriptorAsset>("Screens/Bay")!);
        service.AddScreen(Resources.Load<LoadingScreenDescriptorAsset>("Screens/Empty")!);
        service.LoadingScreenShown += (_, screen) => _notes.Add($"shown {screen?.ID}{(TouchManager.Instance.IsHandlingTouches ? "" : " untouchable")}");
        service.LoadingScreenHidden += (_, screen) => _notes.Add($"hidden {screen?.ID}{(TouchManager.Instance.IsHandlingTouches ? "" : " untouchable")}");
        return service;
    }

    [Theory]
    [InlineData("bay", "shown Bay untouchable, hidden Bay")]                   // however it is written
    [InlineData("Moon", "shown Usual untouchable, hidden Usual")]
    [InlineData("Empty", "shown , hidden ")]                                   // there is none in its scene: nobody waits in vain
    public void The_screen_of_a_journey_comes_and_leaves(string id, string notes)
    {
        var service = Service();
        if (id == "Empty") _play.ExpectErrors();
        foreach (bool hidesAtOnce in (bool[])[false, true])
        {
            service.ShowScreen(id);
            if (!hidesAtOnce) _play.StepUntil(() => _notes.Count > 0);
            service.HideScreen();
            service.HideScreen();
            _play.StepUntil(() => _notes.Count > 1);
            _play.StepFor(5);
            Assert.Equal(notes, string.Join(", ", _notes.Take(2)));
            Assert.Equal(["Untitled"], Scene.Loaded.Select(static scene => scene.Name));
            _notes.Clear();
        }
    }

    [Fact]
    public void One_screen_at_a_time()
    {
        var service = Service();
        service.HideScreen();
        service.ShowScreen("Moon", fallbackDefault: false);
        Assert.Equal(["hidden ", "shown "], _notes);

        service.ShowScreen("Bay");
        Assert.Contains("Attempted to show \"Usual\" while \"Bay\" is active.", Assert.Throws<InvalidOperationException>(service.ShowScreen).Message);
        _play.StepFor(2);
        Assert.Throws<InvalidOperationException>(() => service.ShowScreen("Bay"));
        service.HideScreen();
        _play.StepFor(5);
        service.ShowScreen();
    }
}
