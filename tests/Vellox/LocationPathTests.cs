using Kestry.Proxies;
using Kestry.Splines;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Minigames.Bubbles;
using Kestry.Vellox.Props;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Tests;

public sealed class LocationPathTests
{
    // Metres; wide enough for characters not to get stuck, and for touches to reach the ground.
    private const float MinPathRadius = 0.55f;

    /// <summary>The content paths of the templates that define where characters can walk.</summary>
    /// <remarks>Each location has one such template.</remarks>
    public static TheoryData<string> Ways =>
        [.. Files.All.Select(file => file.Path).Where(path => path.EndsWith("/Ways", StringComparison.Ordinal))];

    [Theory, MemberData(nameof(Ways))]
    public void All_exits_and_NPC_destinations_are_reachable_from_the_spawn_point(string path)
    {
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>(path)!).Transform;
        var arrivals = GetChildren(ways, "SpawnPoints");
        var walker = Objects.New("Walker").Add<Navigator>();
        walker.Transform.Position = arrivals[0].Position;
        play.Step();

        var route = new NavigationPath();
        var spots = arrivals.Concat(GetChildren(ways, "WaysOut")).Concat(GetChildren(ways, "Stroll"));
        Assert.Empty(spots.Where(IsUnreachable).Select(spot => $"{spot.Parent!.Name}/{spot.Name}"));

