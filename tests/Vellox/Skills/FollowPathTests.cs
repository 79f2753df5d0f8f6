using Kestry.Patterns.Pooling;
using Kestry.Tagging;
using Kestry.Vellox.Skills;

namespace Kestry.Vellox.Tests;

/// <summary>Ten marks in a row, a metre apart, with and without a goal of its own.</summary>
public sealed class FollowPathTests : IDisposable
{
    private readonly Play _play = new Play().ExpectErrors();
    private readonly TestContent _content = new();
    private FollowPath _trail = null!;

    public void Dispose()
    {
        _trail.Dispose();
        _play.Dispose();
        _content.Dispose();
    }

    private void Write(string sets, int visible = 5, int minimum = 3)
    {
        _content.Write("room/Trails/Mark.template.json", """{"name": "Mark", "components": [{"type": "PathCheckpoint", "_collider": "#"}, {"type": "BoxCollider", "IsTrigger": true}]}""");
        WriteWay("Near", 0);
        WriteWay("Far", 50);
        _content.Write("room/Trails/Point.asset.json", """{"type": "CatmullRomSplineAsset", "_spline": {"_controlPoints": [{"_position": [1, 0, 0]}, {"_position": [1, 0, 0]}]}}""");
        _content.Write("room/Trails/Trail.asset.json", $$"""
            {"type": "TansySkillFollowPathData", "_poolTagName": "FollowPathCheckpointPool", "_checkpointAssetReference": "Trails/Mark", "_checkpointSpacing": 1, "_checkpointRevealRate": 0.1, "_endRevealCheckpointCount": 3,
             "_visibleCheckpointCount": {{visible}}, "_minimumCheckpointCount": {{minimum}}, "_pathSets": [{{sets}}]}
            """);

        void WriteWay(string name, int z)
        {
            var points = string.Join(", ", Enumerable.Range(0, 6).Select(i => $$"""{"_position": [{{i * 1.9f}}, 0, {{z}}]}"""));
            _content.Write($"room/Trails/{name}.asset.json", $$$"""{"type": "CatmullRomSplineAsset", "_spline": {"_controlPoints": [{{{points}}}]}}""");
        }
    }

    private void Load()
    {
        var pool = Objects.New("Pool");
        pool.Add<GameObjectPool>();
        TansySkillTags.FollowPathCheckpointPool.Add(pool);
        _trail = new("Trails/Trail");
        bool isLoaded = false;
        _trail.DataLoaded += _ => isLoaded = true;
        _play.StepUntil(() => isLoaded);
    }

    private PathCheckpoint? MarkAt(int i) => Objects.FindActive<PathCheckpoint>().FirstOrDefault(mark => mark.Transform.Position == _trail.GetCheckpointPosition(i));

    /// <summary>Hidden ones are dots, passed ones are crossed out.</summary>
    private string Look() => string.Concat(Enumerable.Range(0, _trail.LastActiveCheckpointIndex + 1).Select(i => MarkAt(i) is not { } mark ? '.' : mark.Get<Collider>()!.Enabled ? '+' : 'x'));

    [Theory]
    [InlineData(5, 3, false, "", "+++++.....")]
    [InlineData(5, 3, false, "0", "x++++.....")]
    [InlineData(5, 1, false, "2", "xxx++.....")]
    [InlineData(5, 3, false, "3", "xxxx++++++")]
    [InlineData(5, 3, false, "31", "xxxx++++++")]             // back again
    [InlineData(20, 3, false, "", "++++++++++")]
    // A goal of its own comes with the end of the way.
    [InlineData(20, 3, true, "0", "x+++++++++")]
    [InlineData(5, 3, true, "3", "xxxx+++++.")]
    [InlineData(5, 3, true, "35", "xxxxxx++++")]
    public void Marks_show_ahead_of_whoever_follows_them(int visible, int minimum, bool hasGoal, string touches, string seen)
    {
        Write("""{"_splinePathAssets": ["Trails/Near"]}""", visible, minimum);
        Load();
        _trail.StartPath();
        if (hasGoal)
        {
            var goal = Objects.New("Goal");
            goal.Add<BoxCollider>();
            _trail.ReplaceFinalCheckpoint(goal.Add<PathCheckpoint>());
        }
        _play.StepFor(4);
        foreach (char touch in touches)
        {
            MarkAt(touch - '0')!.OnCollided();
            _play.StepFor(4);
        }
        Assert.Equal(seen, Look());
        bool isCompleted = false;
        _trail.PathCompleted.Invoked += () => isCompleted = true;
        MarkAt(9)?.OnCollided();
        Assert.Equal(seen[9] != '.', isCompleted);
    }

