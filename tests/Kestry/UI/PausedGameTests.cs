using Kestry.Audio;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Timing;
using Kestry.UI;
using Kestry.UI.Components;

namespace Kestry.Tests.Frame;

/// <summary>Does whatever takes time, in each way that there is.</summary>
public sealed class Busy : Component, IPointerClickHandler
{
    private readonly Utilities.Timer _timer = new(0.31f);
    private AutoTimer? _autoTimer;
    private float _lateUpdated, _swept, _struck;
    private int _waited, _repeated, _timed, _autoTimed;

    public float Updated { get; private set; }
    public float Rung { get; private set; }

    protected override void OnStart()
    {
        StartTask(Wait());
        Repeat(() => _repeated++, 0.2f, 0.17f);
        Transform.MoveLocalTo(new(0, 0, 100), 20).Ease(Ease.Linear);
        new Sequence().Append(Transform.ScaleTo(1.1f, 0.2f)).Append(Transform.ScaleTo(1, 0.3f)).Loops(-1);
        Tweens.Value(0, 1, 15, to => _swept = to);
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
            Tweens.Value(_struck, _autoTimed, 0.2f, to => _struck = to);
        };
        _autoTimer.Start();
    }

    private IEnumerator Wait()
    {
        for (;; _waited++) yield return Engine.Wait.Seconds(0.13f);
    }

    protected override void Update()
    {
        Updated += Clock.Delta;
        _timer.Update();
    }

    public void OnPointerClick(PointerEvent e) => Tweens.Value(0, 1, 0.3f, to => Rung = to);

    protected override void LateUpdate() => _lateUpdated += Clock.Delta;

    public override string ToString() =>
        $"{Updated:0.000} {_lateUpdated:0.000} waited {_waited}, repeated {_repeated}, timed {_timed} {_autoTimed}, at {Transform.LocalPosition.Z:0.000} {Transform.LocalScale.X:0.000} {_swept:0.000} {_struck:0.000}, " +
        $"{Get<ClipPlayer>()!.State("Cycle")!.Time:0.000}, {Get<ParticleSystem>()!.Time:0.000}";
}

/// <summary>A small app. Its first screen has a place below it, and that may stand still, as under a menu.</summary>
internal sealed class PausableApp : IDisposable
{
    private const string Busy = """{"type": "Busy"}, {"type": "ClipPlayer", "clips": ["Clips/Cycle"], "Automatic": "Cycle"}, {"type": "ParticleSystem", "Rate": 20, "Duration": 90}""";

    private readonly TestContent _content = new TestContent().IncludeGameContent();

    public Play Play { get; } = new();
    public static FlowManager Flow => FlowManager.Instance;
    public static string? Screen => Flow.IsBusy ? null : Flow.CurrentViewNode?.Key;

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
            {"objects": [{"name": "Quay", "components": [{"type": "View"}, {{{Busy}}}], "children": [
                {"name": "Sea", "children": [
                    {"name": "Boat", "components": [{{{Busy}}}]},
                    {"name": "Film", "rect": {}, "components": [{"type": "SpriteRenderer"}, {{{Busy}}}]},
                    {"name": "Game", "template": "Interface/Canvas", "layer": "Default", "children": [{"name": "Star", "rect": {}, "components": [{{{Busy}}}]}]},
                    {"name": "Sign", "rect": {}, "components": [{"type": "Canvas", "Mode": "World"}], "children": [{"name": "Word", "layer": "UI", "rect": {}, "components": [{{{Busy}}}]}]}]},
                {"name": "Events", "components": [{"type": "KUIEventSystem", "_canvas": "#Canvas"}]},
                {"name": "Canvas", "template": "Interface/Canvas", "children": [
                    {"name": "Badge", "rect": {"AnchoredPosition": [-450, 0], "SizeDelta": [80, 80]}, "components": [{"type": "KUIImage"}, {{{Busy}}}]},
                    {"name": "Switch", "template": "Interface/Switch"},
                    {"name": "Section", "template": "Interface/Section"},
                    {"name": "Tray", "rect": {"SizeDelta": [400, 100]}, "components": [{"type": "KUIImage"}, {"type": "UIPanel", "HiddenPositionDiff": [0, -300, 0]}]},
                    {"name": "Element", "rect": {}, "components": [{"type": "UIElementBehaviour", "_id": "Element", "_showTransition": "Grow", "_hideTransition": "Fall"}]},
                    {"name": "Heart", "rect": {}}]},
                {"name": "Compass", "layer": "GUI", "components": [{"type": "UIPanel", "HiddenPositionDiff": [0, -300, 0]}], "children": [{"name": "Needle", "components": [{{{Busy}}}]}]}]}]}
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
        Play.StepUntil(static () => Screen == "QUAY");
        Play.Step(3);
    }

    public T Find<T>(string name) where T : class => Objects.Find(name)!.Need<T>();

    public string Look(params string[] names) => string.Join("; ", names.Select(name => Find<Busy>(name).ToString()));

    public void Dispose()
    {
        Play.Dispose();
        _content.Dispose();
    }
}

