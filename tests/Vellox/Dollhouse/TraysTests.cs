using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Dollhouse.UI;
using Kestry.Vellox.Rewards.Items;
using Kestry.Vellox.Trays;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Tests;

public sealed class TraysTests : IDisposable
{
    private readonly TestCanvas _canvas = new();
    private readonly List<string> _events = [];

    public TraysTests()
    {
        Resources.Create<InventoryInitializer>().Initialize();
        CoreServices.Set<ITrayIconOrderService>(new TrayIconOrderService());
    }

    public void Dispose() => _canvas.Dispose();

    private static IInventoryService Inventory => CoreServices.Get<IInventoryService>()!;

    /// <summary>Opens a tray that is 1,200 units wide, with space for eight tiles and a part of the next one.</summary>
    private KUICarousel Open(string collection, bool showUnearned = false)
    {
        var frame = _canvas.New<Image>("Frame", 40, 20, 1200, 146);
        var template = Resources.Load<KUICarousel>("Interface/RoomTray")!;
        var tray = Objects.Copy(template, frame.Transform);
        tray.Settings = Objects.Copy(Resources.Load<KUICarouselSettings>("Interface/Trays/" + collection)!);
        tray.Settings.ShowUnearnedItems = showUnearned;
        tray.OnItemTapped.Add(item => _events.Add($"{item.Id} tapped"));
        tray.OnItemDraggedOut.Add((item, _) => _events.Add($"{item.Id} pulled"));
        tray.Show(snap: true);
        _canvas.Play.StepFor(4);                             // the tray first scrolls through its content
        return tray;
    }

    private static void Give(string collection, params string[] ids)
    {
        foreach (var id in ids) Inventory.GetCollection(collection).Add(Inventory.CreateItem(id, 1)!);
    }

    private static string DescribeTiles(KUICarousel tray) => string.Join(" ", tray.Items.Select(static item =>
    {
        var name = item.Id[(item.Id.IndexOf('_') + 1)..];
        return name + (item.IsUnearned ? "?" : "") + (item.Quantity > 1 ? item.Quantity : "");
    }));

    private static Vector2 PositionOf(KUICarousel tray, string id) =>
        Play.PointOf(tray.Items.First(item => item.Id == id).Object);

    [Fact]
    public void Tray_shows_owned_items_and_gift_wrapped_unearned_ones()
    {
        Give("Furniture", "Furniture_Stool_01", "Furniture_Stool_01", "Furniture_Sofa_01", "Furniture_Armchair_01");
        var items = Inventory.GetCollection("Furniture");
        items.Get("Furniture_Sofa_01")!.IsNew = true;
        var tray = Open("Furniture", showUnearned: true);
        Assert.StartsWith("Armchair_01 Stool_012 Sofa_01 Sofa_02? Sofa_03? LoungeChair_01?", DescribeTiles(tray), StringComparison.Ordinal);
        Assert.Equal("Furniture_Sofa_02", FindVisibleGift());
        tray.ItemManager.SetItemsToSeen();
        Assert.Empty(items.GetNewItems());

        _canvas.Hand.Tap(PositionOf(tray, "Furniture_Sofa_02"));
        _canvas.Play.StepFor(0.2f);
        var gift = tray.Items[3].Transform.FindBelow("Gift")!;
        // The gift rattles, but stays in place.
        Assert.NotEqual(gift.Rotation, gift.VisualRotation);
        Assert.Empty(_events);

        items.Remove(items.Get("Furniture_Armchair_01")!);
        Give("Furniture", "Furniture_Sofa_03");
        tray.RefreshContent();
        Assert.StartsWith("Sofa_03 Stool_012 Sofa_01 Sofa_02? LoungeChair_01?", DescribeTiles(tray), StringComparison.Ordinal);
        Reopen(tray);
        Assert.StartsWith("Sofa_01 Sofa_03 Stool_012 Sofa_02? LoungeChair_01?", DescribeTiles(tray), StringComparison.Ordinal);

        Give("Furniture", "Furniture_Sofa_02");
        tray.RefreshContent();
        Assert.Equal("Furniture_LoungeChair_01", FindVisibleGift());
        Assert.All(tray.Items, static item => Assert.True(item.IsUnearned || item.Object.ActiveSelf));

        string FindVisibleGift() =>
            Assert.Single(tray.Items, static item => item.IsUnearned && item.Object.ActiveSelf).Id;
    }

