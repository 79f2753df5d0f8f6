using Kestry.TouchInput;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>
/// Contains the touches that began over a part of a panel, such as a drop zone, and have not left its area yet. Such a touch can't drop an object there, and a
/// prop from a tray is not placed at its position. The area is calculated as if the panel were shown, even if it is still hidden or sliding in.
/// </summary>
internal sealed class EarlyTouches
{
    private readonly HashSet<int> _fingerIds = [];

    public bool Contains(int fingerId) => _fingerIds.Contains(fingerId);

    /// <summary>Has to be called for each event of every touch.</summary>
    public void Follow(TouchEvent touch, Component part)
    {
        if (part.Object.InParents<KUIPanel>()?.CoversWhenShown(touch.Position, (LayoutRect)part.Transform) != true) _fingerIds.Remove(touch.FingerId);
        else if (touch.Phase == TouchPhase.Began) _fingerIds.Add(touch.FingerId);
    }
}
