using Kestry.Pausing;

namespace Kestry.UI.Scrollers.Behaviours;

/// <summary>
/// Moves the containers of a list: after a finger, or by itself to an item. The list as a whole has a place, which the containers follow; one that
/// leaves the view comes in again at the other end with another item. Upwards is where the content goes when later items come: up, or to the left.
/// </summary>
public class ScrollBehaviour(ScrollItemController controller)
{
    /// <summary>What is nearer than this is there.</summary>
    private const float Dust = 1e-3f;

    public ScrollItemController ScrollItemController { get; private set; } = controller;
    public double PreviousTime { get; protected set; }
    public double ScrollStartTime { get; protected set; }
    /// <summary>The place of the list as a whole.</summary>
    public Vector3 PreviousPosition { get; protected set; }
    /// <summary>The same before the finger's last move.</summary>
    public Vector3 ScrollStartPosition { get; protected set; }
    /// <summary>It moves by itself.</summary>
    public bool IsScrolling { get; protected set; }
    /// <summary>It has moved since it last was at rest: what touches an item now is no tap.</summary>
    public bool IsScrollControllerMoved { get; protected set; }
    public bool IsInitialized { get; private set; }
    public float ScrollVelocity { get; set; } = controller.ScrollVelocity;
    public int TopIndex { get; protected set; }
    public int BottomIndex { get; protected set; }
    public bool IsItemContainerTouched { get; protected set; }
    public bool IsItemContainerDragged { get; protected set; }
    public bool IsScrollLooping { get; protected set; }
    public bool IsWinthinDragAngle { get; protected set; }
    public float SnapSpeed { get; set => field = Math.Max(0, value); } = Math.Max(0, controller.SnapSpeed);
    public bool IgnoreScrollOnIndex { get; protected set; }
    public float CurrentVelocity { get; protected set; } = controller.ScrollVelocity;
    public int ScrollToIndex { get; protected set; }
    /// <summary>1 moves the content towards greater numbers of the world, -1 towards smaller ones.</summary>
    public float ScrollDirectionModifier { get; protected set; } = -1;
    public virtual bool IsScrollable { get; set; } = true;
    /// <summary>Stands still while the game is paused.</summary>
    public bool IsHandlingPauseManager { get; set; }

    public int ScrollDirection => (int)ScrollDirectionModifier;
    public virtual float Displacement => Clock.Delta * ScrollDirectionModifier * Math.Abs(CurrentVelocity);

    protected ScrollAxis Axis => ScrollItemController.Axis;
    /// <summary>1 upwards, -1 downwards.</summary>
    protected float Direction { get => ScrollDirectionModifier * Axis.Sign; set => ScrollDirectionModifier = value * Axis.Sign; }
    protected int ItemCount => ScrollItemController.ScrollData is { } data && data != null ? data.ComponentList.Count : 0;
    protected int SelectedItem => ScrollItemController.GetSelectedComponentIndex();
    protected float Middle => Axis.Along(ScrollItemController.CenterPoint!.Position);

    // ---- Life ----

    public virtual void Initialize(ScrollItemController controller)
    {
        if (IsInitialized) return;
        IsInitialized = true;
        ScrollItemController = controller;
        ResetScrollState();
        (TopIndex, BottomIndex) = (controller.GetTopIndex(), controller.GetBottomIndex());
    }

    /// <summary>After the containers were laid out anew.</summary>
    public virtual void ResetBounds() => (TopIndex, BottomIndex) = (0, ScrollItemController.ItemContainers.Count - 1);

    public virtual void ResetScrollState() =>
        IsItemContainerTouched = IsItemContainerDragged = IsScrolling = IsScrollControllerMoved = IsScrollLooping = IgnoreScrollOnIndex = false;

    public virtual void ResetScrollPreviousPosition(Vector3 position) => PreviousPosition = position with { Z = 0 };

    public virtual void Update()
    {
        if (IsScrolling && !(IsHandlingPauseManager && !PauseManager.IsInstanceNull && PauseManager.Instance.IsPaused)) Scroll();
    }

    // ---- A finger ----

