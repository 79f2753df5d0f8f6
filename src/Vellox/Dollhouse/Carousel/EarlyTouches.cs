using Kestry.TouchInput;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>
/// Fingers that came down where a part of a panel lies once it is shown, and have not been elsewhere since. They have brought nothing there, and do
/// not say yet where a thing belongs.
/// </summary>
internal sealed class EarlyTouches
{
    private readonly HashSet<int> _fingers = [];

    public bool Contains(int finger) => _fingers.Contains(finger);

    /// <summary>To be told of each touch.</summary>
    public void Follow(TouchEvent touch, Component part)
    {
        if (part.Object.InParents<KUIPanel>()?.WillCover(touch.Position, (LayoutRect)part.Transform) != true) _fingers.Remove(touch.FingerId);
        else if (touch.Phase == TouchPhase.Began) _fingers.Add(touch.FingerId);
    }
}
