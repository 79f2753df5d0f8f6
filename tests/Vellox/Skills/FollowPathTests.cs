using Kestry.Patterns.Pooling;
using Kestry.Tagging;
using Kestry.Vellox.Skills;

namespace Kestry.Vellox.Tests;

/// <summary>Tests a trail with ten checkpoints in a row, one metre apart.</summary>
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
        WriteSpline("Near", 0);
        WriteSpline("Far", 50);
        _content.Write("room/Trails/Point.asset.json", """{"type": "CatmullRomSplineAsset", "_spline": {"_controlPoints": [{"_position": [1, 0, 0]}, {"_position": [1, 0, 0]}]}}""");
        _content.Write("room/Trails/Trail.asset.json", $$"""
            {"type": "TansySkillFollowPathData", "_poolTagName": "FollowPathCheckpointPool", "_checkpointAssetReference": "Trails/Mark", "_checkpointSpacing": 1, "_checkpointRevealRate": 0.1, "_endRevealCheckpointCount": 3,
             "_visibleCheckpointCount": {{visible}}, "_minimumCheckpointCount": {{minimum}}, "_pathSets": [{{sets}}]}
            """);

        void WriteSpline(string name, int z)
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

    private PathCheckpoint? GetCheckpoint(int i) => Objects.FindActive<PathCheckpoint>().FirstOrDefault(checkpoint =>
        checkpoint.Transform.Position == _trail.GetCheckpointPosition(i));

    /// <summary>
    /// Returns one symbol for each checkpoint: '.' if it is hidden, '+' if it is visible, and 'x' if it is complete.
    /// </summary>
    private string DescribeCheckpoints()
    {
        var indices = Enumerable.Range(0, _trail.LastActiveCheckpointIndex + 1);
        return string.Concat(indices.Select(i => Describe(GetCheckpoint(i))));

        static char Describe(PathCheckpoint? checkpoint)
        {
            if (checkpoint is null) return '.';
            return checkpoint.Get<Collider>()!.Enabled ? '+' : 'x';
        }
    }

    [Theory]
    [InlineData(5, 3, false, "", "+++++.....")]
    [InlineData(5, 3, false, "0", "x++++.....")]
    [InlineData(5, 1, false, "2", "xxx++.....")]
    [InlineData(5, 3, false, "3", "xxxx++++++")]
    [InlineData(5, 3, false, "31", "xxxx++++++")]           // the character goes back
    [InlineData(20, 3, false, "", "++++++++++")]
    // If a goal replaces the last checkpoint, it appears only near the end of the trail.
    [InlineData(20, 3, true, "0", "x+++++++++")]
    [InlineData(5, 3, true, "3", "xxxx+++++.")]
    [InlineData(5, 3, true, "35", "xxxxxx++++")]
    public void Checkpoints_appear_ahead_of_the_character(
        int visible, int minimum, bool hasGoal, string touches, string expected)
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
            GetCheckpoint(touch - '0')!.OnCollided();
            _play.StepFor(4);
        }
        Assert.Equal(expected, DescribeCheckpoints());
        bool isCompleted = false;
        _trail.PathCompleted.Invoked += () => isCompleted = true;
        GetCheckpoint(9)?.OnCollided();
        Assert.Equal(expected[9] != '.', isCompleted);
    }

    [Fact]
    public void Checkpoints_are_completed_only_by_objects_with_the_activator_tag()
    {
        Write("""{"_splinePathAssets": ["Trails/Near"]}""");
        Load();
        Assert.Equal(0, _trail.SqrMagnitudeToClosestShowingCheckpoint(new(0, 0, 9)));
        _trail.StartPath();
        _play.StepFor(1);
        var character = Objects.New("Friend");
        var body = Objects.New("Body", character.Transform);
        body.Add<CapsuleCollider>().Radius = 0.3f;
        GoTo(3);
        Assert.Equal("+++++.....", DescribeCheckpoints());
        PathTags.FollowPathActivator.Add(character);
        GoTo(3);
        Assert.Equal("xxxx++++++", DescribeCheckpoints());
        Assert.Equal(0, _trail.SqrMagnitudeToClosestShowingCheckpoint(new(1, 0, 0)), 3);
        Assert.Equal(9, _trail.SqrMagnitudeToClosestShowingCheckpoint(new(1, 0, 3)), 3);

        void GoTo(int i)
        {
            character.Transform.Position = new(0, 0, 9);
            _play.StepFor(0.1f);
            character.Transform.Position = _trail.GetCheckpointPosition(i);
            _play.StepFor(2);
        }
    }

    /// <summary>The mission is aborted when the character is too far away from the trail.</summary>
    [Theory, InlineData(1), InlineData(2), InlineData(20)]
    public void Distance_to_a_trail_is_correct_for_any_number_of_visible_checkpoints(int visible)
    {
        Write("""{"_splinePathAssets": ["Trails/Near"]}""", visible, minimum: 1);
        Load();
        _trail.StartPath();
        var position = _trail.GetCheckpointPosition(0) - new Vector3(3, 0, 0);
        Assert.Equal(9, _trail.SqrMagnitudeToClosestShowingCheckpoint(position), 3);
    }

    /// <summary>A character consists of several parts, which may touch the goal in the same frame.</summary>
    [Fact]
    public void Goal_is_reached_only_once_by_a_character_with_several_colliders()
    {
        Write("""{"_splinePathAssets": ["Trails/Near"]}""");
        Load();
        _trail.StartPath();
        _content.Write("room/Trails/Goal.template.json", """{"name": "Goal", "components": [{"type": "Goal", "_collider": "#"}, {"type": "BoxCollider", "IsTrigger": true}]}""");
        var goal = Objects.Copy(Resources.Load<SceneObject>("Trails/Goal")!);
        _trail.ReplaceFinalCheckpoint(goal.Need<Goal>());
        goal.SetActive(true);
        var character = Objects.New("Friend");
        PathTags.FollowPathActivator.Add(character);
        for (int i = 0; i < 3; i++) Objects.New("Part", character.Transform).Add<SphereCollider>().Radius = 0.3f;
        character.Transform.Position = goal.Transform.Position;
        _play.StepFor(0.5f);
        Assert.Equal(1, goal.Need<Goal>().Count);
    }

    /// <summary>Disables its collider when it is touched, as all goals do.</summary>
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
    public void Missing_trail_is_logged_once_and_never_counts_as_loaded()
    {
        _trail = new("Trails/Nowhere");
        _trail.DataLoaded += static _ => Assert.Fail("DataLoaded was raised without any data");
        _play.StepFor(1);
        Assert.Equal(["Path Data failed to load!"], _play.LogErrors);
    }

    /// <summary>
    /// If the trail were enabled, an NPC would ask the player to follow a trail that does not appear.
    /// </summary>
    [Fact]
    public void Trail_without_a_checkpoint_template_logs_an_error()
    {
        Write("""{"_splinePathAssets": ["Trails/Near"]}""");
        _content.Write("room/Trails/Mark.template.json", """{"name": "Mark"}""");
        Assert.Throws<Xunit.Sdk.FailException>(Load);
        Assert.Contains("no checkpoint template", Assert.Single(_play.LogErrors));
    }

    /// <summary>Missing paths, empty path sets and splines without length are ignored.</summary>
    [Fact]
    public void Aborted_trail_is_repeated_but_a_completed_one_is_replaced_by_the_next()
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
