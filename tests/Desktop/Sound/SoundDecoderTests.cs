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

    [Fact]
    public void A_damaged_sound_ends_nothing_but_itself()
    {
        using var play = new Play();
        SoundDecoder.PlugIn();
        var whole = Files.At("Audio/SFX/GiftOpen")[0].ReadBytes();
        var samples = new short[100_000];
        for (int i = 0; i < 200; i++)
        {
            byte[] damaged = [.. whole];
            for (int wrong = 0; wrong < 3; wrong++) damaged[Dice.Range(0, i % 2 == 0 ? 4000 : damaged.Length)] = (byte)Dice.Range(0, 256);
            SoundFile.Decoder!("damaged", damaged)?.Read(samples);
        }
    }

    [Theory, InlineData(0), InlineData(500_123), InlineData(1_200_000)]
    public void Music_that_is_decoded_while_it_plays_sounds_like_the_whole_file(int start)
    {
        using var play = new Play();
        FrameLoop.WaitsForWork = AudioOutput.HasDevice = true;
        SoundDecoder.PlugIn();
        var music = Resources.Load<AudioClip>("Audio/Music/MusicBox")!;
        var samples = new short[music.Samples * music.Channels];
        SoundFile.Decoder!("MusicBox", Files.At("Audio/Music/MusicBox")[0].ReadBytes())!.Read(samples);
        var whole = new AudioClip("Whole", samples, music.Channels, music.Frequency);
        Assert.InRange(Listen(music).Zip(Listen(whole), static (one, other) => Math.Abs(one - other)).Max(), 0, 1e-4f);

        float[] Listen(AudioClip clip)
        {
            var source = Objects.New("Speaker").Add<AudioSource>();
            source.Clip = clip;
            source.Loop = true;
            source.TimeSamples = start;
            source.Play();
            var heard = new float[960_000];
            AudioOutput.Pull(heard);
            clip.Unload();
            AudioOutput.Pull(new float[960]);                // it fades
            return heard;
        }
    }
}
