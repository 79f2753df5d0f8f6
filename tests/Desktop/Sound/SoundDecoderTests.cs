namespace Desktop.Tests;

public sealed class SoundDecoderTests
{
    [Fact]
    public void Every_game_sound_is_audible_and_has_the_length_stated_in_its_file()
    {
        using var play = new Play();
        SoundDecoder.Register();
        var sounds = Files.All.Where(file => file.Kind == ".ogg").ToArray();
        Assert.NotEmpty(sounds);
        Assert.All(sounds, file =>
        {
            var clip = (AudioClip)Resources.Load(file)!;
            int statedLength = clip.Samples;
            var samples = Play(clip);
            Assert.Equal(statedLength, clip.Samples);
            Assert.InRange(samples.Max(Math.Abs), 0.01f, 0.99f);
            clip.Unload();
        });

        static float[] Play(AudioClip clip)
        {
            AudioOutput.HasDevice = true;
            var source = Objects.New(clip.Name).Add<AudioSource>();
            source.Clip = clip;
            source.Play();
            var samples = new float[2 * clip.Samples];
            AudioOutput.Pull(samples);
            return samples;
        }
    }

    [Fact]
    public void Damaged_sound_file_does_not_crash_the_program()
    {
        using var play = new Play();
        SoundDecoder.Register();
        var whole = Files.At("Audio/SFX/GiftOpen")[0].ReadBytes();
        var samples = new short[100_000];
        for (int i = 0; i < 200; i++)
        {
            byte[] file = [.. whole];
            for (int wrong = 0; wrong < 3; wrong++) file[Dice.Range(0, i % 2 == 0 ? 4000 : file.Length)] = (byte)Dice.Range(0, 256);
            SoundFile.Decoder!("damaged", file)?.Read(samples);
        }
    }

    [Theory, InlineData(0), InlineData(500_123), InlineData(3_072_000 - 300_000)]
    public void Music_decoded_during_playback_equals_the_decoded_file(int start)
    {
        using var play = new Play();
        FrameLoop.WaitsForWork = AudioOutput.HasDevice = true;
        SoundDecoder.Register();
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
            var samples = new float[960_000];
            AudioOutput.Pull(samples);
            clip.Unload();
            AudioOutput.Pull(new float[960]);               // the sound fades out here
            return samples;
        }
    }
}
