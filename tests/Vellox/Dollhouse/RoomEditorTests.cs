using Kestry.Analytics;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Inventory;
using Kestry.TouchInput;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Dollhouse.Painting;
using Kestry.Vellox.Dollhouse.UI;
using Kestry.Vellox.Props;
using Kestry.Vellox.Rewards.Items;
using Kestry.Vellox.UI.Carousel;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>The player furnishes the room from the trays.</summary>
[Trait("Process", "2")]
public sealed class RoomEditorTests : IDisposable
{
    private readonly Play _play = new();

    public RoomEditorTests()
    {
        _play.StartIn("CrystalLumenhall");
        _play.StepFor(1);
    }

    public void Dispose() => _play.Dispose();

    private static IDollhouseService Room => CoreServices.Get<IDollhouseService>()!;
    private static ItemCollection Owned(string collection) =>
        CoreServices.Get<IInventoryService>()!.GetCollection(collection);
    private static KUICarousel Tray(string collection) =>
        (KUICarousel)CoreServices.Get<ICarouselService>()!.GetCarousel(collection)!;
    private static EditModeProp[] FindProps(string id) =>
        Array.FindAll(Objects.FindActive<EditModeProp>(), prop => prop.Id == id);
    private static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    private static bool IsShown(string panel) => Objects.Find(panel)!.Get<KUIPanel>()!.IsShown;

    private void Open(string tab)
    {
        _play.Tap(tab);
        _play.StepFor(5);                                    // the tray first scrolls through its content
    }

    private Vector2 ScrollTo(string collection, string id)
    {
        var tile = Tray(collection).Items.First(item => item.Id == id);
        Tray(collection).CarouselRect.SnapToItem((LayoutRect)tile.Transform, ButtonPosition.Middle);
        _play.Step();
        return Play.PointOf(tile.Object);
    }

    /// <summary>Drags an item out of its tray, to a point of the room.</summary>
    private void DragOut(string collection, string id, Vector3 to, bool lift = true)
    {
        var from = ScrollTo(collection, id);
        _play.Hand.Drag(from, from + new Vector2(0, 60));
        _play.StepFor(0.5f);                                 // the prop loads
        for (int i = 1; i <= 10; i++) _play.Hand.Move(Vector2.Lerp(from + new Vector2(0, 60), OnScreen(to), i / 10f));
        _play.StepFor(0.7f);
        if (!lift) return;
        _play.Hand.Move(OnScreen(to));                       // the camera may have followed the item
        _play.Hand.Lift();
        _play.StepFor(0.5f);
    }

    [Fact]
    public void Furniture_dropped_into_the_chest_returns_to_its_tray()
    {
        Open("Furniture");
        int had = Owned("Furniture").GetQuantity("Furniture_Sofa_01");
        DragOut("Furniture", "Furniture_Sofa_01", new(0, 0, 4), lift: false);
        Assert.Equal((false, true, 1), (IsShown("EditBar"), IsShown("Chest"), Room.HeldProps));
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        var sofa = Assert.Single(FindProps("Furniture_Sofa_01"));
        Assert.True(Vector3.Distance(new(0, 0, 4), sofa.Transform.Position) < 0.2f, $"{sofa.Transform.Position}");
        Assert.Equal((true, false, 0, had - 1), (IsShown("EditBar"), IsShown("Chest"), Room.HeldProps, Owned("Furniture").GetQuantity("Furniture_Sofa_01")));
        Assert.DoesNotContain(Tray("Furniture").Items, static item => item.Id == "Furniture_Sofa_01");

        var grip = OnScreen(sofa.Get<Collider>()!.Bounds.Center);
        _play.Hand.Drag(grip, grip + new Vector2(-40, 0));
        _play.StepFor(0.5f);
        for (int i = 0; i < 5; i++)                          // moves the sofa over the chest and back
        {
            _play.Hand.Move(new(110, 110));
            _play.StepFor(0.1f);
            _play.Hand.Move(grip);
            _play.StepFor(0.1f);
        }
        _play.StepFor(0.5f);
        Assert.Equal(Vector3.One, sofa.Model!.LocalScale);
        _play.Hand.Move(new(20, 100));                       // released immediately after the movement
        _play.Hand.Lift();
        var particles = Objects.Find("Puff")!;
        _play.StepUntil(() => particles.Get<ParticleSystem>()!.IsAlive);
        Assert.Equal(100, Play.PointOf(particles).Y, 1f);
        Assert.InRange(Play.PointOf(particles).X, 40, 80);   // on the chest, although the finger was beside it
        _play.StepFor(1.5f);
        Assert.Empty(FindProps("Furniture_Sofa_01"));
        Assert.Equal((true, 0, had), (IsShown("EditBar"), Room.HeldProps, Owned("Furniture").GetQuantity("Furniture_Sofa_01")));
        Assert.Contains(Tray("Furniture").Items, static item => item.Id == "Furniture_Sofa_01");
    }

    [Fact]
    public void Chest_takes_furniture_back_even_without_its_particle_effect()
    {
        Objects.DestroyNow(Objects.Find("Puff")!);
        Open("Furniture");
        DragOut("Furniture", "Furniture_Sofa_01", new(0, 0, 4), lift: false);
        _play.Hand.Move(new(110, 110));
        _play.Hand.Lift();
        _play.StepFor(1.5f);
        Assert.Empty(FindProps("Furniture_Sofa_01"));
    }

    [Fact]
    public void Character_cannot_walk_in_edit_mode()
    {
        var character = Objects.Copy(Resources.Load<SceneObject>("Friends/Friend")!);
        character.SetActive(true);
        CoreServices.Get<ICharactersService>()!.ActiveCharacter = character.Get<ICharacter>();
        var navigator = character.Get<CharacterNavigator>()!;
        foreach (var (button, walks) in (ReadOnlySpan<(string, bool)>)[("CloseButton", true), ("EditButton", false), ("CloseButton", true)])
        {
            _play.Tap(button);
            _play.StepFor(1);
            Assert.Equal(walks, navigator.Enabled);
        }
    }

    [Fact]
    public void Camera_does_not_scroll_while_a_prop_is_held_over_the_chest()
    {
        Open("Furniture");
        DragOut("Furniture", "Furniture_Stool_01", new(0, 0, 4), lift: false);
        float before = Camera.Main!.Transform.Position.X;
        _play.Hand.Move(new(110, 110));
        _play.StepFor(3);
        Assert.Equal(before, Camera.Main.Transform.Position.X, 0.1f);
        _play.Hand.Move(new(30, 400));                       // beside the chest, the view scrolls
        _play.StepFor(3);
        Assert.True(Camera.Main.Transform.Position.X < before - 1, $"{Camera.Main.Transform.Position.X}");
        _play.Hand.Lift();
    }

