using System.Xml.Linq;

namespace Kestry.Flow;

/// <summary>What the flow graph says about all screens. Depths are along z, where less is nearer to the player.</summary>
internal static class GraphSettings
{
    static GraphSettings()
    {
        Reset();
        Statics.Resetting += Reset;
    }

    /// <summary>Actions that still wait when a screen stands are dropped.</summary>
    public static bool ClearActionQueue { get; private set; }
    public static float LoadingDepth { get; private set; }
    /// <summary>The dimming comes no nearer.</summary>
    public static float OverlayDepth { get; private set; }
    public static float PopupDepth { get; private set; }
    /// <summary>For each screen that lies under a popup.</summary>
    public static float PopupDepthOffset { get; private set; }
    /// <summary>How far the dimming lies behind the screen on top, where its own node does not say it.</summary>
    public static float? OverlayOffset { get; private set; }

    /// <summary>What a document does not say stays as it was.</summary>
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
        (ClearActionQueue, LoadingDepth, OverlayDepth, PopupDepth, PopupDepthOffset, OverlayOffset) = (true, -75, -2.9f, -3, -1, null);
    }
}
