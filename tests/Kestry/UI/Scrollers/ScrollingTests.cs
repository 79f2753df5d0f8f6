using Kestry.UI.Components;
using Kestry.UI.Scrollers;

namespace Kestry.Tests.Touch.Scrolling;

public sealed class ScrollingTests
{
    /// <summary>
    /// The parameters are a movement of the list, and the items that are visible afterwards, with the position of the
    /// first one.
    /// </summary>
    [Theory]
    [InlineData("no movement", "0 1 2 3 4 @-195")]
    [InlineData("unsteady touch", "0 1 2 3 4 @-195")]
    [InlineData("drag beyond the beginning", "0 1 2 3 4 @-195")]
    [InlineData("drag by two items", "2 3 4 5 6 @-195")]
    [InlineData("drag by two items and back", "0 1 2 3 4 @-195")]
    [InlineData("drag to the end", "15 16 17 18 19 @-205")]
    [InlineData("drag beyond the end and back by one item", "14 15 16 17 18 @-205")]
    [InlineData("drag sideways", "0 1 2 3 4 @-195")]
    [InlineData("scroll to an item", "8 9 10 11 12 @-200")]
    [InlineData("scroll to an item in long frames", "8 9 10 11 12 @-200")]
    [InlineData("scroll to an item after the centre has moved", "1 2 3 4 5 @-195")]
    [InlineData("snap to an item", "12 13 14 15 16 @-195")]
    [InlineData("snap to an item and scroll to another one", "8 9 10 11 12 @-200")]
    public void List_shows_the_right_items_after_each_movement(string movement, string view)
    {
        foreach (bool isVertical in (bool[])[false, true])
        {
            using var play = new Play();
            var tray = new Tray<ScrollItemController>(play, isVertical: isVertical);
            switch (movement)
            {
                case "unsteady touch": tray.Swipe(0, 8); break;
                case "drag beyond the beginning": tray.Swipe(0, 60); break;
                case "drag by two items": tray.Swipe(100, -100); break;
                case "drag by two items and back":
                    play.Hand.Drag(tray.Point(100), tray.Point(-100));
                    play.Hand.Move(tray.Point(100));
                    play.Hand.Lift();
                    break;
                case "drag to the end":
                    for (int i = 0; i < 8; i++) tray.Swipe(200, -200);
                    break;
                case "drag beyond the end and back by one item":
                    for (int i = 0; i < 8; i++) tray.Swipe(200, -200);
                    play.Hand.Drag(tray.Point(0), tray.Point(-200));
                    play.Hand.Drag(tray.Point(-200), tray.Point(-100));
                    play.Hand.Lift();
                    break;
                case "drag sideways":
                    play.Hand.Drag(tray.Point(0), tray.Point(-40, 50));
                    play.Hand.Lift();
                    break;
                case "scroll to an item":
                    tray.List.ScrollTo(1136, "10", true, false);
                    tray.WaitUntilStopped();
                    break;
                case "scroll to an item in long frames":
                    tray.List.ScrollTo(1136, "10", true, false);
                    play.Step(10, 1 / 2f);
                    Assert.False(tray.List.IsScrolling);
                    break;
                case "scroll to an item after the centre has moved":
                    tray.List.CenterPoint!.Position = tray.Offset(-195);
                    tray.List.ScrollTo(1136, "1", true, false);
                    tray.WaitUntilStopped();
                    break;
                case "snap to an item": tray.List.SnapToItem("12"); break;
                case "snap to an item and scroll to another one":
                    tray.Swipe(100, -100);
                    tray.List.SnapToItem("12");
                    tray.List.ScrollTo(1136, "10", true, false);
                    tray.WaitUntilStopped();
                    break;
            }
            Assert.Equal((isVertical, view), (isVertical, tray.View()));
        }
    }

