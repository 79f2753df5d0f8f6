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

    private readonly BinaryWriter file;
    private readonly StreamWriter list;
    private readonly float[][] sounds = [.. Enumerable.Range(0, Kinds).Select(static _ => new float[2 * BlockFrames])];
    private readonly float[] remaining = new float[2 * BlockFrames];
    /// <summary>The last block in which each clip was playing.</summary>
    private readonly Dictionary<AudioClip, int> lastBlocks = [];
    private double recordedSeconds = Clock.UnscaledTime;
    private int block;

    public SoundRecorder(string path)
    {
        file = new(File.Create(path));
        list = new(path + ".txt");
        WriteHeader();
        AudioOutput.HasDevice = true;                        // otherwise the frame loop would discard the samples
        AudioOutput.SeparateOutput = clip =>
        {
            ListIfStarted(clip);
            return sounds[KindOf(clip)];
        };
    }

    /// <summary>Has to be called in each frame.</summary>
    public void Record()
    {
        for (; recordedSeconds < Clock.UnscaledTime; recordedSeconds += 1.0 / 100)
        {
            foreach (var sound in sounds) Array.Clear(sound);
            AudioOutput.Pull(remaining);
            for (int i = 0; i < remaining.Length; i += 2)
                foreach (var sound in sounds) file.Write((sound[i] + sound[i + 1]) / 2);
            block++;
        }
    }

    public void Dispose()
    {
        AudioOutput.SeparateOutput = null;
        file.Seek(0, SeekOrigin.Begin);
        WriteHeader();                                       // again, since the length is known now
        file.Dispose();
        list.Dispose();
    }

    private void ListIfStarted(AudioClip clip)
    {
        if (!lastBlocks.TryGetValue(clip, out int lastBlock) || lastBlock < block - 1) list.WriteLine($"{block / 100f:F2} {clip.Name} {clip.Length:F2}");
        lastBlocks[clip] = block;
    }

    /// <summary>Only music and ambience are in stereo.</summary>
    private static int KindOf(AudioClip clip) =>
        clip.Name.StartsWith("VO_", StringComparison.Ordinal) ? 0 : clip.Channels == 1 ? 3 : clip.Name.StartsWith("Ambience", StringComparison.Ordinal) ? 2 : 1;

    private void WriteHeader()
    {
        const int headerSize = 44, sampleSize = sizeof(float) * Kinds;
        int dataSize = (int)Math.Max(0, file.BaseStream.Length - headerSize);
        file.Write("RIFF"u8);
        file.Write(headerSize - 8 + dataSize);
        file.Write("WAVEfmt "u8);
        file.Write(16);
        file.Write((short)3);                                // 32-bit floating point
        file.Write((short)Kinds);
        file.Write(AudioClock.SampleRate);
        file.Write(AudioClock.SampleRate * sampleSize);
        file.Write((short)sampleSize);
        file.Write((short)(8 * sizeof(float)));
        file.Write("data"u8);
        file.Write(dataSize);
    }
}
