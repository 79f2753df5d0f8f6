using Kestry.Analytics;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.TouchInput;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Dollhouse.Painting;
using Kestry.Vellox.Dollhouse.UI;
using Kestry.Vellox.Props;
using Kestry.Vellox.Rewards.Items;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Tests;

/// <summary>The child furnishes the room out of the trays.</summary>
[Trait("Length", "Long")]
public sealed class EditorTests : IDisposable
{
    private readonly Play _play = new();

    public EditorTests()
    {
        _play.StartIn("CrystalLumenhall");
        _play.StepFor(1);
    }

    public void Dispose() => _play.Dispose();

    private static IDollhouseService Room => CoreServices.Get<IDollhouseService>()!;
    private static ItemCollection Owned(string collection) => CoreServices.Get<IInventoryService>()!.GetCollection(collection);
    private static KUICarousel Tray(string collection) => (KUICarousel)CoreServices.Get<ICarouselService>()!.GetCarousel(collection)!;
    private static EditModeProp[] Things(string id) => Array.FindAll(Objects.FindActive<EditModeProp>(), thing => thing.Id == id);
    private static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    private static bool IsIn(string panel) => Objects.Find(panel)!.Get<KUIPanel>()!.IsShown;

    private void Open(string tab)
    {
        _play.Tap(tab);
        _play.StepFor(5);                                    // the tray shows what is in it
    }

    private Vector2 PlaceOf(string collection, string id)
    {
        var tile = Tray(collection).Items.First(item => item.Id == id);
        Tray(collection).CarouselRect.SnapToItem((LayoutRect)tile.Transform, ButtonPosition.Middle);
        _play.Step();
        return Play.PointOf(tile.Object);
    }

    /// <summary>Pulls it up out of its tray, and on to that point of the room.</summary>
    private void Pull(string collection, string id, Vector3 to, bool lift = true)
    {
        var from = PlaceOf(collection, id);
        _play.Hand.Drag(from, from + new Vector2(0, 60));
        _play.StepFor(0.5f);                                 // it comes
        for (int i = 1; i <= 10; i++) _play.Hand.Move(Vector2.Lerp(from + new Vector2(0, 60), OnScreen(to), i / 10f));
        _play.StepFor(0.7f);
        if (!lift) return;
        _play.Hand.Move(OnScreen(to));                       // the view may have gone along
        _play.Hand.Lift();
        _play.StepFor(0.5f);
    }

    [Fact]
    public void A_sofa_comes_out_under_the_finger_and_goes_back_into_the_chest()
    {
        Open("Furniture");
        int had = Owned("Furniture").GetQuantity("Furniture_Sofa_01");
        Pull("Furniture", "Furniture_Sofa_01", new(0, 0, 4), lift: false);
        Assert.Equal((false, true, 1), (IsIn("EditBar"), IsIn("Chest"), Room.HeldProps));
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        var sofa = Assert.Single(Things("Furniture_Sofa_01"));
        Assert.True(Vector3.Distance(new(0, 0, 4), sofa.Transform.Position) < 0.2f, $"{sofa.Transform.Position}");
        Assert.Equal((true, false, 0, had - 1), (IsIn("EditBar"), IsIn("Chest"), Room.HeldProps, Owned("Furniture").GetQuantity("Furniture_Sofa_01")));
        Assert.DoesNotContain(Tray("Furniture").Items, static item => item.Id == "Furniture_Sofa_01");

        var grip = OnScreen(sofa.Get<Collider>()!.Bounds.Center);
        _play.Hand.Drag(grip, grip + new Vector2(-40, 0));
        _play.StepFor(0.5f);
        for (int i = 0; i < 5; i++)                          // in and out again
        {
            _play.Hand.Move(new(110, 110));
            _play.StepFor(0.1f);
            _play.Hand.Move(grip);
            _play.StepFor(0.1f);
        }
        _play.StepFor(0.5f);
        Assert.Equal(Vector3.One, sofa.Model!.LocalScale);
        _play.Hand.Move(new(110, 110));                      // and lets go in the same moment
        _play.Hand.Lift();
        _play.StepFor(1.5f);
        Assert.Empty(Things("Furniture_Sofa_01"));
        Assert.Equal((true, 0, had), (IsIn("EditBar"), Room.HeldProps, Owned("Furniture").GetQuantity("Furniture_Sofa_01")));
        Assert.Contains(Tray("Furniture").Items, static item => item.Id == "Furniture_Sofa_01");
    }