    [Fact]
    public void Tiles_keep_their_order_while_the_tray_is_open()
    {
        Give("Decoration", "Decor_Globe", "Decor_Lantern_01", "Decor_PlushiePigasus", "Decor_Plant_01");
        var items = Inventory.GetCollection("Decoration");
        items.Get("Decor_Globe")!.IsNew = items.Get("Decor_Lantern_01")!.IsNew = true;
        var tray = Open("Decoration");
        const string all = "PlushiePigasus Plant_01 Lantern_01 Globe";
        Assert.Equal(all, DescribeTiles(tray));
        tray.ItemManager.SetItemsToSeen();
        var taken = items.Get("Decor_Lantern_01")!;
        items.Remove(taken);
        tray.RefreshContent();
        Assert.Equal("PlushiePigasus Plant_01 Globe", DescribeTiles(tray));
        items.Add(taken);                                  // put back into the tray
        tray.RefreshContent();
        Assert.Equal(all, DescribeTiles(tray));
        Reopen(tray);
        Assert.Equal("Lantern_01 PlushiePigasus Globe Plant_01", DescribeTiles(tray));
    }

    private static void Reopen(KUICarousel tray)
    {
        tray.Hide(snap: true);
        tray.ItemManager.ResetNewItems();
        tray.Show(snap: true);
    }

    /// <summary>Items that the tray order does not list are first.</summary>
    /// <remarks>Known, new and gift-wrapped items follow, in this order.</remarks>
    [Fact]
    public void Tiles_are_sorted_and_the_first_newly_added_tile_is_selected()
    {
        Give("Decoration", "Decor_Plant_01", "Decor_Globe", "Decor_Globe", "Decor_FruitBowl", "Decor_Unlisted");
        var items = Inventory.GetCollection("Decoration");
        items.Get("Decor_FruitBowl")!.IsNew = true;
        items.Remove(items.Get("Decor_Plant_01")!);        // the plant is in the room, so the tray does not show it
        var tray = Open("Decoration", showUnearned: true);
        Assert.StartsWith("Unlisted Globe2 FruitBowl ", DescribeTiles(tray), StringComparison.Ordinal);
        Assert.DoesNotContain("Plant_01", DescribeTiles(tray), StringComparison.Ordinal);
        Assert.Equal("Decor_Unlisted", FindSelected());

        Give("Decoration", "Decor_Plant_01");
        tray.RefreshContent();
        Assert.Equal("Decor_Plant_01", FindSelected());            // selected because it has returned to the tray

        string FindSelected() =>
            Assert.Single(tray.Items, static item => item.Transform.FindBelow("Chosen")!.Object.ActiveSelf).Id;
    }

    /// <summary>An item that is defined, but is in no list of the tray order.</summary>
    public sealed class UnlistedDefinition() : VelloxItemDefinition<OrderedItem>("Decor_Unlisted");

    [Fact]
    public void Tray_with_its_own_panel_slides_in_before_it_accepts_touches()
    {
        Give("Furniture", "Furniture_Sofa_01");
        var frame = _canvas.New<Image>("Frame", 40, 20, 1200, 146);
        frame.Object.SetActive(false);
        var tray = Objects.Copy(Resources.Load<KUICarousel>("Interface/RoomTray")!, frame.Transform);
        tray.Settings = Resources.Load<KUICarouselSettings>("Interface/Trays/Furniture");
        var panel = tray.Object.Add<KUIPanel>();
        frame.Object.SetActive(true);
        Assert.False(panel.IsShown);

        tray.Show(snap: false);
        Assert.Equal((true, true, false), (panel.IsShown, tray.IsShown, tray.CarouselRect.Enabled));
        _canvas.Play.StepFor(0.5f);
        Assert.True(tray.CarouselRect.Enabled);
        tray.Hide(snap: false);
        _canvas.Play.StepFor(0.5f);
        Assert.Equal((false, false, false), (panel.IsShown, tray.IsShown, tray.CarouselRect.Enabled));
    }

