using Kestry.TouchInput;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Tests;

/// <summary>Tests props that can be dragged, on a lawn with a wall.</summary>
/// <remarks>The camera has the same angle as in the stages.</remarks>
public sealed class PropDraggingTests : IDisposable
{
    private readonly Play _play = new();
    private readonly SceneObject _crate;

    public PropDraggingTests()
    {
        var lawn = Objects.New("Lawn");
        lawn.Layer = Layers.Find("Terrain");
        lawn.Add<BoxCollider>().Size = new(40, 1, 40);
        lawn.Transform.Position = new(0, -0.5f, 0);
        lawn.Add<NavigationMesh>().Outline = [new(-8, -8), new(8, -8), new(8, 8), new(-8, 8)];
        CreateBlock("Wall", new(3, 1, 2), new(2, 2, 0.4f));
        var camera = Objects.New("Camera").Add<Camera>();
        (camera.IsMain, camera.FieldOfView) = (true, 30);
        camera.Transform.Place(new(0, 9.4f, -13), Quaternion.Identity);
        camera.Transform.LookAlong(new(0, -0.72f, 1));
        _ = TouchManager.Instance;
        TouchManager.Instance.AddCamera(camera);
        _crate = CreateProp("Crate", new(-2, 0, 0));
        _play.StepFor(0.5f);
    }

    public void Dispose() => _play.Dispose();

    private static SceneObject CreateProp(string name, Vector3 position)
    {
        var created = Objects.Copy(Resources.Load<SceneObject>("Props/" + name)!);
        created.Transform.Position = position;
        created.SetActive(true);
        return created;
    }

    private static void CreateBlock(string name, Vector3 position, Vector3 size)
    {
        var created = Objects.New(name);
        created.Transform.Position = position;
        created.Add<BoxCollider>().Size = size;
    }

    private static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();

    /// <summary>Drags a prop by its centre.</summary>
    private void DragTo(SceneObject prop, Vector3 to, bool release = true)
    {
        var start = OnScreen(prop.Transform.Position + new Vector3(0, 0.35f, 0));
        var offset = OnScreen(to) - OnScreen(prop.Transform.Position);
        _play.Hand.Drag(start, start + offset, frames: 20);
        if (!release) return;
        _play.Hand.Lift();
        _play.StepFor(1);
    }

    /// <summary>Returns the material of the circle that shows whether a held prop can be put down.</summary>
    private static string MarkerBelow(SceneObject prop)
    {
        var marker = prop.Transform.FindBelow("Spot")!.Object.Get<Renderer>()!;
        return marker.SharedMaterial!.Name;
    }

    [Fact]
    public void Prop_is_put_down_where_it_is_released()
    {
        DragTo(_crate, new(1, 0, -2), release: false);
        Assert.InRange(_crate.Transform.Position.Y, 0.08f, 0.14f);
        _play.Hand.Lift();
        _play.StepFor(1);
        AssertAt(new(1, 0, -2), _crate);
    }

    [Fact]
    public void Prop_held_with_two_fingers_is_put_down_when_the_last_one_is_lifted()
    {
        var touches = Input.Devices.Touches;
        var middle = OnScreen(_crate.Transform.Position + new Vector3(0, 0.35f, 0));
        (touches[1], touches[2]) = (middle - new Vector2(8, 0), middle + new Vector2(8, 0));
        _play.Step();
        Drag(1, 2);
        Input.Devices.EndTouch(1);
        _play.Step();
        Drag(2);
        Assert.True(_crate.Need<DraggableProp>().IsHeld);
        Input.Devices.EndTouch(2);
        _play.StepFor(1);
        Assert.False(_crate.Need<DraggableProp>().IsHeld);
        AssertAt(new(0, 0, 0), _crate, 0.3f);

        // Drags the crate by one metre.
        void Drag(params int[] fingers)
        {
            var step = (OnScreen(Vector3.UnitX) - OnScreen(Vector3.Zero)) / 10;
            for (int i = 0; i < 10; i++, _play.Step())
                foreach (int finger in fingers) touches[finger] += step;
        }
    }

    [Fact]
    public void Prop_stays_in_hand_if_the_finger_skips()
    {
        var start = OnScreen(_crate.Transform.Position + new Vector3(0, 0.35f, 0));
        var end = start + OnScreen(new(2, 0, -2)) - OnScreen(_crate.Transform.Position);
        _play.Hand.DragWithSkips(start, end, frames: 40, 20);
        _play.Hand.Lift();
        _play.StepFor(1);
        AssertAt(new(2, 0, -2), _crate);
    }

