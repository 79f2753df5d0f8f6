using Kestry.TouchInput;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Tests;

/// <summary>A lawn with a wall, seen as the places are, and things to carry.</summary>
public sealed class CarryingTests : IDisposable
{
    private readonly Play play = new();
    private readonly SceneObject crate;

    public CarryingTests()
    {
        var lawn = Objects.New("Lawn");
        lawn.Layer = Layers.Find("Terrain");
        lawn.Add<BoxCollider>().Size = new(40, 1, 40);
        lawn.Transform.Position = new(0, -0.5f, 0);
        lawn.Add<NavigationMesh>().Outline = [new(-8, -8), new(8, -8), new(8, 8), new(-8, 8)];
        Block("Wall", new(3, 1, 2), new(2, 2, 0.4f));
        var camera = Objects.New("Camera").Add<Camera>();
        (camera.IsMain, camera.FieldOfView) = (true, 30);
        camera.Transform.Place(new(0, 9.4f, -13), Quaternion.Identity);
        camera.Transform.LookAlong(new(0, -0.72f, 1));
        _ = TouchManager.Instance;
        TouchManager.Instance.AddCamera(camera);
        crate = Put("Crate", new(-2, 0, 0));
        play.StepFor(0.5f);
    }

    public void Dispose() => play.Dispose();

    private static SceneObject Put(string name, Vector3 place)
    {
        var made = Objects.Copy(Resources.Load<SceneObject>("Props/" + name)!);
        made.Transform.Position = place;
        made.SetActive(true);
        return made;
    }

    private static void Block(string name, Vector3 place, Vector3 size)
    {
        var made = Objects.New(name);
        made.Transform.Position = place;
        made.Add<BoxCollider>().Size = size;
    }

    private static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();

    /// <summary>Takes it by its middle.</summary>
    private void Carry(SceneObject thing, Vector3 to, bool lift = true)
    {
        var grip = OnScreen(thing.Transform.Position + new Vector3(0, 0.35f, 0));
        var way = OnScreen(to) - OnScreen(thing.Transform.Position);
        play.Hand.Drag(grip, grip + way, frames: 20);
        if (!lift) return;
        play.Hand.Lift();
        play.StepFor(1);
    }

    [Fact]
    public void A_crate_is_put_down_where_the_finger_lets_go()
    {
        Carry(crate, new(1, 0, -2), lift: false);
        Assert.InRange(crate.Transform.Position.Y, 0.08f, 0.14f);
        play.Hand.Lift();
        play.StepFor(1);
        AssertAt(new(1, 0, -2), crate);
    }

    [Fact]
    public void A_tap_moves_nothing()
    {
        var before = crate.Transform.Position;
        play.Hand.Tap(OnScreen(before + new Vector3(0, 0.35f, 0)));
        play.StepFor(1);
        AssertAt(before, crate);
    }

    [Fact]
    public void What_floats_after_the_finger_comes_down_from_each_tap()
    {
        var cushion = Objects.New("Cushion");
        cushion.Transform.Position = new(2, 0.5f, -3);
        cushion.Add<BoxCollider>();
        cushion.Add<NavMeshDraggableProp>();
        for (int i = 0; i < 3; i++) play.Hand.Tap(OnScreen(cushion.Transform.Position));
        AssertAt(new(2, 0.5f, -3), cushion, 0.01f);
    }

    [Fact]
    public void Crates_stand_on_each_other()
    {
        var second = Put("Crate", new(0, 0, -3));
        play.StepFor(0.5f);
        Carry(second, crate.Transform.Position + new Vector3(0, 0.71f, 0));
        AssertAt(crate.Transform.Position + new Vector3(0, 0.71f, 0), second, 0.2f);

        // Walkers go around both: the upper one may jut out, and would be pushed down.
        play.StepUntil(() => IsInTheWay(crate) && IsInTheWay(second), seconds: 4);
        Carry(second, new(1, 0, -3));
        play.StepUntil(() => IsInTheWay(second), seconds: 4);

        static bool IsInTheWay(SceneObject thing) => thing.Get<NavigationObstacle>()!.Enabled;
    }

    /// <summary>By that it sounds.</summary>
    [Fact]
    public void A_tapped_crate_knows_what_it_stands_on()
    {
        var upper = Put("Crate", crate.Transform.Position + new Vector3(0, 0.71f, 0)).Need<StackableNavMeshProp>();
        play.StepFor(0.5f);
        var below = new List<SceneObject?>();
        upper.TouchBegan += _ => below.Add(upper.StackableFoundByRaycast?.Object);
        upper.TouchEnded += _ => below.Add(upper.StackableFoundByRaycast?.Object);
        play.Hand.Tap(OnScreen(upper.Transform.Position + new Vector3(0, 0.35f, 0)));
        Assert.Equal([crate, crate], below);
    }

