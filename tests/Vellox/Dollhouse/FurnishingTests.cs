using Kestry.Audio;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.TouchInput;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Dollhouse.Painting;
using Kestry.Vellox.Props;
using Kestry.Vellox.Props.Audio;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

/// <summary>The child's own room, while it is furnished.</summary>
[Trait("Length", "Long")]
public sealed class FurnishingTests : IDisposable
{
    private readonly Play _play = new();

    public FurnishingTests()
    {
        Enter();
        CoreServices.Get<IDollhouseService>()!.SetStatus(true);
        foreach (var cover in (string[])["EditBar", "Chest"]) Objects.Find(cover)!.SetActive(false);             // some things stand behind them
    }

    public void Dispose() => _play.Dispose();

    private void Enter()
    {
        _play.Start();
        Journey.Begin("GO_TO_CRYSTALLUMENHALL_STAGE", null);
        _play.Arrive("CrystalLumenhall");
    }

    private static IDollhousePropService Room => CoreServices.Get<IDollhousePropService>()!;

    private EditModeProp Put(string id, Vector3 place)
    {
        var proxy = Room.Bring(id, AssetReference.To("Room/Items/" + id), isUnique: id.StartsWith("Character", StringComparison.Ordinal));
        proxy.Transform.Position = place;
        _play.StepUntil(() => proxy.Prop is not null);
        _play.Step(2);
        return proxy.Prop!;
    }

    private static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    private static Vector2 Middle(EditModeProp thing) => OnScreen(thing.Get<Collider>()!.Bounds.Center);

    /// <summary>Takes it by its middle, and puts its foot down there.</summary>
    private void Carry(EditModeProp thing, Vector3 to, bool lift = true)
    {
        var grip = Middle(thing);
        _play.Hand.Drag(grip, grip + OnScreen(to) - OnScreen(thing.Transform.Position), frames: 20);
        if (!lift) return;
        _play.Hand.Lift();
        _play.StepFor(0.5f);
    }

    private static void AssertAt(Vector3 place, EditModeProp thing, float tolerance = 0.1f) =>
        Assert.True(Vector3.Distance(place, thing.Transform.Position) < tolerance, $"{thing.Transform.Position} and not {place}");

    [Fact]
    public void Held_it_is_carried_and_tapped_it_turns()
    {
        var sofa = Put("Furniture_Sofa_01", new(0, 0, 4));
        Carry(sofa, new(1, 0, 2));
        AssertAt(new(1, 0, 2), sofa);

        _play.Hand.Tap(Middle(sofa));
        AssertAt(new(1, 0, 2), sofa);
        Assert.Equal(90, sofa.Transform.Euler.Y, 0.1f);
        _play.Hand.Press(Middle(sofa));
        _play.StepFor(0.5f);                                 // a finger that rests takes it
        _play.Hand.Lift();
        Assert.Equal(90, sofa.Transform.Euler.Y, 0.1f);
        AssertAt(new(1, 0, 2), sofa);

        var table = Put("Furniture_CoffeeTable_01", new(2.6f, 0, 2));
        _play.Hand.Tap(Middle(table));
        _play.Hand.Tap(Middle(sofa));                        // turned, it would stand in the table
        Assert.Equal(270, sofa.Transform.Euler.Y, 0.1f);
    }

    [Fact]
    public void The_view_goes_with_a_finger_and_with_what_is_carried_to_the_edge()
    {
        static float At() => Camera.Main!.Transform.Position.X;
        var screen = Display.Main.RenderingSize;
        _play.Hand.Drag(screen * new Vector2(0.3f, 0.1f), screen * new Vector2(0.5f, 0.1f));
        _play.StepFor(0.5f);                                 // the finger rests
        float panned = At();
        Assert.InRange(panned, -1.7f, -1);
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.Equal(panned, At(), 0.02f);
        _play.Hand.Drag(screen * new Vector2(0.3f, 0.1f), screen * new Vector2(0.5f, 0.1f));
        _play.Hand.Lift();                                   // a flick goes on, up to the wall
        _play.StepFor(1);
        Assert.InRange(At(), -2.5f, -1.75f);

        var stool = Put("Furniture_Stool_01", new(-2, 0, 2));
        var grip = Middle(stool);
        _play.Hand.Drag(grip, screen * new Vector2(0.97f, 0.4f), frames: 10);
        _play.StepFor(3);
        Assert.InRange(At(), 1.75f, 2.5f);
        Assert.InRange(OnScreen(stool.Transform.Position).X / screen.X, 0.9f, 1);
        _play.Hand.Lift();
    }

