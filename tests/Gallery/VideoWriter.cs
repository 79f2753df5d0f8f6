using System.Text;

namespace Engine;

/// <summary>
/// Makes a film out of JPEG pictures: an AVI file that a <see cref="VideoClip"/> reads, and any other player, too. After each picture stands the
/// sound that belongs to it.
/// </summary>
public sealed class VideoWriter : IDisposable
{
    /// <summary>16-bit samples, those of all channels at one moment side by side.</summary>
    public sealed record Track(string Language, short[] Samples, int Channels, int Frequency);

    private readonly BinaryWriter file;
    private readonly int framesPerSecond;
    private readonly Track[] tracks;
    private readonly int[] written;                         // samples of each track
    private readonly List<(string Tag, int At, int Size)> contents = [];
    private readonly long wholeAt, filmAt, countAt, otherCountAt;
    private int frames;

    public VideoWriter(string fileName, int width, int height, int framesPerSecond, params Track[] tracks)
    {
        (this.framesPerSecond, this.tracks, written) = (framesPerSecond, tracks, new int[tracks.Length]);
        file = new BinaryWriter(File.Create(fileName));
        wholeAt = Open("RIFF", "AVI ");
        long headAt = Open("LIST", "hdrl");
        Tag("avih");
        Write(56, 1_000_000 / framesPerSecond, 0, 0, 0x110);
        countAt = file.BaseStream.Position;
        Write(0, 0, 1 + tracks.Length, 1 << 20, width, height, 0, 0, 0, 0);

        long listAt = Open("LIST", "strl");
        Tag("strh", 56, "vids", "MJPG");
        Write(0, 0, 0, 1, framesPerSecond, 0);
        otherCountAt = file.BaseStream.Position;
        Write(0, 1 << 20, -1, 0, 0, width | height << 16);
        Tag("strf", 40);
        Write(40, width, height, 1 | 24 << 16);
        Tag("MJPG");
        Write(width * height * 3, 0, 0, 0, 0);
        Close(listAt);

        foreach (var sound in tracks)
        {
            int size = 2 * sound.Channels, rate = sound.Frequency * size;
            listAt = Open("LIST", "strl");
            Tag("strh", 56, "auds");
            Write(0, 0, 0, 0, size, rate, 0, sound.Samples.Length / sound.Channels, rate, -1, size, 0, 0);
            Tag("strf");
            Write(16, 1 | sound.Channels << 16, sound.Frequency, rate, size | 16 << 16);
            AddChunk("strn", Encoding.UTF8.GetBytes(sound.Language + "\0"));
            Close(listAt);
        }
        Close(headAt);
        filmAt = Open("LIST", "movi");
    }

    /// <summary>The next frame.</summary>
    public void Add(ReadOnlySpan<byte> jpeg)
    {
        AddToFilm("00dc", jpeg);
        frames++;
        for (int i = 0; i < tracks.Length; i++)
        {
            var sound = tracks[i];
            int due = (int)Math.Min(sound.Samples.Length / sound.Channels, (long)frames * sound.Frequency / framesPerSecond);
            var part = sound.Samples.AsSpan(written[i] * sound.Channels, (due - written[i]) * sound.Channels);
            AddToFilm($"{i + 1:00}wb", System.Runtime.InteropServices.MemoryMarshal.AsBytes(part));
            written[i] = due;
        }
    }

    public void Dispose()
    {
        Close(filmAt);
        Tag("idx1", contents.Count * 16);
        foreach (var (tag, at, size) in contents)
        {
            Tag(tag);
            Write(16, at, size);                            // 16: can be shown without the one before
        }
        Close(wholeAt);
        foreach (long place in (long[])[countAt, otherCountAt])
        {
            file.BaseStream.Position = place;
            file.Write(frames);
        }
        file.Dispose();
    }

    private void AddToFilm(string tag, ReadOnlySpan<byte> data)
    {
        contents.Add((tag, (int)(file.BaseStream.Position - filmAt - 4), data.Length));
        AddChunk(tag, data);
    }

    private void AddChunk(string tag, ReadOnlySpan<byte> data)
    {
        Tag(tag, data.Length);
        file.Write(data);
        if (data.Length % 2 == 1) file.Write((byte)0);
    }

    private void Tag(string tag) => file.Write(Encoding.ASCII.GetBytes(tag));

    private void Tag(string tag, int size, params ReadOnlySpan<string> kinds)
    {
        Tag(tag);
        file.Write(size);
        foreach (var kind in kinds) Tag(kind);
    }

    private void Write(params ReadOnlySpan<int> numbers)
    {
        foreach (int number in numbers) file.Write(number);
    }

    /// <summary>Begins a part whose size is filled in when it closes.</summary>
    private long Open(string tag, string kind)
    {
        Tag(tag, 0, kind);
        return file.BaseStream.Position - 4;
    }

    private void Close(long at)
    {
        long end = file.BaseStream.Position;
        file.BaseStream.Position = at - 4;
        file.Write((int)(end - at));
        file.BaseStream.Position = end;
    }
}
