using System.Threading;
using System.Threading.Tasks;

namespace Engine;

/// <summary>
/// One playing of a clip, from its start to its end. The game writes what it wants of it, the mixer reads that with the next block and tells how
/// far it is; neither ever waits for the other.
/// </summary>
internal sealed class Playback
{
    private Recording recording = Recording.Empty;
    private AudioStream? tape;
    private double position;
    private volatile bool isDecoded, hasSounded, isOver;
    private long missed;                                    // samples of the clock while it was being decoded; a loop leaves them out, and is in time with the others
    private float level;                                    // 0 while silent; rises and falls within a block, so that nothing clicks

    /// <summary>The next one of the same voice; the mixer's own.</summary>
    internal Playback? Next;

    /// <summary>A clip that is still being decoded begins a moment later.</summary>
    public Playback(AudioClip clip, double start)
    {
        (Clip, position) = (clip, start);
        var decoding = clip.Decoded;
        if (decoding.IsCompleted) Take(decoding.Result);
        else decoding.ContinueWith(decoded => Take(decoded.Result), TaskScheduler.Default);
    }

    private void Take(Recording decoded)
    {
        recording = decoded;
        if (decoded.Open is not null) tape = new(decoded, (int)position);
        isDecoded = true;
    }

    // ---- What the game wants ----

    public AudioClip Clip { get; }
    public float Volume = 1;
    /// <summary>Beside the pitch of the source.</summary>
    public float Speed = 1;
    public bool Loops;
    /// <summary>Paused: keeps its place, and its delay stands still.</summary>
    public bool IsHeld;
    public bool MustEnd;
    /// <summary>On the samples of the clock.</summary>
    public long StartAt, EndAt = long.MaxValue;
    /// <summary>When too much sounds at once, the quietest of these end first.</summary>
    public bool MayBeDropped;

    // ---- How far it is ----

    /// <summary>In samples of the clip. A loop that comes by its start exactly between two blocks is one further: 0 is for what never sounded.</summary>
    public int Position => Volatile.Read(ref position) is var now && hasSounded ? Math.Max(1, (int)now) : (int)now;
    /// <summary>Ended, and all of it has been mixed.</summary>
    public bool IsOver => isOver;

    /// <summary>Adds its part of the next block, which begins at that sample of the clock. False when that is silence.</summary>
    /// <param name="isVoiceHeld">As if it were paused itself.</param>
    public bool Mix(Span<float> block, long now, float pitch, bool isVoiceHeld)
    {
        int frames = block.Length / 2;
        bool leaves = MustEnd || IsHeld || isVoiceHeld;
        if (leaves && level == 0 || !isDecoded)
        {
            if (leaves && StartAt > now) StartAt += frames;
            else if (!leaves && StartAt > 0) missed += Math.Clamp(now + frames - StartAt, 0, frames);
            isOver = MustEnd;
            return false;
        }
        double step = recording.Frequency * (double)pitch * Speed / AudioClock.SampleRate;
        if (missed > 0 && Loops) position = (position + missed * step) % Math.Max(1, recording.Frames);
        missed = 0;
        tape?.Pass((int)position);
        long endAt = EndAt;
        int from = (int)Math.Clamp(StartAt - now, 0, frames), to = (int)Math.Clamp(endAt - now, from, frames);
        // A clip begins as it was made; whoever comes in the middle of one fades in.
        float begin = position == 0 ? 1 : level, end = leaves ? 0 : 1;
        double next = from < to ? Add(block[(2 * from)..(2 * to)], begin * Volume, end * Volume, step) : position;

        if (leaves)
        {
            level = 0;                                      // the position stays: going on repeats what has just faded
            isOver = MustEnd;
        }
        else
        {
            Volatile.Write(ref position, next);
            if (from < frames)
            {
                level = 1;
                hasSounded = true;
            }
            isOver = next >= recording.Frames || endAt <= now + frames;
        }
        return from < to && (tape is not null || recording.Samples is not null);
    }

    /// <summary>Gives the position after the last sample; that is the end of the recording when it has run out.</summary>
    private double Add(Span<float> block, float level, float endLevel, double step)
    {
        int length = recording.Frames, frames = block.Length / 2;
        double at = step == 1 ? Math.Floor(position) : position;
        level /= 32768;                                     // what the largest sample stands for is 1
        float rise = (endLevel / 32768 - level) / frames;
        for (int done = 0; done < frames && at < length;)
        {
            // Up to the end of what is decoded at a time: at that of the recording a loop has something to decide.
            var piece = tape?.At((int)at) ?? new AudioChunk(recording.Samples, 0, length);
            double end = piece.Frames > 0 ? piece.End : length;
            int count = (int)Math.Min(frames - done, step > 0 ? Math.Ceiling((end - at) / step) : int.MaxValue);
            if (piece.Samples is { } samples)
            {
                var part = block.Slice(2 * done, 2 * count);
                if (step == 1) AddPlain(part, samples, (int)at - piece.From, level, rise);
                else AddStretched(part, samples, at - piece.From, step, level, rise);
            }
            level += count * rise;
            done += count;
            at += count * step;
            if (at >= length && Loops) at -= length;
        }
        return at;
    }

    private void AddPlain(Span<float> block, short[] samples, int at, float level, float rise)
    {
        if (recording.Channels == 2)
        {
            Blend.Add(block, samples.AsSpan(2 * at, block.Length), level, rise);
            return;
        }
        var source = samples.AsSpan(at, block.Length / 2);
        for (int i = 0; i < source.Length; i++, level += rise)
        {
            float sample = source[i] * level;
            block[2 * i] += sample;
            block[2 * i + 1] += sample;
        }
    }

    /// <summary>At another pitch or frequency: straight lines between the samples.</summary>
    private void AddStretched(Span<float> block, short[] samples, double at, double step, float level, float rise)
    {
        int channels = recording.Channels, last = samples.Length / channels - 1;
        for (int i = 0; i + 1 < block.Length; i += 2, level += rise, at += step)
        {
            int here = Math.Min((int)at, last), there = here < last ? here + 1 : Loops && tape is null ? 0 : here;
            float share = (float)(at - here);
            int a = here * channels, b = there * channels;
            float left = samples[a] + (samples[b] - samples[a]) * share;
            block[i] += left * level;
            block[i + 1] += (channels == 1 ? left : samples[a + 1] + (samples[b + 1] - samples[a + 1]) * share) * level;
        }
    }
}
