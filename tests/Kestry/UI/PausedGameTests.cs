using Kestry.Audio;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Timing;
using Kestry.UI;
using Kestry.UI.Components;

namespace Kestry.Tests.UI;

/// <summary>
/// Runs everything that takes time: updates, coroutines, timers, tweens, clips and particles. <c>ToString</c> returns
/// the progress of each of them.
/// </summary>
public sealed class TimeCounter : Component, IPointerClickHandler
{
    private readonly Utilities.Timer _timer = new(0.31f);
    private AutoTimer? _autoTimer;
    private float _lateUpdated, _tweened, _timerTweened;
    private int _waited, _repeated, _timed, _autoTimed;

    public float Updated { get; private set; }
    public float ClickProgress { get; private set; }

    protected override void OnStart()
    {
        StartTask(Wait());
        Repeat(() => _repeated++, 0.2f, 0.17f);
        Transform.MoveLocalTo(new(0, 0, 100), 20).Ease(Ease.Linear);
        new Sequence().Append(Transform.ScaleTo(1.1f, 0.2f)).Append(Transform.ScaleTo(1, 0.3f)).Loops(-1);
        Tweens.Value(0, 1, 15, to => _tweened = to);
        _timer.OnDone += () =>
        {
            _timed++;
            _timer.Restart();
        };
        _timer.Start();
        _autoTimer = new(this, 0.23f);
        _autoTimer.Completed += timer =>
        {
            _autoTimed++;
            timer.Start();
            Tweens.Value(_timerTweened, _autoTimed, 0.2f, to => _timerTweened = to);
        };
        _autoTimer.Start();
    }

    private IEnumerator Wait()
    {
        for (; ; _waited++) yield return Engine.Wait.Seconds(0.13f);
    }

    protected override void Update()
    {
        Updated += Clock.Delta;
        _timer.Update();
    }

    public void OnPointerClick(PointerEvent e) => Tweens.Value(0, 1, 0.3f, to => ClickProgress = to);

    protected override void LateUpdate() => _lateUpdated += Clock.Delta;

    public override string ToString() =>
        $"{Updated:0.000} {_lateUpdated:0.000} waited {_waited}, repeated {_repeated}, timed {_timed} {_autoTimed}, "
        + $"at {Transform.LocalPosition.Z:0.000} {Transform.LocalScale.X:0.000} {_tweened:0.000} {_timerTweened:0.000}, "
        + $"{Get<ClipPlayer>()!.State("Cycle")!.Time:0.000}, {Get<ParticleSystem>()!.Time:0.000}";
}

/// <summary>A small app. Its first view also contains a world, which can be paused as if a menu were open.</summary>
internal sealed class PausableApp : IDisposable
{
    private const string TimeCounter = """{"type": "TimeCounter"}, {"type": "ClipPlayer", "clips": ["Clips/Cycle"], "Automatic": "Cycle"}, {"type": "ParticleSystem", "Rate": 20, "Duration": 90}""";

    private readonly TestContent _content = new TestContent().IncludeGameContent();