    [Fact]
    public void A_locked_view_stays_and_is_unlocked_once()
    {
        var view = CoreServices.Get<IDollhouseCameraService>()!;
        var screen = Display.Main.RenderingSize;
        float Pan()
        {
            _play.Hand.Drag(screen * new Vector2(0.3f, 0.1f), screen * new Vector2(0.4f, 0.1f));
            _play.StepFor(0.5f);
            _play.Hand.Lift();
            float at = Camera.Main!.Transform.Position.X;
            _play.Hand.Drag(screen * new Vector2(0.4f, 0.1f), screen * new Vector2(0.3f, 0.1f));
            _play.StepFor(0.5f);
            _play.Hand.Lift();
            return at;
        }

        float usual = Pan();
        Assert.InRange(usual, -1, -0.4f);
        view.LockCamera();
        Assert.Equal(0, Pan(), 0.05f);
        view.UnlockCamera();
        view.UnlockCamera();
        Assert.Equal(usual, Pan(), 0.1f);
    }

    [Fact]
    public void A_view_that_was_locked_while_it_went_along_with_something_stays_there()
    {
        var view = CoreServices.Get<IDollhouseCameraService>()!;
        var stool = Put("Furniture_Stool_01", new(0, 0, 2));
        _play.Hand.Drag(Middle(stool), Display.Main.RenderingSize * new Vector2(0.97f, 0.4f), frames: 10);
        _play.StepFor(3);
        view.LockCamera();
        _play.Hand.Lift();
        view.UnlockCamera();
        _play.StepFor(1);
        Assert.InRange(Camera.Main!.Transform.Position.X, 1.75f, 2.5f);
    }

    [Fact]
    public void What_lies_behind_a_blocker_stays_until_that_is_gone()
    {
        var (stool, table) = (Put("Furniture_Stool_01", new(0, 0, 4)), Put("Furniture_SideTable_01", new(2, 0, 4)));
        var blocker = Objects.New("Blocker");
        blocker.Transform.Position = Camera.Main!.ScreenRay(Middle(stool)).At(3);
        blocker.Add<BoxCollider>().Size = new(0.4f, 0.4f, 0.1f);
        blocker.Add<DollhousePropTouchBlocker>();
        Carry(stool, new(0, 0, 2));
        AssertAt(new(0, 0, 4), stool);
        Carry(table, new(2, 0, 2));
        AssertAt(new(2, 0, 2), table);

        _play.Hand.Press(Middle(stool));
        Objects.Destroy(blocker);
        _play.Step();
        _play.Hand.Lift();
        Carry(stool, new(0, 0, 2));
        AssertAt(new(0, 0, 2), stool);
    }

    [Fact]
    public void Over_others_it_is_red_and_goes_back()
    {
        var (sofa, stool) = (Put("Furniture_Sofa_01", new(0, 0, 4)), Put("Furniture_Stool_01", new(-2, 0, 1.5f)));
        Carry(stool, new(0, 1.1f, 4.2f), lift: false);
        _play.StepFor(0.4f);
        Assert.False(stool.HasValidPlacement);
        Assert.True(stool.Get<Collider>()!.IsTrigger);
        _play.Hand.Lift();
        AssertAt(new(-2, 0, 1.5f), stool);
        Assert.False(stool.Get<Collider>()!.IsTrigger);
        AssertAt(new(0, 0, 4), sofa);
    }

    [Fact]
    public void What_one_finger_has_out_of_a_tray_no_other_one_takes()
    {
        var stool = Put("Furniture_Stool_01", new(0, 0, 3));
        var touch = new TouchEvent(7, Middle(stool), default, 0, 1, TouchPhase.Moved);
        stool.SimulateOnTouchBegan(touch);
        stool.SimulateOnTouchMoved(touch);
        Carry(stool, new(2, 0, 2));
        Assert.Equal((1, 7), (CoreServices.Get<IDollhouseService>()!.HeldProps, stool.TouchId));
        stool.SimulateOnTouchEnded(touch);
        Assert.Equal(0, CoreServices.Get<IDollhouseService>()!.HeldProps);           // or the trays would stay away
    }