    [Fact]
    public void Tap_does_not_move_a_prop()
    {
        var before = _crate.Transform.Position;
        _play.Hand.Tap(OnScreen(before + new Vector3(0, 0.35f, 0)));
        _play.StepFor(1);
        AssertAt(before, _crate);
    }

    [Fact]
    public void Repeated_taps_do_not_raise_a_draggable_prop()
    {
        var cushion = Objects.New("Cushion");
        cushion.Transform.Position = new(2, 0.5f, -3);
        cushion.Add<BoxCollider>();
        cushion.Add<NavMeshDraggableProp>();
        for (int i = 0; i < 3; i++) _play.Hand.Tap(OnScreen(cushion.Transform.Position));
        AssertAt(new(2, 0.5f, -3), cushion, 0.01f);
    }

    [Fact]
    public void Crates_can_be_stacked()
    {
        var second = CreateProp("Crate", new(0, 0, -3));
        _play.StepFor(0.5f);
        DragTo(second, _crate.Transform.Position + new Vector3(0, 0.71f, 0), release: false);
        Assert.Equal("SpotFree", MarkerBelow(second));
        _play.Hand.Lift();
        _play.StepFor(1);
        AssertAt(_crate.Transform.Position + new Vector3(0, 0.71f, 0), second, 0.2f);

        // Characters must walk around both crates. If the upper crate juts out, they would otherwise push it down.
        _play.StepUntil(() => IsObstacle(_crate) && IsObstacle(second), seconds: 4);
        DragTo(second, new(1, 0, -3));
        _play.StepUntil(() => IsObstacle(second), seconds: 4);

        static bool IsObstacle(SceneObject prop) => prop.Get<NavigationObstacle>()!.Enabled;
    }

    /// <summary>The finger misses the middle of the top by 0.41 m each time, 0.9 cm on a tablet.</summary>
    /// <remarks>Such crates used to land on the ground, or to fall down with the tower.</remarks>
    [Theory, InlineData(0, 0.41f), InlineData(0, -0.41f), InlineData(0.41f, 0), InlineData(-0.29f, 0.29f)]
    public void Tower_grows_and_stays_upright_even_if_the_finger_always_misses_on_the_same_side(float right, float up)
    {
        var tower = new List<SceneObject> { _crate };
        while (tower.Count < 5)
        {
            var next = CreateProp("Crate", new(1, 0, -3));
            _play.StepFor(0.5f);
            var top = tower[^1].Transform.Position + new Vector3(0, 0.71f, 0);
            DragTo(next, top + Camera.Main!.Transform.Right * right + Camera.Main.Transform.Up * up);
            tower.Add(next);
        }
        for (int i = 1; i < tower.Count; i++)
            AssertAt(tower[i - 1].Transform.Position + new Vector3(0, 0.71f, 0), tower[i], 0.16f);
    }

    [Fact]
    public void Crate_that_is_pulled_off_a_tower_stays_under_the_finger()
    {
        var upper = CreateProp("Crate", _crate.Transform.Position + new Vector3(0, 0.71f, 0));
        _play.StepFor(0.5f);
        var finger = OnScreen(upper.Transform.Position + new Vector3(0, 0.35f, 0));
        _play.Hand.Press(finger);
        var grip = finger - OnScreen(upper.Transform.VisualPosition);
        for (int i = 0; i < 40; i++)
        {
            _play.Hand.Move(finger += new Vector2(3, -1));
            var offset = finger - grip - OnScreen(upper.Transform.VisualPosition);
            // At first, it is drawn on the tower, because it would still stand there.
            Assert.InRange(offset.Length(), 0, 0.05f * Display.Main.RenderingSize.Y);
        }
        Assert.InRange(upper.Transform.Position.Y, 0, 0.2f);
        _play.Hand.Lift();
    }

    /// <summary>Only a narrow strip of the lower crate is free, so the third one has to stand elsewhere.</summary>
    [Fact]
    public void Crate_released_in_front_of_a_crooked_tower_does_not_knock_it_down()
    {
        var upper = CreateProp("Crate", _crate.Transform.Position + new Vector3(0, 0.71f, 0.25f));
        var third = CreateProp("Crate", new(0, 0, -3));
        _play.StepFor(0.5f);
        var before = upper.Transform.Position;
        DragTo(third, _crate.Transform.Position + new Vector3(0, 0.71f, -0.25f));
        AssertAt(before, upper, 0.05f);
        AssertAt(_crate.Transform.Position - new Vector3(0, 0, 0.8f), third, 0.2f);
    }

