using Kestry.Tagging;
using Kestry.Vellox.Cameras;

namespace Kestry.Vellox.Cutscenes;

/// <summary>Checks whether a point in the stage is on the screen, and converts it to UI coordinates.</summary>
public static class ScreenVisibility
{
    private const float Margin = 0.12f;                     // how far an NPC may extend beyond the point where it stands, as a fraction of the screen

    private static readonly TaggedComponentLocator s_locator = new();

    private static Camera? StageCamera => s_locator.GetNearest<Camera>(CameraTags.StageCamera, Vector3.Zero);

    public static bool IsVisible(Vector3 point) => IsWithin(point, Margin);
    /// <summary>True if there is also space on the screen for an NPC that stands at this point.</summary>
    public static bool IsFullyVisible(Vector3 point) => IsWithin(point, -Margin);

    private static bool IsWithin(Vector3 point, float margin) =>
        StageCamera?.WorldToViewport(point) is { Z: > 0 } position && Math.Abs(position.X - 0.5f) < 0.5f + margin && Math.Abs(position.Y - 0.5f) < 0.5f + margin;

    /// <summary>Converts a point in the stage to UI coordinates, for images that fly to this point or away from it.</summary>
    /// <param name="parent">Parent of the image. The result is in its local space.</param>
    public static Vector3 ToUIPosition(Vector3 point, Transform parent)
    {
        if (StageCamera is not { } stageCamera) return Vector3.Zero;
        var position = stageCamera.WorldToScreen(point) with { Z = 0 };
        if (parent.Object.InParents<Canvas>()?.Root is { Mode: not RenderMode.ScreenOverlay, Camera: { } camera }) position = camera.ScreenToWorld(position);
        return parent.ToLocal(position) with { Z = 0 };
    }
}