    [Fact]
    public void What_comes_back_stands_beside_whatever_another_finger_has_put_there()
    {
        var (table, garrow, plant) = (Put("Furniture_CoffeeTable_01", new(2.6f, 0, 2)), Put("Character_Garrow", new(-2, 0, 2)), Put("Furniture_Plant_01", new(0, 0, 2)));
        Carry(garrow, new(-2.6f, 0, 2));
        var (home, grip) = (garrow.Transform.Position, Middle(plant));
        var way = OnScreen(home) - OnScreen(plant.Transform.Position);
        _play.Hand.Drag(Middle(garrow), Middle(table), frames: 20);
        for (int i = 0; i <= 20; i++)
        {
            Input.Devices.Touches[1] = grip + way * i / 20;
            _play.Step();
        }
        Input.Devices.Touches.Remove(1);
        _play.StepFor(0.5f);
        AssertAt(home, plant);
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        AssertAt(home, garrow, 1);
        Assert.InRange(Overlap(garrow.Get<Collider>()!.Bounds, plant.Get<Collider>()!.Bounds), -1, 0.01f);
    }

    /// <summary>Yesterday's things, too.</summary>
    [Fact]
    public void A_lamp_that_is_let_go_over_a_sofa_is_back_on_its_table()
    {
        var table = Put("Furniture_CoffeeTable_01", new(0, 0, 3));
        var top = new Vector3(0, table.Get<Collider>()!.Bounds.Max.Y, 3);
        var (lamp, sofa) = (Put("Decor_DeskLamp_02", top), Put("Furniture_Sofa_01", new(3, 0, 4)));
        Carry(lamp, sofa.Transform.Position with { Y = sofa.Get<Collider>()!.Bounds.Max.Y });
        AssertAt(top, lamp);
    }

    [Fact]
    public void What_stands_on_a_table_rides_along()
    {
        var (table, lamp) = (Put("Furniture_CoffeeTable_01", new(0, 0, 3)), Put("Decor_DeskLamp_02", new(-2, 0, 1.5f)));
        float top = table.Get<Collider>()!.Bounds.Max.Y;
        Carry(lamp, new(0, top, 3));
        AssertAt(new(0, top, 3), lamp);

        Carry(table, new(2, 0, 2));
        AssertAt(new(2, 0, 2), table);
        AssertAt(new(2, top, 2), lamp);
        Carry(lamp, new(-2, 0, 2));
        AssertAt(new(-2, 0, 2), lamp);
    }

    [Fact]
    public void Friends_sit_down_where_there_is_a_seat()
    {
        var (sofa, tansy) = (Put("Furniture_Sofa_01", new(0, 0, 4)), Put("Character_Tansy", new(-2, 0, 1.5f)));
        Carry(tansy, new(0.6f, 0.5f, 3.8f), lift: false);
        Assert.True(IsOutlined());
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.False(IsOutlined());
        var seat = sofa.Transform.Find("Seat3")!;
        AssertAt(seat.Position, tansy, 0.01f);

        _play.Hand.Tap(Middle(tansy));                       // the finger means her, though half of her is within the sofa
        _play.StepFor(0.5f);
        var moves = tansy.Object.InChildren<Animator>()!;
        Assert.True(moves.Current(3).Is("Giggle"));
        AssertAt(seat.Position, tansy, 0.01f);
        Assert.Equal(0, sofa.Transform.Euler.Y, 0.1f);

        Carry(sofa, new(1, 0, 2));
        AssertAt(seat.Position, tansy, 0.01f);
        AssertAt(new(1, 0, 2), sofa);
        sofa.CharacterPropFurniture!.ReloadSlotData();
        _play.Step();
        AssertAt(seat.Position, tansy, 0.01f);
        Assert.Same(tansy, Assert.Single(sofa.CharacterPropFurniture.GetCharacterProps()));

        Carry(tansy, new(-2, 0, 1.5f));
        AssertAt(new(-2, 0, 1.5f), tansy);
        Assert.Empty(sofa.CharacterPropFurniture!.GetCharacterProps());
        _play.StepFor(2);
        _play.Hand.Tap(Middle(tansy));
        _play.StepFor(0.5f);
        Assert.True(moves.Current(0).Is("HappyDance"));

        bool IsOutlined() => sofa.Object.AllInChildren<MeshRenderer>().All(static part => Array.Exists(part.SharedMaterials, static material => material?.Shader == Shader.OutlineFill));
    }

