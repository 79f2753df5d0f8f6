using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A video: an AVI file with JPEG frames, and sound tracks in any number of languages.</summary>
/// <remarks>Only the positions of its frames are kept in memory.</remarks>
public sealed class VideoClip : Asset
{
    private readonly Chunk[] _frames;
    private readonly Func<Stream> _open;

    /// <summary>
    /// Opens a video file. Can be called on any thread. Throws an <see cref="InvalidDataException"/> if the format is
    /// not supported.
    /// </summary>
    public VideoClip(string fileName)
        : this(Path.GetFileNameWithoutExtension(fileName), () => File.OpenRead(fileName)) { }

    private VideoClip(string name, Func<Stream> open)
    {
        _open = open;
        using var file = open();
        var reader = new AviReader(file);
        (Name, Width, Height, FrameRate) = (name, reader.Width, reader.Height, reader.FrameRate);
        _frames = [.. reader.Frames];
        Tracks = reader.Tracks;
    }

    public int Width { get; }
    public int Height { get; }
    public double FrameRate { get; }
    public int FrameCount => _frames.Length;
    /// <summary>In seconds.</summary>
    public double Length => FrameCount / FrameRate;
    public IReadOnlyList<VideoTrack> Tracks { get; }

    /// <summary>Opens a video that belongs to the game's content. A video in a bundle is kept in memory.</summary>
    internal static VideoClip Read(ContentFile file)
    {
        var packed = file.Packed?.Invoke();
        return new VideoClip(Path.GetFileName(file.Path), Open);

        Stream Open() => packed is null ? File.OpenRead(file.FullName) : new MemoryStream(packed);
    }

    internal Stream Open() => _open();

    /// <summary>Reads the JPEG data of a frame into a buffer, which is enlarged if necessary.</summary>
    /// <remarks>Returns the number of bytes.</remarks>
    internal int ReadFrame(Stream file, int frame, ref byte[] buffer)
    {
        var (position, size) = _frames[frame];
        if (buffer.Length < size) buffer = new byte[size + size / 2];
        file.Position = position;
        file.ReadExactly(buffer, 0, size);
        return size;
    }

    /// <summary>Reads a whole sound track into memory. Can be called on any thread.</summary>
    internal AudioClip ReadSound(VideoTrack track)
    {
        using var file = _open();
        var samples = new short[track.Chunks.Sum(chunk => (long)chunk.Size) / 2 / track.Channels * track.Channels];
        var remaining = MemoryMarshal.AsBytes(samples.AsSpan());
        foreach (var (position, size) in track.Chunks)
        {
            file.Position = position;
            int count = Math.Min(size, remaining.Length);
            file.ReadExactly(remaining[..count]);
            remaining = remaining[count..];
        }
        return new AudioClip(Name, samples, track.Channels, track.Frequency);
    }

    protected internal override Asset MakeCopy() => new VideoClip(Name, _open);
}

/// <summary>The sound of a video in one language.</summary>
public sealed class VideoTrack
{
    internal readonly List<Chunk> Chunks = [];

    /// <summary>A code of three letters, such as "ger". Empty if the video doesn't specify the language.</summary>
    public string Language { get; internal set; } = "";
    public int Channels { get; internal init; }
    /// <summary>Samples per second.</summary>
    public int Frequency { get; internal init; }
}
