using Kestry.TouchInput;

namespace Kestry.UI;

/// <summary>
/// An event system whose drag threshold suits fingers: a physical length, but at least a fraction of the screen's
/// height.
/// </summary>
public class KUIEventSystem : EventSystem
{
    private const int DefaultDragThreshold = 10;

    [Authored] private Canvas? _canvas = null;
    [Authored] private float _thresholdInches = 0.5f;

    /// <summary>Null clears the selection.</summary>
    public static void SetSelected(SceneObject? selected) => Current?.Select(selected);

    /// <summary>
    /// Converts a length on the display to world units, for a camera with the given orthographic size. Returns 0 if the
    /// display's density is unknown.
    /// </summary>
    /// <remarks>
    /// Despite the method's name, the result is not in pixels, and it is only half of the actual length.
    /// </remarks>
    public static float InchesToPixels(float orthographicSize, float inches)
    {
        float dpi = Display.Main.Dpi, height = Display.Main.RenderingSize.Y;
        return height > 0 ? orthographicSize * inches / (height / dpi) : 0;
    }

    public void SetPhysicalDragThreshold(Canvas? canvas, float thresholdInches)
    {
        if (canvas == null || canvas.Camera is not { } camera) return;
        // If the density of the display is unknown, the result is 0. With that threshold, every touch would be a drag,
        // and no button could be tapped.
        int pixels = (int)InchesToPixels(camera.OrthographicSize, thresholdInches);
        DragThreshold = pixels > 0 ? pixels : DefaultDragThreshold;
    }

    protected override void OnStart()
    {
        base.OnStart();
        UpdateDragThreshold();
        App.DisplaysChanged += UpdateDragThreshold;
        if (Current is { } current) Log.Debug(current.Name);
    }

    protected override void OnDestroyed()
    {
        App.DisplaysChanged -= UpdateDragThreshold;
        base.OnDestroyed();
    }

    private void UpdateDragThreshold()
    {
        if (_canvas == null || _canvas.Camera is null) return;
        SetPhysicalDragThreshold(_canvas, _thresholdInches);
        // On a display with a high resolution, this is only a millimetre or two, because all displays report the same
        // density.
        DragThreshold = Math.Max(DragThreshold, (int)(TapLimits.Drift * Display.Main.RenderingSize.Y));
    }
}
