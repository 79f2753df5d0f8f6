using System.Threading;

namespace Engine.Tests;

public sealed class SoundFileTests
{
    [Fact]
    public void Sound_without_a_decoder_is_silent_but_keeps_its_length()
    {
        using var play = new Play();
        var clip = Resources.Load<AudioClip>("Audio/Music/Trot")!;
        Assert.Equal((2_880_000, 2, 48000, 60f), (clip.Samples, clip.Channels, clip.Frequency, clip.Length));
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
    public void Loading_in_the_background_decodes_long_sounds_but_not_short_ones(string path, int ready)
    {
        using var play = new Play();
        int decoded = 0;
        SoundFile.Decoder = (_, _) =>
        {
            decoded++;
            return new TriangleWaveReader();
        };
        var request = Resources.LoadAsync(path, typeof(AudioClip));
        play.StepUntil(() => request.IsDone);
        play.Step(3);
        Assert.Equal(ready, decoded);
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Clip = (AudioClip)request.Asset!;
        source.Play();
        // A long sound is decoded again for each playback, a short one when it is played for the first time.
        Assert.Equal(ready + 1, decoded);
    }

    [Theory, InlineData(0, 1), InlineData(2_880_000 - 300_000, 1), InlineData(123_456, 1.5f)]
    public void Long_sound_is_decoded_while_it_plays_and_loops_without_a_gap(int start, float pitch)
    {
        using var play = new Play();
        // Decodes on the main thread, so that samples are never late.
        FrameLoop.WaitsForWork = true;
        SoundFile.Decoder = static (_, _) => new TriangleWaveReader();
        var capture = new AudioCapture();
        var source = Objects.New("Speaker").Add<AudioSource>();
        source.Clip = Resources.Load<AudioClip>("Audio/Music/Trot");
        source.Loop = true;
        source.Pitch = pitch;
        source.TimeSamples = start;
        source.Play();
        if (start > 0) capture.Listen(480);                  // skips the fade-in of a sound that starts in the middle
        int first = start > 0 ? 480 : 0;
        var samples = capture.ListenLeft(600_000);
        Assert.All(samples.Index(), sample =>
        {
            double position = (start + (first + sample.Index) * (double)pitch) % source.Clip!.Samples;
            var expected = TriangleWaveReader.ValueAt((int)position);
            Assert.InRange(sample.Item, expected - 1, expected + 2);
        });
    }

    [Fact]
    public void Loop_that_is_decoded_late_starts_in_sync_with_other_loops()
    {
        using var play = new Play();
        using var canDecode = new ManualResetEventSlim();
        FrameLoop.WaitsForWork = false;
        SoundFile.Decoder = (_, _) =>
        {
            canDecode.Wait(TimeSpan.FromSeconds(30));
            return new TriangleWaveReader();
        };
        var capture = new AudioCapture();
        AudioSource ready = Objects.New("Ready").Add<AudioSource>(), late = Objects.New("Late").Add<AudioSource>();
        late.Clip = Resources.Load<AudioClip>("Audio/SFX/BubbleLoop");
        ready.Clip = new("Ready", new short[late.Clip!.Samples], 1, late.Clip.Frequency);
        foreach (var loop in (AudioSource[])[ready, late])
        {
            loop.Loop = true;
            loop.PlayScheduled(700.0 / AudioClock.SampleRate);
        }
        capture.Listen(4800);
        Assert.Equal((4100, 0), (ready.TimeSamples, late.TimeSamples));

        canDecode.Set();
        var timeout = TimeSpan.FromSeconds(30);
        Assert.True(SpinWait.SpinUntil(() => capture.Listen(480).Length > 0 && late.TimeSamples > 0, timeout));
        Assert.Equal(ready.TimeSamples, late.TimeSamples);
    }

    /// <summary>Its samples rise and fall in small steps, so their values show the position.</summary>
    private sealed class TriangleWaveReader : ISoundReader
    {
        private int _next;

        public static int ValueAt(int frame) => Math.Abs(frame % 40_000 - 20_000);

        public void Read(Span<short> samples)
        {
            Assert.InRange(samples.Length, 0, 2 * 2 * 48000);
            for (int i = 0; i < samples.Length; i += 2, _next++) samples[i] = samples[i + 1] = (short)ValueAt(_next);
        }
    }

    [Theory, InlineData(0), InlineData(20), InlineData(200), InlineData(-1)]
    public void Broken_sound_logs_a_single_error_and_has_no_length(int bytesLeft)
    {
        using var play = new Play().ExpectErrors();
        var whole = File.ReadAllBytes(Files.At("Audio/SFX/GiftOpen")[0].FullName);
        var folder = Directory.CreateTempSubdirectory("sounds");
        var oldRoot = Files.Root;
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
            Files.Root = oldRoot;
            folder.Delete(recursive: true);
        }
    }
}
