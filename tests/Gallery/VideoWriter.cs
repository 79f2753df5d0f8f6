using System.Text;

namespace Engine;

/// <summary>
/// Writes JPEG images as a video: an AVI file that <see cref="VideoClip"/> and other players can read. The sound of
/// each frame is stored right behind it.
/// </summary>
public sealed class VideoWriter : IDisposable
{
    /// <summary>A sound track with 16-bit samples. The samples of all channels are interleaved.</summary>
    public sealed record Track(string Language, short[] Samples, int Channels, int Frequency);

    private readonly BinaryWriter _file;
    private readonly int _framesPerSecond;
    private readonly Track[] _tracks;
    private readonly int[] _samplesWritten;                        // for each track
    private readonly List<(string Tag, int Offset, int Size)> _chunks = [];
    private readonly long _fileStart, _framesStart, _frameCountPosition, _streamLengthPosition;
    private int _frames;

    public VideoWriter(string fileName, int width, int height, int framesPerSecond, params Track[] tracks)
    {
        (_framesPerSecond, _tracks, _samplesWritten) = (framesPerSecond, tracks, new int[tracks.Length]);
        _file = new BinaryWriter(File.Create(fileName));
        _fileStart = BeginList("RIFF", "AVI ");
        long headerStart = BeginList("LIST", "hdrl");
        Tag("avih");
        Write(56, 1_000_000 / framesPerSecond, 0, 0, 0x110);
        _frameCountPosition = _file.BaseStream.Position;
        Write(0, 0, 1 + tracks.Length, 1 << 20, width, height, 0, 0, 0, 0);

        long listStart = BeginList("LIST", "strl");
        Tag("strh", 56, "vids", "MJPG");
        Write(0, 0, 0, 1, framesPerSecond, 0);
        _streamLengthPosition = _file.BaseStream.Position;
        Write(0, 1 << 20, -1, 0, 0, width | height << 16);
        Tag("strf", 40);
        Write(40, width, height, 1 | 24 << 16);
        Tag("MJPG");
        Write(width * height * 3, 0, 0, 0, 0);
        EndList(listStart);

        foreach (var track in tracks)
        {
            int size = 2 * track.Channels, rate = track.Frequency * size;
            listStart = BeginList("LIST", "strl");
            Tag("strh", 56, "auds");
            Write(0, 0, 0, 0, size, rate, 0, track.Samples.Length / track.Channels, rate, -1, size, 0, 0);
            Tag("strf");
            Write(16, 1 | track.Channels << 16, track.Frequency, rate, size | 16 << 16);
            AddChunk("strn", Encoding.UTF8.GetBytes(track.Language + "\0"));
            EndList(listStart);
        }
        EndList(headerStart);
        _framesStart = BeginList("LIST", "movi");
    }

    /// <summary>Adds a frame, and the part of each sound track that plays during this frame.</summary>
    public void Add(ReadOnlySpan<byte> jpeg)
    {
        AddIndexedChunk("00dc", jpeg);
        _frames++;
        for (int i = 0; i < _tracks.Length; i++)
        {
            var track = _tracks[i];
            int trackLength = track.Samples.Length / track.Channels, written = _samplesWritten[i];
            int samplesDue = (int)Math.Min(trackLength, (long)_frames * track.Frequency / _framesPerSecond);
            var newSamples = track.Samples.AsSpan(written * track.Channels, (samplesDue - written) * track.Channels);
            AddIndexedChunk($"{i + 1:00}wb", System.Runtime.InteropServices.MemoryMarshal.AsBytes(newSamples));
            _samplesWritten[i] = samplesDue;
        }
    }

    public void Dispose()
    {
        EndList(_framesStart);
        Tag("idx1", _chunks.Count * 16);
        foreach (var (tag, offset, size) in _chunks)
        {
            Tag(tag);
            Write(16, offset, size);                            // 16 marks a key frame
        }
        EndList(_fileStart);
        foreach (long position in (long[])[_frameCountPosition, _streamLengthPosition])
        {
            _file.BaseStream.Position = position;
            _file.Write(_frames);
        }
        _file.Dispose();
    }

    private void AddIndexedChunk(string tag, ReadOnlySpan<byte> data)
    {
        _chunks.Add((tag, (int)(_file.BaseStream.Position - _framesStart - 4), data.Length));
        AddChunk(tag, data);
    }

    private void AddChunk(string tag, ReadOnlySpan<byte> data)
    {
        Tag(tag, data.Length);
        _file.Write(data);
        if (data.Length % 2 == 1) _file.Write((byte)0);
    }

    private void Tag(string tag) => _file.Write(Encoding.ASCII.GetBytes(tag));

    private void Tag(string tag, int size, params ReadOnlySpan<string> kinds)
    {
        Tag(tag);
        _file.Write(size);
        foreach (var kind in kinds) Tag(kind);
    }

    private void Write(params ReadOnlySpan<int> numbers)
    {
        foreach (int number in numbers) _file.Write(number);
    }

    /// <summary>
    /// Begins a list or the whole file, and returns its start for <see cref="EndList"/>, which writes its size.
    /// </summary>
    private long BeginList(string tag, string kind)
    {
        Tag(tag, 0, kind);
        return _file.BaseStream.Position - 4;
    }

    private void EndList(long start)
    {
        long end = _file.BaseStream.Position;
        _file.BaseStream.Position = start - 4;
        _file.Write((int)(end - start));
        _file.BaseStream.Position = end;
    }
}