/// <summary>What lies on a screen, is heard or leads on takes as long as ever while an app's world stands still. Who adds a further kind adds a line.</summary>
public sealed class PausedGameTests
{
    /// <summary>Each asks for something, tells how to see that it is there, and asks for the next.</summary>
    private static readonly Dictionary<string, Func<PausableApp, IEnumerable<Func<bool>>>> all = new()
    {
        ["screens"] = static _ => Lead("GO_TO_SHOP", "SHOP", "GO_TO_QUAY", "QUAY"),
        ["popups"] = static _ => Lead("NOTE", "SHOP", "CLOSE", "QUAY"),
        ["loading screens"] = static _ => Lead("SAIL_TO_SHOP", "SHOP", "SAIL_TO_QUAY", "QUAY"),
        ["dialogs"] = Ask,
        ["elements"] = static quay => Show(quay.Find<UIElementBehaviour>("Element")),
        ["pulses"] = Beat,
        ["panels"] = static quay => Slide(quay.Find<UIPanel>("Tray")),
        ["panels without a canvas"] = static quay => Slide(quay.Find<UIPanel>("Compass")),
        ["switches"] = Switch,
        ["sections"] = Open,
        ["music"] = Play,
        ["sounds"] = Sound,
        ["what a tap begins"] = Ring,
        ["quitting"] = Quit
    };

    private static IEnumerable<Func<bool>> Lead(params string[] actionsAndScreens)
    {
        for (int i = 0; i < actionsAndScreens.Length; i += 2)
        {
            PausableApp.Flow.TriggerAction(actionsAndScreens[i]);
            var screen = actionsAndScreens[i + 1];
            yield return () => PausableApp.Screen == screen;
        }
    }

    private static IEnumerable<Func<bool>> Ask(PausableApp quay)
    {
        var builder = new DialogBuilder { TitleText = "Rain", CancelButtonText = "No" };
        builder.Cancelled += DialogPromptView.CloseView;
        builder.ShowDialog();
        yield return static () => PausableApp.Screen == "DIALOG_PROMPT" && Objects.FindFirst<SpringingPanel>()!.Transform.LocalScale.X == 1;
        quay.Play.Tap("No");
        yield return static () => PausableApp.Screen == "QUAY";
    }

    private static IEnumerable<Func<bool>> Quit(PausableApp quay)
    {
        new AppQuitConfirmationDialog().Show();
        yield return static () => PausableApp.Screen == "DIALOG_PROMPT";
        quay.Play.Tap("Yes");
        yield return static () => App.IsQuitting;
    }

    private static IEnumerable<Func<bool>> Ring(PausableApp quay)
    {
        quay.Play.Tap("Badge");
        yield return () => quay.Find<Busy>("Badge").Rung == 1;
    }

    private static IEnumerable<Func<bool>> Show(UIElementBehaviour element)
    {
        bool isThere = true;
        element.Shown += _ => isThere = true;
        element.Hidden += _ => isThere = false;
        element.Hide();
        yield return () => !isThere;
        element.Show();
        yield return () => isThere;
    }

    private static IEnumerable<Func<bool>> Beat(PausableApp quay)
    {
        var beat = Resources.Load<TransitionAsset>("Beat")!;
        beat.Subject = Objects.Find("Heart")!.Transform;
        bool isOver = false;
        beat.Stopped += _ => isOver = true;
        beat.StartTransition();
        yield return () => isOver;
    }

    private static IEnumerable<Func<bool>> Slide(UIPanel panel)
    {
        panel.Hide();
        yield return () => panel.CurrentAnimation == null;
        panel.Show();
        yield return () => panel.CurrentAnimation == null;
    }

    private static IEnumerable<Func<bool>> Switch(PausableApp quay)
    {
        var (pressed, knob) = (quay.Find<KUIToggleSwitch>("Switch"), (LayoutRect)Objects.Find("Switch")!.Transform.Find("Knob")!);
        foreach (float goal in (float[])[92 - 23, 23])
        {
            pressed.Value = !pressed.Value;
            yield return () => Math.Abs(knob.AnchoredPosition.X - goal) < 0.01f;
        }
    }

