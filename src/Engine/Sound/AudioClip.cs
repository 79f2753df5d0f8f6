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
        Name = name;
        read = () => made;
        Describe(made);
    }

    internal AudioClip(SoundFile file)
    {
        Name = file.Name;
        read = file.Decode;
        Describe(file.Outline);
        if (file.IsLong) reading = Task.Run(read);
    }

    /// <summary>Gives its memory back; sources that play it stop. Played again, it is decoded again.</summary>
    public void Unload()
    {
        AudioOutput.Drop(this);
        reading = null;
    }

    internal Recording Recording
    {
        get
        {
            reading ??= Task.FromResult(read());
            var made = reading.GetAwaiter().GetResult();
            Describe(made);                                 // a file may turn out to be broken
            return made;
        }
    }

    internal override void End() => Unload();

    protected internal override Asset MakeCopy() => new AudioClip(Name, Recording);

    private void Describe(Recording made) => (Samples, Channels, Frequency) = (made.Frames, made.Channels, made.Frequency);
}
