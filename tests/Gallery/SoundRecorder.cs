namespace Gallery;

/// <summary>
/// Records the sound of the game as a WAV file with a channel for each kind of sound: speech, music, ambience and
/// effects. The volumes are those of the game.
/// </summary>
/// <remarks>
/// A text file beside it, such as "sound.wav.txt", lists when each sound starts, its name and its length. The times are
/// in seconds from the start of the file.
/// </remarks>
internal sealed class SoundRecorder : IDisposable
{
    private const int Kinds = 4, BlockFrames = AudioClock.SampleRate / 100;

    private readonly BinaryWriter _file;
    private readonly StreamWriter _list;
    private readonly float[][] _sounds = [.. Enumerable.Range(0, Kinds).Select(static _ => new float[2 * BlockFrames])];
    private readonly float[] _remaining = new float[2 * BlockFrames];
    /// <summary>The last block in which each clip was playing.</summary>
    private readonly Dictionary<AudioClip, int> _lastBlocks = [];
    private double _recordedSeconds = Clock.UnscaledTime;
    private int _block;

    public SoundRecorder(string path)
    {
        _file = new(File.Create(path));
        _list = new(path + ".txt");
        WriteHeader();
        AudioOutput.HasDevice = true;                        // otherwise the frame loop would discard the samples
        AudioOutput.SeparateOutput = clip =>
        {
            ListIfStarted(clip);
            return _sounds[KindOf(clip)];
        };
    }

    /// <summary>Has to be called in each frame.</summary>
    public void Record()
    {
        for (; _recordedSeconds < Clock.UnscaledTime; _recordedSeconds += 1.0 / 100)
        {
            foreach (var sound in _sounds) Array.Clear(sound);
            AudioOutput.Pull(_remaining);
            for (int i = 0; i < _remaining.Length; i += 2)
                foreach (var sound in _sounds) _file.Write((sound[i] + sound[i + 1]) / 2);
            _block++;
        }
    }

    public void Dispose()
    {
        AudioOutput.SeparateOutput = null;
        _file.Seek(0, SeekOrigin.Begin);
        WriteHeader();                                       // again, since the length is known now
        _file.Dispose();
        _list.Dispose();
    }

    private void ListIfStarted(AudioClip clip)
    {
        bool wasPlaying = _lastBlocks.TryGetValue(clip, out int lastBlock) && lastBlock >= _block - 1;
        if (!wasPlaying) _list.WriteLine($"{_block / 100f:F2} {clip.Name} {clip.Length:F2}");
        _lastBlocks[clip] = _block;
    }

    /// <summary>Only music and ambience are in stereo.</summary>
    private static int KindOf(AudioClip clip)
    {
        if (clip.Name.StartsWith("VO_", StringComparison.Ordinal)) return 0;
        if (clip.Channels == 1) return 3;
        return clip.Name.StartsWith("Ambience", StringComparison.Ordinal) ? 2 : 1;
    }

    private void WriteHeader()
    {
        const int headerSize = 44, sampleSize = sizeof(float) * Kinds;
        int dataSize = (int)Math.Max(0, _file.BaseStream.Length - headerSize);
        _file.Write("RIFF"u8);
        _file.Write(headerSize - 8 + dataSize);
        _file.Write("WAVEfmt "u8);
        _file.Write(16);
        _file.Write((short)3);                               // 32-bit floating point
        _file.Write((short)Kinds);
        _file.Write(AudioClock.SampleRate);
        _file.Write(AudioClock.SampleRate * sampleSize);
        _file.Write((short)sampleSize);
        _file.Write((short)(8 * sizeof(float)));
        _file.Write("data"u8);
        _file.Write(dataSize);
    }
}