    public PausableApp()
    {
        foreach (var (clip, length) in ((string, float)[])[("Start", 0.4f), ("Cycle", 0.7f), ("End", 0.5f)])
            _content.Write($"test/Clips/{clip}.asset.json", $$"""{"type": "Clip", "Length": {{length}}, "Loops": {{(clip == "Cycle" ? "true" : "false")}} }""");
        _content.Write("test/XML/Flow.xml", """
            <flow>
                <view key="QUAY" name="Quay" exitsOnBack="true"/> <view key="SHOP" name="Shop"/>
                <action key="GO_TO_SHOP" view="SHOP"/> <action key="GO_TO_QUAY" view="QUAY"/> <action key="NOTE" view="SHOP" popup="true"/>
                <action key="SAIL_TO_SHOP" view="SHOP" loading="true"/> <action key="SAIL_TO_QUAY" view="QUAY" loading="true"/>
            </flow>
            """);
        _content.Write("test/Scenes/Quay.scene.json", $$$"""
            {"objects": [{"name": "Quay", "components": [{"type": "View"}, {{{TimeCounter}}}], "children": [
                {"name": "Sea", "children": [
                    {"name": "Boat", "components": [{{{TimeCounter}}}]},
                    {"name": "Film", "rect": {}, "components": [{"type": "SpriteRenderer"}, {{{TimeCounter}}}]},
                    {"name": "Game", "template": "Interface/Canvas", "layer": "Default", "children": [{"name": "Star", "rect": {}, "components": [{{{TimeCounter}}}]}]},
                    {"name": "Sign", "rect": {}, "components": [{"type": "Canvas", "Mode": "World"}], "children": [{"name": "Word", "layer": "UI", "rect": {}, "components": [{{{TimeCounter}}}]}]}]},
                {"name": "Events", "components": [{"type": "KUIEventSystem", "_canvas": "#Canvas"}]},
                {"name": "Canvas", "template": "Interface/Canvas", "children": [
                    {"name": "Badge", "rect": {"AnchoredPosition": [-450, 0], "SizeDelta": [80, 80]}, "components": [{"type": "KUIImage"}, {{{TimeCounter}}}]},
                    {"name": "Switch", "template": "Interface/Switch"},
                    {"name": "Section", "template": "Interface/Section"},
                    {"name": "Tray", "rect": {"SizeDelta": [400, 100]}, "components": [{"type": "KUIImage"}, {"type": "UIPanel", "HiddenPositionDiff": [0, -300, 0]}]},
                    {"name": "Element", "rect": {}, "components": [{"type": "UIElementBehaviour", "_id": "Element", "_showTransition": "Grow", "_hideTransition": "Fall"}]},
                    {"name": "Heart", "rect": {}}]},
                {"name": "Compass", "layer": "GUI", "components": [{"type": "UIPanel", "HiddenPositionDiff": [0, -300, 0]}], "children": [{"name": "Needle", "components": [{{{TimeCounter}}}]}]}]}]}
            """);
        _content.Write("test/Scenes/Shop.scene.json", """{"objects": [{"name": "Shop", "components": [{"type": "View"}]}]}""");
        _content.Write("test/Waves.template.json", """{"name": "Waves", "components": [{"type": "AnimatedLoadingScreen"}, {"type": "ClipPlayer", "clips": ["Clips/Start", "Clips/Cycle", "Clips/End"]}]}""");
        _content.Write("test/Grow.asset.json", """{"type": "ScaleTransitionAsset", "_duration": 0.2, "_target": [1, 1, 1]}""");
        _content.Write("test/Fall.asset.json", """{"type": "MoveTransitionAsset", "_duration": 0.3, "_target": [0, -500, 0], "_isRelative": true}""");
        _content.Write("test/Beat.asset.json", """{"type": "PulseTransitionAsset", "_duration": 0.1, "_target": [2, 2, 2], "_pulseCount": 2}""");
        Kestry.Cameras.CameraManager.Init();
        Kestry.TouchInput.TouchManager.PrewarmInstance();
        Flow.LoadingScreenTemplate = Resources.Load<LoadingScreen>("Waves");
        Flow.OverlayTemplate = Resources.Load<SceneObject>("Interface/Shade");
        Flow.Launch("XML/Flow", "QUAY");
        Play.StepUntil(static () => CurrentViewKey == "QUAY");
        Play.Step(3);
    }

    public Play Play { get; } = new();
    public static FlowManager Flow => FlowManager.Instance;
    public static string? CurrentViewKey => Flow.IsBusy ? null : Flow.CurrentViewNode?.Key;

    public T Find<T>(string name) where T : class => Objects.Find(name)!.Need<T>();

    public string Describe(params string[] names) =>
        string.Join("; ", names.Select(name => Find<TimeCounter>(name).ToString()));

    public void Dispose()
    {
        Play.Dispose();
        _content.Dispose();
    }
}

/// <summary>Views, UI and audio need as much time as usual while the game is paused.</summary>
/// <remarks>Add a line to the list below for each new kind of activity.</remarks>
public sealed class PausedGameTests
{
    /// <summary>Each activity consists of steps.</summary>
    /// <remarks>A step starts something, and returns a condition that is true when this has ended.</remarks>
    private static readonly Dictionary<string, Func<PausableApp, IEnumerable<Func<bool>>>> s_activities = new()
    {
        ["views"] = static _ => Navigate("GO_TO_SHOP", "SHOP", "GO_TO_QUAY", "QUAY"),
        ["popups"] = static _ => Navigate("NOTE", "SHOP", "CLOSE", "QUAY"),
        ["loading screens"] = static _ => Navigate("SAIL_TO_SHOP", "SHOP", "SAIL_TO_QUAY", "QUAY"),
        ["dialogs"] = ShowDialog,
        ["elements"] = static app => Show(app.Find<UIElementBehaviour>("Element")),
        ["pulses"] = Pulse,
        ["panels"] = static app => Slide(app.Find<UIPanel>("Tray")),
        ["panels without a canvas"] = static app => Slide(app.Find<UIPanel>("Compass")),
        ["switches"] = Switch,
        ["sections"] = Open,
        ["music"] = PlayMusic,
        ["sounds"] = PlaySound,
        ["tweens after a tap"] = TapBadge,
        ["quitting"] = Quit
    };

