using System.Diagnostics;

namespace Desktop.Tests;

public sealed class AudioDeviceTests
{
    [RecordedTheory, InlineData(false), InlineData(true)]
    public void Sound_of_an_audio_source_is_played_by_the_audio_device(bool isDevice)
    {
        using var play = new Play();
        using var server = new RecordedSound(isDevice);
        using var device = new AudioDevice();
        AwaitDevice(play);
        Assert.True(AudioOutput.Gain > 1);                  // the recordings are quiet, so that many can be mixed
        AudioOutput.Gain = 1;

        // The volume of the tone grows, so that no part of it equals another.
        short[] tone = [.. Enumerable.Range(0, 24000).Select(i => (short)((1000 + i / 2) * Math.Sin(i * 0.05)))];
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Clip = new AudioClip("Growing", tone, 1, AudioClock.SampleRate);
        var watch = Stopwatch.StartNew();
        double begin = AudioClock.Dsp;
        PlayToEnd(source);
        // Sound is buffered ahead of time.
        Assert.InRange(AudioClock.Dsp - begin, 0.75, watch.Elapsed.TotalSeconds + 0.2);

        // On a busy machine, parts of the tone can be missing from the recording. So the tone is repeated until each of
        // its ten parts was recorded at least once.
        var missing = tone.Chunk(2400).ToList();
        for (int tries = 1; ; tries++)
        {
            var recorded = server.LeftChannel();
            missing.RemoveAll(piece => Contains(piece, recorded));
            if (missing.Count == 0) break;
            Assert.True(tries < 20, $"{missing.Count} of 10 pieces were never recorded");
            PlayToEnd(source);
        }
    }

    private static void PlayToEnd(AudioSource source)
    {
        source.Play();
        RealTimeWait.Until(() =>
        {
            FrameLoop.Step(0);
            return !source.IsPlaying;
        });
        double end = AudioClock.Dsp + 0.25;                 // waits until the end of the sound has reached the recorder
        RealTimeWait.Until(() =>
        {
            FrameLoop.Step(0);                              // a lost device is only reopened between two frames
            return AudioClock.Dsp > end;
        });
    }

    private static bool Contains(short[] piece, float[] recorded)
    {
        for (int start = 0; start + piece.Length <= recorded.Length; start++)
        {
            int i = 0;
            while (i < piece.Length && Math.Abs(piece[i] / 32768f - recorded[start + i]) < 1e-3f) i++;
            if (i == piece.Length) return true;
        }
        return false;
    }

    [RecordedTheory, InlineData(false), InlineData(true)]
    public void Sounds_advance_with_game_time_while_the_audio_device_does_not_respond(bool isDevice)
    {
        using var play = new Play();
        using var server = new RecordedSound(isDevice);
        using var device = new AudioDevice();
        AwaitDevice(play);
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Clip = new AudioClip("Long", new short[48000 * 20], 1, AudioClock.SampleRate);
        source.Play();
        RealTimeWait.Until(() => source.TimeSamples > 4800);

        server.Freeze(true);
        int before = source.TimeSamples;
        play.StepFor(3);
        Assert.False(AudioOutput.HasDevice);
        Assert.InRange((source.TimeSamples - before) / 48000.0, 2.4, 3.2);
        Assert.Single(play.LogLines, line => line.Contains("no longer responds"));

        server.Freeze(false);
        AwaitDevice(play);
    }

    [RecordedTheory, InlineData(false), InlineData(true)]
    public void Start_and_exit_do_not_wait_for_an_unresponsive_sound_server(bool isDevice)
    {
        using var play = new Play();
        using var server = new RecordedSound(isDevice);
        server.Freeze(true);
        var watch = Stopwatch.StartNew();
        using (new AudioDevice())
        {
            play.StepFor(1);
            Assert.False(AudioOutput.HasDevice);
            Assert.InRange(watch.Elapsed.TotalSeconds, 0, 1);
            server.Freeze(false);
            AwaitDevice(play);
            server.Freeze(true);
            watch.Restart();
        }
        Assert.InRange(watch.Elapsed.TotalSeconds, 0, 1.5);
        server.Freeze(false);
    }

    [RecordedTheory, InlineData(false), InlineData(true)]
    public void Audio_device_reconnects_to_a_restarted_sound_server(bool isDevice)
    {
        using var play = new Play();
        using var server = new RecordedSound(isDevice);
        using var device = new AudioDevice();
        AwaitDevice(play);
        server.Restart();
        play.StepFor(1);
        Assert.False(AudioOutput.HasDevice);
        AwaitDevice(play);
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Clip = new AudioClip("Short", new short[4800], 1, AudioClock.SampleRate);
        // This steps frames without a duration, so only the device can advance the sound.
        PlayToEnd(source);
    }

