using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Dollhouse.UI;
using Kestry.Vellox.Rewards.Items;
using Kestry.Vellox.Trays;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Tests;

public sealed class TraysTests : IDisposable
{
    private readonly TestCanvas _stage = new();
    private readonly List<string> _out = [];

    public TraysTests()
    {
        Resources.Create<InventoryInitializer>().Initialize();
        CoreServices.Set<ITrayIconOrderService>(new TrayIconOrderService());
    }

    public void Dispose() => _stage.Dispose();

    private static IInventoryService Inventory => CoreServices.Get<IInventoryService>()!;

    /// <summary>1,200 wide: eight cards and a bit.</summary>
    private KUICarousel Open(string collection, bool withWrapped = false)
    {
        var frame = _stage.New<Image>("Frame", 40, 20, 1200, 146);
        var template = Resources.Load<KUICarousel>("Interface/RoomTray")!;
        var tray = Objects.Copy(template, frame.Transform);
        tray.Settings = Objects.Copy(Resources.Load<KUICarouselSettings>("Interface/Trays/" + collection)!);
        tray.Settings.ShowUnearnedItems = withWrapped;
        tray.OnItemTapped += item => _out.Add($"{item.Id} tapped");
        tray.OnItemDraggedOut += (item, _) => _out.Add($"{item.Id} pulled");
        tray.Show(snap: true);
        _stage.Play.StepFor(4);                             // it shows what is in it
        return tray;
    }

    private static void Give(string collection, params string[] ids)
    {
        foreach (var id in ids) Inventory.GetCollection(collection).Add(Inventory.CreateItem(id, 1)!);
    }

    private static string Shown(KUICarousel tray) => string.Join(" ", tray.Items.Select(static item => item.Id[(item.Id.IndexOf('_') + 1)..] + (item.IsUnearned ? "?" : "") + (item.Quantity > 1 ? item.Quantity : "")));

    private static Vector2 PlaceOf(KUICarousel tray, string id) => Play.PointOf(tray.Items.First(item => item.Id == id).Object);

    [Fact]
    public void A_tray_shows_what_the_child_has_and_wrapped_what_may_come()
    {
        Give("Furniture", "Furniture_Stool_01", "Furniture_Stool_01", "Furniture_Sofa_01", "Furniture_Armchair_01");
        var things = Inventory.GetCollection("Furniture");
        things.Get("Furniture_Sofa_01")!.IsNew = true;
        var tray = Open("Furniture", withWrapped: true);
        Assert.StartsWith("Armchair_01 Stool_012 Sofa_01 Sofa_02? Sofa_03? LoungeChair_01?", Shown(tray), StringComparison.Ordinal);
        tray.ItemManager.SetItemsToSeen();
        Assert.Empty(things.GetNewItems());

        _stage.Hand.Tap(PlaceOf(tray, "Furniture_Sofa_02"));
        _stage.Play.StepFor(0.1f);
        var gift = tray.Items[3].Transform.FindBelow("Gift")!;
        Assert.NotEqual(gift.Rotation, gift.VisualRotation);                                                       // it rattles, and stays
        Assert.Empty(_out);

        things.Remove(things.Get("Furniture_Armchair_01")!);
        Give("Furniture", "Furniture_Sofa_03");
        tray.RefreshContent();
        Assert.StartsWith("Sofa_03 Stool_012 Sofa_01 Sofa_02? LoungeChair_01?", Shown(tray), StringComparison.Ordinal);
        Reopen(tray);
        Assert.StartsWith("Sofa_01 Sofa_03 Stool_012 Sofa_02? LoungeChair_01?", Shown(tray), StringComparison.Ordinal);
    }

    [Fact]
    public void Nothing_changes_its_place_while_the_tray_is_open()
    {
        Give("Decoration", "Decor_Globe", "Decor_Lantern_01", "Decor_PlushiePigasus", "Decor_Plant_01");
        var things = Inventory.GetCollection("Decoration");
        things.Get("Decor_Globe")!.IsNew = things.Get("Decor_Lantern_01")!.IsNew = true;
        var tray = Open("Decoration");
        const string all = "PlushiePigasus Plant_01 Lantern_01 Globe";
        Assert.Equal(all, Shown(tray));
        tray.ItemManager.SetItemsToSeen();
        var taken = things.Get("Decor_Lantern_01")!;
        things.Remove(taken);
        tray.RefreshContent();
        Assert.Equal("PlushiePigasus Plant_01 Globe", Shown(tray));
        things.Add(taken);                                  // not so nice in the room after all
        tray.RefreshContent();
        Assert.Equal(all, Shown(tray));
        Reopen(tray);
        Assert.Equal("Lantern_01 PlushiePigasus Globe Plant_01", Shown(tray));
    }

    private static void Reopen(KUICarousel tray)
    {
        tray.Hide(snap: true);
        tray.ItemManager.ForgetOrder();
        tray.Show(snap: true);
    }

