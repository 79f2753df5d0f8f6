namespace Engine.Tests;

public sealed class VideoPlayerTests
{
    private static (VideoPlayer Player, List<string> Events) Player()
    {
        var player = Objects.New("Screen").Add<VideoPlayer>();
        var events = new List<string>();
        player.Prepared += _ => events.Add("prepared");
        player.Started += _ => events.Add("started");
        player.FrameReady += (_, frame) => events.Add($"frame {frame}");
        player.FrameDropped += _ => events.Add("dropped");
        player.SeekCompleted += _ => events.Add("seek completed");
        player.LoopPointReached += _ => events.Add("end");
        player.Error += (_, reason) => events.Add(reason.Length > 0 ? "error" : "no reason");
        return (player, events);
    }

    [Fact]
    public void Video_shows_its_frames_in_time_and_raises_its_events_in_order()
    {
        using var play = new Play();
        using var videos = new TestVideos();
        var (player, events) = Player();
        player.Clip = new VideoClip(videos.Make(frames: 30));
        Assert.Equal(1, player.Length, 0.001);

        player.Play();
        Assert.Empty(events);
        play.StepUntil(() => player.Frame >= 0);
        Assert.Equal(["prepared", "started", "frame 0"], events);
        Assert.Equal((32, 16), (player.Texture.Width, player.Texture.Height));
        // The stripe is at the top of the video, and the last pixels are those at the top.
        Assert.True(player.Texture.Pixels[^1].G > 240);

        for (int i = 0; i < 50; i++)
        {
            play.Step();
            Assert.InRange(player.Frame, player.Time * 30 - 2.1, player.Time * 30 + 0.1);
            Assert.Equal(player.Frame, TestVideos.NumberOf(player.Texture));
        }
        play.StepFor(1);
        Assert.Equal(["prepared", "started", "frame 0", "end"], events);
        Assert.False(player.IsPlaying);

        player.Play();
        play.StepFor(1.2f);
        Assert.Equal(["started", "end"], events[4..]);

        player.Clip = new VideoClip(videos.Make(frames: 90));
        player.Time = 2;                                    // later than the end of the previous video
        player.Play();
        play.StepUntil(() => player.Frame >= 0);
        Assert.Equal(60, player.Frame);
    }

    [Fact]
    public void Looping_video_raises_an_event_for_each_pass_but_not_when_stopped()
    {
        using var play = new Play();
        using var videos = new TestVideos();
        var (player, events) = Player();
        player.Source = VideoSource.Url;
        player.Url = "file://" + videos.Make(frames: 15);
        player.Looping = true;
        player.Play();
        Assert.Equal(0, player.Length);
        play.StepFor(1.8f);
        Assert.Equal(3, events.Count(what => what == "end"));
        Assert.True(player.IsPlaying);
        player.Stop();
        play.StepFor(1);
        Assert.Equal(3, events.Count(what => what == "end"));
        Assert.Equal((false, false, 0.0), (player.IsPlaying, player.IsPrepared, player.Time));
    }

    [Fact]
    public void Video_continues_after_looping_and_seeking_even_if_the_game_is_slow()
    {
        using var play = new Play();
        using var videos = new TestVideos();
        var (player, events) = Player();
        player.Clip = new VideoClip(videos.Make(frames: 60));
        player.Looping = true;
        player.Play();
        play.StepUntil(() => events.Contains("end"), delta: 0.05f);
        play.StepFor(0.5f, 0.05f);
        Assert.InRange(TestVideos.NumberOf(player.Texture), 5, 20);
        player.Time = 1;
        play.StepFor(0.5f, 0.05f);
        Assert.InRange(TestVideos.NumberOf(player.Texture), 35, 50);
    }

