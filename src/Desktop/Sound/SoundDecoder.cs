using Raylib_cs;

namespace Desktop;

/// <summary>Decodes the engine's sound files. Works without a sound card, and on any thread.</summary>
public static unsafe class SoundDecoder
{
    public static void PlugIn() => SoundFile.Decoder = Decode;

    private static Recording? Decode(byte[] file)
    {
        var wave = Raylib.LoadWaveFromMemory(".ogg", file);
        if (wave.Data is null) return null;
        if (wave.SampleSize != 16) Raylib.WaveFormat(ref wave, (int)wave.SampleRate, 16, (int)wave.Channels);
        // The field counts frames, whatever its name says.
        var samples = new ReadOnlySpan<short>(wave.Data, (int)(wave.SampleCount * wave.Channels)).ToArray();
        var made = new Recording(samples, (int)wave.Channels, (int)wave.SampleRate);
        Raylib.UnloadWave(wave);
        return made;
    }
}
