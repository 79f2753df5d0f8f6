using Kestry.Tagging;
using Kestry.Vellox.Cameras;

namespace Kestry.Vellox.Cutscenes;

/// <summary>Checks whether a point in the stage is on the screen, and converts it to UI coordinates.</summary>
public static class ScreenVisibility
{
    /// <summary>
    /// Maximum distance on the screen between the position of an NPC and the outermost parts of its body, as a fraction
    /// of the screen size.
    /// </summary>
    private const float Margin = 0.12f;

    private static readonly TaggedComponentLocator s_locator = new();

    private static Camera? StageCamera => s_locator.GetNearest<Camera>(CameraTags.StageCamera, Vector3.Zero);

    public static bool IsVisible(Vector3 point) => IsWithin(point, Margin);
    /// <summary>True if an NPC that stands at this point would be completely on the screen.</summary>
    public static bool IsFullyVisible(Vector3 point) => IsWithin(point, -Margin);

    private static bool IsWithin(Vector3 point, float margin)
    {
        if (StageCamera?.WorldToViewport(point) is not { Z: > 0 } position) return false;
        float maxOffset = 0.5f + margin;
        return Math.Abs(position.X - 0.5f) < maxOffset && Math.Abs(position.Y - 0.5f) < maxOffset;
    }

    /// <summary>
    /// Converts a point in the stage to UI coordinates, for images that fly to this point or away from it.
    /// </summary>
    /// <param name="parent">
    /// Parent of the UI image that is to be placed at the point. The returned position is relative to this parent.
    /// </param>
    public static Vector3 ToUIPosition(Vector3 point, Transform parent)
    {
        if (StageCamera is not { } stageCamera) return Vector3.Zero;
        var position = stageCamera.WorldToScreen(point) with { Z = 0 };
        if (parent.Object.InParents<Canvas>()?.Root is { Mode: not RenderMode.ScreenOverlay, Camera: { } camera })
            position = camera.ScreenToWorld(position);
        return parent.ToLocal(position) with { Z = 0 };
    }
}
