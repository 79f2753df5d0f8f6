namespace Bench;

public static class Sound
{
    /// <summary>32 sounds at once, mixed for ten seconds: what part of a core they take.</summary>
    [Measure]
    public static void Mixing()
    {
        foreach (var (name, channels, frequency, places, muffled) in ((string, int, int, bool, bool)[])
                 [("stereo", 2, 48000, false, false), ("mono in the world", 1, 48000, true, false), ("resampled and muffled", 2, 44100, false, true)])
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
                source.SpatialBlend = places ? 1 : 0;
                source.Transform.Position = new Vector3(i % 7, 0, i % 5);
                if (muffled) source.Object.Add<LowPass>();
                source.Play();
            }
            var heard = new float[2 * 512];
            var (milliseconds, bytes) = Measurements.Time(() => AudioOutput.Pull(heard), times: 940, warmUp: 400);
            Measurements.Report($"32 voices, {name}: of a core", milliseconds / (1000.0 * 512 / 48000) * 100, "%", 2);
            Measurements.Report($"32 voices, {name}: garbage a block", bytes, "bytes", 0);
        }
    }

    /// <summary>A loop of 30 s, decoded as a whole.</summary>
    [Measure]
    public static void Decoding()
    {
        Desktop.SoundDecoder.Register();
        var clip = Resources.Load<AudioClip>("Audio/Music/Trot")!;
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Clip = clip;
        var (milliseconds, _) = Measurements.Time(() =>
        {
            source.Play();
            clip.Unload();
        }, times: 20, warmUp: 3);
        Measurements.Report("30 s of music decoded", milliseconds, "ms", double.NaN);
    }
}
