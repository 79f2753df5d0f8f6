using System.Buffers.Binary;
using System.Threading;

namespace Engine;

/// <summary>
/// An Ogg Vorbis file. This class only reads its format and length. Its samples are decoded by the
/// <see cref="Decoder"/>, which the application sets.
/// </summary>
public sealed class SoundFile
{
    private const float LongSeconds = 15;                   // longer files, such as music, are decoded while they play
    private const int MaxFrequency = 192_000;               // samples per second

    private readonly ContentFile _file;
    // Content of the file, which is much smaller than the decoded samples.
    private readonly byte[] _bytes;
    // Set if the file was already decoded while loading; null after Decode has returned it.
    private Recording? _decoded;

    static SoundFile() => Statics.Resetting += static () => Decoder = null;

    private SoundFile(ContentFile file, byte[] bytes, Recording outline) =>
        (_file, _bytes, Outline) = (file, bytes, outline);

    /// <summary>
    /// Opens a file for decoding, given its name and its bytes. Returns null if the file is broken. Called on any
    /// thread.
    /// </summary>
    /// <remarks>
    /// Without a decoder, all sounds are silent but keep their length, so that the game still runs normally in tests.
    /// </remarks>
    public static Func<string, byte[], ISoundReader?>? Decoder { get; set; }

    public string Name => Path.GetFileName(_file.Path);
    /// <summary>A silent recording with the format and length of the sound.</summary>
    public Recording Outline { get; }
    internal bool IsLong => Outline.Frames > LongSeconds * Outline.Frequency;

    public static SoundFile Read(ContentFile file)
    {
        var bytes = file.ReadBytes();
        var outline = ReadOutline(bytes);
        if (outline is null) Log.Error($"{file}: not a complete Ogg Vorbis file; the sound is silent");
        var sound = new SoundFile(file, bytes, outline ?? Recording.Empty);
        // Open music now, on the loading thread. Otherwise the whole game would stop for a moment when the music begins
        // to play.
        if (sound.IsLong && !FrameLoop.IsMainThread) sound._decoded = sound.Decode();
        return sound;
    }

    internal Recording Decode()
    {
        if (Interlocked.Exchange(ref _decoded, null) is { } recording) return recording;
        if (Decoder is not { } open || Outline.Frames == 0) return Outline;
        if (open(_file.Path, _bytes) is { } reader)
            return IsLong ? new(Outline, reader, () => open(_file.Path, _bytes)!) : new(Outline, reader);
        Log.Error($"{_file}: cannot be decoded; the sound is silent");
        return Recording.Empty;
    }

    /// <summary>
    /// Reads channels and frequency from the first page of the file, and the length from the last one. Returns null if
    /// the file is broken.
    /// </summary>
    private static Recording? ReadOutline(ReadOnlySpan<byte> bytes)
    {
        const int pageHeaderSize = 27;
        if (!bytes.StartsWith("OggS"u8) || bytes.Length < pageHeaderSize) return null;
        var header = bytes[Math.Min(bytes.Length, pageHeaderSize + bytes[pageHeaderSize - 1])..];
        if (header.Length < 16 || !header.StartsWith("\x01vorbis"u8)) return null;
        int channels = header[11], frequency = BinaryPrimitives.ReadInt32LittleEndian(header[12..]);

        var lastPage = bytes[bytes.LastIndexOf("OggS"u8)..];
        if (lastPage.Length < pageHeaderSize || channels is 0 or > 2 || frequency is <= 0 or > MaxFrequency)
            return null;
        long frames = BinaryPrimitives.ReadInt64LittleEndian(lastPage[6..]);
        return frames is > 0 and <= int.MaxValue ? Recording.Silence((int)frames, channels, frequency) : null;
    }
}
