using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Tests;

/// <summary>Two children furnish the room together, each with one finger.</summary>
[Trait("Process", "2")]
public sealed class TwoPlayersTests : IDisposable
{
    private const string Sofa = "Furniture_Sofa_01", Table = "Furniture_CoffeeTable_01";
    private const string Stool = "Furniture_Stool_01", Lamp = "Furniture_FloorLamp_02", Tansy = "Character_Tansy";
    private const float Speed = 1500;                        // of the fingers, in pixels per second

    // Positions on the screen
    private static readonly Vector2 s_left = new(350, 380), s_right = new(900, 380);
    private static readonly Vector2 s_chest = new(110, 110), s_onTrays = new(640, 100), s_onWall = new(1000, 620);

    private static readonly string[] s_tabs = ["Friends", "Furniture", "Decorations", "Paints"];

    private readonly Play _play = new();
    /// <summary>Where each finger touches the screen, and where it moves. The key is its ID.</summary>
    private readonly SortedDictionary<int, (Vector2 Position, Vector2 Target, bool IsLiftedThere)> _fingers = [];

    public TwoPlayersTests() => EnterRoom();

    public void Dispose() => _play.Dispose();

    private static IDollhouseService Room => CoreServices.Get<IDollhouseService>()!;
    private static EditModeProp[] Props => Objects.FindActive<EditModeProp>();
    private static EditModeProp Find(string id) => Props.Single(prop => prop.Id == id);
    private static bool AreTraysShown => Objects.Find("EditBar")!.Get<KUIPanel>()!.IsShown;
    private static int CountInTray(string furniture) => Owned("Furniture").GetQuantity(furniture);
    private static Vector2 TileOf(string id) => Play.PointOf(Array.Find(Tiles, tile => tile.Id == id)!.Object);

    private static ItemCollection Owned(string collection) =>
        CoreServices.Get<IInventoryService>()!.GetCollection(collection);

    private static KUICarouselItem[] Tiles =>
        Array.FindAll(Objects.FindActive<KUICarouselItem>(), static tile => !tile.IsUnearned && tile.Quantity > 0);

    private void EnterRoom()
    {
        _play.StartIn("CrystalLumenhall");
        _play.StepFor(1);
        _play.Tap("Furniture");
        _play.StepFor(4);
    }

    // ---- Fingers ----

    private void Touch(int finger, Vector2 position, Vector2? moveTo = null, bool liftThere = false) =>
        _fingers[finger] = (position, moveTo ?? position, liftThere);

    private void Move(int finger, Vector2 to, bool liftThere = false) =>
        Touch(finger, _fingers[finger].Position, to, liftThere);

    private void Lift(int finger)
    {
        _fingers.Remove(finger);
        Input.Devices.EndTouch(finger);
    }

    private void Run(float seconds)
    {
        for (float time = 0; time < seconds; time += 1 / 60f)
        {
            foreach (int finger in _fingers.Keys.ToArray()) Continue(finger);
            _play.Step();
        }
    }

    private void Continue(int finger)
    {
        var (position, target, isLiftedThere) = _fingers[finger];
        bool hasArrived = Input.Devices.Touches.TryGetValue(finger, out var last) && last == target;
        if (hasArrived && isLiftedThere)
        {
            Lift(finger);
            return;
        }
        Input.Devices.Touches[finger] = position;
        var next = Maths.MoveTowards(new Vector3(position, 0), new Vector3(target, 0), Speed / 60).XY();
        _fingers[finger] = (next, target, isLiftedThere);
    }

    // ---- Carrying ----

