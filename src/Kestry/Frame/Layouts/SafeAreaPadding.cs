namespace Kestry.UI;

/// <summary>Keeps a rectangle off the parts of the screen that a camera or a round corner hides.</summary>
public class SafeAreaPadding : Component
{
    protected override void OnWake()
    {
        if (Transform is LayoutRect rect) ApplySafeArea(rect);
    }

    public static void ApplySafeArea(LayoutRect rect)
    {
        throw new NotImplementedException("on its way");
    }
}
