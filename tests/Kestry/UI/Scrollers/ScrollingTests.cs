using Kestry.UI.Components;
using Kestry.UI.Scrollers;

namespace Kestry.Tests.Touch.Scrolling;

public sealed class ScrollingTests
{
    /// <summary>How the list is moved, and what is seen of it afterwards.</summary>
    [Theory]
    [InlineData("nothing", "0 1 2 3 4 @-195")]
    [InlineData("a finger's rest", "0 1 2 3 4 @-195")]
    [InlineData("back a little", "0 1 2 3 4 @-195")]
    [InlineData("on by two", "2 3 4 5 6 @-195")]
    [InlineData("on by two and back again", "0 1 2 3 4 @-195")]
    [InlineData("on for ever", "15 16 17 18 19 @-205")]
    [InlineData("against the end and back by one", "14 15 16 17 18 @-205")]
    [InlineData("across", "0 1 2 3 4 @-195")]
    [InlineData("to an item", "8 9 10 11 12 @-200")]
    [InlineData("to an item in slow frames", "8 9 10 11 12 @-200")]
    [InlineData("to an item at once", "12 13 14 15 16 @-195")]
    [InlineData("to an item at once, then to another", "8 9 10 11 12 @-200")]
    public void A_list_ends_up_where_it_was_sent(string how, string view)
    {
        foreach (bool isVertical in (bool[])[false, true])
        {
            using var play = new Play();
            var tray = new Tray<ScrollItemController>(play, isVertical: isVertical);
            switch (how)
            {
                case "a finger's rest": tray.Swipe(0, 8); break;
                case "back a little": tray.Swipe(0, 60); break;
                case "on by two": tray.Swipe(100, -100); break;
                case "on by two and back again":
                    play.Hand.Drag(tray.Point(100), tray.Point(-100));
                    play.Hand.Move(tray.Point(100));
                    play.Hand.Lift();
                    break;
                case "on for ever":
                    for (int i = 0; i < 8; i++) tray.Swipe(200, -200);
                    break;
                case "against the end and back by one":
                    for (int i = 0; i < 8; i++) tray.Swipe(200, -200);
                    play.Hand.Drag(tray.Point(0), tray.Point(-200));
                    play.Hand.Drag(tray.Point(-200), tray.Point(-100));
                    play.Hand.Lift();
                    break;
                case "across":
                    play.Hand.Drag(tray.Point(0), tray.Point(-40, 50));
                    play.Hand.Lift();
                    break;
                case "to an item":
                    tray.List.ScrollTo(1136, "10", true, false);
                    tray.Rest();
                    break;
                case "to an item in slow frames":
                    tray.List.ScrollTo(1136, "10", true, false);
                    play.Step(10, 1 / 2f);
                    Assert.False(tray.List.IsScrolling);
                    break;
                case "to an item at once": tray.List.SnapToItem("12"); break;
                case "to an item at once, then to another":
                    tray.Swipe(100, -100);
                    tray.List.SnapToItem("12");
                    tray.List.ScrollTo(1136, "10", true, false);
                    tray.Rest();
                    break;
            }
            Assert.Equal((isVertical, view), (isVertical, tray.View()));
        }
    }

