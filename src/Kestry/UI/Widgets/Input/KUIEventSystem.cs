namespace Kestry.UI;

/// <summary>An event system whose drags begin after a length that fingers need, whatever screen they touch.</summary>
public class KUIEventSystem : EventSystem
{
    private const int UsualThreshold = 10;

    [Authored] private Canvas? _canvas = null;
    [Authored] private float _thresholdInches = 0.5f;

    /// <summary>Null selects nothing.</summary>
    public static void SetSelected(SceneObject? selected) => Current?.Select(selected);

    /// <summary>A length as the camera of a screen sees it.</summary>
    public static float InchesToPixels(float orthographicSize, float inches)
    {
        float dpi = Display.Main.Dpi, height = Display.Main.RenderingSize.Y;
        return height > 0 ? orthographicSize * inches / (height / dpi) : 0;
    }

    public void SetPhysicalDragThreshold(Canvas? canvas, float thresholdInches)
    {
        if (canvas == null || canvas.Camera is not { } camera) return;
        // Without a known density every touch would be a drag, and no button would ever hear of a tap.
        int pixels = (int)InchesToPixels(camera.OrthographicSize, thresholdInches);
        DragThreshold = pixels > 0 ? pixels : UsualThreshold;
    }

    protected override void OnStart()
    {
        base.OnStart();
        SetPhysicalDragThreshold(_canvas, _thresholdInches);
        if (Current is { } current) Log.Debug(current.Name);
    }
}