    /// <summary>Above its arm, beside its back, there is only air.</summary>
    [Theory]
    [InlineData("Character_Tansy", 1.1f, 0.75f, true), InlineData("Character_Tansy", 0, 0.5f, false)]
    [InlineData("Furniture_Stool_01", 1.2f, 0.51f, true), InlineData("Furniture_Stool_01", 0, 0.3f, false)]
    public void Behind_a_sofa_a_finger_means_what_it_is_seen_to_touch(string id, float side, float height, bool isSeen)
    {
        var sofa = Put("Furniture_Sofa_01", new(0, 0, 3));
        var away = Vector3.Normalize(Camera.Main!.Transform.Forward with { Y = 0 });
        var place = sofa.Transform.Position + away + Camera.Main.Transform.Right * side;
        var behind = Put(id, place);
        _play.StepFor(0.5f);
        var grip = OnScreen(behind.Transform.Position + new Vector3(0, height, 0));
        Assert.Same(sofa.Object, TouchManager.Instance.FindFirst(grip));

        _play.Hand.Drag(grip, grip - new Vector2(Display.Main.RenderingSize.X * 0.2f, 0), frames: 20);
        Assert.Equal((isSeen, !isSeen), (Vector3.Distance(place, behind.Transform.Position) > 0.5f, Vector3.Distance(new(0, 0, 3), sofa.Transform.Position) > 0.5f));
        _play.Hand.Lift();
    }

    [Fact]
    public void A_finger_right_beside_the_stem_of_a_lamp_means_that_and_not_the_sofa_behind()
    {
        var (lamp, sofa) = (Put("Furniture_FloorLamp_02", new(0, 0, 2.5f)), Put("Furniture_Sofa_01", new(0, 0, 4)));
        _play.Hand.Press(OnScreen(lamp.Transform.Position + new Vector3(0.2f, 0.6f, 0)));
        _play.StepFor(0.5f);
        Assert.Equal((true, false), (lamp.IsHeld, sofa.IsHeld));
        _play.Hand.Lift();
    }

    /// <summary>A child pulls things to herself. There they jumped back to where they had been.</summary>
    [Theory, InlineData("Furniture_Sofa_01"), InlineData("Furniture_Stool_01")]
    public void What_is_let_go_too_far_in_front_stands_at_the_edge(string id)
    {
        var thing = Put(id, new(0, 0, 4));
        Carry(thing, new(1, 0, 0.2f));
        AssertAt(new(1, 0, 0.9f), thing, 0.5f);
    }

    /// <summary>Its middle was on free floor, and a half of it in the wall.</summary>
    [Theory, InlineData("Furniture_Sofa_01", 0.5f, 5.7f), InlineData("Furniture_Stool_01", 3.2f, 5.7f)]
    public void What_is_pushed_against_a_wall_stands_there(string id, float x, float z)
    {
        var thing = Put(id, new(0, 0, 3));
        Carry(thing, new(x, 0, z));
        AssertAt(new(x, 0, z), thing, 0.3f);
    }

    /// <summary>She was back at her seat, but in the air.</summary>
    [Fact]
    public void A_friend_who_is_let_go_where_she_cannot_stand_sits_again()
    {
        var (sofa, tansy) = (Put("Furniture_Sofa_01", new(0, 0, 4)), Put("Character_Tansy", new(-2, 0, 1.5f)));
        var table = Put("Furniture_CoffeeTable_01", new(2.6f, 0, 2));
        Carry(tansy, new(0, 0.5f, 4));
        Assert.True(IsSeated(tansy));
        Carry(tansy, table.Transform.Position);
        Assert.True(IsSeated(tansy));
        Carry(sofa, new(-1, 0, 2.5f));
        AssertAt(Assert.Single(sofa.CharacterPropFurniture!.GetCharacterProps()).Transform.Position, tansy);
        Assert.InRange(Vector3.Distance(tansy.Transform.Position, sofa.Transform.Position), 0, 1.2f);
    }

    /// <summary>By another finger, while the first one holds what lay on it.</summary>
    [Theory, InlineData("Furniture_CoffeeTable_01", "Decor_DeskLamp_02"), InlineData("Furniture_Armchair_01", "Character_Tansy")]
    public void What_was_borne_by_something_that_is_gone_stands_on_the_floor(string below, string above)
    {
        var (bearer, thing) = (Put(below, new(0, 0, 3)), Put(above, new(-2, 0, 1.5f)));
        var post = Put("Furniture_FloorLamp_02", new(2.6f, 0, 2));
        Carry(thing, new(0, bearer.Get<Collider>()!.Bounds.Max.Y, 3));
        Assert.True(thing.Transform.Position.Y > 0.2f);
        Carry(thing, post.Transform.Position, lift: false);
        bearer.ReturnToInventory();
        _play.Step();
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.Equal(0, thing.Transform.Position.Y, 0.02f);
    }