    [Theory]
    [InlineData("tap", "Furniture_Sofa_01 tapped")]
    [InlineData("hold", "Furniture_Sofa_01 pulled")]
    [InlineData("hold, then up", "Furniture_Sofa_01 pulled")]
    [InlineData("up", "Furniture_Sofa_01 pulled")]          // the release does not count as a tap
    [InlineData("flick", "Furniture_Sofa_01 pulled")]
    [InlineData("aside", "")]
    [InlineData("a little up", "Furniture_Sofa_01 tapped")] // not far enough to drag the item out
    [InlineData("down", "Furniture_Sofa_01 tapped")]
    public void Each_gesture_takes_out_one_item_at_most(string gesture, string expected)
    {
        Give("Furniture", "Furniture_Sofa_01", "Furniture_Stool_01");
        Inventory.GetCollection("Furniture").Get("Furniture_Sofa_01")!.IsNew = true;
        var tray = Open("Furniture");
        var position = PositionOf(tray, "Furniture_Sofa_01");
        _canvas.Hand.Press(position);
        if (gesture is "hold" or "hold, then up") _canvas.Play.StepFor(0.6f);
        if (gesture is "up" or "hold, then up")
            for (int i = 0; i < 10; i++) _canvas.Hand.Move(position += new Vector2(1, 6));
        if (gesture == "flick") _canvas.Hand.Move(position + new Vector2(0, 200));
        if (gesture is "a little up" or "down")
        {
            for (int i = 0; i < 10; i++) _canvas.Hand.Move(position += new Vector2(0.5f, gesture == "down" ? -8 : 3));
            _canvas.Play.StepFor(0.6f);
        }
        if (gesture == "aside") _canvas.Hand.Move(position + new Vector2(90, 5));
        _canvas.Hand.Lift();
        // The end of a press is reported a moment later, because the finger may land again.
        _canvas.Play.StepFor(0.25f);
        Assert.Equal(expected, string.Join(", ", _events));
        bool hasBadge = tray.Items.Single(static item => item.Id == "Furniture_Sofa_01").Transform.FindBelow("News")!.Object.ActiveSelf;
        // An item that was taken out of the tray is no longer marked as new.
        Assert.Equal(expected.Length == 0, hasBadge);
        Assert.Equal(hasBadge, Inventory.GetCollection("Furniture").Get("Furniture_Sofa_01")!.IsNew);
        _events.Clear();
        _canvas.Hand.Tap(PositionOf(tray, "Furniture_Stool_01"));
        _canvas.Play.StepFor(0.2f);
        Assert.Equal("Furniture_Stool_01 tapped", string.Join(", ", _events));
    }

    [Fact]
    public void Taps_of_both_hands_on_neighbouring_tiles_take_out_both_items()
    {
        Give("Furniture", "Furniture_Sofa_01", "Furniture_Stool_01");
        var tray = Open("Furniture");
        var (sofa, stool) = (PositionOf(tray, "Furniture_Sofa_01"), PositionOf(tray, "Furniture_Stool_01"));
        _canvas.Hand.Tap(sofa);
        _canvas.Hand.Tap(stool);
        _canvas.Play.StepFor(0.2f);
        Assert.Equal("Furniture_Sofa_01 tapped, Furniture_Stool_01 tapped", string.Join(", ", _events));
    }

    /// <summary>A press on a tile, in which a dry finger leaves the screen for a moment.</summary>
    [Fact]
    public void Finger_that_skips_before_it_drags_takes_out_one_item()
    {
        Give("Furniture", "Furniture_Sofa_01", "Furniture_Stool_01");
        var position = PositionOf(Open("Furniture"), "Furniture_Sofa_01");
        _canvas.Hand.Press(position);
        _canvas.Play.StepFor(0.2f);
        _canvas.Hand.Lift();
        _canvas.Play.StepFor(0.05f);
        _canvas.Hand.Drag(position, position + new Vector2(0, 100), frames: 10);
        _canvas.Hand.Lift();
        _canvas.Play.StepFor(0.2f);
        Assert.Equal("Furniture_Sofa_01 pulled", string.Join(", ", _events));
    }

    [Theory, InlineData(0.2f, "Furniture_Sofa_01 tapped"), InlineData(2, "")]
    public void Whole_hand_takes_out_an_item_when_it_taps_but_not_when_it_rests(float seconds, string expected)
    {
        Give("Furniture", "Furniture_Sofa_01", "Furniture_Stool_01");
        var position = PositionOf(Open("Furniture"), "Furniture_Sofa_01");
        for (int finger = 0; finger < 3; finger++)
            Input.Devices.Touches[finger] = position + new Vector2(25 * finger, -10 * finger);
        _canvas.Play.StepFor(seconds);
        for (int finger = 0; finger < 3; finger++) Input.Devices.EndTouch(finger);
        _canvas.Play.StepFor(0.5f);
        Assert.Equal(expected, string.Join(", ", _events));
    }

