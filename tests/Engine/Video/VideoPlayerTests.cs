namespace Engine.Tests;

public sealed class VideoPlayerTests
{
    /// <summary>A player that writes down what it tells.</summary>
    private static (VideoPlayer Player, List<string> Told) Player()
    {
        var player = Objects.New("Screen").Add<VideoPlayer>();
        var told = new List<string>();
        player.Prepared += _ => told.Add("prepared");
        player.Started += _ => told.Add("started");
        player.FrameReady += (_, frame) => told.Add($"frame {frame}");
        player.FrameDropped += _ => told.Add("dropped");
        player.SeekCompleted += _ => told.Add("sought");
        player.LoopPointReached += _ => told.Add("end");
        player.Error += (_, why) => told.Add(why.Length > 0 ? "error" : "no reason");
        return (player, told);
    }

    [Fact]
    public void A_film_is_prepared_starts_shows_its_frames_in_time_and_ends_once()
    {
        using var play = new Play();
        using var films = new TestVideos();
        var (player, told) = Player();
        player.Clip = new VideoClip(films.Make(frames: 30));
        Assert.Equal(1, player.Length, 0.001);

        player.Play();
        Assert.Empty(told);
        play.StepUntil(() => player.Frame >= 0);
        Assert.Equal(["prepared", "started", "frame 0"], told);
        Assert.Equal((32, 16), (player.Texture.Width, player.Texture.Height));
        Assert.True(player.Texture.Pixels[^1].G > 240);     // the stripe is up, and pixels begin at the bottom

        for (int i = 0; i < 50; i++)
        {
            play.Step();
            Assert.InRange(player.Frame, player.Time * 30 - 2.1, player.Time * 30 + 0.1);
            Assert.Equal(player.Frame, TestVideos.NumberOf(player.Texture));
        }
        play.StepFor(1);
        Assert.Equal(["prepared", "started", "frame 0", "end"], told);
        Assert.False(player.IsPlaying);

        player.Play();
        play.StepFor(1.2f);
        Assert.Equal(["started", "end"], told[4..]);

        player.Clip = new VideoClip(films.Make(frames: 90));
        player.Time = 2;                                    // later than the film before was long
        player.Play();
        play.StepUntil(() => player.Frame >= 0);
        Assert.Equal(60, player.Frame);
    }

    [Fact]
    public void A_looping_film_tells_of_each_pass_and_a_stop_of_none()
    {
        using var play = new Play();
        using var films = new TestVideos();
        var (player, told) = Player();
        player.Source = VideoSource.Url;
        player.Url = "file://" + films.Make(frames: 15);
        player.Looping = true;
        player.Play();
        Assert.Equal(0, player.Length);
        play.StepFor(1.8f);
        Assert.Equal(3, told.Count(what => what == "end"));
        Assert.True(player.IsPlaying);
        player.Stop();
        play.StepFor(1);
        Assert.Equal(3, told.Count(what => what == "end"));
        Assert.Equal((false, false, 0.0), (player.IsPlaying, player.IsPrepared, player.Time));
    }

    [Fact]
    public void Where_the_game_is_slower_than_the_film_that_goes_on_after_its_end_and_when_it_is_wound()
    {
        using var play = new Play();
        using var films = new TestVideos();
        var (player, told) = Player();
        player.Clip = new VideoClip(films.Make(frames: 60));
        player.Looping = true;
        player.Play();
        play.StepUntil(() => told.Contains("end"), delta: 0.05f);
        play.StepFor(0.5f, 0.05f);
        Assert.InRange(TestVideos.NumberOf(player.Texture), 5, 20);
        player.Time = 1;
        play.StepFor(0.5f, 0.05f);
        Assert.InRange(TestVideos.NumberOf(player.Texture), 35, 50);
    }

