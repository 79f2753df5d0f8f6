using NVorbis;

namespace Desktop;

/// <summary>Decodes the engine's sound files. Works on any thread, and without an audio device.</summary>
public static class SoundDecoder
{
    public static void Register() => SoundFile.Decoder = Open;

    private static Reader? Open(string name, byte[] file)
    {
        try
        {
            return new Reader(name, new StreamDecoder(new OggPackets(file)));
        }
        catch (Exception)
        {
            // A damaged file can cause exceptions of any type. The caller logs the file's name.
            return null;
        }
    }

    private sealed class Reader(string name, StreamDecoder decoder) : ISoundReader
    {
        private readonly float[] _buffer = new float[4096];

        public void Read(Span<short> samples)
        {
            try
            {
                while (samples.Length > 0)
                {
                    int count = decoder.Read(_buffer, 0, Math.Min(_buffer.Length, samples.Length));
                    if (count <= 0) break;
                    for (int i = 0; i < count; i++)
                        samples[i] = (short)Math.Clamp(MathF.Round(_buffer[i] * 32768), short.MinValue, short.MaxValue);
                    samples = samples[count..];
                }
            }
            catch (Exception e)
            {
                // A damaged file can cause any exception, and must not end the program.
                samples.Clear();
                Log.WarnOnce($"{name}: part of this sound cannot be decoded and is silent: {e.Message}");
            }
        }
    }
}