    private static IEnumerable<Func<bool>> Open(PausableApp quay)
    {
        var part = Objects.Find("Section")!.InChildren<KUIExpandableLayoutElement>()!;
        part.Open();
        yield return () => part.IsOpen();
        part.Close();
        yield return () => part.IsClosed();
    }

    private static IEnumerable<Func<bool>> Play(PausableApp quay)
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

    private static IEnumerable<Func<bool>> Sound(PausableApp quay)
    {
        var call = new AudioClip("Gull", new short[80000], 1, 8000);
        AudioManager.Instance.PlaySFX(call, delay: 0.4f);
        yield return () => AudioManager.Instance.IsSFXPlaying(call);
    }

    /// <summary>After how many frames each was there, with a world that stands still from some frame on.</summary>
    private static List<string> Run(int stillAt)
    {
        using var quay = new PausableApp();
        var told = new List<string>();
        int begin = FrameLoop.FrameCount;
        foreach (var (kind, ask) in all)
        {
            var frames = kind;
            foreach (var isThere in ask(quay))
            {
                int asked = FrameLoop.FrameCount;
                for (; !isThere() && FrameLoop.FrameCount < asked + 600; quay.Play.Step())
                    if (FrameLoop.FrameCount >= begin + stillAt) Clock.TimeScale = 0;
                frames += $" {FrameLoop.FrameCount - asked}";
            }
            told.Add(frames);
        }
        return told;
    }

    [Fact]
    public void Whatever_is_asked_for_comes_and_goes_as_ever()
    {
        var usual = Run(int.MaxValue / 2);
        Assert.DoesNotContain(usual, static told => told.Contains(" 600"));
        foreach (int stillAt in (int[])[0, 40, 150, 333]) Assert.Equal(usual, Run(stillAt));
    }

    /// <summary>The clock of a game may well be counted in its page itself.</summary>
    [Fact]
    public void A_page_under_a_menu_stands_still_with_its_place()
    {
        using var quay = new PausableApp();
        PausableApp.Flow.TriggerAction("NOTE");
        quay.Play.StepUntil(static () => PausableApp.Screen == "SHOP");
        Clock.TimeScale = 0;
        quay.Play.Step();
        var page = Counted();
        quay.Play.StepFor(2);
        Assert.Equal(page, Counted());
        PausableApp.Flow.TriggerAction("CLOSE");
        quay.Play.StepUntil(static () => PausableApp.Screen == "QUAY");
        quay.Play.StepFor(0.5f);
        Assert.NotEqual(page, Counted());

        string Counted() => quay.Look("Quay").Split(", at")[0];
    }

    [Fact]
    public void What_is_carried_into_the_world_stands_still_there_and_a_sign_that_comes_onto_the_screen_wakes()
    {
        using var quay = new PausableApp();
        Clock.TimeScale = 0;
        quay.Play.Step();
        var (carried, sign) = (Seconds("Needle"), Seconds("Word"));
        quay.Play.Step(60);
        Assert.Equal((carried + 1, sign), (Seconds("Needle"), Seconds("Word")), Together);
        Objects.Find("Needle")!.Transform.SetParent(Objects.Find("Sea")!.Transform);
        quay.Find<Canvas>("Sign").Mode = RenderMode.ScreenOverlay;
        quay.Play.Step(60);
        Assert.Equal((carried + 1, sign + 1), (Seconds("Needle"), Seconds("Word")), Together);

        float Seconds(string name) => quay.Find<Busy>(name).Updated;
        static bool Together((float, float) a, (float, float) b) => Math.Abs(a.Item1 - b.Item1) + Math.Abs(a.Item2 - b.Item2) < 0.01f;
    }

    /// <summary>A sign in the world is part of that, also where its letters are made for screens, and so is a game that is played on a canvas below them.</summary>
    [Fact]
    public void Nothing_of_the_world_moves_and_all_else_moves_on()
    {
        using var quay = new PausableApp();
        Clock.TimeScale = 0;
        quay.Play.Step();
        var world = quay.Look("Boat", "Film", "Star", "Word");
        quay.Play.StepFor(2);
        Assert.Equal(world, quay.Look("Boat", "Film", "Star", "Word"));
        var still = quay.Look("Quay", "Badge", "Needle");

        using var running = new PausableApp();
        running.Play.Step();
        running.Play.StepFor(2);
        Assert.Equal(running.Look("Quay", "Badge", "Needle"), still);
    }
}