    [Fact]
    public void Camera_limits_follow_the_middle_of_the_room()
    {
        Objects.Find("Middle")!.Transform.Position += new Vector3(20, 0, 0);
        _play.StepFor(2);
        Assert.InRange(Camera.Main!.Transform.Position.X, 14, 20);
    }

    [Fact]
    public void Prop_held_where_the_chest_appears_falls_into_it()
    {
        Open("Furniture");
        DragOut("Furniture", "Furniture_Sofa_01", new(0, 0, 4));
        var sofa = FindProps("Furniture_Sofa_01").Single();
        _play.Hand.Drag(OnScreen(sofa.Get<Collider>()!.Bounds.Center), new(110, 110), frames: 4);
        _play.StepFor(1);
        Assert.Equal(Vector3.Zero, sofa.Model!.LocalScale);
    }

    [Fact]
    public void Dragged_prop_is_red_where_it_cannot_be_placed()
    {
        Open("Furniture");
        DragOut("Furniture", "Furniture_Sofa_01", new(0, 0, 4));
        DragOut("Furniture", "Furniture_Stool_01", new(-3, 0, 4), lift: false);
        // The second position overlaps the sofa.
        Assert.Equal((false, true, false), (IsRed(-3), IsRed(1.4f), IsRed(3)));
        Assert.True(IsRed(1.4f));
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.False(HasRedTint());

        bool IsRed(float x)
        {
            _play.Hand.Move(OnScreen(new(x, 0, 4)));
            _play.StepFor(0.5f);
            return HasRedTint();
        }

        static bool HasRedTint()
        {
            var parts = FindProps("Furniture_Stool_01").Single().Object.AllInChildren<MeshRenderer>();
            return parts.Any(static part => part.GetBlock().Get<Color>("_Color") == Color.Red);
        }
    }

    [Fact]
    public void Mouse_can_drag_items_out_of_a_tray()
    {
        Open("Furniture");
        var tilePosition = ScrollTo("Furniture", "Furniture_Sofa_01");
        for (int i = 0; i < 60; i++)
        {
            var point = Vector2.Lerp(tilePosition, OnScreen(new(0, 0, 4)), i / 59f);
            _play.Hand.Mouse(point, held: i > 0);
        }
        _play.Hand.Mouse(OnScreen(new(0, 0, 4)));
        _play.StepFor(0.5f);
        var position = FindProps("Furniture_Sofa_01").Single().Transform.Position;
        Assert.True(Vector3.Distance(new(0, 0, 4), position) < 0.2f, $"{position}");
    }

    [Fact]
    public void Tapped_items_are_placed_without_overlapping()
    {
        Open("Furniture");
        foreach (var id in (string[])["Furniture_Stool_01", "Furniture_Stool_01", "Furniture_Sofa_01", "Furniture_CoffeeTable_01"])
        {
            _play.Hand.Tap(ScrollTo("Furniture", id));
            _play.StepFor(1);
        }
        var stools = FindProps("Furniture_Stool_01");
        Assert.Equal((2, 0, 0), (stools.Length, Owned("Furniture").GetQuantity("Furniture_Stool_01"), Room.HeldProps));
        var all = stools.Concat(FindProps("Furniture_Sofa_01")).Concat(FindProps("Furniture_CoffeeTable_01")).ToArray();
        foreach (var prop in all)
            Assert.True(prop.CanPlaceObjectAt(prop.Transform.Position), $"{prop.Id} overlaps something at {prop.Transform.Position}");
    }

    /// <summary>Some of them are placed on the table, and the others in front of it.</summary>
    [Fact]
    public void Tapped_items_do_not_hide_each_other()
    {
        string[] ids = ["FruitBowl", "PlushiePigasus", "Globe", "Lantern_01", "MusicPlayer_02", "Plant_02"];
        ids = Array.ConvertAll(ids, static name => "Decor_" + name);
        foreach (var id in ids)
        {
            if (Owned("Decoration").GetQuantity(id) > 0) continue;
            Owned("Decoration").Add(CoreServices.Get<IInventoryService>()!.CreateItem(id, 1)!);
        }
        Open("Furniture");
        DragOut("Furniture", "Furniture_CoffeeTable_01", new(0, 0, 3.6f));
        Open("Decorations");
        foreach (var id in ids)
        {
            _play.Hand.Tap(ScrollTo("Decoration", id));
            _play.StepFor(1);
        }
        var props = ids.SelectMany(FindProps).ToArray();
        Assert.Contains(props, static prop => prop.Transform.Position.Y > 0.3f);
        foreach (var prop in props)
            Assert.Equal(prop.Object, TouchManager.Instance.FindFirst(OnScreen(prop.Get<Collider>()!.Bounds.Center)));
    }

    /// <summary>The player owns one sofa and two stools.</summary>
    /// <remarks>When the sofa has been placed, its tile disappears, and the next tile takes its position.</remarks>
    [Theory, InlineData("Furniture_Sofa_01"), InlineData("Furniture_Stool_01")]
    public void Quickly_repeated_taps_on_a_tile_place_only_one_prop(string id)
    {
        Open("Furniture");
        var (tile, before) = (ScrollTo("Furniture", id), Objects.FindActive<EditModeProp>().Length);
        for (int i = 0; i < 8; i++)
        {
            _play.Hand.Tap(tile);
            _play.StepFor(0.15f);
        }
        Assert.Equal((1, before + 1), (FindProps(id).Length, Objects.FindActive<EditModeProp>().Length));
        _play.StepFor(0.6f);
        _play.Hand.Tap(tile);
        _play.StepFor(1);
        Assert.Equal(before + 2, Objects.FindActive<EditModeProp>().Length);
    }

    [Fact]
    public void Quick_taps_on_two_tiles_place_both_props()
    {
        Open("Furniture");
        var (sofa, table) = (ScrollTo("Furniture", "Furniture_Sofa_01"), Play.PointOf(Tray("Furniture").Items.First(static item => item.Id == "Furniture_CoffeeTable_01").Object));
        _play.Hand.Tap(sofa);
        _play.StepFor(0.4f);
        _play.Hand.Tap(table);
        _play.StepFor(1.2f);
        Assert.Equal((1, 1), (FindProps("Furniture_Sofa_01").Length, FindProps("Furniture_CoffeeTable_01").Length));
        Assert.DoesNotContain(Tray("Furniture").Items, static item => item.Quantity == 0 && !item.IsUnearned);
    }

