using Kestry.Audio;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.TouchInput;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Dollhouse.Painting;
using Kestry.Vellox.Props;
using Kestry.Vellox.Props.Audio;
using Kestry.Vellox.Stages;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Tests;

/// <summary>The props in the player's own room, in edit mode.</summary>
[Trait("Process", "2")]
public sealed class FurnishingTests : IDisposable
{
    private readonly Play _play = new();

    public FurnishingTests()
    {
        Enter();
        CoreServices.Get<IDollhouseService>()!.SetStatus(true);
        // They would cover some props
        foreach (var cover in (string[])["EditBar", "Chest"]) Objects.Find(cover)!.SetActive(false);
        TouchTray();
    }

    public void Dispose() => _play.Dispose();

    private void Enter()
    {
        _play.Start();
        Journey.Begin("GO_TO_CRYSTALLUMENHALL_STAGE", null);
        _play.Arrive("CrystalLumenhall");
    }

    /// <summary>Makes the camera show the whole room.</summary>
    private void TouchTray()
    {
        var room = CoreServices.Get<IDollhouseService>()!;
        room.IsDragging = true;
        _play.Step();
        room.IsDragging = false;
        _play.StepFor(2);
    }

    private static IDollhousePropService Room => CoreServices.Get<IDollhousePropService>()!;

    private EditModeProp PlaceProp(string id, Vector3 position)
    {
        var proxy = Room.Bring(id, AssetReference.To("Room/Items/" + id), isUnique: id.StartsWith("Character", StringComparison.Ordinal));
        proxy.Transform.Position = position;
        _play.StepUntil(() => proxy.Prop is not null);
        _play.Step(2);
        return proxy.Prop!;
    }

    private static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    private static Vector2 Middle(EditModeProp prop) => OnScreen(prop.Get<Collider>()!.Bounds.Center);

    /// <summary>Drags the prop by its centre, until its base is at the given position.</summary>
    private void Drag(EditModeProp prop, Vector3 to, bool lift = true, int frames = 20)
    {
        var grip = Middle(prop);
        _play.Hand.Drag(grip, grip + OnScreen(to) - OnScreen(prop.Transform.Position), frames);
        if (!lift) return;
        _play.Hand.Lift();
        _play.StepFor(0.5f);
    }

    private static void AssertAt(Vector3 position, EditModeProp prop, float tolerance = 0.1f)
    {
        var actual = prop.Transform.Position;
        Assert.True(Vector3.Distance(position, actual) < tolerance, $"the prop is at {actual}, expected {position}");
    }

    [Fact]
    public void Prop_moves_when_it_is_dragged_and_turns_when_it_is_tapped()
    {
        var sofa = PlaceProp("Furniture_Sofa_01", new(0, 0, 4));
        Drag(sofa, new(1, 0, 2));
        AssertAt(new(1, 0, 2), sofa);

        _play.Hand.Tap(Middle(sofa));
        AssertAt(new(1, 0, 2), sofa);
        Assert.Equal(90, sofa.Transform.Euler.Y, 0.1f);
        _play.Hand.Press(Middle(sofa));
        _play.StepFor(0.5f);                                 // a long press picks up the sofa
        _play.Hand.Lift();
        Assert.Equal(90, sofa.Transform.Euler.Y, 0.1f);
        AssertAt(new(1, 0, 2), sofa);

        var table = PlaceProp("Furniture_CoffeeTable_01", new(2.6f, 0, 2));
        _play.Hand.Tap(Middle(table));
        // Skips 180 degrees, where the sofa would overlap the table
        _play.Hand.Tap(Middle(sofa));
        Assert.Equal(270, sofa.Transform.Euler.Y, 0.1f);

        PlaceProp("Furniture_Stool_01", new(1, 0, 3.2f));
        _play.StepFor(1);
        _play.Hand.Tap(Middle(sofa));
        _play.StepFor(0.1f);
        Assert.Equal(270, sofa.Transform.Euler.Y, 0.1f);
        Assert.NotEqual(sofa.Model!.Rotation, sofa.Model.VisualRotation);       // it shakes
    }

    /// <summary>
    /// The finger moves beside a sofa, along its seats, up the wall, onto a table, and lifts there. Props used to jump
    /// at each of these points, and friends were hidden behind the sofa for a moment.
    /// </summary>
    [Theory, InlineData("Furniture_Stool_01", false), InlineData("Character_Tansy", false), InlineData("Character_Tansy", true)]
    public void Dragged_prop_moves_with_the_finger_and_never_jumps(string id, bool startsOnSofa)
    {
        float tolerance = 0.04f * Display.Main.RenderingSize.Y;
        PlaceProp("Furniture_Sofa_01", new(0, 0, 4));
        PlaceProp("Furniture_CoffeeTable_01", new(1.5f, 0, 2));
        var prop = PlaceProp(id, new(-2.5f, 0, 3));
        if (startsOnSofa) Drag(prop, new(-0.6f, 0.5f, 3.8f));
        Assert.Equal(startsOnSofa, IsSeated(prop));

        var (finger, shown) = (Middle(prop), OnScreen(prop.Model!.VisualPosition));
        var grip = finger - shown;
        _play.Hand.Press(finger);
        Vector3[] targets =
        [
            new(-1, 0.6f, 3.9f),
            new(1, 0.6f, 3.9f),
            new(0.6f, 1.6f, 3.9f),
            new(0.6f, 0.3f, 3.9f),
            new(0, 0, 2),
            new(1.5f, prop is ICharacterFigure ? 0 : 0.55f, 2)
        ];
        foreach (var target in targets)
            for (var (from, i) = (finger, 1); i <= 30; i++)
            {
                var last = finger;
                Input.Devices.Touches[0] = finger = Vector2.Lerp(from, OnScreen(target) + grip, i / 30f);
                Step(Vector2.Distance(last, finger));
                // Furniture stays in front of other furniture instead
                if (prop is ICharacterFigure) Assert.InRange(Vector2.Distance(finger - shown, grip), 0, tolerance);
            }
        _play.StepFor(0.5f);
        Assert.False(prop.HasValidPlacement);
        shown = OnScreen(prop.Model.VisualPosition);
        Input.Devices.Touches.Clear();
        for (int i = 0; i < 50; i++) Step(0);
        Assert.Equal(prop.Transform.Position, prop.Model.Position);

        void Step(float fingerMovement)
        {
            _play.Step();
            var before = shown;
            shown = OnScreen(prop.Model.VisualPosition);
            Assert.InRange(Vector2.Distance(before, shown), 0, fingerMovement + tolerance);
        }
    }

    /// <summary>A dry finger leaves the screen for a moment.</summary>
    /// <remarks>It used to drop the stool, and to pick up the sofa behind it.</remarks>
    [Fact]
    public void Prop_is_not_dropped_if_the_finger_skips()
    {
        var (sofa, stool) = (PlaceProp("Furniture_Sofa_01", new(0, 0, 4)), PlaceProp("Furniture_Stool_01", new(-2, 0, 1.5f)));
        var grip = Middle(stool);
        var target = grip + OnScreen(new(2, 0, 4.6f)) - OnScreen(stool.Transform.Position);
        _play.Hand.DragWithSkips(grip, target, frames: 40, 20);
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        AssertAt(new(2, 0, 4.6f), stool);
        AssertAt(new(0, 0, 4), sofa);
    }

    /// <summary>The friend used to turn away from the chair and back before it moved.</summary>
    [Fact]
    public void Friend_picked_up_from_a_turned_chair_turns_only_when_it_leaves()
    {
        var (chair, friend) = (PlaceProp("Furniture_Armchair_01", new(0, 0, 4)), PlaceProp("Character_Tansy", new(-2, 0, 1.5f)));
        _play.Hand.Tap(Middle(chair));
        Drag(friend, new(0, 0.5f, 4));
        var grip = Middle(friend);
        _play.Hand.Press(grip);
        _play.StepFor(0.5f);                                 // a long press picks up the friend
        Assert.True(friend.IsHeld);
        Assert.Equal(90, friend.Transform.Euler.Y, 0.1f);
        _play.Hand.Drag(grip, grip - new Vector2(0, 15), frames: 2);
        Assert.Equal(90, friend.Transform.Euler.Y, 0.1f);
        _play.Hand.Drag(grip, grip - new Vector2(300, 100), frames: 20);
        _play.Hand.Lift();
        Assert.Equal(0, friend.Transform.Euler.Y, 0.1f);
    }