    [Theory, InlineData("Furniture_Sofa_01"), InlineData("Furniture_Sofa_02")]
    public void Dragging_any_tile_sideways_scrolls_the_tray(string id)
    {
        Inventory.Redeem(Inventory.GetCollection("Furniture"), Inventory.GetPack("CLLRFurnitureTray")!);
        Inventory.GetCollection("Furniture").Remove(Inventory.GetCollection("Furniture").Get("Furniture_Sofa_02")!, purge: true);
        var tray = Open("Furniture", showUnearned: true);
        tray.SnapToItem(id, ButtonPosition.Middle);
        _canvas.Play.Step();
        var position = PositionOf(tray, id);
        _canvas.Hand.Drag(position, position - new Vector2(200, 0), frames: 20);
        Assert.Equal(position.X - 200, PositionOf(tray, id).X, 20f);
        _canvas.Hand.Lift();
        Assert.Empty(_events);
    }

    [Theory, InlineData(3000, 30), InlineData(-3000, 30), InlineData(3000, 0)]
    public void Tray_scrolls_to_a_tile_automatically(float speed, int index)
    {
        Inventory.Redeem(Inventory.GetCollection("Texture"), Inventory.GetPack("CLLRPaintTray")!);
        var rect = Open("Texture").CarouselRect;
        rect.OnAutoScrollCompleted += () => _events.Add("completed");
        var tile = (LayoutRect)rect.Content!.Child(index);
        rect.InitializeAutoScroll(0, index, speed);
        float before = tile.Position.X;
        rect.StartAutoScroll();
        _canvas.Play.Step(6);
        if (index > 0 && speed > 0) Assert.True(tile.Position.X < before);
        _canvas.Play.StepUntil(() => _events.Count > 0, seconds: 10);
        Assert.Equal(104, Play.PointOf(tile.Object).X, 2);
        Assert.False(rect.IsAutoScrolling);

        rect.InitializeAutoScroll(0, 30, speed);
        rect.StartAutoScroll();
        _canvas.Play.Step();
        rect.KillAutoScroll(complete: false);
        _canvas.Play.StepFor(1);
        Assert.Equal("completed", Assert.Single(_events));
    }

    [Fact]
    public void Touch_stops_an_automatic_scroll_and_can_drag_out_the_item_below_it()
    {
        Inventory.Redeem(Inventory.GetCollection("Texture"), Inventory.GetPack("CLLRPaintTray")!);
        var tray = Open("Texture");
        var rect = tray.CarouselRect;
        rect.InitializeAutoScroll(0, 30, 3000);
        rect.StartAutoScroll();
        _canvas.Play.StepFor(0.5f);
        Assert.True(rect.IsAutoScrolling);
        var expected = tray.Items.MinBy(static item => Math.Abs(Play.PointOf(item.Object).X - 640))!;
        _canvas.Hand.Drag(Play.PointOf(expected.Object), new(640, 400), frames: 10);
        _canvas.Hand.Lift();
        Assert.Equal($"{expected.Id} pulled", Assert.Single(_events));
        Assert.False(rect.IsAutoScrolling);
    }

    [Fact]
    public void Dragging_off_an_edit_bar_button_takes_out_its_item()
    {
        var tray = _canvas.New<ScrollRect>("Tray", 0, 0, 600, 100);
        var button = _canvas.New<Image>("Button", 100, 0, 100, 100).Object.Add<EditBarButton>();
        var sofa = Inventory.CreateItem("Furniture_Sofa_01", 1)!;
        button.Initialize(sofa, tray, taken => _events.Add(taken.LinkedItem!.ID!), null);
        _canvas.Hand.Press(new(150, 50));
        _canvas.Hand.Move(new(160, 60));
        Assert.Empty(_events);
        _canvas.Hand.Move(new(150, 160));
        _canvas.Hand.Lift();
        Assert.Equal("Furniture_Sofa_01", Assert.Single(_events));
    }

