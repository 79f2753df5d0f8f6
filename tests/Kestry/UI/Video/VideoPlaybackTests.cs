using Kestry.Audio;
using Kestry.Flow;
using Kestry.Platforms;
using Kestry.TouchInput;
using Kestry.UI;
using Kestry.Video;

namespace Kestry.Tests.Frame.Video;

/// <summary>A meadow from which films are shown, and a shop to which one of them leads.</summary>
public sealed class VideoPlaybackTests : IDisposable, IConfirmationDialog
{
    private readonly TestContent _content = new TestContent().IncludeGameContent();
    private readonly TestVideos _films = new();
    private readonly Play _play = new();
    private readonly List<string> _told = [];

    private static FlowManager Flow => FlowManager.Instance;
    private static VideoPlayer Player => Objects.Find("VideoPlayer")!.Get<VideoPlayer>()!;

    public VideoPlaybackTests()
    {
        _content.Write("test/XML/Flow.xml", """
            <flow><view key="MEADOW" name="Meadow" exitsOnBack="true"/><view key="SHOP" name="Shop" exitsOnBack="true"/><action key="GO_TO_SHOP" view="SHOP" queue="true"/>
            <view key="BEGIN" name="Begin"><parameter key="FLOW_ACTION_ON_CLOSED" type="string">GO_TO_SHOP</parameter></view></flow>
            """);
        foreach (var name in (string[])["Meadow", "Shop"]) _content.Write($"test/Scenes/{name}.scene.json", $$"""{"objects": [{"name": "{{name}}", "components": [{"type": "View"}]}]}""");
        InputSystemHandler.RegisterDefaultSystem(Objects.Copy(Resources.Load<SceneObject>("Interface/DefaultEvents")!).Get<KUIEventSystemController>()!);
        Flow.BackButton = BackButton.Create();
        Flow.AppQuitConfirmationDialog = this;
    }

    public void Dispose()
    {
        _play.Dispose();
        _films.Dispose();
        _content.Dispose();
    }

    void IConfirmationDialog.Show() => _told.Add("asked to leave");

    private void Launch(string view)
    {
        Flow.Launch("XML/Flow", view);
        _play.StepUntil(() => !Flow.IsBusy && Flow.CurrentView is not null);
    }

    private void Settle(string view)
    {
        for (int i = 0; i < 300 && (Flow.IsBusy || Flow.CurrentViewNode?.Key != view); i++) _play.Step();
        Assert.True(!Flow.IsBusy && Flow.CurrentViewNode?.Key == view, $"{Flow.CurrentViewNode?.Key} {Flow.IsBusy} {Told} " + string.Join("\n", _play.LogLines));
        _play.Step(5);
        Assert.Equal((view, true), (Flow.CurrentViewNode!.Key, TouchManager.Instance.IsHandlingTouches));
    }

    private VideoResource Film(string name, int frames = 15, bool isSkippable = false, params VideoWriter.Track[] tracks)
    {
        var film = Resources.Create<VideoResource>();
        film.Clip = new VideoClip(_films.Make(frames, tracks: tracks));
        film.Name = name;
        if (isSkippable) film.ViewsBeforeSkipEnabled = 0;
        return film;
    }

    private void Show(VideoResource? film, Action? next = null)
    {
        KestryVideoPlayer.TriggerVideoView(film, new()
        {
            PlaybackStarted = shown => _told.Add($"{shown!.Name} starts"),
            PlaybackCompleted = shown => End($"{shown!.Name} ends"),
            PlaybackSkipped = shown => End($"{shown?.Name ?? "nothing"} is skipped"),
            ErrorReceived = (_, error) => _told.Add($"{error} error")
        });

        void End(string how)
        {
            _told.Add(how);
            next?.Invoke();
        }
    }

    private string Told => string.Join(", ", _told);