    /// <param name="delay">Seconds after which the second child reaches for the trays.</param>
    [Theory]
    [InlineData(0, 1), InlineData(0, 2)]
    [InlineData(0.2f, 1), InlineData(0.2f, 2)]
    [InlineData(2, 1), InlineData(2, 2)]
    public void Each_finger_carries_its_own_item_out_of_the_tray(float delay, int firstToPutDown)
    {
        Touch(1, TileOf(Sofa), s_left);
        Run(delay);
        if (!AreTraysShown)
        {
            Touch(2, s_onTrays, liftThere: true);            // brings them back
            Run(0.6f);
        }
        Touch(2, TileOf(Table), s_right);
        Run(1);
        Assert.Equal((1, 2), (Find(Sofa).TouchId, Find(Table).TouchId));
        Lift(firstToPutDown);
        Run(0.3f);
        Assert.Equal(firstToPutDown == 1 ? (null, 2) : (1, null), (Find(Sofa).TouchId, Find(Table).TouchId));
        Lift(3 - firstToPutDown);
        Run(1);
        Assert.Equal((0, 0, 0, true), (Room.HeldProps, CountInTray(Sofa), CountInTray(Table), AreTraysShown));
        Assert.True(Find(Sofa).Transform.Position.X < -1 && Find(Table).Transform.Position.X > 1);
    }

    [Fact]
    public void Two_fingers_can_take_out_two_items_of_the_same_tile()
    {
        Touch(1, TileOf(Stool) - new Vector2(45, 0));
        Run(0.2f);                                           // otherwise, both fingers would count as one hand
        Touch(2, TileOf(Stool) + new Vector2(45, 0));
        Run(0.1f);
        Move(1, s_left);
        Move(2, s_right);
        Run(1);
        Assert.Equal([1, 2], Props.Where(static prop => prop.Id == Stool).Select(static prop => prop.TouchId).Order());
    }

    [Fact]
    public void Trays_stay_open_while_one_finger_scrolls_them_and_another_carries_an_item()
    {
        Touch(1, TileOf(Sofa), s_left);
        Touch(2, s_onTrays, s_onTrays + new Vector2(500, 0));
        Run(0.6f);
        Assert.Equal((1, true), (Room.HeldProps, AreTraysShown));
        Lift(2);
        Run(20);
        Assert.True(AreTraysShown);                          // the child may come back
        Run(12);
        Assert.Equal((1, false), (Room.HeldProps, AreTraysShown));
    }

    [Fact]
    public void Trays_slide_away_at_once_until_another_finger_touches_their_position()
    {
        Touch(1, TileOf(Sofa), s_left);
        Run(0.4f);
        Assert.Equal((1, false), (Room.HeldProps, AreTraysShown));
        Touch(2, s_onTrays, liftThere: true);
        Run(0.3f);
        Assert.Equal((1, true), (Room.HeldProps, AreTraysShown));
    }

    /// <summary>The other hand may hold the tablet, or just lie there.</summary>
    [Fact]
    public void Hand_that_rests_on_the_trays_does_not_keep_them_open()
    {
        var hand = new RestingHand(_play, new(760, 40), fingers: 3).PutDown();
        hand.StepFor(1);
        Touch(1, TileOf(Sofa), s_left);
        Run(0.6f);
        hand.StepFor(1);
        Assert.Equal((1, false), (Room.HeldProps, AreTraysShown));
    }

    [Fact]
    public void One_finger_returns_an_item_while_another_takes_one_out()
    {
        int lamps = CountInTray(Lamp);
        Touch(1, Play.PointOf(Find(Lamp).Object), s_chest, liftThere: true);
        Touch(2, TileOf(Table), s_right);
        Run(1.2f);
        Assert.Equal((2, lamps + 1), (Find(Table).TouchId, CountInTray(Lamp)));
    }

    [Fact]
    public void Chest_tells_the_items_of_two_fingers_apart()
    {
        Touch(1, TileOf(Sofa), s_left);
        Touch(2, TileOf(Table), s_right);
        Run(0.8f);
        var (sofa, table) = (Find(Sofa).Model!, Find(Table).Model!);
        Move(1, s_chest - new Vector2(40, 0));
        Move(2, s_chest + new Vector2(40, 0));
        Run(1);
        Assert.Equal((Vector3.Zero, Vector3.Zero), (sofa.LocalScale, table.LocalScale));
        Move(1, s_left);
        Run(1);
        Assert.Equal((Vector3.One, Vector3.Zero), (sofa.LocalScale, table.LocalScale));
        Lift(2);
        Run(1.5f);
        Assert.Equal((1, 1, 1), (Find(Sofa).TouchId, CountInTray(Table), Room.HeldProps));
    }