    /// <summary>Of those that stand in no list, each before all others; then what was seen, what is new, what is wrapped.</summary>
    [Fact]
    public void Cards_have_an_order_and_the_first_new_one_is_marked()
    {
        Give("Decoration", "Decor_Plant_01", "Decor_Globe", "Decor_Globe", "Decor_FruitBowl", "Decor_Unlisted");
        var things = Inventory.GetCollection("Decoration");
        things.Get("Decor_FruitBowl")!.IsNew = true;
        things.Remove(things.Get("Decor_Plant_01")!);        // it stands in the room
        var tray = Open("Decoration", withWrapped: true);
        Assert.StartsWith("Unlisted Globe2 FruitBowl ", Shown(tray), StringComparison.Ordinal);
        Assert.DoesNotContain("Plant_01", Shown(tray), StringComparison.Ordinal);
        Assert.Equal("Decor_Unlisted", Chosen());

        Give("Decoration", "Decor_Plant_01");
        tray.RefreshContent();
        Assert.Equal("Decor_Plant_01", Chosen());            // where it has come back to

        string Chosen() => Assert.Single(tray.Items, static item => item.Transform.FindBelow("Chosen")!.Object.ActiveSelf).Id;
    }

    /// <summary>Somebody has drawn it up, and nobody has sorted it in.</summary>
    public sealed class UnlistedDefinition() : VelloxItemDefinition<OrderedItem>("Decor_Unlisted");

    [Fact]
    public void A_tray_on_a_panel_of_its_own_slides_and_takes_fingers_when_it_is_there()
    {
        Give("Furniture", "Furniture_Sofa_01");
        var frame = _stage.New<Image>("Frame", 40, 20, 1200, 146);
        frame.Object.SetActive(false);
        var tray = Objects.Copy(Resources.Load<KUICarousel>("Interface/RoomTray")!, frame.Transform);
        tray.Settings = Resources.Load<KUICarouselSettings>("Interface/Trays/Furniture");
        var panel = tray.Object.Add<KUIPanel>();
        frame.Object.SetActive(true);
        Assert.False(panel.IsShown);

        tray.Show(snap: false);
        Assert.Equal((true, true, false), (panel.IsShown, tray.IsShown, tray.CarouselRect.Enabled));
        _stage.Play.StepFor(0.5f);
        Assert.True(tray.CarouselRect.Enabled);
        tray.Hide(snap: false);
        _stage.Play.StepFor(0.5f);
        Assert.Equal((false, false, false), (panel.IsShown, tray.IsShown, tray.CarouselRect.Enabled));
    }

    [Theory]
    [InlineData("tap", "Furniture_Sofa_01 tapped")]
    [InlineData("hold", "Furniture_Sofa_01 pulled")]
    [InlineData("up", "Furniture_Sofa_01 pulled")]          // and the same finger's end is no tap
    [InlineData("flick", "Furniture_Sofa_01 pulled")]
    [InlineData("aside", "")]
    [InlineData("a little up", "Furniture_Sofa_01 tapped")] // not far enough to have it in the hand
    [InlineData("down", "Furniture_Sofa_01 tapped")]
    public void A_thing_comes_out_once(string gesture, string expected)
    {
        Give("Furniture", "Furniture_Sofa_01", "Furniture_Stool_01");
        Inventory.GetCollection("Furniture").Get("Furniture_Sofa_01")!.IsNew = true;
        var tray = Open("Furniture");
        var at = PlaceOf(tray, "Furniture_Sofa_01");
        _stage.Hand.Press(at);
        if (gesture == "hold") _stage.Play.StepFor(0.6f);
        if (gesture == "up")
            for (int i = 0; i < 10; i++) _stage.Hand.Move(at += new Vector2(1, 6));
        if (gesture == "flick") _stage.Hand.Move(at + new Vector2(0, 200));
        if (gesture is "a little up" or "down")
        {
            for (int i = 0; i < 10; i++) _stage.Hand.Move(at += new Vector2(0.5f, gesture == "down" ? -8 : 3));
            _stage.Play.StepFor(0.6f);
        }
        if (gesture == "aside") _stage.Hand.Move(at + new Vector2(90, 5));
        _stage.Hand.Lift();
        Assert.Equal(expected, string.Join(", ", _out));
        bool shines = tray.Items.Single(static item => item.Id == "Furniture_Sofa_01").Transform.FindBelow("News")!.Object.ActiveSelf;
        Assert.Equal(expected.Length == 0, shines);          // what she has had in her hand is no news
        Assert.Equal(shines, Inventory.GetCollection("Furniture").Get("Furniture_Sofa_01")!.IsNew);
        _out.Clear();
        _stage.Hand.Tap(PlaceOf(tray, "Furniture_Stool_01"));
        Assert.Equal("Furniture_Stool_01 tapped", string.Join(", ", _out));
    }

    [Theory, InlineData("Furniture_Sofa_01"), InlineData("Furniture_Sofa_02")]
    public void A_finger_moves_the_tray_by_any_card_also_by_a_wrapped_one(string id)
    {
        Give("Furniture", "Furniture_Sofa_01");
        var tray = Open("Furniture", withWrapped: true);
        var at = PlaceOf(tray, id);
        _stage.Hand.Drag(at, at - new Vector2(200, 0), frames: 20);
        Assert.Equal(at.X - 200, PlaceOf(tray, id).X, 20f);
        _stage.Hand.Lift();
        Assert.Empty(_out);
    }

