using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Tests;

/// <summary>What a child does with the things of the town.</summary>
[Trait("Length", "Medium")]
public sealed class PlayedPropsTests : IDisposable
{
    private readonly Play play = new();

    public PlayedPropsTests() => Begin();

    private void Begin()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(() => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
        play.StepFor(2);
    }

    public void Dispose() => play.Dispose();

    private static Transform Tansy => CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!.Transform;
    private static Transform Thing(string name) => Objects.Find(name)!.Transform.Child(0);
    private static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    private static Vector3 Up(float height) => new(0, height, 0);

    [Theory, InlineData("SquareBench", 1.2f, -2.2f), InlineData("GazeboBench", -1.8f, -1.2f)]
    public void A_friend_sits_down_on_a_bench_and_gets_up_to_go_elsewhere(string bench, float x, float z)
    {
        Thing("SquareBall").Object.SetActive(false);         // somebody may have kicked it to where the friend is to go
        play.Hand.Tap(OnScreen(Thing(bench).Position + Up(0.5f)));
        play.StepUntil(() => Tansy.Position.Y > 0.3f, seconds: 12);
        play.StepFor(2);
        Assert.InRange((Tansy.Position - Thing(bench).Position).WithY(0).Length(), 0, 0.6f);

        var goal = new Vector3(x, 0, z);
        play.Hand.Tap(OnScreen(goal));
        play.StepFor(6);
        Assert.InRange(Vector3.Distance(Tansy.Position, goal), 0, 0.4f);
    }

    [Fact]
    public void Who_taps_twice_on_a_chair_has_her_sit_there_although_the_view_has_gone_along_with_her()
    {
        play.GoStraightTo("Beach");
        CoreServices.Get<ICharactersService>()!.ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(new(2.8f, 0, -0.8f));
        play.StepFor(3);
        var chair = Thing("DeckChairTeal1");
        var place = OnScreen(chair.Position + Up(0.7f));
        play.Hand.Tap(place);
        play.StepFor(0.5f);
        play.Hand.Tap(place);
        play.StepFor(5);
        Assert.InRange(Vector3.Distance(Tansy.Position, chair.Position), 0, 0.6f);
    }

    [Fact]
    public void Who_sits_stays_at_a_second_tap_and_goes_from_bench_to_bench()
    {
        Vector3 here = Thing("SquareBench").Position, there = Thing("Bench2").Position;
        play.Hand.Tap(OnScreen(here + Up(0.5f)));
        play.StepUntil(() => Tansy.Position.Y > 0.3f, seconds: 12);
        play.StepFor(2);
        play.Hand.Tap(OnScreen(here + Up(0.4f) + new Vector3(0.4f, 0, 0)));
        play.StepFor(2);
        Assert.InRange(Vector3.Distance(Tansy.Position, here), 0, 0.8f);
        Assert.True(Tansy.Position.Y > 0.3f);

        play.Hand.Tap(OnScreen(there + Up(0.2f)));
        play.StepUntil(() => Tansy.Position.Y > 0.3f && (Tansy.Position - there).WithY(0).Length() < 0.8f, seconds: 15);
    }

    /// <summary>She takes another step before she turns, and has left its surroundings.</summary>
    [Fact]
    public void Who_is_called_back_to_a_bench_that_she_is_leaving_sits_down_there()
    {
        var bench = Thing("SquareBench").Position;
        var feet = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!;
        feet.SetPosition(bench + new Vector3(0, 0, -1.5f));
        play.Step(2);
        feet.SetDestination(bench + new Vector3(0, 0, -6), overrideControlLock: false);
        play.StepUntil(() => Vector3.Distance(Tansy.Position, bench) > 3.4f);
        play.Hand.Tap(OnScreen(bench + Up(0.5f)));
        play.StepUntil(() => Tansy.Position.Y > 0.3f, seconds: 12);
    }

