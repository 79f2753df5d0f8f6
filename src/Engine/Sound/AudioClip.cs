using System.Threading.Tasks;

namespace Engine;

/// <summary>
/// A sound. Its length is known as soon as it is loaded. Most are never heard in a place, and decoded only when somebody first plays them, which
/// takes a thousandth of their length. Long ones are begun at once on another thread.
/// </summary>
public sealed class AudioClip : Asset
{
    private readonly Func<Recording> read;
    private Task<Recording>? reading;

    public int Channels { get; private set; }
    /// <summary>Samples a second.</summary>
    public int Frequency { get; private set; }
    /// <summary>The samples of one channel.</summary>
    public int Samples { get; private set; }
    /// <summary>In seconds, at a pitch of 1.</summary>
    public float Length => (float)Samples / Frequency;

    /// <summary>A sound made by code: 16-bit samples, those of all channels at one moment side by side.</summary>
    public AudioClip(string name, short[] samples, int channels, int frequency) : this(name, new Recording(samples, channels, frequency)) { }

    private AudioClip(string name, Recording made)
    {
        (Name, read, reading) = (name, () => made, Task.FromResult(made));
        Describe(made);
    }

    internal AudioClip(SoundFile file)
    {
        (Name, read) = (file.Name, file.Decode);
        Describe(file.Outline);
        if (file.IsLong) reading = Task.Run(read);
    }

    /// <summary>Gives its memory back; sources that play it stop. Played again, it is decoded again.</summary>
    public void Unload()
    {
        AudioOutput.StopClip(this);
        reading = null;
    }

    /// <summary>Decoding begins when somebody asks for the first time, on another thread: no frame waits for it.</summary>
    internal Task<Recording> Decoded
    {
        get
        {
            reading ??= Task.Run(read);
            if (FrameLoop.WaitsForWork) reading.Wait();
            if (reading.IsCompleted) Describe(reading.Result);                  // a file may turn out to be broken
            return reading;
        }
    }

    internal override void End() => Unload();

    protected internal override Asset MakeCopy() => new AudioClip(Name, Decoded.Result);

    private void Describe(Recording made) => (Samples, Channels, Frequency) = (made.Frames, made.Channels, made.Frequency);
}
