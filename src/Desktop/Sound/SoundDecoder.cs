using NVorbis;
using Raylib_cs;

namespace Desktop;

/// <summary>Decodes the engine's sound files. Works without a sound card, and on any thread.</summary>
public static unsafe class SoundDecoder
{
    public static void PlugIn() => (SoundFile.Decoder, SoundFile.Opener) = (Decode, Open);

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

    /// <summary>The drawing library decodes twice as fast, but only whole files.</summary>
    private static LongSound? Open(byte[] file)
    {
        try
        {
            return new LongSound(new VorbisReader(new MemoryStream(file)));
        }
        catch (Exception e) when (e is ArgumentException or InvalidDataException)
        {
            return null;
        }
    }

    private sealed class LongSound(VorbisReader file) : ISoundReader
    {
        private readonly float[] taken = new float[4096];

        public void Read(Span<short> samples)
        {
            try
            {
                while (samples.Length > 0 && file.ReadSamples(taken, 0, Math.Min(taken.Length, samples.Length)) is > 0 and var count)
                {
                    for (int i = 0; i < count; i++) samples[i] = (short)Math.Clamp(MathF.Round(taken[i] * 32768), short.MinValue, short.MaxValue);
                    samples = samples[count..];
                }
            }
            catch (Exception e)                              // whatever the library stumbles over in a broken file: it must not end the program
            {
                samples.Clear();
                Log.WarnOnce($"A part of a long sound was left out: {e.Message}");
            }
        }
    }
}