    [Theory, InlineData(0, 0.71f, 0), InlineData(1.2f, 0, 0), InlineData(0, 0, -0.9f), InlineData(-1.2f, 0, 0.5f)]
    public void Crate_can_be_put_on_two_others_or_right_beside_them(float x, float y, float z)
    {
        var middle = _crate.Transform.Position + new Vector3(0.4f, 0, 0);
        CreateProp("Crate", middle + new Vector3(0.4f, 0, 0));
        var third = CreateProp("Crate", new(1, 0, -3));
        _play.StepFor(0.5f);
        DragTo(third, middle + new Vector3(x, y, z));
        AssertAt(middle + new Vector3(x, y, z), third, 0.2f);
    }

    /// <summary>The crate in the back is hidden, but in line with the finger.</summary>
    [Fact]
    public void Crate_released_over_a_tower_does_not_land_on_a_lower_one_behind_it()
    {
        foreach (var position in (Vector3[])[new(0, 0, 1.3f), new(0, 0, 0), new(0, 0.71f, 0)]) CreateProp("Crate", position);
        _play.StepFor(0.5f);
        DragTo(_crate, new(0, 1.42f, 0));
        AssertAt(new(0, 1.42f, 0), _crate, 0.2f);
    }

    /// <summary>The crate used to be drawn beside the tower on which it landed.</summary>
    [Fact]
    public void Held_crate_is_drawn_where_it_will_land()
    {
        var tower = CreateProp("Crate", new(1, 0, -1));
        _play.StepFor(0.5f);
        var top = tower.Transform.Position + new Vector3(0, 0.71f, 0);
        int landedOnTop = 0;
        for (float up = 0; up <= 0.6f; up += 0.2f)
            for (float right = -0.6f; right <= 0.6f; right += 0.2f)
            {
                _crate.Transform.Place(new(-2, 0, -3), Quaternion.Identity);
                _play.Step(3);
                DragTo(_crate, top + new Vector3(right, up, 0), release: false);
                var drawn = _crate.Transform.VisualPosition;
                _play.Hand.Lift();
                _play.StepFor(1);
                AssertAt(drawn, _crate, 0.15f);
                if (_crate.Transform.Position.Y > 0.5f) landedOnTop++;
            }
        Assert.InRange(landedOnTop, 8, 24);
    }

    /// <summary>
    /// On the screen, the ground behind a crate is close above its top. The player may mean either of them, and drags
    /// the crate farther if it has landed on the wrong one.
    /// </summary>
    [Fact]
    public void Crate_that_landed_on_another_one_can_be_put_on_the_ground_behind_it()
    {
        var front = CreateProp("Crate", new(1, 0, -1));
        _play.StepFor(0.5f);
        var behind = front.Transform.Position + new Vector3(0, 0, 1.5f);
        DragTo(_crate, behind);
        AssertAt(front.Transform.Position + new Vector3(0, 0.71f, 0), _crate, 0.2f);
        behind.Z += 0.7f;
        DragTo(_crate, behind);
        AssertAt(behind, _crate);
    }

    /// <summary>
    /// The first child sees that the crate would stand on the other one, pulls it off, and moves it back a little. The
    /// second one has only taken the crate away for a moment.
    /// </summary>
    [Theory, InlineData(0, 2.4f, 0), InlineData(-3, 0, 0.71f)]
    public void Crate_that_was_pulled_off_another_one_can_be_put_right_behind_it_or_on_top(
        float awayX, float awayZ, float landingHeight)
    {
        var other = CreateProp("Crate", new(1, 0, -1)).Transform.Position;
        _play.StepFor(0.5f);
        var behind = new Vector3(0, 0, 1.4f);
        var grip = OnScreen(_crate.Transform.Position + new Vector3(0, 0.35f, 0));
        var offset = grip - OnScreen(_crate.Transform.Position);
        _play.Hand.Drag(grip, OnScreen(other + behind) + offset, frames: 20);
        Assert.InRange(_crate.Transform.Position.Y, 0.7f, 0.9f);
        var away = other + new Vector3(awayX, 0, awayZ);
        _play.Hand.Drag(OnScreen(other + behind) + offset, OnScreen(away) + offset, frames: 20);
        Assert.InRange(_crate.Transform.Position.Y, 0, 0.2f);
        _play.Hand.Drag(OnScreen(away) + offset, OnScreen(other + behind) + offset, frames: 20);
        _play.Hand.Lift();
        _play.StepFor(1);
        AssertAt(other + (landingHeight > 0 ? new(0, landingHeight, 0) : behind), _crate, 0.2f);
    }