    [Fact]
    public void A_chest_without_a_puff_takes_things_back_as_well()
    {
        Objects.DestroyNow(Objects.Find("Puff")!);
        Open("Furniture");
        Pull("Furniture", "Furniture_Sofa_01", new(0, 0, 4), lift: false);
        _play.Hand.Move(new(110, 110));
        _play.Hand.Lift();
        _play.StepFor(1.5f);
        Assert.Empty(Things("Furniture_Sofa_01"));
    }

    [Fact]
    public void Nobody_goes_for_a_walk_while_the_room_is_furnished()
    {
        var friend = Objects.Copy(Resources.Load<SceneObject>("Friends/Friend")!);
        friend.SetActive(true);
        CoreServices.Get<ICharactersService>()!.ActiveCharacter = friend.Get<ICharacter>();
        var navigator = friend.Get<CharacterNavigator>()!;
        foreach (var (button, walks) in (ReadOnlySpan<(string, bool)>)[("CloseButton", true), ("EditButton", false), ("CloseButton", true)])
        {
            _play.Tap(button);
            _play.StepFor(1);
            Assert.Equal(walks, navigator.Enabled);
        }
    }

    [Fact]
    public void The_view_stays_while_a_thing_is_held_over_the_chest()
    {
        Open("Furniture");
        Pull("Furniture", "Furniture_Stool_01", new(0, 0, 4), lift: false);
        float before = Camera.Main!.Transform.Position.X;
        _play.Hand.Move(new(110, 110));
        _play.StepFor(3);
        Assert.Equal(before, Camera.Main.Transform.Position.X, 0.1f);
        _play.Hand.Move(new(30, 400));                       // beside it the room goes on
        _play.StepFor(3);
        Assert.True(Camera.Main.Transform.Position.X < before - 1, $"{Camera.Main.Transform.Position.X}");
        _play.Hand.Lift();
    }

    [Fact]
    public void A_room_that_lies_elsewhere_is_seen_there()
    {
        Objects.Find("Middle")!.Transform.Position += new Vector3(20, 0, 0);
        _play.StepFor(2);
        Assert.InRange(Camera.Main!.Transform.Position.X, 14, 20);
    }

    [Fact]
    public void The_chest_opens_for_what_a_finger_has_held_there_before_it_came()
    {
        Open("Furniture");
        Pull("Furniture", "Furniture_Sofa_01", new(0, 0, 4));
        var sofa = Things("Furniture_Sofa_01").Single();
        _play.Hand.Drag(OnScreen(sofa.Get<Collider>()!.Bounds.Center), new(110, 110), frames: 4);
        _play.StepFor(1);
        Assert.Equal(Vector3.Zero, sofa.Model!.LocalScale);
    }

    [Fact]
    public void A_thing_is_red_wherever_it_cannot_stand()
    {
        Open("Furniture");
        Pull("Furniture", "Furniture_Sofa_01", new(0, 0, 4));
        Pull("Furniture", "Furniture_Stool_01", new(-3, 0, 4), lift: false);
        Assert.Equal((false, true, false), (IsRed(-3), IsRed(1.4f), IsRed(3)));              // in the middle the sofa begins
        Assert.True(IsRed(1.4f));
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.False(IsSeenRed());

        bool IsRed(float x)
        {
            _play.Hand.Move(OnScreen(new(x, 0, 4)));
            _play.StepFor(0.5f);
            return IsSeenRed();
        }

        static bool IsSeenRed() => Things("Furniture_Stool_01").Single().Object.AllInChildren<MeshRenderer>().Any(static part => part.GetBlock().Get<Color>("_Color") == Color.Red);
    }

