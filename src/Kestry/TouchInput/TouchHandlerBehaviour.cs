namespace Kestry.TouchInput;

/// <summary>Makes an object touchable without code: scene files say which methods its touches call.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class TouchHandlerBehaviour : Component, ITouchHandler
{
    [Authored] private TouchHandler _handler = new();
    [Authored] private Listeners<TouchHandlerBehaviour, TouchEvent> _touchStarted = new();
    [Authored] private Listeners<TouchHandlerBehaviour, TouchEvent> _touchMoved = new();
    [Authored] private Listeners<TouchHandlerBehaviour, TouchEvent> _touchEnded = new();
    [Authored] private Listeners<TouchHandlerBehaviour, TouchEvent> _touchCancelled = new();

    public event Action<TouchHandlerBehaviour, TouchEvent>? TouchStarted;
    public event Action<TouchHandlerBehaviour, TouchEvent>? TouchMoved;
    public event Action<TouchHandlerBehaviour, TouchEvent>? TouchEnded;
    public event Action<TouchHandlerBehaviour, TouchEvent>? TouchCancelled;

    /// <summary>Returns true for touches that should be accepted. If null, all touches are accepted.</summary>
    public Predicate<TouchEvent>? Filter { get; set; }

    public SceneObject? Owner => IsMissing(this) ? null : Object;

    protected override void OnWake() => _handler.Delegate = this;
    protected override void OnEnabled() => TouchManager.Instance.AddTouchHandler(_handler);

    protected override void OnDisabled()
    {
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.RemoveTouchHandler(_handler);
    }

    public bool FingerBegin(TouchEvent touch)
    {
        if (Filter is { } accepts && !accepts(touch)) return false;
        _touchStarted.Invoke(this, touch);
        Guard.Raise(TouchStarted, this, touch);
        return true;
    }

    public void FingerMove(TouchEvent touch)
    {
        _touchMoved.Invoke(this, touch);
        Guard.Raise(TouchMoved, this, touch);
    }

    public void FingerEnd(TouchEvent touch)
    {
        _touchEnded.Invoke(this, touch);
        Guard.Raise(TouchEnded, this, touch);
    }

    public void FingerCancel(TouchEvent touch)
    {
        _touchCancelled.Invoke(this, touch);
        Guard.Raise(TouchCancelled, this, touch);
    }
}
