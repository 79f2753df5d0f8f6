using Kestry.Proxies;
using Kestry.Splines;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Props;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Tests;

public sealed class PlacesTests
{
    private const float HalfOfWay = 0.55f;                  // metres; nobody is stuck in it, and a finger finds the ground

    /// <summary>Of each place that says where one can walk.</summary>
    public static TheoryData<string> Ways => [.. Files.All.Where(file => file.Path.EndsWith("/Ways", StringComparison.Ordinal)).Select(file => file.Path)];

    [Theory, MemberData(nameof(Ways))]
    public void Whoever_arrives_can_walk_wherever_there_is_something_to_do(string path)
    {
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>(path)!).Transform;
        var arrivals = Below(ways, "SpawnPoints");
        var walker = Objects.New("Walker").Add<Navigator>();
        walker.Transform.Position = arrivals[0].Position;
        play.Step();

        var route = new NavigationPath();
        var unreachable = arrivals.Concat(Below(ways, "WaysOut")).Concat(Below(ways, "Stroll"))
            .Where(spot => !walker.ComputePath(spot.Position, route) || route.Status != PathStatus.Complete || Vector3.Distance(route.Corners[^1], spot.Position) > 0.3f);
        Assert.Empty(unreachable.Select(spot => $"{spot.Parent!.Name}/{spot.Name}"));
    }

    /// <summary>What stands about, to be touched or carried, leaves wide ways to all spots of a place.</summary>
    [Theory, InlineData("SaltmereBay"), InlineData("Beach")]
    public void Things_close_no_way(string place)
    {
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>($"Scenery/{place}/Ways")!).Transform;
        ways.Object.Get<NavigationMesh>()!.WalkerRadius = HalfOfWay;
        var walker = Objects.New("Walker").Add<Navigator>();
        walker.Transform.Position = Below(ways, "SpawnPoints")[0].Position;
        play.Step();
        var open = Spots().Where(IsReached).ToList();

        SetOut(place, play);
        Assert.Equal("", string.Join(" ", open.Where(spot => !IsReached(spot)).Select(static spot => $"{spot.X},{spot.Z}")));

        IEnumerable<Vector3> Spots()
        {
            for (int x = -24; x <= 24; x++)
                for (int z = -20; z <= 20; z++) yield return new(x, 0, z);
        }

        bool IsReached(Vector3 spot)
        {
            var route = new NavigationPath();
            return Navigation.Nearest(spot, 0.1f, Navigation.AllAreas, out _) && walker.ComputePath(spot, route) && Vector3.Distance(route.Corners[^1], spot) < 1.2f;     // something may stand right there
        }
    }

    /// <summary>It is taken from 1.25 m, and closes no road meanwhile.</summary>
    [Theory, MemberData(nameof(Game.PlacesOutdoors), MemberType = typeof(Game))]
    public void From_everywhere_a_way_leads_to_what_was_lost(string place)
    {
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>($"Scenery/{place}/Ways")!).Transform;
        var walker = Objects.New("Walker").Add<Navigator>();
        play.Step();
        SetOut(place, play);
        var (route, missed) = (new NavigationPath(), new List<string>());
        foreach (var spot in Resources.Load<TreasureHuntData>("Quests/Hunts/" + place)!.TreasureHuntSpawnDatas!.SelectMany(static giver => giver.TreasureHuntItemSpawnDatas!).Select(static item => item.ItemSpawnPosition).Distinct())
        {
            var thing = Objects.Copy(Resources.Load<SceneObject>("Quests/Lost/Teapot")!);
            thing.Transform.Position = spot;
            play.Step();
            for (int x = -8; x <= 8; x += 2)
                for (int z = -8; z <= 8; z += 2)
                {
                    walker.Warp(spot + new Vector3(x, 0, z));
                    if (!walker.ComputePath(spot, route) || (route.Corners[^1] - spot).WithY(0).Length() > 1.25f) missed.Add($"{spot.X},{spot.Z} from {walker.Transform.Position.X:0.0},{walker.Transform.Position.Z:0.0}");
                }
            walker.Warp(Below(ways, "SpawnPoints")[0].Position);
            foreach (var road in Below(ways, "WaysOut"))
                if (!walker.ComputePath(road.Position, route) || route.Status != PathStatus.Complete) missed.Add($"{spot.X},{spot.Z} closes the way to {road.Name}");
            Objects.Destroy(thing);
        }
        Assert.True(missed.Count == 0, string.Join("\n", missed.Distinct()));
    }

    /// <summary>A flag hangs beside its pole, and a surfboard leans.</summary>
    [Theory, MemberData(nameof(Game.PlacesOutdoors), MemberType = typeof(Game))]
    public void Nobody_walks_through_a_post(string place)
    {
        using var play = new Play();
        Objects.Copy(Resources.Load<SceneObject>($"Scenery/{place}/Ways")!);
        var posts = SetOut(place, play).Select(static thing => (thing.Name, At: thing.Transform.Position, Shape: ShapeOf(thing))).Where(static thing => thing.Shape is { Size: { X: < 1.2f, Y: > 1.2f, Z: < 1.2f }, Min.Y: < 0.1f }).ToList();
        Assert.True(posts.Count > 5);
        Assert.Empty(posts.Where(static post => IsFree(post.At) && IsFree(post.Shape.Center)).Select(static post => $"{post.Name} at {post.At}"));

        static Box ShapeOf(SceneObject thing) => thing.AllInChildren<MeshRenderer>().Select(static part => part.WorldBounds).DefaultIfEmpty().Aggregate(static (all, part) => all.Including(part));
        static bool IsFree(Vector3 spot) => Navigation.Nearest(spot.WithY(0), 0.05f, Navigation.AllAreas, out _);
    }

    private static List<SceneObject> SetOut(string place, Play play)
    {
        var standing = Objects.Copy(Resources.Load<SceneObject>($"Scenery/{place}/Things")!).AllInChildren<ObjectProxy>().Select(static proxy => proxy.AssetReference!.Instantiate(proxy.Transform)).ToList();
        play.StepUntil(() => standing.TrueForAll(static thing => thing.IsDone));
        foreach (var thing in standing) thing.Result!.SetActive(true);
        play.Step();
        return [.. standing.Select(static thing => thing.Result!)];
    }

    /// <summary>Who has lost something stops whoever comes nearer than 1.6 m: nobody who is only on the way out should.</summary>
    [Theory, MemberData(nameof(Ways))]
    public void Nobody_is_asked_for_help_on_the_way_through(string path)
    {
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>(path)!).Transform;
        var givers = Resources.Load<TreasureHuntData>($"Quests/Hunts/{path.Split('/')[^2]}")!.TreasureHuntSpawnDatas!.Select(static spot => spot.TrotlingSpawnPosition).ToList();
        List<Transform> ends = [.. Below(ways, "SpawnPoints"), .. Below(ways, "WaysOut")];
        var walker = Objects.New("Walker").Add<Navigator>();
        play.Step();

        var caught = new HashSet<string>();
        var route = new NavigationPath();
        foreach (var from in ends)
        {
            walker.Warp(from.Position);
            foreach (var to in ends)
                if (to != from && walker.ComputePath(to.Position, route))
                    foreach (var giver in givers)
                        if (Gap(route, giver) < 1.6f) caught.Add($"{giver} on the way from {from.Name} to {to.Name}");
        }
        Assert.Empty(caught);
    }

    [Fact]
    public void Nobody_asks_a_new_child_for_help_between_the_first_trail_and_her_room()
    {
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>("Scenery/SaltmereBay/Ways")!).Transform;
        var child = Objects.New("Child").Add<Navigator>();
        child.Transform.Position = Resources.Load<SplineAsset>("Skills/Hoofprints/FirstVisit/1a")!.GetPoint(1).Position;
        play.Step();
        var route = new NavigationPath();
        Assert.True(child.ComputePath(ways.FindBelow("CrystalLumenhall")!.Position, route));
        var waiting = Resources.Load<TreasureHuntData>("Quests/Hunts/SaltmereBay")!.TreasureHuntSpawnDatas!.Select(static giver => giver.TrotlingSpawnPosition)
            .Concat(Resources.Load<FollowPathData>("Skills/Hoofprints/SaltmereBay")!.PathSets!.Select(static start => start!.StartingIndicator2));
        Assert.DoesNotContain(waiting, who => Gap(route, who) < 2);
    }

    /// <summary>Whoever comes home from the sky would be back there after three steps.</summary>
    [Theory, MemberData(nameof(Ways))]
    public void No_way_from_here_to_there_leads_through_a_gate(string path)
    {
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>(path)!).Transform;
        var place = path.Split('/')[^2];
        SetOut(place, play);
        var walker = Objects.New("Walker").Add<Navigator>();
        play.Step();
        var givers = Resources.Load<TreasureHuntData>("Quests/Hunts/" + place)!.TreasureHuntSpawnDatas!;
        Vector3[] spots = [.. Below(ways, "SpawnPoints").Concat(Below(ways, "Stroll")).Select(static spot => spot.Position), .. givers.Select(static giver => giver.TrotlingSpawnPosition), .. givers.SelectMany(static giver => giver.TreasureHuntItemSpawnDatas!).Select(static item => item.ItemSpawnPosition)];
        var gates = ways.Find("WaysOut")!.Object.AllInChildren<StageHotspot>(inactive: true);

        var (route, caught) = (new NavigationPath(), new HashSet<string>());
        foreach (var from in spots)
        {
            walker.Warp(from);
            foreach (var to in spots)
                if (to != from && walker.ComputePath(to, route))
                    foreach (var gate in gates)
                        if (Gap(route, gate.Transform.Position) < gate.StartVolume.Range) caught.Add($"{gate.Name} on the way from {from} to {to}");
        }
        Assert.Empty(caught);
    }

    /// <summary>Who strolls keeps off a trail, but who has come to the market stays.</summary>
    [Fact]
    public void Nobody_at_the_market_stands_on_a_trail()
    {
        using var play = new Play();
        var steps = ((string[])["Skills/Hoofprints/SaltmereBay/", "Critters/Trails/SaltmereBay/"]).SelectMany(Files.Below).Select(static trail => Resources.Load<SplineAsset>(trail.Path)!)
            .SelectMany(static trail => Enumerable.Range(0, 101).Select(i => trail.GetPoint(i / 100f).Position)).ToArray();
        var people = ((string[])["MarketMorning", "MarketChat"]).SelectMany(static day => Resources.Load<SceneObject>("Layouts/" + day)!.AllInChildren<NPCSpawnPoint>(inactive: true)).ToArray();
        Assert.Equal(8, people.Length);
        Assert.DoesNotContain(people, who => Array.Exists(steps, step => Vector3.Distance(step, who.Transform.Position) < 1));
    }

    private static float Gap(NavigationPath route, Vector3 point) => Enumerable.Range(1, route.Corners.Count - 1).Min(i =>
    {
        var (way, aside) = ((route.Corners[i] - route.Corners[i - 1]).WithY(0), (point - route.Corners[i - 1]).WithY(0));
        return (aside - way * Math.Clamp(Vector3.Dot(aside, way) / Math.Max(way.LengthSquared(), 1e-6f), 0, 1)).Length();
    });

    private static List<Transform> Below(Transform ways, string name)
    {
        var group = ways.Find(name)!;
        return [.. Enumerable.Range(0, group.ChildCount).Select(group.Child)];
    }
}
