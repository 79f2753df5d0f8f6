using Kestry.TouchInput;
using Kestry.UI;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>
/// Lies over the trays, lets each finger through, and follows the one that took something out of them. Touches are told before the event system, which
/// may pull out a thing for a finger that was lifted in the same frame: whether it is still there, this handler says, and nobody else.
/// </summary>
public sealed class EditModeDragHandler : Component, ITouchable
{
    private static readonly int _floor = Layers.Mask(["Terrain"]);

    private TouchableComponent? _touchComponent;
    private readonly EarlyTouches _early = new();
    private int? _finger;

    /// <summary>The last of the finger that is followed, or was.</summary>
    public TouchEvent LastTouchEvent { get; private set; }
    public bool IsFollowing => _finger is not null;
    /// <summary>Until it has been elsewhere than on the trays, it says nothing about where a thing belongs.</summary>
    public bool HasLeftTrays => !_early.Contains(LastTouchEvent.FingerId);

    protected override void OnEnabled()
    {
        _touchComponent ??= new(this, swallowsTouches: false);
        _touchComponent.RegisterTouchComponent(TouchPriority.Interface4);
        _touchComponent.TouchHandler.HandleMultipleTouch = true;
    }

    protected override void OnDisabled()
    {
        _finger = null;
        _touchComponent!.UnregisterTouchComponent();
    }

    protected override void OnRectChanged() => KUITouchBlocker.MatchSize(Get<BoxCollider>(), Transform as LayoutRect);

    /// <param name="e">Of the press that has taken something out.</param>
    public void Follow(PointerEvent e)
    {
        int finger = Math.Max(0, e.PointerId);
        _finger = _touchComponent!.TouchHandler.ClaimedTouches.ContainsKey(finger) ? finger : null;
        LastTouchEvent = new(finger, e.Position, e.Delta, Clock.Delta, 1, TouchPhase.Moved);
    }

    /// <summary>Which point of the room's floor a finger means. Null when it is beside that.</summary>
    public static Vector3? GetTouchWorldPosition(Vector2 touchPosition) =>
        Camera.Main is { } camera && Physics.Raycast(camera.ScreenRay(touchPosition), out var hit, mask: _floor) ? hit.Point : null;

    public bool OnTouchBegan(TouchEvent touch)
    {
        _early.Follow(touch, this);
        return true;
    }

    public void OnTouchMoved(TouchEvent touch)
    {
        _early.Follow(touch, this);
        if (touch.FingerId == _finger) LastTouchEvent = touch;
    }

    public void OnTouchEnded(TouchEvent touch)
    {
        OnTouchMoved(touch);
        if (touch.FingerId == _finger) _finger = null;
    }
}