    [Fact]
    public void Paused_video_keeps_its_frame_and_can_seek()
    {
        using var play = new Play();
        using var videos = new TestVideos();
        var (player, events) = Player();
        player.Clip = new VideoClip(videos.Make(frames: 60));
        player.Play();
        play.StepUntil(() => player.Frame == 10);
        player.Pause();
        play.StepFor(1);
        Assert.Equal((10L, true, false), (player.Frame, player.IsPaused, player.IsPlaying));

        player.Time = 1.51;
        play.Step(3);
        Assert.Equal((45, "seek completed"), (TestVideos.NumberOf(player.Texture), events[^1]));
        player.Time = 0.1;
        play.Step(3);
        Assert.Equal(3, TestVideos.NumberOf(player.Texture));

        player.Play();
        play.StepUntil(() => player.Frame == 20, seconds: 0.7f);
        Assert.Single(events, "started");
    }

    [Fact]
    public void Video_stays_in_sync_when_its_audio_source_is_paused()
    {
        using var play = new Play();
        using var videos = new TestVideos();
        var (player, _) = Player();
        var english = AudioCapture.CountIn("eng", 30000);
        var german = AudioCapture.CountIn("ger", 32000, from: 2001);
        player.Clip = new VideoClip(videos.Make(60, 30, english, german));
        Assert.Equal(["eng", "ger"], player.Clip.Tracks.Select(track => track.Language));
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Volume = 0.5f;
        player.TrackTarget(1, source);
        var capture = new AudioCapture();
        player.Play();
        play.StepUntil(() => player.IsPlaying);
        var expected = Enumerable.Range(2001, 1600).Select(n => (int)MathF.Round(n / 2f, MidpointRounding.ToEven));
        Assert.Equal(expected, capture.ListenLeft(1600));
        play.Step();
        Assert.Equal(1440 / 48000.0, player.Time, 0.011);

        source.Pause();
        capture.Listen(4800);
        play.StepFor(0.2f);
        Assert.Equal(1920 / 48000.0, player.Time, 0.011);
        source.UnPause();
        capture.Listen(48000);
        play.Step(3);
        Assert.True(player.Time > 0.6);                     // the sound is over, and the video continues without it
    }