    /// <summary>
    /// If the gap closed while the player is tapping, the tap would hit the next item and place it, too.
    /// </summary>
    [Fact]
    public void Tray_closes_the_gap_of_a_removed_tile_only_after_touches_end()
    {
        Open("Furniture");
        var sofa = ScrollTo("Furniture", "Furniture_Sofa_01");
        _play.Hand.Tap(sofa);
        _play.StepFor(0.5f);
        var next = Tray("Furniture").Items.First(static item => item.Id == "Furniture_Stool_01").Object;
        var before = Play.PointOf(next);
        _play.Hand.Press(sofa);
        _play.StepFor(1.5f);
        Assert.Equal(before, Play.PointOf(next));
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.Equal(sofa.X, Play.PointOf(next).X, 1f);
        Assert.Empty(FindProps("Furniture_Stool_01"));
    }

    /// <summary>The player opens another tray before the gap of the tapped item has closed.</summary>
    [Fact]
    public void Tray_unloads_its_icons_if_another_tray_opens_immediately_after_a_tap()
    {
        Open("Furniture");
        _play.Hand.Tap(ScrollTo("Furniture", "Furniture_Sofa_01"));
        _play.Step();
        _play.Tap("Decorations");
        _play.StepFor(2);
        Assert.DoesNotContain(Tray("Furniture").Items, static item => item.Transform.FindBelow("Picture")!.Object.ActiveSelf);
    }

    /// <summary>During a tap of a tenth of a second, the tabs slide on by half the size of a button.</summary>
    [Fact]
    public void Tabs_accept_taps_while_the_bar_slides_in_and_reopen_a_closing_bar()
    {
        _play.Tap("CloseButton");
        _play.StepFor(1);
        foreach (var (opener, tab, seconds) in ((string, string, float)[])[("EditButton", "Furniture", 0.2f), ("CloseButton", "Decorations", 0.05f)])
        {
            _play.Tap(opener);
            _play.StepFor(seconds);
            _play.Hand.Press(Play.PointOf(Objects.Find(tab)!));
            _play.StepFor(0.1f);
            _play.Hand.Lift();
            _play.StepFor(1);
            Assert.True(IsShown("EditBar") && Objects.Find(tab)!.Get<EditBarTabButton>()!.Carousel.IsShown, tab);
        }
    }

    /// <summary>
    /// While an item is held, the chest slides in below the finger, in place of the trays. After the release, the trays
    /// return to this place, and would hide an item there.
    /// </summary>
    [Theory, InlineData(0), InlineData(75)]
    public void Item_released_near_its_tray_is_placed_where_it_is_visible(float up)
    {
        Open("Furniture");
        var active = Tray("Furniture").Items.Where(static item => item.Object.ActiveInHierarchy);
        // Leaves out a tile that is partly outside the screen.
        var visible = active.Where(static item => Play.PointOf(item.Object).X > 100);
        var tile = visible.MinBy(static item => Play.PointOf(item.Object).X)!;
        var (id, position) = (tile.Id, Play.PointOf(tile.Object));
        _play.Hand.Drag(position, position + new Vector2(0, up));
        _play.StepFor(1.5f);
        Assert.True(IsShown("Chest"));
        _play.Hand.Move(position + new Vector2(1, up));            // a finger never keeps completely still
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.True(OnScreen(FindProps(id).Single().Transform.Position).Y > Display.Main.RenderingSize.Y / 2 - 1);
    }

    [Fact]
    public void Prop_that_is_moved_slightly_does_not_fall_into_the_appearing_chest()
    {
        Open("Furniture");
        DragOut("Furniture", "Furniture_Sofa_01", new(0, 0, 4), lift: false);
        _play.Hand.Move(new(270, 150));
        _play.Hand.Lift();
        _play.StepFor(1);
        _play.Tap("CloseButton");
        _play.StepFor(1);
        var arm = new Vector2(150, 190);
        _play.Hand.Drag(arm, arm + new Vector2(30, -20));
        _play.StepFor(0.5f);
        Assert.True(IsShown("Chest"));
        _play.Hand.Move(arm + new Vector2(20, -20));
        _play.Hand.Lift();
        _play.StepFor(1.5f);
        Assert.Single(FindProps("Furniture_Sofa_01"));
    }

    /// <summary>
    /// While the trays are hidden, a prop can be dragged to the front of the room. It stays there if a finger can still
    /// reach it when the trays are back.
    /// </summary>
    [Theory, InlineData(1280, 720), InlineData(1024, 768)]
    public void Prop_dragged_to_the_front_can_be_picked_up_again_when_the_trays_are_back(int width, int height)
    {
        Display.Main.RenderingSize = new(width, height);
        App.ChangeDisplays();
        foreach (var id in (string[])["Furniture_Stool_01", "Furniture_YogaMat_01"])
        {
            Open("Furniture");
            DragOut("Furniture", id, new(0, 0, 4));
            var prop = FindProps(id).Single();
            (float, float)[] destinations = [(0.3f, 0.1f), (0.3f, 0.25f), (0.5f, 0.05f), (0.7f, 0.15f), (0.95f, 0.28f)];
            foreach (var (x, y) in destinations)
            {
                _play.Hand.Drag(FindGrip(prop), Display.Main.RenderingSize * new Vector2(x, y), frames: 20);
                var held = prop.Transform.Position;
                _play.Hand.Lift();
                _play.StepFor(0.5f);
                Assert.InRange(Vector3.Distance(held, prop.Transform.Position), 0, 1.7f);
            }
            _play.Hand.Drag(FindGrip(prop), OnScreen(new(0, 0, 4.5f)));
            _play.Hand.Lift();
        }

        static Vector2 FindGrip(EditModeProp prop)
        {
            var body = prop.Get<Collider>()!.Bounds;
            var points = from y in (float[])[0, 0.4f]
                         from x in (float[])[0, -0.35f, 0.35f]
                         select OnScreen(body.Center + new Vector3(x, y, 0) * body.Size);
            var visible = points.Where(static point => point.X > 0 && point.X < Display.Main.RenderingSize.X);
            return visible.First(point => TouchManager.Instance.FindFirst(point) == prop.Object);
        }
    }

    /// <summary>Friends and lanterns can be moved without opening the trays.</summary>
    [Fact]
    public void Lantern_stays_at_the_front_unless_the_button_of_the_closed_trays_would_cover_it()
    {
        Open("Decorations");
        DragOut("Decoration", "Decor_Lantern_01", new(-1, 0, 3.5f));
        _play.Tap("CloseButton");
        _play.StepFor(2);
        var lantern = FindProps("Decor_Lantern_01").Single();
        Drop(new(640, 60));
        var lanternPoint = Play.PointOf(lantern.Object);
        Assert.True(Vector2.Distance(new(640, 60), lanternPoint) < 30, $"{lanternPoint}");
        var button = Play.PointOf(Objects.Find("EditButton")!);
        Drop(button);
        lanternPoint = Play.PointOf(lantern.Object);
        Assert.True(Vector2.Distance(button, lanternPoint) > 80, $"{lanternPoint}");

        void Drop(Vector2 position)
        {
            _play.Hand.Drag(Play.PointOf(lantern.Object), position, frames: 30);
            _play.Hand.Lift();
            _play.StepFor(1);
        }
    }

