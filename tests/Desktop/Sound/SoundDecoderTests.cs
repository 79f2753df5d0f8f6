using System.Threading.Tasks;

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
            for (int wrong = 0; wrong < 3; wrong++)
            {
                int position = Dice.Range(0, i % 2 == 0 ? 4000 : file.Length);
                file[position] = (byte)Dice.Range(0, 256);
            }
            SoundFile.Decoder!("damaged", file)?.Read(samples);
        }
    }

    /// <summary>
    /// The checksums of these files are correct, so the damage reaches the decoder, which could try to read them
    /// forever.
    /// </summary>
    [Fact]
    public void Decoding_a_damaged_sound_file_ends()
    {
        using var play = new Play();
        SoundDecoder.Register();
        // The last page claims to end where it begins.
        var emptyPage = Files.At("Audio/SFX/GiftOpen")[0].ReadBytes();
        int last = emptyPage.AsSpan().LastIndexOf("OggS"u8), previous = emptyPage.AsSpan(0, last).LastIndexOf("OggS"u8);
        emptyPage.AsSpan(previous + 6, 8).CopyTo(emptyPage.AsSpan(last + 6));
        BitConverter.TryWriteBytes(emptyPage.AsSpan(last + 22), OggPackets.Checksum(emptyPage.AsSpan(last)));
        // The file ends within a codebook.
        var shortCodebook = Convert.FromBase64String("T2dnUwACAAAAAAAAAAABAAAAAAAAAD7pltYBHgF2b3JiaXMAAAAAAYC7AAAAAAAA8E8BAAAAAAC4AU9nZ1MAAAAAAAAAAAAAAQAAAAEAAABBtb7LAhARA3ZvcmJpcwAAAAAAAAAAAQV2b3JiaXMAQkNWAQAFAAAH");
        foreach (var file in (byte[][])[emptyPage, shortCodebook])
        {
            var decoding = Task.Run(() => SoundFile.Decoder!("damaged", file)?.Read(new short[200_000]));
            RealTimeWait.Until(() => decoding.IsCompletedSuccessfully);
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