    [Fact]
    public void Only_what_carries_the_tag_touches_a_mark_and_nobody_is_far_from_what_was_passed()
    {
        Write("""{"_splinePathAssets": ["Trails/Near"]}""");
        Load();
        Assert.Equal(0, _trail.SqrMagnitudeToClosestShowingCheckpoint(new(0, 0, 9)));
        _trail.StartPath();
        _play.StepFor(1);
        var friend = Objects.New("Friend");
        var body = Objects.New("Body", friend.Transform);
        body.Add<CapsuleCollider>().Radius = 0.3f;
        GoTo(3);
        Assert.Equal("+++++.....", Look());
        PathTags.FollowPathActivator.Add(friend);
        GoTo(3);
        Assert.Equal("xxxx++++++", Look());
        Assert.Equal(0, _trail.SqrMagnitudeToClosestShowingCheckpoint(new(1, 0, 0)), 3);
        Assert.Equal(9, _trail.SqrMagnitudeToClosestShowingCheckpoint(new(1, 0, 3)), 3);

        void GoTo(int i)
        {
            friend.Transform.Position = new(0, 0, 9);
            _play.StepFor(0.1f);
            friend.Transform.Position = _trail.GetCheckpointPosition(i);
            _play.StepFor(2);
        }
    }

    /// <summary>A friend has several parts, and may touch it with all of them at once.</summary>
    [Fact]
    public void A_goal_is_reached_once()
    {
        Write("""{"_splinePathAssets": ["Trails/Near"]}""");
        Load();
        _trail.StartPath();
        _content.Write("room/Trails/Goal.template.json", """{"name": "Goal", "components": [{"type": "Goal", "_collider": "#"}, {"type": "BoxCollider", "IsTrigger": true}]}""");
        var goal = Objects.Copy(Resources.Load<SceneObject>("Trails/Goal")!);
        _trail.ReplaceFinalCheckpoint(goal.Need<Goal>());
        goal.SetActive(true);
        var friend = Objects.New("Friend");
        PathTags.FollowPathActivator.Add(friend);
        for (int i = 0; i < 3; i++) Objects.New("Part", friend.Transform).Add<SphereCollider>().Radius = 0.3f;
        friend.Transform.Position = goal.Transform.Position;
        _play.StepFor(0.5f);
        Assert.Equal(1, goal.Need<Goal>().Count);
    }

    /// <summary>Is taken as all goals are.</summary>
    public sealed class Goal : PathCheckpoint
    {
        public int Count { get; private set; }

        public override void OnCollided()
        {
            Count++;
            Collider!.Enabled = false;
        }
    }

    [Fact]
    public void A_trail_that_is_missing_is_told_once_and_left_out()
    {
        _trail = new("Trails/Nowhere");
        _trail.DataLoaded += static _ => Assert.Fail("it is there");
        _play.StepFor(1);
        Assert.Equal(["Path Data failed to load!"], _play.LogErrors);
    }

    /// <summary>Whoever waits at its start would tell a story that leads nowhere.</summary>
    [Fact]
    public void A_trail_without_marks_is_not_offered()
    {
        Write("""{"_splinePathAssets": ["Trails/Near"]}""");
        _content.Write("room/Trails/Mark.template.json", """{"name": "Mark"}""");
        Assert.Throws<Xunit.Sdk.FailException>(Load);
        Assert.Contains("no marks", Assert.Single(_play.LogErrors));
    }

    /// <summary>What is broken is left out.</summary>
    [Fact]
    public void The_same_way_comes_again_until_it_was_followed_to_its_end()
    {
        Write("""{"_splinePathAssets": ["Trails/Near", null, "Trails/Point"]}, {}, {"_splinePathAssets": ["Trails/Far"]}""");
        Load();
        Assert.Contains("Missing Spline Path Set asset detected at index 0,1", _play.LogLines);
        Assert.Contains("Missing Spline Path Set detected at index 1", _play.LogLines);
        float first = Begin();
        _trail.AbortPath();
        Assert.Equal(first, Begin());
        _trail.EndPath();
        Assert.Equal(50 - first, Begin());
        _trail.EndPath();
        Assert.Equal(first, Begin());

        float Begin()
        {
            _trail.StartPath();
            Assert.Equal(9, _trail.LastActiveCheckpointIndex);
            return _trail.GetCheckpointPosition(0).Z;
        }
    }
}