    [RecordedTheory, InlineData(false), InlineData(true)]
    public void Audio_device_that_has_stopped_is_opened_again(bool isDevice)
    {
        using var play = new Play();
        using var server = new RecordedSound(isDevice);
        using var device = new AudioDevice();
        AwaitDevice(play);
        var stream = server.Streams;
        server.Suspend(true);
        // Reading server.Streams takes long on a busy machine, and no frames are stepped meanwhile. So the test waits
        // for the device first.
        StepUntil(play, static () => !AudioOutput.HasDevice);
        StepUntil(play, () => server.Streams is not "" and var current && current != stream);
        server.Suspend(false);
        AwaitDevice(play);
        Assert.Single(play.LogLines);
    }

    [RecordedTheory, InlineData(false), InlineData(true)]
    public void Audio_device_is_closed_while_the_window_is_minimised(bool isDevice)
    {
        using var play = new Play();
        using var server = new RecordedSound(isDevice);
        using var device = new AudioDevice();
        AwaitDevice(play);
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Clip = new AudioClip("Short", new short[4800], 1, AudioClock.SampleRate);
        App.SetWindowState(isVisible: false, isFocused: false);
        RealTimeWait.Until(() => server.Streams == "");
        App.SetWindowState(isVisible: true, isFocused: true);
        // This steps frames without a duration, so only the device can advance the sound.
        PlayToEnd(source);
        Assert.Empty(play.LogLines);
    }

    private static void AwaitDevice(Play play) => StepUntil(play, static () => AudioOutput.HasDevice);

    private static void StepUntil(Play play, Func<bool> condition) => RealTimeWait.Until(() =>
    {
        play.Step();
        return condition();
    });

    [RecordedFact]
    public void Audio_device_that_does_not_play_in_real_time_is_not_used()
    {
        using var play = new Play();
        using var fastDevice = new FastDevice();
        using var device = new AudioDevice();
        AwaitDevice(play);
        StepUntil(play, static () => !AudioOutput.HasDevice);
        // The clock must now follow the game time. The first measurement may fail, because the device may still be
        // reading its last samples.
        RealTimeWait.Until(() =>
        {
            double begin = AudioClock.Dsp;
            play.StepFor(1);
            return Math.Abs(AudioClock.Dsp - begin - 1) < 0.05;
        });
    }

    /// <summary>No two clocks agree exactly, but no real device gains as much as one second in a thousand.</summary>
    [Theory]
    [InlineData(1.001, 10 * 3600, true)]
    [InlineData(1.001, 0.1, true)]
    [InlineData(20, 0.1, false)]                            // a virtual device, which consumes sound as fast as it can
    [InlineData(1.1, 60, false)]
    public void Audio_device_is_used_for_hours_if_it_is_only_slightly_fast(double speed, double seconds, bool isUsed) =>
        Assert.Equal(isUsed, AudioDevice.PlaysInRealTime((long)(seconds * speed * AudioClock.SampleRate), seconds));

    /// <summary>
    /// Each attempt interrupts the game a little, but headphones that are connected later should soon be heard.
    /// </summary>
    [Fact]
    public void Interval_between_attempts_to_open_a_device_doubles_until_one_plays()
    {
        int interval = 500;
        var intervals = new int[9];
        for (int i = 0; i < intervals.Length; i++)
        {
            interval = AudioDevice.IntervalAfter(interval, samples: 0);
            intervals[i] = interval;
        }
        Assert.Equal([1000, 2000, 4000, 8000, 16000, 32000, 60000, 60000, 60000], intervals);
        // A virtual device may only fill its buffer.
        Assert.Equal(60000, AudioDevice.IntervalAfter(interval, samples: AudioClock.SampleRate / 2));
        Assert.Equal(500, AudioDevice.IntervalAfter(interval, samples: 10 * AudioClock.SampleRate));
    }

    [RecordedFact]
    public void Missing_audio_device_is_reported_only_once_and_leaves_no_files_open()
    {
        using var play = new Play();
        using var missingDevice = new MissingDevice();
        using var errors = new ErrorOutput();
        int openFiles;
        using (new AudioDevice())
        {
            StepUntil(play, () => play.LogLines.Count > 0);
            openFiles = CountOpenFiles();
            var watch = Stopwatch.StartNew();
            StepUntil(play, () => watch.Elapsed.TotalSeconds > 4);      // enough for two more attempts
        }
        Assert.Single(play.LogLines, static line => line.Contains("No audio device responds"));
        Assert.Equal("", errors.Text);
        Assert.Equal(openFiles, CountOpenFiles());

        static int CountOpenFiles() => Directory.GetFileSystemEntries("/proc/self/fd").Count(IsOfSoundServer);
        static bool IsOfSoundServer(string file) => new FileInfo(file).LinkTarget?.Contains("pulse") == true;
    }
}
