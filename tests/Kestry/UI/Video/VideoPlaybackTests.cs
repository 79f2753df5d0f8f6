using Kestry.Audio;
using Kestry.Flow;
using Kestry.Platforms;
using Kestry.TouchInput;
using Kestry.UI;
using Kestry.Video;

namespace Kestry.Tests.UI.Video;

/// <summary>Tests videos that are shown from the view "MEADOW", some of which lead to the view "SHOP".</summary>
public sealed class VideoPlaybackTests : IDisposable, IConfirmationDialog
{
    private readonly TestContent _content = new TestContent().IncludeGameContent();
    private readonly TestVideos _videos = new();
    private readonly Play _play = new();
    private readonly List<string> _events = [];

    public VideoPlaybackTests()
    {
        _content.Write("test/XML/Flow.xml", """
            <flow><view key="MEADOW" name="Meadow" exitsOnBack="true"/><view key="SHOP" name="Shop" exitsOnBack="true"/><action key="GO_TO_SHOP" view="SHOP" queue="true"/>
            <view key="BEGIN" name="Begin"><parameter key="FLOW_ACTION_ON_CLOSED" type="string">GO_TO_SHOP</parameter></view></flow>
            """);
        foreach (var name in (string[])["Meadow", "Shop"]) _content.Write($"test/Scenes/{name}.scene.json", $$"""{"objects": [{"name": "{{name}}", "components": [{"type": "View"}]}]}""");
        var events = Objects.Copy(Resources.Load<SceneObject>("Interface/DefaultEvents")!);
        InputSystemHandler.RegisterDefaultSystem(events.Get<KUIEventSystemController>()!);
        Flow.BackButton = BackButton.Create();
        Flow.AppQuitConfirmationDialog = this;
    }

    private static FlowManager Flow => FlowManager.Instance;
    private static VideoPlayer Player => Objects.Find("VideoPlayer")!.Get<VideoPlayer>()!;

    public void Dispose()
    {
        _play.Dispose();
        _videos.Dispose();
        _content.Dispose();
    }

    void IConfirmationDialog.Show() => _events.Add("asked to quit");

    private void Launch(string view)
    {
        Flow.Launch("XML/Flow", view);
        _play.StepUntil(() => !Flow.IsBusy && Flow.CurrentView is not null);
    }

    private void Settle(string view)
    {
        for (int i = 0; i < 300 && (Flow.IsBusy || Flow.CurrentViewNode?.Key != view); i++) _play.Step();
        bool isShown = !Flow.IsBusy && Flow.CurrentViewNode?.Key == view;
        var log = string.Join("\n", _play.LogLines);
        Assert.True(isShown, $"{Flow.CurrentViewNode?.Key} {Flow.IsBusy} {Events} {log}");
        _play.Step(5);
        Assert.Equal((view, true), (Flow.CurrentViewNode!.Key, TouchManager.Instance.IsHandlingTouches));
    }

    private VideoResource CreateVideo(
        string name, int frames = 15, bool isSkippable = false, params VideoWriter.Track[] tracks)
    {
        var video = Resources.Create<VideoResource>();
        video.Clip = new VideoClip(_videos.Make(frames, tracks: tracks));
        video.Name = name;
        if (isSkippable) video.ViewsBeforeSkipEnabled = 0;
        return video;
    }

    private void Show(VideoResource? video, Action? next = null)
    {
        KestryVideoPlayer.TriggerVideoView(video, new()
        {
            PlaybackStarted = shown => _events.Add($"{shown!.Name} starts"),
            PlaybackCompleted = shown => End($"{shown!.Name} ends"),
            PlaybackSkipped = shown => End($"{shown?.Name ?? "nothing"} is skipped"),
            ErrorReceived = (_, error) => _events.Add($"{error} error")
        });

        void End(string eventName)
        {
            _events.Add(eventName);
            next?.Invoke();
        }
    }

    private string Events => string.Join(", ", _events);

