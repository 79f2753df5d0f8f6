namespace Engine.Tests;

public sealed class DirectorTests : IDisposable
{
    public sealed class Speaker : Component
    {
        public readonly List<string> Events = [];
        public Action? OnSay { get; set; }

        private void Begin() => Events.Add("begin");
        private void Say(string text)
        {
            Events.Add(text);
            OnSay?.Invoke();
        }
        private void Count(float number) => Events.Add($"{number}");
    }

    private readonly TestContent content = new();
    private readonly Play play = new();
    private readonly SceneObject gull = Objects.New("Gull"), narrator = Objects.New("Narrator");
    private readonly Speaker speaker;
    private readonly Director director;
    private int stops;

    public DirectorTests()
    {
        content.Write("room/Flap.asset.json", """{"type": "Clip", "Length": 0.5, "Loops": true, "Tracks": [{"Path": "Wing", "keys": [[0, 0, 0, 0], [0.5, 0, 1, 0]]}]}""");
        content.Write("room/Intro.asset.json", """
            {"type": "SequenceAsset", "Length": 4, "Tracks": [
                {"Stream": "Gull", "Active": [[0.5, 3]], "Clips": [{"At": 1, "Clip": "Flap"}], "Keys": [{"IsSmooth": true, "keys": [[0, 0, 0, 0], [2, 2, 0, 0], [4, 4, 0, 0]]}]},
                {"Stream": "Narrator", "Calls": [{"Time": 4, "Method": "Say", "Argument": "end"}, {"Method": "Begin"}, {"Time": 1, "Method": "Say", "Argument": "1,2,3"}, {"Time": 1, "Method": "Count", "Argument": 5}]}]}
            """);
        Objects.New("Wing", gull.Transform);
        speaker = narrator.Add<Speaker>();
        director = Objects.New("Stage").Add<Director>();
        director.Asset = Resources.Load<SequenceAsset>("Intro");
        foreach (var (stream, source) in director.Outputs) director.Bind(source, stream == "Gull" ? gull : speaker);
        director.Stopped += _ => stops++;
    }

    public void Dispose()
    {
        play.Dispose();
        content.Dispose();
    }

    [Theory, InlineData(1 / 60f), InlineData(0.25f), InlineData(6f)]
    public void Sequence_runs_on_time_at_any_frame_rate_and_reports_its_end_once(float delta)
    {
        director.Play();
        play.Step(2, delta);
        if (delta < 0.1f) Assert.False(gull.ActiveSelf);
        play.StepFor(2 - delta * 2, delta);
        if (delta < 1)
        {
            Assert.True(gull.ActiveSelf);
            Assert.InRange(gull.Transform.Position.X, 1.7f, 2);
            Assert.InRange(gull.Transform.Child(0).LocalPosition.Y, 0.5f, 1);
        }
        play.StepFor(4, delta);
        Assert.Equal(["begin", "1,2,3", "5", "end"], speaker.Events);
        Assert.Equal((1, false, false), (stops, gull.ActiveSelf, director.IsPlaying));
        Assert.Equal(4, gull.Transform.Position.X, 3);
    }

    [Fact]
    public void Stopped_is_raised_when_the_director_is_stopped_deactivated_or_has_no_sequence()
    {
        director.Play();
        play.StepFor(0.5f);
        director.Stop();
        director.Stop();
        Assert.Equal(1, stops);
        director.Play();
        director.Object.SetActive(false);
        Assert.Equal(2, stops);
        director.Object.SetActive(true);
        director.Asset = null;
        director.Play();
        Assert.Equal(2, stops);
        play.Step();
        Assert.Equal(3, stops);
    }

    [Fact]
    public void Sequence_logs_missing_methods_and_tracks_without_a_target()
    {
        content.Write("room/Outro.asset.json", """{"type": "SequenceAsset", "Tracks": [{"Stream": "Narrator", "Calls": [{"Method": "Sya", "Argument": "bye"}]}, {"Stream": "Whale"}]}""");
        director.Asset = Resources.Load<SequenceAsset>("Outro");
        director.Bind(director.Outputs.First().Source, speaker);
        director.Play();
        play.Step(2);
        Assert.Collection(play.LogLines, line => Assert.Contains("\"Whale\"", line), line => Assert.Contains("\"Sya\"", line));
    }

    [Fact]
    public void Director_can_be_destroyed_in_its_Stopped_handler_and_skips_destroyed_targets()
    {
        director.Play();
        Objects.DestroyNow(gull);
        director.Stopped += d => Objects.DestroyNow(d.Object);
        speaker.OnSay = () => director.Stop();
        play.StepFor(5);
        Assert.Equal(["begin", "1,2,3"], speaker.Events);
        Assert.Equal(1, stops);
    }
}
