using NVorbis;

namespace Desktop;

/// <summary>
/// Decodes the engine's sound files. Works without a sound card, and on any thread. The drawing library has a decoder that is twice as fast, but a
/// damaged file ends the program with it.
/// </summary>
public static class SoundDecoder
{
    public static void PlugIn() => SoundFile.Decoder = Open;

    private static Reader? Open(string name, byte[] file)
    {
        try
        {
            return new Reader(name, new VorbisReader(new MemoryStream(file)));
        }
        catch (Exception)                                    // the library has no error of its own for a broken file: whoever asked names it
        {
            return null;
        }
    }

    private sealed class Reader(string name, VorbisReader file) : ISoundReader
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
                Log.WarnOnce($"{name}: a part of it cannot be decoded and is silent: {e.Message}");
            }
        }
    }
}
