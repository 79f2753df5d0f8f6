using Kestry.Pausing;

namespace Kestry.UI.Scrollers.Behaviours;

/// <summary>
/// Moves the containers of a list. They follow a touch, or scroll to a certain item. A container that leaves the view
/// is reused at the other end.
/// </summary>
/// <remarks>
/// "Upwards" always means the direction in which the content moves to show later items: up in a vertical list, and to
/// the left in a horizontal one.
/// </remarks>
public class ScrollBehaviour(ScrollItemController controller)
{
    /// <summary>Distances up to this length count as 0. In world units.</summary>
    private const float Tolerance = 1e-3f;

    public ScrollItemController ScrollItemController { get; private set; } = controller;
    public double PreviousTime { get; protected set; }
    /// <summary>Time at which the list was at <see cref="ScrollStartPosition"/>.</summary>
    public double ScrollStartTime { get; protected set; }
    /// <summary>The position of the whole list, from which its next movement starts.</summary>
    public Vector3 PreviousPosition { get; protected set; }
    /// <summary>The position of the whole list before a touch last moved it.</summary>
    /// <remarks>Used to calculate the speed of the movement.</remarks>
    public Vector3 ScrollStartPosition { get; protected set; }
    /// <summary>Whether the list is moving automatically.</summary>
    public bool IsScrolling { get; protected set; }
    /// <summary>Whether the list has moved since it last came to rest.</summary>
    /// <remarks>If so, a touch on an item is not a tap.</remarks>
    public bool IsScrollControllerMoved { get; protected set; }
    /// <summary>Whether a touch has stopped automatic scrolling, and the list has not come to rest since.</summary>
    internal bool IsInterrupted { get; private set; }
    public bool IsInitialized { get; private set; }
    public float ScrollVelocity { get; set; } = controller.ScrollVelocity;
    /// <summary>Index of the first container in the row or column of containers.</summary>
    public int TopIndex { get; protected set; }
    /// <summary>Index of the last container in the row or column of containers.</summary>
    public int BottomIndex { get; protected set; }
    public bool IsItemContainerTouched { get; protected set; }
    public bool IsItemContainerDragged { get; protected set; }
    /// <summary>Whether the list scrolls without a target, until it is stopped.</summary>
    public bool IsScrollLooping { get; protected set; }
    /// <summary>
    /// Whether the last touch movement was roughly parallel to the scroll axis, so that it scrolled the list.
    /// </summary>
    public bool IsWinthinDragAngle { get; protected set; }
    public float SnapSpeed { get; set => field = Math.Max(0, value); } = Math.Max(0, controller.SnapSpeed);
    /// <summary>
    /// While this is true, the list scrolls past the item <see cref="ScrollToIndex"/> instead of stopping there.
    /// </summary>
    public bool IgnoreScrollOnIndex { get; protected set; }
    public float CurrentVelocity { get; protected set; } = controller.ScrollVelocity;
    public int ScrollToIndex { get; protected set; }
    /// <summary>
    /// The direction in which automatic scrolling moves the content: 1 towards larger world coordinates, -1 towards
    /// smaller ones.
    /// </summary>
    public float ScrollDirectionModifier { get; protected set; } = -1;
    public virtual bool IsScrollable { get; set; } = true;
    /// <summary>Whether automatic scrolling stops while the game is paused.</summary>
    public bool IsHandlingPauseManager { get; set; }

    public int ScrollDirection => (int)ScrollDirectionModifier;
    public virtual float Displacement => Clock.Delta * ScrollDirectionModifier * Math.Abs(CurrentVelocity);

    protected ScrollAxis Axis => ScrollItemController.Axis;
    /// <summary>1 for upwards, -1 for downwards.</summary>
    protected float Direction
    {
        get => ScrollDirectionModifier * Axis.Sign;
        set => ScrollDirectionModifier = value * Axis.Sign;
    }

    protected int ItemCount => ScrollItemController.ScrollData.OrNull() is { } data ? data.ComponentList.Count : 0;
    protected int SelectedItem => ScrollItemController.GetSelectedComponentIndex();
    protected float Middle => Axis.Along(ScrollItemController.CenterPoint!.Position);
    /// <summary>How far the list has to move until the selected item is at the centre.</summary>
    private float DistanceToSelected => Middle - ScrollItemController.AlongOf(ScrollItemController.SelectedIndex);

    // ---- Lifecycle ----

