using Kestry.TouchInput;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>
/// Tracks touches that began inside a part of a panel and have not left it since. What counts is the area that the part covers while the panel is shown, even
/// if the panel is hidden or still sliding in. Until such a touch has left this area, it can't drop an object there, and does not choose a position for a prop.
/// </summary>
internal sealed class EarlyTouches
{
    private readonly HashSet<int> _fingerIds = [];

    public bool Contains(int fingerId) => _fingerIds.Contains(fingerId);

    /// <summary>Call it for every event of every touch.</summary>
    public void Follow(TouchEvent touch, Component part)
    {
        if (part.Object.InParents<KUIPanel>()?.CoversWhenShown(touch.Position, (LayoutRect)part.Transform) != true) _fingerIds.Remove(touch.FingerId);
        else if (touch.Phase == TouchPhase.Began) _fingerIds.Add(touch.FingerId);
    }
}
