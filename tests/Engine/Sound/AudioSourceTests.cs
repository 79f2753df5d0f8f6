namespace Engine.Tests;

public sealed class AudioSourceTests
{
    private const int Block = 480;

    private static AudioSource Source(AudioClip? clip = null, string name = "Speaker")
    {
        var source = Objects.New(name).Add<AudioSource>();
        source.PlayOnStart = false;
        source.Clip = clip;
        return source;
    }

    [Fact]
    public void Scheduled_clip_starts_and_ends_on_the_exact_sample()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        capture.Listen(Block);
        var source = Source(AudioCapture.Count(2000, channels: 2));
        source.PlayScheduled(AudioClock.Dsp + 1.0 / AudioClock.SampleRate);
        source.SetScheduledEnd(AudioClock.Dsp + 700.0 / AudioClock.SampleRate);
        Assert.True(source.IsPlaying);
        Assert.Equal(0, source.TimeSamples);

        var samples = capture.ListenLeft(3 * Block);
        Assert.Equal([0, .. Enumerable.Range(1, 699), .. new int[3 * Block - 700]], samples);
        Assert.False(source.IsPlaying);
        Assert.Equal(0, source.TimeSamples);
    }

    [Fact]
    public void Loop_follows_its_intro_and_repeats_without_a_gap()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        AudioSource begin = Source(AudioCapture.Count(1111)), loop = Source(AudioCapture.Count(1811, from: 1112));
        loop.Loop = true;
        begin.Play();
        loop.PlayDelayed(begin.Clip!.Length);

        var repeated = Enumerable.Range(1112, 700);
        Assert.Equal([.. Enumerable.Range(1, 1811), .. repeated, .. repeated], capture.ListenLeft(1811 + 1400));
    }

    /// <summary>Sound is paused together with the frames, which don't run while the window is hidden.</summary>
    [Theory, InlineData(false, 0), InlineData(true, 100 * Block)]
    public void Sound_is_muted_without_focus_and_paused_while_the_window_is_hidden(bool isVisible, int elapsed)
    {
        using var play = new Play();
        var capture = new AudioCapture();
        var source = Source(AudioCapture.Count(20000));
        source.Loop = true;
        source.Play();
        capture.Listen(Block);
        App.SetWindowState(isVisible, isFocused: false);
        play.Step(2);
        capture.Listen(2 * Block);
        var (position, time) = (source.TimeSamples, AudioClock.Dsp);
        Assert.All(capture.ListenLeft(100 * Block), sample => Assert.Equal(0, sample));
        double expectedTime = time + (double)elapsed / AudioClock.SampleRate;
        Assert.Equal(((position + elapsed) % 20000, expectedTime), (source.TimeSamples, AudioClock.Dsp));
        Assert.True(source.IsPlaying);
        App.SetWindowState(isVisible: true, isFocused: true);
        play.Step(2);
        capture.Listen(2 * Block);
        Assert.All(capture.ListenLeft(Block), sample => Assert.NotEqual(0, sample));
    }

    [Fact]
    public void Paused_source_keeps_its_position_and_fades_without_a_click()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        var source = Source(AudioCapture.Count(20000));
        source.Play();
        capture.Listen(10 * Block);

        source.Pause();
        Assert.False(source.IsPlaying);
        var fading = capture.ListenLeft(Block);
        Assert.InRange(fading[1], 4700, 4810);
        Assert.InRange(fading[^1], 0, 30);
        Assert.All(capture.ListenLeft(3 * Block), sample => Assert.Equal(0, sample));
        Assert.Equal(10 * Block, source.TimeSamples);

        source.Play();
        Assert.InRange(capture.ListenLeft(Block)[0], 0, 30);
        Assert.Equal(Enumerable.Range(11 * Block + 1, Block), capture.ListenLeft(Block));
    }

    [Fact]
    public void Loop_paused_exactly_at_its_start_resumes_instead_of_restarting()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        var source = Source(AudioCapture.Count(4 * Block));
        source.Loop = true;
        source.Play();
        capture.Listen(4 * Block);
        source.Pause();
        Assert.Equal(1, source.TimeSamples);
        capture.Listen(Block);
        source.Play();
        capture.Listen(Block);
        Assert.Equal(Enumerable.Range(Block + 1, Block), capture.ListenLeft(Block));
    }

    [Fact]
    public void Pausing_a_source_also_pauses_its_delay()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        var source = Source(AudioCapture.Count(5000));
        source.PlayDelayed(0.02f);
        capture.Listen(Block);
        source.Pause();
        capture.Listen(7 * Block);
        source.UnPause();
        Assert.Equal([.. new int[Block], .. Enumerable.Range(1, 100)], capture.ListenLeft(Block + 100));
    }

    [Fact]
    public void Sound_started_in_a_paused_group_plays_after_the_pause()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        var group = new AudioGroup { IsPaused = true };
        AudioSource source = Source(AudioCapture.Count(5000)), paused = Source(AudioCapture.Count(5000));
        foreach (var each in (AudioSource[])[source, paused])
        {
            each.Group = group;
            each.Play();
        }
        paused.Pause();
        Assert.All(capture.ListenLeft(3 * Block), sample => Assert.Equal(0, sample));
        source.Play();
        Assert.Equal((false, true), (source.IsPlaying, source.IsPlayingOrPaused));

        group.IsPaused = false;
        // The other source is still paused.
        Assert.Equal(Enumerable.Range(1, Block), capture.ListenLeft(Block));
    }

    [Fact]
    public void IsPlaying_and_position_are_correct_in_each_state()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        var source = Source(AudioCapture.Count(4 * Block));
        AssertState(playing: false, at: 0);

        source.UnPause();                                   // has no effect, because the source was not paused
        source.TimeSamples = Block;
        AssertState(playing: false, at: Block);
        source.Play();
        AssertState(playing: true, at: Block);
        capture.Listen(Block);
        AssertState(playing: true, at: 2 * Block);
        source.TimeSamples = 0;
        AssertState(playing: true, at: 0);
        capture.Listen(Block);
        source.Play();                                      // restarts the clip from its beginning
        AssertState(playing: true, at: 0);
        capture.Listen(3 * Block);
        AssertState(playing: true, at: 3 * Block);
        capture.Listen(Block);
        AssertState(playing: false, at: 0);

        source.Play();
        capture.Listen(Block);
        source.Pause();
        AssertState(playing: false, at: Block);
        source.Clip = AudioCapture.Count(9000);
        AssertState(playing: false, at: 0);
        source.UnPause();
        Assert.All(capture.ListenLeft(2 * Block)[Block..], sample => Assert.Equal(0, sample));

        void AssertState(bool playing, int at)
        {
            Assert.Equal(playing, source.IsPlaying);
            Assert.Equal(at, source.TimeSamples);
        }
    }

    [Fact]
    public void Source_can_continue_at_the_position_of_another_one()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        AudioSource first = Source(AudioCapture.Count(9000)), second = Source(AudioCapture.Count(9000));
        first.Play();
        capture.Listen(3 * Block + 17);
        second.TimeSamples = first.TimeSamples;
        second.Play();
        first.Stop();
        capture.Listen(2 * Block - 17);
        Assert.Equal(Enumerable.Range(5 * Block + 1, Block), capture.ListenLeft(Block));
    }

    [Fact]
    public void One_shots_follow_the_volume_and_the_pause_of_their_source()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        var source = Source();
        var steady = new AudioClip("Steady", [.. Enumerable.Repeat((short)1000, 20 * Block)], 1, AudioClock.SampleRate);
        source.PlayOneShot(steady);
        source.PlayOneShot(steady, 0.5f);
        Assert.Equal(1500, capture.ListenLeft(Block)[^1]);
        Assert.True(source.IsPlaying);
        Assert.Equal(0, source.TimeSamples);

        source.Volume = 0.5f;
        play.Step();
        Assert.Equal(1500, capture.ListenLeft(Block)[0], tolerance: 5);
        Assert.Equal(750, capture.ListenLeft(Block)[0]);

        source.Pause();
        capture.Listen(Block);
        Assert.False(source.IsPlaying);
        source.PlayOneShot(steady);                         // plays alone, because the others are paused
        Assert.True(source.IsPlaying);
        Assert.Equal(500, capture.ListenLeft(Block)[^1]);
        source.UnPause();
        capture.Listen(Block);
        Assert.Equal(1250, capture.ListenLeft(Block)[^1]);

        source.Stop();
        Assert.False(source.IsPlaying);
        capture.Listen(Block);
        Assert.Equal(0, capture.ListenLeft(Block)[0]);
    }

    [Theory]
    [InlineData(0, 0, 1000, 1000)]
    [InlineData(0, 5.5f, 500, 500)]                         // halfway between the distances of full volume and of silence
    [InlineData(0, 12, 0, 0)]
    [InlineData(0.9f, 0, 447, 1342)]                        // on the right
    [InlineData(-0.9f, 0, 1342, 447)]
    public void Position_of_a_3D_sound_defines_its_volume_on_both_sides(float x, float z, int left, int right)
    {
        using var play = new Play();
        var capture = new AudioCapture();
        var listener = Objects.New("Ears").Add<AudioListener>();
        listener.Transform.Position = new Vector3(3, 1, 4);
        var source = Source(new AudioClip("Steady", [.. Enumerable.Repeat((short)1000, 9000)], 1, AudioClock.SampleRate));
        source.SpatialBlend = 1;
        source.Transform.Position = listener.Transform.Position + new Vector3(x, 0, z);
        source.Play();
        var sample = capture.Listen(1)[0];
        Assert.Equal((left, right), sample);

        Objects.Destroy(listener.Object);                   // 3D sounds are silent without a listener
        play.Step(2);
        capture.Listen(2 * Block);
        Assert.Equal((0, 0), capture.Listen(1)[0]);
    }

    [Fact]
    public void Pitch_shortens_the_playback_but_not_the_length_of_the_clip()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        var source = Source(AudioCapture.Tone(1000, seconds: 0.1f, frequency: 24000));
        source.Pitch = 2;
        source.Play();
        Assert.Equal(0.1f, source.Clip!.Length, 0.0001f);
        var samples = capture.ListenLeft(4 * Block);
        // 2000 Hz: the signal rises through zero every 24 samples.
        Assert.Equal(80, Enumerable.Range(1, samples.Length - 1).Count(i => samples[i - 1] <= 0 && samples[i] > 0));
        Assert.True(source.IsPlaying);
        capture.Listen(Block);
        Assert.False(source.IsPlaying);
    }

    [Fact]
    public void LowPass_reduces_high_frequencies_while_it_is_enabled()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        var low = Source(AudioCapture.Tone(100));
        var high = Source(AudioCapture.Tone(8000));
        low.Object.Add<LowPass>().Cutoff = 1000;
        var filter = high.Object.Add<LowPass>();
        filter.Cutoff = 1000;
        low.Play();
        capture.Listen(2 * Block);
        double lowLevel = capture.Loudness(4 * Block);
        low.Stop();
        high.Play();
        capture.Listen(2 * Block);
        double highLevel = capture.Loudness(4 * Block);
        Assert.InRange(lowLevel, 5500, 5800);
        Assert.InRange(highLevel, 1, 150);

        filter.Enabled = false;
        play.Step();
        capture.Listen(2 * Block);
        Assert.InRange(capture.Loudness(4 * Block), 5500, 5800);
    }

    private sealed class InvertFilter : Component, IAudioFilter
    {
        public void Process(float[] interleaved, int channels)
        {
            for (int i = 0; i < interleaved.Length; i++) interleaved[i] = -interleaved[i];
        }
    }

    [Fact]
    public void Audio_filter_affects_its_own_source_or_all_when_on_the_listener()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        AudioSource plain = Source(AudioCapture.Count(9000)), filtered = Source(AudioCapture.Count(9000));
        filtered.Object.Add<InvertFilter>();
        plain.Play();
        Assert.Equal(5, capture.ListenLeft(5)[^1]);
        plain.Stop();
        capture.Listen(2 * Block - 5);
        filtered.Play();
        Assert.Equal(-5, capture.ListenLeft(5)[^1]);

        Objects.New("Ears").Add<AudioListener>().Object.Add<InvertFilter>();
        play.Step();
        capture.Listen(Block - 5);
        Assert.Equal(Block + 5, capture.ListenLeft(5)[^1]);
    }

    [Fact]
    public void Separate_output_receives_a_clip_instead_of_the_mix()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        AudioClip speech = AudioCapture.Count(9000), music = AudioCapture.Count(9000, from: 101);
        var separate = new float[2 * Block];
        AudioOutput.SeparateOutput = clip => clip == speech ? separate : null;
        Source(speech).Play();
        Source(music).Play();
        Assert.Equal(Enumerable.Range(101, Block), capture.ListenLeft(Block));
        Assert.Equal(Block, separate[^1] * 32768);
    }

    [Fact]
    public void Destroyed_source_and_unloaded_clip_are_silent()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        AudioSource destroyed = Source(AudioCapture.Count(30000)), unloaded = Source(AudioCapture.Count(30000));
        destroyed.Play();
        unloaded.Play();
        unloaded.PlayOneShot(unloaded.Clip);
        capture.Listen(Block);
        Objects.DestroyNow(destroyed.Object);
        unloaded.Clip!.Unload();
        capture.Listen(Block);
        Assert.All(capture.ListenLeft(Block), sample => Assert.Equal(0, sample));
        Assert.False(destroyed.IsPlaying);
        Assert.False(unloaded.IsPlaying);
    }

    [Fact]
    public void Sounds_advance_with_unscaled_time_without_an_audio_device()
    {
        using var play = new Play();
        var source = Source(AudioCapture.Tone(400, seconds: 0.5f));
        source.Play();
        play.StepFor(0.45f);
        Assert.True(source.IsPlaying);
        Assert.Equal(Clock.UnscaledTime, AudioClock.Dsp, 0.011);
        play.StepFor(0.1f);
        Assert.False(source.IsPlaying);
        Clock.TimeScale = 0;
        play.StepFor(1);
        Assert.Equal(Clock.UnscaledTime, AudioClock.Dsp, 0.011);
    }

    [Fact]
    public void Loud_sound_is_lowered_without_distortion()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        AudioOutput.Gain = 8;                                // amplifies the tone to twice the highest level
        Source(AudioCapture.Tone(300)).Play();
        play.Step();
        Assert.InRange(capture.ListenLeft(10 * Block).Max(Math.Abs), 29000, 32000);
        var samples = capture.ListenLeft(20 * Block);
        Assert.InRange(samples.Max(), 29000, 32000);
        // Nearly all power has to be at the pitch of the tone. Distortion would add overtones.
        var (sin, cos) = (0.0, 0.0);
        for (int i = 0; i < samples.Length; i++)
        {
            double angle = Math.Tau * 300 * i / AudioClock.SampleRate;
            (sin, cos) = (sin + samples[i] * Math.Sin(angle), cos + samples[i] * Math.Cos(angle));
        }
        double power = samples.Sum(static sample => (double)sample * sample);
        double tone = 2 * (sin * sin + cos * cos) / samples.Length;
        Assert.InRange(1 - tone / power, 0, 0.0003);
    }

    [Fact]
    public void Quiet_sound_regains_its_volume_smoothly_after_a_loud_one()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        short[] constant = [.. Enumerable.Repeat((short)1000, AudioClock.SampleRate)];
        var quiet = Source(new("Constant", constant, 1, AudioClock.SampleRate));
        var loud = Source(AudioCapture.Tone(300, 0.1f));
        loud.PlayOneShot(loud.Clip, 1);
        for (int i = 0; i < 7; i++) loud.PlayOneShot(loud.Clip, 1);
        quiet.Play();
        capture.Listen(10 * Block);                          // until the loud sound ends
        var samples = capture.ListenLeft(20 * Block);
        Assert.InRange(samples[0], 400, 600);
        Assert.All(samples.Zip(samples.Skip(1)), static pair => Assert.InRange(pair.Second - pair.First, 0, 1));
        Assert.Equal(1000, samples[^1]);
    }

    private sealed class BrokenFilter : Component, IAudioFilter
    {
        public void Process(float[] samples, int channels)
        {
            samples[10] = float.NaN;
            samples[20] = float.PositiveInfinity;
            samples[30] = float.NegativeInfinity;
        }
    }

    [Fact]
    public void Invalid_samples_of_a_filter_are_silent_and_leave_the_others_unchanged()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        Objects.New("Ears").Add<AudioListener>().Object.Add<BrokenFilter>();
        play.Step();
        Source(AudioCapture.Count(9000)).Play();
        var expected = Enumerable.Range(1, Block).Select(static i => i is 6 or 11 or 16 ? 0 : i);
        Assert.Equal(expected, capture.ListenLeft(Block));
    }

    [Fact]
    public void Many_loud_sounds_are_limited_without_allocating_and_only_one_shots_are_dropped()
    {
        using var play = new Play();
        var capture = new AudioCapture();
        var music = Source(AudioCapture.Tone(220, seconds: 20), "Music");
        music.Volume = 0.01f;
        music.Play();
        var effects = Source(name: "Effects");
        var effect = AudioCapture.Tone(440, seconds: 5);
        for (int i = 0; i < 70; i++) effects.PlayOneShot(effect, i < 30 ? 0.1f : 1);
        var samples = new float[2 * Block];
        AudioOutput.Pull(samples);
        Assert.Equal(0, Play.AllocatedBytes(() =>
        {
            for (int i = 0; i < 20; i++) AudioOutput.Pull(samples);
        }));
        Assert.All(samples, sample => Assert.InRange(sample, -1, 1));
        Assert.True(music.IsPlaying);
    }
}