    /// <summary>The parameters are what a touch does, and which events the list raises.</summary>
    [Theory]
    [InlineData("taps", "tap2")]
    [InlineData("is unsteady", "tap2")]
    [InlineData("scrolls", "finished")]
    [InlineData("scrolls there and back", "finished")]
    [InlineData("scrolls beyond the end", "finished")]       // the list can't move any farther, but this is no tap either
    [InlineData("leaves the list sideways", "finished")]
    [InlineData("taps with several fingers", "tap2")]
    [InlineData("taps while the list is hidden", "")]
    public void List_distinguishes_taps_from_scrolling(string touch, string events)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play);
        switch (touch)
        {
            case "taps": play.Hand.Tap(tray.Point(0)); break;
            case "is unsteady": tray.Swipe(0, 9); break;
            case "taps while the list is hidden":
                play.Hand.Press(tray.Point(0));
                tray.List.Object.SetActive(false);
                play.Hand.Lift();
                break;
            case "scrolls": tray.Swipe(0, -30); break;
            case "scrolls there and back":
                play.Hand.Drag(tray.Point(0), tray.Point(-30));
                play.Hand.Move(tray.Point(0));
                play.Hand.Lift();
                Assert.Equal(-195, tray.PositionOf(0));
                break;
            case "scrolls beyond the end": tray.Swipe(0, 30); break;
            case "leaves the list sideways":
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
        Assert.Equal(events, tray.Recorder.TakeEvents());
    }

    /// <summary>
    /// After a swipe, the list always stops with an item at the centre, wherever the touch has ended.
    /// </summary>
    [Theory]
    [InlineData(0, 0, -45, 1, 1)]                            // a fast swipe to the next item
    [InlineData(0, 0, 45, 1, 0)]                             // a fast swipe beyond the first item
    [InlineData(5, 0, 45, 1, 4)]
    [InlineData(5, 0, -20, 20, 5)]                           // a slow swipe that is too short to reach the next item
    [InlineData(5, 0, -80, 80, 6)]                           // a slow swipe that is long enough to reach the next item
    [InlineData(19, 0, -45, 1, 19)]
    public void One_slide_list_moves_by_one_item_per_swipe(int from, float begin, float end, int frames, int to)
    {
        foreach (bool isVertical in (bool[])[false, true])
        {
            using var play = new Play();
            var tray = new Tray<ScrollItemController>(play, isVertical: isVertical, setUp: static list =>
            {
                list.ScrollBehaviourType = ScrollItemBehaviour.Oneslide;
                list.AreLimitItemsCentered = true;
                list.FirstItemAtBegin = false;
            });
            tray.List.ScrollTo(5000, from, true, false);
            tray.WaitUntilStopped();
            tray.Recorder.TakeEvents();
            tray.Swipe(begin, end, frames);
            tray.WaitUntilStopped();
            Assert.Equal((isVertical, 0f), (isVertical, MathF.Round(tray.PositionOf(to) ?? float.NaN)));
            Assert.EndsWith("finished", tray.Recorder.TakeEvents());
        }
    }

    /// <summary>The touch stops an automatic scroll, or scrolls the list and then leaves it sideways.</summary>
    [Theory]
    [InlineData(ScrollItemBehaviour.Standard, true, true)]
    [InlineData(ScrollItemBehaviour.Standard, false, false)]
    [InlineData(ScrollItemBehaviour.Momentum, true, true)]
    [InlineData(ScrollItemBehaviour.Oneslide, false, true)]  // always stops at an item
    public void List_that_was_interrupted_by_a_touch_snaps_to_an_item(
        ScrollItemBehaviour type, bool snapsToItems, bool isCentered)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: list =>
        {
            list.ScrollBehaviourType = type;
            (list.SnapItems, list.SnapSpeed) = (snapsToItems, 300);
            list.FirstItemAtBegin = false;
        });
        tray.List.ScrollTo(300, 10, true, false);
        play.StepFor(1.4f);
        play.Hand.Tap(tray.Point(0));
        AssertSnapped();
        play.Hand.Drag(tray.Point(0), tray.Point(-30));
        play.Hand.Move(tray.Point(-30, 100));
        play.Hand.Lift();
        AssertSnapped();

        void AssertSnapped()
        {
            tray.WaitUntilStopped();
            Assert.Equal(isCentered, tray.PositionOf(tray.List.GetSelectedComponentIndex()) == 0);
            Assert.EndsWith("finished", tray.Recorder.TakeEvents());
        }
    }

    /// <summary>A menu often closes when an item is chosen, even if its list is still moving.</summary>
    [Theory]
    [InlineData("hides the list", "4 5 6 7 8 @-200", "started tap6 finished")]
    [InlineData("stops the list", "4 5 6 7 8 @-200", "started tap6 finished")]
    [InlineData("returns to the first item", "0 1 2 3 4 @-195", "started tap6")]
    public void Tap_on_a_moving_list_can_change_the_list(string change, string view, string events)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: static list => list.SnapItems = true);
        var observer = Objects.New("Menu").Add<TapObserver>();
        observer.Tapped = () =>
        {
            if (change == "hides the list") tray.List.Object.SetActive(false);
            else if (change == "stops the list") tray.List.StopScroll();
            else tray.List.ResetScrollController();
        };
        tray.List.RegisterObserver(observer);
        tray.List.ScrollTo(300, 15, true, false);
        play.StepFor(1.43f);
        play.Hand.Tap(tray.Point(0));
        tray.List.Object.SetActive(true);
        play.Step();
        Assert.Equal((view, events), (tray.View(), tray.Recorder.TakeEvents()));
    }

    private sealed class TapObserver : ItemManager
    {
        public Action? Tapped { get; set; }
        protected override void OnItemTouchTap(ItemContainer container) => Tapped?.Invoke();
    }

    [Theory, InlineData(true, ""), InlineData(false, "tap")]
    public void List_with_momentum_keeps_scrolling_until_it_is_touched(bool ignoresTaps, string events)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, 200, setUp: list =>
        {
            list.ScrollBehaviourType = ScrollItemBehaviour.Momentum;
            list.Decceleration = 500;
            list.IgnoreTapOnScrollingMomentum = ignoresTaps;
        });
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
        var letters = tray.Recorder.TakeEvents().Where(char.IsLetter);
        Assert.Equal(events, string.Concat(letters).Replace("finished", "", StringComparison.Ordinal));

        tray.Swipe(200, -100);
        tray.WaitUntilStopped();
        Assert.Equal("finished", tray.Recorder.TakeEvents().Split(' ')[^1]);
    }

    [Theory]
    [InlineData(2, 8, 0)]                                    // moves four items backwards instead of six forwards
    [InlineData(8, 2, 0)]
    [InlineData(0, -1, 9)]
    public void Looping_list_takes_the_shorter_way_to_an_item(int from, int to, int passed)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, 10, setUp: static list =>
        {
            list.IsLoopable = true;
            list.NbItemContainer = 8;
            list.FirstItemAtBegin = false;
        });
        tray.List.SnapToItem(from);
        Assert.Equal(from, tray.List.CurrentDataItemIndex);
        tray.List.ScrollTo(600, to, scrollToClosest: true, ignoreCurrentIndex: false);
        var selected = new HashSet<int>();
        play.StepUntil(() =>
        {
            selected.Add(tray.List.GetSelectedComponentIndex());
            return !tray.List.IsScrolling;
        });
        Assert.Contains(passed, selected);
        Assert.Equal(0, tray.PositionOf((to + 10) % 10));
        Assert.DoesNotContain(5, selected);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void List_follows_the_touch_in_orthographic_and_perspective_views(bool isOrthographic)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play);
        var camera = Camera.Main!;
        (camera.Orthographic, camera.Far) = (isOrthographic, 2000);
        // At this distance, one pixel is one unit, as in the orthographic view.
        if (!isOrthographic) camera.Transform.Position = new(0, 0, -360 / MathF.Tan(15 * Maths.ToRadians));
        float before = tray.PositionOf(3)!.Value;
        play.Hand.Drag(tray.Point(100), tray.Point(-100));
        Assert.Equal(before - 200, tray.PositionOf(3)!.Value, 2f);
    }

    [Fact]
    public void Scrolling_starts_at_the_current_position_after_the_view_has_moved()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play);
        tray.List.Transform.Position = new(1000, 0, 0);
        tray.List.ScrollTo(600, 10, true, false);
        play.Step();
        Assert.Equal(1000 - 195 - 10, tray.PositionOf(0));
    }

    [Fact]
    public void Observer_of_the_selection_can_reset_the_list()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play);
        var observer = Objects.New("Guide").Add<ResettingObserver>();
        observer.List = tray.List;
        tray.List.RegisterObserver(observer);
        tray.List.ScrollTo(1136, 10, true, false);
        tray.WaitUntilStopped();
        Assert.Equal("0 1 2 3 4 @-195", tray.View());
        Assert.Equal(10, tray.List.ItemContainers.Count);
    }

    private sealed class ResettingObserver : ItemManager
    {
        public ScrollItemController? List { get; set; }
        protected override void OnScrollSelectItem(ScrollDataItem? item)
        {
            if (item?.ItemID == "5") List!.ResetScrollController();
        }
    }

    /// <summary>The observer reacts to the item that has snapped to the centre, or to the end of the touch.</summary>
    [Theory, InlineData(true), InlineData(false)]
    public void Observer_can_start_another_scroll_when_the_list_stops(bool reactsToSnap)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: static list => list.SnapItems = true);
        var observer = Objects.New("Next").Add<ScrollingObserver>();
        (observer.List, observer.ReactsToSnap) = (tray.List, reactsToSnap);
        tray.List.RegisterObserver(observer);
        tray.Swipe(100, -100);
        tray.WaitUntilStopped();
        Assert.Equal(0, tray.PositionOf(10));
        Assert.Equal("finished", tray.Recorder.TakeEvents().Split(' ')[^1]);
    }

    private sealed class ScrollingObserver : ItemManager
    {
        public ScrollItemController? List { get; set; }
        public bool ReactsToSnap { get; set; }

        protected override void OnItemSnap(ScrollDataItem? item) => ScrollOnce(ReactsToSnap);
        protected override void OnScrollTouchEnd(ScrollTouchController touch) => ScrollOnce(!ReactsToSnap);

        private void ScrollOnce(bool isExpected)
        {
            if (!isExpected || List is not { } list) return;
            List = null;
            list.ScrollTo(1136, 10, true, false);
        }
    }

    [Theory, InlineData(true, "0 1 2 @-147.5"), InlineData(false, "0 1 2 @-195")]              // evenly spaced with four gaps of 57.5, or with the usual gaps of 10
    public void Short_list_does_not_scroll(bool isEvenlySpaced, string view)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, 3, setUp: list =>
            list.EvenlySpaceNonScrollable = isEvenlySpaced);
        Assert.Equal(view, tray.View());
        tray.Swipe(0, -100);
        tray.List.SnapToItem(2);
        Assert.Equal(view, tray.View());
        Assert.Equal(3, tray.List.ItemContainers.Count);
    }

    [Theory, InlineData(12, true), InlineData(12, false), InlineData(40, true)]
    public void All_items_that_fit_into_the_view_are_visible(int items, bool areGapsFixed)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, items, setUp: list =>
        {
            list.FixedColliderSize = new(20);
            list.UseFixedSpacing = areGapsFixed;
        });
        Assert.StartsWith("0 1 2 3 4 5 6 7 8 9 10 11", tray.View());
    }

    /// <summary>
    /// The ends of a list can be attached to the edges of the screen, so the length of its view can change.
    /// </summary>
    [Fact]
    public void List_becomes_scrollable_when_its_view_shrinks()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, 4);
        tray.List.BeginClippingPoint!.Position = tray.Offset(-150);
        tray.List.EndClippingPoint!.Position = tray.Offset(150);
        play.Step(2);
        tray.Swipe(100, -100);
        Assert.Equal(95, tray.PositionOf(3));
    }

    /// <summary>
    /// For a while, the scale of the view is reduced or set to 0. With <paramref name="hasOwnParent"/>, only the part
    /// that contains the items is scaled.
    /// </summary>
    [Theory, InlineData(0, true, false), InlineData(0, false, false), InlineData(0.5f, true, false), InlineData(0.5f, false, false), InlineData(0, true, true), InlineData(0.5f, false, true)]
    public void List_keeps_its_layout_while_its_view_is_scaled(float scale, bool firstItemAtBegin, bool hasOwnParent)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: list =>
        {
            list.FirstItemAtBegin = firstItemAtBegin;
            if (!hasOwnParent) return;
            list.ItemContainersParent = Objects.New("Part", list.Transform);
            foreach (var end in (Transform[])[list.BeginClippingPoint!, list.EndClippingPoint!])
                end.SetParent(list.ItemContainersParent.Transform);
        });
        tray.Recorder.RecordsSelections = true;
        tray.Swipe(100, -100);
        play.Step(2);
        tray.Recorder.TakeEvents();
        var scaledObject = tray.List.BeginClippingPoint!.Parent!;
        var view = tray.View();
        var pitch = tray.PositionOf(4) - tray.PositionOf(3);
        scaledObject.LocalScale = new(scale, scale, 1);
        play.Step(3);
        Assert.Equal(pitch * scale, tray.PositionOf(4) - tray.PositionOf(3));
        scaledObject.LocalScale = Vector3.One;
        play.Step(3);
        Assert.Equal((view, ""), (tray.View(), tray.Recorder.TakeEvents()));
    }

    [Fact]
    public void List_filled_at_a_scale_of_zero_gets_the_normal_layout()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: static list => list.Transform.LocalScale = new(0, 0, 1));
        tray.List.Transform.ScaleTo(Vector3.One, 0.28f).Ease(Ease.OutBack);
        play.StepFor(0.5f);
        Assert.Equal("0 1 2 3 4 @-195", tray.View());
    }

    [Fact]
    public void Resizing_a_list_raises_no_event_if_the_selected_item_stays_the_same()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: static list => list.FirstItemAtBegin = false);
        tray.Recorder.RecordsSelections = true;
        tray.List.SnapToItem(15);
        tray.Recorder.TakeEvents();
        tray.List.BeginClippingPoint!.Position = tray.Offset(-350);
        tray.List.EndClippingPoint!.Position = tray.Offset(350);
        play.Step(3);
        Assert.Equal(("15", ""), (tray.List.GetSelectedComponent()?.ItemID, tray.Recorder.TakeEvents()));
    }

    /// <summary>Another list may already show the items, or show them later.</summary>
    [Theory]
    [InlineData("list"), InlineData("view"), InlineData("list, while another one shows its items")]
    public void Items_survive_the_destruction_of_their_list(string destroyed)
    {
        using var play = new Play();
        var manager = Objects.New("Held").Add<Kestry.UI.Scrollers.Draggable.DraggableItemContainerManager>();
        var tray = new Tray<Kestry.UI.Scrollers.Draggable.DraggableScrollItemController>(
            play, 8, setUp: list => list.ItemContainersManager = manager);
        // While an item is dragged out of the list, a copy takes its place there.
        play.Hand.Drag(tray.Point(0), tray.Point(0, 100));
        var data = tray.List.ScrollData!;
        if (destroyed == "view")
        {
            var page = Objects.New("Page");
            foreach (var part in (SceneObject[])[manager.Object, tray.List.Object])
                part.Transform.SetParent(page.Transform);
            Objects.Destroy(page);
        }
        else Objects.Destroy(tray.List.Object);
        var next = destroyed.EndsWith("items", StringComparison.Ordinal) ? new Tray<ScrollItemController>(play, 8) : null;
        if (next is not null) next.List.ScrollData = data;
        play.Step();
        foreach (var item in data.ComponentList)
        {
            Assert.Equal(next is not null, item.ToBeDisplayed!.ActiveInHierarchy);
            Assert.Equal(next is null ? 1 : 0, item.Transform.ChildCount);
        }
    }

    [Fact]
    public void Copied_list_detects_taps_like_the_original()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, 8);
        var page = Objects.New("Page");
        foreach (var part in (Component[])[tray.List, tray.List.ScrollData!]) part.Transform.SetParent(page.Transform);
        var copy = Objects.Copy(page);
        page.SetActive(false);
        var list = copy.InChildren<ScrollItemController>()!;
        list.ScrollData = copy.InChildren<ScrollData>();
        list.RegisterObserver(tray.Recorder);
        play.Step(2);
        for (int item = 0; item < 4; item++) play.Hand.Tap(tray.Point(item * 100 - 195));
        Assert.Equal("tap0 tap1 tap2 tap3", tray.Recorder.TakeEvents());
    }

    [Theory, InlineData("removed"), InlineData("destroyed"), InlineData("other object")]
    public void Removed_items_leave_no_objects_in_the_containers(string change)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play);
        var item = tray.List.ScrollData!.ComponentList[1];
        if (change == "other object") item.ToBeDisplayed = Objects.New("Another", item.Transform);
        if (change == "removed") tray.List.ScrollData.ComponentList.Remove(item);
        if (change == "destroyed") Objects.DestroyNow(item.Object);
        tray.List.ResetScrollController();
        play.Step();
        Assert.All(tray.List.ItemContainers, static holder => Assert.Single(holder.Transform.Children));
    }

    [Theory, InlineData(false, false), InlineData(true, false), InlineData(true, true)]
    public void List_can_lose_all_its_items_while_it_scrolls(bool isLoopable, bool isTouched)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: list =>
        {
            list.IsLoopable = isLoopable;
            (list.SnapItems, list.SnapSpeed) = (isTouched, 300);
        });
        tray.List.ScrollTo(1136, "10", true, false);
        play.Step(2);
        if (isTouched) play.Hand.Press(tray.Point(0));
        tray.List.ScrollData!.ComponentList.Clear();
        tray.List.AdjustNbItemContainer(-1);
        play.Hand.Lift();
        play.Step(2);
        Assert.Empty(tray.List.ItemContainers);
    }

    [Fact]
    public void Scrolling_allocates_nothing()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, 200, setUp: static list =>
        {
            list.IsLoopable = true;
            list.FixedColliderSize = new(90);
        });
        // Activating a collider allocates some memory in the physics engine.
        foreach (var item in tray.List.ScrollData!.ComponentList)
            Objects.DestroyNow(item.ToBeDisplayed!.Get<BoxCollider>());
        tray.Recorder.IsPaused = true;
        tray.List.ScrollLoop(1000, upward: true);
        play.Step(2000);                                     // long enough to show every item once
        Assert.Equal(0, Play.AllocatedBytes(() => play.Step(60)));
    }

    [Theory, InlineData(false, "a c b d"), InlineData(true, "b a c d")]
    public void Inserting_an_item_that_is_in_the_list_moves_it(bool isBefore, string order)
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
    public void Button_within_an_item_works_until_the_list_scrolls(float distance, string events)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: static list => list.DetectButtonsInItemContainer = true);
        tray.List.ScrollData!.ComponentList[2].ToBeDisplayed!.Add<UIButton>();
        tray.List.SnapToItem(0);                             // shows the new button, so that the list detects it
        play.Step();
        var recorder = Objects.New("Ears").Add<ButtonEventRecorder>();
        tray.List.RegisterObserver(recorder);
        if (distance == 0) play.Hand.Tap(tray.Point(0));
        else tray.Swipe(0, distance);
        Assert.Equal(events, string.Join(' ', recorder.Events.Distinct()));
    }

    private sealed class ButtonEventRecorder : ItemManager
    {
        public readonly List<string> Events = [];

        protected override void OnButtonDown(UIButton button)
        {
            base.OnButtonDown(button);
            Events.Add("down");
        }

        protected override void OnButtonUp(UIButton button)
        {
            base.OnButtonUp(button);
            Events.Add("up");
        }

        protected override void OnButtonFire(UIButton button) => Events.Add("fire");
    }

    [Theory, InlineData(3, "2 0 1 @-147.5"), InlineData(4, "3 0 1 2 @-118"), InlineData(5, "3 4 0 1 2 @-196.7")]
    public void Short_looping_list_shows_all_its_items(int items, string view)
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, items, setUp: static list =>
        {
            list.IsLoopable = true;
            list.FirstItemAtBegin = false;
        });
        Assert.Equal(view, tray.View());
    }

    [Fact]
    public void Scroll360Momentum_ends_where_it_began()
    {
        using var play = new Play();
        var tray = new Tray<ScrollItemController>(play, setUp: static list =>
        {
            list.ScrollBehaviourType = ScrollItemBehaviour.Momentum;
            list.IsLoopable = true;
        });
        tray.List.Scroll360Momentum();
        play.StepFor(0.3f);
        Assert.NotEqual("0 1 2 3 4", tray.View()[..9]);
        tray.WaitUntilStopped();
        Assert.Equal(-195, tray.PositionOf(0) ?? float.NaN, 2f);
    }

    [Theory, InlineData(typeof(BoxCollider)), InlineData(typeof(SphereCollider))]
    public void ItemCollider_determines_the_size_of_an_item(Type shape)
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
        Assert.Equal((-220f, -170f, true), (tray.PositionOf(0), tray.PositionOf(1), tray.List.IsScrollable));
    }
}
