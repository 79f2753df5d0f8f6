namespace Engine;

/// <summary>Tweens for the pivot of a rectangle and the position of a scroll view.</summary>
public static class RectTweens
{
    public static Tween PivotTo(this LayoutRect rect, Vector2 to, float seconds) =>
        new ValueTween(rect, seconds, () => new(rect.Pivot, 0, 0), v => rect.Pivot = new(v.X, v.Y), new(to, 0, 0));

    /// <summary>
    /// Scrolls to a normalized position: (0, 0) is the lower left corner of the content, (1, 1) the upper right one.
    /// </summary>
    public static Tween ScrollTo(this ScrollRect scrollRect, Vector2 to, float seconds) =>
        new ValueTween(
            scrollRect,
            seconds,
            () => new(scrollRect.NormalizedPosition, 0, 0),
            v => scrollRect.NormalizedPosition = new(v.X, v.Y),
            new(to, 0, 0));
}
