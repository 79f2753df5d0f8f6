using System.Collections.Concurrent;
using System.Threading;

namespace Engine;

/// <summary>
/// Adds up all voices, a hundredth of a second at a time. Everything here but <see cref="Begin"/> runs on the thread that pulls.
/// </summary>
internal sealed class Mixer
{
    public const int BlockFrames = AudioClock.SampleRate / 100;
    public const double BlockSeconds = (double)BlockFrames / AudioClock.SampleRate;
    /// <summary>More sounds at once are only noise; those that may be dropped then are.</summary>
    private const int Most = 48;

    private readonly ConcurrentQueue<(Voice Voice, Playback Sound)> begun = new();
    private readonly List<Voice> voices = new(256);
    private readonly float[] own = new float[2 * BlockFrames], all = new float[2 * BlockFrames];
    private int taken = 2 * BlockFrames;                    // of the block in "all"
    private int pulls;
    private float volume = 1;
    private long now;

    // ---- Written by the game ----

    public float Volume = 1;
    /// <summary>No frames come: once all has faded, everything stands still, the clock, too.</summary>
    public bool IsHeld;
    public IAudioFilter[] Filters = [];

    /// <summary>The sample with which whatever is begun now can be heard first.</summary>
    public long Now => Interlocked.Read(ref now);

    public void Begin(Voice voice, Playback sound) => begun.Enqueue((voice, sound));

    public void Pull(Span<float> samples)
    {
        // When a loudspeaker that was given up comes back to life, it hears nothing while the frames pull.
        if (Interlocked.Exchange(ref pulls, 1) == 1)
        {
            samples.Clear();
            return;
        }
        try
        {
            while (samples.Length > 0)
            {
                if (taken == all.Length)
                {
                    MixBlock();
                    taken = 0;
                }
                var part = all.AsSpan(taken, Math.Min(all.Length - taken, samples.Length));
                part.CopyTo(samples);
                samples = samples[part.Length..];
                taken += part.Length;
            }
        }
        finally
        {
            Volatile.Write(ref pulls, 0);
        }
    }

    private void MixBlock()
    {
        Array.Clear(all);
        if (IsHeld && volume == 0) return;

        // The clock goes on first: who reads it from here on comes too late for this block.
        long begin = now;
        Interlocked.Add(ref now, BlockFrames);
        while (begun.TryDequeue(out var next))
        {
            next.Voice.Add(next.Sound);
            if (!voices.Contains(next.Voice)) voices.Add(next.Voice);
        }
        int sounds = 0;
        for (int i = voices.Count - 1; i >= 0; i--)
        {
            int remaining = voices[i].Mix(own, all, begin);
            if (remaining == 0) voices.RemoveAt(i);
            sounds += remaining;
        }
        if (sounds > Most) DropQuietest();

        foreach (var filter in Filters) filter.Process(all, 2);
        float goal = Volume, rise = (goal - volume) / all.Length;
        for (int i = 0; i < all.Length; i++)
        {
            volume += rise;
            all[i] = Soften(all[i] * volume);
        }
        volume = goal;                                      // many small steps end beside it
    }

    private void DropQuietest()
    {
        Playback? quietest = null;
        float least = float.MaxValue;
        foreach (var voice in voices)
            for (var sound = voice.First; sound is not null; sound = sound.Next)
            {
                float loudness = sound.Volume * Math.Max(voice.Left, voice.Right);
                if (!sound.MayBeDropped || sound.MustEnd || loudness >= least) continue;
                (quietest, least) = (sound, loudness);
            }
        if (quietest is not null) quietest.MustEnd = true;
    }

    /// <summary>Leaves everything below 0.8 alone and bends the rest towards 1: many loud sounds never crackle.</summary>
    private static float Soften(float x)
    {
        float size = Math.Abs(x);
        return size <= 0.8f ? x : MathF.CopySign(0.8f + 0.2f * MathF.Tanh((size - 0.8f) * 5), x);
    }
}
