namespace Engine;

/// <summary>Tweens of rectangles of the interface.</summary>
public static class RectTweens
{
    public static Tween PivotTo(this LayoutRect moved, Vector2 to, float seconds) =>
        new ValueTween(moved, seconds, () => new(moved.Pivot, 0, 0), v => moved.Pivot = new(v.X, v.Y), new(to, 0, 0));

    /// <summary>0 to 1 each way.</summary>
    public static Tween ScrollTo(this ScrollRect scrolled, Vector2 to, float seconds) =>
        new ValueTween(scrolled, seconds, () => new(scrolled.NormalizedPosition, 0, 0), v => scrolled.NormalizedPosition = new(v.X, v.Y), new(to, 0, 0));
}
