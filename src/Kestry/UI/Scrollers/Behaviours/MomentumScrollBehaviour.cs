namespace Kestry.UI.Scrollers.Behaviours;

/// <summary>Goes on after the finger has let go, and slows down until it rests.</summary>
public class MomentumScrollBehaviour(ScrollItemController controller) : ScrollBehaviour(controller)
{
    private bool _wasStoppedByTouch;

    public bool IsScrollingMomentum { get; protected set; }
    public float StartVelocity { get; protected set; }
    public float Decceleration { get; set; } = controller.Decceleration;
    /// <summary>Who stops the list with a tap has not meant the item.</summary>
    public bool IgnoreTapOnScrollingMomentum { get; set; } = controller.IgnoreTapOnScrollingMomentum;
    public float RemainingDistanceToAutoScroll { get; protected set; }
    public bool IsScrolling360 { get; protected set; }

    protected override bool HasGoal => !IsScrollingMomentum && base.HasGoal;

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

    /// <summary>As fast as the finger's last move.</summary>
    protected virtual void StartScrollMomentum(ScrollTouchController touch)
    {
        float way = Axis.Along(touch.DragPositionOffSet - ScrollStartPosition) * Axis.Sign;
        double time = Clock.UnscaledTime - ScrollStartTime;
        if (way != 0 && time > 0) ScrollAtMomemtumVelocity((float)(way / time));
    }

    /// <param name="momentumVelocity">Its sign is the way, in the world's numbers.</param>
    public void ScrollAtMomemtumVelocity(float momentumVelocity)
    {
        StartVelocity = CurrentVelocity = Math.Abs(momentumVelocity);
        IsScrollingMomentum = IsScrolling = true;
        ScrollDirectionModifier = momentumVelocity > 0 ? 1 : -1;
    }

    /// <summary>Spins so that it rests after the length of the whole list.</summary>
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
        bool isStop = _wasStoppedByTouch && IgnoreTapOnScrollingMomentum && container.TouchSubState == ItemContainerTouchSubStates.TouchTap;
        _wasStoppedByTouch = false;
        if (isStop || IsScrollingMomentum && IsScrollControllerMoved) IsItemContainerTouched = IsItemContainerDragged = false;
        else base.OnItemContainerTouchEnd(container);
    }

    protected override void CheckScrollEnd()
    {
        if (IsScrollingMomentum) Deccelerate();
        else base.CheckScrollEnd();
    }

    protected virtual void Deccelerate()
    {
        ScrollItemController.FindSelectedComponent();
        if (!IsScrollingMomentum) return;                    // who was told of the item sends the list elsewhere
        RemainingDistanceToAutoScroll = Math.Max(0, RemainingDistanceToAutoScroll - CurrentVelocity * Clock.Delta);
        if (IsScrolling360) CurrentVelocity = MathF.Sqrt(2 * RemainingDistanceToAutoScroll * Decceleration);
        CurrentVelocity -= Decceleration * Clock.Delta;
        if (CurrentVelocity > 0) return;
        CurrentVelocity = 0;
        IsScrollingMomentum = IsScrolling = IsScrolling360 = false;
        ComeToRest();
    }
}
