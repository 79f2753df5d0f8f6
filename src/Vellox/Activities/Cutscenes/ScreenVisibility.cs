using Kestry.Tagging;
using Kestry.Vellox.Cameras;

namespace Kestry.Vellox.Cutscenes;

/// <summary>Where the child sees something of the place, and whether at all.</summary>
public static class ScreenVisibility
{
    private const float Margin = 0.12f;                     // parts of the picture: somebody is wider than the point where they stand

    private static readonly TaggedComponentLocator s_locator = new();

    private static Camera? StageCamera => s_locator.GetNearest<Camera>(CameraTags.StageCamera, Vector3.Zero);

    public static bool IsVisible(Vector3 point) => IsWithin(point, Margin);
    /// <summary>With all that stands there.</summary>
    public static bool IsFullyVisible(Vector3 point) => IsWithin(point, -Margin);

    private static bool IsWithin(Vector3 point, float margin) =>
        StageCamera?.WorldToViewport(point) is { Z: > 0 } at && Math.Abs(at.X - 0.5f) < 0.5f + margin && Math.Abs(at.Y - 0.5f) < 0.5f + margin;

    /// <summary>For pictures on the screen that fly there or come from there.</summary>
    /// <param name="parent">In whose space the picture moves.</param>
    public static Vector3 ToUIPosition(Vector3 point, Transform parent)
    {
        if (StageCamera is not { } seenBy) return Vector3.Zero;
        var at = seenBy.WorldToScreen(point) with { Z = 0 };
        if (parent.Object.InParents<Canvas>()?.Root is { Mode: not RenderMode.ScreenOverlay, Camera: { } camera }) at = camera.ScreenToWorld(at);
        return parent.ToLocal(at) with { Z = 0 };
    }
}