    [Fact]
    public void Video_plays_to_its_end_and_returns_to_the_previous_view()
    {
        Launch("MEADOW");
        var video = CreateVideo("Ducks", frames: 30);
        Show(video);
        Settle("VIDEO_PLAYER");
        Assert.True(Display.Main.NeverSleeps);
        _play.StepUntil(() => Player.Frame > 0);
        var image = Objects.Find("Film")!;
        // As wide as the window.
        Assert.Equal(new Vector2(1280, 640), image.Transform.WorldScale.XY() * Display.Main.RenderingSize.Y / 768);

        _play.Hand.PressKey(Key.Escape);                       // has no effect, because a new video can't be skipped
        Settle("MEADOW");
        Assert.Equal("Ducks starts, Ducks ends", Events);
        Assert.Equal((1, true, false), (video.ViewCount, video.IsSkippable, Display.Main.NeverSleeps));
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Only_a_video_with_sound_pauses_music_and_other_sounds(bool hasSound)
    {
        Launch("MEADOW");
        AudioClip clip = new("Steady", new short[80_000], 1, 8000);
        AudioManager.Instance.PlayMusic(clip);
        var fountain = Objects.New("Fountain").Add<AudioSource>();
        fountain.Clip = clip;
        fountain.Play();
        VideoWriter.Track[] tracks = hasSound ? [new("eng", new short[8000], 1, 8000)] : [];
        Show(CreateVideo("Ducks", frames: 30, tracks: tracks));
        Settle("VIDEO_PLAYER");
        _play.StepUntil(() => Player.Frame > 5);
        Assert.Equal((!hasSound, !hasSound), (AudioManager.Instance.IsPlayingMusic, fountain.IsPlaying));
        Settle("MEADOW");
        Assert.Equal((true, true), (AudioManager.Instance.IsPlayingMusic, fountain.IsPlaying));
    }

    [Theory, InlineData("key", false), InlineData("button", false), InlineData("beside", false), InlineData("key", true), InlineData("beside", true)]
    public void Video_can_be_skipped_once_it_was_watched(string method, bool isFirstTime)
    {
        Launch("MEADOW");
        var video = CreateVideo("Ducks", frames: isFirstTime ? 15 : 300, isSkippable: !isFirstTime);
        video.IsLooping = isFirstTime;
        Show(video, () => Flow.TriggerAction("GO_TO_SHOP"));
        Settle("VIDEO_PLAYER");
        _play.StepUntil(() => Player.IsPlaying && video.IsSkippable);
        if (method == "key") _play.Hand.PressKey(Key.Escape);
        else
        {
            _play.Hand.Tap(new(600, 400));                   // the first tap only shows the button for skipping
            _play.StepFor(0.5f);
            Assert.Equal("Ducks starts", Events);
            if (method == "button") _play.Tap("Skip");
            else _play.Hand.Tap(new(600, 400));
        }
        Settle("SHOP");
        // The key press has not reached the next view, which would ask to quit.
        Assert.Equal("Ducks starts, Ducks is skipped", Events);
    }

    [Theory]
    [InlineData("no file", "Unknown error, Ducks is skipped")]
    [InlineData("not a video", "Unknown error, Ducks is skipped")]
    [InlineData("no clip", "Unknown error, Ducks is skipped")]
    [InlineData("nothing", "nothing is skipped")]
    public void View_closes_when_its_video_cannot_be_played(string problem, string events)
    {
        var video = CreateVideo("Ducks");
        video.Clip = null;
        video.Name = "Ducks";
        if (problem != "no clip") (video.Source, video.Url) = (VideoSource.Url, problem == "no file" ? "/nowhere/film.avi" : _videos.Write([1, 2, 3]));
        Launch("MEADOW");
        Show(problem == "nothing" ? null : video, () => Flow.TriggerAction("GO_TO_SHOP"));
        Settle("SHOP");
        Assert.Equal(events, Events);
    }

    [Fact]
    public void Video_can_start_another_video_when_it_ends()
    {
        Launch("MEADOW");
        Show(CreateVideo("Ducks"), () => Show(CreateVideo("Geese")));
        _play.StepUntil(() => _events.Count == 3, seconds: 5);
        _play.Step(5);
        Assert.True(Display.Main.NeverSleeps);
        _play.StepUntil(() => _events.Count == 4, seconds: 5);
        Settle("MEADOW");
        Assert.Equal("Ducks starts, Ducks ends, Geese starts, Geese ends", Events);
    }

    [Fact]
    public void Seeking_to_the_end_completes_a_video()
    {
        Launch("MEADOW");
        Show(CreateVideo("Ducks", frames: 300));
        Settle("VIDEO_PLAYER");
        var player = Objects.FindFirst<KestryVideoPlayer>()!;
        player.Pause();
        player.NormalizedTime = 1;
        player.Resume();
        Settle("MEADOW");
        Assert.Equal("Ducks starts, Ducks ends", Events);
    }

    [Fact]
    public void View_of_a_video_that_ended_behind_a_dialog_closes_after_the_dialog()
    {
        Launch("MEADOW");
        Show(CreateVideo("Ducks"));
        Settle("VIDEO_PLAYER");
        new DialogBuilder { TitleText = "Rain" }.ShowDialog();
        _play.StepUntil(() => _events.Contains("Ducks ends"));
        Settle("DIALOG_PROMPT");
        DialogPromptView.CloseView();
        Settle("MEADOW");
    }

    [Fact]
    public void Video_pauses_while_the_window_has_no_focus()
    {
        Launch("MEADOW");
        Show(CreateVideo("Ducks", frames: 30));
        Settle("VIDEO_PLAYER");
        _play.StepUntil(() => Player.Frame > 5);
        App.SetWindowState(isVisible: true, isFocused: false);
        _play.StepFor(3);
        Assert.True(Player.IsPaused);
        App.SetWindowState(isVisible: true, isFocused: true);
        Settle("MEADOW");
        Assert.Equal("Ducks starts, Ducks ends", Events);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Intro_video_is_shown_only_once(bool exists)
    {
        var file = _videos.Make(frames: 15);
        _content.Write("test/Begin.asset.json", $$"""{"type": "VideoResource", "Source": "Url", "Url": "{{(exists ? file : "/nowhere.avi")}}"}""");
        _content.Write("test/Scenes/Begin.scene.json", """{"objects": [{"name": "Begin", "components": [{"type": "VideoView", "Resource": "Begin", "_isShownOnce": true}]}]}""");
        Launch("BEGIN");
        Settle("SHOP");
        Assert.True(Clock.Time > (exists ? 0.5 : 0));

        _play.Restart();
        double start = Clock.Time;
        Launch("BEGIN");
        Settle("SHOP");
        Assert.True(Clock.Time < start + 0.4);
        Assert.Null(Objects.Find("VideoPlayer"));
    }

    [Fact]
    public void Flow_continues_when_another_video_replaces_the_intro()
    {
        _content.Write("test/Begin.asset.json", $$"""{"type": "VideoResource", "Source": "Url", "Url": "{{_videos.Make(frames: 60)}}"}""");
        _content.Write("test/Scenes/Begin.scene.json", """{"objects": [{"name": "Begin", "components": [{"type": "VideoView", "Resource": "Begin"}]}]}""");
        Launch("BEGIN");
        Show(CreateVideo("Geese"));
        Settle("SHOP");
        Assert.Equal("Geese starts, Geese ends", Events);
    }

    [Fact]
    public void Dragging_the_slider_seeks_in_the_video()
    {
        Launch("MEADOW");
        var video = CreateVideo("Ducks", frames: 60);
        video.UIControlsMask = VideoResourceControlFlags.PauseButton | VideoResourceControlFlags.Slider;
        video.IsUIVisibleOnPlaybackStart = true;
        Show(video);
        Settle("VIDEO_PLAYER");
        _play.Tap("Slider");                                 // the controls are still hidden, so the tap only shows them
        _play.StepFor(0.4f);
        Assert.Equal("Pause", GetPauseButtonIcon());
        _play.Tap("Pause");
        Assert.Equal((true, "Play"), (Player.IsPaused, GetPauseButtonIcon()));
        var knob = Play.PointOf(Objects.Find("Knob")!);
        _play.Hand.Drag(knob, knob + new Vector2(300, 0));
        _play.Hand.Lift();
        App.SetWindowState(isVisible: true, isFocused: false);
        App.SetWindowState(isVisible: true, isFocused: true);
        _play.Step(3);
        Assert.InRange(Player.Time, 0.6, 1.6);
        Assert.True(Player.IsPaused);
        _play.Tap("Pause");
        Assert.Equal("Pause", GetPauseButtonIcon());
        Settle("MEADOW");

        static string? GetPauseButtonIcon() => Objects.Find("Pause")!.Transform.Find("Face/Icon")!.Get<Image>()!.Sprite?.Name;
    }
}
