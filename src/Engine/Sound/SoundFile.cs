using System.Buffers.Binary;
using System.Threading;

namespace Engine;

/// <summary>
/// An Ogg Vorbis file. What it says of itself is read here; its samples come from the decoder that the program plugs in.
/// </summary>
public sealed class SoundFile
{
    /// <summary>
    /// Opens the bytes of the file with that name to be decoded; null when they are broken. Called on any thread. Without one all sounds are silent, but take as long as
    /// ever, so that a test hears the game go on.
    /// </summary>
    public static Func<string, byte[], ISoundReader?>? Decoder { get; set; }

    private const float Long = 15;                          // seconds: such a file, a piece of music, is decoded while it plays
    private const int Highest = 192_000;                    // samples a second

    private readonly ContentFile file;
    private readonly byte[] bytes;                          // small beside what they are decoded to
    private Recording? decoded;                             // until somebody takes it

    public string Name => Path.GetFileName(file.Path);
    /// <summary>Silence of the sound's length.</summary>
    public Recording Outline { get; }
    internal bool IsLong => Outline.Frames > Long * Outline.Frequency;

    static SoundFile() => Statics.Resetting += static () => Decoder = null;

    private SoundFile(ContentFile file, byte[] bytes, Recording outline) => (this.file, this.bytes, Outline) = (file, bytes, outline);

    public static SoundFile Read(ContentFile file)
    {
        var bytes = file.ReadBytes();
        var outline = ReadOutline(bytes);
        if (outline is null) Log.Error($"{file}: is no whole Ogg Vorbis file; it is silent");
        var made = new SoundFile(file, bytes, outline ?? Recording.Empty);
        // Whoever loads a piece of music in the background wants to play it without a pause of the whole game.
        if (made.IsLong && !FrameLoop.IsMainThread) made.decoded = made.Decode();
        return made;
    }

    internal Recording Decode()
    {
        if (Interlocked.Exchange(ref decoded, null) is { } ready) return ready;
        if (Decoder is not { } open || Outline.Frames == 0) return Outline;
        if (open(file.Path, bytes) is { } reader) return IsLong ? new(Outline, reader, () => open(file.Path, bytes)!) : new(Outline, reader);
        Log.Error($"{file}: cannot be decoded; it is silent");
        return Recording.Empty;
    }

    /// <summary>The first page tells channels and frequency, the last one at which sample the sound ends.</summary>
    private static Recording? ReadOutline(ReadOnlySpan<byte> bytes)
    {
        const int pageHead = 27;
        if (!bytes.StartsWith("OggS"u8) || bytes.Length < pageHead) return null;
        var head = bytes[Math.Min(bytes.Length, pageHead + bytes[pageHead - 1])..];
        if (head.Length < 16 || !head.StartsWith("\x01vorbis"u8)) return null;
        int channels = head[11], frequency = BinaryPrimitives.ReadInt32LittleEndian(head[12..]);

        var lastPage = bytes[bytes.LastIndexOf("OggS"u8)..];
        if (lastPage.Length < pageHead || channels is 0 or > 2 || frequency is <= 0 or > Highest) return null;
        long frames = BinaryPrimitives.ReadInt64LittleEndian(lastPage[6..]);
        return frames is > 0 and <= int.MaxValue ? Recording.Silence((int)frames, channels, frequency) : null;
    }
}