    [Fact]
    public void Who_looks_through_the_telescope_is_seen_at_its_other_end()
    {
        var (telescope, brisa) = (Put("Furniture_Telescope", new(0, 0, 3)), Put("Character_Brisa", new(-2, 0, 1.5f)));
        var eye = telescope.Transform.Find("Eye")!.Object.InChildren<MeshRenderer>()!.Material!;
        Assert.Equal(0, eye.Color.A);
        Carry(brisa, new(0, 0.5f, 3), lift: false);
        _play.StepFor(1);
        _play.Hand.Lift();
        _play.StepFor(0.8f);
        Assert.Equal(1, eye.Color.A);
        _play.StepUntil(() => eye.Color.A < 0.8f);           // it blinks
        _play.StepUntil(() => eye.Color.A == 1);
        Carry(brisa, new(-3, 0, 1.5f));
        Assert.Equal(0, eye.Color.A);
    }

    /// <summary>Somebody has put a second stool before it.</summary>
    [Fact]
    public void Two_who_have_looked_through_a_telescope_leave_no_eye_behind()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("test/Pair.template.json", """
            {"name": "Pair", "template": "Room/Items/Furniture_Telescope", "children": [{"name": "Seat2", "position": [1, 0, -0.78]}], "set": {":TelescopeProp": {"_characterAnchors": ["#Seat1", "#Seat2"]}}}
            """);
        var telescope = Objects.Copy(Resources.Load<SceneObject>("Pair")!).Need<TelescopeProp>();
        telescope.Object.SetActive(true);
        var eye = telescope.Transform.Find("Eye")!.Object.InChildren<MeshRenderer>()!.Material!;
        FurniturePlacementAnimatedProp[] friends = [(FurniturePlacementAnimatedProp)Put("Character_Brisa", new(-2, 0, 1.5f)), (FurniturePlacementAnimatedProp)Put("Character_Tansy", new(2, 0, 1.5f))];
        foreach (var friend in friends) Assert.True(telescope.CharacterDroppedOnFurniture(friend.Transform.Position, friend, automaticDrop: true));
        _play.StepUntil(() => eye.Color.A == 1);
        foreach (var friend in friends) telescope.RemoveCharacterFromFurniture(friend, saveData: false);
        _play.StepFor(6);
        Assert.Equal(0, eye.Color.A);
        _play.StepFor(1);
        Assert.Equal(0, eye.Color.A);
    }

    [Fact]
    public void Doors_open_at_a_tap_and_close_at_the_next_one()
    {
        var credenza = Put("Furniture_Credenza_01", new(0, 0, 3));
        var doors = credenza.Transform.Find("Look")!.Object.Get<Animator>()!;
        foreach (var state in (string[])["Opening", "Closing", "Opening"])
        {
            _play.Hand.Tap(Middle(credenza));
            _play.StepFor(1);
            Assert.True(doors.Current(0).Is(state));
        }
    }

    [Fact]
    public void A_globe_turns_to_its_end_before_it_answers_again()
    {
        var globe = Put("Decor_Globe", new(0, 0, 3));
        var look = globe.Transform.Find("Look")!.Object.Get<Animator>()!;
        _play.Hand.Tap(Middle(globe));
        _play.StepFor(0.2f);
        float before = look.Current(0).NormalizedTime;
        Assert.True(look.Current(0).Is("Turning") && before < 0.8f, $"{before}");
        _play.Hand.Tap(Middle(globe));
        _play.Step(2);
        Assert.True(look.Current(0).NormalizedTime > before);
    }

    [Fact]
    public void Fish_swim_over_the_walls_while_the_magic_lantern_is_on()
    {
        var lantern = Put("Decor_MagicLantern", new(0, 0, 3));
        var fish = Enumerable.Range(1, 9).Select(i => lantern.Transform.Find($"Fish{i}")!).ToArray();
        _play.StepFor(5);
        var seen = Array.FindAll(fish, static one => one.Object.ActiveSelf);
        Assert.InRange(seen.Length, 4, 8);
        Assert.All(seen, static one => Assert.True(Math.Abs(one.Position.X) > 5.8f || one.Position.Z > 5.8f, $"{one.Position}"));
        _play.Hand.Tap(Middle(lantern));
        _play.Step();
        Assert.DoesNotContain(fish, static one => one.Object.ActiveSelf);
    }

    [Fact]
    public void What_finds_no_room_goes_back_into_its_tray()
    {
        for (int i = 0; i < 30; i++) Room.Bring("Furniture_DiningTable_01", AssetReference.To("Room/Items/Furniture_DiningTable_01"), isUnique: false).Transform.Position = new(i % 6 * 2 - 5, 0, i / 6 * 1.2f + 0.6f);
        _play.StepFor(0.5f);
        var collection = CoreServices.Get<IInventoryService>()!.GetCollection("Furniture");
        int before = collection.GetQuantity("Furniture_Stool_01");
        var stool = Put("Furniture_Stool_01", new(0, 0, 3));
        var touch = new TouchEvent(0, OnScreen(stool.Transform.Position), default, 0, 1, TouchPhase.Moved);
        stool.SimulateOnTouchBegan(touch);
        stool.SimulateOnTouchMoved(touch);
        stool.SimulateOnTouchEnded(touch);
        _play.Step(2);
        Assert.True(stool == null);
        Assert.Equal(before + 1, collection.GetQuantity("Furniture_Stool_01"));
    }

    [Fact]
    public void Tomorrow_all_of_it_is_still_there()
    {
        var table = Put("Furniture_CoffeeTable_01", new(0, 0, 3));
        float top = table.Get<Collider>()!.Bounds.Max.Y;
        Carry(Put("Decor_DeskLamp_02", new(-2, 0, 1.5f)), new(0, top, 3));
        Carry(table, new(2, 0, 2));
        Put("Furniture_Sofa_01", new(-2, 0, 4.5f));
        Carry(Put("Character_Tansy", new(-2, 0, 1.5f)), new(-1.4f, 0.5f, 4.4f));
        Carry(Find("Furniture_Plant_01"), new(5, 0, 2));
        Find("Furniture_FloorLamp_02").ReturnToInventory();
        Room.SaveProxiesAndData();
        var before = Inventory();

        _play.Crash();                                       // the program ends without a word
        Enter();
        Assert.Equal(before, Inventory());
    }

    [Theory, InlineData("Character_Tansy"), InlineData("Decor_DeskLamp_02")]
    public void What_hung_in_the_air_in_an_old_game_stands_on_the_floor(string id)
    {
        Put(id, new(1, 0.5f, 2));
        Room.SaveProxiesAndData();
        _play.Crash();
        Enter();
        AssertAt(new(1, 0, 2), Find(id), 0.4f);
        Assert.Equal(0, Find(id).Transform.Position.Y, 0.02f);
    }

    [Fact]
    public void Carrying_leaves_no_garbage()
    {
        var table = Put("Furniture_CoffeeTable_01", new(0, 0, 3));
        Carry(Put("Decor_DeskLamp_02", new(-2, 0, 1.5f)), new(0, table.Get<Collider>()!.Bounds.Max.Y, 3));
        _play.Hand.Press(OnScreen(new(-4, 0, 1)));
        _play.Step(30);
        long before = Play.AllocatedBytes(() => _play.Step());
        _play.Hand.Lift();
        Carry(table, new(2, 0, 2), lift: false);
        _play.Step(30);
        Assert.Equal(before, Play.AllocatedBytes(() => _play.Step()));
    }

    [Fact]
    public void A_pattern_stays_on_walls_and_cloth()
    {
        var stars = AssetReference.To("Room/Paint/T_Pattern_NightSky_03");
        PaintableTarget Wall() => Objects.FindActive<PaintableSurfaceTarget>().First(static wall => wall.Name.StartsWith("MiddleWall", StringComparison.Ordinal));
        var pattern = Content.Load<Texture>(stars).WaitForCompletion()!;
        Wall().SetPattern(pattern, stars);
        Put("Furniture_Sofa_01", new(0, 0, 4)).Get<PaintablePropTarget>()!.SetPattern(pattern, stars);
        Assert.Equal(2, CoreServices.Get<IDollhouseService>()!.GetPaintedCount());
        Room.SaveProxiesAndData();

        _play.Crash();
        Enter();
        _play.StepUntil(static () => CoreServices.Get<IDollhouseService>()!.GetPaintedCount() == 2);
        Assert.True(Wall().IsPainted);
        Wall().ClearPaint();
        Assert.False(Wall().IsPainted);
    }

    [Fact]
    public void What_the_child_paints_stays_though_an_older_pattern_comes_late()
    {
        AssetReference stored = AssetReference.To("Room/Paint/T_Pattern_Hearts_02"), chosen = AssetReference.To("Room/Paint/T_Pattern_NightSky_03");
        var pattern = Content.Load<Texture>(chosen).WaitForCompletion()!;
        var wall = Objects.FindActive<PaintableSurfaceTarget>()[0];
        var sofa = Put("Furniture_Sofa_01", new(0, 0, 4));
        foreach (var painted in (IPaintable[])[wall, sofa]) painted.SetPaintByAssetReference(stored, applyTexture: true);
        foreach (var target in (PaintableTarget[])[wall, sofa.Get<PaintableTarget>()!])
        {
            target.SetPattern(pattern, chosen);
            _play.StepFor(1);
            Assert.Same(pattern, (target.Get<Renderer>() ?? target.Object.AllInChildren<Renderer>().First(static part => part.Name == "Cloth")).Material!.Get<Texture>(target.GetMaterialTextureReference()));
        }
        Assert.Equal((chosen.AssetGUID, chosen.AssetGUID), (wall.Proxy!.PaintTextureAssetReference!.AssetGUID, sofa.Proxy!.PaintTextureAssetReference!.AssetGUID));
    }

    [Theory, InlineData("Decor_DeskLamp_02", "Shine:Light"), InlineData("Decor_MusicPlayer_01", ":MusicPlayerAudioHandler")]
    public void Some_things_answer_while_nobody_furnishes(string id, string running)
    {
        var (part, type) = running.Split(':') is [var a, var b] ? (a, b) : default;
        var thing = Put(id, new(0, 0, 3));
        CoreServices.Get<IDollhouseService>()!.SetStatus(false);
        var component = (part.Length == 0 ? thing.Transform : thing.Transform.Find(part)!).Object.GetAll<Component>().First(component => component.GetType().Name == type);
        bool wasOn = component.Enabled;
        _play.Hand.Tap(Middle(thing));
        _play.Step();
        Assert.Equal(!wasOn, component.Enabled);
        _play.StepFor(0.3f);
        _play.Hand.Tap(Middle(thing));                       // small children tap twice where once would do
        _play.Step();
        Assert.Equal(!wasOn, component.Enabled);
        _play.StepFor(1);
        _play.Hand.Tap(Middle(thing));
        _play.Step();
        Assert.Equal(wasOn, component.Enabled);
        AssertAt(new(0, 0, 3), thing);
    }

    [Fact]
    public void One_tune_at_a_time()
    {
        var (gramophone, box) = (Put("Decor_MusicPlayer_01", new(-1, 0, 3)), Put("Decor_MusicPlayer_02", new(1, 0, 3)));
        _play.Hand.Tap(Middle(gramophone));
        _play.Hand.Tap(Middle(box));
        _play.Step(2);
        Assert.False(gramophone.Get<MusicPlayerAudioHandler>()!.Enabled);
        Assert.True(box.Get<MusicPlayerAudioHandler>()!.Enabled);
        _play.StepFor(0.6f);
        _play.Hand.Tap(Middle(box));
        _play.StepFor(2);
        Assert.Contains("AmbienceSFX_CrystalLumenhall", AudioManager.Instance.LoopingSFXs.Keys);         // the room's own noises
    }

    [Theory, InlineData("", 3), InlineData("no list", 3), InlineData("eyJhIjog", 3), InlineData("W10=", 3), InlineData("eyIzN2E4Y2FlMWQ3MTU3OGQ3MzMwZTc2MDBjMTE3NGUxNiI6IFs3LCB7IlZhbHVlIjogIngifV19", 0)]
    public void Whatever_is_stored_the_room_opens_and_what_was_brought_is_there(string stored, int things)
    {
        Put("Furniture_Sofa_01", new(0, 0, 4));
        Room.SaveProxiesAndData();
        _play.Crash();
        if (stored.Length > 0) Preferences.Set("DollhouseProps_CrystalLumenhall", stored);
        else Preferences.Delete("DollhouseProps_CrystalLumenhall");
        Enter();
        Assert.Equal(things, Objects.FindActive<EditModeProp>().Length);
        Assert.Equal(things > 0 ? stored : "", Preferences.GetText("DollhouseProps_CrystalLumenhall_Unreadable"));
    }

    /// <summary>Whoever comes into a second room for the first time.</summary>
    [Fact]
    public void What_stands_in_another_room_does_not_stand_here_too()
    {
        Put("Furniture_Sofa_01", new(0, 0, 4));
        Room.SaveProxiesAndData();
        _play.Crash();
        Preferences.Set("DollhouseProps_Garden", Preferences.GetText("DollhouseProps_CrystalLumenhall"));
        Preferences.Delete("DollhouseProps_CrystalLumenhall");
        Enter();
        Assert.DoesNotContain(Objects.FindActive<EditModeProp>(), static thing => thing.Id == "Furniture_Sofa_01");
    }

    [Fact]
    public void The_palace_lies_behind_the_town()
    {
        _play.Tap("WayHome");
        _play.Arrive("SaltmereBay");
        _play.Travel("CrystalLumenhall");
    }

    [Theory, InlineData(1, 120)]
    public void Small_hands_lose_nothing(int seed, int gestures)
    {
        string[] first = ["Furniture_Sofa_01", "Furniture_CoffeeTable_01", "Furniture_Armchair_01", "Furniture_SideTable_01", "Furniture_Stool_01", "Furniture_YogaMat_01", "Decor_DeskLamp_02", "Decor_Globe", "Decor_MusicPlayer_01", "Character_Tansy", "Character_Garrow", "Character_Brisa"];
        for (int i = 0; i < first.Length; i++) Put(first[i], new(-4.7f + i % 6 * 1.9f, 0, i < 6 ? 1.5f : 4));
        Objects.Find("Controls")!.SetActive(false);
        var whim = new Random(seed);
        Vector2 Somewhere() => new Vector2(whim.NextSingle(), 0.05f + 0.75f * whim.NextSingle()) * Display.Main.RenderingSize;
        for (int i = 0; i < gestures; i++)
        {
            var things = Objects.FindActive<EditModeProp>();
            var grip = whim.Next(4) == 0 ? Somewhere() : Middle(things[whim.Next(things.Length)]);
            if (whim.Next(3) == 0) _play.Hand.Tap(grip);
            else
            {
                _play.Hand.Drag(grip, Somewhere(), frames: whim.Next(1, 12));
                _play.Step(whim.Next(20));
                if (whim.Next(10) == 0) CoreServices.Get<IDollhouseService>()!.SetStatus(whim.Next(2) == 0);
                if (whim.Next(20) == 0) _play.Hand.CancelTouch();
                _play.Hand.Lift();
            }
            _play.Step(whim.Next(20));
            CoreServices.Get<IDollhouseService>()!.SetStatus(true);
        }
        _play.StepFor(1);
        Assert.InRange(Array.FindAll(Objects.FindActive<EditModeProp>(), static thing => thing.Transform.Position.Z is not (1.5f or 4)).Length, 8, 14);
        var left = Objects.FindActive<EditModeProp>();
        Assert.Equal(first.Length + 2, left.Length);
        Assert.Equal(0, CoreServices.Get<IDollhouseService>()!.HeldProps);
        foreach (var thing in left)
        {
            var at = thing.Transform.Position;
            Assert.True(Math.Abs(at.X) <= 6.01f && at.Z is > -0.01f and < 6.01f && at.Y is > -0.01f and < 1.2f, $"{thing.Id} is at {at}");
            Assert.False(thing.Get<Collider>()!.IsTrigger, thing.Id);
            var inside = Array.Find(left, other => other != thing && !IsSeated(thing) && !IsSeated(other) && Overlap(thing.Get<Collider>()!.Bounds, other.Get<Collider>()!.Bounds) > 0.1f);
            Assert.True(inside is null, $"{thing.Id} stands in {inside?.Id} at {at}");
        }
    }

    private static float Overlap(Box a, Box b)
    {
        var shared = Vector3.Min(a.Max, b.Max) - Vector3.Max(a.Min, b.Min);
        return Math.Min(shared.X, Math.Min(shared.Y, shared.Z));
    }

    private static bool IsSeated(EditModeProp thing) => thing is FurniturePlacementAnimatedProp { IsSeated: true };
    private static EditModeProp Find(string id) => Array.Find(Objects.FindActive<EditModeProp>(), thing => thing.Id == id)!;

    private static string Inventory() =>
        string.Join("\n", Objects.FindActive<EditModeProp>().Select(static thing => $"{thing.Id} {thing.Transform.Position.X:0.00} {thing.Transform.Position.Y:0.00} {thing.Transform.Position.Z:0.00} {thing.Transform.Euler.Y:0}").Order());
}
