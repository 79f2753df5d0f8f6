using Kestry.Characters;
using Kestry.Core;
using Kestry.Proxies;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Minigames.Bubbles;
using Kestry.Vellox.Props;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Tests;

/// <summary>Tests whether characters can walk everywhere in the stages, some of which have narrow paths.</summary>
[Trait("Process", "2")]
public sealed class PathTests
{
    [Theory]
    [InlineData("Garden", "Wrenna"), InlineData("Garden", "Garrow")]
    [InlineData("NimbrelHeights", "Wrenna"), InlineData("NimbrelHeights", "Garrow")]
    public void Smallest_and_largest_characters_can_reach_every_NPC_destination(string location, string characterID)
    {
        using var play = new Play();
        play.StartIn(location, characterID);
        var character = CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
        var navigator = character.GetCachedComponent<ICharacterNavigator>()!;
        var spots = Objects.Find("Stroll")!.Transform;

        var missed = new List<string>();
        for (int i = 0; i < spots.ChildCount; i++)
        {
            var spot = spots.Child(i).Position;
            navigator.SetDestination(spot, overrideControlLock: true);
            for (int frame = 0; frame < 1200 && !HasArrived(); frame++)
            {
                // A quest giver may have stopped the character.
                if (navigator.Agent is { HasPath: false }) navigator.SetDestination(spot, overrideControlLock: true);
                play.Step(delta: 1 / 30f);
            }
            if (!HasArrived()) missed.Add($"{navigator.Agent!.Transform.Position} instead of {spot}");

            // An NPC may be standing there.
            bool HasArrived() => (navigator.Agent!.Transform.Position - spot).WithY(0).Length() < 1.5f;
        }
        Assert.Empty(missed);
    }

    /// <summary>
    /// The height of a character is that of the ground below it. If flowers were part of the ground mesh, the character
    /// would hop from one to the next.
    /// </summary>
    [Theory, MemberData(nameof(Game.OutdoorLocations), MemberType = typeof(Game))]
    public void Walkable_ground_has_no_small_bumps(string location)
    {
        // Metres; the posts at the edge of bridges are higher, and do not count as bumps.
        const float GridSize = 0.15f, MinBumpHeight = 0.12f, MaxBumpHeight = 0.4f;
        const int NeighbourDistance = 2, GridRadius = 170;  // grid points
        using var play = new Play();
        play.StartIn(location);
        var proxies = Objects.FindActive<ObjectProxy>();    // the ground is only loaded near the player character
        foreach (var proxy in proxies)
        {
            proxy.IsProbeExempt = true;
            proxy.LoadAssets();
            proxy.Activate();
        }
        play.StepUntil(() => Array.TrueForAll(proxies, static proxy => proxy == null || proxy.IsActive), seconds: 30);

        var heights = new float[GridRadius * 2 + 1, GridRadius * 2 + 1];
        for (int i = 0; i <= GridRadius * 2; i++)
            for (int j = 0; j <= GridRadius * 2; j++)
            {
                var ray = new Ray(PointAt(i, j) with { Y = 20 }, -Vector3.UnitY);
                bool hasGround = Physics.Raycast(ray, out var hit, 40, Layers.Mask("Terrain"), TriggerMode.Ignore);
                heights[i, j] = hasGround ? hit.Point.Y : float.NaN;
            }
        var bumps = new List<string>();
        for (int i = NeighbourDistance; i <= GridRadius * 2 - NeighbourDistance; i++)
            for (int j = NeighbourDistance; j <= GridRadius * 2 - NeighbourDistance; j++)
            {
                int lower = 0;
                for (int side = -NeighbourDistance; side <= NeighbourDistance; side += NeighbourDistance)
                    for (int ahead = -NeighbourDistance; ahead <= NeighbourDistance; ahead += NeighbourDistance)
                        if (heights[i, j] - heights[i + side, j + ahead] is > MinBumpHeight and < MaxBumpHeight)
                            lower++;
                if (lower < 7) continue;
                var ground = PointAt(i, j) with { Y = heights[i, j] };
                if (Navigation.Nearest(ground, 0.01f, Navigation.AllAreas, out _))
                    bumps.Add($"{PointAt(i, j)} {heights[i, j]:0.00}");
            }
        Assert.Empty(bumps);

        static Vector3 PointAt(int i, int j) => new((i - GridRadius) * GridSize, 0, (j - GridRadius) * GridSize);
    }