    public virtual void Initialize(ScrollItemController controller)
    {
        if (IsInitialized) return;
        IsInitialized = true;
        ScrollItemController = controller;
        ResetScrollState();
        (TopIndex, BottomIndex) = (controller.GetTopIndex(), controller.GetBottomIndex());
    }

    /// <summary>Resets the indices of the two outermost containers.</summary>
    /// <remarks>Called after each new layout, which places the containers in their order.</remarks>
    public virtual void ResetBounds() => (TopIndex, BottomIndex) = (0, ScrollItemController.ItemContainers.Count - 1);

    public virtual void ResetScrollState()
    {
        IsItemContainerTouched = IsItemContainerDragged = false;
        IsScrolling = IsInterrupted = IsScrollControllerMoved = IsScrollLooping = false;
        IgnoreScrollOnIndex = false;
    }

    public virtual void ResetScrollPreviousPosition(Vector3 position) => PreviousPosition = position with { Z = 0 };

    public virtual void Update()
    {
        bool isPaused = IsHandlingPauseManager && !PauseManager.IsInstanceNull && PauseManager.Instance.IsPaused;
        if (IsScrolling && !isPaused) Scroll();
    }

    // ---- Touches ----

    /// <summary>Returns true to claim the touch. The list claims it if it can scroll.</summary>
    public virtual bool OnScrollTouchStart(ScrollTouchController touch)
    {
        bool wasScrolling = IsScrolling;
        ResetScrollState();
        IsInterrupted = wasScrolling;
        ScrollStartPosition = PreviousPosition = touch.DragPositionOffSet;
        ScrollItemController.Rebase(PreviousPosition);
        PreviousTime = ScrollStartTime = Clock.UnscaledTime;
        ScrollItemController.NotifyObservers(touch);
        return IsScrollable;
    }

    public virtual void OnScrollTouchMoved(ScrollTouchController touch)
    {
        IsWinthinDragAngle = false;
        var position = touch.DragPositionOffSet;
        if (IsScrollable && touch.TouchSubState != ScrollTouchSubStates.TouchFail)
        {
            float along = Axis.Along(position - PreviousPosition), across = Axis.Across(position - PreviousPosition);
            if (Math.Abs(across) < ScrollItemController.MaxScrollableAngleRatio * Math.Abs(along))
            {
                if (along > 0) MoveUpwards(position);
                else MoveDownwards(position);
                // Set even if the list is at its end and can't move, because the drag must not count as a tap.
                IsWinthinDragAngle = IsScrollControllerMoved = true;
            }
        }
        (ScrollStartPosition, ScrollStartTime) = (PreviousPosition, PreviousTime);
        (PreviousPosition, PreviousTime) = (position, Clock.UnscaledTime);
        ScrollItemController.FindSelectedComponent();
        if (IsScrollControllerMoved) ScrollItemController.NotifyObservers(touch);
    }

    public virtual void OnScrollTouchEnd(ScrollTouchController touch)
    {
        ScrollItemController.NotifyObservers(touch);
        if (!IsScrolling) ComeToRest();                          // an observer may already have started another scroll
    }

    /// <summary>Ends the scroll. If the list snaps to its items, the selected one first moves to the centre.</summary>
    public virtual void ComeToRest()
    {
        if (SnapSpeed > 0 && ScrollItemController.SnapItems) ScrollOrFinish(SnapSpeed, SelectedItem);
        else OnScrollFinished();
    }

    /// <summary>Scrolls to an item, or ends the scroll if the item is at the centre already.</summary>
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

    // ---- Automatic scrolling ----

    /// <inheritdoc cref="ScrollItemController.ScrollTo(float, int, bool, bool)"/>
    public virtual void ScrollTo(float velocity, int index, bool scrollToClosest, bool ignoreCurrentIndex)
    {
        if (!IsScrollable || ItemCount == 0) return;
        int last = ItemCount - 1;
        bool isLoop = ScrollItemController.IsLoopable;
        ScrollToIndex = index;
        if (index < 0) ScrollToIndex = isLoop ? last : 0;
        else if (index > last) ScrollToIndex = isLoop ? 0 : last;
        IsScrollLooping = false;
        IsScrolling = true;
        IgnoreScrollOnIndex = ignoreCurrentIndex;
        CurrentVelocity = velocity;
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
        ScrollItemController.FindSelectedComponent();        // the centre may have moved since the last scroll
        int from = SelectedItem, difference = ScrollToIndex - from;
        if (difference == 0)
        {
            float remaining = DistanceToSelected;
            if (Math.Abs(remaining) <= Tolerance) IsScrolling = IgnoreScrollOnIndex;
            else Direction = Math.Sign(remaining);
        }
        else if (!ScrollItemController.IsLoopable) Direction = Math.Sign(difference);
        else if (!scrollToClosest) Direction = 1;
        else
        {
            int half = ItemCount / 2, distance = Math.Abs(difference);
            if (difference > 0) Direction = distance <= half ? 1 : -1;
            else if (distance < ItemCount - half) Direction = -1;
            else if (distance > half) Direction = 1;
            // If the target is equally far away in both directions, the current direction is kept.
        }
    }