    /// <summary>The first child stops to think.</summary>
    /// <param name="pressTime">Seconds before the finger moves. A long press already lifts the item.</param>
    [Theory, InlineData(Lamp, 0), InlineData(Lamp, 0.5f), InlineData(Sofa, 0), InlineData(Sofa, 1)]
    public void Dragged_item_is_not_dropped_when_another_child_taps(string id, float pressTime)
    {
        Touch(1, id == Lamp ? Play.PointOf(Find(Lamp).Object) : TileOf(id));
        Run(pressTime);
        Move(1, new(640, 380));
        Run(2.5f);
        Touch(2, s_onWall, liftThere: true);
        Run(0.5f);
        Assert.Equal(1, Find(id).TouchId);
    }

    /// <summary>Otherwise, the trays would stay hidden until the child lifts that hand.</summary>
    [Fact]
    public void Furniture_below_a_resting_hand_is_put_down_when_the_other_hand_plays()
    {
        var lamp = Play.PointOf(Find(Lamp).Object);
        Touch(1, lamp, lamp + new Vector2(40, 0));           // a resting hand is never still
        Run(2.5f);
        Assert.Equal(1, Find(Lamp).TouchId);
        Touch(2, s_onWall, liftThere: true);
        Run(0.5f);
        Assert.Equal((null, true), (Find(Lamp).TouchId, AreTraysShown));
    }

    /// <summary>A friend exists only once, but its tile stays in the tray.</summary>
    [Fact]
    public void Friend_that_is_held_cannot_be_taken_out_of_the_tray_by_another_finger()
    {
        _play.Tap("Friends");
        _play.StepFor(3);
        Touch(1, TileOf(Tansy), s_left);
        Touch(2, s_onTrays, s_onTrays + new Vector2(100, 0), liftThere: true);
        Run(0.8f);
        Touch(2, TileOf(Tansy), s_right);
        Run(0.8f);
        Assert.Equal((1, 1), (Find(Tansy).TouchId, Room.HeldProps));
    }

    [Fact]
    public void Each_finger_paints_with_its_own_brush()
    {
        _play.Tap("Paints");
        _play.StepFor(5);
        var positions = Tiles.Select(static tile => Play.PointOf(tile.Object));
        var tiles = positions.Where(static tile => tile.X is > 50 and < 1200);
        Touch(1, tiles.MinBy(static tile => tile.X), new(380, 560));
        Touch(2, tiles.MaxBy(static tile => tile.X), new(760, 560));
        Run(1);
        Lift(1);
        Run(0.4f);
        Assert.Equal((1, true), (Room.GetPaintedCount(), Room.PaintingActive));
        Lift(2);
        Run(0.4f);
        Assert.Equal((2, false, true), (Room.GetPaintedCount(), Room.PaintingActive, AreTraysShown));
    }

    // ---- Counting ----

    private static string CountAll() => Describe(FindInRoom().Concat(FindInTrays()));
    private static string CountByPlace() => $"Room: {Describe(FindInRoom())}. Trays: {Describe(FindInTrays())}";

    private static IEnumerable<string> FindInRoom() =>
        Props.Select(static prop => prop.Id).Where(static id => !id.StartsWith("Character", StringComparison.Ordinal));

    private static IEnumerable<string> FindInTrays() =>
        from item in Owned("Furniture").Concat(Owned("Decoration")) from _ in Enumerable.Range(0, item.Quantity) select item.ID;

    private static string Describe(IEnumerable<string> ids) =>
        string.Join(" ", ids.CountBy(static id => id).OrderBy(static item => item.Key, StringComparer.Ordinal));

