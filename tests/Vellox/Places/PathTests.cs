using Kestry.Characters;
using Kestry.Core;
using Kestry.Proxies;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Props;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

/// <summary>Who walks about in the places that have narrow ways.</summary>
[Trait("Length", "Long")]
public sealed class PathTests
{
    [Theory]
    [InlineData("Garden", "Wrenna"), InlineData("Garden", "Garrow")]
    [InlineData("NimbrelHeights", "Wrenna"), InlineData("NimbrelHeights", "Garrow")]
    public void The_smallest_and_the_largest_friend_get_everywhere(string place, string name)
    {
        using var play = new Play();
        play.StartIn(place);
        play.Tap(name);
        play.StepUntil(static () => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
        var friend = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!;
        var spots = Objects.Find("Stroll")!.Transform;

        var missed = new List<string>();
        for (int i = 0; i < spots.ChildCount; i++)
        {
            var spot = spots.Child(i).Position;
            friend.SetDestination(spot, overrideControlLock: true);
            for (int frame = 0; frame < 1200 && !IsThere(); frame++)
            {
                if (friend.Agent is { HasPath: false }) friend.SetDestination(spot, overrideControlLock: true);              // somebody has asked for help
                play.Step(delta: 1 / 30f);
            }
            if (!IsThere()) missed.Add($"{friend.Agent!.Transform.Position} for {spot}");

            bool IsThere() => (friend.Agent!.Transform.Position - spot).WithY(0).Length() < 1.5f;     // somebody may stand there
        }
        Assert.Empty(missed);
    }

    /// <summary>Heights come from the ground: who walks through flowers that are part of it hops from one to the next.</summary>
    [Theory, MemberData(nameof(Game.PlacesOutdoors), MemberType = typeof(Game))]
    public void Nobody_steps_onto_a_daisy(string place)
    {
        const float Apart = 0.15f, Step = 0.12f, Post = 0.4f;        // metres; posts stand at the edge of bridges
        const int Around = 2, Half = 170;                   // points
        using var play = new Play();
        play.StartIn(place);
        var things = Objects.FindActive<ObjectProxy>();     // the ground comes when somebody is near
        foreach (var thing in things)
        {
            thing.IsProbeExempt = true;
            thing.LoadAssets();
            thing.Activate();
        }
        play.StepUntil(() => Array.TrueForAll(things, static thing => thing == null || thing.IsActive), seconds: 30);

        var heights = new float[Half * 2 + 1, Half * 2 + 1];
        for (int i = 0; i <= Half * 2; i++)
            for (int j = 0; j <= Half * 2; j++)
                heights[i, j] = Physics.Raycast(new(PointAt(i, j) with { Y = 20 }, -Vector3.UnitY), out var met, 40, Layers.Mask("Terrain"), TriggerMode.Ignore) ? met.Point.Y : float.NaN;
        var bumps = new List<string>();
        for (int i = Around; i <= Half * 2 - Around; i++)
            for (int j = Around; j <= Half * 2 - Around; j++)
            {
                int lower = 0;
                for (int side = -Around; side <= Around; side += Around)
                    for (int ahead = -Around; ahead <= Around; ahead += Around)
                        if (heights[i, j] - heights[i + side, j + ahead] is > Step and < Post) lower++;
                if (lower >= 7 && Navigation.Nearest(PointAt(i, j) with { Y = heights[i, j] }, 0.01f, Navigation.AllAreas, out _)) bumps.Add($"{PointAt(i, j)} {heights[i, j]:0.00}");
            }
        Assert.Empty(bumps);

        static Vector3 PointAt(int i, int j) => new((i - Half) * Apart, 0, (j - Half) * Apart);
    }

    /// <summary>Towards the viewer the picture ends somewhere.</summary>
    [Fact]
    public void Who_walks_along_the_near_edge_of_a_place_is_seen()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        var friends = CoreServices.Get<ICharactersService>()!;
        foreach (var place in (string[])["SaltmereBay", "Beach", "Garden", "NimbrelHeights"])
        {
            if (place != "SaltmereBay") play.Travel(place);
            play.StepUntil(() => friends.ActiveCharacter is not null);
            var friend = friends.ActiveCharacter!;
            for (int x = -20; x <= 22; x += 6)
            {
                int z = -30;
                while (z < 0 && !Navigation.Nearest(new(x, 0, z), 0.6f, Navigation.AllAreas, out _)) z++;
                if (z == 0 || Array.Exists(Objects.FindActive<StageHotspot>(), way => Vector3.Distance(way.Transform.Position, new(x, 0, z)) < 6)) continue;
                friend.GetCachedComponent<ICharacterNavigator>()!.SetPosition(new(x, 0, z));
                play.StepFor(2, 0.1f);
                Assert.True(Camera.Main!.WorldToScreen(friend.SceneObject!.Transform.Position).Y > 20, $"{place}: {x},{z}");
            }
        }
    }

