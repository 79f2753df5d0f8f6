using Kestry.Core;
using Kestry.Hardware;

namespace Kestry.UI;

/// <summary>Keeps a rectangle off the parts of the screen that a camera or a round corner hides.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public class SafeAreaPadding : Component
{
    protected override void OnWake()
    {
        if (Transform is LayoutRect rect) ApplySafeArea(rect);
    }

    public static void ApplySafeArea(LayoutRect rect)
    {
        if (CoreServices.Get<IHardwareService>()?.GetDevice<IDisplay>(0) is not { } display) return;
        var screen = Display.Main.RenderingSize;
        rect.AnchorMin = display.SafeArea.Min / screen;
        rect.AnchorMax = display.SafeArea.Max / screen;
    }
}
