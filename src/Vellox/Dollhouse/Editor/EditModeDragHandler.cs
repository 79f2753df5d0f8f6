using Kestry.TouchInput;
using Kestry.UI;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>
/// Tracks the touch that drags an item out of a tray. This object covers the trays, but lets all touches through.
/// </summary>
/// <remarks>
/// Touches are handled before UI events. So the touch may already have ended when <see cref="Follow"/> is called. Use
/// <see cref="IsFollowing"/> to check this.
/// </remarks>
public sealed class EditModeDragHandler : Component, ITouchable
{
    private static readonly int _floorMask = Layers.Mask(["Terrain"]);

    private TouchableComponent? _touchComponent;
    private readonly EarlyTouches _earlyTouches = new();
    private int? _fingerId;

    /// <summary>The latest event of the tracked touch. Still available after its end.</summary>
    public TouchEvent LastTouchEvent { get; private set; }
    public bool IsFollowing => _fingerId is not null;
    /// <summary>True once the tracked touch has been outside the trays.</summary>
    /// <remarks>Until then, the prop is not placed at the position of the touch.</remarks>
    public bool HasLeftTrays => !_earlyTouches.Contains(LastTouchEvent.FingerId);

    protected override void OnEnabled()
    {
        _touchComponent ??= new(this, swallowsTouches: false);
        _touchComponent.RegisterTouchComponent(TouchPriority.Interface4);
        _touchComponent.TouchHandler.HandleMultipleTouch = true;
    }

    protected override void OnDisabled()
    {
        _fingerId = null;
        _touchComponent!.UnregisterTouchComponent();
    }

    protected override void OnRectChanged() => KUITouchBlocker.MatchSize(Get<BoxCollider>(), Transform as LayoutRect);

    /// <param name="e">The touch event with which the player has dragged an item out of its tray.</param>
    public void Follow(PointerEvent e)
    {
        int fingerId = Math.Max(0, e.PointerId);
        _fingerId = _touchComponent!.TouchHandler.ClaimedTouches.ContainsKey(fingerId) ? fingerId : null;
        LastTouchEvent = new(fingerId, e.Position, e.Delta, Clock.Delta, 1, TouchPhase.Moved);
    }

    /// <summary>Acts as if a touch had just ended at this screen position.</summary>
    public void PointAt(Vector2 position)
    {
        _fingerId = null;
        LastTouchEvent = new(0, position, default, Clock.Delta, 1, TouchPhase.Ended);
    }

    /// <summary>Returns the point of the room's floor at this screen position, or null if there is none.</summary>
    public static Vector3? GetTouchWorldPosition(Vector2 touchPosition) =>
        Camera.Main is { } camera && Physics.Raycast(camera.ScreenRay(touchPosition), out var hit, mask: _floorMask) ? hit.Point : null;

    public bool OnTouchBegan(TouchEvent touch)
    {
        _earlyTouches.Follow(touch, this);
        return true;
    }

    public void OnTouchMoved(TouchEvent touch)
    {
        _earlyTouches.Follow(touch, this);
        if (touch.FingerId == _fingerId) LastTouchEvent = touch;
    }

    public void OnTouchEnded(TouchEvent touch)
    {
        OnTouchMoved(touch);
        if (touch.FingerId == _fingerId) _fingerId = null;
    }
}