    [Fact]
    public void Late_frames_are_dropped_and_reported()
    {
        using var play = new Play();
        using var videos = new TestVideos();
        var (player, events) = Player();
        player.Clip = new VideoClip(videos.Make(frames: 60));
        player.SkipOnDrop = player.SendFrameReady = true;
        player.Play();
        play.StepFor(1.9f, delta: 0.1f);
        Assert.InRange(events.Count(what => what == "dropped"), 25, 45);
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
    public void Invalid_video_raises_a_single_error_and_no_other_event(string url)
    {
        using var play = new Play();
        using var videos = new TestVideos();
        if (url == "foreign") url = videos.Write([.. "RIFF....WAVEfmt something else, and long enough to be read as one"u8]);
        if (url == "other codec")
        {
            var bytes = File.ReadAllBytes(videos.Make(frames: 3));
            "H264"u8.CopyTo(bytes.AsSpan(bytes.AsSpan().IndexOf("MJPG"u8)));
            url = videos.Write(bytes);
        }
        if (url.Split(" x ") is [var width, var height])
        {
            var bytes = File.ReadAllBytes(videos.Make(frames: 3));
            int size = bytes.AsSpan().IndexOf("strf"u8) + 12;
            BitConverter.GetBytes(int.Parse(width)).CopyTo(bytes, size);
            BitConverter.GetBytes(int.Parse(height)).CopyTo(bytes, size + 4);
            url = videos.Write(bytes);
        }
        var (player, events) = Player();
        player.Source = VideoSource.Url;
        player.Url = url;
        player.Play();
        play.StepFor(0.5f);
        Assert.Equal(["error"], events);
        Assert.False(player.IsPlaying);
    }

    [Fact]
    public void Truncated_video_plays_its_complete_frames_and_ends()
    {
        using var play = new Play();
        using var videos = new TestVideos();
        var bytes = File.ReadAllBytes(videos.Make(30, 30, AudioCapture.CountIn("eng", 48000)));
        var (player, events) = Player();
        player.Clip = new VideoClip(videos.Write(bytes[..(bytes.Length * 2 / 3)]));
        Assert.InRange(player.Clip.FrameCount, 15, 25);
        player.Play();
        play.StepFor(1.2f);
        Assert.Equal(["prepared", "started", "frame 0", "end"], events);
    }

    [Fact]
    public void VideoPlayer_can_be_destroyed_by_its_own_event_handler()
    {
        using var play = new Play();
        using var videos = new TestVideos();
        var (player, events) = Player();
        player.Clip = new VideoClip(videos.Make(frames: 5));
        player.Looping = true;
        player.LoopPointReached += ended => Objects.DestroyNow(ended.Object);
        player.Play();
        play.StepFor(1);
        Assert.Single(events, "end");
    }

    [Theory]
    [InlineData(VideoAspect.NoScaling, 1920, 1080)]
    [InlineData(VideoAspect.FitVertically, 1920, 1080)]
    [InlineData(VideoAspect.FitHorizontally, 1080, 607.5f)]
    [InlineData(VideoAspect.FitInside, 1080, 607.5f)]
    [InlineData(VideoAspect.FitOutside, 1920, 1080)]
    [InlineData(VideoAspect.Stretch, 1080, 1080)]
    public void Wide_video_is_fitted_to_a_square(VideoAspect aspect, float width, float height) =>
        Assert.Equal(new Vector2(width, height), aspect.Fit(new(1920, 1080), new(1080, 1080)));

    [Theory]
    [InlineData(VideoRenderMode.CameraNearPlane, true)]
    [InlineData(VideoRenderMode.CameraFarPlane, false)]
    public void Video_fills_the_camera_view_in_front_of_or_behind_everything(VideoRenderMode mode, bool isInFront)
    {
        using var play = new Play();
        using var videos = new TestVideos();
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.Position = new Vector3(3, 2, -5);
        camera.Transform.LocalEuler = new Vector3(20, 40, 0);
        var (player, _) = Player();
        player.Clip = new VideoClip(videos.Make(frames: 30));
        (player.Mode, player.Camera, player.Aspect) = (mode, camera, VideoAspect.Stretch);
        player.Play();
        play.StepUntil(() => player.Frame > 0);

        var renderer = Assert.Single(Renderer.All);
        Assert.Same(player.Texture, renderer.SharedMaterial!.MainTexture);
        Assert.Equal(isInFront ? 127 : -128, renderer.SortingLayer);
        var corners = renderer.DrawnMesh!.Vertices
            .Select(corner => camera.WorldToViewport(renderer.Transform.ToWorld(corner)))
            .ToArray();
        foreach (var (corner, expected) in corners.Zip([Vector2.Zero, Vector2.UnitY, Vector2.One, Vector2.UnitX]))
        {
            Assert.Equal(expected.X, corner.X, 0.001);
            Assert.Equal(expected.Y, corner.Y, 0.001);
            Assert.InRange(corner.Z, camera.Near, camera.Far);
        }
        player.Stop();
        play.Step();
        Assert.Empty(Renderer.All);
    }

    [Fact]
    public void Video_can_be_shown_on_a_renderer_or_in_a_texture()
    {
        using var play = new Play();
        using var videos = new TestVideos();
        var (player, _) = Player();
        player.Clip = new VideoClip(videos.Make(frames: 30));
        player.Renderer = Objects.New("Television").Add<MeshRenderer>();
        player.Play();
        play.StepUntil(() => player.Frame > 0);
        Assert.Same(player.Texture, player.Renderer.GetBlock().Get<Texture>("_MainTex"));

        player.Mode = VideoRenderMode.RenderTexture;
        player.Target = new RenderTexture(64, 64);
        play.StepUntil(() => player.Frame == 20);
        Assert.Equal(80, player.Target.Pixels[20 * 64 + 32].R, 3.0);
        // The video is wider than the texture, so there is an empty bar.
        Assert.Equal(0, player.Target.Pixels[5 * 64 + 32].A);
    }
}