    /// <summary>Crates used to move by metres, because a crate that is half hidden was not allowed to stay.</summary>
    /// <param name="drift">How far the finger moves to and fro, as a fraction of the screen's height.</param>
    [Theory]
    [InlineData("behind another", 0.001f, 0.1f), InlineData("behind another", 0.03f, 1)]
    [InlineData("below others", 0.001f, 0.1f), InlineData("below others", 0, 1), InlineData("below others", 0.03f, 1)]
    [InlineData("below a bridge", 0.03f, 0.3f), InlineData("behind a post", 0.03f, 1)]
    public void Touched_crate_stays_in_place_until_the_finger_moves_farther_than_during_a_tap(
        string place, float drift, float seconds)
    {
        var others = new List<SceneObject>();
        if (place == "behind another") others.Add(CreateProp("Crate", new(-2, 0, -0.9f)));
        else if (place == "behind a post") CreateBlock("Post", new(-2.3f, 1.25f, -0.6f), new(0.4f, 2.5f, 0.4f));
        else if (place == "below a bridge")
            others.AddRange([CreateProp("Crate", new(-1.2f, 0, 0)), CreateProp("Crate", new(-1.6f, 0.71f, 0))]);
        else others.AddRange([CreateProp("Crate", new(-2, 0.71f, 0)), CreateProp("Crate", new(-2, 1.42f, 0))]);
        _play.StepFor(1);
        SceneObject[] crates = [_crate, .. others];
        var before = Array.ConvertAll(crates, static crate => crate.Transform.Position);
        var finger = OnScreen(before[0] + new Vector3(0.1f, place == "behind another" ? 0.65f : 0.35f, 0));
        _play.Hand.Press(finger);
        Assert.True(_crate.Need<DraggableProp>().IsHeld);
        for (float time = 0; time < seconds; time += 1 / 60f)
            _play.Hand.Move(finger + new Vector2(drift * Display.Main.RenderingSize.Y * MathF.Sin(time * 20), 0));
        _play.Hand.Lift();
        _play.StepFor(1);
        for (int i = 0; i < crates.Length; i++) AssertAt(before[i], crates[i], i == 0 ? 0.01f : 0.03f);
    }

    /// <summary>The player sees what is behind a lamp post. Crates used to land in front of it.</summary>
    [Theory, InlineData(0, 0), InlineData(0, 0.71f), InlineData(0.3f, 0)]
    public void Crate_can_be_put_behind_a_lamp_post(float x, float height)
    {
        CreateBlock("Post", new(0, 1.25f, -2), new(0.4f, 2.5f, 0.4f));
        if (height > 0) CreateProp("Crate", new(x, 0, 0));
        _play.StepFor(0.5f);
        DragTo(_crate, new(x, height, 0));
        AssertAt(new(x, height, 0), _crate);
    }

    /// <summary>Each time, the prop used to land 15 cm farther away.</summary>
    [Fact]
    public void Prop_that_is_dragged_back_to_its_position_has_not_moved()
    {
        var before = _crate.Transform.Position;
        for (int i = 0; i < 3; i++)
        {
            var grip = OnScreen(_crate.Transform.Position + new Vector3(0, 0.35f, 0));
            _play.Hand.Drag(grip, grip + new Vector2(100, 0));
            _play.Hand.Drag(grip + new Vector2(100, 0), grip);
            _play.Hand.Lift();
            _play.StepFor(0.5f);
        }
        AssertAt(before, _crate, 0.06f);
    }

    /// <summary>
    /// One child builds towers, and another one puts crates on free ground beside and behind them. Their fingers miss
    /// by up to a centimetre on a tablet.
    /// </summary>
    /// <param name="wish">The lowest percentage of crates that have to land where the child wants them.</param>
    [Theory, InlineData("tower", 98), InlineData("ground", 91), InlineData("ground, second attempt", 97)]
    [InlineData("ground, corrected", 99)]
    public void Crates_land_where_unsteady_children_want_them(string wish, int minPercentage)
    {
        int count = 0, successes = 0;
        for (int layout = 0; layout < 30; layout++)
        {
            var random = new Random(layout);
            var towers = new List<SceneObject[]>();
            while (towers.Count < 4)
            {
                var position = new Vector3(random.NextSingle() * 6 - 3, 0, random.NextSingle() * 5 - 3);
                if (towers.Exists(tower => Vector3.Distance(tower[0].Transform.Position, position) < 1.1f)) continue;
                int height = random.Next(1, 4);
                var crates = new SceneObject[height];
                for (int i = 0; i < height; i++)
                    crates[i] = CreateProp("Crate", position + new Vector3(0, 0.71f * i, 0));
                towers.Add(crates);
            }
            _play.StepFor(0.3f);
            foreach (var tower in towers)
            {
                var top = tower[^1].Transform.Position + new Vector3(0, 0.71f, 0);
                var target = wish == "tower" ? top : FindGroundNear(tower[0].Transform.Position, random);
                if (!IsVisible(target)) continue;
                _crate.Transform.Place(new(4, 0, -4.5f), Quaternion.Identity);
                _play.StepFor(0.2f);
                count++;
                Drop(target, random, isLooking: wish.Contains("corrected"));
                bool isRetrying = wish.Contains("second") && _crate.Transform.Position.Y > 0.5f;
                if (isRetrying)
                {
                    // The child sees that the crate has to move farther.
                    var direction = (target - _crate.Transform.Position).WithY(0).Normalized();
                    Drop(target + 0.6f * direction, random);
                }
                var offset = _crate.Transform.Position - target;
                if (Math.Abs(offset.Y) < 0.2f && offset.Length() < 1.2f) successes++;
            }
            foreach (var crate in towers.SelectMany(static tower => tower)) Objects.Destroy(crate);
            _play.Step();
        }
        Assert.InRange(count, 60, 120);
        Assert.InRange(100 * successes / count, minPercentage, 100);
    }