    [Theory, InlineData("Garden", "Garden"), InlineData("NimbrelHeights", "Heights")]
    public void A_friend_can_step_up_to_every_seat(string place, string room)
    {
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>($"Scenery/{place}/Ways")!).Transform;
        var walker = Objects.New("Walker").Add<Navigator>();
        walker.Transform.Position = ways.Find("SpawnPoints")!.Child(0).Position;
        play.Step();

        var (route, seats) = (new NavigationPath(), Seats(place, room));
        Assert.NotEmpty(seats);
        Assert.DoesNotContain(seats, seat => !walker.ComputePath(seat.Before, route) || (route.Corners[^1] - seat.Before).WithY(0).Length() > 0.2f);
    }

    /// <summary>Whoever waits for help stops a friend who comes near: that must not happen each time that one is sent to a seat.</summary>
    [Theory, InlineData("SaltmereBay", "SaltmereBay"), InlineData("Beach", "Beach"), InlineData("Garden", "Garden"), InlineData("NimbrelHeights", "Heights")]
    public void Nobody_waits_on_the_way_to_a_seat(string place, string room)
    {
        const float Reach = 1.6f;
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>($"Scenery/{place}/Ways")!).Transform;
        var walker = Objects.New("Walker").Add<Navigator>();
        play.Step();

        FollowPathData[] trails = [Resources.Load<TansySkillFollowPathData>("Skills/Hoofprints/" + place)!, Resources.Load<CritterRescueFollowPathData>("Critters/Trails/" + place)!];
        Vector3[] waiting =
        [
            .. trails.SelectMany(static trail => trail.PathSets!).Select(static start => start!.StartingIndicator2),
            .. Resources.Load<TreasureHuntData>("Quests/Hunts/" + place)!.TreasureHuntSpawnDatas!.Select(static giver => giver.TrotlingSpawnPosition)
        ];
        var (route, stopped) = (new NavigationPath(), new List<string>());
        var from = ways.FindBelow("Stroll")!.Children.Select(static spot => spot.Position).ToArray();
        foreach (var (seat, before) in Seats(place, room))
            foreach (var one in waiting)
            {
                int times = from.Count(spot =>
                {
                    walker.Transform.Position = spot;
                    return walker.ComputePath(before, route) && Gap(route, one) < Reach;
                });
                if (times > from.Length / 2) stopped.Add($"{seat}: by who waits at {one}");
            }
        Assert.Empty(stopped);

        static float Gap(NavigationPath route, Vector3 point) => Enumerable.Range(1, route.Corners.Count - 1).Min(i =>
        {
            var (start, way) = (route.Corners[i - 1].WithY(0), (route.Corners[i] - route.Corners[i - 1]).WithY(0));
            float share = way == Vector3.Zero ? 0 : Math.Clamp(Vector3.Dot(point - start, way) / way.LengthSquared(), 0, 1);
            return Vector3.Distance(start + way * share, point);
        });
    }

    /// <summary>Each with the spot from which one sits down.</summary>
    private static List<(string Name, Vector3 Before)> Seats(string place, string room)
    {
        var seats = new List<(string, Vector3)>();
        foreach (var thing in Resources.Load<SceneObject>($"Scenery/{place}/Things")!.Transform.Children)
        {
            var name = thing.Name.TrimEnd([.. "0123456789"]);
            var template = Resources.Load<SceneObject>($"Props/{room}/{name}") ?? Resources.Load<SceneObject>("Props/" + name);
            if (template?.Get<CharacterAnchorHotspotProp>() is not null) seats.Add((thing.Name, thing.ToWorld(template.Transform.Find("Before")!.LocalPosition)));
        }
        return seats;
    }

    /// <summary>Each bridge is two metres wide, between ropes.</summary>
    [Theory, InlineData("Bridge1"), InlineData("Bridge2"), InlineData("Bridge3"), InlineData("Bridge4")]
    public void Two_friends_pass_each_other_on_a_bridge(string name)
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