    /// <summary>
    /// Whether the list is scrolling to a certain item, <see cref="ScrollToIndex"/>, and will stop there.
    /// </summary>
    protected virtual bool HasTarget => !IsScrollLooping;

    /// <summary>Moves the list by the distance for this frame, but never beyond its target.</summary>
    protected virtual void Scroll()
    {
        float remaining = Math.Abs(Displacement), maxStep = ScrollItemController.ClippingDistance / 2;
        // After a long frame, take several steps, so that each container is moved to the other end of the list in time.
        while (remaining > 0 && IsScrolling)
        {
            float targetDistance = HasTarget && !IgnoreScrollOnIndex ? GetDistanceToTarget() : float.PositiveInfinity;
            float step = Math.Min(targetDistance, maxStep > 0 ? Math.Min(remaining, maxStep) : remaining);
            MoveBy(step * Direction, upwards: Direction > 0);
            remaining = step >= targetDistance ? 0 : remaining - step;
        }
        CheckScrollEnd();
    }

    /// <summary>
    /// Returns the distance to the item <see cref="ScrollToIndex"/>. It is infinite if no container shows the item yet,
    /// or if the list is moving away from it.
    /// </summary>
    private float GetDistanceToTarget()
    {
        int container = Array.IndexOf(ScrollItemController.ScrollItemReferenceIndex, ScrollToIndex);
        float distance = container < 0 ? -1 : (Middle - ScrollItemController.AlongOf(container)) * Direction;
        return distance < -Tolerance ? float.PositiveInfinity : Math.Max(0, distance);
    }