    /// <summary>True takes the finger: there is something to scroll.</summary>
    public virtual bool OnScrollTouchStart(ScrollTouchController touch)
    {
        ResetScrollState();
        ScrollStartPosition = PreviousPosition = touch.DragPositionOffSet;
        ScrollItemController.Rebase(PreviousPosition);
        PreviousTime = ScrollStartTime = Clock.UnscaledTime;
        ScrollItemController.NotifyObservers(touch);
        return IsScrollable;
    }

    public virtual void OnScrollTouchMoved(ScrollTouchController touch)
    {
        IsWinthinDragAngle = false;
        var place = touch.DragPositionOffSet;
        if (IsScrollable && touch.TouchSubState != ScrollTouchSubStates.TouchFail)
        {
            float along = Axis.Along(place - PreviousPosition), across = Axis.Across(place - PreviousPosition);
            if (Math.Abs(across) < ScrollItemController.MaxScrollableAngleRatio * Math.Abs(along))
            {
                if (along > 0) MoveUpwards(place);
                else MoveDownwards(place);
                IsWinthinDragAngle = IsScrollControllerMoved = true;                           // also at an end, where nothing moves: it is no tap
            }
        }
        (ScrollStartPosition, ScrollStartTime) = (PreviousPosition, PreviousTime);
        (PreviousPosition, PreviousTime) = (place, Clock.UnscaledTime);
        ScrollItemController.FindSelectedComponent();
        if (IsScrollControllerMoved) ScrollItemController.NotifyObservers(touch);
    }

    public virtual void OnScrollTouchEnd(ScrollTouchController touch)
    {
        ScrollItemController.NotifyObservers(touch);
        if (!IsScrolling) ComeToRest();                          // or who was told sends the list elsewhere
    }

    /// <summary>Comes to rest, with the chosen item at the centre if that is wanted.</summary>
    public void ComeToRest()
    {
        if (SnapSpeed > 0 && ScrollItemController.SnapItems) ScrollOrFinish(SnapSpeed, SelectedItem);
        else OnScrollFinished();
    }

    /// <summary>An item that is there already ends the scroll at once.</summary>
    protected void ScrollOrFinish(float velocity, int index)
    {
        ScrollTo(velocity, index, true, false);
        if (!IsScrolling) OnScrollFinished();
    }

    public virtual void OnItemContainerTouchStart(ItemContainer container)
    {
        IsItemContainerTouched = true;
        ScrollItemController.NotifyObservers(container);
    }

    public virtual void OnItemContainerTouchMoved(ItemContainer container)
    {
        if (container.TouchSubState == ItemContainerTouchSubStates.TouchDrag) IsItemContainerDragged = true;
        ScrollItemController.NotifyObservers(container);
    }

    public virtual void OnItemContainerTouchEnd(ItemContainer container)
    {
        IsItemContainerTouched = IsItemContainerDragged = false;
        ScrollItemController.NotifyObservers(container);
    }

    // ---- By itself ----

    public virtual void ScrollTo(float velocity, int index, bool scrollToClosest, bool ignoreCurrentIndex)
    {
        if (!IsScrollable) return;
        int last = ItemCount - 1;
        bool isLoop = ScrollItemController.IsLoopable;
        ScrollToIndex = index < 0 ? isLoop ? last : 0 : index > last ? isLoop ? 0 : last : index;
        (IsScrollLooping, IsScrolling, IgnoreScrollOnIndex, CurrentVelocity) = (false, true, ignoreCurrentIndex, velocity);
        CheckScrollDirection(scrollToClosest);
        if (IsScrolling) ScrollItemController.Notify(ScrollItemNotifyState.ScrollStarted);
    }

    public virtual void ScrollLoop(float velocity, bool upward)
    {
        IsScrollLooping = IsScrolling = true;
        CurrentVelocity = Math.Abs(velocity);
        Direction = upward ? 1 : -1;
    }

    public virtual void StopScroll() => OnScrollFinished();

