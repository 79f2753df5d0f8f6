using Kestry.TouchInput;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>The touches that began on a UI element and have not left it since. Such a touch can't drop an object on this element.</summary>
/// <remarks>
/// If the touch has dragged a prop out of a tray, the prop is placed in the centre of the screen, not under the finger.
/// While the panel with the element is hidden or sliding in, touches are compared with the position that the element will have when the panel is open.
/// </remarks>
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