    private Vector3 FindGroundNear(Vector3 position, Random random)
    {
        for (int tries = 0; tries < 100; tries++)
        {
            var ground = position + new Vector3(random.NextSingle() * 3 - 1.5f, 0, random.NextSingle() * 3 - 1);
            if (_crate.Need<StageModeProp>().CanPlaceObjectAt(ground) && IsVisible(ground)) return ground;
        }
        return new(0, -1, 0);
    }

    private static bool IsVisible(Vector3 point)
    {
        var sight = Camera.Main!.ScreenRay(OnScreen(point));
        return Physics.Raycast(sight, out var hit) && Vector3.Distance(hit.Point, point) < 0.1f;
    }

    /// <param name="isLooking">
    /// True if the child wants the crate on the ground, and moves it farther while it is drawn on a tower.
    /// </param>
    private void Drop(Vector3 target, Random random, bool isLooking = false)
    {
        var deviation = new Vector2(random.NextSingle() - 0.5f, random.NextSingle() - 0.5f);
        var miss = deviation * 0.08f * Display.Main.RenderingSize.Y;
        var grip = OnScreen(_crate.Transform.Position + new Vector3(0, 0.35f, 0));
        var finger = grip + OnScreen(target) - OnScreen(_crate.Transform.Position) + miss;
        _play.Hand.Drag(grip, finger, frames: 8);
        for (int i = 0; isLooking && i < 5 && _crate.Transform.VisualPosition is { Y: > 0.5f } drawn; i++)
        {
            finger += (OnScreen(target) - OnScreen(drawn)).Normalized() * 0.03f * Display.Main.RenderingSize.Y;
            _play.Hand.Move(finger);
        }
        _play.Hand.Lift();
        _play.StepFor(0.7f, 1 / 30f);
    }

    /// <summary>The crate used to jump up and down, up to 29 times a second.</summary>
    [Theory, InlineData("Crate", 1, -1), InlineData("Barrel", 0, -1), InlineData("Beach/RowingBoat", 1, 0)]
    public void Held_crate_does_not_jump_while_the_finger_trembles_at_an_edge(string other, float right, float up)
    {
        var below = CreateProp(other, new(1, 0, -2));
        _play.StepFor(0.5f);
        DragTo(_crate, below.Transform.Position + new Vector3(0, 0.5f, 0), release: false);
        var finger = Input.Devices.Touches[0];
        var step = new Vector2(right, up) * 2;
        while (!HasJumped(finger += step)) Assert.InRange(_crate.Transform.Position.Y, 0.4f, 1);
        int jumps = 0;
        for (int i = 0; i < 20; i++)
            if (HasJumped(finger - step * (i % 2 * 3))) jumps++;
        Assert.Equal(0, jumps);

        bool HasJumped(Vector2 to)
        {
            var before = OnScreen(_crate.Transform.VisualPosition);
            _play.Hand.Move(to);
            return Vector2.Distance(before, OnScreen(_crate.Transform.VisualPosition)) > 15;
        }
    }

    /// <summary>The sound of a tap depends on the surface below the crate.</summary>
    [Fact]
    public void Tapped_crate_finds_the_crate_below_it()
    {
        var upper = CreateProp("Crate", _crate.Transform.Position + new Vector3(0, 0.71f, 0)).Need<StackableNavMeshProp>();
        _play.StepFor(0.5f);
        var below = new List<SceneObject?>();
        upper.TouchBegan += _ => below.Add(upper.StackableFoundByRaycast?.Object);
        upper.TouchEnded += _ => below.Add(upper.StackableFoundByRaycast?.Object);
        _play.Hand.Tap(OnScreen(upper.Transform.Position + new Vector3(0, 0.35f, 0)));
        Assert.Equal([_crate, _crate], below);
    }