    protected virtual void CheckScrollDirection(bool scrollToClosest)
    {
        int from = SelectedItem, ahead = ScrollToIndex - from;
        if (ahead == 0)
        {
            float rest = Middle - ScrollItemController.AlongOf(ScrollItemController.SelectedIndex);
            if (Math.Abs(rest) <= Dust) IsScrolling = IgnoreScrollOnIndex;
            else Direction = Math.Sign(rest);
        }
        else if (!ScrollItemController.IsLoopable) Direction = Math.Sign(ahead);
        else if (!scrollToClosest) Direction = 1;
        else
        {
            int half = ItemCount / 2, distance = Math.Abs(ahead);
            if (ahead > 0) Direction = distance <= half ? 1 : -1;
            else if (distance < ItemCount - half) Direction = -1;
            else if (distance > half) Direction = 1;               // or it is as far either way, and goes on as it did
        }
    }

    /// <summary>Something to stop at.</summary>
    protected virtual bool HasGoal => !IsScrollLooping;

    /// <summary>In strides that no container can be lost in, and never past the goal, however long the frame was.</summary>
    protected virtual void Scroll()
    {
        float left = Math.Abs(Displacement), stride = ScrollItemController.ClippingDistance / 2;
        while (left > 0 && IsScrolling)
        {
            float goal = HasGoal && !IgnoreScrollOnIndex ? DistanceToGoal() : float.PositiveInfinity;
            float step = Math.Min(goal, stride > 0 ? Math.Min(left, stride) : left);
            MoveBy(step * Direction, upwards: Direction > 0);
            left = step >= goal ? 0 : left - step;
        }
        CheckScrollEnd();
    }

    /// <summary>Endless if the item is in no container yet, or lies behind.</summary>
    private float DistanceToGoal()
    {
        int container = Array.IndexOf(ScrollItemController.ScrollItemReferenceIndex, ScrollToIndex);
        float distance = container < 0 ? -1 : (Middle - ScrollItemController.AlongOf(container)) * Direction;
        return distance < -Dust ? float.PositiveInfinity : Math.Max(0, distance);
    }

    protected virtual void CheckScrollEnd()
    {
        ScrollItemController.FindSelectedComponent();
        if (IsScrolling && !IsScrollLooping)
        {
            if (SelectedItem != ScrollToIndex) IgnoreScrollOnIndex = false;                    // it has set out: the next time it stops there
            else if ((Middle - ScrollItemController.AlongOf(ScrollItemController.SelectedIndex)) * Direction <= Dust) IsScrolling = IgnoreScrollOnIndex;
        }
        if (!IsScrolling) OnScrollFinished();
    }

    protected virtual void OnScrollFinished()
    {
        ResetScrollState();
        if (ScrollItemController.SnapItems) SnapToSelectedComponent();
        if (!IsScrolling) ScrollItemController.Notify(ScrollItemNotifyState.ScrollFinished);
    }

    protected virtual void SnapToSelectedComponent()
    {
        if (SelectedItem < 0) return;
        float way = Middle - ScrollItemController.AlongOf(ScrollItemController.SelectedIndex);
        MoveBy(way, upwards: way > 0);
        ResetScrollState();                                  // it rests before anybody hears of it, and may be sent on
        OnSnapped();
    }

    protected virtual void OnSnapped() => ScrollItemController.Notify(ScrollItemNotifyState.ItemSnapped);

    // ---- Moving ----

    /// <param name="positionOffset">Where the list as a whole is to be.</param>
    /// <returns>False at the end of the list, where a scroll ends, too.</returns>
    public virtual bool MoveUpwards(Vector3 positionOffset) => Move(positionOffset, upwards: true);
    /// <inheritdoc cref="MoveUpwards"/>
    public virtual bool MoveDownwards(Vector3 positionOffset) => Move(positionOffset, upwards: false);

    /// <summary>From where it stands now: its page may have moved, and the list with it.</summary>
    private void MoveBy(float way, bool upwards)
    {
        ScrollItemController.Rebase(PreviousPosition);
        PreviousPosition = Axis.MoveTo(PreviousPosition, Axis.Along(PreviousPosition) + way);
        if (upwards) MoveUpwards(PreviousPosition);
        else MoveDownwards(PreviousPosition);
    }

    private bool Move(Vector3 positionOffset, bool upwards)
    {
        if (CanMove(positionOffset, upwards))
        {
            MoveItemContainersByPositionOffset(positionOffset);
            SwitchItemContainers(positionOffset, upwards);
            if (CanMove(positionOffset, upwards)) return true;
        }
        ResetScrollState();
        return false;
    }