    [Fact]
    public void Camera_pans_with_a_drag_and_follows_a_prop_to_the_edge()
    {
        static float GetCameraX() => Camera.Main!.Transform.Position.X;
        var screen = Display.Main.RenderingSize;
        _play.Hand.Drag(screen * new Vector2(0.3f, 0.1f), screen * new Vector2(0.5f, 0.1f));
        _play.StepFor(0.5f);                                 // the finger rests
        float panned = GetCameraX();
        Assert.InRange(panned, -1.7f, -1);
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.Equal(panned, GetCameraX(), 0.02f);

        for (float x = 0.5f; x >= 0.3f; x -= 0.02f)         // two fingers move the view back, as fast as one
        {
            Input.Devices.Touches[1] = screen * new Vector2(x, 0.2f);
            _play.Hand.Press(screen * new Vector2(x, 0.1f));
        }
        _play.StepFor(0.5f);
        Assert.InRange(GetCameraX(), -0.2f, 0.2f);
        _play.Hand.Lift();
        _play.Hand.Drag(screen * new Vector2(0.3f, 0.1f), screen * new Vector2(0.5f, 0.1f));
        _play.StepFor(0.5f);
        _play.Hand.Lift();
        _play.Hand.Drag(screen * new Vector2(0.3f, 0.1f), screen * new Vector2(0.5f, 0.1f));
        // After a flick, the camera continues to pan up to its limit at the wall
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.InRange(GetCameraX(), -2.5f, -1.75f);

        var stool = PlaceProp("Furniture_Stool_01", new(-2, 0, 2));
        var grip = Middle(stool);
        _play.Hand.Drag(grip, screen * new Vector2(0.98f, 0.4f), frames: 10);
        _play.StepFor(2.25f);                                // the room used to scroll a second later
        Assert.InRange(GetCameraX(), 1.75f, 2.5f);
        Assert.InRange(OnScreen(stool.Transform.Position).X / screen.X, 0.9f, 1);
        _play.Hand.Lift();
    }

    /// <summary>The room used to scroll on, and carried the stool away from where the player had put it down.</summary>
    [Fact]
    public void Camera_stops_at_once_when_a_prop_is_released_at_the_edge()
    {
        var stool = PlaceProp("Furniture_Stool_01", new(-2, 0, 2));
        _play.Hand.Drag(Middle(stool), Display.Main.RenderingSize * new Vector2(0.95f, 0.4f), frames: 10);
        _play.StepUntil(static () => Camera.Main!.Transform.Position.X > 1);
        float cameraX = Camera.Main!.Transform.Position.X;
        _play.Step();
        Assert.True(Camera.Main.Transform.Position.X > cameraX + 0.02f, "the room does not scroll");
        cameraX = Camera.Main.Transform.Position.X;
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.Equal(cameraX, Camera.Main.Transform.Position.X, 0.1f);
    }

    /// <summary>The armchair used to slip away while the player was still dragging the friend there.</summary>
    /// <param name="rest">Seconds for which the finger rests over the chair.</param>
    [Theory, InlineData(0.7f, true), InlineData(5, false)]
    public void Camera_only_scrolls_past_furniture_if_the_finger_waits_there(float rest, bool sitsDown)
    {
        PlaceProp("Furniture_Armchair_01", new(3, 0, 3));
        var friend = PlaceProp("Character_Tansy", new(0, 0, 2));
        Drag(friend, new(3, 0.5f, 3), lift: false);
        Assert.InRange(OnScreen(friend.Transform.Position).X / Display.Main.RenderingSize.X, 0.8f, 0.95f);
        _play.StepFor(rest);
        Assert.Equal(sitsDown ? 0 : 2, Camera.Main!.Transform.Position.X, 0.25f);
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.Equal(sitsDown, IsSeated(friend));
    }

    /// <summary>The view must also wait at the other edge, or the armchair there would slip away.</summary>
    [Fact]
    public void Friend_can_be_put_on_furniture_at_the_opposite_edge()
    {
        PlaceProp("Furniture_Armchair_01", new(-1, 0, 3));
        var friend = PlaceProp("Character_Tansy", new(0, 0, 2));
        Drag(friend, new(3, 0.5f, 3), lift: false);
        _play.StepFor(5);
        Assert.Equal(2, Camera.Main!.Transform.Position.X, 0.25f);
        var (from, to) = (OnScreen(friend.Transform.Position), OnScreen(new(-1, 0.5f, 3)));
        for (int i = 1; i <= 30; i++) _play.Hand.Move(Vector2.Lerp(from, to, i / 30f));
        _play.StepFor(0.7f);
        Assert.Equal(2, Camera.Main.Transform.Position.X, 0.25f);
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.True(IsSeated(friend));
    }

    /// <summary>The view is scrolling when the finger returns. It must stop, or the armchair would slip away.</summary>
    [Fact]
    public void Friend_can_be_put_on_furniture_after_it_was_dragged_past_it()
    {
        PlaceProp("Furniture_Armchair_01", new(3, 0, 3));
        var friend = PlaceProp("Character_Tansy", new(0, 0, 2));
        var grip = Middle(friend) - OnScreen(friend.Transform.Position);
        var edge = new Vector2(0.98f * Display.Main.RenderingSize.X, OnScreen(new(3, 0.5f, 3)).Y + grip.Y);
        _play.Hand.Drag(Middle(friend), edge, frames: 25);
        _play.StepUntil(static () => Camera.Main!.Transform.Position.X > 0.2f);
        var chair = OnScreen(new(3, 0.5f, 3)) + grip;
        for (int i = 1; i <= 30; i++) _play.Hand.Move(Vector2.Lerp(edge, chair, i / 30f));
        _play.StepFor(0.5f);
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.True(IsSeated(friend));
    }

    [Fact]
    public void Prop_can_be_put_down_at_the_very_edge_of_the_screen()
    {
        var stool = PlaceProp("Furniture_Stool_01", new(0, 0, 2));
        Drag(stool, new(4, 0, 2), lift: false);
        Assert.InRange(OnScreen(stool.Transform.Position).X / Display.Main.RenderingSize.X, 0.96f, 0.99f);
        _play.StepFor(0.8f);
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        AssertAt(new(4, 0, 2), stool);
    }

    [Fact]
    public void Locked_camera_does_not_pan_until_it_is_unlocked()
    {
        var cameras = CoreServices.Get<IDollhouseCameraService>()!;
        var screen = Display.Main.RenderingSize;
        float Pan()
        {
            _play.Hand.Drag(screen * new Vector2(0.3f, 0.1f), screen * new Vector2(0.4f, 0.1f));
            _play.StepFor(0.5f);
            _play.Hand.Lift();
            float cameraX = Camera.Main!.Transform.Position.X;
            _play.Hand.Drag(screen * new Vector2(0.4f, 0.1f), screen * new Vector2(0.3f, 0.1f));
            _play.StepFor(0.5f);
            _play.Hand.Lift();
            return cameraX;
        }

        float usual = Pan();
        Assert.InRange(usual, -1, -0.4f);
        cameras.LockCamera();
        Assert.Equal(0, Pan(), 0.05f);
        cameras.UnlockCamera();
        cameras.UnlockCamera();
        Assert.Equal(usual, Pan(), 0.1f);
    }

    [Fact]
    public void Camera_moves_closer_to_the_characters_when_edit_mode_ends()
    {
        var garrow = PlaceProp("Character_Garrow", new(4, 0, 4));
        float distance = GetDistance();
        CoreServices.Get<IDollhouseService>()!.SetStatus(false);
        _play.StepFor(2);
        Assert.InRange(GetDistance() / distance, 0.6f, 0.8f);
        Assert.InRange(OnScreen(garrow.Transform.Position).X / Display.Main.RenderingSize.X, 0.4f, 0.6f);
        CoreServices.Get<IDollhouseService>()!.SetStatus(true);
        TouchTray();
        Assert.Equal(distance, GetDistance(), 0.05f);

        float GetDistance() => garrow.Transform.Position.Z - Camera.Main!.Transform.Position.Z;
    }

    [Fact]
    public void Camera_shows_the_characters_from_nearby_until_the_player_touches_an_item_in_a_tray()
    {
        float usualHeight = GetHeight(PlaceProp("Character_Garrow", new(3, 0, 1)));
        Room.SaveProxiesAndData();
        _play.Crash();
        Enter();
        _play.StepFor(2);
        var garrow = Find("Character_Garrow");
        Assert.True(Objects.Find("EditBar")!.Get<KUIPanel>()!.IsShown);
        Assert.InRange(GetHeight(garrow) / usualHeight, 1.3f, 2);
        Assert.InRange(Middle(garrow).X / Display.Main.RenderingSize.X, 0.4f, 0.6f);
        // The trays do not cover him
        Assert.Same(garrow.Object, TouchManager.Instance.FindFirst(Middle(garrow)));

        Drag(garrow, new(2, 0, 3));
        AssertAt(new(2, 0, 3), garrow);                      // the camera did not move under the finger
        TouchTray();
        garrow.Transform.Position = new(3, 0, 1);
        Assert.Equal(usualHeight, GetHeight(garrow), 2f);

        static float GetHeight(EditModeProp prop)
        {
            var position = prop.Transform.Position;
            return OnScreen(position + Vector3.UnitY).Y - OnScreen(position).Y;
        }
    }