    [Fact]
    public void A_paused_film_keeps_its_frame_and_can_be_wound()
    {
        using var play = new Play();
        using var films = new TestVideos();
        var (player, told) = Player();
        player.Clip = new VideoClip(films.Make(frames: 60));
        player.Play();
        play.StepUntil(() => player.Frame == 10);
        player.Pause();
        play.StepFor(1);
        Assert.Equal((10L, true, false), (player.Frame, player.IsPaused, player.IsPlaying));

        player.Time = 1.51;
        play.Step(3);
        Assert.Equal((45, "sought"), (TestVideos.NumberOf(player.Texture), told[^1]));
        player.Time = 0.1;
        play.Step(3);
        Assert.Equal(3, TestVideos.NumberOf(player.Texture));

        player.Play();
        play.StepUntil(() => player.Frame == 20, seconds: 0.7f);
        Assert.Single(told, "started");
    }

    [Fact]
    public void The_picture_follows_the_sound_and_the_sound_its_source()
    {
        using var play = new Play();
        using var films = new TestVideos();
        var (player, _) = Player();
        player.Clip = new VideoClip(films.Make(60, 30, AudioCapture.CountIn("eng", 30000), AudioCapture.CountIn("ger", 32000, from: 2001)));
        Assert.Equal(["eng", "ger"], player.Clip.Tracks.Select(track => track.Language));
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Volume = 0.5f;
        player.TrackTarget(1, source);
        var ear = new AudioCapture();
        player.Play();
        play.StepUntil(() => player.IsPlaying);
        Assert.Equal([.. Enumerable.Range(2001, 1600).Select(n => (int)MathF.Round(n / 2f, MidpointRounding.ToEven))], ear.ListenLeft(1600));
        play.Step();
        Assert.Equal(1440 / 48000.0, player.Time, 0.011);

        source.Pause();
        ear.Listen(4800);
        play.StepFor(0.2f);
        Assert.Equal(1920 / 48000.0, player.Time, 0.011);
        source.UnPause();
        ear.Listen(48000);
        play.Step(3);
        Assert.True(player.Time > 0.6);                     // the sound was shorter: the film goes on without it
    }

    [Fact]
    public void Late_frames_are_left_out_and_reported()
    {
        using var play = new Play();
        using var films = new TestVideos();
        var (player, told) = Player();
        player.Clip = new VideoClip(films.Make(frames: 60));
        player.SkipOnDrop = player.SendFrameReady = true;
        player.Play();
        play.StepFor(1.9f, delta: 0.1f);
        Assert.InRange(told.Count(what => what == "dropped"), 25, 45);
        Assert.Equal(player.Time * 30, player.Frame, 6.0);
    }

    [Theory]
    [InlineData("https://example.com/film.avi")]
    [InlineData("/nowhere/film.avi")]
    [InlineData("")]
    [InlineData("foreign")]
    [InlineData("other codec")]
    [InlineData("30000 x 30000")]
    [InlineData("65536 x 65537")]
    public void What_is_no_film_is_one_error_and_no_end(string url)
    {
        using var play = new Play();
        using var films = new TestVideos();
        if (url == "foreign") url = films.Write([.. "RIFF....WAVEfmt something else, and long enough to be read as one"u8]);
        if (url == "other codec")
        {
            var bytes = File.ReadAllBytes(films.Make(frames: 3));
            "H264"u8.CopyTo(bytes.AsSpan(bytes.AsSpan().IndexOf("MJPG"u8)));
            url = films.Write(bytes);
        }
        if (url.Split(" x ") is [var width, var height])
        {
            var bytes = File.ReadAllBytes(films.Make(frames: 3));
            int size = bytes.AsSpan().IndexOf("strf"u8) + 12;
            BitConverter.GetBytes(int.Parse(width)).CopyTo(bytes, size);
            BitConverter.GetBytes(int.Parse(height)).CopyTo(bytes, size + 4);
            url = films.Write(bytes);
        }
        var (player, told) = Player();
        player.Source = VideoSource.Url;
        player.Url = url;
        player.Play();
        play.StepFor(0.5f);
        Assert.Equal(["error"], told);
        Assert.False(player.IsPlaying);
    }