    [Fact]
    public void A_film_is_shown_to_its_end_and_the_screen_that_asked_for_it_comes_back()
    {
        Launch("MEADOW");
        var film = Film("Ducks", frames: 30);
        Show(film);
        Settle("VIDEO_PLAYER");
        Assert.True(Display.Main.NeverSleeps);
        _play.StepUntil(() => Player.Frame > 0);
        var picture = Objects.Find("Film")!;
        Assert.Equal(new Vector2(1280, 640), picture.Transform.WorldScale.XY() * Display.Main.RenderingSize.Y / 768);      // as wide as the window

        _play.Hand.PressKey(Key.Escape);                       // not the first time
        Settle("MEADOW");
        Assert.Equal("Ducks starts, Ducks ends", Told);
        Assert.Equal((1, true, false), (film.ViewCount, film.IsSkippable, Display.Main.NeverSleeps));
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Only_under_a_film_that_is_heard_itself_do_music_and_fountains_stand_still(bool isHeard)
    {
        Launch("MEADOW");
        AudioClip steady = new("Steady", new short[80_000], 1, 8000);
        AudioManager.Instance.PlayMusic(steady);
        var fountain = Objects.New("Fountain").Add<AudioSource>();
        fountain.Clip = steady;
        fountain.Play();
        Show(isHeard ? Film("Ducks", frames: 30, tracks: new VideoWriter.Track("eng", new short[8000], 1, 8000)) : Film("Ducks", frames: 30));
        Settle("VIDEO_PLAYER");
        _play.StepUntil(() => Player.Frame > 5);
        Assert.Equal((!isHeard, !isHeard), (AudioManager.Instance.IsPlayingMusic, fountain.IsPlaying));
        Settle("MEADOW");
        Assert.Equal((true, true), (AudioManager.Instance.IsPlayingMusic, fountain.IsPlaying));
    }

    [Theory, InlineData("key", false), InlineData("button", false), InlineData("beside", false), InlineData("key", true), InlineData("beside", true)]
    public void Who_knows_a_film_may_skip_it(string by, bool isKnownOnlyNow)
    {
        Launch("MEADOW");
        var film = Film("Ducks", frames: isKnownOnlyNow ? 15 : 300, isSkippable: !isKnownOnlyNow);
        film.IsLooping = isKnownOnlyNow;
        Show(film, () => Flow.TriggerAction("GO_TO_SHOP"));
        Settle("VIDEO_PLAYER");
        _play.StepUntil(() => Player.IsPlaying && film.IsSkippable);
        if (by == "key") _play.Hand.PressKey(Key.Escape);
        else
        {
            _play.Hand.Tap(new(600, 400));                   // shows the button
            _play.StepFor(0.5f);
            Assert.Equal("Ducks starts", Told);
            if (by == "button") _play.Tap("Skip");
            else _play.Hand.Tap(new(600, 400));
        }
        Settle("SHOP");
        Assert.Equal("Ducks starts, Ducks is skipped", Told);                          // and the shop isn't asked to be left
    }

    [Theory]
    [InlineData("no file", "Unknown error, Ducks is skipped")]
    [InlineData("no film", "Unknown error, Ducks is skipped")]
    [InlineData("no clip", "Unknown error, Ducks is skipped")]
    [InlineData("nothing", "nothing is skipped")]
    public void Nobody_is_left_before_a_dark_screen(string what, string told)
    {
        var film = Film("Ducks");
        film.Clip = null;
        film.Name = "Ducks";
        if (what != "no clip") (film.Source, film.Url) = (VideoSource.Url, what == "no file" ? "/nowhere/film.avi" : _films.Write([1, 2, 3]));
        Launch("MEADOW");
        Show(what == "nothing" ? null : film, () => Flow.TriggerAction("GO_TO_SHOP"));
        Settle("SHOP");
        Assert.Equal(told, Told);
    }

    [Fact]
    public void One_film_may_follow_another()
    {
        Launch("MEADOW");
        Show(Film("Ducks"), () => Show(Film("Geese")));
        _play.StepUntil(() => _told.Count == 3, seconds: 5);
        _play.Step(5);
        Assert.True(Display.Main.NeverSleeps);
        _play.StepUntil(() => _told.Count == 4, seconds: 5);
        Settle("MEADOW");
        Assert.Equal("Ducks starts, Ducks ends, Geese starts, Geese ends", Told);
    }

    [Fact]
    public void A_film_that_is_wound_to_its_end_is_over()
    {
        Launch("MEADOW");
        Show(Film("Ducks", frames: 300));
        Settle("VIDEO_PLAYER");
        var player = Objects.FindFirst<KestryVideoPlayer>()!;
        player.Pause();
        player.NormalizedTime = 1;
        player.Resume();
        Settle("MEADOW");
        Assert.Equal("Ducks starts, Ducks ends", Told);
    }

    [Fact]
    public void A_film_that_ends_under_a_question_leaves_with_it()
    {
        Launch("MEADOW");
        Show(Film("Ducks"));
        Settle("VIDEO_PLAYER");
        new DialogBuilder { TitleText = "Rain" }.ShowDialog();
        _play.StepUntil(() => _told.Contains("Ducks ends"));
        Settle("DIALOG_PROMPT");
        DialogPromptView.CloseView();
        Settle("MEADOW");
    }

    [Fact]
    public void A_film_waits_while_the_window_has_no_focus()
    {
        Launch("MEADOW");
        Show(Film("Ducks", frames: 30));
        Settle("VIDEO_PLAYER");
        _play.StepUntil(() => Player.Frame > 5);
        App.SetWindowState(isVisible: true, isFocused: false);
        _play.StepFor(3);
        Assert.True(Player.IsPaused);
        App.SetWindowState(isVisible: true, isFocused: true);
        Settle("MEADOW");
        Assert.Equal("Ducks starts, Ducks ends", Told);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void The_game_begins_with_a_film_once(bool isWhole)
    {
        var file = _films.Make(frames: 15);
        _content.Write("test/Begin.asset.json", $$"""{"type": "VideoResource", "Source": "Url", "Url": "{{(isWhole ? file : "/nowhere.avi")}}"}""");
        _content.Write("test/Scenes/Begin.scene.json", """{"objects": [{"name": "Begin", "components": [{"type": "VideoView", "Resource": "Begin", "_isShownOnce": true}]}]}""");
        Launch("BEGIN");
        Settle("SHOP");
        Assert.True(Clock.Time > (isWhole ? 0.5 : 0));

        _play.Restart();
        double begin = Clock.Time;
        Launch("BEGIN");
        Settle("SHOP");
        Assert.True(Clock.Time < begin + 0.4);
        Assert.Null(Objects.Find("VideoPlayer"));
    }

    [Fact]
    public void The_game_goes_on_also_when_another_film_has_taken_the_place_of_its_first()
    {
        _content.Write("test/Begin.asset.json", $$"""{"type": "VideoResource", "Source": "Url", "Url": "{{_films.Make(frames: 60)}}"}""");
        _content.Write("test/Scenes/Begin.scene.json", """{"objects": [{"name": "Begin", "components": [{"type": "VideoView", "Resource": "Begin"}]}]}""");
        Launch("BEGIN");
        Show(Film("Geese"));
        Settle("SHOP");
        Assert.Equal("Geese starts, Geese ends", Told);
    }

    [Fact]
    public void A_film_is_wound_by_its_slider()
    {
        Launch("MEADOW");
        var film = Film("Ducks", frames: 60);
        (film.UIControlsMask, film.IsUIVisibleOnPlaybackStart) = (VideoResourceControlFlags.PauseButton | VideoResourceControlFlags.Slider, true);
        Show(film);
        Settle("VIDEO_PLAYER");
        _play.Tap("Slider");                                 // not seen yet, so this only shows it
        _play.StepFor(0.4f);
        Assert.Equal("Pause", PictureOnPause());
        _play.Tap("Pause");
        Assert.Equal((true, "Play"), (Player.IsPaused, PictureOnPause()));
        var knob = Play.PointOf(Objects.Find("Knob")!);
        _play.Hand.Drag(knob, knob + new Vector2(300, 0));
        _play.Hand.Lift();
        App.SetWindowState(isVisible: true, isFocused: false);
        App.SetWindowState(isVisible: true, isFocused: true);
        _play.Step(3);
        Assert.InRange(Player.Time, 0.6, 1.6);
        Assert.True(Player.IsPaused);
        _play.Tap("Pause");
        Assert.Equal("Pause", PictureOnPause());
        Settle("MEADOW");

        static string? PictureOnPause() => Objects.Find("Pause")!.Transform.Find("Face/Icon")!.Get<Image>()!.Sprite?.Name;
    }
}