    /// <summary>Each in a manner of their own.</summary>
    [Fact]
    public void Who_has_sat_down_first_gets_up_in_the_same_manner_whoever_came_after()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("test/Sofa.template.json", """
            {"name": "Sofa", "children": [{"name": "Seat", "position": [0, 0.4, 0]}, {"name": "Beside", "position": [0.6, 0.4, 0]}], "components": [{"type": "BoxCollider"},
              {"type": "CharacterAnchorHotspotProp", "_characterAnchors": ["#Seat", "#Beside", "#Beside", "#Beside", "#Beside", "#Beside", "#Beside", "#Beside", "#Beside", "#Beside", "#Beside"],
               "_anchoringAnimationDatas": [{"_deanchoringAnimationClip": "Models/tansy:GetUp"}, {"_deanchoringAnimationClip": "Models/tansy:Sit"}]}]}
            """);
        var sofa = Objects.Copy(Resources.Load<SceneObject>("Sofa")!, Tansy.Position, Quaternion.Identity).Need<CharacterAnchorHotspotProp>();
        var feet = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!;
        Assert.True(sofa.TryAnchorPlayableCharacter(feet));
        play.StepFor(3);
        float seconds = sofa.GetDeanchorAnimationDuration();
        while (sofa.GetDeanchorAnimationDuration() == seconds) Assert.True(sofa.TryAnchorNpc(Objects.New("Guest").Transform, out _));
        feet.SetDestination(Tansy.Position + new Vector3(2, 0, 0), overrideControlLock: true);
        double begin = Clock.Time;
        play.StepUntil(() => !sofa.IsCharacterOnHotspot(feet), seconds: 5);
        Assert.Equal(seconds / 2, Clock.Time - begin, 0.1f);
    }

    /// <summary>As all things are that are far from the child, who plays another friend meanwhile.</summary>
    [Fact]
    public void Whose_seat_is_put_away_stands_on_the_ground()
    {
        var bench = Thing("SquareBench");
        play.Hand.Tap(OnScreen(bench.Position + Up(0.5f)));
        play.StepUntil(() => Tansy.Position.Y > 0.3f, seconds: 12);
        play.StepFor(2);
        Objects.Destroy(bench.Object);
        play.Step(2);
        Assert.InRange(Tansy.Position.Y, -0.05f, 0.1f);
    }

    [Fact]
    public void A_friend_finds_room_beside_somebody_of_the_town()
    {
        var bench = Thing("Bench2").Position;
        var neighbour = Thing("OnTheBench");
        play.StepUntil(() => neighbour.Position.Y > 0.3f);
        play.Hand.Tap(OnScreen(bench + Up(0.2f)));
        play.StepUntil(() => Tansy.Position.Y > 0.3f, seconds: 12);
        play.StepFor(2);
        Assert.InRange(Vector3.Distance(Tansy.Position, bench), 0, 0.8f);
        Assert.InRange(Vector3.Distance(Tansy.Position, neighbour.Position), 0.6f, 1);
    }

    [Theory, InlineData("ToyShop", 1, 1, "")]                // behind its wall grows a bush
    [InlineData("LetterBox1", 0, 0.5f, "LetterBox(Clone)")]
    [InlineData("GazeboBench", 0, 0.4f, "GazeboBench(Clone)")]                             // through the railing
    public void A_finger_means_what_it_sees(string on, float right, float up, string meant)
    {
        var touched = "";
        foreach (var prop in Objects.FindActive<Kestry.Vellox.Props.Prop>()) prop.TouchBegan += one => touched += one.Name;
        play.Hand.Tap(OnScreen(Objects.Find(on)!.Transform.Position + new Vector3(right, up, 0)));
        Assert.Equal(meant, touched);
    }

    [Fact]
    public void Somebody_to_whom_a_ball_rolls_kicks_it_back()
    {
        var ball = Thing("SquareBall");
        var somebody = Objects.FindActive<Trotlings.WanderingNpc>().MinBy(one => Vector3.Distance(one.Transform.Position, Tansy.Position))!;
        somebody.Get<Navigator>()!.Warp(new(1.6f, 0, -3.6f));
        ball.Position = new(0.7f, 0, -2.8f);
        play.Step();
        ball.Object.Get<Rigidbody>()!.Velocity = new(3, 0, -2.6f);
        play.StepFor(0.3f);
        Assert.InRange(Vector3.Distance(ball.Position, Tansy.Position), 1.5f, 4);
        play.StepUntil(() => Vector3.Distance(ball.Position, Tansy.Position) < 1, seconds: 5);
    }

    [Fact]
    public void Whatever_a_place_is_built_on_its_things_lie_there_and_nothing_hangs_in_the_air()
    {
        foreach (var place in (ReadOnlySpan<string>)["Beach", "Garden", "NimbrelHeights", "SaltmereBay"])
        {
            play.Travel(place);
            play.StepFor(1);
            var things = Objects.FindActive<AdventureModeProp>();
            Assert.NotEmpty(things);
            // But for the balls: somebody may have kicked them.
            Assert.All(things.OfType<StackableNavMeshProp>(), thing => Assert.True(Vector3.Distance(thing.Transform.Position, thing.Proxy!.Transform.Position) < 0.2f, $"{place}: {thing.Proxy!.Name} does not stay where it was put, at {thing.Transform.Position}"));
            Assert.All(things, thing => Assert.False(thing.Object.Get<Rigidbody>()?.Kinematic == true, $"{place}: {thing.Name} hangs at {thing.Transform.Position}"));
        }
    }

    [Fact]
    public void A_ball_rolls_when_a_friend_runs_into_it()
    {
        var ball = Thing("SquareBall");
        var before = ball.Position;
        play.Hand.Tap(OnScreen(before + Vector3.Normalize((before - Tansy.Position).WithY(0)) * 0.8f));
        play.StepFor(4);
        Assert.InRange((Thing("SquareBall").Position - before).WithY(0).Length(), 0.3f, 10);
    }

    [Fact]
    public void A_ball_in_the_goal_lets_wool_fly()
    {
        play.Travel("Beach");
        Transform goal = Thing("Goal1"), ball = Thing("SandBall");
        var wool = goal.Find("Burst")!.Object.Get<ParticleSystem>()!;
        Assert.Equal(0, wool.Count);
        ball.Position = goal.Position + new Vector3(0, 0.3f, 2);
        ball.Object.Get<Rigidbody>()!.Velocity = new(0, 0, -4);
        play.StepUntil(() => wool.Count > 5, seconds: 2);
    }

    /// <summary>Rolled into them, or carried over them and let go on the way.</summary>
    [Theory, InlineData(false), InlineData(true)]
    public void A_ball_bowls_skittles_over_and_they_stand_up_for_the_next_game(bool isCarried)
    {
        play.Travel("Beach");
        play.StepFor(2);
        foreach (var somebody in Objects.FindActive<Trotlings.WanderingNpc>()) somebody.Object.SetActive(false);          // or they play, too
        Transform[] pins = [.. Enumerable.Range(1, 3).SelectMany(i => new[] { Thing("Skittle" + i), Thing("SkittleTeal" + i) })];
        Assert.All(pins, pin => Assert.InRange(Maths.Angle(pin.Up, Vector3.UnitY), 0, 5));
        var before = pins.Select(static pin => pin.Position).ToArray();
        var ball = Thing("SandBall");
        var first = pins.MinBy(pin => pin.Position.Z)!.Position;
        ball.Position = first + new Vector3(0, 0, isCarried ? -2.5f : -0.8f);
        play.Step(2);
        if (isCarried)
        {
            Tansy.Object.Get<Navigator>()!.Warp(first + new Vector3(3, 0, -2));
            play.StepFor(2);
            play.Hand.Drag(OnScreen(ball.Position + Up(0.28f)), OnScreen(first + Up(0.4f)), frames: 25);
            play.Hand.Lift();
        }
        else ball.Object.Get<Rigidbody>()!.AddImpulse(new(0, 0, 2.6f), ball.Position + Up(0.28f));
        play.StepUntil(() => pins.Count(static pin => Maths.Angle(pin.Up, Vector3.UnitY) > 50) >= 2, seconds: 4);
        ball.Position = first + new Vector3(0, 0, -3);
        Tansy.Object.Get<Navigator>()!.Warp(first + new Vector3(2.5f, 0, -2));
        play.StepUntil(() => pins.All(pin => Maths.Angle(pin.Up, Vector3.UnitY) < 5), seconds: 20);
        play.StepFor(1);
        Assert.Equal(before, pins.Select(static pin => pin.Position), static (a, b) => Vector3.Distance(a, b) < 0.05f);
    }

    [Theory, InlineData(0, 1.2f, 6), InlineData(0.5f, 0, 0.1f)]
    public void A_ball_rolls_on_that_is_let_go_in_motion(float rest, float slowest, float fastest)
    {
        var ball = Thing("SquareBall");
        var grip = OnScreen(ball.Position + Up(0.28f));
        play.Hand.Drag(grip, grip + new Vector2(-150, -40), frames: 15);
        play.StepFor(rest);
        play.Hand.Lift();
        play.StepFor(0.1f);
        Assert.InRange(ball.Object.Get<Rigidbody>()!.Velocity.WithY(0).Length(), slowest, fastest);
    }

    [Fact]
    public void What_falls_off_a_place_is_soon_back_and_on_the_next_day_at_the_latest()
    {
        foreach (var (place, name, edge) in (ReadOnlySpan<(string, string, Vector3)>)
            [("SaltmereBay", "SquareBall", new(9, 1, 4)), ("Beach", "SandBall", new(2, 1, 18)), ("Garden", "Carrot3", new(0, 1, -27)), ("NimbrelHeights", "ToyBall1", new(-30, 1, -2))])
        {
            if (Game.Place!.Name != place) play.Travel(place);
            play.StepFor(1);
            var home = Thing(name).Position;
            Thing(name).Position = edge;
            play.StepUntil(() => Thing(name).Position.Y < -0.4f);
            play.StepFor(4);
            AssertAt(home, name);
        }
        play.Travel("SaltmereBay");
        var first = Thing("SquareBall").Position;
        Thing("SquareBall").Position = new(9, -4000, 4);
        App.SaveNow();
        play.Crash();
        Begin();
        AssertAt(first, "SquareBall");
    }

    [Fact]
    public void A_ball_that_rolls_out_of_the_picture_is_soon_back()
    {
        var home = Thing("SquareBall").Position;
        Thing("SquareBall").Position = new(6, 0.6f, -22.6f);
        play.StepFor(3);
        Assert.InRange(Thing("SquareBall").Position.Y, -0.1f, 0.7f);          // there is ground, on which it may roll for a while
        play.StepUntil(() => Vector3.Distance(Thing("SquareBall").Position, home) < 0.1f, seconds: 10);
    }

    /// <summary>The ground comes and goes in pieces, and may go before what lies on it.</summary>
    [Fact]
    public void Who_comes_back_from_far_away_finds_all_things_where_they_lay()
    {
        var lay = Places();
        foreach (var corner in (Vector3[])[new(-17, 0, -11), new(17, 0, 17), new(17, 0, -15), new(-17, 0, 15), Tansy.Position])
        {
            Tansy.Object.Need<Navigator>().Warp(corner);
            for (int frame = 0; frame < 120; frame++)
            {
                play.Step(delta: 1 / 30f);
                foreach (var thing in Objects.FindActive<AdventureModeProp>())
                    Assert.True(thing.Transform.Position.Y > -0.1f, $"{thing.Proxy!.Name} falls at {thing.Transform.Position}, and Tansy is at {corner}");
            }
        }
        foreach (var (name, place) in Places())
            if (lay.TryGetValue(name, out var before)) Assert.True(Vector3.Distance(before, place) < 0.1f, $"{name} lay at {before}, and now at {place}");

        // But for the balls: somebody may have kicked them.
        static Dictionary<string, Vector3> Places() => Objects.FindActive<StackableNavMeshProp>().ToDictionary(static thing => thing.Proxy!.Name, static thing => thing.Transform.Position);
    }

    [Fact]
    public void Crates_stand_where_they_were_put_after_a_restart_and_a_stack_stays_a_stack()
    {
        var top = Thing("SquareCrate3").Position;
        Assert.InRange(top.Y, 0.65f, 0.8f);
        var grip = OnScreen(Thing("SquareCrate2").Position + Up(0.4f));
        var way = OnScreen(new(0.6f, 0, -4.2f)) - OnScreen(Thing("SquareCrate2").Position);
        play.Hand.Drag(grip, grip + way, frames: 20);
        play.Hand.Lift();
        play.StepFor(1);
        var put = Thing("SquareCrate2").Position;
        Assert.InRange(Vector3.Distance(put, new(0.6f, 0, -4.2f)), 0, 0.5f);

        play.OpenMap();
        play.Restart();
        Begin();
        AssertAt(put, "SquareCrate2");
        AssertAt(top, "SquareCrate3");
    }

    /// <summary>It lies in the same world, right across the town.</summary>
    [Fact]
    public void The_map_pushes_no_ball_away()
    {
        var ball = Thing("SquareBall");
        ball.Position = new(3, ball.Position.Y, -3.95f);
        play.StepFor(2);
        var before = ball.Position;
        play.Tap("MapButton");
        play.StepFor(1);
        Assert.InRange(Vector3.Distance(ball.Position, before), 0, 0.01f);
    }

    [Fact]
    public void What_was_pushed_lies_there_also_after_a_crash_and_what_has_only_settled_is_not_stored()
    {
        var untouched = Objects.FindActive<StackableNavMeshProp>().Select(static thing => thing.Proxy!).Where(static proxy => proxy.Name != "BarrelCoral1").ToArray();
        var barrel = Thing("BarrelCoral1");
        var before = barrel.Position;
        var body = barrel.Object.Need<Rigidbody>();
        body.AddImpulse(new Vector3(-2.2f, 0, -2.2f) * body.Mass, before + Up(0.3f));          // past the lantern
        play.Step(2);
        play.StepUntil(() => body.IsAtRest);
        play.Step(2);
        var pushed = barrel.Position;
        Assert.InRange(Vector3.Distance(pushed, before), 0.3f, 5);
        Assert.DoesNotContain(untouched, static proxy => File.Exists(Kestry.Proxies.ObjectProxyData.GetFilePath(proxy.ID)));

        play.Crash();
        Begin();
        AssertAt(pushed, "BarrelCoral1");
    }

    [Fact]
    public void What_still_rolls_when_the_child_walks_away_lies_there_also_after_a_crash()
    {
        var barrel = Objects.FindActive<AdventureModePropProxy>().Single(static proxy => proxy.Name == "BarrelCoral4");
        var before = barrel.Transform.Position;
        var body = Thing("BarrelCoral4").Object.Need<Rigidbody>();
        body.AddImpulse(new Vector3(-3, 0, -1) * body.Mass, before + Up(0.3f));
        play.StepFor(0.3f);
        Tansy.Object.Need<Navigator>().Warp(new(-17, 0, -19));
        play.StepUntil(() => !barrel.IsLoaded);
        var left = barrel.Transform.Position;
        Assert.InRange(Vector3.Distance(left, before), 0.3f, 5);

        play.Crash();
        Begin();
        Assert.InRange((Thing("BarrelCoral4").Position - left).WithY(0).Length(), 0, 0.3f);          // it is still settling, and the ground may have gone before it
    }

    /// <summary>A ball creeps on for a long time after a push.</summary>
    [Fact]
    public void What_rolls_while_the_program_is_killed_lies_nearly_where_it_was()
    {
        var before = Thing("SquareBall").Position;
        Thing("SquareBall").Object.Need<Rigidbody>().AddImpulse(new(-1.2f, 0, -0.6f), before + Up(0.28f));
        play.StepFor(1);
        var last = Thing("SquareBall").Position;
        Assert.False(Thing("SquareBall").Object.Need<Rigidbody>().IsAtRest);
        Assert.InRange(Vector3.Distance(before, last), 0.5f, 5);

        play.Crash();
        Begin();
        Assert.InRange(Vector3.Distance(last, Thing("SquareBall").Position), 0, 0.5f);
    }

    [Fact]
    public void A_child_piles_things_up_and_finds_them_the_next_day_also_what_was_in_the_hand()
    {
        Carry("SquareCrate3", onto: "SquareBench", height: 0.7f);          // where it has no room: it comes down beside
        Assert.InRange((Thing("SquareCrate3").Position - Thing("SquareBench").Position).WithY(0).Length(), 0.45f, 2);
        Carry("SquareCrate1", onto: "SquareCrate2");
        Vector3 below = Thing("SquareCrate2").Position, above = Thing("SquareCrate1").Position;
        Assert.InRange(above.Y - below.Y, 0.65f, 0.8f);
        var barrel = Thing("BarrelCoral1").Position;
        play.Hand.Drag(Play.PointOf(Thing("BarrelCoral1").Object), OnScreen(barrel + new Vector3(-1.5f, 0.5f, 0)), frames: 20);

        play.Restart();
        play.Hand.Lift();
        Begin();
        AssertAt(below, "SquareCrate2");
        AssertAt(above, "SquareCrate1");
        Assert.InRange((Thing("BarrelCoral1").Position - barrel).WithY(0).Length(), 0.7f, 3);
        Assert.InRange(Thing("BarrelCoral1").Position.Y, -0.1f, 0.15f);

        void Carry(string name, string onto, float height = 1.05f)
        {
            play.Hand.Press(Play.PointOf(Thing(name).Object));
            for (int i = 0; i < 60; i++) play.Hand.Move(OnScreen(Thing(onto).Position + Up(height)));          // the view may go along
            play.Hand.Lift();
            play.StepFor(2);
        }
    }

    [Fact]
    public void A_friend_who_is_led_to_the_skittles_runs_into_them()
    {
        play.Travel("Beach");
        var skittles = Array.ConvertAll((string[])["Skittle1", "Skittle2", "Skittle3", "SkittleTeal1", "SkittleTeal2", "SkittleTeal3"], Thing);
        var before = Array.ConvertAll(skittles, static skittle => skittle.Position);
        play.Lead(() => before[0], until: () => skittles.Zip(before).Any(static pair => Vector3.Distance(pair.First.Position, pair.Second) > 0.1f));
    }

    private static void AssertAt(Vector3 place, string name) =>
        Assert.True(Vector3.Distance(place, Thing(name).Position) < 0.1f, $"{name} is at {Thing(name).Position} and not at {place}");
}
