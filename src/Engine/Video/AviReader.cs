using System.Buffers.Binary;
using System.Text;

namespace Engine;

/// <summary>Where something lies in a file.</summary>
internal readonly record struct Chunk(long At, int Size);

/// <summary>
/// Finds pictures and sounds in an AVI file. Anything but JPEG pictures and 16-bit sound is an <see cref="InvalidDataException"/> that says
/// what it is; of a file that was cut off, whatever is whole counts.
/// </summary>
internal sealed class AviReader
{
    private const int MostChunks = 1_000_000;               // nine hours of pictures

    private readonly Stream file;
    private readonly byte[] head = new byte[56];
    private readonly List<VideoTrack?> streams = [];        // none for the picture's
    private int pictureStream = -1, chunks;
    private string streamKind = "";

    public int Width { get; private set; }
    public int Height { get; private set; }
    public double FrameRate { get; private set; }
    public List<Chunk> Frames { get; } = [];
    public List<VideoTrack> Tracks { get; } = [];

    public AviReader(Stream file)
    {
        this.file = file;
        if (file.Length < 12 || ReadTag(0) != "RIFF" || ReadTag(8) != "AVI ") throw new InvalidDataException("this is no AVI film");
        ReadChunks(12, file.Length, depth: 0);
        if (Frames.Count == 0) throw new InvalidDataException("there is no picture in it");
        if (Width <= 0 || Height <= 0 || (long)Width * Height > DecodedImage.MaxPixels) throw new InvalidDataException($"its pictures cannot have {Width} x {Height} pixels");
        if (FrameRate is not (> 0 and < 1000)) throw new InvalidDataException("its pictures have no time");
    }

    private void ReadChunks(long at, long end, int depth)
    {
        while (at + 8 <= end)
        {
            if (++chunks > MostChunks) throw new InvalidDataException("it is longer than any film");
            var tag = ReadTag(at);
            long body = at + 8, size = BinaryPrimitives.ReadUInt32LittleEndian(head.AsSpan(4));
            if (tag == "LIST" && depth < 4)
            {
                if (ReadTag(body) == "strl") streams.Add(null);
                ReadChunks(body + 4, Math.Min(body + size, end), depth + 1);
            }
            else if (body + size > end) return;
            else Take(tag, new Chunk(body, (int)Math.Min(size, int.MaxValue)));
            at = body + size + size % 2;
        }
    }

    private void Take(string tag, Chunk chunk)
    {
        switch (tag)
        {
            case "strh" when chunk.Size >= 48:
                streamKind = ReadTag(chunk.At);
                if (streamKind != "vids") break;
                if (Text(4) != "MJPG") throw new InvalidDataException($"its pictures are \"{Text(4)}\", not JPEG");
                pictureStream = streams.Count - 1;
                FrameRate = Number(24) / (double)Math.Max(1, Number(20));
                break;
            case "strf" when chunk.Size >= 16:
                Read(chunk.At);
                if (streamKind == "vids") (Width, Height) = (Number(4), Math.Max(Number(8), -Number(8)));     // a negative height tells the order of the rows
                if (streamKind != "auds") break;
                if (head[0] != 1 || head[14] != 16 || head[2] is 0 or > 2 || Number(4) <= 0) throw new InvalidDataException("its sound is not made of 16-bit samples");
                Tracks.Add(new VideoTrack { Channels = head[2], Frequency = Number(4) });
                streams[^1] = Tracks[^1];
                break;
            case "strn" when streamKind == "auds" && streams[^1] is { } track && chunk.Size <= head.Length:
                Read(chunk.At);
                track.Language = Text(0, chunk.Size);
                break;
            case [>= '0' and <= '9', >= '0' and <= '9', _, _] when int.Parse(tag.AsSpan(0, 2)) is var stream && stream < streams.Count:
                // An empty picture means: the same as before.
                if (stream == pictureStream && (chunk.Size > 0 || Frames.Count > 0)) Frames.Add(chunk.Size > 0 ? chunk : Frames[^1]);
                else streams[stream]?.Chunks.Add(chunk);
                break;
        }
    }

    private void Read(long at)
    {
        file.Position = at;
        head.AsSpan(file.ReadAtLeast(head, head.Length, throwOnEndOfStream: false)).Clear();
    }

    private string ReadTag(long at)
    {
        Read(at);
        return Text(0);
    }

    private string Text(int at, int length = 4) => Encoding.UTF8.GetString(head, at, length).TrimEnd('\0');
    private int Number(int at) => BinaryPrimitives.ReadInt32LittleEndian(head.AsSpan(at));
}
