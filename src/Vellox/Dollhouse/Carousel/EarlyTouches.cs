using Kestry.TouchInput;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>
/// Tracks the touches that began inside a certain part of a panel, until they leave the area of that part. As long as a touch is tracked, it can't drop an
/// object in this area, and does not choose a position for a prop. The area is the one that the part covers while the panel is shown, even if the panel is
/// still hidden or sliding in.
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
