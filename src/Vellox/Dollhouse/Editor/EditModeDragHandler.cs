using Kestry.TouchInput;
using Kestry.UI;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>Tracks the touch that drags an item out of a tray. This object covers the trays, but lets all touches through.</summary>
/// <remarks>
/// Touches are handled before UI events. So the touch may already have ended when <see cref="Follow"/> is called. Use <see cref="IsFollowing"/> to check this.
/// </remarks>
public sealed class EditModeDragHandler : Component, ITouchable
{
    private const double MinRestSeconds = 1.5;
    /// <summary>As a fraction of the screen height. A resting hand also moves a little.</summary>
    private const float MaxRestMovement = 0.04f;

    private static readonly int _floorMask = Layers.Mask(["Terrain"]);

    private TouchableComponent? _touchComponent;
    private readonly EarlyTouches _earlyTouches = new();
    private int? _fingerId;
    private (Vector2 Position, double Time) _pickUp;

    /// <summary>The latest event of the tracked touch. Still available after its end.</summary>
    public TouchEvent LastTouchEvent { get; private set; }
    public bool IsFollowing => _fingerId is not null;
    /// <summary>True once the tracked touch has been outside the trays. Until then, the prop is not placed at the position of the touch.</summary>
    public bool HasLeftTrays => !_earlyTouches.Contains(LastTouchEvent.FingerId);

    protected override void OnEnabled()
    {
        _touchComponent ??= new(this, swallowsTouches: false);
        _touchComponent.RegisterTouchComponent(TouchPriority.Interface4);
        _touchComponent.TouchHandler.HandleMultipleTouch = true;
        TouchManager.Instance.OnTouchBegan += ReleaseRestingFingers;
    }

    protected override void OnDisabled()
    {
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.OnTouchBegan -= ReleaseRestingFingers;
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
        _pickUp = (e.Position, Clock.UnscaledTime);
    }

    /// <summary>Returns whether a finger has stayed on the spot where it picked something up some seconds ago.</summary>
    internal static bool IsResting(Vector2 start, Vector2 position, double seconds) =>
        seconds >= MinRestSeconds && Vector2.Distance(start, position) < MaxRestMovement * Display.Main.RenderingSize.Y;

    /// <summary>
    /// Called when another finger touches the screen. A hand that rests on a tray or on a prop seems to hold an item, and the trays would stay hidden. So this
    /// item is released.
    /// </summary>
    private void ReleaseRestingFingers(TouchEvent touch)
    {
        if (IsFollowing && !HasLeftTrays && IsResting(_pickUp.Position, LastTouchEvent.Position, Clock.UnscaledTime - _pickUp.Time)) (_fingerId, LastTouchEvent) = (null, LastTouchEvent with { Phase = TouchPhase.Canceled });
        foreach (var prop in Objects.FindActive<EditModeProp>()) prop.PutDownIfResting();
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
