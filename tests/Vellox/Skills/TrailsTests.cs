using Kestry.Patterns.Pooling;
using Kestry.Splines;
using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Skills;

namespace Kestry.Vellox.Tests;

public sealed class TrailsTests
{
    private const float ArrivalDistance = 0.4f, MaxDetour = 2, Timeout = 20;

    [Theory, InlineData("SaltmereBay"), InlineData("Beach"), InlineData("Garden"), InlineData("NimbrelHeights")]
    public void Every_trail_can_be_walked_without_a_detour(string stageName)
    {
        using var play = new Play();
        Objects.Copy(Resources.Load<SceneObject>($"Scenery/{stageName}/Ways")!);
        Assert.NotEmpty(Layouts.LoadAll(play, stageName));
        var walker = Objects.New("Walker").Add<Navigator>();
        (walker.Speed, walker.Acceleration, walker.AutoBraking) = (3, 20, false);
        var pool = Objects.New("Marks").Add<GameObjectPool>();
        pool.Prefab = Objects.New("Mark").Add<PathCheckpoint>().Object;
        play.Step();

        int count = 0;
        foreach (var data in new[] { $"Skills/Hoofprints/{stageName}", $"Critters/Trails/{stageName}" })
            foreach (var set in Resources.Load<FollowPathData>(data)!.PathSets!)
                foreach (var reference in set!.SplinePathAssets!)
                {
                    var spline = reference!.Load<SplineAsset>();
                    play.StepUntil(() => spline.IsDone);
                    List<PathCheckpoint> checkpoints = [];
                    FollowPath.PlaceCheckpointsAlongPathSpline(checkpoints, pool, null, spline.Result!, 0.8f, 0);
                    Assert.InRange(checkpoints.Count, 20, 40);
                    walker.Warp(set.StartingIndicator2);
                    var positions = checkpoints.Select(static checkpoint => checkpoint.Transform.Position).ToList();
                    Follow(play, walker, $"{data}, path {++count}", positions);
                }
        Assert.Equal(8, count);
    }

    /// <summary>Towels and other flat things are no obstacles, but cover a print that lies below them.</summary>
    [Theory, InlineData("SaltmereBay"), InlineData("Beach"), InlineData("Garden"), InlineData("NimbrelHeights")]
    public void No_print_lies_under_an_object(string stageName)
    {
        using var play = new Play();
        var templates = Files.Below("Scenery/" + stageName).Where(static file => file.Kind == ".template.json");
        foreach (var file in templates) Objects.Copy(Resources.Load<SceneObject>(file.Path)!).SetActive(true);
        var objects = Objects.FindActive<MeshRenderer>();
        foreach (var part in objects) Sightline.Prepare(part);
        var pool = Objects.New("Marks").Add<GameObjectPool>();
        pool.Prefab = Objects.New("Mark").Add<PathCheckpoint>().Object;
        play.Step(2);

        Vector3[] spots = [default, new(0.08f, 0, 0.08f), new(-0.08f, 0, 0.08f), new(0, 0, -0.1f)];
        List<string> covered = [];
        foreach (var data in (string[])[$"Skills/Hoofprints/{stageName}", $"Critters/Trails/{stageName}"])
        {
            var settings = Resources.Load<FollowPathData>(data)!;
            foreach (var path in settings.PathSets!.SelectMany(static set => set!.SplinePathAssets!))
            {
                var spline = path!.Load<SplineAsset>();
                play.StepUntil(() => spline.IsDone);
                List<PathCheckpoint> prints = [];
                FollowPath.PlaceCheckpointsAlongPathSpline(
                    prints, pool, null, spline.Result!, settings.CheckpointSpacing, settings.SideStepSpacing);
                foreach (var print in prints.Select(static print => print.Transform.Position))
                {
                    var cover = Array.Find(objects, part => Array.TrueForAll(spots, spot => Covers(part, print, spot)));
                    if (cover is null) continue;
                    covered.Add($"{spline.Result!.Name} at {print}: {cover.Transform.Parent?.Name}");
                }
            }
        }
        Assert.True(covered.Count == 0, string.Join("\n", covered));

        static bool Covers(MeshRenderer part, Vector3 print, Vector3 spot) =>
            new Sightline(print + spot.WithY(0.4f), print + spot.WithY(0.05f)).IsBlockedBy(part, out _);
    }

    /// <summary>
    /// Where there is no space, the player character stands in front of the vase, and the player does not see what is
    /// broken.
    /// </summary>
    [Theory, InlineData("SaltmereBay"), InlineData("Beach"), InlineData("Garden"), InlineData("NimbrelHeights")]
    public void Player_character_has_space_beside_the_owner_of_a_vase(string stageName)
    {
        using var play = new Play();
        Objects.Copy(Resources.Load<SceneObject>($"Scenery/{stageName}/Ways")!);
        Assert.NotEmpty(Layouts.LoadAll(play, stageName));
        var character = Objects.New("Character").Add<Navigator>();
        character.Length = 1.3f;
        play.Step();
        foreach (var set in Resources.Load<FollowPathData>($"Skills/Hoofprints/{stageName}")!.PathSets!)
        {
            Vector3 vase = set!.StartingIndicator1, owner = set.StartingIndicator2;
            character.Warp(owner);
            float side = owner.X > vase.X ? 1.7f : -1.7f;
            Assert.True(character.FindSpaceAt(owner + new Vector3(side, 0, -0.55f), owner, out _), $"{owner}");
        }
    }

    [Fact]
    public void Trails_and_gather_missions_ignore_the_letter_case_of_stage_names()
    {
        using var play = new Play();
        Assert.True(GatherService.HasMissionsAt("nimbrelheights"));
        var rescue = new CritterRescueActivityManager("BEACH");
        Assert.NotNull(rescue.FollowPath);
        rescue.CleanupActivity();
    }

    private static void Follow(Play play, Navigator walker, string name, List<Vector3> checkpoints)
    {
        var position = walker.NextPosition;
        float time = 0, pathLength = 0;
        float minPathLength = Vector3.Distance(position, checkpoints[0])
            + checkpoints.Skip(1).Zip(checkpoints, Vector3.Distance).Sum();
        for (int next = 0; next < checkpoints.Count; next++)
        {
            walker.Destination = checkpoints[next];
            for (; Vector3.Distance(position.WithY(0), checkpoints[next]) > ArrivalDistance; time += 0.05f)
            {
                Assert.True(time < Timeout, $"{name}: the walker did not get from {position} to checkpoint {next} at {checkpoints[next]} in time");
                play.Step(1, 0.05f);
                pathLength += Vector3.Distance(position, walker.NextPosition);
                position = walker.NextPosition;
            }
        }
        Assert.True(pathLength < minPathLength + MaxDetour, $"{name}: the walker needed {pathLength:0.0} m instead of {minPathLength:0.0} m");
    }
}
