namespace Kestry.UI.Scrollers.Behaviours;

/// <summary>Goes on by one item with each swipe, and settles on the one where it is after anything less.</summary>
public class OneSlideScrollBehaviour(ScrollItemController controller) : ScrollBehaviour(controller)
{
    public const float MaxScrollThreshold = 0.5f, MinScrollThreshold = 0.01f;

    private Vector3 _beginPosition;

    public int StartContainerIndex { get; protected set; }
    public int StartItemIndex { get; protected set; }
    /// <summary>The first and the last item can be brought to the centre.</summary>
    public bool AreLimitItemsCentered { get; set; } = controller.AreLimitItemsCentered;
    /// <summary>From here on it is a swipe.</summary>
    public float VelocityThreshold { get; set; } = controller.VelocityThreshold;
    /// <summary>The part of an item's room that a slow finger has to cover.</summary>
    public float ScrollThreshold { get; set => field = value <= 0 ? MinScrollThreshold : Math.Min(value, MaxScrollThreshold); } = controller.ScrollThreshold;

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
        int goal = SelectedItem;
        if (ScrollItemController.SelectedIndex == StartContainerIndex && goal == StartItemIndex) goal += ItemsToGo(touch);
        if (!ScrollItemController.IsLoopable) goal = Math.Clamp(goal, 0, ItemCount - 1);
        ScrollOrFinish(ScrollVelocity, goal);
        ScrollItemController.NotifyObservers(touch);
    }

    private int ItemsToGo(ScrollTouchController touch)
    {
        double time = Clock.UnscaledTime - ScrollStartTime;
        float way = Axis.Along(touch.DragPositionOffSet - ScrollStartPosition);
        if (time > 0 && Math.Abs(way) / time >= VelocityThreshold) return Math.Sign(way);
        way = Axis.Along(touch.DragPositionOffSet - _beginPosition);
        return Math.Abs(way) > touch.Tolerance && Math.Abs(way) >= ScrollItemController.GetSelectedItemSpace() * ScrollThreshold ? Math.Sign(way) : 0;
    }

    public override void StopScroll()
    {
        if (SnapSpeed > 0 && ScrollItemController.SnapItems) ComeToRest();
        else base.StopScroll();
    }

    protected override bool CanMove(Vector3 positionOffset, bool upwards) => CanMove(positionOffset, upwards, AreLimitItemsCentered);
}