    [Fact]
    public void Camera_does_not_move_back_if_it_is_locked_while_following_a_prop()
    {
        var cameras = CoreServices.Get<IDollhouseCameraService>()!;
        var stool = PlaceProp("Furniture_Stool_01", new(0, 0, 2));
        _play.Hand.Drag(Middle(stool), Display.Main.RenderingSize * new Vector2(0.97f, 0.4f), frames: 10);
        _play.StepFor(3);
        cameras.LockCamera();
        _play.Hand.Lift();
        cameras.UnlockCamera();
        _play.StepFor(1);
        Assert.InRange(Camera.Main!.Transform.Position.X, 1.75f, 2.5f);
    }

    [Fact]
    public void Props_behind_a_touch_blocker_cannot_be_dragged()
    {
        var (stool, table) = (PlaceProp("Furniture_Stool_01", new(0, 0, 4)), PlaceProp("Furniture_SideTable_01", new(2, 0, 4)));
        var blocker = Objects.New("Blocker");
        blocker.Transform.Position = Camera.Main!.ScreenRay(Middle(stool)).At(3);
        blocker.Add<BoxCollider>().Size = new(0.4f, 0.4f, 0.1f);
        blocker.Add<DollhousePropTouchBlocker>();
        Drag(stool, new(0, 0, 2));
        AssertAt(new(0, 0, 4), stool);
        Drag(table, new(2, 0, 2));
        AssertAt(new(2, 0, 2), table);

        _play.Hand.Press(Middle(stool));
        Objects.Destroy(blocker);
        _play.Step();
        _play.Hand.Lift();
        Drag(stool, new(0, 0, 2));
        AssertAt(new(0, 0, 2), stool);
    }

    [Fact]
    public void Prop_released_over_another_one_returns_to_its_starting_position()
    {
        var (sofa, stool) = (PlaceProp("Furniture_Sofa_01", new(0, 0, 4)), PlaceProp("Furniture_Stool_01", new(-2, 0, 1.5f)));
        Drag(stool, new(0, 1.1f, 4.2f), lift: false);
        _play.StepFor(0.4f);
        Assert.False(stool.HasValidPlacement);
        Assert.True(stool.Get<Collider>()!.IsTrigger);
        _play.Hand.Lift();
        _play.StepUntil(() => !stool.IsHeld, seconds: 0.2f);
        AssertAt(new(-2, 0, 1.5f), stool);
        Assert.False(stool.Get<Collider>()!.IsTrigger);
        AssertAt(new(0, 0, 4), sofa);
    }

    [Theory]
    [InlineData("Furniture_Stool_01", "Furniture_Sofa_01", 0, 3.3f)]
    [InlineData("Furniture_Armchair_01", "Furniture_Sofa_01", -1.5f, 4)]
    [InlineData("Character_Tansy", "Furniture_CoffeeTable_01", -0.6f, 4)]
    public void Prop_released_slightly_too_close_to_another_one_moves_aside(string id, string other, float x, float z)
    {
        PlaceProp(other, new(0, 0, 4));
        var prop = PlaceProp(id, new(-4, 0, 2));
        Drag(prop, new(x, 0, z), lift: false);
        _play.StepFor(0.5f);
        Assert.False(prop.HasValidPlacement);
        Assert.NotEqual(prop.Model!.Rotation, prop.Model.VisualRotation);       // it shakes
        _play.Hand.Lift();
        _play.StepFor(1);
        AssertAt(new(x, 0, z), prop, 0.65f);
        Assert.True(prop.CanPlaceObjectAt(prop.Transform.Position));
    }

    [Fact]
    public void Character_released_at_the_edge_of_an_armchair_sits_down()
    {
        var (chair, tansy) = (PlaceProp("Furniture_Armchair_01", new(0, 0, 4)), PlaceProp("Character_Tansy", new(-4, 0, 2)));
        Drag(tansy, new(0.7f, 0, 3.8f));
        Assert.Same(tansy, Assert.Single(chair.CharacterPropFurniture!.GetCharacterProps()));
    }

    [Fact]
    public void Two_friends_released_over_one_seat_at_the_same_time_do_not_overlap()
    {
        var chair = PlaceProp("Furniture_Armchair_01", new(0, 0, 4));
        EditModeProp[] friends = [PlaceProp("Character_Tansy", new(-3, 0, 2)), PlaceProp("Character_Garrow", new(3, 0, 2))];
        var (grips, seat) = (friends.Select(Middle).ToArray(), OnScreen(new(0, 0.8f, 4)));
        for (int i = 0; i <= 40; i++)
        {
            for (int finger = 0; finger < 2; finger++)
                Input.Devices.Touches[finger] = Vector2.Lerp(grips[finger], seat, i / 42f);
            _play.Step();
        }
        Assert.All(friends, static friend => Assert.True(friend.IsHeld));
        _play.Hand.Lift();
        _play.StepFor(1);
        var standing = Assert.Single(friends, static friend => !IsSeated(friend));
        Assert.InRange(Overlap(standing.Get<Collider>()!.Bounds, chair.Get<Collider>()!.Bounds), -10, 0.1f);
        Assert.Single(chair.CharacterPropFurniture!.GetCharacterProps());
    }

    [Fact]
    public void Prop_that_is_dragged_out_of_a_tray_ignores_a_second_touch()
    {
        var stool = PlaceProp("Furniture_Stool_01", new(0, 0, 3));
        var touch = new TouchEvent(7, Middle(stool), default, 0, 1, TouchPhase.Moved);
        stool.SimulateOnTouchBegan(touch);
        stool.SimulateOnTouchMoved(touch);
        Drag(stool, new(2, 0, 2));
        Assert.Equal((1, 7), (CoreServices.Get<IDollhouseService>()!.HeldProps, stool.TouchId));
        stool.SimulateOnTouchEnded(touch);
        // If a prop still counted as held, the trays would stay hidden
        Assert.Equal(0, CoreServices.Get<IDollhouseService>()!.HeldProps);
    }

    [Fact]
    public void Returning_prop_avoids_another_one_that_was_put_there_in_the_meantime()
    {
        var table = PlaceProp("Furniture_CoffeeTable_01", new(2.6f, 0, 2));
        var garrow = PlaceProp("Character_Garrow", new(-2, 0, 2));
        var plant = PlaceProp("Furniture_Plant_01", new(0, 0, 2));
        Drag(garrow, new(-2.6f, 0, 2));
        var (start, grip) = (garrow.Transform.Position, Middle(plant));
        var offset = OnScreen(start) - OnScreen(plant.Transform.Position);
        Drag(garrow, table.Transform.Position, lift: false);
        for (int i = 0; i <= 20; i++)
        {
            Input.Devices.Touches[1] = grip + offset * i / 20;
            _play.Step();
        }
        Input.Devices.Touches.Remove(1);
        _play.StepFor(0.5f);
        AssertAt(start, plant);
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        AssertAt(start, garrow, 1);
        Assert.InRange(Overlap(garrow.Get<Collider>()!.Bounds, plant.Get<Collider>()!.Bounds), -1, 0.01f);
    }

    /// <summary>
    /// The lamp is created on the table and was not dragged there, just like the props of a saved room.
    /// </summary>
    [Fact]
    public void Lamp_released_over_a_statue_returns_to_its_table()
    {
        var table = PlaceProp("Furniture_CoffeeTable_01", new(0, 0, 3));
        var top = new Vector3(0, table.Get<Collider>()!.Bounds.Max.Y, 3);
        var (lamp, statue) = (PlaceProp("Decor_DeskLamp_02", top), PlaceProp("Furniture_WrennaStatue_01", new(3, 0, 4)));
        Drag(lamp, statue.Transform.Position with { Y = statue.Get<Collider>()!.Bounds.Max.Y });
        AssertAt(top, lamp);
    }

