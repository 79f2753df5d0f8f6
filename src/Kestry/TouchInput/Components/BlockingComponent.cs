namespace Kestry.TouchInput;

/// <summary>Claims all touches on its object, and does nothing with them.</summary>
public sealed class BlockingComponent : BaseTouchComponent
{
    public BlockingComponent(object? owner)
        : base(owner, swallowsTouches: true, "The owner of a BlockingComponent must be a component.") =>
        TouchHandler.HandleMultipleTouch = true;

    public override bool FingerBegin(TouchEvent touch) => true;
    public override void FingerMove(TouchEvent touch) { }
    public override void FingerEnd(TouchEvent touch) { }
    public override void FingerCancel(TouchEvent touch) { }
}

/// <summary>
/// Claims all touches on the colliders of its object, so that they do not reach objects of lower priority, or objects
/// of the same priority behind it.
/// </summary>
public class TouchBlocker : Component
{
    [Authored] public TouchPriority Priority { get; set; } = TouchPriority.Interface6;

    public BlockingComponent? BlockingComponent { get; private set; }

    protected override void OnWake() => BaseTouchComponent.MakeCollidersTriggers(Object);

    protected override void OnStart()
    {
        BlockingComponent = new BlockingComponent(this);
        BlockingComponent.RegisterTouchComponent(Priority);
    }

    protected override void OnDestroyed()
    {
        BlockingComponent?.UnregisterTouchComponent();
        BlockingComponent = null;
    }
}