    /// <summary>What a finger does, and what those who use the list hear.</summary>
    [Theory]
    [InlineData("taps", "tap2")]
    [InlineData("trembles", "tap2")]
    [InlineData("scrolls", "finished")]
    [InlineData("scrolls there and back", "finished")]
    [InlineData("scrolls against the end", "finished")]      // where nothing moves; still it has not meant the item
    [InlineData("leaves across", "finished")]
    [InlineData("taps while another one rests there", "")]
    [InlineData("taps while the page goes", "")]
    public void A_tap_is_no_scroll(string what, string heard)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play);
        switch (what)
        {
            case "taps": play.Hand.Tap(tray.Point(0)); break;
            case "trembles": tray.Swipe(0, 9); break;
            case "taps while the page goes":
                play.Hand.Press(tray.Point(0));
                tray.List.Object.SetActive(false);
                play.Hand.Lift();
                break;
            case "scrolls": tray.Swipe(0, -30); break;
            case "scrolls there and back":
                play.Hand.Drag(tray.Point(0), tray.Point(-30));
                play.Hand.Move(tray.Point(0));
                play.Hand.Lift();
                Assert.Equal(-195, tray.PlaceOf(0));
                break;
            case "scrolls against the end": tray.Swipe(0, 30); break;
            case "leaves across":
                play.Hand.Drag(tray.Point(0), tray.Point(-30));
                play.Hand.Move(tray.Point(-30, 100));
                play.Hand.Lift();
                break;
            default:
                Input.Devices.Touches[1] = tray.Point(20);
                play.Step();
                Input.Devices.Touches[0] = tray.Point(0);
                play.Step();
                Input.Devices.Touches.Remove(1);
                Input.Devices.Touches[2] = tray.Point(10);
                play.Step();
                Input.Devices.Touches.Remove(0);
                play.Step();
                break;
        }
        Assert.Equal(heard, tray.Notes.TakeEvents());
    }

    /// <summary>After a swipe a list of one item a swipe stands on an item, wherever the finger let go.</summary>
    [Theory]
    [InlineData(0, 0, -45, 1, 1)]                            // fast
    [InlineData(0, 0, 45, 1, 0)]                             // fast, against the end
    [InlineData(5, 0, 45, 1, 4)]
    [InlineData(5, 0, -20, 20, 5)]                           // slowly, and not far enough
    [InlineData(5, 0, -80, 80, 6)]                           // slowly, and over to the next one
    [InlineData(19, 0, -45, 1, 19)]
    public void One_swipe_is_one_item(int from, float begin, float end, int frames, int to)
    {
        foreach (bool isVertical in (bool[])[false, true])
        {
            using var play = new Play();
            var tray = new Tray<ScrollItemController>(play, isVertical: isVertical, setUp: static list =>
                (list.ScrollBehaviourType, list.AreLimitItemsCentered, list.FirstItemAtBegin) = (ScrollItemBehaviour.Oneslide, true, false));
            tray.List.ScrollTo(5000, from, true, false);
            tray.Rest();
            tray.Notes.TakeEvents();
            tray.Swipe(begin, end, frames);
            tray.Rest();
            Assert.Equal((isVertical, 0f), (isVertical, MathF.Round(tray.PlaceOf(to) ?? float.NaN)));
            Assert.EndsWith("finished", tray.Notes.TakeEvents());
        }
    }

    [Theory, InlineData(true, ""), InlineData(false, "tap")]
    public void A_list_with_momentum_coasts_until_a_finger_stops_it(bool ignoresTaps, string heard)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, 200, setUp: list =>
            (list.ScrollBehaviourType, list.Decceleration, list.IgnoreTapOnScrollingMomentum) = (ScrollItemBehaviour.Momentum, 500, ignoresTaps));
        tray.Swipe(200, -100);
        Assert.True(tray.List.IsScrollingMomentum);
        var before = tray.View();
        play.Step(10);
        Assert.NotEqual(before, tray.View());

        play.Hand.Press(tray.Point(0));
        var stopped = tray.View();
        play.Hand.Lift();
        play.Step(10);
        Assert.Equal(stopped, tray.View());
        Assert.Equal(heard, string.Concat(tray.Notes.TakeEvents().Where(char.IsLetter)).Replace("finished", "", StringComparison.Ordinal));

        tray.Swipe(200, -100);
        tray.Rest();
        Assert.Equal("finished", tray.Notes.TakeEvents().Split(' ')[^1]);
    }

    [Theory]
    [InlineData(2, 8, 0)]                                    // backwards: four items, not six
    [InlineData(8, 2, 0)]
    [InlineData(0, -1, 9)]
    public void A_list_without_ends_takes_the_shorter_way(int from, int to, int passed)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, 10, setUp: static list => (list.IsLoopable, list.NbItemContainer, list.FirstItemAtBegin) = (true, 8, false));
        tray.List.SnapToItem(from);
        Assert.Equal(from, tray.List.CurrentDataItemIndex);
        tray.List.ScrollTo(600, to, scrollToClosest: true, ignoreCurrentIndex: false);
        var chosen = new HashSet<int>();
        play.StepUntil(() =>
        {
            chosen.Add(tray.List.GetSelectedComponentIndex());
            return !tray.List.IsScrolling;
        });
        Assert.Contains(passed, chosen);
        Assert.Equal(0, tray.PlaceOf((to + 10) % 10));
        Assert.DoesNotContain(5, chosen);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void A_list_in_a_place_follows_the_finger_too(bool isFlat)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play);
        var camera = Camera.Main!;
        (camera.Orthographic, camera.Far) = (isFlat, 2000);
        if (!isFlat) camera.Transform.Position = new(0, 0, -360 / MathF.Tan(15 * Maths.ToRadians));              // a pixel is still a unit
        float before = tray.PlaceOf(3)!.Value;
        play.Hand.Drag(tray.Point(100), tray.Point(-100));
        Assert.Equal(before - 200, tray.PlaceOf(3)!.Value, 2f);
    }

    [Fact]
    public void A_list_whose_page_has_come_in_sets_out_from_there()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play);
        tray.List.Transform.Position = new(1000, 0, 0);
        tray.List.ScrollTo(600, 10, true, false);
        play.Step();
        Assert.Equal(1000 - 195 - 10, tray.PlaceOf(0));
    }

    [Fact]
    public void Who_hears_of_a_new_item_may_send_the_list_elsewhere()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play);
        var guide = Objects.New("Guide").Add<Guide>();
        guide.List = tray.List;
        tray.List.RegisterObserver(guide);
        tray.List.ScrollTo(1136, 10, true, false);
        tray.Rest();
        Assert.Equal("0 1 2 3 4 @-195", tray.View());
        Assert.Equal(10, tray.List.ItemContainers.Count);
    }

    private sealed class Guide : ItemManager
    {
        public ScrollItemController? List { get; set; }
        protected override void OnScrollSelectItem(ScrollDataItem? item)
        {
            if (item?.ItemID == "5") List!.ResetScrollController();
        }
    }

    /// <summary>It is told of the item that has come to the centre, or of the finger that has let go.</summary>
    [Theory, InlineData(true), InlineData(false)]
    public void Who_hears_that_the_list_rests_may_send_it_on(bool hearsSnap)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: static list => list.SnapItems = true);
        var next = Objects.New("Next").Add<Next>();
        (next.List, next.HearsSnap) = (tray.List, hearsSnap);
        tray.List.RegisterObserver(next);
        tray.Swipe(100, -100);
        tray.Rest();
        Assert.Equal(0, tray.PlaceOf(10));
        Assert.Equal("finished", tray.Notes.TakeEvents().Split(' ')[^1]);
    }

    private sealed class Next : ItemManager
    {
        public ScrollItemController? List { get; set; }
        public bool HearsSnap { get; set; }

        protected override void OnItemSnap(ScrollDataItem? item) => Send(HearsSnap);
        protected override void OnScrollTouchEnd(ScrollTouchController touch) => Send(!HearsSnap);

        private void Send(bool isMeant)
        {
            if (!isMeant || List is not { } list) return;
            List = null;
            list.ScrollTo(1136, 10, true, false);
        }
    }

    [Theory, InlineData(true, "0 1 2 @-147.5"), InlineData(false, "0 1 2 @-195")]              // four gaps of 57.5, or as it comes
    public void A_short_list_stays(bool isSpread, string view)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, 3, setUp: list => list.EvenlySpaceNonScrollable = isSpread);
        Assert.Equal(view, tray.View());
        tray.Swipe(0, -100);
        tray.List.SnapToItem(2);
        Assert.Equal(view, tray.View());
        Assert.Equal(3, tray.List.ItemContainers.Count);
    }

    [Theory, InlineData(12, true), InlineData(12, false), InlineData(40, true)]
    public void What_has_room_in_the_view_is_seen_however_many_there_are(int items, bool areGapsFixed)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, items, setUp: list => (list.FixedColliderSize, list.UseFixedSpacing) = (new(20), areGapsFixed));
        Assert.StartsWith("0 1 2 3 4 5 6 7 8 9 10 11", tray.View());
    }

    /// <summary>Its ends go with the edges of the screen.</summary>
    [Fact]
    public void A_list_that_does_not_fit_any_more_scrolls()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, 4);
        (tray.List.BeginClippingPoint!.Position, tray.List.EndClippingPoint!.Position) = (tray.Way(-150), tray.Way(150));
        play.Step(2);
        tray.Swipe(100, -100);
        Assert.Equal(95, tray.PlaceOf(3));
    }

    /// <summary>The page, or the part of it on which the items lie, shrinks to nothing and comes back, or is smaller for a while.</summary>
    [Theory, InlineData(0, true, false), InlineData(0, false, false), InlineData(0.5f, true, false), InlineData(0.5f, false, false), InlineData(0, true, true), InlineData(0.5f, false, true)]
    public void A_list_whose_page_changes_its_size_stays_as_it_is(float size, bool beginsAtItem, bool liesOnPart)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: list =>
        {
            list.FirstItemAtBegin = beginsAtItem;
            if (!liesOnPart) return;
            list.ItemContainersParent = Objects.New("Part", list.Transform);
            foreach (var end in (Transform[])[list.BeginClippingPoint!, list.EndClippingPoint!]) end.SetParent(list.ItemContainersParent.Transform);
        });
        tray.Notes.HearsChoices = true;
        tray.Swipe(100, -100);
        play.Step(2);
        tray.Notes.TakeEvents();
        var (page, view, pitch) = (tray.List.BeginClippingPoint!.Parent!, tray.View(), tray.PlaceOf(4) - tray.PlaceOf(3));
        page.LocalScale = new(size, size, 1);
        play.Step(3);
        Assert.Equal(pitch * size, tray.PlaceOf(4) - tray.PlaceOf(3));
        page.LocalScale = Vector3.One;
        play.Step(3);
        Assert.Equal((view, ""), (tray.View(), tray.Notes.TakeEvents()));
    }

    [Fact]
    public void A_list_that_was_filled_before_its_page_sprang_up_stands_as_any_other()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: static list => list.Transform.LocalScale = new(0, 0, 1));
        tray.List.Transform.ScaleTo(Vector3.One, 0.28f).Ease(Ease.OutBack);
        play.StepFor(0.5f);
        Assert.Equal("0 1 2 3 4 @-195", tray.View());
    }

    [Fact]
    public void Who_stays_chosen_in_another_view_is_no_news()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: static list => list.FirstItemAtBegin = false);
        tray.Notes.HearsChoices = true;
        tray.List.SnapToItem(15);
        tray.Notes.TakeEvents();
        (tray.List.BeginClippingPoint!.Position, tray.List.EndClippingPoint!.Position) = (tray.Way(-350), tray.Way(350));
        play.Step(3);
        Assert.Equal(("15", ""), (tray.List.GetSelectedComponent()?.ItemID, tray.Notes.TakeEvents()));
    }

    /// <summary>Another list may show them next, or already does.</summary>
    [Theory]
    [InlineData("list"), InlineData("page"), InlineData("list, once another shows them")]
    public void Items_outlive_their_list(string what)
    {
        using var play = new Play();
        var manager = Objects.New("Held").Add<UI.Scrollers.Draggable.DraggableItemContainerManager>();
        var tray = new Tray<UI.Scrollers.Draggable.DraggableScrollItemController>(play, 8, setUp: list => list.ItemContainersManager = manager);
        play.Hand.Drag(tray.Point(0), tray.Point(0, 100));                    // one is held, as a copy
        var data = tray.List.ScrollData!;
        if (what == "page")
        {
            var page = Objects.New("Page");
            foreach (var part in (SceneObject[])[manager.Object, tray.List.Object]) part.Transform.SetParent(page.Transform);
            Objects.Destroy(page);
        }
        else Objects.Destroy(tray.List.Object);
        var next = what.EndsWith("them", StringComparison.Ordinal) ? new Tray<ScrollItemController>(play, 8) : null;
        if (next is not null) next.List.ScrollData = data;
        play.Step();
        foreach (var item in data.ComponentList)
        {
            Assert.Equal(next is not null, item.ToBeDisplayed!.ActiveInHierarchy);
            Assert.Equal(next is null ? 1 : 0, item.Transform.ChildCount);
        }
    }

    [Fact]
    public void A_copied_list_feels_the_finger_like_the_first_one()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, 8);
        var page = Objects.New("Page");
        foreach (var part in (Component[])[tray.List, tray.List.ScrollData!]) part.Transform.SetParent(page.Transform);
        var copy = Objects.Copy(page);
        page.SetActive(false);
        var list = copy.InChildren<ScrollItemController>()!;
        list.ScrollData = copy.InChildren<ScrollData>();
        list.RegisterObserver(tray.Notes);
        play.Step(2);
        for (int item = 0; item < 4; item++) play.Hand.Tap(tray.Point(item * 100 - 195));
        Assert.Equal("tap0 tap1 tap2 tap3", tray.Notes.TakeEvents());
    }

    [Theory, InlineData("leaves"), InlineData("ends"), InlineData("changes")]
    public void Whatever_leaves_the_list_leaves_no_picture_there(string how)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play);
        var item = tray.List.ScrollData!.ComponentList[1];
        if (how == "changes") item.ToBeDisplayed = Objects.New("Another", item.Transform);
        if (how == "leaves") tray.List.ScrollData.ComponentList.Remove(item);
        if (how == "ends") Objects.DestroyNow(item.Object);
        tray.List.ResetScrollController();
        play.Step();
        Assert.All(tray.List.ItemContainers, static holder => Assert.Single(holder.Transform.Children));
    }

    [Fact]
    public void A_list_that_scrolls_leaves_no_garbage()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, 200, setUp: static list => (list.IsLoopable, list.FixedColliderSize) = (true, new(90)));
        foreach (var item in tray.List.ScrollData!.ComponentList) Objects.DestroyNow(item.ToBeDisplayed!.Get<BoxCollider>());           // switched on, one costs the physics a little
        tray.Notes.IsDeaf = true;
        tray.List.ScrollLoop(1000, upward: true);
        play.Step(2000);                                     // every item once
        Assert.Equal(0, Play.AllocatedBytes(() => play.Step(60)));
    }

    [Theory, InlineData(false, "a c b d"), InlineData(true, "b a c d")]
    public void An_item_that_is_put_elsewhere_stays_in_the_list(bool isBefore, string order)
    {
        using var play = new Play();
        var data = Objects.New("Items").Add<ScrollData>();
        foreach (var name in (string[])["d", "b", "a", "c"]) Objects.New(name, data.Transform).Add<ScrollDataItem>().ItemID = name;
        data.Initialization(true);
        Assert.Equal("a b c d", string.Join(" ", data.ComponentList.Select(static item => item.ItemID)));
        var b = data.GetScrollDataItemItemByItemID("b");
        if (isBefore) data.InsertBefore(b, data.GetScrollDataItemItemByItemID("a"));
        else data.InsertAfter(b, data.GetScrollDataItemItemByItemID("c"));
        Assert.Equal(order, string.Join(" ", data.ComponentList.Select(static item => item.ItemID)));
    }

    [Theory, InlineData(0, "down fire"), InlineData(-40, "down up")]
    public void A_button_within_an_item_works_until_the_list_moves(float way, string heard)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: static list => list.DetectButtonsInItemContainer = true);
        tray.List.ScrollData!.ComponentList[2].ToBeDisplayed!.Add<UIButton>();
        tray.List.SnapToItem(0);                             // the list finds the button when it shows the item
        play.Step();
        var ears = Objects.New("Ears").Add<Ears>();
        tray.List.RegisterObserver(ears);
        if (way == 0) play.Hand.Tap(tray.Point(0));
        else tray.Swipe(0, way);
        Assert.Equal(heard, string.Join(' ', ears.Heard.Distinct()));
    }

    private sealed class Ears : ItemManager
    {
        public readonly List<string> Heard = [];

        protected override void OnButtonDown(UIButton button)
        {
            base.OnButtonDown(button);
            Heard.Add("down");
        }

        protected override void OnButtonUp(UIButton button)
        {
            base.OnButtonUp(button);
            Heard.Add("up");
        }

        protected override void OnButtonFire(UIButton button) => Heard.Add("fire");
    }

    [Theory, InlineData(3, "2 0 1 @-147.5"), InlineData(4, "3 0 1 2 @-118"), InlineData(5, "3 4 0 1 2 @-196.7")]
    public void A_short_list_without_ends_shows_all_its_items(int items, string view)
    {
        using var play = new Play();
        Assert.Equal(view, new Tray<ScrollItemController>(play, items, setUp: static list => (list.IsLoopable, list.FirstItemAtBegin) = (true, false)).View());
    }

    [Fact]
    public void A_full_spin_ends_where_it_began()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: static list => (list.ScrollBehaviourType, list.IsLoopable) = (ScrollItemBehaviour.Momentum, true));
        tray.List.Scroll360Momentum();
        play.StepFor(0.3f);
        Assert.NotEqual("0 1 2 3 4", tray.View()[..9]);
        tray.Rest();
        Assert.Equal(-195, tray.PlaceOf(0) ?? float.NaN, 2f);
    }

    [Theory, InlineData(typeof(BoxCollider)), InlineData(typeof(SphereCollider))]
    public void An_item_may_say_by_a_collider_how_much_room_it_takes(Type shape)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play);
        foreach (var item in tray.List.ScrollData!.ComponentList)
        {
            item.ItemCollider = (Collider)item.ToBeDisplayed!.Add(shape);
            if (item.ItemCollider is BoxCollider box) box.Size = new(40);
            if (item.ItemCollider is SphereCollider ball) ball.Radius = 20;
        }
        tray.List.ResetScrollController();
        Assert.Equal((-220f, -170f, true), (tray.PlaceOf(0), tray.PlaceOf(1), tray.List.IsScrollable));
    }
}
