using System.Threading;

namespace Engine.Tests;

public sealed class SoundFileTests
{
    [Fact]
    public void Without_a_decoder_a_sound_is_silent_but_takes_its_time()
    {
        using var play = new Play();
        var clip = Resources.Load<AudioClip>("Audio/Music/Trot")!;
        Assert.Equal((1_440_000, 2, 48000, 30f), (clip.Samples, clip.Channels, clip.Frequency, clip.Length));
        Assert.Same(clip, Resources.Load<AudioClip>("Audio/Music/Trot"));

        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Clip = clip;
        source.TimeSamples = clip.Samples - 4800;
        source.Play();
        play.StepFor(0.08f);
        Assert.True(source.IsPlaying);
        play.StepFor(0.04f);
        Assert.False(source.IsPlaying);
    }

    [Theory, InlineData("Audio/Music/Trot", 1), InlineData("Audio/SFX/GiftOpen", 0)]
    public void Loaded_in_the_background_a_long_sound_is_ready_and_a_short_one_takes_no_memory_until_it_is_played(string path, int ready)
    {
        using var play = new Play();
        int decoded = 0;
        SoundFile.Decoder = (_, _) =>
        {
            decoded++;
            return new Counting();
        };
        var request = Resources.LoadAsync(path, typeof(AudioClip));
        play.StepUntil(() => request.IsDone);
        play.Step(3);
        Assert.Equal(ready, decoded);
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Clip = (AudioClip)request.Asset!;
        source.Play();
        Assert.Equal(ready + 1, decoded);                    // each who plays a long one has a reader of their own
    }

    [Theory, InlineData(0, 1), InlineData(1_440_000 - 300_000, 1), InlineData(123_456, 1.5f)]
    public void A_long_sound_is_decoded_while_it_plays_and_begins_anew_without_a_gap(int start, float pitch)
    {
        using var play = new Play();
        FrameLoop.WaitsForWork = true;                       // as if the other thread were always quick enough
        SoundFile.Decoder = static (_, _) => new Counting();
        var ear = new AudioCapture();
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Clip = Resources.Load<AudioClip>("Audio/Music/Trot");
        source.Loop = true;
        source.Pitch = pitch;
        source.TimeSamples = start;
        source.Play();
        if (start > 0) ear.Listen(480);                      // who comes in the middle fades in
        int first = start > 0 ? 480 : 0;
        var heard = ear.ListenLeft(600_000);
        Assert.All(heard.Index(), moment =>
        {
            double at = (start + (first + moment.Index) * (double)pitch) % source.Clip!.Samples;
            Assert.InRange(moment.Item, Counting.At((int)at) - 1, Counting.At((int)at) + 2);
        });
    }

    /// <summary>Tells where it is, in small steps.</summary>
    [Fact]
    public void A_loop_that_is_decoded_too_late_joins_the_others_in_time()
    {
        using var play = new Play();
        using var isSlow = new ManualResetEventSlim();
        FrameLoop.WaitsForWork = false;
        SoundFile.Decoder = (_, _) =>
        {
            isSlow.Wait(TimeSpan.FromSeconds(30));
            return new Counting();
        };
        var ear = new AudioCapture();
        AudioSource ready = Objects.New("Ready").Add<AudioSource>(), late = Objects.New("Late").Add<AudioSource>();
        late.Clip = Resources.Load<AudioClip>("Audio/SFX/BubbleLoop");
        ready.Clip = new("Ready", new short[late.Clip!.Samples], 1, late.Clip.Frequency);
        foreach (var loop in (AudioSource[])[ready, late])
        {
            loop.Loop = true;
            loop.PlayScheduled(700.0 / AudioClock.SampleRate);
        }
        ear.Listen(4800);
        Assert.Equal((4100, 0), (ready.TimeSamples, late.TimeSamples));

        isSlow.Set();
        Assert.True(SpinWait.SpinUntil(() => ear.Listen(480).Length > 0 && late.TimeSamples > 0, TimeSpan.FromSeconds(30)));
        Assert.Equal(ready.TimeSamples, late.TimeSamples);
    }

    private sealed class Counting : ISoundReader
    {
        private int next;

        public static int At(int frame) => Math.Abs(frame % 40_000 - 20_000);

        public void Read(Span<short> samples)
        {
            Assert.InRange(samples.Length, 0, 2 * 2 * 48000);
            for (int i = 0; i < samples.Length; i += 2, next++) samples[i] = samples[i + 1] = (short)At(next);
        }
    }

    [Theory, InlineData(0), InlineData(20), InlineData(200), InlineData(-1)]
    public void A_broken_sound_is_one_error_and_silence_of_no_length(int bytesLeft)
    {
        using var play = new Play().ExpectErrors();
        var whole = File.ReadAllBytes(Files.At("Audio/SFX/GiftOpen")[0].FullName);
        var folder = Directory.CreateTempSubdirectory("sounds");
        var usual = Files.Root;
        try
        {
            Directory.CreateDirectory(Path.Combine(folder.FullName, "room"));
            File.WriteAllBytes(Path.Combine(folder.FullName, "room", "Broken.ogg"), bytesLeft < 0 ? whole : whole[..bytesLeft]);
            Files.Root = folder.FullName;
            SoundFile.Decoder = (_, _) => null;

            var source = Objects.New("Speaker").Add<AudioSource>();
            source.Clip = Resources.Load<AudioClip>("Broken");
            source.Loop = true;
            source.Play();
            play.Step(3);
            Assert.Contains("Broken.ogg", Assert.Single(play.LogErrors));
            Assert.Equal(0, source.Clip!.Length);
            Assert.False(source.IsPlaying);
        }
        finally
        {
            Files.Root = usual;
            folder.Delete(recursive: true);
        }
    }
}
