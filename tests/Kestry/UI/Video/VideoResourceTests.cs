using Kestry.Advertisements;
using Kestry.Core;
using Kestry.KestryNetwork;
using Kestry.Localization;
using Kestry.Video;

namespace Kestry.Tests.Frame.Video;

public sealed class VideoResourceTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestVideos _films = new();

    public void Dispose()
    {
        _play.Dispose();
        _films.Dispose();
    }

    private static VideoWriter.Track Tone(string language, int level) => new(language, [.. Enumerable.Repeat((short)level, 24000)], 1, 48000);

    /// <summary>Speaks German, and English where there is no German.</summary>
    private sealed class German : ILocalizationService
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
    [InlineData("fre spa", 1000)]                            // nothing that this player speaks
    [InlineData("eng fre eng", 3000)]                        // the later one of two
    public void A_film_speaks_the_player_s_language(string languages, int level, bool isPacked = false)
    {
        CoreServices.Set<ILocalizationService>(new German());
        Assert.Equal(["GER", "DEU", "ENG", "None"], LocalizationUtility.GetFallbackLanguageIdentifiers());
        var file = _films.Make(30, 30, [.. languages.Split(' ').Select((language, i) => Tone(language, 1000 * (i + 1)))]);
        using var content = new TestContent();
        content.Write("a/Films/Packed.asset.json", """{"type": "AssetBundleVideoResource", "_assetBundlePath": "films", "_assetKey": "FILM"}""".Replace("FILM", Path.GetFileNameWithoutExtension(file)));
        Bundle.Write(Path.Combine(App.PersistentFolder, "films"), Files.In(Path.GetDirectoryName(file)!));
        var film = isPacked ? Resources.Load<VideoResource>("Films/Packed")! : Resources.Create<VideoResource>();
        if (!isPacked) film.Clip = new VideoClip(file);
        content.Write("a/Screen.template.json", """
            {"name": "Screen", "components": [{"type": "VideoPlayer"}, {"type": "AudioSource"}, {"type": "AudioSourceTarget", "_audioSource": "#"},
             {"type": "KestryVideoPlayer", "_player": "#", "_audioTarget": "#"}]}
            """);
        var player = Objects.Copy(Resources.Load<SceneObject>("Screen")!).Get<KestryVideoPlayer>()!;
        player.Play(film);
        _play.StepUntil(() => player.VideoPlaying);
        _play.Step(5);
        AudioOutput.HasDevice = true;
        var heard = new float[2000];
        AudioOutput.Pull(heard);
        Assert.Equal(level, heard[^1] * 32768, 1.0);
    }

    [Theory]
    [InlineData("", null)]
    [InlineData("\"_player\": \"#\", ", "\"Screen(Clone)\" has no \"_player\"; its films are not shown")]
    [InlineData(", \"_videoTarget\": \"#\"", "\"Screen(Clone)\" has no \"_videoTarget\"; nobody sees its films")]
    [InlineData(", \"Renderer\": \"#\"", "\"Screen(Clone)\" has a \"_videoTarget\" that lacks where to show it; nobody sees its films")]
    public void A_film_that_nobody_can_see_says_why(string forgotten, string? told)
    {
        using var content = new TestContent();
        var screen = """
            {"name": "Screen", "rect": {}, "components": [{"type": "SpriteRenderer"}, {"type": "SpriteRendererVideoTarget", "Renderer": "#"}, {"type": "VideoPlayer"},
             {"type": "KestryVideoPlayer", "_player": "#", "_videoTarget": "#"}]}
            """;
        content.Write("a/Screen.template.json", forgotten.Length == 0 ? screen : screen.Replace(forgotten, "", StringComparison.Ordinal));
        var film = Resources.Create<VideoResource>();
        film.Clip = new VideoClip(_films.Make(10));
        Objects.Copy(Resources.Load<SceneObject>("Screen")!).Get<KestryVideoPlayer>()!.Play(film);
        _play.StepFor(0.3f);
        Assert.Equal(told, _play.LogLines.SingleOrDefault(static line => line.Contains("film", StringComparison.Ordinal)));
    }

    [Fact]
    public void A_film_is_known_by_the_name_of_its_clip()
    {
        var film = Resources.Create<VideoResource>();
        film.Name = "Ducks";
        Assert.Equal("Ducks_ViewCount", film.ViewCountKey);
        film.Clip = new VideoClip(_films.Make(2));
        film.Clip.Name = "Geese";
        film.ViewCount++;
        Assert.Equal((1, true), (Preferences.GetInt("Geese_ViewCount"), film.IsSkippable));
        film.Name = "Swans";
        Assert.Equal(("Swans", "Swans", false), (film.Clip.Name, film.Name, film.IsSkippable));
    }

    [Fact]
    public void The_film_of_an_advertisement_goes_on_while_all_else_stands_still()
    {
        using var content = new TestContent();
        content.Write("a/Screen.template.json", """
            {"name": "Screen", "components": [{"type": "VideoPlayer"}, {"type": "AudioSource"}, {"type": "AudioSourceTarget", "_audioSource": "#"},
             {"type": "KestryVideoPlayer", "_player": "#", "_audioTarget": "#"}, {"type": "UIScreen", "_videoPlayer": "#"}, {"type": "PlayerScreenLoader", "_screen": "#"},
             {"type": "KestryNetworkVideoPlayer", "_loader": "#"}]}
            """);
        var film = Resources.Create<VideoResource>();
        film.Clip = new VideoClip(_films.Make(30, 30, [Tone("eng", 1000)]));
        var screen = Objects.Copy(Resources.Load<SceneObject>("Screen")!);
        var ad = Objects.New("Ad").Add<AdHandler>();
        ad.ManageAd([new() { Type = "Video" }], null, false);
        _play.Step();
        screen.Get<KestryNetworkVideoPlayer>()!.ShowVideoAd(new CachedAd(default, new("Toys")) { Video = film });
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
    public void A_wide_film_finds_its_size_in_a_square(VideoAspect mode, float width, float height)
    {
        Assert.Equal(new Vector2(width, height), ScalingMethods.GetMethod(mode)!(new(1920, 1080), new(1080, 1080)));
        Assert.Null(ScalingMethods.GetMethod((VideoAspect)6));
    }

    [Fact]
    public void A_texture_that_takes_the_film_s_shape_is_the_one_that_the_film_is_drawn_into()
    {
        using var content = new TestContent();
        content.Write("a/Screen.template.json", """
            {"name": "Screen", "components": [{"type": "VideoPlayer"}, {"type": "RenderTextureVideoTarget"}, {"type": "KestryVideoPlayer", "_player": "#", "_videoTarget": "#"}]}
            """);
        var screen = Objects.Copy(Resources.Load<SceneObject>("Screen")!);
        var target = screen.Get<RenderTextureVideoTarget>()!;
        var given = new RenderTexture(64, 64);
        target.TargetTexture = given;
        var film = Resources.Create<VideoResource>();
        film.Clip = new VideoClip(_films.Make(30));
        screen.Get<KestryVideoPlayer>()!.Play(film);
        _play.StepUntil(() => screen.Get<VideoPlayer>()!.Frame > 10);
        Assert.Equal((64, 32), (target.TargetTexture!.Width, target.TargetTexture.Height));
        Assert.Same(given, target.TargetTexture);                                      // or who shows it would see no more than the beginning
        Assert.True(given.Pixels[64 * 31].G > 200);                                    // the film's white stripe is up
        Objects.DestroyNow(screen);
        Assert.Equal((64, 64), (given.Width, given.Height));
    }

    [Fact]
    public void Films_of_other_shapes_have_all_the_room_again()
    {
        var texture = Objects.New("Texture").Add<RenderTextureVideoTarget>();
        texture.TargetTexture = new RenderTexture(64, 64);
        using var content = new TestContent();
        content.Write("a/Wall.template.json", """{"name": "Wall", "scale": [64, 64, 1], "components": [{"type": "MeshRenderer"}, {"type": "MeshRendererVideoTarget", "Renderer": "#"}]}""");
        var wall = Objects.Copy(Resources.Load<SceneObject>("Wall")!);
        content.Write("a/Eye.template.json", """{"name": "Eye", "components": [{"type": "Camera", "Orthographic": true, "OrthographicSize": 64}, {"type": "CameraVideoTarget", "_camera": "#"}]}""");
        var eye = Objects.Copy(Resources.Load<Camera>("Eye")!);
        _play.Step();
        foreach (var film in (Vector2[])[new(200, 100), new(100, 200), new(200, 100)])
        {
            texture.Resize(film, VideoAspect.FitInside);
            wall.Get<MeshRendererVideoTarget>()!.Resize(film, VideoAspect.FitInside);
            eye.Get<CameraVideoTarget>()!.Resize(film, VideoAspect.FitOutside);
            var fitted = film * 64 / 200;
            Assert.Equal((fitted, fitted), (new(texture.TargetTexture!.Width, texture.TargetTexture.Height), wall.Transform.LocalScale.XY()));
            Assert.Equal(film.X > film.Y ? 64 : 256, eye.OrthographicSize);
        }
    }

    [Theory]
    [InlineData("Bundles/${Application.platform}/film", "Bundles/Android/film", true)]
    [InlineData("Bundles/other", "Bundles/Android/film", false)]
    [InlineData("../DeviceId2", "../DeviceId2", false)]
    public void A_bundle_is_looked_for_in_the_program_s_own_folders(string path, string file, bool isFound)
    {
        var full = Path.GetFullPath(Path.Combine(App.PersistentFolder, file));
        Directory.CreateDirectory(Path.GetDirectoryName(full)!);
        File.WriteAllText(full, "");
        Assert.Equal(isFound ? full : null, AssetBundleVideoResource.GetAssetBundlePath(path));
    }
}
