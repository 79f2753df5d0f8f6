using Kestry.TouchInput;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>
/// Tracks touches that began in the area that a part of a panel covers when the panel is shown, and that have not left this area since. Such a touch has
/// not dragged anything there, and does not choose a position for a prop yet.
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