    protected virtual void MoveItemContainersByPositionOffset(Vector3 positionOffset)
    {
        IsScrollControllerMoved = true;
        for (int i = 0; i < ScrollItemController.ItemContainers.Count; i++)
            MoveContainer(i, Axis.Along(positionOffset) + Axis.Along(ScrollItemController.ScrollItemContainersOffset[i]));
    }

    private void MoveContainer(int container, float along)
    {
        var there = ScrollItemController.ItemContainers[container].Transform;
        there.Position = Axis.MoveTo(there.Position, along);
    }

    /// <summary>Also pushes back what has gone past the end.</summary>
    protected virtual bool CanMove(Vector3 positionOffset, bool upwards) => CanMove(positionOffset, upwards, isCentered: false);

    /// <param name="isCentered">The last item stops at the centre, not at the edge.</param>
    protected bool CanMove(Vector3 positionOffset, bool upwards, bool isCentered)
    {
        var list = ScrollItemController;
        int outermost = upwards ? BottomIndex : TopIndex, way = upwards ? 1 : -1;
        if (list.IsLoopable) return true;
        if (!IsScrollable && !isCentered) return false;      // all of it is seen where it stands
        if (outermost < 0 || outermost >= list.ItemContainers.Count) return false;
        if (list.ScrollItemReferenceIndex[outermost] != (upwards ? ItemCount - 1 : 0)) return true;
        float over;
        if (isCentered) over = list.AlongOf(outermost) - Middle;
        else
        {
            var bounds = list.BoundsOf(outermost);
            var limit = upwards ? list.EndClippingPoint! : list.BeginClippingPoint!;
            over = Axis.Along(bounds.Center) - way * (Axis.LengthOf(bounds.Extents) + list.PaddingPerItem) - Axis.Along(limit.Position);
        }
        if (over * way < 0) return true;
        OffsetContainers(over, positionOffset);
        return false;
    }

    /// <summary>The finger may go on; the list follows as soon as it turns back.</summary>
    protected virtual void OffsetContainers(float offset, Vector3 containerOffset)
    {
        for (int i = 0; i < ScrollItemController.ItemContainers.Count; i++) MoveContainer(i, ScrollItemController.AlongOf(i) - offset);
        ScrollItemController.Rebase(containerOffset);
    }

    /// <summary>Containers that have left the view come in again at the other end.</summary>
    protected virtual void SwitchItemContainers(Vector3 positionOffset, bool upwards)
    {
        var list = ScrollItemController;
        int way = upwards ? 1 : -1;
        float edge = Axis.Along((upwards ? list.BeginClippingPoint! : list.EndClippingPoint!).Position);
        for (int pass = 0; pass < ItemCount; pass++)         // after a wide pull each may have to come in more than once
        {
            int leaving = upwards ? TopIndex : BottomIndex, last = upwards ? BottomIndex : TopIndex;
            // What stands just outside is missing at the other end of a short list without ends.
            if ((list.AlongOf(leaving) - edge) * way < Axis.LengthOf(list.BoundsOf(leaving).Extents) - Dust) return;
            int shown = list.ScrollItemReferenceIndex[last], next = upwards ? list.GetNextDataIndex(shown) : list.GetPreviousDataIndex(shown);
            if (!list.IsLoopable && (next - shown) * way <= 0) return;

            list.ScrollItemReferenceIndex[leaving] = next;
            list.UpdateContainerImage(leaving);
            var beside = list.BoundsOf(last);
            float away = Axis.LengthOf(beside.Extents) + Axis.LengthOf(list.BoundsOf(leaving).Extents) + list.PaddingPerItem;
            list.Place(leaving, Axis.Along(beside.Center) - way * away);
            list.ScrollItemContainersOffset[leaving] = Axis.MoveTo(list.ScrollItemContainersOffset[leaving], list.AlongOf(leaving) - Axis.Along(positionOffset));
            (TopIndex, BottomIndex) = upwards ? (list.GetNextIndex(leaving), leaving) : (leaving, list.GetPreviousIndex(leaving));
        }
    }
}
