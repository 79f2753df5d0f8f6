namespace Kestry.UI.Scrollers.Behaviours;

/// <summary>Continues to scroll after a touch has ended, and slows down until the list stops.</summary>
public class MomentumScrollBehaviour(ScrollItemController controller) : ScrollBehaviour(controller)
{
    private bool _wasStoppedByTouch;

    public bool IsScrollingMomentum { get; protected set; }
    public float StartVelocity { get; protected set; }
    /// <summary>In world units per second squared.</summary>
    public float Decceleration { get; set; } = controller.Decceleration;
    /// <summary>A tap can stop the list while it moves.</summary>
    /// <remarks>If true, such a tap does nothing else. If false, it also counts as a tap on the touched item.</remarks>
    public bool IgnoreTapOnScrollingMomentum { get; set; } = controller.IgnoreTapOnScrollingMomentum;
    /// <summary>How far <see cref="Scroll360"/> still has to scroll, in world units.</summary>
    public float RemainingDistanceToAutoScroll { get; protected set; }
    public bool IsScrolling360 { get; protected set; }

    protected override bool HasTarget => !IsScrollingMomentum && base.HasTarget;

    public override void ResetScrollState()
    {
        base.ResetScrollState();
        IsScrollingMomentum = IsScrolling360 = false;
        StartVelocity = RemainingDistanceToAutoScroll = 0;
    }

    public override bool OnScrollTouchStart(ScrollTouchController touch)
    {
        _wasStoppedByTouch = IsScrollingMomentum;
        return base.OnScrollTouchStart(touch);
    }

    public override void OnScrollTouchEnd(ScrollTouchController touch)
    {
        if (IsWinthinDragAngle) StartScrollMomentum(touch);
        if (!IsScrollingMomentum) ComeToRest();
        IsWinthinDragAngle = false;
        ScrollItemController.NotifyObservers(touch);
    }

    /// <summary>
    /// Keeps the list scrolling after a touch has ended, at first with the speed of the last touch movement.
    /// </summary>
    protected virtual void StartScrollMomentum(ScrollTouchController touch)
    {
        float distance = Axis.Along(touch.DragPositionOffSet - ScrollStartPosition) * Axis.Sign;
        double time = Clock.UnscaledTime - ScrollStartTime;
        if (distance != 0 && time > 0) ScrollAtMomemtumVelocity((float)(distance / time));
    }

    /// <param name="momentumVelocity">
    /// In world units per second. A positive value moves the content towards larger world coordinates.
    /// </param>
    public void ScrollAtMomemtumVelocity(float momentumVelocity)
    {
        StartVelocity = CurrentVelocity = Math.Abs(momentumVelocity);
        IsScrollingMomentum = IsScrolling = true;
        ScrollDirectionModifier = momentumVelocity > 0 ? 1 : -1;
    }

    /// <summary>Scrolls by the length of the whole list, and slows down to a stop there.</summary>
    public virtual void Scroll360()
    {
        if (!IsScrollable) return;
        RemainingDistanceToAutoScroll = ScrollItemController.CalculateScrollerDistance();
        ScrollDirectionModifier = 1;
        IsScrollingMomentum = IsScrolling = IsScrolling360 = true;
        CurrentVelocity = MathF.Sqrt(2 * RemainingDistanceToAutoScroll * Decceleration);
    }

    public override void ScrollTo(float velocity, int index, bool scrollToClosest, bool ignoreCurrentIndex)
    {
        if (IsScrollable) IsScrollingMomentum = IsScrolling360 = false;
        base.ScrollTo(velocity, index, scrollToClosest, ignoreCurrentIndex);
    }

    public override void OnItemContainerTouchEnd(ItemContainer container)
    {
        bool isTap = container.TouchSubState == ItemContainerTouchSubStates.TouchTap;
        bool isStop = _wasStoppedByTouch && IgnoreTapOnScrollingMomentum && isTap;
        _wasStoppedByTouch = false;
        if (isStop || IsScrollingMomentum && IsScrollControllerMoved)
            IsItemContainerTouched = IsItemContainerDragged = false;
        else
            base.OnItemContainerTouchEnd(container);
    }

    protected override void CheckScrollEnd()
    {
        if (IsScrollingMomentum) Deccelerate();
        else base.CheckScrollEnd();
    }

    protected virtual void Deccelerate()
    {
        ScrollItemController.FindSelectedComponent();
        if (!IsScrollingMomentum) return;                    // an observer of the selection has started another scroll
        RemainingDistanceToAutoScroll = Math.Max(0, RemainingDistanceToAutoScroll - CurrentVelocity * Clock.Delta);
        if (IsScrolling360) CurrentVelocity = MathF.Sqrt(2 * RemainingDistanceToAutoScroll * Decceleration);
        CurrentVelocity -= Decceleration * Clock.Delta;
        if (CurrentVelocity > 0) return;
        CurrentVelocity = 0;
        IsScrollingMomentum = IsScrolling = IsScrolling360 = false;
        ComeToRest();
    }
}
