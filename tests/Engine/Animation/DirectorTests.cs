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

    private readonly TestContent _content = new();
    private readonly Play _play = new();
    private readonly SceneObject _gull = Objects.New("Gull"), _narrator = Objects.New("Narrator");
    private readonly Speaker _speaker;
    private readonly Director _director;
    private int _stops;

    public DirectorTests()
    {
        _content.Write("room/Flap.asset.json", """{"type": "Clip", "Length": 0.5, "Loops": true, "Tracks": [{"Path": "Wing", "keys": [[0, 0, 0, 0], [0.5, 0, 1, 0]]}]}""");
        _content.Write("room/Intro.asset.json", """
            {"type": "SequenceAsset", "Length": 4, "Tracks": [
                {"Stream": "Gull", "Active": [[0.5, 3]], "Clips": [{"At": 1, "Clip": "Flap"}], "Keys": [{"IsSmooth": true, "keys": [[0, 0, 0, 0], [2, 2, 0, 0], [4, 4, 0, 0]]}]},
                {"Stream": "Narrator", "Calls": [{"Time": 4, "Method": "Say", "Argument": "end"}, {"Method": "Begin"}, {"Time": 1, "Method": "Say", "Argument": "1,2,3"}, {"Time": 1, "Method": "Count", "Argument": 5}]}]}
            """);
        Objects.New("Wing", _gull.Transform);
        _speaker = _narrator.Add<Speaker>();
        _director = Objects.New("Stage").Add<Director>();
        _director.Asset = Resources.Load<SequenceAsset>("Intro");
        foreach (var (stream, source) in _director.Outputs) _director.Bind(source, stream == "Gull" ? _gull : _speaker);
        _director.Stopped += _ => _stops++;
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    [Theory, InlineData(1 / 60f), InlineData(0.25f), InlineData(6f)]
    public void Sequence_runs_on_time_at_any_frame_rate_and_reports_its_end_once(float delta)
    {
        _director.Play();
        _play.Step(2, delta);
        if (delta < 0.1f) Assert.False(_gull.ActiveSelf);
        _play.StepFor(2 - delta * 2, delta);
        if (delta < 1)
        {
            Assert.True(_gull.ActiveSelf);
            Assert.InRange(_gull.Transform.Position.X, 1.7f, 2);
            Assert.InRange(_gull.Transform.Child(0).LocalPosition.Y, 0.5f, 1);
        }
        _play.StepFor(4, delta);
        Assert.Equal(["begin", "1,2,3", "5", "end"], _speaker.Events);
        Assert.Equal((1, false, false), (_stops, _gull.ActiveSelf, _director.IsPlaying));
        Assert.Equal(4, _gull.Transform.Position.X, 3);
    }

    [Fact]
    public void Stopped_is_raised_when_the_director_is_stopped_deactivated_or_has_no_sequence()
    {
        _director.Play();
        _play.StepFor(0.5f);
        _director.Stop();
        _director.Stop();
        Assert.Equal(1, _stops);
        _director.Play();
        _director.Object.SetActive(false);
        Assert.Equal(2, _stops);
        _director.Object.SetActive(true);
        _director.Asset = null;
        _director.Play();
        Assert.Equal(2, _stops);
        _play.Step();
        Assert.Equal(3, _stops);
    }

    [Fact]
    public void Sequence_logs_missing_methods_and_tracks_without_a_target()
    {
        _content.Write("room/Outro.asset.json", """{"type": "SequenceAsset", "Tracks": [{"Stream": "Narrator", "Calls": [{"Method": "Sya", "Argument": "bye"}]}, {"Stream": "Whale"}]}""");
        _director.Asset = Resources.Load<SequenceAsset>("Outro");
        _director.Bind(_director.Outputs.First().Source, _speaker);
        _director.Play();
        _play.Step(2);
        Assert.Collection(_play.LogLines, line => Assert.Contains("\"Whale\"", line), line => Assert.Contains("\"Sya\"", line));
    }

    [Fact]
    public void Director_can_be_destroyed_in_its_Stopped_handler_and_skips_destroyed_targets()
    {
        _director.Play();
        Objects.DestroyNow(_gull);
        _director.Stopped += d => Objects.DestroyNow(d.Object);
        _speaker.OnSay = () => _director.Stop();
        _play.StepFor(5);
        Assert.Equal(["begin", "1,2,3"], _speaker.Events);
        Assert.Equal(1, _stops);
    }
}