    /// <summary>Fetches no bundle until the test completes the request, like a slow download.</summary>
    private sealed class SlowProvider : IBundleProvider
    {
        public BundleFetch? Request { get; private set; }
        public void Provide(BundleFetch request) => Request = request;
        public void Release(Location location, object? resource) { }
    }

    [Fact]
    public void Tile_shows_that_its_icon_is_still_loading()
    {
        _canvas.Play.ExpectErrors();                         // the icon can't be loaded in the end
        using var content = new TestContent().IncludeGameContent();
        var icon = AssetReference.To("Room/Icons/Furniture_Sofa_01").AssetGUID;
        content.Write("far/Catalogue.json", $$$"""{"{{{icon}}}": {"bundle": "far.bundle", "asset": "Sofa", "provider": "Slow"}}""");
        var provider = new SlowProvider();
        Content.RegisterProvider("Slow", provider);
        Give("Furniture", "Furniture_Sofa_01", "Furniture_Stool_01");
        var tray = Open("Furniture", showUnearned: true);
        Assert.Equal("Furniture_Sofa_01", Assert.Single(tray.Items, IsLoading).Id);

        tray.Hide(snap: true);
        tray.Show(snap: true);
        _canvas.Play.StepFor(0.2f);
        Assert.DoesNotContain(tray.Items, IsLoading);        // most icons appear sooner than the loading visual
        _canvas.Play.StepFor(0.5f);
        Assert.Single(tray.Items, IsLoading);

        provider.Request!.Complete(null, succeeded: false);
        _canvas.Play.Step(3);
        Assert.DoesNotContain(tray.Items, IsLoading);
        var name = tray.Items.First(static item => item.Id == "Furniture_Sofa_01").Transform.FindBelow("Name")!.Object;
        Assert.True(name.ActiveSelf);
        tray.Hide(snap: true);
        tray.Show(snap: true);
        _canvas.Play.StepFor(0.7f);
        Assert.Single(tray.Items, IsLoading);                // tries again
        Assert.False(name.ActiveSelf);

        static bool IsLoading(KUICarouselItem item) =>
            item.Transform.FindBelow("Loading") is { Object.ActiveInHierarchy: true, LocalScale.X: > 0 };
    }

    [Fact]
    public void Long_tray_loops_without_gaps_and_loads_few_icons()
    {
        var paints = Inventory.GetPack("CLLRPaintTray")!;
        Inventory.Redeem(Inventory.GetCollection("Texture"), paints);
        var tray = Open("Texture");
        Assert.Equal(paints.Items!.Count, tray.Items.Count);
        var position = new Vector2(640, 90);
        foreach (int direction in (int[])[-1, 1, 1])
            for (int i = 0; i < 30; i++)
            {
                _canvas.Hand.Press(position);
                for (int step = 1; step <= 4; step++)
                {
                    _canvas.Hand.Move(position + new Vector2(direction * step * 130, 0));
                    CheckTiles();
                }
                _canvas.Hand.Lift();
                _canvas.Play.StepFor(0.2f);
                CheckTiles();
            }
        _canvas.Play.StepFor(4);
        Assert.DoesNotContain(tray.Items, static item => item.Transform.FindBelow("Loading")!.Object.ActiveSelf);
        // A tile has snapped to the start of the tray.
        Assert.Contains(tray.Items, static item => Math.Abs(Play.PointOf(item.Object).X - 104) < 2);
        var before = tray.Items.Select(static item => Play.PointOf(item.Object)).ToArray();
        tray.RefreshContent();
        _canvas.Play.Step();
        Assert.Equal(before, tray.Items.Select(static item => Play.PointOf(item.Object)).ToArray());

        void CheckTiles()
        {
            var positions = tray.Items.Select(static item => ((LayoutRect)item.Transform).Position.X);
            var visible = positions.Where(static x => x is > -100 and < 1380).Order().ToArray();
            Assert.True(visible[0] < 120 && visible[^1] > 1160, $"gap in the tray: tiles only from {visible[0]} to {visible[^1]}");
            Assert.All(visible.Zip(visible.Skip(1)), static pair => Assert.Equal(144, pair.Second - pair.First, 0.5f));
            Assert.InRange(tray.Items.Count(static item => item is EditBarCarouselItem { HasIcon: true }), 8, 25);
        }
    }
}
