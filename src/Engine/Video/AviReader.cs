using System.Buffers.Binary;
using System.Text;

namespace Engine;

/// <summary>Position and size of a block of data in a file, in bytes.</summary>
internal readonly record struct Chunk(long At, int Size);

/// <summary>
/// Finds the frames and the sound tracks of an AVI file. If the file is cut off, its complete chunks are used.
/// </summary>
/// <remarks>
/// Only JPEG frames and 16-bit sound are supported. Any other format causes an <see cref="InvalidDataException"/> with
/// a description of the problem.
/// </remarks>
internal sealed class AviReader
{
    private const int MaxChunks = 1_000_000;                // enough for nine hours of video

    private readonly Stream _file;
    // The bytes at the position that was read last; Text and Number return parts of them.
    private readonly byte[] _head = new byte[56];
    // One entry for each stream of the file: its sound track, or null if the stream contains the images.
    private readonly List<VideoTrack?> _streams = [];
    private int _videoStream = -1, _chunks;
    private string _streamKind = "";

    public AviReader(Stream file)
    {
        _file = file;
        if (file.Length < 12 || ReadTag(0) != "RIFF" || ReadTag(8) != "AVI ")
            throw new InvalidDataException("not an AVI file");
        ReadChunks(12, file.Length, depth: 0);
        if (Frames.Count == 0) throw new InvalidDataException("the video has no frames");
        if (Width <= 0 || Height <= 0 || (long)Width * Height > DecodedImage.MaxPixels)
            throw new InvalidDataException($"a frame size of {Width} x {Height} pixels is not supported");
        if (FrameRate is not (> 0 and < 1000)) throw new InvalidDataException("the frame rate is missing or invalid");
    }

    public int Width { get; private set; }
    public int Height { get; private set; }
    public double FrameRate { get; private set; }
    public List<Chunk> Frames { get; } = [];
    public List<VideoTrack> Tracks { get; } = [];

    private void ReadChunks(long offset, long end, int depth)
    {
        while (offset + 8 <= end)
        {
            if (++_chunks > MaxChunks) throw new InvalidDataException("the file has too many chunks");
            var tag = ReadTag(offset);
            long body = offset + 8, size = BinaryPrimitives.ReadUInt32LittleEndian(_head.AsSpan(4));
            if (tag == "LIST" && depth < 4)
            {
                if (ReadTag(body) == "strl") _streams.Add(null);
                ReadChunks(body + 4, Math.Min(body + size, end), depth + 1);
            }
            else if (body + size > end) return;
            else Take(tag, new Chunk(body, (int)Math.Min(size, int.MaxValue)));
            offset = body + size + size % 2;
        }
    }

    private void Take(string tag, Chunk chunk)
    {
        // The chunks "strh", "strf" and "strn" contain the header, the format and the name of a stream. The name of a
        // sound stream is its language. The tags of all chunks with images or sound begin with the index of their
        // stream, as two digits.
        switch (tag)
        {
            case "strh" when chunk.Size >= 48:
                _streamKind = ReadTag(chunk.At);
                if (_streamKind != "vids") break;
                if (Text(4) != "MJPG")
                    throw new InvalidDataException($"frames in the format \"{Text(4)}\" are not supported, only JPEG");
                _videoStream = _streams.Count - 1;
                FrameRate = Number(24) / (double)Math.Max(1, Number(20));
                break;
            case "strf" when chunk.Size >= 16:
                Read(chunk.At);
                // A negative height only means that the rows are in the opposite order.
                if (_streamKind == "vids") (Width, Height) = (Number(4), Math.Max(Number(8), -Number(8)));
                if (_streamKind != "auds") break;
                if (_head[0] != 1 || _head[14] != 16 || _head[2] is 0 or > 2 || Number(4) <= 0)
                    throw new InvalidDataException("only uncompressed 16-bit sound is supported");
                Tracks.Add(new VideoTrack { Channels = _head[2], Frequency = Number(4) });
                _streams[^1] = Tracks[^1];
                break;
            case "strn" when _streamKind == "auds" && _streams[^1] is { } track && chunk.Size <= _head.Length:
                Read(chunk.At);
                track.Language = Text(0, chunk.Size);
                break;
            case [>= '0' and <= '9', >= '0' and <= '9', _, _]:
                int stream = int.Parse(tag.AsSpan(0, 2));
                if (stream >= _streams.Count) break;
                // An empty chunk repeats the previous frame.
                if (stream == _videoStream && (chunk.Size > 0 || Frames.Count > 0))
                    Frames.Add(chunk.Size > 0 ? chunk : Frames[^1]);
                else
                    _streams[stream]?.Chunks.Add(chunk);
                break;
        }
    }

    private void Read(long offset)
    {
        _file.Position = offset;
        _head.AsSpan(_file.ReadAtLeast(_head, _head.Length, throwOnEndOfStream: false)).Clear();
    }

    private string ReadTag(long offset)
    {
        Read(offset);
        return Text(0);
    }

    private string Text(int offset, int length = 4) => Encoding.UTF8.GetString(_head, offset, length).TrimEnd('\0');
    private int Number(int offset) => BinaryPrimitives.ReadInt32LittleEndian(_head.AsSpan(offset));
}
