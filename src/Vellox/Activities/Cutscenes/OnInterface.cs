using Kestry.Tagging;
using Kestry.Vellox.Cameras;

namespace Kestry.Vellox.Cutscenes;

/// <summary>Where something of the place is seen, for pictures on the screen that fly there or come from there.</summary>
public static class OnInterface
{
    private static readonly TaggedComponentLocator s_locator = new();

    /// <param name="parent">In whose space the picture moves.</param>
    public static Vector3 PlaceOf(Vector3 point, Transform parent)
    {
        if (s_locator.GetNearest<Camera>(CameraTags.StageCamera, Vector3.Zero) is not { } seenBy) return Vector3.Zero;
        var at = seenBy.WorldToScreen(point) with { Z = 0 };
        if (parent.Object.InParents<Canvas>()?.Root is { Mode: not RenderMode.ScreenOverlay, Camera: { } camera }) at = camera.ScreenToWorld(at);
        return parent.ToLocal(at) with { Z = 0 };
    }
}
