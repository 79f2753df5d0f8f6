using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A film: an AVI file of JPEG pictures, with sound in any number of languages. Only its table of contents is held in memory.</summary>
public sealed class VideoClip : Asset
{
    private readonly Chunk[] frames;
    private readonly Func<Stream> open;

    public int Width { get; }
    public int Height { get; }
    public double FrameRate { get; }
    public int FrameCount => frames.Length;
    /// <summary>In seconds.</summary>
    public double Length => FrameCount / FrameRate;
    public IReadOnlyList<VideoTrack> Tracks { get; }

    /// <summary>Any thread may read. A file that is no such film is an <see cref="InvalidDataException"/>.</summary>
    public VideoClip(string fileName) : this(Path.GetFileNameWithoutExtension(fileName), () => File.OpenRead(fileName)) { }

    private VideoClip(string name, Func<Stream> open)
    {
        this.open = open;
        using var file = open();
        var found = new AviReader(file);
        (Name, Width, Height, FrameRate) = (name, found.Width, found.Height, found.FrameRate);
        frames = [.. found.Frames];
        Tracks = found.Tracks;
    }

    /// <summary>One of the game's own films; from a bundle it stays in memory.</summary>
    internal static VideoClip Read(ContentFile file)
    {
        var packed = file.Packed?.Invoke();
        return new VideoClip(Path.GetFileName(file.Path), () => packed is null ? File.OpenRead(file.FullName) : new MemoryStream(packed));
    }

    internal Stream Open() => open();

    /// <summary>The JPEG file of a frame, into a buffer that grows as needed; how long it is.</summary>
    internal int ReadFrame(Stream file, int frame, ref byte[] into)
    {
        var (at, size) = frames[frame];
        if (into.Length < size) into = new byte[size + size / 2];
        file.Position = at;
        file.ReadExactly(into, 0, size);
        return size;
    }

    /// <summary>All sound of a track.</summary>
    internal AudioClip ReadSound(VideoTrack track)
    {
        using var file = open();
        var samples = new short[track.Chunks.Sum(chunk => (long)chunk.Size) / 2 / track.Channels * track.Channels];
        var rest = MemoryMarshal.AsBytes(samples.AsSpan());
        foreach (var (at, size) in track.Chunks)
        {
            file.Position = at;
            int count = Math.Min(size, rest.Length);
            file.ReadExactly(rest[..count]);
            rest = rest[count..];
        }
        return new AudioClip(Name, samples, track.Channels, track.Frequency);
    }

    protected internal override Asset MakeCopy() => new VideoClip(Name, open);
}

/// <summary>The sound of a film in one language.</summary>
public sealed class VideoTrack
{
    internal readonly List<Chunk> Chunks = [];

    /// <summary>Three letters, such as "ger"; empty when the film doesn't say.</summary>
    public string Language { get; internal set; } = "";
    public int Channels { get; internal init; }
    /// <summary>Samples a second.</summary>
    public int Frequency { get; internal init; }
}
