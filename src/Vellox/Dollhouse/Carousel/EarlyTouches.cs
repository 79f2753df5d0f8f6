using Kestry.TouchInput;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>
/// The touches that began on a UI element and have not left it since. Such a touch can't drop an object on this
/// element.
/// </summary>
/// <remarks>
/// Touches are compared with the position that the element has when its panel is open, even while the panel is hidden
/// or sliding in.
/// </remarks>
internal sealed class EarlyTouches
{
    private readonly HashSet<int> _fingerIds = [];

    public bool Contains(int fingerId) => _fingerIds.Contains(fingerId);

    /// <summary>Has to be called for each event of every touch.</summary>
    public void Follow(TouchEvent touch, Component part)
    {
        if (part.Object.InParents<KUIPanel>()?.CoversWhenShown(touch.Position, (LayoutRect)part.Transform) != true)
            _fingerIds.Remove(touch.FingerId);
        else if (touch.Phase == TouchPhase.Began)
            _fingerIds.Add(touch.FingerId);
    }
}