    /// <summary>
    /// The camera does not show everything in front of a stage, so a character at the front edge could be out of view.
    /// </summary>
    [Fact]
    public void Character_is_visible_at_the_front_edge_of_each_stage()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        var characters = CoreServices.Get<ICharactersService>()!;
        foreach (var location in (string[])["SaltmereBay", "Beach", "Garden", "NimbrelHeights"])
        {
            if (location != "SaltmereBay") play.Travel(location);
            play.StepUntil(() => characters.ActiveCharacter is not null);
            var character = characters.ActiveCharacter!;
            for (int x = -20; x <= 22; x += 6)
            {
                int z = -30;
                while (z < 0 && !Navigation.Nearest(new(x, 0, z), 0.6f, Navigation.AllAreas, out _)) z++;
                if (z == 0) continue;
                var position = new Vector3(x, 0, z);
                var exits = Objects.FindActive<StageHotspot>();
                if (Array.Exists(exits, exit => Vector3.Distance(exit.Transform.Position, position) < 6)) continue;
                character.GetCachedComponent<ICharacterNavigator>()!.SetPosition(position);
                play.StepFor(2, 0.1f);
                var onScreen = Camera.Main!.WorldToScreen(character.SceneObject!.Transform.Position);
                Assert.True(onScreen.Y > 20, $"{location}: {x},{z}");
            }
        }
    }

    /// <summary>The camera stops near the sides of a stage, because there is no scenery outside.</summary>
    /// <remarks>A character at the edge must still be near the middle of the screen.</remarks>
    [Theory, MemberData(nameof(Game.OutdoorLocations), MemberType = typeof(Game))]
    public void Character_is_near_the_middle_of_the_screen_at_the_side_edges_of_a_stage(string location)
    {
        using var play = new Play();
        play.StartIn(location, "Tansy");
        Objects.FindActive<CloserLook>().Single().Enabled = false;
        foreach (var exit in Objects.FindActive<StageHotspot>()) Objects.Destroy(exit.Object);
        // NPCs and bubble machines show their activities with cameras of their own.
        foreach (var npc in Objects.FindActive<TrotlingProxy>()) Objects.Destroy(npc.Object);
        foreach (var machine in Objects.FindActive<BubbleMakerProxy>()) Objects.Destroy(machine.Object);
        var character = CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
        var failures = new List<string>();
        for (int z = -18; z <= 18; z += 4)
            foreach (int side in (int[])[-1, 1])
            {
                float x = 23 * side;
                while (x * side > 0 && !Navigation.Nearest(new(x, 0, z), 0.3f, Navigation.AllAreas, out _)) x -= side;
                if (x == 0) continue;
                character.GetCachedComponent<ICharacterNavigator>()!.SetPosition(new(x, 0, z));
                play.StepFor(2, 0.1f);
                float screenX = Camera.Main!.WorldToViewport(character.SceneObject!.Transform.Position).X;
                if (screenX is < 0.3f or > 0.7f) failures.Add($"{x},{z}: {screenX:0.00}");
            }
        Assert.Empty(failures);
    }

    [Theory, InlineData("SaltmereBay", "SaltmereBay"), InlineData("Beach", "Beach"), InlineData("Garden", "Garden"), InlineData("NimbrelHeights", "Heights")]
    public void Every_seat_can_be_reached(string location, string propFolder)
    {
        using var play = new Play();
        var paths = Objects.Copy(Resources.Load<SceneObject>($"Scenery/{location}/Ways")!).Transform;
        var walker = Objects.New("Walker").Add<Navigator>();
        walker.Transform.Position = paths.Find("SpawnPoints")!.Child(0).Position;
        play.Step();

        var (route, seats) = (new NavigationPath(), Seats(location, propFolder));
        Assert.NotEmpty(seats);
        Assert.DoesNotContain(seats, seat =>
        {
            if (!walker.ComputePath(seat.PositionInFront, route)) return true;
            return (route.Corners[^1] - seat.PositionInFront).WithY(0).Length() > 0.2f;
        });
    }

    /// <summary>Quest givers stop a player character that comes near.</summary>
    /// <remarks>That must not happen each time the character is sent to a seat.</remarks>
    [Theory, InlineData("SaltmereBay", "SaltmereBay"), InlineData("Beach", "Beach"), InlineData("Garden", "Garden"), InlineData("NimbrelHeights", "Heights")]
    public void No_quest_giver_stands_on_the_path_to_a_seat(string location, string propFolder)
    {
        const float StopDistance = 1.6f;
        using var play = new Play();
        var paths = Objects.Copy(Resources.Load<SceneObject>($"Scenery/{location}/Ways")!).Transform;
        var walker = Objects.New("Walker").Add<Navigator>();
        play.Step();

        FollowPathData[] trails =
        [
            Resources.Load<TansySkillFollowPathData>("Skills/Hoofprints/" + location)!,
            Resources.Load<CritterRescueFollowPathData>("Critters/Trails/" + location)!
        ];
        Vector3[] questGivers =
        [
            .. trails.SelectMany(static trail => trail.PathSets!).Select(static start => start!.StartingIndicator2),
            .. Resources.Load<TreasureHuntData>("Quests/Hunts/" + location)!.TreasureHuntSpawnDatas!.Select(static giver => giver.TrotlingSpawnPosition)
        ];
        var (route, blockedSeats) = (new NavigationPath(), new List<string>());
        var starts = paths.FindBelow("Stroll")!.Children.Select(static spot => spot.Position).ToArray();
        foreach (var (seat, positionInFront) in Seats(location, propFolder))
            foreach (var questGiver in questGivers)
            {
                int times = starts.Count(spot =>
                {
                    walker.Transform.Position = spot;
                    return walker.ComputePath(positionInFront, route) && DistanceTo(route, questGiver) < StopDistance;
                });
                if (times > starts.Length / 2) blockedSeats.Add($"{seat}: quest giver at {questGiver}");
            }
        Assert.Empty(blockedSeats);

        static float DistanceTo(NavigationPath route, Vector3 point) =>
            Enumerable.Range(1, route.Corners.Count - 1).Min(i =>
            {
                var start = route.Corners[i - 1].WithY(0);
                var segment = (route.Corners[i] - route.Corners[i - 1]).WithY(0);
                if (segment == Vector3.Zero) return Vector3.Distance(start, point);
                float fraction = Math.Clamp(Vector3.Dot(point - start, segment) / segment.LengthSquared(), 0, 1);
                return Vector3.Distance(start + segment * fraction, point);
            });
    }

    /// <summary>
    /// Returns the seats of a location, each with the position in front of it from which a character sits down.
    /// </summary>
    private static List<(string Name, Vector3 PositionInFront)> Seats(string location, string propFolder)
    {
        var seats = new List<(string, Vector3)>();
        foreach (var prop in Resources.Load<SceneObject>($"Scenery/{location}/Things")!.Transform.Children)
        {
            var name = prop.Name.TrimEnd([.. "0123456789"]);
            var template = Resources.Load<SceneObject>($"Props/{propFolder}/{name}") ?? Resources.Load<SceneObject>("Props/" + name);
            if (template?.Get<CharacterAnchorHotspotProp>() is null) continue;
            var positionInFront = template.Transform.Find("Before")!.LocalPosition;
            seats.Add((prop.Name, prop.ToWorld(positionInFront)));
        }
        return seats;
    }

    /// <summary>Each bridge is two metres wide, between ropes.</summary>
    [Theory, InlineData("Bridge1"), InlineData("Bridge2"), InlineData("Bridge3"), InlineData("Bridge4")]
    public void Two_characters_can_pass_each_other_on_a_bridge(string name)
    {
        using var play = new Play();
        play.Load("NimbrelHeightsScenery");
        var bridge = Objects.Find(name)!.Transform;
        Vector3[] ends = [bridge.ToWorld(new(0, 0, -4)), bridge.ToWorld(new(0, 0, 4))];
        var walkers = ends.Select(end =>
        {
            var walker = Objects.New("Walker").Add<Navigator>();
            walker.Transform.Position = end;
            return walker;
        }).ToArray();
        play.Step();
        (walkers[0].Destination, walkers[1].Destination) = (ends[1], ends[0]);
        play.StepUntil(() => Near(walkers[0], ends[1]) && Near(walkers[1], ends[0]), seconds: 12);

        static bool Near(Navigator walker, Vector3 goal) => (walker.Transform.Position - goal).WithY(0).Length() < 0.4f;
    }
}
