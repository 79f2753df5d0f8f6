namespace Kestry.UI.Scrollers.Behaviours;

/// <summary>Scrolls by one item with each swipe.</summary>
/// <remarks>After any other movement, the list stops at the item that is closest to the centre.</remarks>
public class OneSlideScrollBehaviour(ScrollItemController controller) : ScrollBehaviour(controller)
{
    public const float MaxScrollThreshold = 0.5f, MinScrollThreshold = 0.01f;

    private Vector3 _beginPosition;

    public int StartContainerIndex { get; protected set; }
    public int StartItemIndex { get; protected set; }
    /// <summary>Whether the first and the last item can be moved to the centre.</summary>
    public bool AreLimitItemsCentered { get; set; } = controller.AreLimitItemsCentered;
    /// <summary>Minimum speed of a swipe, in world units per second.</summary>
    public float VelocityThreshold { get; set; } = controller.VelocityThreshold;
    /// <summary>
    /// A slow drag of at least this length moves the list to the next item. Given as a fraction of
    /// <see cref="ScrollItemController.GetSelectedItemSpace"/>.
    /// </summary>
    public float ScrollThreshold
    {
        get;
        set => field = value <= 0 ? MinScrollThreshold : Math.Min(value, MaxScrollThreshold);
    } = controller.ScrollThreshold;

    public override bool OnScrollTouchStart(ScrollTouchController touch)
    {
        StartItemIndex = SelectedItem;
        StartContainerIndex = ScrollItemController.SelectedIndex;
        _beginPosition = touch.DragPositionOffSet;
        return base.OnScrollTouchStart(touch);
    }

    public override void OnScrollTouchEnd(ScrollTouchController touch)
    {
        ScrollItemController.FindSelectedComponent();
        int target = SelectedItem;
        if (ScrollItemController.SelectedIndex == StartContainerIndex && target == StartItemIndex)
            target += GetSwipeStep(touch);
        if (!ScrollItemController.IsLoopable) target = Math.Clamp(target, 0, ItemCount - 1);
        ScrollOrFinish(ScrollVelocity, target);
        ScrollItemController.NotifyObservers(touch);
    }

    private int GetSwipeStep(ScrollTouchController touch)
    {
        double time = Clock.UnscaledTime - ScrollStartTime;
        float distance = Axis.Along(touch.DragPositionOffSet - ScrollStartPosition);
        if (time > 0 && Math.Abs(distance) / time >= VelocityThreshold) return Math.Sign(distance);
        distance = Axis.Along(touch.DragPositionOffSet - _beginPosition);
        float length = Math.Abs(distance);
        bool isDrag = length > touch.Tolerance;
        bool isSlide = isDrag && length >= ScrollItemController.GetSelectedItemSpace() * ScrollThreshold;
        return isSlide ? Math.Sign(distance) : 0;
    }

    /// <summary>Moves the selected item to the centre, even if the list doesn't snap to its items.</summary>
    public override void ComeToRest() => ScrollOrFinish(ScrollVelocity, SelectedItem);

    /// <summary>Unlike a touch, this can stop the list between two items if it doesn't snap to them.</summary>
    public override void StopScroll() => base.ComeToRest();

    protected override bool CanMove(Vector3 listPosition, bool upwards) =>
        CanMove(listPosition, upwards, AreLimitItemsCentered);
}