    [Fact]
    public void Let_go_over_a_wall_it_lands_on_free_ground()
    {
        Carry(crate, new(3, 2, 2));
        Assert.InRange(crate.Transform.Position.Y, -0.05f, 0.05f);
        Assert.InRange(Vector3.Distance(crate.Transform.Position, new(3, 0, 2)), 0.5f, 2.5f);
        Assert.False(Physics.AnyInSphere(crate.Transform.Position + new Vector3(0, 0.36f, 0), 0.3f, ~(1 << Layers.Find("Terrain")) & ~(1 << crate.Layer)));
    }

    [Fact]
    public void Let_go_over_somebodys_tail_it_lands_beside_them()
    {
        var somebody = Objects.New("Somebody").Add<Navigator>();
        (somebody.Length, somebody.Radius) = (1.6f, 0.3f);
        somebody.Warp(new(0, 0, -4));
        Carry(crate, new(0, 0, -4.8f));
        Assert.InRange(Vector3.Distance(crate.Transform.Position, new(0, 0, -4.5f)), 0.6f, 2);
    }

    private static SceneObject BuildHouse()
    {
        Block("House", new(0, 1.5f, 5), new(8, 3, 2));
        var house = Objects.Find("House")!;
        house.Layer = Layers.Find("Detection");
        Paint(house, new(8, 3), front: -1);
        return house;
    }

    /// <summary>A sheet that looks at the viewer, so far before the middle of the thing.</summary>
    private static void Paint(SceneObject thing, Vector2 size, float front = 0)
    {
        var (x, y) = (size.X / 2, size.Y / 2);
        thing.Add<MeshFilter>().SharedMesh = new Mesh { Vertices = [new(-x, -y, front), new(-x, y, front), new(x, y, front), new(x, -y, front)], Triangles = [0, 1, 2, 0, 2, 3] };
        thing.Add<MeshRenderer>().SharedMaterial = new Material(Shader.Toy);
    }

    [Theory, InlineData(4.6f, 0), InlineData(7.5f, 0), InlineData(14, 3)]
    public void Carried_over_a_house_it_is_before_that_or_on_its_roof_and_comes_down_before_it(float depth, float height)
    {
        BuildHouse();
        Carry(crate, new(0, 0, depth), lift: false);
        Assert.Equal(height + 0.1f, crate.Transform.Position.Y, 0.05f);
        Assert.InRange(crate.Transform.Position.Z, 3, 5.8f);
        play.Hand.Lift();
        play.StepFor(1);
        Assert.InRange(crate.Transform.Position.Z, 2, 4);
    }

    /// <summary>Rolled there, pushed, or left there yesterday.</summary>
    [Fact]
    public void However_it_has_come_behind_a_house_it_is_soon_beside_that()
    {
        var house = BuildHouse();
        crate.Transform.Position = new(1, 0, 7);
        play.StepFor(2);
        Assert.False(house.Get<Collider>()!.Bounds.Intersects(new(Camera.Main!.Transform.Position, crate.Transform.Position - Camera.Main.Transform.Position), out _), $"{crate.Transform.Position}");
        var found = crate.Transform.Position;
        play.StepFor(2);
        AssertAt(found, crate);
    }

    /// <summary>Nobody could bump into it.</summary>
    [Fact]
    public void Behind_a_flower_that_bends_before_it_it_is_soon_beside_that()
    {
        var flower = Objects.New("Flower");
        Paint(flower, new(1.5f, 2));
        flower.Transform.Position = new(-3, 1, 4);
        crate.Transform.Position = new(0, 0, 5);
        play.StepFor(2);
        AssertAt(new(0, 0, 5), crate);
        flower.Transform.Position = new(0, 1, 4);
        play.StepFor(2);
        Assert.True(IsSeen(-0.25f) || IsSeen(0.25f), $"{crate.Transform.Position}");

        bool IsSeen(float side) => !new Sightline(Camera.Main!.Transform.Position, crate.Transform.Position + new Vector3(side, 0.35f, 0)).IsCutBy(flower.Get<MeshRenderer>()!, out _);
    }