    /// <summary>The stone used to count as a wall, and the crate landed in front of it.</summary>
    [Fact]
    public void Prop_released_over_the_edge_of_a_paving_stone_stays_there()
    {
        CreateBlock("Stone", new(0, 0.02f, -3), new(2, 0.04f, 2));
        Objects.Find("Stone")!.Layer = Layers.Find("Terrain");
        DragTo(_crate, new(0, 0.02f, -4));
        AssertAt(new(0, 0.04f, -4), _crate, 0.02f);
    }

    [Fact]
    public void Prop_released_over_a_wall_lands_on_free_ground()
    {
        DragTo(_crate, new(3, 2, 2));
        Assert.InRange(_crate.Transform.Position.Y, -0.05f, 0.05f);
        Assert.InRange(Vector3.Distance(_crate.Transform.Position, new(3, 0, 2)), 0.5f, 2.5f);
        var middle = _crate.Transform.Position + new Vector3(0, 0.36f, 0);
        int obstacles = ~(1 << Layers.Find("Terrain")) & ~(1 << _crate.Layer);
        Assert.False(Physics.AnyInSphere(middle, 0.3f, obstacles));
    }

    [Fact]
    public void Prop_released_over_a_characters_tail_lands_beside_the_character()
    {
        var character = Objects.New("Somebody").Add<Navigator>();
        (character.Length, character.Radius) = (1.6f, 0.3f);
        character.Warp(new(0, 0, -4));
        DragTo(_crate, new(0, 0, -4.8f), release: false);
        Assert.Equal("SpotTaken", MarkerBelow(_crate));
        _play.Hand.Lift();
        _play.StepFor(1);
        AssertAt(new(0, 0, -4.8f), _crate, 0.5f);
        Assert.False(Navigation.IsOccupied(_crate.Transform.Position, 0.33f));
    }

    /// <summary>The prop used to land behind the character, where nobody saw it.</summary>
    /// <param name="layer">The player's friends are on the second one.</param>
    [Theory, InlineData(0.2f, "Default"), InlineData(0.7f, "Ignore Raycast"), InlineData(1.15f, "Default")]
    public void Prop_released_over_a_character_lands_in_front_of_it(float height, string layer)
    {
        var character = Objects.New("Somebody").Add<Navigator>();
        character.Object.Layer = Layers.Find(layer);
        (character.Length, character.Radius) = (1.2f, 0.3f);
        character.Object.Add<BoxCollider>().Size = new(0.6f, 1.2f, 1.2f);
        character.Get<BoxCollider>()!.Center = new(0, 0.6f, 0);
        character.Warp(new(0, 0, -3));
        _play.Step();
        DragTo(_crate, new(0, height, -3.6f));
        AssertAt(new(0, 0, -4.1f), _crate, 0.5f);
        Assert.False(Navigation.IsOccupied(_crate.Transform.Position, 0.33f));
    }

    private static SceneObject CreateHouse()
    {
        CreateBlock("House", new(0, 1.5f, 5), new(8, 3, 2));
        var house = Objects.Find("House")!;
        house.Layer = Layers.Find("Detection");
        AddQuad(house, new(8, 3), front: -1);
        return house;
    }

    /// <summary>
    /// Adds a rectangle that faces the camera, at the given distance in front of the object's centre.
    /// </summary>
    private static void AddQuad(SceneObject prop, Vector2 size, float front = 0)
    {
        var (x, y) = (size.X / 2, size.Y / 2);
        prop.Add<MeshFilter>().SharedMesh = new Mesh
        {
            Vertices = [new(-x, -y, front), new(-x, y, front), new(x, y, front), new(x, -y, front)],
            Triangles = [0, 1, 2, 0, 2, 3]
        };
        prop.Add<MeshRenderer>().SharedMaterial = new Material(Shader.Toy);
    }

    [Theory, InlineData(4.6f, 0), InlineData(7.5f, 0), InlineData(14, 3)]
    public void Prop_dragged_across_a_house_never_disappears_behind_it(float depth, float height)
    {
        CreateHouse();
        DragTo(_crate, new(0, 0, depth), release: false);
        Assert.Equal(height + 0.1f, _crate.Transform.Position.Y, 0.05f);
        Assert.InRange(_crate.Transform.Position.Z, 3, 5.8f);
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.InRange(_crate.Transform.Position.Z, 2, 4);
    }

