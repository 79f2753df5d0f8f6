using System.Collections.Concurrent;
using System.Threading;

namespace Engine;

/// <summary>
/// Mixes all voices, in blocks of 0.01 seconds. Everything here except <see cref="Begin"/> runs on the thread that
/// pulls the samples.
/// </summary>
internal sealed class Mixer
{
    public const int BlockFrames = AudioClock.SampleRate / 100;
    public const double BlockSeconds = (double)BlockFrames / AudioClock.SampleRate;
    /// <summary>
    /// If more sounds play at the same time, the quietest one-shots are ended, because the result would only be noise.
    /// </summary>
    private const int MaxSounds = 48;
    /// <summary>The highest level of a sample in the output. Louder moments are lowered to it.</summary>
    private const float MaxLevel = 0.95f;
    /// <summary>By how much the volume can rise again in each block after a loud moment.</summary>
    private const float Recovery = 0.05f;

    private readonly ConcurrentQueue<(Voice Voice, Playback Sound)> _begun = new();
    private readonly List<Voice> _voices = new(256);
    private readonly float[] _voiceBuffer = new float[2 * BlockFrames], _mix = new float[2 * BlockFrames];
    // How many samples of the current block have already been returned by Pull.
    private int _pulledSamples = 2 * BlockFrames;
    private int _isPulling;
    private float _volume = 1, _limiterGain = 1;
    private long _now;

    // ---- Written by the main thread ----

    public float Volume = 1;
    /// <summary>True while the window is hidden, and no frames are running.</summary>
    /// <remarks>All sounds fade out, and are then paused together with the audio clock.</remarks>
    public bool IsHeld;
    public IAudioFilter[] Filters = [];
    public Func<AudioClip, float[]?>? SeparateOutput;

    /// <summary>The time of the audio clock, in samples.</summary>
    /// <remarks>A sound that is started now can't be heard before this sample.</remarks>
    public long Now => Interlocked.Read(ref _now);

    public void Begin(Voice voice, Playback sound) => _begun.Enqueue((voice, sound));

    public void Pull(Span<float> samples)
    {
        // The audio device calls this method. While the device doesn't work, the frame loop calls it instead. When the
        // device recovers, the two calls can overlap: then one of them returns silence.
        if (Interlocked.Exchange(ref _isPulling, 1) == 1)
        {
            samples.Clear();
            return;
        }
        try
        {
            while (samples.Length > 0)
            {
                if (_pulledSamples == _mix.Length)
                {
                    MixBlock();
                    _pulledSamples = 0;
                }
                var part = _mix.AsSpan(_pulledSamples, Math.Min(_mix.Length - _pulledSamples, samples.Length));
                part.CopyTo(samples);
                samples = samples[part.Length..];
                _pulledSamples += part.Length;
            }
        }
        finally
        {
            Volatile.Write(ref _isPulling, 0);
        }
    }

    private void MixBlock()
    {
        Array.Clear(_mix);
        if (IsHeld && _volume == 0) return;

        // Advance the clock before mixing, because a sound that is started from now on is too late for this block.
        long blockStart = _now;
        Interlocked.Add(ref _now, BlockFrames);
        while (_begun.TryDequeue(out var next))
        {
            next.Voice.Add(next.Sound);
            if (!_voices.Contains(next.Voice)) _voices.Add(next.Voice);
        }
        int sounds = 0;
        for (int i = _voices.Count - 1; i >= 0; i--)
        {
            var output = _voices[i].First is { } sound ? SeparateOutput?.Invoke(sound.Clip) ?? _mix : _mix;
            int remaining = _voices[i].Mix(_voiceBuffer, output, blockStart);
            if (remaining == 0) _voices.RemoveAt(i);
            sounds += remaining;
        }
        if (sounds > MaxSounds) DropQuietest();

        foreach (var filter in Filters) filter.Process(_mix, 2);
        float targetVolume = Volume, step = (targetVolume - _volume) / _mix.Length;
        for (int i = 0; i < _mix.Length; i++)
        {
            _volume += step;
            _mix[i] *= _volume;
            // An invalid sample, such as that of a broken filter, would be a loud crack.
            if (!float.IsFinite(_mix[i])) _mix[i] = 0;
        }
        // Corrects the rounding errors that have accumulated in the loop.
        _volume = targetVolume;
        LowerPeaks();
    }

    /// <summary>Makes loud moments quieter, so that no sample exceeds <see cref="MaxLevel"/>.</summary>
    /// <remarks>
    /// The gain is the same for all sounds and changes gradually. Compressing each loud sample would distort the vowels
    /// of voices.
    /// </remarks>
    private void LowerPeaks()
    {
        // The gain that the loudest sample allows, and the change per frame with which the gain is low enough for each
        // sample in time.
        float lowest = 1, steepest = 0;
        for (int i = 0; i < _mix.Length; i++)
        {
            float allowed = MaxLevel / Math.Abs(_mix[i]);    // infinite for silence
            lowest = Math.Min(lowest, allowed);
            steepest = Math.Min(steepest, (allowed - _limiterGain) / (i / 2 + 1));
        }
        if (lowest == 1 && _limiterGain == 1) return;

        float start = _limiterGain, end = Math.Min(lowest, start + Recovery);
        float change = steepest < 0 ? steepest : (end - start) / BlockFrames;
        for (int i = 0; i < _mix.Length; i++) _mix[i] *= Math.Max(start + change * (i / 2 + 1), Math.Min(start, end));
        _limiterGain = end;
    }

    private void DropQuietest()
    {
        Playback? quietest = null;
        float lowestLoudness = float.MaxValue;
        foreach (var voice in _voices)
            for (var sound = voice.First; sound is not null; sound = sound.Next)
            {
                float loudness = sound.Volume * Math.Max(voice.Left, voice.Right);
                if (!sound.MayBeDropped || sound.MustEnd || loudness >= lowestLoudness) continue;
                (quietest, lowestLoudness) = (sound, loudness);
            }
        if (quietest is not null) quietest.MustEnd = true;
    }
}
