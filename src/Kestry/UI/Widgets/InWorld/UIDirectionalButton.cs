using Kestry.TouchInput;

namespace Kestry.UI.Components;

public enum UIButtonDirection { None, Left, Right }

/// <summary>
/// A touch area with a left and a right half. A touch presses the button of the half that it is on, and can slide from
/// one to the other.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public class UIDirectionalButton : BaseTouchable, ITouchable
{
    [Authored] public TouchPriority TouchPriority = TouchPriority.Critical;
    [Authored] public bool SwallowsTouches = true;
    [Authored] public bool UseMultiTouches = true;
    [Authored] public UIButton? ButtonLeft;
    [Authored] public UIButton? ButtonRight;

    private TouchableComponent? _touchableComponent;

    public UIButtonDirection CurrentDirection { get; private set; }

    protected override void OnStart()
    {
        _touchableComponent = new TouchableComponent(this, SwallowsTouches);
        _touchableComponent.TouchHandler.HandleMultipleTouch = UseMultiTouches;
        _touchableComponent.RegisterTouchComponent(TouchPriority);
    }

    /// <summary>A hidden button cannot be pressed, so its touches are cancelled.</summary>
    protected override void OnDisabled() => _touchableComponent?.TouchHandler.CancelAllTouches();

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        _touchableComponent?.UnregisterTouchComponent();
    }

    public virtual bool OnTouchBegan(TouchEvent touch)
    {
        UpdateDirection(touch);
        return true;
    }

    public virtual void OnTouchMoved(TouchEvent touch) => UpdateDirection(touch);

    public virtual void OnTouchEnded(TouchEvent touch)
    {
        if (CurrentDirection == UIButtonDirection.Right) ButtonRight!.OnButtonCancel();
        else if (CurrentDirection == UIButtonDirection.Left) ButtonLeft!.OnButtonCancel();
        CurrentDirection = UIButtonDirection.None;
        NotifyObservers(CurrentDirection);
    }

    private void UpdateDirection(TouchEvent touch)
    {
        if (_touchableComponent?.TouchHandler.PointUnder(touch) is { } point) UpdateDirection(point);
    }

    public void UpdateDirection(Vector3 point)
    {
        var bounds = Object.Need<Collider>().Bounds;
        var direction = point.X < bounds.Center.X ? UIButtonDirection.Left : UIButtonDirection.Right;
        if (!bounds.Contains(point.WithZ(bounds.Center.Z))) direction = UIButtonDirection.None;
        if (direction == CurrentDirection) return;
        Log.Info($"Dir: {direction}");
        if (direction == UIButtonDirection.Left) ButtonLeft!.OnButtonDown();
        else ButtonLeft!.OnButtonCancel();
        if (direction == UIButtonDirection.Right) ButtonRight!.OnButtonDown();
        else ButtonRight!.OnButtonCancel();
        CurrentDirection = direction;
        NotifyObservers(direction);
    }
}
