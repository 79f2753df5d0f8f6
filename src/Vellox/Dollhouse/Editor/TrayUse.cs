using Kestry.TouchInput;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>Decides whether the trays stay open for other hands while one hand is carrying something.</summary>
/// <remarks>
/// They are open if another hand has recently tapped them or moved over them. If they are hidden, a tap at their usual
/// position brings them back. A hand that only rests there doesn't count.
/// </remarks>
/// <param name="isCarrying">Returns whether anything is being carried. If not, the trays are open anyway.</param>
internal sealed class TrayUse(KUIPanel trays, Func<bool> isCarrying)
{
    // Seconds
    private const double MemoryTime = 30;                    // after the latest use by another hand

    /// <summary>Where and when each finger was put on the trays, or has last moved there.</summary>
    /// <remarks>The key is the ID of the finger. Fingers that have taken out an item are missing.</remarks>
    private readonly Dictionary<int, (Vector2 Position, double Time)> _fingers = [];
    private double _end;

    public bool KeepsTraysOpen => Clock.UnscaledTime < _end;

    public void Start()
    {
        TouchManager.Instance.OnTouchBegan += OnTouchBegan;
        TouchManager.Instance.OnTouchMoved += OnTouchMoved;
        TouchManager.Instance.OnTouchEnded += OnTouchEnded;
    }

    public void Stop()
    {
        if (TouchManager.IsInstanceNull) return;
        TouchManager.Instance.OnTouchBegan -= OnTouchBegan;
        TouchManager.Instance.OnTouchMoved -= OnTouchMoved;
        TouchManager.Instance.OnTouchEnded -= OnTouchEnded;
    }

    /// <summary>Has to be called when a finger has taken an item out of a tray.</summary>
    public void OnTakenOut(PointerEvent e)
    {
        _fingers.Remove(Math.Max(0, e.PointerId));
        RememberUse();
    }

    private void OnTouchBegan(TouchEvent touch)
    {
        if (trays.CoversWhenShown(touch.Position)) _fingers[touch.FingerId] = (touch.Position, Clock.UnscaledTime);
        else _fingers.Remove(touch.FingerId);
    }

    private void OnTouchMoved(TouchEvent touch)
    {
        if (!_fingers.TryGetValue(touch.FingerId, out var finger)) return;
        // A resting finger trembles.
        if (!TapLimits.HasDrifted(finger.Position, touch.Position)) return;
        _fingers[touch.FingerId] = (touch.Position, Clock.UnscaledTime);
        RememberUse();
    }

    private void OnTouchEnded(TouchEvent touch)
    {
        if (!_fingers.Remove(touch.FingerId, out var finger)) return;
        if (Clock.UnscaledTime < finger.Time + TapLimits.SlowDuration) RememberUse();
    }

    private void RememberUse()
    {
        if (isCarrying()) _end = Clock.UnscaledTime + MemoryTime;
    }
}