    private static IEnumerable<Func<bool>> Navigate(params string[] actionsAndScreens)
    {
        for (int i = 0; i < actionsAndScreens.Length; i += 2)
        {
            PausableApp.Flow.TriggerAction(actionsAndScreens[i]);
            var viewKey = actionsAndScreens[i + 1];
            yield return () => PausableApp.CurrentViewKey == viewKey;
        }
    }

    private static IEnumerable<Func<bool>> ShowDialog(PausableApp app)
    {
        var builder = new DialogBuilder { TitleText = "Rain", CancelButtonText = "No" };
        builder.Cancelled += DialogPromptView.CloseView;
        builder.ShowDialog();
        yield return static () => PausableApp.CurrentViewKey == "DIALOG_PROMPT"
            && Objects.FindFirst<SpringingPanel>()!.Transform.LocalScale.X == 1;
        app.Play.Tap("No");
        yield return static () => PausableApp.CurrentViewKey == "QUAY";
    }

    private static IEnumerable<Func<bool>> Quit(PausableApp app)
    {
        new AppQuitConfirmationDialog().Show();
        yield return static () => PausableApp.CurrentViewKey == "DIALOG_PROMPT";
        app.Play.Tap("Yes");
        yield return static () => App.IsQuitting;
    }

    private static IEnumerable<Func<bool>> TapBadge(PausableApp app)
    {
        app.Play.Tap("Badge");
        yield return () => app.Find<TimeCounter>("Badge").ClickProgress == 1;
    }

    private static IEnumerable<Func<bool>> Show(UIElementBehaviour element)
    {
        bool isDone = true;
        element.Shown += _ => isDone = true;
        element.Hidden += _ => isDone = false;
        element.Hide();
        yield return () => !isDone;
        element.Show();
        yield return () => isDone;
    }

    private static IEnumerable<Func<bool>> Pulse(PausableApp app)
    {
        var pulse = Resources.Load<TransitionAsset>("Beat")!;
        pulse.Subject = Objects.Find("Heart")!.Transform;
        bool isOver = false;
        pulse.Stopped += _ => isOver = true;
        pulse.StartTransition();
        yield return () => isOver;
    }

    private static IEnumerable<Func<bool>> Slide(UIPanel panel)
    {
        panel.Hide();
        yield return () => panel.CurrentAnimation == null;
        panel.Show();
        yield return () => panel.CurrentAnimation == null;
    }

    private static IEnumerable<Func<bool>> Switch(PausableApp app)
    {
        var (pressed, knob) = (app.Find<KUIToggleSwitch>("Switch"), (LayoutRect)Objects.Find("Switch")!.Transform.Find("Knob")!);
        foreach (float goal in (float[])[92 - 23, 23])
        {
            pressed.Value = !pressed.Value;
            yield return () => Math.Abs(knob.AnchoredPosition.X - goal) < 0.01f;
        }
    }

    private static IEnumerable<Func<bool>> Open(PausableApp app)
    {
        var section = Objects.Find("Section")!.InChildren<KUIExpandableLayoutElement>()!;
        section.Open();
        yield return () => section.IsOpen();
        section.Close();
        yield return () => section.IsClosed();
    }

    private static IEnumerable<Func<bool>> PlayMusic(PausableApp app)
    {
        var song = new AudioClip("Song", new short[80000], 1, 8000);
        var audio = AudioManager.Instance;
        audio.PlayMusic(song);
        yield return () => audio.PlayingMusicClip == song && audio.PlayingMusicAudioSource.Volume == 1;
        audio.DuckMusic(duckedVolume: 0.2f, duckingInterval: 1.5f, volumeChangePerSecond: 2);
        yield return () => audio.PlayingMusicAudioSource.Volume < 0.3f;
        yield return () => audio.PlayingMusicAudioSource.Volume == 1;
        audio.StopMusic();
        yield return () => !audio.IsPlayingMusic;
    }