    /// <summary>On the open lawn, at its front edge, and as a tower.</summary>
    [Theory, InlineData(0, 0), InlineData(-7.5f, 0), InlineData(0, 0.71f)]
    public void Where_no_house_hides_it_it_stays_while_the_child_is_elsewhere(float depth, float height)
    {
        if (height > 0) Put("Crate", new(1, 0, depth));
        crate.Transform.Position = new(1, height, depth);
        play.StepFor(0.5f);
        var place = crate.Transform.Position;
        Assert.Equal(height, place.Y, 0.1f);
        Camera.Main!.Transform.Position += new Vector3(40, 0, 0);
        play.StepFor(2.5f);
        AssertAt(place, crate);
    }

    [Fact]
    public void What_lies_in_a_wall_finds_a_place_to_go_back_to()
    {
        crate.Transform.Position = new(3, 0, 2);
        var thing = crate.Need<StageModeProp>();
        thing.UpdateCachedStartingPosition();
        Assert.True(thing.IsStartingPositionCached && thing.CanPlaceObjectAt(thing.CachedStartingPosition));
        AssertAt(thing.CachedStartingPosition, crate);
        Assert.InRange(Vector3.Distance(crate.Transform.Position, new(3, 0, 2)), 0.5f, 2.5f);
    }

    [Fact]
    public void What_is_seen_of_a_thing_can_be_found_on_any_plane()
    {
        var thing = crate.Need<StageModeProp>();
        Vector3 seen = new(1, 0, 2), above = thing.GetPositionAtElevation(seen, Camera.Main!, Vector3.UnitY, 1.5f);
        Assert.Equal(1.5f, above.Y, 0.001f);
        Assert.True(Vector2.Distance(OnScreen(seen), OnScreen(above)) < 0.1f);
    }

    [Fact]
    public void Dropped_where_nobody_walks_it_is_found_at_the_edge()
    {
        Carry(crate, new(-9.5f, 0, 0));
        Assert.InRange(crate.Transform.Position.X, -8.1f, -7);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Let_go_over_the_sea_it_splashes_there_and_lies_on_the_shore(bool isShallow)
    {
        var lawn = Objects.Find("Lawn")!.Get<BoxCollider>()!;
        (lawn.Size, lawn.Center) = (new(40, 1, 28), new(0, 0, -6));
        if (isShallow) Block("SeaBed", new(0, -1.5f, 14), new(40, 1, 12));
        var splash = Put("Sea", new(0, -0.3f, 0)).Transform.Find("Drops")!.Object.Get<ParticleSystem>()!;
        Carry(crate, new(0, -0.1f, 10), lift: false);
        AssertAt(new(0, 0, 10), crate, 0.5f);
        Assert.False(splash.IsPlaying);
        play.Hand.Lift();
        play.Step();
        Assert.True(splash.IsPlaying);
        Assert.InRange(Vector3.Distance(new(0, -0.3f, 10), splash.Transform.Position), 0, 0.5f);
        play.StepFor(1);
        Assert.InRange(crate.Transform.Position.Z, 6, 8.1f);
    }

    [Theory, InlineData("locked"), InlineData("hidden"), InlineData("forbidden")]
    public void Whatever_takes_it_out_of_the_hand_it_is_put_down(string how)
    {
        Carry(crate, new(1, 0, -2), lift: false);
        if (how == "locked") CharacterUtilities.SetCharacterControlsLocked(true, this, false);
        else if (how == "hidden") crate.SetActive(false);
        else crate.Get<DraggableProp>()!.SetTouchManagerRegistration(false);
        play.Step(2);
        AssertAt(new(1, 0, -2), crate);
        play.Hand.Move(OnScreen(new(-3, 0, 0)));
        play.Hand.Lift();
        play.StepFor(0.5f);
        AssertAt(new(1, 0, -2), crate);
    }

    [Fact]
    public void Carrying_leaves_no_garbage()
    {
        play.Hand.Press(OnScreen(new(6, 0, 6)));
        play.Step(10);
        long before = Play.AllocatedBytes(() => play.Step());
        play.Hand.Lift();
        Carry(crate, new(1, 0, -2), lift: false);
        play.Step(10);
        Assert.Equal(before, Play.AllocatedBytes(() => play.Step()));
    }

    [Fact]
    public void Rings_of_spots_grow_outwards()
    {
        var counts = new SortedDictionary<int, int>();
        var spots = new Spiral(1, 4.5f);
        while (spots.Next(out var spot)) counts[(int)MathF.Round(spot.Length())] = counts.GetValueOrDefault((int)MathF.Round(spot.Length())) + 1;
        Assert.Equal([40, 79, 119, 158, 1], counts.Values);
    }

    private static void AssertAt(Vector3 place, SceneObject thing, float tolerance = 0.12f) =>
        Assert.True(Vector3.Distance(place, thing.Transform.Position) < tolerance, $"{thing.Transform.Position} and not {place}");
}
