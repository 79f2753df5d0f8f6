using System.Xml.Linq;

namespace Kestry.Flow;

/// <summary>Settings in the flow graph that apply to all views.</summary>
/// <remarks>Depths are z coordinates: a smaller value is closer to the player.</remarks>
internal static class GraphSettings
{
    static GraphSettings()
    {
        Reset();
        Statics.Resetting += Reset;
    }

    /// <summary>If true, queued actions that can't run in the current view are dropped.</summary>
    public static bool ClearActionQueue { get; private set; }
    public static float LoadingDepth { get; private set; }
    /// <summary>
    /// The overlay that dims everything behind a popup is never farther from the player than this depth.
    /// </summary>
    public static float OverlayDepth { get; private set; }
    public static float PopupDepth { get; private set; }
    /// <summary>Added to the depth of a popup for each view below it.</summary>
    public static float PopupDepthOffset { get; private set; }
    /// <summary>
    /// Distance between the frontmost view and the dimming image behind it, unless <see cref="ViewNode.OverlayOffset"/>
    /// is set.
    /// </summary>
    public static float? OverlayOffset { get; private set; }

    /// <summary>Reads the settings from an element.</summary>
    /// <remarks>If an attribute is missing, its setting keeps the current value.</remarks>
    public static void Read(XElement root)
    {
        ClearActionQueue = root.Flag("clearActionQueue", ClearActionQueue);
        LoadingDepth = root.Number("loadingDepth", LoadingDepth);
        OverlayDepth = root.Number("overlayDepth", OverlayDepth);
        PopupDepth = root.Number("popupDepth", PopupDepth);
        PopupDepthOffset = root.Number("popupDepthOffset", PopupDepthOffset);
        if (root.Text("overlayOffset") is not null) OverlayOffset = root.Number("overlayOffset", 0);
    }

    private static void Reset()
    {
        ClearActionQueue = true;
        LoadingDepth = -75;
        OverlayDepth = -2.9f;
        PopupDepth = -3;
        PopupDepthOffset = -1;
        OverlayOffset = null;
    }
}