    [Fact]
    public void A_mouse_is_a_finger()
    {
        Open("Furniture");
        var at = PlaceOf("Furniture", "Furniture_Sofa_01");
        for (int i = 0; i < 60; i++) _play.Hand.Mouse(Vector2.Lerp(at, OnScreen(new(0, 0, 4)), i / 59f), held: i > 0);
        _play.Hand.Mouse(OnScreen(new(0, 0, 4)));
        _play.StepFor(0.5f);
        var place = Things("Furniture_Sofa_01").Single().Transform.Position;
        Assert.True(Vector3.Distance(new(0, 0, 4), place) < 0.2f, $"{place}");
    }

    [Fact]
    public void Tapped_things_find_a_place_of_their_own()
    {
        Open("Furniture");
        foreach (var id in (string[])["Furniture_Stool_01", "Furniture_Stool_01", "Furniture_Sofa_01", "Furniture_CoffeeTable_01"])
        {
            _play.Hand.Tap(PlaceOf("Furniture", id));
            _play.StepFor(1);
        }
        var stools = Things("Furniture_Stool_01");
        Assert.Equal((2, 0, 0), (stools.Length, Owned("Furniture").GetQuantity("Furniture_Stool_01"), Room.HeldProps));
        var all = stools.Concat(Things("Furniture_Sofa_01")).Concat(Things("Furniture_CoffeeTable_01")).ToArray();
        foreach (var thing in all)
            Assert.True(thing.CanPlaceObjectAt(thing.Transform.Position), $"{thing.Id} stands in something at {thing.Transform.Position}");
    }

    /// <summary>Of the first there is one, and the next card takes its place; of the other there are two.</summary>
    [Theory, InlineData("Furniture_Sofa_01"), InlineData("Furniture_Stool_01")]
    public void A_row_of_taps_on_a_card_brings_one_thing_and_a_tap_after_a_look_the_next(string id)
    {
        Open("Furniture");
        var (card, before) = (PlaceOf("Furniture", id), Objects.FindActive<EditModeProp>().Length);
        for (int i = 0; i < 8; i++)
        {
            _play.Hand.Tap(card);
            _play.StepFor(0.15f);
        }
        Assert.Equal((1, before + 1), (Things(id).Length, Objects.FindActive<EditModeProp>().Length));
        _play.StepFor(0.6f);
        _play.Hand.Tap(card);
        _play.StepFor(1);
        Assert.Equal(before + 2, Objects.FindActive<EditModeProp>().Length);
    }

    [Fact]
    public void Who_taps_on_two_cards_in_a_row_has_both_things_and_then_the_gap_closes()
    {
        Open("Furniture");
        var (sofa, table) = (PlaceOf("Furniture", "Furniture_Sofa_01"), Play.PointOf(Tray("Furniture").Items.First(static item => item.Id == "Furniture_CoffeeTable_01").Object));
        _play.Hand.Tap(sofa);
        _play.StepFor(0.4f);
        _play.Hand.Tap(table);
        _play.StepFor(1);
        Assert.Equal((1, 1), (Things("Furniture_Sofa_01").Length, Things("Furniture_CoffeeTable_01").Length));
        Assert.DoesNotContain(Tray("Furniture").Items, static item => item.Quantity == 0 && !item.IsUnearned);
    }

    /// <summary>A tap that came in that very moment would bring the next thing.</summary>
    [Fact]
    public void No_gap_closes_under_a_finger()
    {
        Open("Furniture");
        var sofa = PlaceOf("Furniture", "Furniture_Sofa_01");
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
        Assert.Empty(Things("Furniture_Stool_01"));
    }