    [Theory, InlineData(3000, 30), InlineData(-3000, 30), InlineData(3000, 0)]
    public void A_tray_runs_by_itself_to_a_card(float speed, int index)
    {
        Inventory.Redeem(Inventory.GetCollection("Texture"), Inventory.GetPack("CLLRPaintTray")!);
        var rect = Open("Texture").CarouselRect;
        rect.OnAutoScrollCompleted += () => _out.Add("there");
        var card = (LayoutRect)rect.Content!.Child(index);
        rect.InitializeAutoScroll(0, index, speed);
        float before = card.Position.X;
        rect.StartAutoScroll();
        _stage.Play.Step(6);
        if (index > 0 && speed > 0) Assert.True(card.Position.X < before);
        _stage.Play.StepUntil(() => _out.Count > 0, seconds: 10);
        Assert.Equal(104, Play.PointOf(card.Object).X, 2);
        Assert.False(rect.IsAutoScrolling);

        rect.InitializeAutoScroll(0, 30, speed);
        rect.StartAutoScroll();
        _stage.Play.Step();
        rect.KillAutoScroll(complete: false);
        _stage.Play.StepFor(1);
        Assert.Equal("there", Assert.Single(_out));
    }

    [Fact]
    public void A_tray_that_runs_by_itself_stops_under_the_finger_which_has_what_was_there()
    {
        Inventory.Redeem(Inventory.GetCollection("Texture"), Inventory.GetPack("CLLRPaintTray")!);
        var tray = Open("Texture");
        var rect = tray.CarouselRect;
        rect.InitializeAutoScroll(0, 30, 3000);
        rect.StartAutoScroll();
        _stage.Play.StepFor(0.5f);
        Assert.True(rect.IsAutoScrolling);
        var meant = tray.Items.MinBy(static item => Math.Abs(Play.PointOf(item.Object).X - 640))!;
        _stage.Hand.Drag(Play.PointOf(meant.Object), new(640, 400), frames: 10);
        _stage.Hand.Lift();
        Assert.Equal($"{meant.Id} pulled", Assert.Single(_out));
        Assert.False(rect.IsAutoScrolling);
    }

    [Fact]
    public void A_simple_button_gives_its_thing_to_a_finger_that_leaves_it()
    {
        var tray = _stage.New<ScrollRect>("Tray", 0, 0, 600, 100);
        var button = _stage.New<Image>("Button", 100, 0, 100, 100).Object.Add<EditBarButton>();
        var sofa = Inventory.CreateItem("Furniture_Sofa_01", 1)!;
        button.Initialize(sofa, tray, taken => _out.Add(taken.LinkedItem!.ID!), null);
        _stage.Hand.Press(new(150, 50));
        _stage.Hand.Move(new(160, 60));
        Assert.Empty(_out);
        _stage.Hand.Move(new(150, 160));
        _stage.Hand.Lift();
        Assert.Equal("Furniture_Sofa_01", Assert.Single(_out));
    }

    [Fact]
    public void A_long_tray_goes_round_without_a_hole_and_holds_few_pictures()
    {
        Inventory.Redeem(Inventory.GetCollection("Texture"), Inventory.GetPack("CLLRPaintTray")!);
        var tray = Open("Texture");
        Assert.Equal(60, tray.Items.Count);
        var at = new Vector2(640, 90);
        foreach (int way in (int[])[-1, 1, 1])
            for (int i = 0; i < 30; i++)
            {
                _stage.Hand.Press(at);
                for (int step = 1; step <= 4; step++)
                {
                    _stage.Hand.Move(at + new Vector2(way * step * 130, 0));
                    Look();
                }
                _stage.Hand.Lift();
                _stage.Play.StepFor(0.2f);
                Look();
            }
        _stage.Play.StepFor(4);
        Assert.Contains(tray.Items, static item => Math.Abs(Play.PointOf(item.Object).X - 104) < 2);              // one rests at the start
        var before = tray.Items.Select(static item => Play.PointOf(item.Object)).ToArray();
        tray.RefreshContent();
        _stage.Play.Step();
        Assert.Equal(before, tray.Items.Select(static item => Play.PointOf(item.Object)).ToArray());

        void Look()
        {
            var seen = tray.Items.Select(static item => ((LayoutRect)item.Transform).Position.X).Where(static x => x is > -100 and < 1380).Order().ToArray();
            Assert.True(seen[0] < 120 && seen[^1] > 1160, $"a hole: {seen[0]} to {seen[^1]}");
            Assert.All(seen.Zip(seen.Skip(1)), static pair => Assert.Equal(144, pair.Second - pair.First, 0.5f));
            Assert.InRange(tray.Items.Count(static item => item is EditBarCarouselItem { IsPictured: true }), 8, 25);
        }
    }
}
