namespace Kestry.TouchInput;

/// <summary>Takes every finger and does nothing with it.</summary>
public sealed class BlockingComponent : BaseTouchComponent
{
    public BlockingComponent(object? owner) : base(owner, swallowsTouches: true, "What blocks touches must be a component.") => TouchHandler.HandleMultipleTouch = true;

    public override bool FingerBegin(TouchEvent touch) => true;
    public override void FingerMove(TouchEvent touch) { }
    public override void FingerEnd(TouchEvent touch) { }
    public override void FingerCancel(TouchEvent touch) { }
}

/// <summary>No finger gets through the colliders of its object.</summary>
public class TouchBlocker : Component
{
    [Authored] public TouchPriority Priority { get; set; } = TouchPriority.Interface6;

    public BlockingComponent? BlockingComponent { get; private set; }

    protected override void OnWake() => BaseTouchComponent.LetThingsThrough(Object);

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