    [Theory]
    [InlineData("cancelled"), InlineData("trays closed"), InlineData("room left")]
    [InlineData("quit"), InlineData("killed")]
    public void Interruption_while_two_items_are_carried_neither_loses_nor_doubles_them(string how)
    {
        var before = CountAll();
        Touch(1, TileOf(Sofa), s_left);
        Touch(2, TileOf(Table), s_right);
        Run(0.8f);
        Assert.Equal(2, Room.HeldProps);
        _fingers.Clear();
        if (how == "cancelled") _play.Hand.CancelTouch();
        if (how == "trays closed") _play.Hand.PressKey(Key.Escape);
        if (how == "room left")
        {
            _play.Tap("WayHome");
            _play.Arrive("SaltmereBay");
            _play.Travel("CrystalLumenhall");
        }
        if (how is not ("quit" or "killed"))
        {
            _play.StepFor(2);
            Assert.Equal((0, before), (Room.HeldProps, CountAll()));
        }
        if (how == "killed") _play.Crash();
        else _play.Restart();
        EnterRoom();
        Assert.Equal(before, CountAll());
        Assert.All(Props, static prop => Assert.True(prop.CanPlaceObjectAt(prop.Transform.Position), prop.Id));
    }

    private enum Action
    {
        TakeOut, Move, PutDown, Return, PickUp, Scroll, TapWall, ChangeTab, Skip, Cancel, CloseTrays, OpenTrays
    }

    /// <summary>Each child acts at any time, whatever the other one is doing. In between, the app is killed.</summary>
    [Theory, InlineData(1), InlineData(2), InlineData(3), InlineData(4)]
    public void Random_actions_of_two_fingers_neither_lose_nor_double_items(int seed)
    {
        var random = new Random(seed);
        var before = CountAll();
        for (int i = 0; i < 150; i++)
        {
            if (i == 70)
            {
                Kill();
                Assert.Equal(before, CountAll());
            }
            // The first actions are more frequent.
            float choice = random.NextSingle() * random.NextSingle();
            Do((Action)(choice * Enum.GetValues<Action>().Length), random.Next(1, 3), random);
            Run(0.6f * random.NextSingle());
        }
        foreach (int finger in _fingers.Keys.ToArray()) Lift(finger);
        Run(2);
        Assert.Equal((before, 0, false), (CountAll(), Room.HeldProps, Room.PaintingActive));
        var places = CountByPlace();
        Kill();
        Assert.Equal(places, CountByPlace());

        void Kill()
        {
            _fingers.Clear();
            _play.Crash();
            EnterRoom();
        }
    }

    private void Do(Action action, int finger, Random random)
    {
        var inRoom = new Vector2(random.Next(150, 1130), random.Next(300, 600));
        if (_fingers.TryGetValue(finger, out var touch))
        {
            if (action == Action.Move) Move(finger, inRoom);
            if (action == Action.Return) Move(finger, s_chest, liftThere: true);
            if (action is Action.PutDown or Action.Skip) Lift(finger);
            if (action == Action.Skip)
            {
                Run(0.05f);
                Touch(finger, touch.Position, touch.Target);
            }
            if (action != Action.Cancel) return;
            _fingers.Remove(finger);
            Input.Devices.CancelTouch(finger);
            return;
        }
        if (action == Action.TakeOut && !AreTraysShown) Touch(finger, s_onTrays, liftThere: true);
        else if (action == Action.TakeOut) Drag(Tiles);
        if (action == Action.PickUp) Drag(Props);
        if (action == Action.Scroll) Touch(finger, s_onTrays, new(random.Next(1280), 100), liftThere: true);
        if (action == Action.TapWall) Touch(finger, inRoom, liftThere: true);
        if (action == Action.ChangeTab) Tap(s_tabs[random.Next(s_tabs.Length)]);
        if (action == Action.CloseTrays) Tap("CloseButton");
        if (action == Action.OpenTrays) Tap("EditButton");

        void Drag(Component[] targets)
        {
            if (targets.Length > 0) Touch(finger, Play.PointOf(targets[random.Next(targets.Length)].Object), inRoom);
        }

        void Tap(string control) => Touch(finger, Play.PointOf(Objects.Find(control)!), liftThere: true);
    }
}