    /// <summary>The prop must not end up between the edge of the screen and the first tile.</summary>
    /// <remarks>This gap is too narrow for a finger.</remarks>
    [Fact]
    public void Prop_without_a_tray_is_returned_from_the_chest_to_a_touchable_position()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("test/Parcel.template.json", """{"name": "Parcel", "template": "Room/Items/Furniture_Stool_01"}""");
        var proxy = CoreServices.Get<IDollhousePropService>()!.Bring("Parcel", AssetReference.To("Parcel"), isUnique: false);
        proxy.Transform.Position = new(0, 0, 4);
        _play.StepUntil(() => proxy.Prop is not null);
        _play.Step(2);
        var parcel = proxy.Prop!;
        _play.Hand.Drag(OnScreen(parcel.Get<Collider>()!.Bounds.Center), new(110, 110), frames: 20);
        _play.StepFor(0.7f);
        _play.Hand.Lift();
        _play.StepFor(1);
        var body = parcel.Get<Collider>()!.Bounds;
        Assert.Contains([-0.4f, -0.2f, 0, 0.2f, 0.4f], height =>
        {
            var middle = OnScreen(body.Center + new Vector3(0, height * body.Size.Y, 0));
            return Array.TrueForAll([-15, 15], side =>
                TouchManager.Instance.FindFirst(middle + new Vector2(side, 0)) == parcel.Object);
        });
    }

    [Theory, InlineData(-1, 0), InlineData(1, 0), InlineData(0, 1)]
    public void Tile_accepts_taps_a_few_pixels_beside_it(int right, int up)
    {
        Open("Furniture");
        var position = ScrollTo("Furniture", "Furniture_FloorLamp_02");
        var tile = (LayoutRect)Tray("Furniture").Items.First(static item => item.Id == "Furniture_FloorLamp_02").Transform;
        var edge = tile.Object.InParents<Canvas>()!.PixelsPerUnit * (tile.Size / 2 + new Vector2(6));
        int lamps = FindProps("Furniture_FloorLamp_02").Length;
        _play.Hand.Tap(position + edge * new Vector2(right, up));
        _play.StepFor(1);
        Assert.Equal(lamps + 1, FindProps("Furniture_FloorLamp_02").Length);
    }

    [Theory]
    [InlineData("flick")]                                    // the finger is lifted before the prop has loaded
    [InlineData("lost")]                                     // the window loses focus
    [InlineData("lost after another")]                       // a second finger has touched the screen before
    [InlineData("lost over the chest")]
    [InlineData("escape")]
    [InlineData("map")]
    public void Interrupted_drag_neither_loses_nor_duplicates_an_item(string how)
    {
        Open("Furniture");
        int had = Owned("Furniture").GetQuantity("Furniture_Sofa_01");
        var from = ScrollTo("Furniture", "Furniture_Sofa_01");
        _play.Hand.Press(from);
        _play.Hand.Move(from + new Vector2(0, 250));
        if (how is "flick" or "map") _play.Hand.Lift();
        if (how == "map") _play.StepFor(0.15f);              // before that, the finger may only have skipped
        if (how == "lost after another")
        {
            Input.Devices.Touches[1] = from + new Vector2(200, 0);
            _play.Step(2);
            Input.Devices.Touches.Remove(1);
            _play.Step();
        }
        if (how == "lost over the chest")
        {
            _play.StepFor(0.5f);
            _play.Hand.Move(new(110, 110));
            _play.StepFor(0.5f);
        }
        if (how.StartsWith("lost", StringComparison.Ordinal)) _play.Hand.CancelTouch();
        if (how == "escape") _play.Hand.PressKey(Key.Escape);
        if (how == "map") _play.Tap("MapButton");
        _play.Hand.Lift();
        _play.StepFor(2);
        Assert.Equal((had, 0), (FindProps("Furniture_Sofa_01").Length + Owned("Furniture").GetQuantity("Furniture_Sofa_01"), Room.HeldProps));
        // The chest shrinks what is held over it.
        Assert.All(FindProps("Furniture_Sofa_01"), static sofa => Assert.Equal(Vector3.One, sofa.Model!.LocalScale));
        Assert.Equal(how is not ("escape" or "map"), IsShown("EditBar"));
        if (IsShown("EditBar")) DragOut("Furniture", "Furniture_CoffeeTable_01", new(-2.5f, 0, 4));       // and the trays still work
        else Assert.False(Room.IsEnabled);
    }

    /// <summary>
    /// A dry or wet finger leaves the screen for a moment when it begins to move, on its way, or just before it is
    /// lifted.
    /// </summary>
    [Theory, InlineData(4), InlineData(7), InlineData(16), InlineData(26)]
    public void Finger_that_skips_takes_one_item_out_of_the_tray_and_none_when_it_scrolls(int skip)
    {
        Open("Furniture");
        int before = Objects.FindActive<EditModeProp>().Length;
        var from = ScrollTo("Furniture", "Furniture_FloorLamp_02");
        _play.Hand.DragWithSkips(from, from - new Vector2(300, 0), 30, skip);
        _play.Hand.Lift();
        _play.StepFor(2);
        Assert.Equal(before, Objects.FindActive<EditModeProp>().Length);

        from = ScrollTo("Furniture", "Furniture_FloorLamp_02");
        _play.Hand.DragWithSkips(from, from + new Vector2(0, 250), 30, skip);
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.Equal(before + 1, Objects.FindActive<EditModeProp>().Length);
        Assert.Equal(0, Room.HeldProps);
    }

    [Fact]
    public void Dragging_a_pattern_onto_furniture_or_walls_paints_them()
    {
        Open("Furniture");
        DragOut("Furniture", "Furniture_Sofa_01", new(0, 0, 4));
        Open("Paints");
        var sofa = FindProps("Furniture_Sofa_01").Single();
        var cloth = sofa.Get<PaintableTarget>()!;
        var others = Objects.FindActive<PaintableTarget>().Where(target => target != cloth)
            .ToDictionary(static target => target, GetTexture);
        DragOut("Texture", "T_Pattern_Dots_01", sofa.Get<Collider>()!.Bounds.Center);
        Assert.True(cloth.IsPainted);
        // The brush has moved over the floor.
        Assert.All(others, static other => Assert.Same(other.Value, GetTexture(other.Key)));
        Assert.Equal(1, Room.GetPaintedCount());
        DragOut("Texture", "T_Pattern_Stars_01", new(2.5f, 2, 6));
        Assert.Equal(2, Room.GetPaintedCount());

        var from = ScrollTo("Texture", "T_Pattern_Hearts_01");
        _play.Hand.Drag(from, from + new Vector2(0, 100));
        _play.StepFor(0.5f);
        _play.Hand.Move(new(110, 110));                      // back into the chest
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.Equal((2, false, true), (Room.GetPaintedCount(), Room.PaintingActive, IsShown("EditBar")));
        Assert.Contains(Tray("Texture").Items, static item => item.Id == "T_Pattern_Hearts_01");          // patterns are not used up

        static Texture? GetTexture(PaintableTarget target) =>
            target.Object.InChildren<Renderer>()!.Material!.Get<Texture>(target.GetMaterialTextureReference());
    }

    /// <summary>For children who can't hold a button down while they move the mouse.</summary>
    [Fact]
    public void Tapping_a_pattern_paints_the_wall_in_the_middle()
    {
        Open("Paints");
        _play.Hand.Tap(ScrollTo("Texture", "T_Pattern_Hearts_01"));
        _play.StepFor(1);
        Assert.Equal((1, false, true), (Room.GetPaintedCount(), Room.PaintingActive, IsShown("EditBar")));
    }

    /// <summary>The tile of a paint keeps its golden frame after a tap, as if it were still on the brush.</summary>
    [Fact]
    public void Tapping_a_wall_paints_it_with_the_pattern_that_was_used_last()
    {
        var size = Display.Main.RenderingSize;
        var brush = Objects.FindActive<EditModeBrushDragHandler>().Single();
        Vector2 wall = size * new Vector2(0.22f, 0.75f), floor = size * new Vector2(0.3f, 0.45f);
        Open("Paints");
        _play.Hand.Tap(wall);
        _play.StepFor(1);
        Assert.Equal(0, Room.GetPaintedCount());             // no paint has been chosen yet
        _play.Hand.Tap(ScrollTo("Texture", "T_Pattern_Hearts_01"));
        _play.StepFor(1);
        // Pans the camera.
        _play.Hand.Drag(wall, wall + new Vector2(0.1f * size.X, 0), frames: 20);
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.Equal(1, Room.GetPaintedCount());
        foreach (var point in (Vector2[])[wall, floor])
        {
            var target = brush.RaycastPaintableTarget(point)!;
            Assert.False(target.IsPainted);
            _play.Hand.Tap(point);
            _play.StepFor(1);
            Assert.True(target.IsPainted);
        }
        Open("Furniture");
        _play.Hand.Tap(size * new Vector2(0.78f, 0.75f));
        _play.StepFor(1);
        Assert.Equal((3, true), (Room.GetPaintedCount(), IsShown("EditBar")));
    }

    [Fact]
    public void Brush_that_is_cancelled_before_its_pattern_has_loaded_leaves_no_objects_behind()
    {
        Open("Paints");
        var pattern = Tray("Texture").Items.First(static tile => !tile.IsUnearned);
        var brushes = Objects.FindActive<EditModeBrushDragHandler>().Single();
        brushes.Carry(pattern.Id, new(pattern.ItemGuid), e: null);
        Assert.NotNull(Objects.Find("BrushTarget"));
        brushes.Cancel();
        _play.Step();
        Assert.Null(Objects.Find("BrushTarget"));
    }

    /// <summary>The toy loses a touch that is too long for a tap, or that moves away.</summary>
    [Theory, InlineData(0.4f, 0), InlineData(0.6f, 0), InlineData(0.1f, 40)]
    public void Rest_of_a_touch_that_a_toy_has_lost_is_no_tap_on_the_wall(float seconds, float distance)
    {
        bool isWallTapped = false;
        Room.RoomTapped += _ => isWallTapped = true;
        var toy = Play.PointOf(Objects.Find("CrystalMint(Clone)")!);
        _play.Hand.Drag(toy, toy + new Vector2(distance, 0), frames: (int)(seconds * 60));
        _play.Hand.Lift();
        Assert.False(isWallTapped);
    }

    [Fact]
    public void Drag_that_begins_on_the_door_button_does_not_leave_the_room()
    {
        var door = Play.PointOf(Objects.Find("WayHome")!);
        _play.Hand.Drag(door, door + new Vector2(0.3f * Display.Main.RenderingSize.X, 0), frames: 20);
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.Equal("CrystalLumenhall_Stage", FlowManager.Instance.CurrentView?.Name);
    }

    [Fact]
    public void Pattern_paints_the_wall_although_the_finger_has_left_the_screen_for_a_moment()
    {
        Open("Paints");
        DragOut("Texture", "T_Pattern_Dots_01", new(0, 0, 3), lift: false);                               // over the floor
        var here = Input.Devices.Touches[0];
        Input.Devices.EndTouch(0);
        _play.StepFor(0.07f);
        for (int i = 1; i <= 10; i++)
        {
            Input.Devices.Touches[1] = here + new Vector2(0, 25 * i);
            _play.Step();
        }
        var brush = Objects.FindActive<EditModeBrushDragHandler>().Single();
        var wall = brush.RaycastPaintableTarget(here + new Vector2(0, 250))!;
        Lift(1);
        _play.StepFor(0.5f);
        Assert.Equal((true, 1, false), (wall.IsPainted, Room.GetPaintedCount(), Room.PaintingActive));
    }

    [Fact]
    public void Dragging_a_character_out_of_the_tray_again_moves_it()
    {
        DragOut("Character", "Character_Tansy", new(-2, 0, 3));
        DragOut("Character", "Character_Tansy", new(2, 0, 3));
        var tansy = Assert.Single(FindProps("Character_Tansy"));
        Assert.True(Vector3.Distance(new(2, 0, 3), tansy.Transform.Position) < 0.3f, $"{tansy.Transform.Position}");
        Assert.Equal(5, Tray("Character").Items.Count);
        DragOut("Character", "Character_Brisa", new(-2, 0, 3));
        Assert.Equal("Brisa", Stages.Stage.GetActiveCharacter()?.ID);
        _play.Tap("WayHome");
        _play.Arrive("SaltmereBay");
        // The character that was dragged last.
        _play.StepUntil(static () => Stages.Stage.GetActiveCharacter()?.ID == "Brisa");
    }

    [Fact]
    public void Outside_edit_mode_a_tap_shakes_a_prop_and_a_drag_opens_the_trays()
    {
        Open("Furniture");
        DragOut("Furniture", "Furniture_Sofa_01", new(0, 0, 4));
        _play.Tap("CloseButton");
        _play.StepFor(1);
        var sofa = FindProps("Furniture_Sofa_01").Single();
        var grip = OnScreen(sofa.Get<Collider>()!.Bounds.Center);
        int heading = sofa.OrientationIndex;
        _play.Hand.Tap(grip);
        _play.StepFor(0.1f);
        Assert.NotEqual(Quaternion.Identity, sofa.Model!.LocalRotation);
        _play.StepFor(1);
        Assert.Equal((heading, false), (sofa.OrientationIndex, IsShown("EditBar")));

        _play.Hand.Drag(grip, grip + new Vector2(150, 0));
        Assert.Equal(1, Room.HeldProps);
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.InRange(sofa.Transform.Position.X, 0.5f, 3);
        Assert.True(IsShown("EditBar"));
    }

    /// <summary>
    /// Small children don't hold a finger still. A press of a third of a second lifts the furniture, so that it can
    /// also be moved by a few centimetres.
    /// </summary>
    [Theory]
    [InlineData(0.035f, 0.1f, 1, 0)]
    [InlineData(0.035f, 0.25f, 1, 0)]
    [InlineData(0.02f, 0.5f, 0, 0.12f)]
    [InlineData(0.05f, 0.1f, 0, 0.3f)]
    public void Touch_that_drifts_turns_furniture_and_a_longer_one_moves_it(
        float drift, float seconds, int turns, float metres)
    {
        Open("Furniture");
        DragOut("Furniture", "Furniture_Sofa_01", new(0, 0, 4));
        var sofa = FindProps("Furniture_Sofa_01").Single();
        var grip = OnScreen(sofa.Get<Collider>()!.Bounds.Center);
        var start = sofa.Transform.Position;
        var heading = sofa.OrientationIndex;
        _play.Hand.Drag(grip, grip + new Vector2(drift * Display.Main.RenderingSize.Y, 0), frames: (int)(seconds * 60));
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.Equal(turns, sofa.OrientationIndex - heading);
        Assert.Equal(metres, Vector3.Distance(start, sofa.Transform.Position), 0.03f);
    }

    [Fact]
    public void Tapped_items_are_placed_where_they_hide_no_character()
    {
        var friends = (string[])["Character_Garrow", "Character_Wrenna", "Character_Tansy"];          // the largest character first
        foreach (var id in (string[])[.. friends, "Furniture_SideTable_01", "Furniture_Sofa_01"])
        {
            var tray = id.Split('_')[0];
            Open(tray == "Character" ? "Friends" : tray);
            _play.Hand.Tap(ScrollTo(tray, id));
            _play.StepFor(1);
            Assert.Single(FindProps(id));
            foreach (var friend in friends.SelectMany(FindProps))
                foreach (float height in (float[])[0.2f, 0.5f, 0.8f])    // hooves, chest and eyes
                {
                    var point = OnScreen(friend.Transform.Position + new Vector3(0, height, 0));
                    Assert.Equal(friend.Object, TouchManager.Instance.FindFirst(point));
                }
        }
    }

    [Fact]
    public void New_item_has_a_badge_until_its_tray_is_opened()
    {
        static bool IsVisible(string badge) => Objects.Find(badge) is not null;
        static bool HasBadge(string tab) => Objects.Find(tab)!.Transform.Find("News")!.Object.ActiveInHierarchy;
        _play.Travel("SaltmereBay");
        var globe = CoreServices.Get<IInventoryService>()!.CreateItem("Decor_Globe", 1)!;
        globe.IsNew = true;
        Owned("Decoration").Add(globe);
        _play.Travel("CrystalLumenhall");
        _play.StepFor(1);
        _play.Tap("CloseButton");
        _play.StepFor(1);
        Assert.True(IsVisible("EditNews"));
        _play.Tap("EditButton");
        _play.StepFor(1);
        Assert.Equal((false, true), (HasBadge("Furniture"), HasBadge("Decorations")));
        Open("Decorations");
        Assert.False(HasBadge("Decorations"));
        Assert.NotNull(Tray("Decoration").Items.First(static item => item.Id == "Decor_Globe").Transform.FindBelow("News"));
        Assert.False(globe.IsNew);
        _play.Tap("CloseButton");
        Assert.False(IsVisible("EditNews"));
    }

    [Fact]
    public void New_items_move_to_their_regular_position_when_the_edit_bar_is_reopened()
    {
        Owned("Furniture").Get("Furniture_Sofa_01")!.IsNew = true;
        Open("Furniture");
        var order = Order();
        Open("Paints");
        Open("Furniture");
        Assert.Equal(order, Order());
        _play.Tap("CloseButton");
        _play.StepFor(1);
        _play.Tap("EditButton");
        _play.StepFor(1);
        Assert.NotEqual(order, Order());

        static string Order() => string.Join(" ", Tray("Furniture").Items.Select(static item => item.Id));
    }

    /// <summary>Children don't wait until the narrator has finished, and tap the tile again and again.</summary>
    [Fact]
    public void Repeated_taps_on_a_wrapped_tile_explain_once_how_to_earn_its_item()
    {
        var spoken = new List<string>();
        // Also raised for ignored voiceovers.
        VoiceoverManager.VoiceoverStarted += line =>
        {
            if (line.IsPlaying) spoken.Add(line.Resource.Name);
        };
        Open("Furniture");
        VoiceoverManager.Instance.Play(Resources.Load<VoiceoverResource>("Voices/VO_IDEA_MAP"));
        var tile = ScrollTo("Furniture", Tray("Furniture").Items.First(static item => item.IsUnearned).Id);
        for (int tap = 0; tap < 15; tap++)
        {
            _play.StepFor(1);
            _play.Hand.Tap(tile);
        }
        Assert.Equal(["VO_IDEA_MAP", "VO_IDEA_SHIMMERS"], spoken);
    }

    [Fact]
    public void Tray_shows_an_icon_when_all_its_items_are_in_the_room()
    {
        var items = Owned("Decoration");
        var inventory = CoreServices.Get<IInventoryService>()!;
        inventory.Redeem(items, inventory.GetPack("CLLRDecorTray")!);
        foreach (var item in items) item.Quantity = 0;
        items.First().Quantity = 1;
        Open("Decorations");
        Assert.Null(Objects.Find("AllOut"));
        DragOut("Decoration", items.First().ID!, new(0, 0, 4));
        Assert.NotNull(Objects.Find("AllOut"));
        _play.Tap("Furniture");
        Assert.Null(Objects.Find("AllOut"));
    }

    /// <summary>An item that is defined, but has no asset.</summary>
    public sealed class GhostDefinition() : VelloxItemDefinition<OrderedItem>("Furniture_Ghost", "00000000000000000000000000000001");

    [Fact]
    public void Item_without_an_asset_returns_to_its_tray_and_blocks_nothing()
    {
        _play.ExpectErrors();
        Owned("Furniture").Add(CoreServices.Get<IInventoryService>()!.CreateItem("Furniture_Ghost", 1)!);
        Open("Furniture");
        _play.Hand.Tap(ScrollTo("Furniture", "Furniture_Ghost"));
        _play.StepFor(1);
        Assert.Equal(1, Owned("Furniture").GetQuantity("Furniture_Ghost"));
        DragOut("Furniture", "Furniture_Sofa_01", new(0, 0, 4));
        Assert.Single(FindProps("Furniture_Sofa_01"));
    }

    [Fact]
    public void Room_and_trays_are_restored_after_a_crash_in_edit_mode()
    {
        Open("Furniture");
        DragOut("Furniture", "Furniture_Sofa_01", new(0, 0, 4));
        DragOut("Furniture", "Furniture_Stool_01", new(-2.5f, 0, 4));
        var position = FindProps("Furniture_Sofa_01").Single().Transform.Position;
        var (trays, propCount) = (Trays(), Objects.FindActive<EditModeProp>().Length);
        _play.Crash();                                       // while the bar is open
        _play.StartIn("CrystalLumenhall");
        _play.StepFor(1);
        Assert.Equal((trays, propCount), (Trays(), Objects.FindActive<EditModeProp>().Length));
        Assert.Equal(0, Vector3.Distance(position, FindProps("Furniture_Sofa_01").Single().Transform.Position), 0.01f);

        static string Trays() => string.Join(" ", Owned("Furniture").Select(static item => $"{item.ID} {item.Quantity}"));
    }

    private sealed class EventRecorder : IEventHandler
    {
        public List<string> Events { get; } = [];

        public void OnEventLogged(string name, Dictionary<string, string>? parameters, bool isWhitelisted)
        {
            if (name is not ("CloseRoomEdit" or "PlaceNewItem")) return;
            var changes = parameters!.Where(static property => property.Key != "duration")
                .Where(static property => property.Value is not ("0" or "livingroom"));
            Events.Add(string.Join(" ", changes.Select(static property => $"{property.Key} {property.Value}")));
        }
    }

    [Fact]
    public void Closing_the_edit_bar_reports_placed_and_removed_items_to_telemetry()
    {
        var recorder = new EventRecorder();
        KestryTelemetry.AddEventHandler(recorder);
        Open("Furniture");
        DragOut("Furniture", "Furniture_Stool_01", new(-2.5f, 0, 4));
        DragOut("Furniture", "Furniture_SideTable_01", new(3, 0, 2));
        var grip = OnScreen(FindProps("Furniture_SideTable_01").Single().Get<Collider>()!.Bounds.Center);
        _play.Hand.Drag(grip, new(110, 110));
        _play.StepFor(0.5f);                                 // the chest slides in
        _play.Hand.Lift();
        _play.StepFor(1.5f);
        _play.Tap("CloseButton");
        Assert.Equal(
        [
            "nb_furniture_placed 2 nb_furniture_removed 1 total_nb_furniture_in_room 3", "item_name Furniture_Stool_01 item_type furniture", "item_name Furniture_SideTable_01 item_type furniture"
        ], recorder.Events);

        recorder.Events.Clear();
        _play.StepFor(1);
        _play.Tap("EditButton");
        _play.StepFor(1);
        DragOut("Furniture", "Furniture_SideTable_01", new(3, 0, 2));
        _play.Tap("CloseButton");
        // An item that was already reported as new is not reported again.
        Assert.Equal(["nb_furniture_placed 1 total_nb_furniture_in_room 4"], recorder.Events);
    }

    /// <summary>The ID of such an item can begin with any word.</summary>
    [Fact]
    public void Furniture_from_another_content_folder_is_reported_as_furniture()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("attic/Configs/ItemDefinitions.json", """{"Parameters": {"Attic_Stool": {"CollectionID": "Furniture"}}}""");
        content.Write("attic/Room/Items/Attic_Stool.template.json", """{"name": "Attic_Stool", "template": "Room/Items/Furniture_Stool_01"}""");
        _play.Restart();
        _play.StartIn("CrystalLumenhall");
        Owned("Furniture").Add(CoreServices.Get<IInventoryService>()!.CreateItem("Attic_Stool", 1)!);
        var recorder = new EventRecorder();
        KestryTelemetry.AddEventHandler(recorder);
        Open("Furniture");
        DragOut("Furniture", "Attic_Stool", new(-2.5f, 0, 4));
        _play.Tap("CloseButton");
        Assert.Equal(
            ["nb_furniture_placed 1 total_nb_furniture_in_room 3", "item_name Attic_Stool item_type furniture"],
            recorder.Events);
    }

    // ---- Several fingers ----

    private void Press(int finger, Vector2 position, float seconds = 0.05f)
    {
        Input.Devices.Touches[finger] = position;
        _play.StepFor(seconds);
    }

    private void Drag(int finger, Vector2 by)
    {
        var from = Input.Devices.Touches[finger];
        for (int i = 1; i <= 15; i++) Press(finger, from + by * i / 15, 0);
        _play.StepFor(0.5f);
    }

    private void Lift(int finger)
    {
        Input.Devices.EndTouch(finger);
        _play.StepFor(0.5f);
    }

    /// <summary>A hand that rests on something in the room seems to hold it.</summary>
    /// <remarks>The trays are hidden meanwhile, but not forever.</remarks>
    [Theory, InlineData("a prop"), InlineData("a tile"), InlineData("a pattern")]
    public void Trays_can_be_used_while_a_hand_rests_on(string what)
    {
        Open(what == "a pattern" ? "Paints" : "Furniture");
        var decorations = Play.PointOf(Objects.Find("Decorations")!);
        Press(1, what == "a prop" ? Play.PointOf(FindProps("Furniture_FloorLamp_02").Single().Object) : what == "a tile" ? ScrollTo("Furniture", "Furniture_Stool_01") : ScrollTo("Texture", "T_Pattern_Dots_01"), 2);
        Assert.False(IsShown("EditBar"));
        TapBeside(decorations);                             // only brings back the trays
        TapBeside(decorations);
        TapBeside(ScrollTo("Decoration", "Decor_FruitBowl"));
        Assert.Equal((1, 0), (FindProps("Decor_FruitBowl").Length, Room.GetPaintedCount()));
        Lift(1);
        Assert.Equal((true, 0, 0), (IsShown("EditBar"), Room.HeldProps, Room.GetPaintedCount()));

        void TapBeside(Vector2 position)
        {
            Press(2, position);
            Lift(2);
            _play.StepFor(1);
        }
    }

    [Fact]
    public void One_finger_can_take_an_item_while_another_scrolls_the_tray()
    {
        Open("Furniture");
        Press(1, ScrollTo("Furniture", "Furniture_Sofa_01"));
        Drag(1, new(-80, 0));
        Press(2, Play.PointOf(Tray("Furniture").Items.First(static item => item.Id == "Furniture_CoffeeTable_01").Object));
        Drag(2, new(0, 250));
        Lift(2);
        Assert.Single(FindProps("Furniture_CoffeeTable_01"));
        Assert.Empty(FindProps("Furniture_Sofa_01"));
    }

    /// <summary>
    /// The player leans on the tray with one hand, and immediately begins to play with the other one.
    /// </summary>
    [Theory, InlineData(0.3f), InlineData(0.9f)]
    public void Finger_can_take_an_item_right_after_a_hand_has_come_to_rest_on_another_tile(float seconds)
    {
        Open("Furniture");
        var tile = ScrollTo("Furniture", "Furniture_Sofa_01");
        Input.Devices.Touches[1] = tile;
        Press(2, tile - new Vector2(40, 30), seconds);
        Press(3, Play.PointOf(Tray("Furniture").Items.First(static item => item.Id == "Furniture_SideTable_01").Object));
        Drag(3, new(0, 250));
        Lift(3);
        Lift(2);
        Lift(1);
        Assert.Equal((1, 0), (FindProps("Furniture_SideTable_01").Length, FindProps("Furniture_Sofa_01").Length));
    }

    [Fact]
    public void Tray_still_accepts_taps_after_a_finger_has_scrolled_it_while_another_one_tapped()
    {
        Open("Furniture");
        Press(1, TileOf("Furniture_Sofa_01"), 0.2f);
        Press(2, TileOf("Furniture_SideTable_01"));
        Drag(2, new(60, 0));
        Lift(2);
        Lift(1);
        _play.StepFor(1);
        foreach (var id in (string[])["Furniture_SideTable_01", "Furniture_CoffeeTable_01"])
        {
            _play.Hand.Tap(TileOf(id));
            _play.StepFor(1);
            Assert.Single(FindProps(id));
        }

        static Vector2 TileOf(string id) => Play.PointOf(Tray("Furniture").Items.First(item => item.Id == id).Object);
    }

    /// <summary>The fingers roll while they are lifted.</summary>
    /// <remarks>The touch ends a moment later, because they may only have skipped.</remarks>
    [Fact]
    public void Tap_with_two_rolling_fingers_takes_out_an_item()
    {
        Open("Furniture");
        var tile = ScrollTo("Furniture", "Furniture_Sofa_01");
        Input.Devices.Touches[1] = tile;
        Press(2, tile + new Vector2(40, 0), 0.35f);
        for (int i = 0; i < 4; i++)
        {
            Input.Devices.Touches[1] -= new Vector2(0, 10);
            Press(2, Input.Devices.Touches[2] - new Vector2(0, 10), 1 / 60f);
        }
        Input.Devices.EndTouch(1);
        Lift(2);
        _play.StepFor(1);
        Assert.Single(FindProps("Furniture_Sofa_01"));
    }

    [Fact]
    public void Cancelled_touch_on_a_tile_is_not_a_tap()
    {
        Open("Furniture");
        Press(1, ScrollTo("Furniture", "Furniture_Sofa_01"));
        _play.Hand.CancelTouch();
        _play.StepFor(1);
        Assert.Empty(FindProps("Furniture_Sofa_01"));
    }

    /// <summary>Small children don't hold a finger still.</summary>
    /// <remarks>The higher the resolution, the more pixels it moves over.</remarks>
    [Theory, InlineData(1280, 720), InlineData(3840, 2160)]
    public void Finger_may_move_sideways_during_a_tap_on_a_tile(int width, int height)
    {
        Display.Main.RenderingSize = new(width, height);
        App.ChangeDisplays();
        Open("Furniture");
        var start = ScrollTo("Furniture", "Furniture_Sofa_01");
        _play.Hand.Drag(start, start + new Vector2(0.03f * height, 0));
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.Single(FindProps("Furniture_Sofa_01"));
    }

    [Fact]
    public void Second_hand_on_a_prop_continues_the_drag_up_to_the_chest()
    {
        var lamp = FindProps("Furniture_FloorLamp_02").Single();
        var grip = Play.PointOf(lamp.Object);
        Press(1, grip);
        Drag(1, new(60, 0));
        Press(2, grip + new Vector2(60, 10));
        Lift(1);
        Assert.Equal(1, Room.HeldProps);
        Drag(2, new Vector2(110, 110) - Input.Devices.Touches[2]);
        Lift(2);
        _play.StepFor(1);
        Assert.Equal((0, 0), (Room.HeldProps, FindProps("Furniture_FloorLamp_02").Length));
    }

    /// <summary>Gestures anywhere, except on buttons that leave the room.</summary>
    /// <remarks>Sometimes, the other hand touches something, too.</remarks>
    [Theory, InlineData(1), InlineData(2), InlineData(3)]
    public void Random_gestures_neither_lose_nor_duplicate_items(int seed)
    {
        string[] exits = ["WayHome", "WorldMapPanel"];
        foreach (var name in exits) Objects.Find(name)!.SetActive(false);
        var before = Count();
        var random = new Random(seed);
        Vector2 Anywhere() => new Vector2(random.NextSingle(), random.NextSingle()) * Display.Main.RenderingSize;
        Vector2 OnBar() => Anywhere() with { Y = Display.Main.RenderingSize.Y * 0.34f * random.NextSingle() };
        for (int i = 0; i < 250; i++)
        {
            var from = random.Next(2) == 0 ? OnBar() : Anywhere();
            if (random.Next(3) == 0) Input.Devices.Touches[1] = random.Next(2) == 0 ? OnBar() : Anywhere();
            if (random.Next(3) == 0) _play.Hand.Tap(from);
            else _play.Hand.Drag(from, Anywhere(), frames: random.Next(1, 15));
            _play.Step(random.Next(0, 40));
            if (random.Next(12) == 0) _play.Hand.CancelTouch();
            _play.Hand.Lift();
            _play.Step(random.Next(0, 30));
        }
        _play.StepFor(3);
        Assert.InRange(Objects.FindActive<EditModeProp>().Length, 5, 40);
        Assert.Equal(before, Count());
        Assert.Equal((0, false), (Room.HeldProps, Room.PaintingActive));
        foreach (var prop in Objects.FindActive<EditModeProp>())
        {
            var position = prop.Transform.Position;
            bool isInRoom = position is { X: > -6 and < 6, Y: > -0.1f and < 3, Z: > 0 and < 6 };
            Assert.True(isInRoom, $"{prop.Id} is at {position}");
        }

        static string Count()
        {
            var counts = new SortedDictionary<string, int>(StringComparer.Ordinal);
            var props = Objects.FindActive<EditModeProp>();
            foreach (var prop in props.Where(static prop => !prop.Id.StartsWith("Character", StringComparison.Ordinal)))
                counts[prop.Id] = counts.GetValueOrDefault(prop.Id) + 1;
            foreach (var item in Owned("Furniture").Concat(Owned("Decoration")).Where(static item => item.Quantity > 0))
                counts[item.ID!] = counts.GetValueOrDefault(item.ID!) + item.Quantity;
            return string.Join(" ", counts);
        }
    }
}