    /// <summary>The toy is released over the seat or the back of a sofa.</summary>
    /// <remarks>It used to disappear behind the sofa.</remarks>
    [Theory]
    [InlineData("Furniture_Sofa_01", "Decor_PlushiePigasus", 0.5f, 0), InlineData("Furniture_Sofa_01", "Decor_FruitBowl", 0.9f, 0.2f)]
    [InlineData("Furniture_Armchair_01", "Decor_PlushiePigasus", 0.5f, -0.1f), InlineData("Furniture_SpaChair_01", "Decor_Globe", 0.8f, 0.2f)]
    public void Small_prop_released_over_a_seat_stands_on_it(string seatId, string id, float height, float depth)
    {
        var (seat, prop) = (PlaceProp(seatId, new(0, 0, 3)), PlaceProp(id, new(-3, 0, 2)));
        Drag(prop, new(0.1f, height, 3 + depth));
        float top = seat.StackingSurfaces[0].Top!.Bounds.Max.Y;
        AssertAt(new(0.1f, top, 2.9f), prop, 0.35f);
        Assert.Equal(top, prop.Transform.Position.Y, 0.02f);

        var (before, grip) = (prop.Transform.Position, OnScreen(new(0, 0.1f, seat.Get<Collider>()!.Bounds.Min.Z)));
        _play.Hand.Drag(grip, grip + OnScreen(new(1, 0, 2)) - OnScreen(seat.Transform.Position), frames: 20);
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        AssertAt(before + new Vector3(1, 0, -1), prop);
    }

    [Theory, InlineData("Furniture_CoffeeTable_01", 0.85f, 3.1f), InlineData("Furniture_SideTable_01", 0, 5), InlineData("Furniture_YogaMat_01", 0.65f, 3)]
    public void Toy_released_on_the_floor_close_to_furniture_stays_there(string id, float x, float z)
    {
        PlaceProp(id, new(0, 0, 3));
        var toy = PlaceProp("Decor_PlushiePigasus", new(-3, 0, 2));
        Drag(toy, new(x, 0, z));
        AssertAt(new(x, 0, z), toy);
    }

    [Theory, InlineData("Furniture_Sofa_01", true), InlineData("Furniture_Armchair_01", false)]
    public void Toy_makes_space_for_a_friend_that_sits_down(string seatId, bool isStillOnSeat)
    {
        PlaceProp(seatId, new(0, 0, 3));
        var (toy, tansy) = (PlaceProp("Decor_PlushiePigasus", new(-3, 0, 2)), PlaceProp("Character_Tansy", new(3, 0, 2)));
        Drag(toy, new(0, 0.5f, 3));
        Drag(tansy, new(0, 0.5f, 3));
        Assert.True(IsSeated(tansy));
        Assert.Equal(isStillOnSeat, toy.Transform.Position.Y > 0.4f);
        Assert.InRange(Overlap(tansy.Get<Collider>()!.Bounds, toy.Get<Collider>()!.Bounds), -5, 0);
        Drag(toy, toy.Transform.Position);
        Assert.InRange(Overlap(tansy.Get<Collider>()!.Bounds, toy.Get<Collider>()!.Bounds), -5, 0);
    }

    [Fact]
    public void Toy_makes_space_for_a_friend_that_is_still_gliding_to_its_seat()
    {
        PlaceProp("Furniture_Sofa_01", new(0, 0, 4));
        var (toy, garrow) = (PlaceProp("Decor_Plant_03", new(-1, 0, 2)), PlaceProp("Character_Garrow", new(3, 0, 1.5f)));
        Drag(toy, new(0.8f, 0.5f, 4.1f));
        Drag(garrow, new(0.6f, 0.4f, 3.9f), frames: 1);
        Assert.True(IsSeated(garrow));
        Assert.InRange(Overlap(garrow.Get<Collider>()!.Bounds, toy.Get<Collider>()!.Bounds), -5, 0);
    }

    /// <summary>The sofa stands sideways, so that each friend on it hides the next seat.</summary>
    /// <remarks>The toy used to end up on the last seat, where nobody could see or touch it.</remarks>
    /// <param name="height">Metres between the seat and the point of the friend at which the toy is released.</param>
    [Theory, InlineData("Decor_FruitBowl", 1, 0.45f), InlineData("Decor_Globe", 3, 0.15f)]
    public void Toy_released_over_a_friend_on_a_sideways_sofa_can_be_picked_up_again(string id, int turns, float height)
    {
        var sofa = PlaceProp("Furniture_Sofa_01", new(0, 0, 3.5f));
        for (int i = 0; i < turns; i++)
        {
            _play.Hand.Tap(Middle(sofa));
            _play.StepFor(0.7f);
        }
        var friends = SeatFriends(sofa, "Character_Garrow", "Character_Tansy");
        var toy = PlaceProp(id, new(2, 0, 1.5f));
        Drag(toy, friends[0].Transform.Position + new Vector3(0, height, 0));
        AssertCanBePickedUp(toy);
    }

    /// <summary>The friend sits down on the front seat, and hides all others.</summary>
    [Theory, InlineData("Seat3"), InlineData("Seat1")]
    public void Toy_on_a_sideways_sofa_is_not_hidden_by_the_friend_that_sits_down(string toySeat)
    {
        var sofa = PlaceProp("Furniture_Sofa_01", new(0, 0, 3.5f));
        Assert.True(sofa.TryRotateTo(1));
        var frontSeat = sofa.Transform.Find("Seat3")!.Position;
        var toy = PlaceProp("Decor_Globe", new(2, 0, 1.5f));
        Drag(toy, sofa.Transform.Find(toySeat)!.Position);
        Assert.True(toy.Transform.Position.Y > 0.4f);
        var tansy = PlaceProp("Character_Tansy", new(-2, 0, 1.5f));
        Drag(tansy, frontSeat);
        Assert.True(IsSeated(tansy));
        AssertCanBePickedUp(toy);
    }

    /// <summary>The friends are in front of the sofa's back, but must not count as hiding the sofa.</summary>
    [Fact]
    public void Sofa_can_be_moved_with_a_friend_on_each_seat()
    {
        var sofa = PlaceProp("Furniture_Sofa_01", new(0, 0, 4));
        SeatFriends(sofa, "Character_Garrow", "Character_Tansy", "Character_Brisa");
        var grip = OnScreen(new(0, 0.1f, sofa.Get<Collider>()!.Bounds.Min.Z));
        _play.Hand.Drag(grip, grip + OnScreen(new(1, 0, 3)) - OnScreen(sofa.Transform.Position), frames: 20);
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        AssertAt(new(1, 0, 3), sofa);
    }

    /// <summary>Fills the seats from the front to the back of the room.</summary>
    private EditModeProp[] SeatFriends(EditModeProp sofa, params string[] ids)
    {
        var friends = Array.ConvertAll(ids, id => PlaceProp(id, new(-2.5f, 0, 1.5f)));
        var seats = sofa.CharacterPropFurniture!;
        var front = sofa.Transform.Position with { Z = 0 };
        foreach (var friend in friends.Cast<FurniturePlacementAnimatedProp>())
            Assert.True(seats.CharacterDroppedOnFurniture(front, friend, automaticDrop: true));
        _play.StepFor(0.5f);
        return friends;
    }

    private void AssertCanBePickedUp(EditModeProp prop)
    {
        _play.Hand.Press(Middle(prop));
        _play.StepFor(0.5f);
        Assert.True(prop.IsHeld, $"a touch does not reach {prop.Id} at {prop.Transform.Position}");
        _play.Hand.Lift();
    }

    /// <summary>The finger holds the prop by its middle.</summary>
    /// <remarks>The base of the prop is lower, and used to end up on the floor.</remarks>
    [Theory]
    [InlineData("Furniture_DiningTable_01", "Decor_Globe", 0.5f, 1, true)]
    [InlineData("Furniture_DiningTable_01", "Decor_Globe", -0.5f, 1, true)]
    [InlineData("Furniture_DiningTable_01", "Decor_Globe", -0.5f, 0.8f, true)]          // the finger is on the cloth that hangs down
    [InlineData("Furniture_DiningTable_01", "Decor_FruitBowl", -0.5f, 0.5f, false)]     // between the legs
    [InlineData("Furniture_DiningTable_01", "Decor_Globe", -0.5f, 0.2f, false)]
    [InlineData("Furniture_CoffeeTable_02", "Decor_MusicPlayer_02", 0, 1, true)]
    [InlineData("Furniture_SideTable_02", "Decor_PlushiePigasus", -0.5f, 1, true)]
    public void Small_prop_released_over_a_table_stands_on_it(
        string tableId,
        string id,
        float depth,
        float height,
        bool isOnTable)
    {
        var table = PlaceProp(tableId, new(0, 0, 3)).Get<Collider>()!.Bounds;
        var prop = PlaceProp(id, new(-3, 0, 2));
        var finger = new Vector3(table.Center.X, table.Max.Y * height, table.Center.Z + table.Size.Z * depth);
        _play.Hand.Drag(Middle(prop), OnScreen(finger), frames: 20);
        _play.StepFor(0.3f);
        Assert.True(prop.HasValidPlacement);
        var shown = prop.Transform.Position - new Vector3(0, prop.DragHeight, 0);
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        AssertAt(shown, prop, 0.03f);
        Assert.Equal(isOnTable ? table.Max.Y : 0, prop.Transform.Position.Y, 0.02f);
    }