    /// <summary>At each wall and each edge of a roof, props used to jump to the ground and back.</summary>
    [Fact]
    public void Prop_stays_under_the_finger_across_a_house_and_glides_to_the_ground()
    {
        CreateHouse();
        float tolerance = 0.04f * Display.Main.RenderingSize.Y;
        var finger = OnScreen(_crate.Transform.Position + new Vector3(0, 0.35f, 0));
        var shown = OnScreen(_crate.Transform.Position);
        var grip = finger - shown;
        _play.Hand.Press(finger);
        foreach (var target in (Vector3[])[new(-2, 0, 3.8f), new(-1, 2, 3.9f), new(0, 3, 5), new(2, 1, 3.9f)])
            for (var (from, i) = (finger, 1); i <= 30; i++)
            {
                _play.Hand.Move(finger = Vector2.Lerp(from, OnScreen(target) + grip, i / 30f));
                shown = OnScreen(_crate.Transform.VisualPosition);
                Assert.InRange(Vector2.Distance(finger - shown, grip), 0, tolerance);
            }
        Input.Devices.Touches.Clear();
        for (int i = 0; i < 30; i++)
        {
            _play.Step();
            Assert.InRange(Vector2.Distance(shown, shown = OnScreen(_crate.Transform.VisualPosition)), 0, tolerance);
        }
        AssertAt(_crate.Transform.VisualPosition, _crate, 0.01f);
        Assert.InRange(_crate.Transform.Position.Y, -0.05f, 0.05f);
    }

    /// <summary>The prop used to jump to the end of its path, and then kept this distance from the finger.</summary>
    [Fact]
    public void Prop_picked_up_again_while_it_glides_stays_under_the_finger()
    {
        CreateHouse();
        DragTo(_crate, new(0, 2, 3.9f), release: false);
        _play.Hand.Lift();
        _play.StepUntil(() => !_crate.Need<DraggableProp>().IsHeld, seconds: 0.2f);
        _play.Step(3);
        var shown = _crate.Transform.VisualPosition;
        Assert.InRange(shown.Y, 1, 2);
        var grip = OnScreen(shown + new Vector3(0, 0.35f, 0));
        _play.Hand.Press(grip);
        _play.StepFor(0.6f);                                 // longer than the crate would glide
        Assert.InRange(Vector3.Distance(shown, _crate.Transform.VisualPosition), 0, 0.3f);
        _play.Hand.Drag(grip, grip + OnScreen(new(-3, 0, -3)) - OnScreen(shown), frames: 20);
        _play.Hand.Lift();
        _play.StepFor(1);
        AssertAt(new(-3, 0, -3), _crate, 0.2f);
    }

    /// <summary>The prop may have rolled behind the house, or may have been left there in an earlier session.</summary>
    [Fact]
    public void Prop_behind_a_house_moves_into_view()
    {
        var house = CreateHouse();
        _crate.Transform.Position = new(1, 0, 7);
        _play.StepFor(2);
        var camera = Camera.Main!.Transform.Position;
        var sight = new Ray(camera, _crate.Transform.Position - camera);
        bool isHidden = house.Get<Collider>()!.Bounds.Intersects(sight, out _);
        Assert.False(isHidden, $"{_crate.Transform.Position}");
        var newPosition = _crate.Transform.Position;
        _play.StepFor(2);
        AssertAt(newPosition, _crate);
    }

    /// <summary>Objects without a collider can hide a prop, too.</summary>
    [Fact]
    public void Prop_hidden_by_an_object_without_a_collider_moves_into_view()
    {
        var flower = Objects.New("Flower");
        AddQuad(flower, new(1.5f, 2));
        flower.Transform.Position = new(-3, 1, 4);
        _crate.Transform.Position = new(0, 0, 5);
        _play.StepFor(2);
        AssertAt(new(0, 0, 5), _crate);
        flower.Transform.Position = new(0, 1, 4);
        _play.StepFor(2);
        Assert.True(IsVisible(-0.25f) || IsVisible(0.25f), $"{_crate.Transform.Position}");

        bool IsVisible(float side)
        {
            var point = _crate.Transform.Position + new Vector3(side, 0.35f, 0);
            var sight = new Sightline(Camera.Main!.Transform.Position, point);
            return !sight.IsBlockedBy(flower.Get<MeshRenderer>()!, out _);
        }
    }

    /// <summary>The prop is on the open lawn, at the front edge of the lawn, or on top of another crate.</summary>
    [Theory, InlineData(0, 0), InlineData(-7.5f, 0), InlineData(0, 0.71f)]
    public void Visible_prop_does_not_move_when_the_camera_looks_elsewhere(float depth, float height)
    {
        if (height > 0) CreateProp("Crate", new(1, 0, depth));
        _crate.Transform.Position = new(1, height, depth);
        _play.StepFor(0.5f);
        var position = _crate.Transform.Position;
        Assert.Equal(height, position.Y, 0.1f);
        Camera.Main!.Transform.Position += new Vector3(40, 0, 0);
        _play.StepFor(2.5f);
        AssertAt(position, _crate);
    }