    protected virtual void CheckScrollEnd()
    {
        ScrollItemController.FindSelectedComponent();
        if (IsScrolling && !IsScrollLooping)
        {
            // A full turn ends at the item where it began. So the list can stop there only after another item has been
            // selected.
            if (SelectedItem != ScrollToIndex) IgnoreScrollOnIndex = false;
            else if (DistanceToSelected * Direction <= Tolerance) IsScrolling = IgnoreScrollOnIndex;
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
        float distance = DistanceToSelected;
        MoveBy(distance, upwards: distance > 0);
        ResetScrollState();                                  // the observers of OnSnapped may start another scroll
        OnSnapped();
    }

    protected virtual void OnSnapped() => ScrollItemController.Notify(ScrollItemNotifyState.ItemSnapped);

    // ---- Movement ----

    /// <param name="listPosition">
    /// The new position of the list as a whole. Each container adds its own offset to this position.
    /// </param>
    /// <returns>False if the list has reached its end. This also ends the scroll.</returns>
    public virtual bool MoveUpwards(Vector3 listPosition) => Move(listPosition, upwards: true);
    /// <inheritdoc cref="MoveUpwards"/>
    public virtual bool MoveDownwards(Vector3 listPosition) => Move(listPosition, upwards: false);

    /// <summary>
    /// Moves the whole list by a distance. Starts from the current positions of the containers, because they may have
    /// moved together with their view.
    /// </summary>
    private void MoveBy(float distance, bool upwards)
    {
        ScrollItemController.Rebase(PreviousPosition);
        PreviousPosition = Axis.MoveTo(PreviousPosition, Axis.Along(PreviousPosition) + distance);
        if (upwards) MoveUpwards(PreviousPosition);
        else MoveDownwards(PreviousPosition);
    }

    private bool Move(Vector3 listPosition, bool upwards)
    {
        if (CanMove(listPosition, upwards))
        {
            MoveItemContainersByPositionOffset(listPosition);
            SwitchItemContainers(listPosition, upwards);
            if (CanMove(listPosition, upwards)) return true;
        }
        ResetScrollState();
        return false;
    }

    protected virtual void MoveItemContainersByPositionOffset(Vector3 listPosition)
    {
        IsScrollControllerMoved = true;
        for (int i = 0; i < ScrollItemController.ItemContainers.Count; i++)
            MoveContainer(i, Axis.Along(listPosition) + Axis.Along(ScrollItemController.ScrollItemContainersOffset[i]));
    }

    private void MoveContainer(int container, float along)
    {
        var transform = ScrollItemController.ItemContainers[container].Transform;
        transform.Position = Axis.MoveTo(transform.Position, along);
    }

    /// <summary>Returns false if the list has reached its end in this direction.</summary>
    /// <remarks>If it has moved beyond the end, also moves it back.</remarks>
    protected virtual bool CanMove(Vector3 listPosition, bool upwards) =>
        CanMove(listPosition, upwards, isCentered: false);

    /// <param name="isCentered">Whether the last item stops at the centre instead of the edge of the view.</param>
    protected bool CanMove(Vector3 listPosition, bool upwards, bool isCentered)
    {
        var list = ScrollItemController;
        int outermost = upwards ? BottomIndex : TopIndex, direction = upwards ? 1 : -1;
        if (list.IsLoopable) return true;
        if (!IsScrollable && !isCentered) return false;      // the list doesn't scroll if all items are visible
        if (outermost < 0 || outermost >= list.ItemContainers.Count) return false;
        if (list.ScrollItemReferenceIndex[outermost] != (upwards ? ItemCount - 1 : 0)) return true;
        float overshoot;
        if (isCentered) overshoot = list.AlongOf(outermost) - Middle;
        else
        {
            var bounds = list.BoundsOf(outermost);
            var limit = upwards ? list.EndClippingPoint! : list.BeginClippingPoint!;
            float halfLength = Axis.LengthOf(bounds.Extents) + list.PaddingPerItem;
            overshoot = Axis.Along(bounds.Center) - direction * halfLength - Axis.Along(limit.Position);
        }
        if (overshoot * direction < 0) return true;
        OffsetContainers(overshoot, listPosition);
        return false;
    }

    /// <summary>
    /// Moves the content of the list back if it was dragged beyond its end. The list then stays at its end until the
    /// touch moves in the opposite direction.
    /// </summary>
    protected virtual void OffsetContainers(float offset, Vector3 containerOffset)
    {
        for (int i = 0; i < ScrollItemController.ItemContainers.Count; i++)
            MoveContainer(i, ScrollItemController.AlongOf(i) - offset);
        ScrollItemController.Rebase(containerOffset);
    }

    /// <summary>Reuses containers that have left the view at one end for the next items at the other end.</summary>
    protected virtual void SwitchItemContainers(Vector3 listPosition, bool upwards)
    {
        var list = ScrollItemController;
        int direction = upwards ? 1 : -1;
        float edge = Axis.Along((upwards ? list.BeginClippingPoint! : list.EndClippingPoint!).Position);
        // After a long drag, a container may have to be reused several times.
        for (int pass = 0; pass < ItemCount; pass++)
        {
            int leaving = upwards ? TopIndex : BottomIndex, last = upwards ? BottomIndex : TopIndex;
            // Reuse a container as soon as it has left the view completely. In a short looping list, the other end may
            // need it immediately.
            float distanceFromEdge = (list.AlongOf(leaving) - edge) * direction;
            if (distanceFromEdge < Axis.LengthOf(list.BoundsOf(leaving).Extents) - Tolerance) return;
            int shown = list.ScrollItemReferenceIndex[last];
            int next = upwards ? list.GetNextDataIndex(shown) : list.GetPreviousDataIndex(shown);
            if (!list.IsLoopable && (next - shown) * direction <= 0) return;

            list.ScrollItemReferenceIndex[leaving] = next;
            list.UpdateContainerImage(leaving);
            var neighbour = list.BoundsOf(last);
            float ownHalf = Axis.LengthOf(list.BoundsOf(leaving).Extents);
            float distance = Axis.LengthOf(neighbour.Extents) + ownHalf + list.PaddingPerItem;
            list.Place(leaving, Axis.Along(neighbour.Center) - direction * distance);
            float offset = list.AlongOf(leaving) - Axis.Along(listPosition);
            list.ScrollItemContainersOffset[leaving] = Axis.MoveTo(list.ScrollItemContainersOffset[leaving], offset);
            TopIndex = upwards ? list.GetNextIndex(leaving) : leaving;
            BottomIndex = upwards ? leaving : list.GetPreviousIndex(leaving);
        }
    }
}
