using System.Threading;
using System.Threading.Tasks;

namespace Engine;

/// <summary>
/// A single playback of a clip. The main thread writes the settings. The mixer reads them with each block, and updates
/// the state. The two threads never wait for each other.
/// </summary>
internal sealed class Playback
{
    private Recording _recording = Recording.Empty;
    private AudioStream? _stream;
    private double _position;
    private volatile bool _isDecoded, _hasSounded, _isOver;
    // Number of samples that were due while the clip was still being decoded. A looping clip skips this part, to stay
    // in time with other loops.
    private long _missedSamples;
    // 0 while silent, 1 at full volume; changes gradually within a block, to avoid clicks.
    private float _fade;

    /// <summary>A voice of the mixer can have several playbacks, which form a linked list.</summary>
    /// <remarks>This is the next one in the list. Only used by the mixer.</remarks>
    internal Playback? Next;

    public float Volume = 1;
    /// <summary>The playback speed. It is multiplied by the pitch of the source.</summary>
    public float Speed = 1;
    public bool Loops;
    /// <summary>True while paused. The playback position does not change, and a scheduled start is delayed.</summary>
    public bool IsHeld;
    public bool MustEnd;
    /// <summary>In samples of the audio clock.</summary>
    public long StartAt, EndAt = long.MaxValue;
    /// <summary>True if this sound can be ended when too many are playing. The quietest one is ended first.</summary>
    public bool MayBeDropped;

    /// <summary>Creates the playback of a clip.</summary>
    /// <remarks>If the clip is still being decoded, the playback begins a moment later.</remarks>
    public Playback(AudioClip clip, double start)
    {
        (Clip, _position) = (clip, start);
        var decoding = clip.Decoded;
        if (decoding.IsCompleted) SetRecording(decoding.Result);
        else decoding.ContinueWith(decoded => SetRecording(decoded.Result), TaskScheduler.Default);
    }

    private void SetRecording(Recording decoded)
    {
        _recording = decoded;
        if (decoded.Open is not null) _stream = new(decoded, (int)_position);
        _isDecoded = true;
    }

    // ---- Settings, written by the main thread ----

    public AudioClip Clip { get; }

    // ---- State, written by the mixer ----

    /// <summary>
    /// The position in the clip, in samples. It is only 0 if nothing has been played yet. After that it is at least 1,
    /// even when a loop returns to the start.
    /// </summary>
    public int Position
    {
        get
        {
            int now = (int)Volatile.Read(ref _position);
            return _hasSounded ? Math.Max(1, now) : now;
        }
    }
    /// <summary>True after the playback has ended and everything has been mixed.</summary>
    public bool IsOver => _isOver;

    /// <summary>Adds the next part of the sound to a block. Returns false if this part is silent.</summary>
    /// <param name="now">The time of the audio clock at the start of the block, in samples.</param>
    /// <param name="isVoiceHeld">
    /// True if the <see cref="Voice"/> that plays this sound is paused. This has the same effect as
    /// <see cref="IsHeld"/>.
    /// </param>
    public bool Mix(Span<float> block, long now, float pitch, bool isVoiceHeld)
    {
        int frames = block.Length / 2;
        bool isEnding = MustEnd || IsHeld || isVoiceHeld;
        if (isEnding && _fade == 0 || !_isDecoded)
        {
            if (isEnding && StartAt > now) StartAt += frames;
            else if (!isEnding && StartAt > 0) _missedSamples += Math.Clamp(now + frames - StartAt, 0, frames);
            _isOver = MustEnd;
            return false;
        }
        double step = _recording.Frequency * (double)pitch * Speed / AudioClock.SampleRate;
        if (_missedSamples > 0 && Loops)
        {
            double position = _position + _missedSamples * step;
            _position = position % Math.Max(1, _recording.Frames);
        }
        _missedSamples = 0;
        _stream?.Pass((int)_position);
        long endAt = EndAt;
        int start = (int)Math.Clamp(StartAt - now, 0, frames), stop = (int)Math.Clamp(endAt - now, start, frames);
        // A clip that is played from its start needs no fade. If playback starts in the middle, the sound fades in,
        // because it would click otherwise.
        float startFade = _position == 0 ? 1 : _fade, endFade = isEnding ? 0 : 1;
        double next = _position;
        if (start < stop) next = Add(block[(2 * start)..(2 * stop)], startFade * Volume, endFade * Volume, step);

        if (isEnding)
        {
            // The position stays the same, so that resuming repeats the part that was faded out.
            _fade = 0;
            _isOver = MustEnd;
        }
        else
        {
            Volatile.Write(ref _position, next);
            if (start < frames)
            {
                _fade = 1;
                _hasSounded = true;
            }
            _isOver = next >= _recording.Frames || endAt <= now + frames;
        }
        return start < stop && (_stream is not null || _recording.Samples is not null);
    }

