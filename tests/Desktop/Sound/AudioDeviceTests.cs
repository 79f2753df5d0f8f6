using System.Diagnostics;

namespace Desktop.Tests;

public sealed class AudioDeviceTests
{
    [RecordedFact]
    public void The_sound_card_plays_what_the_engine_mixes()
    {
        using var play = new Play();
        using var card = new RecordedSound();
        using var loudspeaker = new AudioDevice();
        AwaitCard(play);
        AudioOutput.Gain = 1;

        // A tone that grows: no moment of it sounds like another.
        short[] tone = [.. Enumerable.Range(0, 24000).Select(i => (short)((1000 + i / 2) * Math.Sin(i * 0.05)))];
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Clip = new AudioClip("Growing", tone, 1, AudioClock.SampleRate);
        var watch = Stopwatch.StartNew();
        double begin = AudioClock.Dsp;
        PlayToEnd(source);
        Assert.InRange(AudioClock.Dsp - begin, 0.75, watch.Elapsed.TotalSeconds + 0.2);        // what is buffered runs ahead

        // The recorder of a busy machine loses a moment now and then: each piece must come through once.
        var missing = tone.Chunk(2400).ToList();
        for (int tries = 1; ; tries++)
        {
            var heard = card.Left();
            missing.RemoveAll(piece => IsHeard(piece, heard));
            if (missing.Count == 0) break;
            Assert.True(tries < 20, $"{missing.Count} of 10 pieces were never heard");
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
        double end = AudioClock.Dsp + 0.25;                  // on its way to the recorder
        RealTimeWait.Until(() => AudioClock.Dsp > end);
    }

    private static bool IsHeard(short[] tone, float[] heard)
    {
        for (int at = 0; at + tone.Length <= heard.Length; at++)
        {
            int i = 0;
            while (i < tone.Length && Math.Abs(tone[i] / 32768f - heard[at + i]) < 1e-3f) i++;
            if (i == tone.Length) return true;
        }
        return false;
    }

    [RecordedFact]
    public void While_the_sound_card_does_not_answer_the_sound_keeps_the_games_time()
    {
        using var play = new Play();
        using var card = new RecordedSound();
        using var loudspeaker = new AudioDevice();
        AwaitCard(play);
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Clip = new AudioClip("Long", new short[48000 * 20], 1, AudioClock.SampleRate);
        source.Play();
        RealTimeWait.Until(() => source.TimeSamples > 4800);

        card.Freeze(true);
        int before = source.TimeSamples;
        play.StepFor(3);
        Assert.False(AudioOutput.HasDevice);
        Assert.InRange((source.TimeSamples - before) / 48000.0, 2.4, 3.2);
        Assert.Single(play.LogLines, line => line.Contains("no longer answers"));

        card.Freeze(false);
        AwaitCard(play);
    }

    [RecordedFact]
    public void Neither_the_beginning_nor_the_end_waits_for_a_sound_server_that_does_not_answer()
    {
        using var play = new Play();
        using var card = new RecordedSound();
        card.Freeze(true);
        var watch = Stopwatch.StartNew();
        using (new AudioDevice())
        {
            play.StepFor(1);
            Assert.False(AudioOutput.HasDevice);
            Assert.InRange(watch.Elapsed.TotalSeconds, 0, 1);
            card.Freeze(false);
            AwaitCard(play);
            card.Freeze(true);
            watch.Restart();
        }
        Assert.InRange(watch.Elapsed.TotalSeconds, 0, 1.5);
        card.Freeze(false);
    }

    [RecordedFact]
    public void A_sound_server_that_is_started_anew_is_heard_again()
    {
        using var play = new Play();
        using var card = new RecordedSound();
        using var loudspeaker = new AudioDevice();
        AwaitCard(play);
        card.Restart();
        play.StepFor(1);
        Assert.False(AudioOutput.HasDevice);
        AwaitCard(play);
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Clip = new AudioClip("Short", new short[4800], 1, AudioClock.SampleRate);
        PlayToEnd(source);                                   // no frame has any length there: the card alone keeps its time
    }

    private static void AwaitCard(Play play) => RealTimeWait.Until(() =>
    {
        play.Step();
        return AudioOutput.HasDevice;
    });

    [RecordedFact]
    public void A_sound_card_that_keeps_no_time_is_not_used()
    {
        using var play = new Play();
        using var card = new HastyCard();
        using var loudspeaker = new AudioDevice();
        AwaitCard(play);
        RealTimeWait.Until(() =>
        {
            play.Step();
            return !AudioOutput.HasDevice;
        });
        RealTimeWait.Until(() =>                                // the card may be in the middle of its last call
        {
            double begin = AudioClock.Dsp;
            play.StepFor(1);
            return Math.Abs(AudioClock.Dsp - begin - 1) < 0.05;
        });
    }

    /// <summary>No two quartzes agree: one second in a thousand is more than any card gains.</summary>
    [RecordedFact]
    public void A_sound_card_that_is_a_little_fast_is_still_heard_after_hours()
    {
        using var play = new Play();
        using var card = new HastyCard();                    // a quarter of an hour passes in a moment, since the clock goes by the card
        Clock.RealTimeSource = static () => AudioClock.Dsp / 1.001;
        using var loudspeaker = new AudioDevice();
        AwaitCard(play);
        double end = AudioClock.Dsp + 2000;
        RealTimeWait.Until(() =>
        {
            play.Step();
            return !AudioOutput.HasDevice || AudioClock.Dsp > end;
        });
        Assert.True(AudioOutput.HasDevice, $"it was given up after {AudioClock.Dsp - end + 2000} s");
    }

    [RecordedFact]
    public void A_machine_without_a_sound_card_complains_once()
    {
        using var play = new Play();
        using var none = new NoCard();
        new AudioDevice().Dispose();                         // asks before it ends
        using var complaints = new ErrorOutput();
        new AudioDevice().Dispose();
        Assert.DoesNotContain("ALSA", complaints.Text);
    }
}