    /// <summary>Its gap would have closed a moment later.</summary>
    [Fact]
    public void A_tray_that_is_left_right_after_a_tap_keeps_no_pictures()
    {
        Open("Furniture");
        _play.Hand.Tap(PlaceOf("Furniture", "Furniture_Sofa_01"));
        _play.Step();
        _play.Tap("Decorations");
        _play.StepFor(2);
        Assert.DoesNotContain(Tray("Furniture").Items, static item => item.Transform.FindBelow("Picture")!.Object.ActiveSelf);
    }

    /// <summary>A tap lasts a tenth of a second, in which the trays slide on by half a button.</summary>
    [Fact]
    public void The_trays_answer_on_their_way_in_and_come_back_for_who_taps_on_them_on_their_way_out()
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
            Assert.True(IsIn("EditBar") && Objects.Find(tab)!.Get<EditBarTabButton>()!.Carousel.IsShown, tab);
        }
    }

    /// <summary>The chest comes up right under that finger, and afterwards the trays come back there.</summary>
    [Theory, InlineData(0), InlineData(75)]
    public void The_first_card_held_or_pulled_a_little_brings_its_thing_to_where_it_is_seen(float up)
    {
        Open("Furniture");
        var first = Tray("Furniture").Items.Where(static item => Play.PointOf(item.Object).X > 100).MinBy(static item => Play.PointOf(item.Object).X)!;         // not the one that only looks in
        var (id, at) = (first.Id, Play.PointOf(first.Object));
        _play.Hand.Drag(at, at + new Vector2(0, up));
        _play.StepFor(1.5f);
        Assert.True(IsIn("Chest"));
        _play.Hand.Move(at + new Vector2(1, up));            // no finger keeps still
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.True(OnScreen(Things(id).Single().Transform.Position).Y > Display.Main.RenderingSize.Y / 2 - 1);            // not below the middle
    }

    [Fact]
    public void A_thing_that_stands_where_the_chest_comes_is_not_put_away_by_who_moves_it_a_little()
    {
        Open("Furniture");
        Pull("Furniture", "Furniture_Sofa_01", new(0, 0, 4), lift: false);
        _play.Hand.Move(new(270, 150));
        _play.Hand.Lift();
        _play.StepFor(1);
        _play.Tap("CloseButton");
        _play.StepFor(1);
        var arm = new Vector2(150, 190);
        _play.Hand.Drag(arm, arm + new Vector2(30, -20));
        _play.StepFor(0.5f);
        Assert.True(IsIn("Chest"));
        _play.Hand.Move(arm + new Vector2(20, -20));
        _play.Hand.Lift();
        _play.StepFor(1.5f);
        Assert.Single(Things("Furniture_Sofa_01"));
    }

    /// <summary>While something is carried they are away, and the front of the room is seen. It stays there, as far as a finger reaches it.</summary>
    [Theory, InlineData(1280, 720), InlineData(1024, 768)]
    public void What_is_pulled_to_the_front_can_be_taken_again_when_the_trays_are_back(int width, int height)
    {
        Display.Main.RenderingSize = new(width, height);
        App.ChangeDisplays();
        foreach (var id in (string[])["Furniture_Stool_01", "Furniture_YogaMat_01"])
        {
            Open("Furniture");
            Pull("Furniture", id, new(0, 0, 4));
            var thing = Things(id).Single();
            foreach (var (x, y) in ((float, float)[])[(0.3f, 0.1f), (0.3f, 0.25f), (0.5f, 0.05f), (0.7f, 0.15f), (0.95f, 0.28f)])
            {
                _play.Hand.Drag(FindGrip(thing), Display.Main.RenderingSize * new Vector2(x, y), frames: 20);
                var held = thing.Transform.Position;
                _play.Hand.Lift();
                _play.StepFor(0.5f);
                Assert.InRange(Vector3.Distance(held, thing.Transform.Position), 0, 1.7f);
            }
            _play.Hand.Drag(FindGrip(thing), OnScreen(new(0, 0, 4.5f)));
            _play.Hand.Lift();
        }

        static Vector2 FindGrip(EditModeProp thing)
        {
            var body = thing.Get<Collider>()!.Bounds;
            var points = from y in (float[])[0, 0.4f] from x in (float[])[0, -0.35f, 0.35f] select OnScreen(body.Center + new Vector3(x, y, 0) * body.Size);
            return points.First(point => point.X > 0 && point.X < Display.Main.RenderingSize.X && TouchManager.Instance.FindFirst(point) == thing.Object);
        }
    }

    /// <summary>Between the rim of the screen and the first card there is only a gap.</summary>
    [Fact]
    public void What_belongs_into_no_tray_comes_out_of_the_chest_where_a_finger_gets_at_it()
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
        var place = OnScreen(parcel.Get<Collider>()!.Bounds.Center);
        foreach (int side in (int[])[-15, 15]) Assert.Same(parcel.Object, TouchManager.Instance.FindFirst(place + new Vector2(side, 0)));
    }

    [Theory, InlineData(-1, 0), InlineData(1, 0), InlineData(0, 1)]
    public void A_finger_that_comes_down_beside_a_card_means_it(int right, int up)
    {
        Open("Furniture");
        var at = PlaceOf("Furniture", "Furniture_Sofa_01");
        var card = (LayoutRect)Tray("Furniture").Items.First(static item => item.Id == "Furniture_Sofa_01").Transform;
        var edge = card.Object.InParents<Canvas>()!.PixelsPerUnit * (card.Size / 2 + new Vector2(6));
        _play.Hand.Tap(at + edge * new Vector2(right, up));
        _play.StepFor(1);
        Assert.Single(Things("Furniture_Sofa_01"));
    }

    [Theory]
    [InlineData("flick")]                                    // the finger is gone before the thing has come
    [InlineData("lost")]                                     // the window went away
    [InlineData("lost after another")]                       // finger, which had only lain there
    [InlineData("escape")]
    [InlineData("map")]
    public void Whatever_ends_it_nothing_is_lost_or_doubled(string how)
    {
        Open("Furniture");
        int had = Owned("Furniture").GetQuantity("Furniture_Sofa_01");
        var from = PlaceOf("Furniture", "Furniture_Sofa_01");
        _play.Hand.Press(from);
        _play.Hand.Move(from + new Vector2(0, 250));
        if (how is "flick" or "map") _play.Hand.Lift();
        if (how == "lost after another")
        {
            Input.Devices.Touches[1] = from + new Vector2(200, 0);
            _play.Step(2);
            Input.Devices.Touches.Remove(1);
            _play.Step();
        }
        if (how.StartsWith("lost", StringComparison.Ordinal)) _play.Hand.CancelTouch();
        if (how == "escape") _play.Hand.PressKey(Key.Escape);
        if (how == "map") _play.Tap("MapButton");
        _play.Hand.Lift();
        _play.StepFor(2);
        Assert.Equal((had, 0), (Things("Furniture_Sofa_01").Length + Owned("Furniture").GetQuantity("Furniture_Sofa_01"), Room.HeldProps));
        Assert.Equal(how is not ("escape" or "map"), IsIn("EditBar"));
        if (IsIn("EditBar")) Pull("Furniture", "Furniture_CoffeeTable_01", new(-2.5f, 0, 4));       // and it goes on
        else Assert.False(Room.IsEnabled);
    }

    [Fact]
    public void The_brush_paints_what_it_is_held_over()
    {
        Open("Furniture");
        Pull("Furniture", "Furniture_Sofa_01", new(0, 0, 4));
        Open("Paints");
        var sofa = Things("Furniture_Sofa_01").Single();
        var cloth = sofa.Get<PaintableTarget>()!;
        Pull("Texture", "T_Pattern_Dots_01", sofa.Get<Collider>()!.Bounds.Center);
        Assert.True(cloth.IsPainted);
        Assert.Equal(1, Room.GetPaintedCount());
        Pull("Texture", "T_Pattern_Stars_01", new(2.5f, 0, 3));
        Assert.Equal(2, Room.GetPaintedCount());

        var from = PlaceOf("Texture", "T_Pattern_Hearts_01");
        _play.Hand.Drag(from, from + new Vector2(0, 100));
        _play.StepFor(0.5f);
        _play.Hand.Move(new(110, 110));                      // back into the chest
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.Equal((2, false, true), (Room.GetPaintedCount(), Room.PaintingActive, IsIn("EditBar")));
        Assert.Contains(Tray("Texture").Items, static item => item.Id == "T_Pattern_Hearts_01");          // there is always more
    }

    [Fact]
    public void A_friend_comes_from_wherever_she_is()
    {
        Pull("Character", "Character_Tansy", new(-2, 0, 3));
        Pull("Character", "Character_Tansy", new(2, 0, 3));
        var tansy = Assert.Single(Things("Character_Tansy"));
        Assert.True(Vector3.Distance(new(2, 0, 3), tansy.Transform.Position) < 0.3f, $"{tansy.Transform.Position}");
        Assert.Equal(5, Tray("Character").Items.Count);
        Pull("Character", "Character_Brisa", new(-2, 0, 3));
        _play.Tap("WayHome");
        _play.Arrive("SaltmereBay");
        _play.StepUntil(static () => Stages.Stage.GetActiveCharacter()?.ID == "Brisa");                      // who was last in the child's hand
    }

    [Fact]
    public void With_the_trays_closed_a_thing_shakes_its_head_at_a_tap_and_a_pull_opens_them()
    {
        Open("Furniture");
        Pull("Furniture", "Furniture_Sofa_01", new(0, 0, 4));
        _play.Tap("CloseButton");
        _play.StepFor(1);
        var sofa = Things("Furniture_Sofa_01").Single();
        var grip = OnScreen(sofa.Get<Collider>()!.Bounds.Center);
        int heading = sofa.OrientationIndex;
        _play.Hand.Tap(grip);
        _play.StepFor(0.1f);
        Assert.NotEqual(Quaternion.Identity, sofa.Model!.LocalRotation);
        _play.StepFor(1);
        Assert.Equal((heading, false), (sofa.OrientationIndex, IsIn("EditBar")));

        _play.Hand.Drag(grip, grip + new Vector2(150, 0));
        Assert.Equal(1, Room.HeldProps);
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.InRange(sofa.Transform.Position.X, 0.5f, 3);
        Assert.True(IsIn("EditBar"));
    }

    [Fact]
    public void What_is_tapped_into_the_room_stands_before_nobody_and_nobody_vanishes_behind_another()
    {
        var friends = (string[])["Character_Garrow", "Character_Wrenna", "Character_Tansy"];          // the largest comes first
        foreach (var id in (string[])[.. friends, "Furniture_SideTable_01", "Furniture_Sofa_01"])
        {
            var tray = id.Split('_')[0];
            Open(tray == "Character" ? "Friends" : tray);
            _play.Hand.Tap(PlaceOf(tray, id));
            _play.StepFor(1);
            Assert.Single(Things(id));
            foreach (var friend in friends.SelectMany(Things))
                foreach (float height in (float[])[0.2f, 0.5f, 0.8f])                             // hooves, chest and eyes
                    Assert.Equal(friend.Object, TouchManager.Instance.FindFirst(OnScreen(friend.Transform.Position + new Vector3(0, height, 0))));
        }
    }

    [Fact]
    public void What_was_earned_is_news_until_it_is_looked_at()
    {
        static bool IsSeen(string badge) => Objects.Find(badge) is not null;
        static bool HasNews(string tab) => Objects.Find(tab)!.Transform.Find("News")!.Object.ActiveInHierarchy;
        _play.Travel("SaltmereBay");
        var globe = CoreServices.Get<IInventoryService>()!.CreateItem("Decor_Globe", 1)!;
        globe.IsNew = true;
        Owned("Decoration").Add(globe);
        _play.Travel("CrystalLumenhall");
        _play.StepFor(1);
        _play.Tap("CloseButton");
        _play.StepFor(1);
        Assert.True(IsSeen("EditNews"));
        _play.Tap("EditButton");
        _play.StepFor(1);
        Assert.Equal((false, true), (HasNews("Furniture"), HasNews("Decorations")));
        Open("Decorations");
        Assert.False(HasNews("Decorations"));
        Assert.NotNull(Tray("Decoration").Items.First(static item => item.Id == "Decor_Globe").Transform.FindBelow("News"));
        Assert.False(globe.IsNew);
        _play.Tap("CloseButton");
        Assert.False(IsSeen("EditNews"));
    }

    [Fact]
    public void What_was_new_gets_its_own_place_when_the_bar_is_closed()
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

    [Fact]
    public void When_all_is_in_the_room_the_tray_says_so()
    {
        var things = Owned("Decoration");
        var inventory = CoreServices.Get<IInventoryService>()!;
        inventory.Redeem(things, inventory.GetPack("CLLRDecorTray")!);
        foreach (var item in things) item.Quantity = 0;
        things.First().Quantity = 1;
        Open("Decorations");
        Assert.Null(Objects.Find("AllOut"));
        Pull("Decoration", things.First().ID!, new(0, 0, 4));
        Assert.NotNull(Objects.Find("AllOut"));
        _play.Tap("Furniture");
        Assert.Null(Objects.Find("AllOut"));
    }

    /// <summary>Somebody has drawn it up, and nobody has made it.</summary>
    public sealed class GhostDefinition() : VelloxItemDefinition<OrderedItem>("Furniture_Ghost", "00000000000000000000000000000001");

    [Fact]
    public void What_cannot_be_had_goes_back_and_holds_up_nobody()
    {
        _play.ExpectErrors();
        Owned("Furniture").Add(CoreServices.Get<IInventoryService>()!.CreateItem("Furniture_Ghost", 1)!);
        Open("Furniture");
        _play.Hand.Tap(PlaceOf("Furniture", "Furniture_Ghost"));
        _play.StepFor(1);
        Assert.Equal(1, Owned("Furniture").GetQuantity("Furniture_Ghost"));
        Pull("Furniture", "Furniture_Sofa_01", new(0, 0, 4));
        Assert.Single(Things("Furniture_Sofa_01"));
    }

    [Fact]
    public void Tomorrow_the_room_and_the_trays_add_up()
    {
        Open("Furniture");
        Pull("Furniture", "Furniture_Sofa_01", new(0, 0, 4));
        Pull("Furniture", "Furniture_Stool_01", new(-2.5f, 0, 4));
        var place = Things("Furniture_Sofa_01").Single().Transform.Position;
        var (trays, things) = (Trays(), Objects.FindActive<EditModeProp>().Length);
        _play.Crash();                                       // while the bar is open
        _play.StartIn("CrystalLumenhall");
        _play.StepFor(1);
        Assert.Equal((trays, things), (Trays(), Objects.FindActive<EditModeProp>().Length));
        Assert.Equal(0, Vector3.Distance(place, Things("Furniture_Sofa_01").Single().Transform.Position), 0.01f);

        static string Trays() => string.Join(" ", Owned("Furniture").Select(static item => $"{item.ID} {item.Quantity}"));
    }

    private sealed class Diary : IEventHandler
    {
        public List<string> Lines { get; } = [];

        public void OnEventLogged(string name, Dictionary<string, string>? parameters, bool isWhitelisted)
        {
            if (name is "CloseRoomEdit" or "PlaceNewItem") Lines.Add(string.Join(" ", parameters!.Where(static told => told.Value is not ("0" or "livingroom") && told.Key != "duration").Select(static told => $"{told.Key} {told.Value}")));
        }
    }

    [Fact]
    public void What_was_done_is_told_when_the_bar_is_closed()
    {
        var diary = new Diary();
        KestryTelemetry.AddEventHandler(diary);
        Open("Furniture");
        Pull("Furniture", "Furniture_Stool_01", new(-2.5f, 0, 4));
        Pull("Furniture", "Furniture_SideTable_01", new(3, 0, 2));
        var grip = OnScreen(Things("Furniture_SideTable_01").Single().Get<Collider>()!.Bounds.Center);
        _play.Hand.Drag(grip, new(110, 110));
        _play.StepFor(0.5f);                                 // the chest comes
        _play.Hand.Lift();
        _play.StepFor(1.5f);
        _play.Tap("CloseButton");
        Assert.Equal(
        [
            "nb_furniture_placed 2 nb_furniture_removed 1 total_nb_furniture_in_room 3", "item_name Furniture_Stool_01 item_type furniture", "item_name Furniture_SideTable_01 item_type furniture"
        ], diary.Lines);

        diary.Lines.Clear();
        _play.StepFor(1);
        _play.Tap("EditButton");
        _play.StepFor(1);
        Pull("Furniture", "Furniture_SideTable_01", new(3, 0, 2));
        _play.Tap("CloseButton");
        Assert.Equal(["nb_furniture_placed 1 total_nb_furniture_in_room 4"], diary.Lines);                    // nothing is new twice
    }

    /// <summary>Fingers anywhere, but on what leads away.</summary>
    [Theory, InlineData(1), InlineData(2), InlineData(3)]
    public void Small_hands_find_no_way_to_lose_anything(int seed)
    {
        string[] away = ["WayHome", "WorldMapPanel"];
        foreach (var name in away) Objects.Find(name)!.SetActive(false);
        var before = Count();
        var whim = new Random(seed);
        Vector2 Anywhere() => new Vector2(whim.NextSingle(), whim.NextSingle()) * Display.Main.RenderingSize;
        Vector2 OnBar() => Anywhere() with { Y = Display.Main.RenderingSize.Y * 0.34f * whim.NextSingle() };
        for (int i = 0; i < 250; i++)
        {
            var from = whim.Next(2) == 0 ? OnBar() : Anywhere();
            if (whim.Next(3) == 0) _play.Hand.Tap(from);
            else _play.Hand.Drag(from, Anywhere(), frames: whim.Next(1, 15));
            _play.Step(whim.Next(0, 40));
            if (whim.Next(12) == 0) _play.Hand.CancelTouch();
            _play.Hand.Lift();
            _play.Step(whim.Next(0, 30));
        }
        _play.StepFor(3);
        Assert.InRange(Objects.FindActive<EditModeProp>().Length, 5, 40);
        Assert.Equal(before, Count());
        Assert.Equal((0, false), (Room.HeldProps, Room.PaintingActive));
        foreach (var thing in Objects.FindActive<EditModeProp>()) Assert.True(thing.Transform.Position is { X: > -6 and < 6, Y: > -0.1f and < 3, Z: > 0 and < 6 }, $"{thing.Id} is at {thing.Transform.Position}");

        static string Count()
        {
            var things = new SortedDictionary<string, int>(StringComparer.Ordinal);
            foreach (var thing in Objects.FindActive<EditModeProp>().Where(static thing => !thing.Id.StartsWith("Character", StringComparison.Ordinal))) things[thing.Id] = things.GetValueOrDefault(thing.Id) + 1;
            foreach (var item in Owned("Furniture").Concat(Owned("Decoration")).Where(static item => item.Quantity > 0)) things[item.ID!] = things.GetValueOrDefault(item.ID!) + item.Quantity;
            return string.Join(" ", things);
        }
    }
}
