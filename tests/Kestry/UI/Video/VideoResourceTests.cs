using Kestry.Advertisements;
using Kestry.Core;
using Kestry.KestryNetwork;
using Kestry.Localization;
using Kestry.Video;

namespace Kestry.Tests.UI.Video;

public sealed class VideoResourceTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestVideos _videos = new();

    public void Dispose()
    {
        _play.Dispose();
        _videos.Dispose();
    }

    private static VideoWriter.Track Tone(string language, int level) =>
        new(language, [.. Enumerable.Repeat((short)level, 24000)], 1, 48000);

    /// <summary>German, with English as the fallback.</summary>
    private sealed class GermanLocalization : ILocalizationService
    {
        public event Action<Locale>? LocaleUpdated { add { } remove { } }
        public Locale? Locale { get; set; } = Locale.Parse("de");
        public Locale? DefaultLocale => null;
        public Locale? PreferredLocale { set { } }
        public IReadOnlyList<Locale?>? SupportedLocales => null;
        public Locale? SystemLocale => null;
        public string? FormatCurrency(Locale locale, decimal value) => null;
        public IReadOnlyList<Locale> GetFallbacks(Locale locale) => [locale, Locale.Parse("en")!];
        public LocalizedFont? GetFont(Locale locale, Font? font) => null;
        public string? GetText(string key, string? defaultValue) => defaultValue;
    }

    [Theory]
    [InlineData("fre ger eng", 2000), InlineData("fre ger eng", 2000, true)]
    [InlineData("fre eng", 2000)]
    [InlineData("fre deu", 2000)]
    [InlineData("fre spa", 1000)]                            // no track is in German or English, so the first one is played
    [InlineData("eng fre eng", 3000)]                        // the last one of two tracks in the same language
    public void Video_plays_the_audio_track_in_the_players_language(string languages, int level, bool isPacked = false)
    {
        CoreServices.Set<ILocalizationService>(new GermanLocalization());
        Assert.Equal(["GER", "DEU", "ENG", "None"], LocalizationUtility.GetFallbackLanguageIdentifiers());
        var tracks = languages.Split(' ').Select((language, i) => Tone(language, 1000 * (i + 1)));
        var file = _videos.Make(30, 30, [.. tracks]);
        using var content = new TestContent();
        content.Write("a/Films/Packed.asset.json", """{"type": "AssetBundleVideoResource", "_assetBundlePath": "films", "_assetKey": "FILM"}""".Replace("FILM", Path.GetFileNameWithoutExtension(file)));
        Bundle.Write(Path.Combine(App.PersistentFolder, "films"), Files.In(Path.GetDirectoryName(file)!));
        var video = isPacked ? Resources.Load<VideoResource>("Films/Packed")! : Resources.Create<VideoResource>();
        if (!isPacked) video.Clip = new VideoClip(file);
        content.Write("a/Screen.template.json", """
            {"name": "Screen", "components": [{"type": "VideoPlayer"}, {"type": "AudioSource"}, {"type": "AudioSourceTarget", "_audioSource": "#"},
             {"type": "KestryVideoPlayer", "_player": "#", "_audioTarget": "#"}]}
            """);
        var player = Objects.Copy(Resources.Load<SceneObject>("Screen")!).Get<KestryVideoPlayer>()!;
        player.Play(video);
        _play.StepUntil(() => player.VideoPlaying);
        _play.Step(5);
        AudioOutput.HasDevice = true;
        var samples = new float[2000];
        AudioOutput.Pull(samples);
        Assert.Equal(level, samples[^1] * 32768, 1.0);
    }

    [Theory]
    [InlineData("", null)]
    [InlineData("\"_player\": \"#\", ", "\"Screen(Clone)\" has no \"_player\", so its videos are not played")]
    [InlineData(", \"_videoTarget\": \"#\"", "\"Screen(Clone)\" has no \"_videoTarget\", so its videos are not visible")]
    [InlineData(", \"Renderer\": \"#\"", "\"Screen(Clone)\" has a \"_videoTarget\" with nothing to draw on, so its videos are not visible")]
    public void Video_without_a_visible_target_logs_the_reason(string missingField, string? message)
    {
        using var content = new TestContent();
        var screen = """
            {"name": "Screen", "rect": {}, "components": [{"type": "SpriteRenderer"}, {"type": "SpriteRendererVideoTarget", "Renderer": "#"}, {"type": "VideoPlayer"},
             {"type": "KestryVideoPlayer", "_player": "#", "_videoTarget": "#"}]}
            """;
        content.Write("a/Screen.template.json", missingField.Length == 0 ? screen : screen.Replace(missingField, "", StringComparison.Ordinal));
        var video = Resources.Create<VideoResource>();
        video.Clip = new VideoClip(_videos.Make(10));
        Objects.Copy(Resources.Load<SceneObject>("Screen")!).Get<KestryVideoPlayer>()!.Play(video);
        _play.StepFor(0.3f);
        Assert.Equal(message, _play.LogLines.SingleOrDefault(static line => line.Contains("video", StringComparison.Ordinal)));
    }

    [Fact]
    public void VideoResource_counts_views_under_the_name_of_its_clip()
    {
        var video = Resources.Create<VideoResource>();
        video.Name = "Ducks";
        Assert.Equal("Ducks_ViewCount", video.ViewCountKey);
        video.Clip = new VideoClip(_videos.Make(2));
        video.Clip.Name = "Geese";
        video.ViewCount++;
        Assert.Equal((1, true), (Preferences.GetInt("Geese_ViewCount"), video.IsSkippable));
        video.Name = "Swans";
        Assert.Equal(("Swans", "Swans", false), (video.Clip.Name, video.Name, video.IsSkippable));
    }

    [Fact]
    public void Video_ad_keeps_playing_while_all_other_audio_is_paused()
    {
        using var content = new TestContent();
        content.Write("a/Screen.template.json", """
            {"name": "Screen", "components": [{"type": "VideoPlayer"}, {"type": "AudioSource"}, {"type": "AudioSourceTarget", "_audioSource": "#"},
             {"type": "KestryVideoPlayer", "_player": "#", "_audioTarget": "#"}, {"type": "UIScreen", "_videoPlayer": "#"}, {"type": "PlayerScreenLoader", "_screen": "#"},
             {"type": "KestryNetworkVideoPlayer", "_loader": "#"}]}
            """);
        var video = Resources.Create<VideoResource>();
        video.Clip = new VideoClip(_videos.Make(30, 30, [Tone("eng", 1000)]));
        var screen = Objects.Copy(Resources.Load<SceneObject>("Screen")!);
        var ad = Objects.New("Ad").Add<AdHandler>();
        ad.ManageAd([new() { Type = "Video" }], null, false);
        _play.Step();
        screen.Get<KestryNetworkVideoPlayer>()!.ShowVideoAd(new CachedAd(default, new("Toys")) { Video = video });
        ad.PauseAudio();
        _play.StepFor(0.5f);
        Assert.InRange(screen.Get<VideoPlayer>()!.Frame, 5, 30);
    }

    [Theory]
    [InlineData(VideoAspect.NoScaling, 1920, 1080)]
    [InlineData(VideoAspect.FitVertically, 1920, 1080)]
    [InlineData(VideoAspect.FitHorizontally, 1080, 607.5f)]
    [InlineData(VideoAspect.FitInside, 1080, 607.5f)]
    [InlineData(VideoAspect.FitOutside, 1920, 1080)]
    [InlineData(VideoAspect.Stretch, 1080, 1080)]
    public void Scaling_methods_fit_a_wide_video_into_a_square(VideoAspect mode, float width, float height)
    {
        Assert.Equal(new Vector2(width, height), ScalingMethods.GetMethod(mode)!(new(1920, 1080), new(1080, 1080)));
        Assert.Null(ScalingMethods.GetMethod((VideoAspect)6));
    }

    [Fact]
    public void Render_texture_is_resized_for_the_video_and_restored_afterwards()
    {
        using var content = new TestContent();
        content.Write("a/Screen.template.json", """
            {"name": "Screen", "components": [{"type": "VideoPlayer"}, {"type": "RenderTextureVideoTarget"}, {"type": "KestryVideoPlayer", "_player": "#", "_videoTarget": "#"}]}
            """);
        var screen = Objects.Copy(Resources.Load<SceneObject>("Screen")!);
        var target = screen.Get<RenderTextureVideoTarget>()!;
        var original = new RenderTexture(64, 64);
        target.TargetTexture = original;
        var video = Resources.Create<VideoResource>();
        video.Clip = new VideoClip(_videos.Make(30));
        screen.Get<KestryVideoPlayer>()!.Play(video);
        _play.StepUntil(() => screen.Get<VideoPlayer>()!.Frame > 10);
        Assert.Equal((64, 32), (target.TargetTexture!.Width, target.TargetTexture.Height));
        // Not a new texture, because other objects display this one.
        Assert.Same(original, target.TargetTexture);
        // The white stripe of the test video is at the top.
        Assert.True(original.Pixels[64 * 31].G > 200);
        Objects.DestroyNow(screen);
        Assert.Equal((64, 64), (original.Width, original.Height));
    }

    [Fact]
    public void Each_video_is_fitted_into_the_original_size_of_its_target()
    {
        var texture = Objects.New("Texture").Add<RenderTextureVideoTarget>();
        texture.TargetTexture = new RenderTexture(64, 64);
        using var content = new TestContent();
        content.Write("a/Wall.template.json", """{"name": "Wall", "scale": [64, 64, 1], "components": [{"type": "MeshRenderer"}, {"type": "MeshRendererVideoTarget", "Renderer": "#"}]}""");
        var wall = Objects.Copy(Resources.Load<SceneObject>("Wall")!);
        content.Write("a/Eye.template.json", """{"name": "Eye", "components": [{"type": "Camera", "Orthographic": true, "OrthographicSize": 64}, {"type": "CameraVideoTarget", "_camera": "#"}]}""");
        var eye = Objects.Copy(Resources.Load<Camera>("Eye")!);
        _play.Step();
        foreach (var video in (Vector2[])[new(200, 100), new(100, 200), new(200, 100)])
        {
            texture.Resize(video, VideoAspect.FitInside);
            wall.Get<MeshRendererVideoTarget>()!.Resize(video, VideoAspect.FitInside);
            eye.Get<CameraVideoTarget>()!.Resize(video, VideoAspect.FitOutside);
            var fitted = video * 64 / 200;
            Assert.Equal(
                (fitted, fitted),
                (new(texture.TargetTexture!.Width, texture.TargetTexture.Height), wall.Transform.LocalScale.XY()));
            Assert.Equal(video.X > video.Y ? 64 : 256, eye.OrthographicSize);
        }
    }

    [Theory]
    [InlineData("Bundles/${Application.platform}/film", "Bundles/Android/film", true)]
    [InlineData("Bundles/other", "Bundles/Android/film", false)]
    [InlineData("../DeviceId2", "../DeviceId2", false)]
    public void Video_bundles_are_only_searched_in_the_apps_own_folders(string path, string file, bool isFound)
    {
        var full = Path.GetFullPath(Path.Combine(App.PersistentFolder, file));
        Directory.CreateDirectory(Path.GetDirectoryName(full)!);
        File.WriteAllText(full, "");
        Assert.Equal(isFound ? full : null, AssetBundleVideoResource.GetAssetBundlePath(path));
    }
}