    /// <summary>Adds samples to a block. Returns the position in the recording after the last added sample.</summary>
    private double Add(Span<float> block, float volume, float endVolume, double step)
    {
        int length = _recording.Frames, frames = block.Length / 2;
        double at = step == 1 ? Math.Floor(_position) : _position;
        // Converts from the range of 16-bit samples to the range of the mix, which is -1 to 1.
        volume /= 32768;
        float volumeStep = (endVolume / 32768 - volume) / frames;
        for (int done = 0; done < frames && at < length;)
        {
            // Each pass adds samples from a single chunk. At the end of the recording, a looping clip continues at the
            // beginning.
            var chunk = _stream?.At((int)at) ?? new AudioChunk(_recording.Samples, 0, length);
            double end = chunk.Frames > 0 ? chunk.End : length;
            int count = (int)Math.Min(frames - done, step > 0 ? Math.Ceiling((end - at) / step) : int.MaxValue);
            if (chunk.Samples is { } samples)
            {
                var part = block.Slice(2 * done, 2 * count);
                if (step == 1) AddSamples(part, samples, (int)at - chunk.From, volume, volumeStep);
                else AddResampled(part, samples, at - chunk.From, step, volume, volumeStep);
            }
            volume += count * volumeStep;
            done += count;
            at += count * step;
            if (at >= length && Loops) at -= length;
        }
        return at;
    }

    private void AddSamples(Span<float> block, short[] samples, int at, float volume, float volumeStep)
    {
        if (_recording.Channels == 2)
        {
            Blend.Add(block, samples.AsSpan(2 * at, block.Length), volume, volumeStep);
            return;
        }
        var source = samples.AsSpan(at, block.Length / 2);
        for (int i = 0; i < source.Length; i++, volume += volumeStep)
        {
            float sample = source[i] * volume;
            block[2 * i] += sample;
            block[2 * i + 1] += sample;
        }
    }

    /// <summary>Mixes samples into the block if their speed or sample rate differs from that of the output.</summary>
    /// <remarks>Uses linear interpolation.</remarks>
    private void AddResampled(
        Span<float> block, short[] samples, double at, double step, float volume, float volumeStep)
    {
        int channels = _recording.Channels, last = samples.Length / channels - 1;
        int afterLast = Loops && _stream is null ? 0 : last;
        for (int i = 0; i + 1 < block.Length; i += 2, volume += volumeStep, at += step)
        {
            int index = Math.Min((int)at, last), nextIndex = index < last ? index + 1 : afterLast;
            float fraction = (float)(at - index);
            int a = index * channels, b = nextIndex * channels;
            float left = samples[a] + (samples[b] - samples[a]) * fraction;
            block[i] += left * volume;
            float right = channels == 1 ? left : samples[a + 1] + (samples[b + 1] - samples[a + 1]) * fraction;
            block[i + 1] += right * volume;
        }
    }
}
