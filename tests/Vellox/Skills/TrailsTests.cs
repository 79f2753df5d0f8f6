using Kestry.Patterns.Pooling;
using Kestry.Splines;
using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Skills;

namespace Kestry.Vellox.Tests;

public sealed class TrailsTests
{
    private const float Near = 0.4f, LongestDetour = 2, Patience = 20;

    [Theory, InlineData("SaltmereBay"), InlineData("Beach"), InlineData("Garden"), InlineData("NimbrelHeights")]
    public void Every_trail_can_be_followed_from_mark_to_mark_without_a_detour(string place)
    {
        using var play = new Play();
        Objects.Copy(Resources.Load<SceneObject>($"Scenery/{place}/Ways")!);
        Assert.NotEmpty(Layouts.SetOut(play, place));
        var walker = Objects.New("Walker").Add<Navigator>();
        (walker.Speed, walker.Acceleration, walker.AutoBraking) = (3, 20, false);
        var pool = Objects.New("Marks").Add<GameObjectPool>();
        pool.Prefab = Objects.New("Mark").Add<PathCheckpoint>().Object;
        play.Step();

        int count = 0;
        foreach (var data in new[] { $"Skills/Hoofprints/{place}", $"Critters/Trails/{place}" })
            foreach (var set in Resources.Load<FollowPathData>(data)!.PathSets!)
                foreach (var reference in set!.SplinePathAssets!)
                {
                    var spline = reference!.Load<SplineAsset>();
                    play.StepUntil(() => spline.IsDone);
                    List<PathCheckpoint> marks = [];
                    FollowPath.PlaceCheckpointsAlongPathSpline(marks, pool, null, spline.Result!, 0.8f, 0);
                    Assert.InRange(marks.Count, 20, 40);
                    walker.Warp(set.StartingIndicator2);
                    Follow(play, walker, $"{data}, way {++count}", [.. marks.Select(static mark => mark.Transform.Position)]);
                }
        Assert.Equal(8, count);
    }

    [Fact]
    public void A_place_has_its_trails_and_wishes_however_somebody_writes_its_name()
    {
        using var play = new Play();
        Assert.True(GatherService.IsAt("nimbrelheights"));
        var rescue = new CritterRescueActivityManager("BEACH");
        Assert.NotNull(rescue.FollowPath);
        rescue.CleanupActivity();
    }

    private static void Follow(Play play, Navigator walker, string name, List<Vector3> marks)
    {
        var before = walker.NextPosition;
        float time = 0, way = 0, shortest = Vector3.Distance(before, marks[0]) + marks.Skip(1).Zip(marks, Vector3.Distance).Sum();
        for (int next = 0; next < marks.Count; next++)
        {
            walker.Destination = marks[next];
            for (; Vector3.Distance(before.WithY(0), marks[next]) > Near; time += 0.05f)
            {
                Assert.True(time < Patience, $"{name}: nobody comes from {before} to mark {next} at {marks[next]}");
                play.Step(1, 0.05f);
                way += Vector3.Distance(before, walker.NextPosition);
                before = walker.NextPosition;
            }
        }
        Assert.True(way < shortest + LongestDetour, $"{name}: {way:0.0} m in place of {shortest:0.0} m");
    }
}