    /// <summary>The cloth is wider than the collider. Props used to fall behind the table there.</summary>
    [Fact]
    public void Small_prop_released_over_the_edge_of_a_tablecloth_stands_on_the_table()
    {
        var table = PlaceProp("Furniture_DiningTable_01", new(0, 0, 3)).Get<Collider>()!.Bounds;
        var globe = PlaceProp("Decor_Globe", new(-3, 0, 2));
        Drag(globe, new(table.Max.X + 0.07f, table.Max.Y, 3));
        Assert.Equal(table.Max.Y, globe.Transform.Position.Y, 0.02f);
        Assert.InRange(globe.Transform.Position.X, table.Center.X, table.Max.X);
    }

    /// <summary>The finger is also in front of the sofa behind the table.</summary>
    [Fact]
    public void Small_prop_released_over_a_table_in_front_of_a_sofa_stands_on_the_table()
    {
        PlaceProp("Furniture_Sofa_01", new(0, 0, 4.2f));
        var table = PlaceProp("Furniture_DiningTable_01", new(0, 0, 2.6f)).Get<Collider>()!.Bounds;
        var globe = PlaceProp("Decor_Globe", new(-3, 0, 1));
        var top = table.Center with { Y = table.Max.Y };
        Drag(globe, top);
        AssertAt(top, globe);
    }

    /// <summary>The globe is in front of the position where the stool is released.</summary>
    [Fact]
    public void Stool_can_be_put_behind_a_table_with_a_globe()
    {
        var floor = new Vector3(0, 0, 5.3f);
        var ray = Camera.Main!.ScreenRay(OnScreen(floor));
        Assert.True(ray.Intersects(new Plane(Vector3.UnitY, -1), out float distance));
        var globe = ray.At(distance);
        var table = PlaceProp("Furniture_DiningTable_01", globe with { Y = 0 }).Get<Collider>()!.Bounds;
        PlaceProp("Decor_Globe", globe with { Y = table.Max.Y });
        var stool = PlaceProp("Furniture_Stool_01", new(-3, 0, 2));
        Drag(stool, floor);
        AssertAt(floor, stool);
    }

    [Fact]
    public void Small_props_released_at_one_position_fill_the_table_and_then_the_floor_in_front_of_it()
    {
        var table = PlaceProp("Furniture_CoffeeTable_01", new(0, 0, 3)).Get<Collider>()!.Bounds;
        var heights = new List<float>();
        for (int i = 0; i < 12; i++)
        {
            var bowl = PlaceProp("Decor_FruitBowl", new(-3, 0, 2));
            Drag(bowl, table.Center with { Y = table.Max.Y });
            var position = bowl.Transform.Position;
            heights.Add(position.Y);
            if (position.Y < 0.1f) Assert.InRange(position.Z, table.Min.Z - 1, table.Min.Z);
        }
        Assert.InRange(heights.Count(height => Math.Abs(height - table.Max.Y) < 0.02f), 6, 10);
        Assert.Equal(heights.OrderDescending(), heights, static (a, b) => Math.Abs(a - b) < 0.02f);
    }

    [Fact]
    public void Lamp_moves_along_with_its_table()
    {
        var (table, lamp) = (PlaceProp("Furniture_CoffeeTable_01", new(0, 0, 3)), PlaceProp("Decor_DeskLamp_02", new(-2, 0, 1.5f)));
        float top = table.Get<Collider>()!.Bounds.Max.Y;
        Drag(lamp, new(0, top, 3));
        AssertAt(new(0, top, 3), lamp);

        Drag(table, new(2, 0, 2));
        AssertAt(new(2, 0, 2), table);
        AssertAt(new(2, top, 2), lamp);
        Drag(lamp, new(-2, 0, 2));
        AssertAt(new(-2, 0, 2), lamp);
    }

    [Fact]
    public void Lamp_returns_to_its_tray_together_with_its_table()
    {
        var table = PlaceProp("Furniture_CoffeeTable_01", new(0, 0, 3));
        var lamp = PlaceProp("Decor_DeskLamp_02", new(0, table.Get<Collider>()!.Bounds.Max.Y, 3));
        var tray = lamp.GetItemCollection()!;
        int quantity = tray.GetQuantity("Decor_DeskLamp_02");
        Drag(table, new(2, 0, 2), lift: false);
        table.ReturnToInventory();
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.True(lamp == null);
        Assert.Equal(quantity + 1, tray.GetQuantity("Decor_DeskLamp_02"));
    }

    /// <summary>The lamp used to return to the table.</summary>
    /// <remarks>If one of them was put into the chest instead, the trays remained hidden.</remarks>
    [Theory, InlineData(""), InlineData("lamp"), InlineData("table")]
    public void Lamp_can_be_taken_off_a_table_that_another_player_drags(string returned)
    {
        var table = PlaceProp("Furniture_CoffeeTable_01", new(0, 0, 3));
        var lamp = PlaceProp("Decor_DeskLamp_02", new(0, table.Get<Collider>()!.Bounds.Max.Y, 3));
        var touch = new TouchEvent(7, Middle(table), default, 0, 1, TouchPhase.Moved);
        table.SimulateOnTouchBegan(touch);
        table.SimulateOnTouchMoved(touch);
        Drag(lamp, new(-2, 0, 2), lift: false);
        if (returned == "lamp") lamp.ReturnToInventory();
        if (returned == "table") table.ReturnToInventory();
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        if (returned != "table") table.SimulateOnTouchEnded(touch);
        if (returned != "lamp") AssertAt(new(-2, 0, 2), lamp);
    }

    [Fact]
    public void Lamp_stays_on_its_table_while_the_table_glides_back()
    {
        var (table, sofa) = (PlaceProp("Furniture_CoffeeTable_01", new(-2, 0, 2)), PlaceProp("Furniture_Sofa_01", new(1, 0, 4)));
        var lamp = PlaceProp("Decor_DeskLamp_02", new(-2, table.Get<Collider>()!.Bounds.Max.Y, 2));
        var offset = lamp.Transform.Position - table.Transform.Position;
        Drag(table, sofa.Transform.Position with { Y = sofa.Get<Collider>()!.Bounds.Max.Y }, lift: false);
        _play.StepFor(0.5f);
        _play.Hand.Lift();
        _play.StepUntil(() => !table.IsHeld, seconds: 0.2f);
        AssertAt(new(-2, 0, 2), table);
        Assert.InRange(Vector3.Distance(table.Transform.Position, table.Model!.Position), 1, 4);
        for (int i = 0; i < 40; i++)
        {
            Assert.Equal(0, Vector3.Distance(offset, lamp.Model!.Position - table.Model.Position), 0.01f);
            _play.Step();
        }
        Assert.Equal(table.Transform.Position, table.Model.Position);
    }

    [Fact]
    public void Character_sits_down_on_a_free_seat()
    {
        var (sofa, tansy) = (PlaceProp("Furniture_Sofa_01", new(0, 0, 4)), PlaceProp("Character_Tansy", new(-2, 0, 1.5f)));
        Drag(tansy, new(0.6f, 0.5f, 3.8f), lift: false);
        Assert.True(IsOutlined(sofa));
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.False(IsOutlined(sofa));
        var seat = sofa.Transform.Find("Seat3")!;
        AssertAt(seat.Position, tansy, 0.01f);

        // Hits the character, although half of her is inside the collider of the sofa
        _play.Hand.Tap(Middle(tansy));
        _play.StepFor(0.5f);
        var animator = tansy.Object.InChildren<Animator>()!;
        Assert.True(animator.Current(3).Is("Giggle"));
        AssertAt(seat.Position, tansy, 0.01f);
        Assert.Equal(0, sofa.Transform.Euler.Y, 0.1f);

        Drag(sofa, new(1, 0, 2));
        AssertAt(seat.Position, tansy, 0.01f);
        AssertAt(new(1, 0, 2), sofa);
        sofa.CharacterPropFurniture!.ReloadSlotData();
        _play.Step();
        AssertAt(seat.Position, tansy, 0.01f);
        Assert.Same(tansy, Assert.Single(sofa.CharacterPropFurniture.GetCharacterProps()));

        Drag(tansy, new(-2, 0, 1.5f));
        AssertAt(new(-2, 0, 1.5f), tansy);
        Assert.Empty(sofa.CharacterPropFurniture!.GetCharacterProps());
        _play.StepFor(2);
        _play.Hand.Tap(Middle(tansy));
        _play.StepFor(0.5f);
        Assert.True(animator.Current(0).Is("HappyDance"));
    }

