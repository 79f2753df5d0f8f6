using Kestry.TouchInput;
using Kestry.UI;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>A touch that drags an item out of a tray.</summary>
public sealed class CarryingTouch
{
    /// <summary>The latest event of the touch. Still available after its end.</summary>
    public TouchEvent LastEvent { get; internal set; }
    public bool HasEnded { get; internal set; }
    /// <summary>True once the touch has been outside the trays.</summary>
    /// <remarks>Until then, the item is not placed at the position of the touch.</remarks>
    public bool HasLeftTrays { get; internal set; }
}

/// <summary>
/// Tracks the touches that drag items out of the trays. This object covers the trays, but lets all touches through.
/// </summary>
/// <remarks>
/// Touches are handled before UI events. So a touch may already have ended when <see cref="Follow"/> is called.
/// </remarks>
public sealed class EditModeDragHandler : Component, ITouchable
{
    private static readonly int s_floorMask = Layers.Mask(["Terrain"]);

    private readonly Dictionary<int, CarryingTouch> _carryingTouches = [];
    private TouchableComponent? _touchComponent;

    protected override void OnEnabled()
    {
        _touchComponent ??= new(this, swallowsTouches: false);
        _touchComponent.RegisterTouchComponent(TouchPriority.Interface4);
        _touchComponent.TouchHandler.HandleMultipleTouch = true;
    }

    protected override void OnDisabled()
    {
        foreach (var touch in _carryingTouches.Values) touch.HasEnded = true;
        _carryingTouches.Clear();
        _touchComponent!.UnregisterTouchComponent();
    }

    protected override void OnRectChanged() => KUITouchBlocker.MatchSize(Get<BoxCollider>(), Transform as LayoutRect);

    /// <param name="e">The touch event with which the player has dragged an item out of its tray.</param>
    public CarryingTouch Follow(PointerEvent e)
    {
        // If the finger only rests on a tile, the item returns to its tray when another hand plays.
        if (e.Dragging) Input.Hold(e.PointerId);
        int fingerId = Math.Max(0, e.PointerId);
        var touch = new CarryingTouch();
        Update(touch, new(fingerId, e.Position, e.Delta, Clock.Delta, 1, TouchPhase.Moved));
        if (_touchComponent!.TouchHandler.ClaimedTouches.ContainsKey(fingerId)) _carryingTouches[fingerId] = touch;
        else touch.HasEnded = true;
        return touch;
    }

    private void Update(CarryingTouch touch, TouchEvent e)
    {
        touch.LastEvent = e;
        // Compare with the position that the trays have when they are open. They may be sliding away under the finger.
        var panel = Object.InParents<KUIPanel>();
        touch.HasLeftTrays |= panel?.CoversWhenShown(e.Position, (LayoutRect)Transform) != true;
        // Another player may begin to play while this one stops to think.
        if (touch.HasLeftTrays) Input.Hold(e.FingerId);
    }

    /// <summary>Returns the point of the room's floor at this screen position, or null if there is none.</summary>
    public static Vector3? GetTouchWorldPosition(Vector2 touchPosition)
    {
        if (Camera.Main is not { } camera) return null;
        bool isOverFloor = Physics.Raycast(camera.ScreenRay(touchPosition), out var hit, mask: s_floorMask);
        return isOverFloor ? hit.Point : null;
    }

    public bool OnTouchBegan(TouchEvent touch) => true;

    public void OnTouchMoved(TouchEvent touch)
    {
        if (_carryingTouches.TryGetValue(touch.FingerId, out var carrying)) Update(carrying, touch);
    }

    public void OnTouchEnded(TouchEvent touch)
    {
        OnTouchMoved(touch);
        if (_carryingTouches.Remove(touch.FingerId, out var carrying)) carrying.HasEnded = true;
    }
}
