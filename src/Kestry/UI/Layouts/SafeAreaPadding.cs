using Kestry.Core;
using Kestry.Hardware;

namespace Kestry.UI;

/// <summary>Fits a rectangle to the display's safe area, which no camera notch or rounded corner hides.</summary>
/// <remarks>Not used by this app.</remarks>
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
