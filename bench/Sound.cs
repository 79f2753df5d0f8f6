namespace Bench;

public static class Sound
{
    /// <summary>Mixes 32 looping sounds for ten seconds of audio. Reports the share of one CPU core.</summary>
    [Measure]
    public static void Mixing()
    {
        foreach (var (name, channels, frequency, isSpatial, isMuffled) in ((string, int, int, bool, bool)[])
                 [("stereo", 2, 48000, false, false), ("3D mono", 1, 48000, true, false), ("resampled, low-pass", 2, 44100, false, true)])
        {
            Statics.Reset();
            AudioOutput.HasDevice = true;
            Objects.New("Ears").Add<AudioListener>();
            var dice = new Random(1);
            short[] noise = [.. Enumerable.Range(0, frequency * channels).Select(_ => (short)dice.Next(-400, 400))];
            for (int i = 0; i < 32; i++)
            {
                var source = Objects.New($"Source {i}").Add<AudioSource>();
                source.Clip = new AudioClip("Noise", noise, channels, frequency);
                source.Loop = true;
                source.SpatialBlend = isSpatial ? 1 : 0;
                source.Transform.Position = new Vector3(i % 7, 0, i % 5);
                if (isMuffled) source.Object.Add<LowPass>();
                source.Play();
            }
            var buffer = new float[2 * 512];
            var (milliseconds, bytes) = Measurements.Time(() => AudioOutput.Pull(buffer), times: 940, warmUp: 400);
            Measurements.Report($"sound: mixing 32 voices ({name}), CPU load", milliseconds / (1000.0 * 512 / 48000) * 100, "%", 2);
            Measurements.Report($"sound: mixing 32 voices ({name}), allocated", bytes, "bytes", 0);
        }
    }

    /// <summary>Decodes a whole music loop of 30 s.</summary>
    /// <remarks>The game decodes long files in parts while they play, so this uses the decoder directly.</remarks>
    [Measure]
    public static void Decoding()
    {
        Desktop.SoundDecoder.Register();
        const string path = "Audio/Music/Trot";
        var clip = Resources.Load<AudioClip>(path)!;
        var samples = new short[clip.Samples * clip.Channels];
        var file = Files.At(path)[0].ReadBytes();
        var (milliseconds, _) = Measurements.Time(
            () => SoundFile.Decoder!(path, file)!.Read(samples), times: 20, warmUp: 3);
        Measurements.Report("sound: decoding 30 s of music", milliseconds, "ms", double.NaN);
    }
}
