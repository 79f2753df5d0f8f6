using System.Threading.Tasks;

namespace Engine;

/// <summary>
/// A sound. Its length is known as soon as it is loaded, but it is only decoded when it is first played.
/// </summary>
/// <remarks>
/// Most of the sounds that a stage loads are never played, so it would be a waste to decode them all. Decoding takes
/// about a thousandth of the playing time.
/// </remarks>
public sealed class AudioClip : Asset
{
    private readonly Func<Recording> _read;
    private Task<Recording>? _reading;

    /// <summary>Creates a clip from 16-bit samples. If it has two channels, their samples alternate.</summary>
    public AudioClip(string name, short[] samples, int channels, int frequency)
        : this(name, new Recording(samples, channels, frequency)) { }

    private AudioClip(string name, Recording recording)
    {
        (Name, _read, _reading) = (name, () => recording, Task.FromResult(recording));
        SetFormat(recording);
    }

    internal AudioClip(SoundFile file)
    {
        (Name, _read) = (file.Name, file.Decode);
        SetFormat(file.Outline);
        if (file.IsLong) _reading = Task.Run(_read);        // opens the file in advance, on another thread
    }

    public int Channels { get; private set; }
    /// <summary>Samples per second.</summary>
    public int Frequency { get; private set; }
    /// <summary>The number of samples in each channel.</summary>
    public int Samples { get; private set; }
    /// <summary>In seconds, at a pitch of 1.</summary>
    public float Length => (float)Samples / Frequency;

    /// <summary>Frees the memory of the clip, and stops all sources that are playing it.</summary>
    /// <remarks>The clip is decoded again when it is played again.</remarks>
    public void Unload()
    {
        AudioOutput.StopClip(this);
        _reading = null;
    }

    /// <summary>
    /// The decoded samples. Reading this property for the first time starts decoding on another thread, so that no
    /// frame has to wait.
    /// </summary>
    internal Task<Recording> Decoded
    {
        get
        {
            _reading ??= Task.Run(_read);
            if (FrameLoop.WaitsForWork) _reading.Wait();
            // Reading never fails: a broken file results in an empty recording.
            if (_reading.IsCompleted) SetFormat(_reading.Result);
            return _reading;
        }
    }

    internal override void End() => Unload();

    protected internal override Asset MakeCopy() => new AudioClip(Name, Decoded.Result);

    private void SetFormat(Recording recording) =>
        (Samples, Channels, Frequency) = (recording.Frames, recording.Channels, recording.Frequency);
}
