namespace Desktop.Tests;

public sealed class SoundDecoderTests
{
    [Fact]
    public void Every_sound_of_the_game_can_be_heard_and_is_as_long_as_it_says()
    {
        using var play = new Play();
        SoundDecoder.PlugIn();
        var sounds = Files.All.Where(file => file.Kind == ".ogg").ToArray();
        Assert.NotEmpty(sounds);
        Assert.All(sounds, file =>
        {
            var clip = (AudioClip)Resources.Load(file)!;
            int said = clip.Samples;
            var heard = Hear(clip);
            Assert.Equal(said, clip.Samples);
            Assert.InRange(heard.Max(Math.Abs), 0.01f, 0.99f);
            clip.Unload();
        });

        static float[] Hear(AudioClip clip)
        {
            AudioOutput.HasDevice = true;
            var source = Objects.New(clip.Name).Add<AudioSource>();
            source.Clip = clip;
            source.Play();
            var heard = new float[2 * clip.Samples];
            AudioOutput.Pull(heard);
            return heard;
        }
    }
}