    [Fact]
    public void A_cut_film_plays_what_is_whole_and_then_ends()
    {
        using var play = new Play();
        using var films = new TestVideos();
        var bytes = File.ReadAllBytes(films.Make(30, 30, AudioCapture.CountIn("eng", 48000)));
        var (player, told) = Player();
        player.Clip = new VideoClip(films.Write(bytes[..(bytes.Length * 2 / 3)]));
        Assert.InRange(player.Clip.FrameCount, 15, 25);
        player.Play();
        play.StepFor(1.2f);
        Assert.Equal(["prepared", "started", "frame 0", "end"], told);
    }

    [Fact]
    public void A_player_may_be_destroyed_by_its_own_end()
    {
        using var play = new Play();
        using var films = new TestVideos();
        var (player, told) = Player();
        player.Clip = new VideoClip(films.Make(frames: 5));
        player.Looping = true;
        player.LoopPointReached += ended => Objects.DestroyNow(ended.Object);
        player.Play();
        play.StepFor(1);
        Assert.Single(told, "end");
    }

    [Theory]
    [InlineData(VideoAspect.NoScaling, 1920, 1080)]
    [InlineData(VideoAspect.FitVertically, 1920, 1080)]
    [InlineData(VideoAspect.FitHorizontally, 1080, 607.5f)]
    [InlineData(VideoAspect.FitInside, 1080, 607.5f)]
    [InlineData(VideoAspect.FitOutside, 1920, 1080)]
    [InlineData(VideoAspect.Stretch, 1080, 1080)]
    public void A_wide_film_is_fitted_to_a_square(VideoAspect aspect, float width, float height) =>
        Assert.Equal(new Vector2(width, height), aspect.Fit(new(1920, 1080), new(1080, 1080)));

    [Theory]
    [InlineData(VideoRenderMode.CameraNearPlane, true)]
    [InlineData(VideoRenderMode.CameraFarPlane, false)]
    public void On_a_camera_the_film_fills_the_view_before_or_behind_everything(VideoRenderMode mode, bool isBefore)
    {
        using var play = new Play();
        using var films = new TestVideos();
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.Position = new Vector3(3, 2, -5);
        camera.Transform.LocalEuler = new Vector3(20, 40, 0);
        var (player, _) = Player();
        player.Clip = new VideoClip(films.Make(frames: 30));
        (player.Mode, player.Camera, player.Aspect) = (mode, camera, VideoAspect.Stretch);
        player.Play();
        play.StepUntil(() => player.Frame > 0);

        var film = Assert.Single(Renderer.All);
        Assert.Same(player.Texture, film.SharedMaterial!.MainTexture);
        Assert.Equal(isBefore ? 127 : -128, film.SortingLayer);
        var corners = film.DrawnMesh!.Vertices.Select(corner => camera.WorldToViewport(film.Transform.ToWorld(corner))).ToArray();
        foreach (var (seen, wanted) in corners.Zip([Vector2.Zero, Vector2.UnitY, Vector2.One, Vector2.UnitX]))
        {
            Assert.Equal(wanted.X, seen.X, 0.001);
            Assert.Equal(wanted.Y, seen.Y, 0.001);
            Assert.InRange(seen.Z, camera.Near, camera.Far);
        }
        player.Stop();
        play.Step();
        Assert.Empty(Renderer.All);
    }

    [Fact]
    public void A_film_can_be_shown_on_a_renderer_and_in_a_texture()
    {
        using var play = new Play();
        using var films = new TestVideos();
        var (player, _) = Player();
        player.Clip = new VideoClip(films.Make(frames: 30));
        player.Renderer = Objects.New("Television").Add<MeshRenderer>();
        player.Play();
        play.StepUntil(() => player.Frame > 0);
        Assert.Same(player.Texture, player.Renderer.GetBlock().Get<Texture>("_MainTex"));

        player.Mode = VideoRenderMode.RenderTexture;
        player.Target = new RenderTexture(64, 64);
        play.StepUntil(() => player.Frame == 20);
        Assert.Equal(80, player.Target.Pixels[20 * 64 + 32].R, 3.0);
        Assert.Equal(0, player.Target.Pixels[5 * 64 + 32].A);   // the film is wider than the texture: a bar stays free
    }
}