    [Fact]
    public void Prop_placed_inside_a_wall_is_moved_to_a_valid_position()
    {
        _crate.Transform.Position = new(3, 0, 2);
        var prop = _crate.Need<StageModeProp>();
        prop.UpdateCachedStartingPosition();
        Assert.True(prop.IsStartingPositionCached && prop.CanPlaceObjectAt(prop.CachedStartingPosition));
        AssertAt(prop.CachedStartingPosition, _crate);
        Assert.InRange(Vector3.Distance(_crate.Transform.Position, new(3, 0, 2)), 0.5f, 2.5f);
    }

    [Fact]
    public void GetPositionAtElevation_keeps_the_screen_position()
    {
        var prop = _crate.Need<StageModeProp>();
        var point = new Vector3(1, 0, 2);
        var elevatedPoint = prop.GetPositionAtElevation(point, Camera.Main!, Vector3.UnitY, 1.5f);
        Assert.Equal(1.5f, elevatedPoint.Y, 0.001f);
        Assert.True(Vector2.Distance(OnScreen(point), OnScreen(elevatedPoint)) < 0.1f);
    }

    /// <summary>The search for free ground takes smaller steps for smaller props.</summary>
    [Theory, InlineData("Crate", -9.5f), InlineData("Beach/Skittle", -15)]
    public void Prop_released_beyond_the_walkable_ground_lands_at_its_edge(string name, float x)
    {
        var prop = CreateProp(name, new(2, 0, -2));
        _play.StepFor(0.5f);
        DragTo(prop, new(x, 0, 0));
        Assert.InRange(prop.Transform.Position.X, -8.1f, -7);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Prop_released_over_the_sea_splashes_and_returns_to_the_shore(bool isShallow)
    {
        var lawn = Objects.Find("Lawn")!.Get<BoxCollider>()!;
        (lawn.Size, lawn.Center) = (new(40, 1, 28), new(0, 0, -6));
        if (isShallow) CreateBlock("SeaBed", new(0, -1.5f, 14), new(40, 1, 12));
        var splash = CreateProp("Sea", new(0, -0.3f, 0)).Transform.Find("Drops")!.Object.Get<ParticleSystem>()!;
        DragTo(_crate, new(0, -0.1f, 10), release: false);
        AssertAt(new(0, 0, 10), _crate, 0.5f);
        Assert.False(splash.IsPlaying);
        _play.Hand.Lift();
        _play.StepUntil(() => splash.IsPlaying, seconds: 0.2f);
        Assert.InRange(Vector3.Distance(new(0, -0.3f, 10), splash.Transform.Position), 0, 0.5f);
        _play.StepFor(1);
        Assert.InRange(_crate.Transform.Position.Z, 6, 8.1f);
    }

    [Theory, InlineData("locked"), InlineData("hidden"), InlineData("unregistered")]
    public void Interrupted_drag_puts_the_prop_down(string cause)
    {
        DragTo(_crate, new(1, 0, -2), release: false);
        if (cause == "locked") CharacterUtilities.SetCharacterControlsLocked(true, this, false);
        else if (cause == "hidden") _crate.SetActive(false);
        else _crate.Get<DraggableProp>()!.SetTouchManagerRegistration(false);
        _play.Step(2);
        AssertAt(new(1, 0, -2), _crate);
        _play.Hand.Move(OnScreen(new(-3, 0, 0)));
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        AssertAt(new(1, 0, -2), _crate);
    }

    [Fact]
    public void Dragging_a_prop_allocates_nothing()
    {
        _play.Hand.Press(OnScreen(new(6, 0, 6)));
        _play.Step(10);
        long before = Play.AllocatedBytes(() => _play.Step());
        _play.Hand.Lift();
        DragTo(_crate, new(1, 0, -2), release: false);
        _play.Step(10);
        Assert.Equal(before, Play.AllocatedBytes(() => _play.Step()));
    }

    [Fact]
    public void Spiral_search_returns_positions_in_rings_from_the_inside_out()
    {
        var counts = new SortedDictionary<int, int>();
        var spiral = new Spiral(1, 4.5f);
        while (spiral.Next(out var offset))
        {
            int ring = (int)MathF.Round(offset.Length());
            counts[ring] = counts.GetValueOrDefault(ring) + 1;
        }
        Assert.Equal([40, 79, 119, 158, 1], counts.Values);
    }

    private static void AssertAt(Vector3 expected, SceneObject prop, float tolerance = 0.12f)
    {
        var actual = prop.Transform.Position;
        Assert.True(Vector3.Distance(expected, actual) < tolerance, $"{actual} instead of {expected}");
    }
}