    private static IEnumerable<Func<bool>> PlaySound(PausableApp app)
    {
        var call = new AudioClip("Gull", new short[80000], 1, 8000);
        AudioManager.Instance.PlaySFX(call, delay: 0.4f);
        yield return () => AudioManager.Instance.IsSFXPlaying(call);
    }

    /// <summary>Returns how many frames each step takes if the game is paused from the given frame on.</summary>
    private static List<string> Run(int pausedFrom)
    {
        using var app = new PausableApp();
        var results = new List<string>();
        int firstFrame = FrameLoop.FrameCount;
        foreach (var (kind, ask) in s_activities)
        {
            var frames = kind;
            foreach (var isDone in ask(app))
            {
                int asked = FrameLoop.FrameCount;
                for (; !isDone() && FrameLoop.FrameCount < asked + 600; app.Play.Step())
                    if (FrameLoop.FrameCount >= firstFrame + pausedFrom) Clock.TimeScale = 0;
                frames += $" {FrameLoop.FrameCount - asked}";
            }
            results.Add(frames);
        }
        return results;
    }

    [Fact]
    public void Pausing_the_game_does_not_delay_views_UI_or_audio()
    {
        var unpaused = Run(int.MaxValue / 2);
        Assert.DoesNotContain(unpaused, static results => results.Contains(" 600"));
        foreach (int pausedFrom in (int[])[0, 40, 150, 333]) Assert.Equal(unpaused, Run(pausedFrom));
    }

    /// <summary>
    /// A view can contain parts of the game, for example a clock, which must not continue while the game is paused.
    /// </summary>
    [Fact]
    public void View_behind_a_popup_pauses_with_the_game()
    {
        using var app = new PausableApp();
        PausableApp.Flow.TriggerAction("NOTE");
        app.Play.StepUntil(static () => PausableApp.CurrentViewKey == "SHOP");
        Clock.TimeScale = 0;
        app.Play.Step();
        var counted = GetCounters();
        app.Play.StepFor(2);
        Assert.Equal(counted, GetCounters());
        PausableApp.Flow.TriggerAction("CLOSE");
        app.Play.StepUntil(static () => PausableApp.CurrentViewKey == "QUAY");
        app.Play.StepFor(0.5f);
        Assert.NotEqual(counted, GetCounters());

        string GetCounters() => app.Describe("Quay").Split(", at")[0];
    }

    [Fact]
    public void Object_moved_from_the_UI_into_the_world_pauses_with_the_game()
    {
        using var app = new PausableApp();
        Clock.TimeScale = 0;
        app.Play.Step();
        var (needle, sign) = (GetSeconds("Needle"), GetSeconds("Word"));
        app.Play.Step(60);
        Assert.Equal((needle + 1, sign), (GetSeconds("Needle"), GetSeconds("Word")), AreClose);
        Objects.Find("Needle")!.Transform.SetParent(Objects.Find("Sea")!.Transform);
        app.Find<Canvas>("Sign").Mode = RenderMode.ScreenOverlay;
        app.Play.Step(60);
        Assert.Equal((needle + 1, sign + 1), (GetSeconds("Needle"), GetSeconds("Word")), AreClose);

        float GetSeconds(string name) => app.Find<TimeCounter>(name).Updated;
        static bool AreClose((float, float) a, (float, float) b) =>
            Math.Abs(a.Item1 - b.Item1) + Math.Abs(a.Item2 - b.Item2) < 0.01f;
    }

    /// <summary>The world includes world-space text, even on the UI layer, and canvases on the default layer.</summary>
    [Fact]
    public void Pausing_affects_the_world_but_not_the_UI()
    {
        using var app = new PausableApp();
        Clock.TimeScale = 0;
        app.Play.Step();
        var world = app.Describe("Boat", "Film", "Star", "Word");
        app.Play.StepFor(2);
        Assert.Equal(world, app.Describe("Boat", "Film", "Star", "Word"));
        var pausedUI = app.Describe("Quay", "Badge", "Needle");

        using var running = new PausableApp();
        running.Play.Step();
        running.Play.StepFor(2);
        Assert.Equal(running.Describe("Quay", "Badge", "Needle"), pausedUI);
    }
}
