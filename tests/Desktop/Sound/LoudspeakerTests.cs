using System.Diagnostics;

namespace Desktop.Tests;

public sealed class LoudspeakerTests
{
    [RecordedFact]
    public void The_sound_card_plays_what_the_engine_mixes()
    {
        using var play = new Play();
        using var card = new RecordedSound();
        using var loudspeaker = new Loudspeaker();
        Assert.True(AudioOutput.HasDevice);

        // A tone that grows: no moment of it sounds like another.
        short[] tone = [.. Enumerable.Range(0, 24000).Select(i => (short)((1000 + i / 2) * Math.Sin(i * 0.05)))];
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Clip = new AudioClip("Growing", tone, 1, AudioClock.SampleRate);
        source.Play();
        var watch = Stopwatch.StartNew();
        double begin = AudioClock.Dsp;
        RecordedSound.Until(() =>
        {
            FrameLoop.Step(0);
            return !source.IsPlaying;
        });
        Assert.InRange(watch.Elapsed.TotalSeconds, 0.4, 1);
        Assert.InRange(AudioClock.Dsp - begin, 0.49, 0.6);

        float[] heard = [];
        RecordedSound.Until(() => (heard = card.Left()).AsSpan().IndexOfAnyExceptInRange(-1e-3f, 1e-3f) is >= 0 and var at && heard.Length > at + tone.Length);
        int loudest = Array.IndexOf(heard, heard.Max()), expected = Array.IndexOf(tone, tone.Max());
        for (int i = 0; i < tone.Length; i++) Assert.Equal(tone[i] / 32768f, heard[loudest - expected + i], 1e-3f);
    }
}