        bool IsUnreachable(Transform spot)
        {
            if (!walker.ComputePath(spot.Position, route) || route.Status != PathStatus.Complete) return true;
            return Vector3.Distance(route.Corners[^1], spot.Position) > 0.3f;
        }
    }

    /// <summary>Props may not make a path too narrow.</summary>
    /// <remarks>All positions that can be reached without them must still be reachable.</remarks>
    [Theory, InlineData("SaltmereBay"), InlineData("Beach")]
    public void Props_do_not_make_any_position_of_a_location_unreachable(string location)
    {
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>($"Scenery/{location}/Ways")!).Transform;
        ways.Object.Get<NavigationMesh>()!.WalkerRadius = MinPathRadius;
        var walker = Objects.New("Walker").Add<Navigator>();
        walker.Transform.Position = GetChildren(ways, "SpawnPoints")[0].Position;
        play.Step();
        var open = GetPositions().Where(IsReachable).ToList();

        AddProps(location, play);
        var blocked = open.Where(position => !IsReachable(position));
        Assert.Equal("", string.Join(" ", blocked.Select(static position => $"{position.X},{position.Z}")));

        IEnumerable<Vector3> GetPositions()
        {
            for (int x = -24; x <= 24; x++)
                for (int z = -20; z <= 20; z++) yield return new(x, 0, z);
        }

        bool IsReachable(Vector3 position)
        {
            var route = new NavigationPath();
            if (!Navigation.Nearest(position, 0.1f, Navigation.AllAreas, out _)) return false;
            // A prop may be exactly at the destination.
            return walker.ComputePath(position, route) && Vector3.Distance(route.Corners[^1], position) < 1.2f;
        }
    }

    /// <summary>
    /// Characters pick up an item from a distance of 1.25 m. Before they are that close, the item must not block their
    /// path to an exit. An item that nobody is looking for stays where it is, so it must not block a gap between two
    /// houses either.
    /// </summary>
    [Theory, MemberData(nameof(Game.OutdoorLocations), MemberType = typeof(Game))]
    public void Lost_items_are_reachable_from_all_sides_and_block_no_exit(string location)
    {
        const float MaxDetour = 2;                          // metres
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>($"Scenery/{location}/Ways")!).Transform;
        var walker = Objects.New("Walker").Add<Navigator>();
        play.Step();
        AddProps(location, play);
        var (route, problems) = (new NavigationPath(), new List<string>());
        var givers = Resources.Load<TreasureHuntData>("Quests/Hunts/" + location)!.TreasureHuntSpawnDatas!;
        var items = givers.SelectMany(static giver => giver.TreasureHuntItemSpawnDatas!);
        foreach (var itemPosition in items.Select(static item => item.ItemSpawnPosition).Distinct())
        {
            var item = Objects.Copy(Resources.Load<SceneObject>("Quests/Lost/Teapot")!);
            item.Transform.Position = itemPosition;
            play.Step();
            for (int x = -8; x <= 8; x += 2)
                for (int z = -8; z <= 8; z += 2)
                {
                    walker.Warp(itemPosition + new Vector3(x, 0, z));
                    var start = walker.Transform.Position;
                    bool isBlocked = !walker.ComputePath(itemPosition, route)
                        || (route.Corners[^1] - itemPosition).WithY(0).Length() > 1.25f;
                    if (isBlocked) problems.Add($"{itemPosition.X},{itemPosition.Z} from {start.X:0.0},{start.Z:0.0}");
                }
            foreach (var side in (Vector3[])[new(1.5f, 0, 0), new(0, 0, 1.5f)])
                if (MeasureDetour(itemPosition - side, itemPosition + side) > MaxDetour)
                    problems.Add($"{itemPosition.X},{itemPosition.Z} blocks a narrow path");
            walker.Warp(GetChildren(ways, "SpawnPoints")[0].Position);
            foreach (var exit in GetChildren(ways, "WaysOut"))
                if (!walker.ComputePath(exit.Position, route) || route.Status != PathStatus.Complete)
                    problems.Add($"{itemPosition.X},{itemPosition.Z} blocks the path to {exit.Name}");
            Objects.Destroy(item);
        }
        Assert.True(problems.Count == 0, string.Join("\n", problems.Distinct()));

        float MeasureDetour(Vector3 from, Vector3 to)
        {
            if (!IsGround(from) || !IsGround(to)) return 0;
            walker.Warp(from);
            if (!walker.ComputePath(to, route)) return float.PositiveInfinity;
            float length = route.Corners.Zip(route.Corners.Skip(1), Vector3.Distance).Sum();
            return length - Vector3.Distance(from, to);
        }

        static bool IsGround(Vector3 position) => Navigation.Nearest(position, 0.3f, Navigation.AllAreas, out _);
    }

    /// <summary>
    /// Posts are tall, narrow props. A post must block the navigation mesh at its position or at the centre of its
    /// bounds. The two differ if a flag hangs beside the pole, or if a surfboard leans against something.
    /// </summary>
    [Theory, MemberData(nameof(Game.OutdoorLocations), MemberType = typeof(Game))]
    public void Characters_cannot_walk_through_posts(string location)
    {
        using var play = new Play();
        Objects.Copy(Resources.Load<SceneObject>($"Scenery/{location}/Ways")!);
        var props = AddProps(location, play)
            .Select(static prop => (prop.Name, At: prop.Transform.Position, Shape: ShapeOf(prop)));
        var posts = props.Where(static prop => IsPost(prop.Shape)).ToList();
        Assert.True(posts.Count > 5);
        var open = posts.Where(static post => IsFree(post.At) && IsFree(post.Shape.Center));
        Assert.Empty(open.Select(static post => $"{post.Name} at {post.At}"));

        static Box ShapeOf(SceneObject prop)
        {
            var parts = prop.AllInChildren<MeshRenderer>().Select(static part => part.WorldBounds);
            return parts.DefaultIfEmpty().Aggregate(static (all, part) => all.Including(part));
        }

        static bool IsPost(Box shape) => shape is { Size: { X: < 1.2f, Y: > 1.2f, Z: < 1.2f }, Min.Y: < 0.1f };
        static bool IsFree(Vector3 position) =>
            Navigation.Nearest(position.WithY(0), 0.05f, Navigation.AllAreas, out _);
    }

    private static List<SceneObject> AddProps(string location, Play play)
    {
        var things = Objects.Copy(Resources.Load<SceneObject>($"Scenery/{location}/Things")!);
        var proxies = things.AllInChildren<ObjectProxy>();
        var props = proxies.Select(static proxy => proxy.AssetReference!.Instantiate(proxy.Transform)).ToList();
        play.StepUntil(() => props.TrueForAll(static prop => prop.IsDone));
        foreach (var prop in props) prop.Result!.SetActive(true);
        play.Step();
        return [.. props.Select(static prop => prop.Result!)];
    }

    /// <summary>Quest givers stop each character that comes closer than 1.6 m.</summary>
    /// <remarks>This must not happen to players who only want to leave.</remarks>
    [Theory, MemberData(nameof(Ways))]
    public void Paths_between_spawn_points_and_exits_avoid_quest_givers(string path)
    {
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>(path)!).Transform;
        var hunts = Resources.Load<TreasureHuntData>($"Quests/Hunts/{path.Split('/')[^2]}")!.TreasureHuntSpawnDatas!;
        var givers = hunts.Select(static spot => spot.TrotlingSpawnPosition).ToList();
        List<Transform> ends = [.. GetChildren(ways, "SpawnPoints"), .. GetChildren(ways, "WaysOut")];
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
                        if (GetDistance(route, giver) < 1.6f) caught.Add($"{giver} on the path from {from.Name} to {to.Name}");
        }
        Assert.Empty(caught);
    }

    [Fact]
    public void Path_from_the_tutorial_trail_to_the_palace_avoids_quest_givers()
    {
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>("Scenery/SaltmereBay/Ways")!).Transform;
        var character = Objects.New("Child").Add<Navigator>();
        character.Transform.Position = Resources.Load<SplineAsset>("Skills/Hoofprints/FirstVisit/1a")!.GetPoint(1).Position;
        play.Step();
        var route = new NavigationPath();
        Assert.True(character.ComputePath(ways.FindBelow("CrystalLumenhall")!.Position, route));
        var givers = Resources.Load<TreasureHuntData>("Quests/Hunts/SaltmereBay")!.TreasureHuntSpawnDatas!;
        var trails = Resources.Load<FollowPathData>("Skills/Hoofprints/SaltmereBay")!.PathSets!;
        var waiting = givers.Select(static giver => giver.TrotlingSpawnPosition)
            .Concat(trails.Select(static start => start!.StartingIndicator2));
        Assert.DoesNotContain(waiting, npc => GetDistance(route, npc) < 2);
    }

    /// <summary>
    /// A character that runs into an exit leaves the location. In the town, characters from Nimbrel Heights once ran
    /// back into the exit after three steps.
    /// </summary>
    [Theory, MemberData(nameof(Ways))]
    public void Paths_within_a_location_avoid_its_exits(string path)
    {
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>(path)!).Transform;
        var location = path.Split('/')[^2];
        AddProps(location, play);
        var walker = Objects.New("Walker").Add<Navigator>();
        play.Step();
        var givers = Resources.Load<TreasureHuntData>("Quests/Hunts/" + location)!.TreasureHuntSpawnDatas!;
        var items = givers.SelectMany(static giver => giver.TreasureHuntItemSpawnDatas!);
        Vector3[] spots =
        [
            .. GetChildren(ways, "SpawnPoints").Concat(GetChildren(ways, "Stroll")).Select(static spot => spot.Position),
            .. givers.Select(static giver => giver.TrotlingSpawnPosition),
            .. items.Select(static item => item.ItemSpawnPosition)
        ];
        var exits = ways.Find("WaysOut")!.Object.AllInChildren<StageHotspot>(inactive: true);

        var (route, caught) = (new NavigationPath(), new HashSet<string>());
        foreach (var from in spots)
        {
            walker.Warp(from);
            foreach (var to in spots)
                if (to != from && walker.ComputePath(to, route))
                    foreach (var exit in exits)
                        if (GetDistance(route, exit.Transform.Position) < exit.StartVolume.Range)
                            caught.Add($"{exit.Name} on the path from {from} to {to}");
        }
        Assert.Empty(caught);
    }

    /// <summary>
    /// A bubble machine starts when a character stops on the ring in front of it. This must not happen to players who
    /// are going somewhere else, such as to an object that only one of the layouts contains.
    /// </summary>
    [Theory, MemberData(nameof(Game.OutdoorLocations), MemberType = typeof(Game))]
    public void Paths_within_a_location_avoid_the_rings_of_bubble_machines(string location)
    {
        using var play = new Play();
        play.StartIn(location);
        var layouts = Layouts.LoadAll(play, location);
        Layouts.LoadAllProxies(play);
        var ways = Objects.Find("Ways")!.Transform;
        var starts = GetChildren(ways, "SpawnPoints").Concat(GetChildren(ways, "Stroll")).Select(static spot => spot.Position).ToArray();
        Vector3[] spots =
        [
            .. starts, .. GetChildren(ways, "WaysOut").Select(static exit => exit.Position), .. layouts.Select(static prop => prop.Transform.Position), .. QuestGivers.In(location).Select(static giver => giver.Spot),
            .. Resources.Load<TreasureHuntData>("Quests/Hunts/" + location)!.TreasureHuntSpawnDatas!.SelectMany(static giver => giver.TreasureHuntItemSpawnDatas!).Select(static item => item.ItemSpawnPosition)
        ];
        var walker = Objects.New("Walker").Add<Navigator>();
        play.Step();

        var (route, caught) = (new NavigationPath(), new HashSet<string>());
        foreach (var ring in Objects.FindActive<BubbleMakerProximityHotspot>())
            foreach (var from in starts)
            {
                walker.Warp(from);
                foreach (var to in spots)
                {
                    if (to == from || !walker.ComputePath(to, route)) continue;
                    var center = ring.Transform.Position;
                    float distance = Math.Min(GetDistance(route, center), Vector3.Distance(to, center));
                    if (distance < ring.EnterVolume.Range) caught.Add($"path to {to}");
                }
            }
        Assert.Empty(caught);
    }

    /// <summary>NPCs that walk around avoid trails.</summary>
    /// <remarks>The NPCs at the market never move, so their positions must be beside the trails.</remarks>
    [Fact]
    public void Market_NPCs_do_not_stand_on_a_trail()
    {
        using var play = new Play();
        string[] folders = ["Skills/Hoofprints/SaltmereBay/", "Critters/Trails/SaltmereBay/"];
        var trails = folders.SelectMany(Files.Below).Select(static trail => Resources.Load<SplineAsset>(trail.Path)!);
        var trailPositions = trails
            .SelectMany(static trail => Enumerable.Range(0, 101).Select(i => trail.GetPoint(i / 100f).Position))
            .ToArray();
        string[] layouts = ["MarketMorning", "MarketChat"];
        var npcs = layouts.Select(static layout => Resources.Load<SceneObject>("Layouts/" + layout)!)
            .SelectMany(static layout => layout.AllInChildren<NPCSpawnPoint>(inactive: true))
            .ToArray();
        Assert.Equal(8, npcs.Length);
        Assert.DoesNotContain(npcs, npc => Array.Exists(trailPositions, trailPosition =>
            Vector3.Distance(trailPosition, npc.Transform.Position) < 1));
    }

    private static float GetDistance(NavigationPath route, Vector3 point) =>
        Enumerable.Range(1, route.Corners.Count - 1).Min(i =>
        {
            var start = route.Corners[i - 1];
            var segment = (route.Corners[i] - start).WithY(0);
            var offset = (point - start).WithY(0);
            float fraction = Vector3.Dot(offset, segment) / Math.Max(segment.LengthSquared(), 1e-6f);
            return (offset - segment * Math.Clamp(fraction, 0, 1)).Length();
        });

    private static List<Transform> GetChildren(Transform ways, string name)
    {
        var group = ways.Find(name)!;
        return [.. Enumerable.Range(0, group.ChildCount).Select(group.Child)];
    }
}