    private static bool IsOutlined(EditModeProp prop)
    {
        return prop.Object.AllInChildren<MeshRenderer>().All(HasOutline);

        static bool HasOutline(MeshRenderer part) =>
            Array.Exists(part.SharedMaterials, static material => material?.Shader == Shader.OutlineFill);
    }

    /// <summary>The sofa is behind the chest.</summary>
    [Fact]
    public void Sofa_is_no_longer_outlined_when_the_character_over_it_returns_to_its_tray()
    {
        var (sofa, tansy) = (PlaceProp("Furniture_Sofa_01", new(0, 0, 4)), PlaceProp("Character_Tansy", new(-2, 0, 1.5f)));
        Drag(tansy, new(0.6f, 0.5f, 3.8f), lift: false);
        Assert.True(IsOutlined(sofa));
        tansy.ReturnToInventory();
        _play.Hand.Lift();
        Assert.False(IsOutlined(sofa));
    }

    /// <summary>The collider of the sofa is a box, which also covers the empty space above its arms.</summary>
    [Theory]
    [InlineData("Character_Tansy", 1.1f, 0.75f, true), InlineData("Character_Tansy", 0, 0.5f, false)]
    [InlineData("Furniture_Stool_01", 1.2f, 0.51f, true), InlineData("Furniture_Stool_01", 0, 0.3f, false)]
    public void Touch_over_a_sofa_drags_what_is_visible_there(string id, float side, float height, bool isSeen)
    {
        var sofa = PlaceProp("Furniture_Sofa_01", new(0, 0, 3));
        var away = Vector3.Normalize(Camera.Main!.Transform.Forward with { Y = 0 });
        var position = sofa.Transform.Position + away + Camera.Main.Transform.Right * side;
        var behind = PlaceProp(id, position);
        _play.StepFor(0.5f);
        var grip = OnScreen(behind.Transform.Position + new Vector3(0, height, 0));
        Assert.Same(sofa.Object, TouchManager.Instance.FindFirst(grip));

        _play.Hand.Drag(grip, grip - new Vector2(Display.Main.RenderingSize.X * 0.2f, 0), frames: 20);
        bool hasPropMoved = Vector3.Distance(position, behind.Transform.Position) > 0.5f;
        bool hasSofaMoved = Vector3.Distance(new(0, 0, 3), sofa.Transform.Position) > 0.5f;
        Assert.Equal((isSeen, !isSeen), (hasPropMoved, hasSofaMoved));
        _play.Hand.Lift();
    }

    [Theory]
    [InlineData("Furniture_LoungeChair_01", 0.75f, true), InlineData("Furniture_LoungeChair_01", 1.3f, false)]
    [InlineData("Furniture_Armchair_01", 0.75f, true), InlineData("Furniture_Armchair_01", 1.3f, false)]
    public void Touch_on_the_back_of_a_turned_chair_drags_the_chair_and_not_the_friend_in_it(
        string id,
        float height,
        bool isOnChair)
    {
        var (chair, friend) = (PlaceProp(id, new(0, 0, 3)), PlaceProp("Character_Tansy", new(-2, 0, 1.5f)));
        Drag(friend, new(0, 0.5f, 3));
        Assert.True(chair.TryRotateTo(2));
        _play.StepFor(0.5f);
        _play.Hand.Press(OnScreen(new(0, height, 2.6f)));
        _play.StepFor(0.5f);
        Assert.Equal((isOnChair, !isOnChair), (chair.IsHeld, friend.IsHeld));
        _play.Hand.Lift();
    }

    /// <summary>A friend is much longer than wide.</summary>
    /// <remarks>Its head used to stick out of the back of a sofa in front of it.</remarks>
    [Fact]
    public void Sofa_in_front_of_a_friend_keeps_clear_of_its_head()
    {
        var friend = PlaceProp("Character_Tansy", new(0, 0, 4));
        var sofa = PlaceProp("Furniture_Sofa_01", new(2.6f, 0, 2));
        Drag(sofa, new(0, 0, 3.2f));
        float snout = friend.Object.AllInChildren<SkinnedRenderer>().Min(static part => part.WorldBounds.Min.Z);
        Assert.InRange(snout - sofa.Get<Collider>()!.Bounds.Max.Z, -0.1f, 2);
    }

    [Fact]
    public void Touch_right_beside_a_thin_lamp_picks_up_the_lamp_and_not_the_sofa_behind()
    {
        var (lamp, sofa) = (PlaceProp("Furniture_FloorLamp_02", new(0, 0, 2.5f)), PlaceProp("Furniture_Sofa_01", new(0, 0, 4)));
        _play.Hand.Press(OnScreen(lamp.Transform.Position + new Vector3(0.2f, 0.6f, 0)));
        _play.StepFor(0.5f);
        Assert.Equal((true, false), (lamp.IsHeld, sofa.IsHeld));
        _play.Hand.Lift();
    }

    /// <summary>Children drag props towards themselves.</summary>
    /// <remarks>Such props used to jump back to their starting position.</remarks>
    [Theory, InlineData("Furniture_Sofa_01"), InlineData("Furniture_Stool_01")]
    public void Prop_released_beyond_the_front_edge_is_placed_at_the_edge(string id)
    {
        var prop = PlaceProp(id, new(0, 0, 4));
        Drag(prop, new(1, 0, 0.2f));
        AssertAt(new(1, 0, 0.9f), prop, 0.5f);
    }

    /// <summary>The prop used to end up with its centre on free floor, and half of it in the wall.</summary>
    [Theory, InlineData("Furniture_Sofa_01", 0.5f, 5.7f), InlineData("Furniture_Stool_01", 3.2f, 5.7f)]
    public void Prop_dragged_against_a_wall_is_placed_in_front_of_it(string id, float x, float z)
    {
        var prop = PlaceProp(id, new(0, 0, 3));
        Drag(prop, new(x, 0, z));
        AssertAt(new(x, 0, z), prop, 0.3f);
        Drag(prop, new(x, 0.8f, 6), lift: false);            // the finger is on the wall
        AssertAt(new(x, 0.1f, z), prop, 0.3f);
        _play.Hand.Lift();
        AssertAt(new(x, 0, z), prop, 0.3f);
    }

    /// <summary>
    /// The character used to return to the position of her seat without sitting down, and hung in the air.
    /// </summary>
    [Fact]
    public void Seated_character_released_in_an_invalid_position_sits_down_again()
    {
        var (sofa, tansy) = (PlaceProp("Furniture_Sofa_01", new(0, 0, 4)), PlaceProp("Character_Tansy", new(-2, 0, 1.5f)));
        var table = PlaceProp("Furniture_CoffeeTable_01", new(2.6f, 0, 2));
        Drag(tansy, new(0, 0.5f, 4));
        Assert.True(IsSeated(tansy));
        Drag(tansy, table.Transform.Position);
        Assert.True(IsSeated(tansy));
        Drag(sofa, new(-1, 0, 2.5f));
        AssertAt(Assert.Single(sofa.CharacterPropFurniture!.GetCharacterProps()).Transform.Position, tansy);
        Assert.InRange(Vector3.Distance(tansy.Transform.Position, sofa.Transform.Position), 0, 1.2f);
    }

    /// <summary>The lower prop is removed while the upper one is being dragged, as by another touch.</summary>
    [Theory, InlineData("Furniture_CoffeeTable_01", "Decor_DeskLamp_02"), InlineData("Furniture_Armchair_01", "Character_Tansy")]
    public void Prop_dropped_back_onto_removed_furniture_falls_to_the_floor(string below, string above)
    {
        var (support, prop) = (PlaceProp(below, new(0, 0, 3)), PlaceProp(above, new(-2, 0, 1.5f)));
        var post = PlaceProp("Furniture_FloorLamp_02", new(2.6f, 0, 2));
        Drag(prop, new(0, support.Get<Collider>()!.Bounds.Max.Y, 3));
        Assert.True(prop.Transform.Position.Y > 0.2f);
        Drag(prop, post.Transform.Position, lift: false);
        support.ReturnToInventory();
        _play.Step();
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.Equal(0, prop.Transform.Position.Y, 0.02f);
    }

