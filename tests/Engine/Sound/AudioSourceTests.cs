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
    public void A_scheduled_clip_begins_and_ends_on_its_sample()
    {
        using var play = new Play();
        var ear = new AudioCapture();
        ear.Listen(Block);
        var source = Source(AudioCapture.Count(2000, channels: 2));
        source.PlayScheduled(AudioClock.Dsp + 1.0 / AudioClock.SampleRate);
        source.SetScheduledEnd(AudioClock.Dsp + 700.0 / AudioClock.SampleRate);
        Assert.True(source.IsPlaying);
        Assert.Equal(0, source.TimeSamples);

        var heard = ear.ListenLeft(3 * Block);
        Assert.Equal([0, .. Enumerable.Range(1, 699), .. new int[3 * Block - 700]], heard);
        Assert.False(source.IsPlaying);
        Assert.Equal(0, source.TimeSamples);
    }

    [Fact]
    public void A_loop_has_no_gap_and_follows_its_beginning_without_one()
    {
        using var play = new Play();
        var ear = new AudioCapture();
        AudioSource begin = Source(AudioCapture.Count(1111)), loop = Source(AudioCapture.Count(1811, from: 1112));
        loop.Loop = true;
        begin.Play();
        loop.PlayDelayed(begin.Clip!.Length);

        Assert.Equal([.. Enumerable.Range(1, 1811), .. Enumerable.Range(1112, 700), .. Enumerable.Range(1112, 700)], ear.ListenLeft(1811 + 1400));
    }

    /// <summary>Sound goes as the frames do, which come no more once nobody can see them.</summary>
    [Theory, InlineData(false, 0), InlineData(true, 100 * Block)]
    public void A_window_that_looks_away_is_silent(bool isVisible, int passes)
    {
        using var play = new Play();
        var ear = new AudioCapture();
        var source = Source(AudioCapture.Count(20000));
        source.Loop = true;
        source.Play();
        ear.Listen(Block);
        App.SetWindowState(isVisible, isFocused: false);
        play.Step(2);
        ear.Listen(2 * Block);
        var (place, time) = (source.TimeSamples, AudioClock.Dsp);
        Assert.All(ear.ListenLeft(100 * Block), heard => Assert.Equal(0, heard));
        Assert.Equal(((place + passes) % 20000, time + (double)passes / AudioClock.SampleRate), (source.TimeSamples, AudioClock.Dsp));
        Assert.True(source.IsPlaying);
        App.SetWindowState(isVisible: true, isFocused: true);
        play.Step(2);
        ear.Listen(2 * Block);
        Assert.All(ear.ListenLeft(Block), heard => Assert.NotEqual(0, heard));
    }

    [Fact]
    public void A_paused_source_keeps_its_place_and_fades_instead_of_clicking()
    {
        using var play = new Play();
        var ear = new AudioCapture();
        var source = Source(AudioCapture.Count(20000));
        source.Play();
        ear.Listen(10 * Block);

        source.Pause();
        Assert.False(source.IsPlaying);
        var fading = ear.ListenLeft(Block);
        Assert.InRange(fading[1], 4700, 4810);
        Assert.InRange(fading[^1], 0, 30);
        Assert.All(ear.ListenLeft(3 * Block), heard => Assert.Equal(0, heard));
        Assert.Equal(10 * Block, source.TimeSamples);

        source.Play();
        Assert.InRange(ear.ListenLeft(Block)[0], 0, 30);
        Assert.Equal(Enumerable.Range(11 * Block + 1, Block), ear.ListenLeft(Block));
    }

    [Fact]
    public void A_loop_that_was_paused_at_its_very_start_still_counts_as_begun()
    {
        using var play = new Play();
        var ear = new AudioCapture();
        var source = Source(AudioCapture.Count(4 * Block));
        source.Loop = true;
        source.Play();
        ear.Listen(4 * Block);
        source.Pause();
        Assert.Equal(1, source.TimeSamples);
        ear.Listen(Block);
        source.Play();
        ear.Listen(Block);
        Assert.Equal(Enumerable.Range(Block + 1, Block), ear.ListenLeft(Block));
    }

    [Fact]
    public void A_paused_delay_stands_still()
    {
        using var play = new Play();
        var ear = new AudioCapture();
        var source = Source(AudioCapture.Count(5000));
        source.PlayDelayed(0.02f);
        ear.Listen(Block);
        source.Pause();
        ear.Listen(7 * Block);
        source.UnPause();
        Assert.Equal([.. new int[Block], .. Enumerable.Range(1, 100)], ear.ListenLeft(Block + 100));
    }

    [Fact]
    public void What_begins_while_its_group_is_paused_is_heard_afterwards()
    {
        using var play = new Play();
        var ear = new AudioCapture();
        var group = new AudioGroup { IsPaused = true };
        AudioSource source = Source(AudioCapture.Count(5000)), paused = Source(AudioCapture.Count(5000));
        foreach (var each in (AudioSource[])[source, paused])
        {
            each.Group = group;
            each.Play();
        }
        paused.Pause();
        Assert.All(ear.ListenLeft(3 * Block), heard => Assert.Equal(0, heard));
        source.Play();
        Assert.Equal((false, true), (source.IsPlaying, source.IsPlayingOrPaused));

        group.IsPaused = false;
        Assert.Equal(Enumerable.Range(1, Block), ear.ListenLeft(Block));               // and the other one still keeps its place
    }

    [Fact]
    public void Each_state_answers_as_its_callers_expect()
    {
        using var play = new Play();
        var ear = new AudioCapture();
        var source = Source(AudioCapture.Count(4 * Block));
        Says(playing: false, at: 0);

        source.UnPause();                                   // was never paused: stays silent
        source.TimeSamples = Block;
        Says(playing: false, at: Block);
        source.Play();
        Says(playing: true, at: Block);
        ear.Listen(Block);
        Says(playing: true, at: 2 * Block);
        source.TimeSamples = 0;
        Says(playing: true, at: 0);
        ear.Listen(Block);
        source.Play();                                      // from the start again
        Says(playing: true, at: 0);
        ear.Listen(3 * Block);
        Says(playing: true, at: 3 * Block);
        ear.Listen(Block);
        Says(playing: false, at: 0);

        source.Play();
        ear.Listen(Block);
        source.Pause();
        Says(playing: false, at: Block);
        source.Clip = AudioCapture.Count(9000);
        Says(playing: false, at: 0);
        source.UnPause();
        Assert.All(ear.ListenLeft(2 * Block)[Block..], heard => Assert.Equal(0, heard));

        void Says(bool playing, int at)
        {
            Assert.Equal(playing, source.IsPlaying);
            Assert.Equal(at, source.TimeSamples);
        }
    }

    [Fact]
    public void One_clip_can_take_over_at_the_place_of_another()
    {
        using var play = new Play();
        var ear = new AudioCapture();
        AudioSource calm = Source(AudioCapture.Count(9000)), wild = Source(AudioCapture.Count(9000));
        calm.Play();
        ear.Listen(3 * Block + 17);
        wild.TimeSamples = calm.TimeSamples;
        wild.Play();
        calm.Stop();
        ear.Listen(2 * Block - 17);
        Assert.Equal(Enumerable.Range(5 * Block + 1, Block), ear.ListenLeft(Block));
    }

    [Fact]
    public void One_shots_sound_over_the_clip_follow_the_volume_and_are_held_by_a_pause()
    {
        using var play = new Play();
        var ear = new AudioCapture();
        var source = Source();
        var steady = new AudioClip("Steady", [.. Enumerable.Repeat((short)1000, 20 * Block)], 1, AudioClock.SampleRate);
        source.PlayOneShot(steady);
        source.PlayOneShot(steady, 0.5f);
        Assert.Equal(1500, ear.ListenLeft(Block)[^1]);
        Assert.True(source.IsPlaying);
        Assert.Equal(0, source.TimeSamples);

        source.Volume = 0.5f;
        play.Step();
        Assert.Equal(1500, ear.ListenLeft(Block)[0], tolerance: 5);
        Assert.Equal(750, ear.ListenLeft(Block)[0]);

        source.Pause();
        ear.Listen(Block);
        Assert.False(source.IsPlaying);
        source.PlayOneShot(steady);                         // one more on the paused source sounds alone
        Assert.True(source.IsPlaying);
        Assert.Equal(500, ear.ListenLeft(Block)[^1]);
        source.UnPause();
        ear.Listen(Block);
        Assert.Equal(1250, ear.ListenLeft(Block)[^1]);

        source.Stop();
        Assert.False(source.IsPlaying);
        ear.Listen(Block);
        Assert.Equal(0, ear.ListenLeft(Block)[0]);
    }

    [Theory]
    [InlineData(0, 0, 1000, 1000)]
    [InlineData(0, 5.5f, 500, 500)]                         // half way between full and silent
    [InlineData(0, 12, 0, 0)]
    [InlineData(0.9f, 0, 447, 1342)]                        // to the right
    [InlineData(-0.9f, 0, 1342, 447)]
    public void A_sound_comes_from_its_place(float x, float z, int left, int right)
    {
        using var play = new Play();
        var ear = new AudioCapture();
        var ears = Objects.New("Ears").Add<AudioListener>();
        ears.Transform.Position = new Vector3(3, 1, 4);
        var source = Source(new AudioClip("Steady", [.. Enumerable.Repeat((short)1000, 9000)], 1, AudioClock.SampleRate));
        source.SpatialBlend = 1;
        source.Transform.Position = ears.Transform.Position + new Vector3(x, 0, z);
        source.Play();
        var heard = ear.Listen(1)[0];
        Assert.Equal((left, right), heard);

        Objects.Destroy(ears.Object);                       // nobody there to hear it
        play.Step(2);
        ear.Listen(2 * Block);
        Assert.Equal((0, 0), ear.Listen(1)[0]);
    }

    [Fact]
    public void A_pitch_shortens_the_time_but_not_the_length()
    {
        using var play = new Play();
        var ear = new AudioCapture();
        var source = Source(AudioCapture.Tone(1000, seconds: 0.1f, frequency: 24000));
        source.Pitch = 2;
        source.Play();
        Assert.Equal(0.1f, source.Clip!.Length, 0.0001f);
        var heard = ear.ListenLeft(4 * Block);
        // 2000 Hz: up through zero each 24 samples.
        Assert.Equal(80, Enumerable.Range(1, heard.Length - 1).Count(i => heard[i - 1] <= 0 && heard[i] > 0));
        Assert.True(source.IsPlaying);
        ear.Listen(Block);
        Assert.False(source.IsPlaying);
    }

    [Fact]
    public void A_low_pass_dims_high_notes_and_glides_on_and_off()
    {
        using var play = new Play();
        var ear = new AudioCapture();
        var low = Source(AudioCapture.Tone(100));
        var high = Source(AudioCapture.Tone(8000));
        low.Object.Add<LowPass>().Cutoff = 1000;
        var filter = high.Object.Add<LowPass>();
        filter.Cutoff = 1000;
        low.Play();
        ear.Listen(2 * Block);
        double lowLevel = ear.Loudness(4 * Block);
        low.Stop();
        high.Play();
        ear.Listen(2 * Block);
        double highLevel = ear.Loudness(4 * Block);
        Assert.InRange(lowLevel, 5500, 5800);
        Assert.InRange(highLevel, 1, 150);

        filter.Enabled = false;
        play.Step();
        ear.Listen(2 * Block);
        Assert.InRange(ear.Loudness(4 * Block), 5500, 5800);
    }

    private sealed class Backwards : Component, IAudioFilter
    {
        public void Process(float[] interleaved, int channels)
        {
            for (int i = 0; i < interleaved.Length; i++) interleaved[i] = -interleaved[i];
        }
    }

    [Fact]
    public void A_filter_changes_its_source_or_with_the_listener_everything()
    {
        using var play = new Play();
        var ear = new AudioCapture();
        AudioSource plain = Source(AudioCapture.Count(9000)), filtered = Source(AudioCapture.Count(9000));
        filtered.Object.Add<Backwards>();
        plain.Play();
        Assert.Equal(5, ear.ListenLeft(5)[^1]);
        plain.Stop();
        ear.Listen(2 * Block - 5);
        filtered.Play();
        Assert.Equal(-5, ear.ListenLeft(5)[^1]);

        Objects.New("Ears").Add<AudioListener>().Object.Add<Backwards>();
        play.Step();
        ear.Listen(Block - 5);
        Assert.Equal(Block + 5, ear.ListenLeft(5)[^1]);
    }

    [Fact]
    public void A_destroyed_source_and_an_unloaded_clip_fall_silent()
    {
        using var play = new Play();
        var ear = new AudioCapture();
        AudioSource gone = Source(AudioCapture.Count(30000)), bereft = Source(AudioCapture.Count(30000));
        gone.Play();
        bereft.Play();
        bereft.PlayOneShot(bereft.Clip);
        ear.Listen(Block);
        Objects.DestroyNow(gone.Object);
        bereft.Clip!.Unload();
        ear.Listen(Block);
        Assert.All(ear.ListenLeft(Block), heard => Assert.Equal(0, heard));
        Assert.False(gone.IsPlaying);
        Assert.False(bereft.IsPlaying);
    }

    [Fact]
    public void Without_a_loudspeaker_sound_keeps_the_games_time()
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
    public void Many_loud_sounds_neither_crackle_nor_allocate_and_the_quietest_shots_go_first()
    {
        using var play = new Play();
        var ear = new AudioCapture();
        var music = Source(AudioCapture.Tone(220, seconds: 20), "Music");
        music.Volume = 0.01f;
        music.Play();
        var effects = Source(name: "Effects");
        var effect = AudioCapture.Tone(440, seconds: 5);
        for (int i = 0; i < 70; i++) effects.PlayOneShot(effect, i < 30 ? 0.1f : 1);
        var heard = new float[2 * Block];
        AudioOutput.Pull(heard);
        Assert.Equal(0, Play.AllocatedBytes(() =>
        {
            for (int i = 0; i < 20; i++) AudioOutput.Pull(heard);
        }));
        Assert.All(heard, sample => Assert.InRange(sample, -1, 1));
        Assert.True(music.IsPlaying);
    }
}