    [Fact]
    public void Telescope_shows_an_eye_while_a_character_looks_through_it()
    {
        var (telescope, brisa) = (PlaceProp("Furniture_Telescope", new(0, 0, 3)), PlaceProp("Character_Brisa", new(-2, 0, 1.5f)));
        var eye = telescope.Transform.Find("Eye")!.Object.InChildren<MeshRenderer>()!.Material!;
        Assert.Equal(0, eye.Color.A);
        Drag(brisa, new(0, 0.5f, 3), lift: false);
        _play.StepFor(1);
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.Equal(1, eye.Color.A);
        _play.StepUntil(() => eye.Color.A < 0.8f);           // the eye fades out for a moment when it blinks
        _play.StepUntil(() => eye.Color.A == 1);
        Drag(brisa, new(-3, 0, 1.5f));
        Assert.Equal(0, eye.Color.A);
    }

    /// <summary>The telescope in this test has two seats.</summary>
    [Fact]
    public void Telescope_eye_disappears_after_both_characters_have_left()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("test/Pair.template.json", """
            {"name": "Pair", "template": "Room/Items/Furniture_Telescope", "children": [{"name": "Seat2", "position": [1, 0, -0.78]}], "set": {":TelescopeProp": {"_characterAnchors": ["#Seat1", "#Seat2"]}}}
            """);
        var telescope = Objects.Copy(Resources.Load<SceneObject>("Pair")!).Need<TelescopeProp>();
        telescope.Object.SetActive(true);
        var eye = telescope.Transform.Find("Eye")!.Object.InChildren<MeshRenderer>()!.Material!;
        FurniturePlacementAnimatedProp[] characters =
        [
            (FurniturePlacementAnimatedProp)PlaceProp("Character_Brisa", new(-2, 0, 1.5f)),
            (FurniturePlacementAnimatedProp)PlaceProp("Character_Tansy", new(2, 0, 1.5f))
        ];
        foreach (var character in characters)
        {
            var position = character.Transform.Position;
            Assert.True(telescope.CharacterDroppedOnFurniture(position, character, automaticDrop: true));
        }
        _play.StepUntil(() => eye.Color.A == 1);
        foreach (var character in characters) telescope.RemoveCharacterFromFurniture(character, saveData: false);
        _play.StepFor(6);
        Assert.Equal(0, eye.Color.A);
        _play.StepFor(1);
        Assert.Equal(0, eye.Color.A);
    }

    [Fact]
    public void Taps_open_and_close_the_doors_of_a_credenza()
    {
        var credenza = PlaceProp("Furniture_Credenza_01", new(0, 0, 3));
        var doors = credenza.Transform.Find("Look")!.Object.Get<Animator>()!;
        foreach (var state in (string[])["Opening", "Closing", "Opening"])
        {
            _play.Hand.Tap(Middle(credenza));
            _play.StepFor(1);
            Assert.True(doors.Current(0).Is(state));
        }
    }

    [Fact]
    public void Globe_finishes_turning_before_it_reacts_to_another_tap()
    {
        var globe = PlaceProp("Decor_Globe", new(0, 0, 3));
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
    public void Magic_lantern_projects_fish_onto_the_walls_while_it_is_on()
    {
        var lantern = PlaceProp("Decor_MagicLantern", new(0, 0, 3));
        var fish = Enumerable.Range(1, 9).Select(i => lantern.Transform.Find($"Fish{i}")!).ToArray();
        _play.StepFor(5);
        var seen = Array.FindAll(fish, static picture => picture.Object.ActiveSelf);
        Assert.InRange(seen.Length, 4, 8);
        Assert.All(seen, AssertOnWall);
        _play.Hand.Tap(Middle(lantern));
        _play.Step();
        Assert.DoesNotContain(fish, static picture => picture.Object.ActiveSelf);

        static void AssertOnWall(Transform picture)
        {
            var position = picture.Position;
            Assert.True(Math.Abs(position.X) > 5.8f || position.Z > 5.8f, $"{position}");
        }
    }

    [Fact]
    public void Prop_returns_to_its_tray_when_the_room_is_full()
    {
        for (int i = 0; i < 30; i++)
        {
            var tableModel = AssetReference.To("Room/Items/Furniture_DiningTable_01");
            var proxy = Room.Bring("Furniture_DiningTable_01", tableModel, isUnique: false);
            proxy.Transform.Position = new(i % 6 * 2 - 5, 0, i / 6 * 1.2f + 0.6f);
        }
        _play.StepFor(0.5f);
        var collection = CoreServices.Get<IInventoryService>()!.GetCollection("Furniture");
        int before = collection.GetQuantity("Furniture_Stool_01");
        var stool = PlaceProp("Furniture_Stool_01", new(0, 0, 3));
        var touch = new TouchEvent(0, OnScreen(stool.Transform.Position), default, 0, 1, TouchPhase.Moved);
        stool.SimulateOnTouchBegan(touch);
        stool.SimulateOnTouchMoved(touch);
        stool.SimulateOnTouchEnded(touch);
        _play.Step(2);
        Assert.True(stool == null);
        Assert.Equal(before + 1, collection.GetQuantity("Furniture_Stool_01"));
    }

    [Fact]
    public void Room_layout_is_restored_after_a_crash()
    {
        var table = PlaceProp("Furniture_CoffeeTable_01", new(0, 0, 3));
        float top = table.Get<Collider>()!.Bounds.Max.Y;
        Drag(PlaceProp("Decor_DeskLamp_02", new(-2, 0, 1.5f)), new(0, top, 3));
        Drag(table, new(2, 0, 2));
        PlaceProp("Furniture_Sofa_01", new(-2, 0, 4.5f));
        Drag(PlaceProp("Character_Tansy", new(-2, 0, 1.5f)), new(-1.4f, 0.5f, 4.4f));
        Drag(Find("Furniture_Plant_01"), new(5, 0, 2));
        Find("Furniture_FloorLamp_02").ReturnToInventory();
        Room.SaveProxiesAndData();
        var before = DescribeRoom();

        _play.Crash();
        Enter();
        Assert.Equal(before, DescribeRoom());
    }

    [Theory, InlineData("Character_Tansy"), InlineData("Decor_DeskLamp_02")]
    public void Prop_that_was_saved_in_the_air_is_moved_to_the_floor(string id)
    {
        PlaceProp(id, new(1, 0.5f, 2));
        Room.SaveProxiesAndData();
        _play.Crash();
        Enter();
        AssertAt(new(1, 0, 2), Find(id), 0.4f);
        Assert.Equal(0, Find(id).Transform.Position.Y, 0.02f);
    }

    [Fact]
    public void Dragging_a_table_with_a_lamp_allocates_nothing()
    {
        var table = PlaceProp("Furniture_CoffeeTable_01", new(0, 0, 3));
        Drag(PlaceProp("Decor_DeskLamp_02", new(-2, 0, 1.5f)), new(0, table.Get<Collider>()!.Bounds.Max.Y, 3));
        _play.Hand.Press(OnScreen(new(-4, 0, 1)));
        _play.Step(30);
        long before = Play.AllocatedBytes(() => _play.Step());
        _play.Hand.Lift();
        Drag(table, new(2, 0, 2), lift: false);
        _play.Step(30);
        Assert.Equal(before, Play.AllocatedBytes(() => _play.Step()));
    }

    [Fact]
    public void Patterns_on_walls_and_furniture_are_restored_after_a_crash()
    {
        var stars = AssetReference.To("Room/Paint/T_Pattern_NightSky_03");
        PaintableTarget Wall() => Objects.FindActive<PaintableSurfaceTarget>()
            .First(static wall => wall.Name.StartsWith("MiddleWall", StringComparison.Ordinal));
        var pattern = Content.Load<Texture>(stars).WaitForCompletion()!;
        Wall().SetPattern(pattern, stars);
        PlaceProp("Furniture_Sofa_01", new(0, 0, 4)).Get<PaintablePropTarget>()!.SetPattern(pattern, stars);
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
    public void Newly_chosen_pattern_is_not_replaced_by_one_that_loads_late()
    {
        AssetReference stored = AssetReference.To("Room/Paint/T_Pattern_Hearts_02"), chosen = AssetReference.To("Room/Paint/T_Pattern_NightSky_03");
        var pattern = Content.Load<Texture>(chosen).WaitForCompletion()!;
        var wall = Objects.FindActive<PaintableSurfaceTarget>()[0];
        var sofa = PlaceProp("Furniture_Sofa_01", new(0, 0, 4));
        foreach (var painted in (IPaintable[])[wall, sofa])
            painted.SetPaintByAssetReference(stored, applyTexture: true);
        foreach (var target in (PaintableTarget[])[wall, sofa.Get<PaintableTarget>()!])
        {
            target.SetPattern(pattern, chosen);
            _play.StepFor(1);
            var renderer = target.Get<Renderer>()
                ?? target.Object.AllInChildren<Renderer>().First(static part => part.Name == "Cloth");
            Assert.Same(pattern, renderer.Material!.Get<Texture>(target.GetMaterialTextureReference()));
        }
        var wallPaint = wall.Proxy!.PaintTextureAssetReference!;
        var sofaPaint = sofa.Proxy!.PaintTextureAssetReference!;
        Assert.Equal((chosen.AssetGUID, chosen.AssetGUID), (wallPaint.AssetGUID, sofaPaint.AssetGUID));
    }

    [Theory, InlineData("Decor_DeskLamp_02", "Shine:Light"), InlineData("Decor_MusicPlayer_01", ":MusicPlayerAudioHandler")]
    public void Lamps_and_music_players_react_outside_edit_mode(string id, string running)
    {
        var (part, type) = running.Split(':') is [var a, var b] ? (a, b) : default;
        var prop = PlaceProp(id, new(0, 0, 3));
        CoreServices.Get<IDollhouseService>()!.SetStatus(false);
        var owner = part.Length == 0 ? prop.Transform : prop.Transform.Find(part)!;
        var component = owner.Object.GetAll<Component>().First(component => component.GetType().Name == type);
        bool wasOn = component.Enabled;
        _play.Hand.Tap(Middle(prop));
        _play.Step();
        Assert.Equal(!wasOn, component.Enabled);
        _play.StepFor(0.3f);
        _play.Hand.Tap(Middle(prop));                       // a repeated tap is ignored
        _play.Step();
        Assert.Equal(!wasOn, component.Enabled);
        _play.StepFor(1);
        _play.Hand.Tap(Middle(prop));
        _play.Step();
        Assert.Equal(wasOn, component.Enabled);
        AssertAt(new(0, 0, 3), prop);
    }

    [Fact]
    public void Only_one_music_player_is_on_at_a_time()
    {
        var (gramophone, box) = (PlaceProp("Decor_MusicPlayer_01", new(-1, 0, 3)), PlaceProp("Decor_MusicPlayer_02", new(1, 0, 3)));
        _play.Hand.Tap(Middle(gramophone));
        _play.Hand.Tap(Middle(box));
        _play.Step(2);
        Assert.False(gramophone.Get<MusicPlayerAudioHandler>()!.Enabled);
        Assert.True(box.Get<MusicPlayerAudioHandler>()!.Enabled);
        _play.StepFor(0.6f);
        _play.Hand.Tap(Middle(box));
        _play.StepFor(2);
        Assert.Contains("AmbienceSFX_CrystalLumenhall", AudioManager.Instance.LoopingSFXs.Keys);         // the ambience of the room
    }

    [Theory, InlineData("", 3), InlineData("no list", 3), InlineData("eyJhIjog", 3), InlineData("W10=", 3), InlineData("eyIzN2E4Y2FlMWQ3MTU3OGQ3MzMwZTc2MDBjMTE3NGUxNiI6IFs3LCB7IlZhbHVlIjogIngifV19", 0)]
    public void Room_opens_with_a_missing_or_damaged_layout(string stored, int things)
    {
        PlaceProp("Furniture_Sofa_01", new(0, 0, 4));
        Room.SaveProxiesAndData();
        _play.Crash();
        if (stored.Length > 0) Preferences.Set("DollhouseProps_CrystalLumenhall", stored);
        else Preferences.Delete("DollhouseProps_CrystalLumenhall");
        Enter();
        Assert.Equal(things, Objects.FindActive<EditModeProp>().Length);
        Assert.Equal(things > 0 ? stored : "", Preferences.GetText("DollhouseProps_CrystalLumenhall_Unreadable"));
    }

    /// <summary>The other room is visited for the first time, so it has no saved layout yet.</summary>
    [Fact]
    public void Props_of_one_room_do_not_appear_in_another()
    {
        PlaceProp("Furniture_Sofa_01", new(0, 0, 4));
        Room.SaveProxiesAndData();
        _play.Crash();
        Preferences.Set("DollhouseProps_Garden", Preferences.GetText("DollhouseProps_CrystalLumenhall"));
        Preferences.Delete("DollhouseProps_CrystalLumenhall");
        Enter();
        Assert.DoesNotContain(Objects.FindActive<EditModeProp>(), static prop => prop.Id == "Furniture_Sofa_01");
    }

    [Fact]
    public void Player_can_leave_the_room_and_return()
    {
        _play.Tap("WayHome");
        _play.Arrive("SaltmereBay");
        _play.Travel("CrystalLumenhall");
    }

    [Theory, InlineData(1, 120)]
    public void Random_gestures_lose_no_props(int seed, int gestures)
    {
        string[] ids = ["Furniture_Sofa_01", "Furniture_CoffeeTable_01", "Furniture_Armchair_01", "Furniture_SideTable_01", "Furniture_Stool_01", "Furniture_YogaMat_01", "Decor_DeskLamp_02", "Decor_Globe", "Decor_MusicPlayer_01", "Character_Tansy", "Character_Garrow", "Character_Brisa"];
        for (int i = 0; i < ids.Length; i++) PlaceProp(ids[i], new(-4.7f + i % 6 * 1.9f, 0, i < 6 ? 1.5f : 4));
        Objects.Find("Controls")!.SetActive(false);
        var random = new Random(seed);
        Vector2 Somewhere()
        {
            var relative = new Vector2(random.NextSingle(), 0.05f + 0.75f * random.NextSingle());
            return relative * Display.Main.RenderingSize;
        }
        for (int i = 0; i < gestures; i++)
        {
            var things = Objects.FindActive<EditModeProp>();
            var grip = random.Next(4) == 0 ? Somewhere() : Middle(things[random.Next(things.Length)]);
            if (random.Next(3) == 0) _play.Hand.Tap(grip);
            else
            {
                _play.Hand.Drag(grip, Somewhere(), frames: random.Next(1, 12));
                _play.Step(random.Next(20));
                if (random.Next(10) == 0) CoreServices.Get<IDollhouseService>()!.SetStatus(random.Next(2) == 0);
                if (random.Next(20) == 0) _play.Hand.CancelTouch();
                _play.Hand.Lift();
            }
            _play.Step(random.Next(20));
            CoreServices.Get<IDollhouseService>()!.SetStatus(true);
        }
        _play.StepFor(1);
        var props = Objects.FindActive<EditModeProp>();
        var moved = Array.FindAll(props, static prop => prop.Transform.Position.Z is not (1.5f or 4));
        Assert.InRange(moved.Length, 8, 14);
        Assert.Equal(ids.Length + 2, props.Length);
        Assert.Equal(0, CoreServices.Get<IDollhouseService>()!.HeldProps);
        foreach (var prop in props)
        {
            var position = prop.Transform.Position;
            bool isInRoom = Math.Abs(position.X) <= 6.01f && position.Z is > -0.01f and < 6.01f;
            bool isAtValidHeight = position.Y is > -0.01f and < 1.2f;
            Assert.True(isInRoom && isAtValidHeight, $"{prop.Id} is at {position}");
            Assert.False(prop.Get<Collider>()!.IsTrigger, prop.Id);
            var overlapping = Array.Find(props, other => IsOverlapping(prop, other));
            Assert.True(overlapping is null, $"{prop.Id} overlaps {overlapping?.Id} at {position}");
        }
    }

    private static bool IsOverlapping(EditModeProp prop, EditModeProp other)
    {
        if (other == prop || IsSeated(prop) || IsSeated(other)) return false;
        if (IsOn(other, prop) || IsOn(prop, other)) return false;
        return Overlap(prop.Get<Collider>()!.Bounds, other.Get<Collider>()!.Bounds) > 0.1f;
    }

    /// <summary>The collider of a sofa also contains what stands on its seat.</summary>
    private static bool IsOn(EditModeProp furniture, EditModeProp prop) =>
        prop.CanPlaceOnStackingSurfaces
        && Array.Exists(furniture.StackingSurfaces, surface => surface.IsBelow(prop.Transform.Position));

    private static float Overlap(Box a, Box b)
    {
        var shared = Vector3.Min(a.Max, b.Max) - Vector3.Max(a.Min, b.Min);
        return Math.Min(shared.X, Math.Min(shared.Y, shared.Z));
    }

    private static bool IsSeated(EditModeProp prop) => prop is FurniturePlacementAnimatedProp { IsSeated: true };

    private static EditModeProp Find(string id) =>
        Array.Find(Objects.FindActive<EditModeProp>(), prop => prop.Id == id)!;

    private static string DescribeRoom()
    {
        return string.Join("\n", Objects.FindActive<EditModeProp>().Select(Describe).Order());

        static string Describe(EditModeProp prop)
        {
            var position = prop.Transform.Position;
            return $"{prop.Id} {position.X:0.00} {position.Y:0.00} {position.Z:0.00} {prop.Transform.Euler.Y:0}";
        }
    }
}
