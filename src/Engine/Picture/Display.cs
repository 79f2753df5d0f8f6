namespace Engine;

public enum ScreenOrientation { Unknown, Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight }
public enum FullScreenMode { Exclusive, FullScreenWindow, MaximizedWindow, Windowed }

/// <summary>Size and depth of one of the buffers that a frame is rendered to.</summary>
public readonly record struct RenderBuffer(Vector2 Size, int BitsPerPixel);

/// <summary>
/// The properties of a display. The window keeps the properties of the main display up to date. Tests set the values
/// that they need.
/// </summary>
public sealed class Display
{
    static Display() => Statics.Resetting += static () => All = [new()];

    public static IReadOnlyList<Display> All { get; private set; } = [new()];
    public static Display Main => All[0];

    /// <summary>Size of the rendered image, in pixels.</summary>
    public Vector2 RenderingSize { get; set; } = new(1280, 720);
    /// <summary>Size of the area in which the system reports pointer positions.</summary>
    public Vector2 SystemSize => RenderingSize;

    /// <summary>
    /// Dots per inch. The same value for all monitors, because the sizes of text and icons and the thresholds for
    /// touches depend on it.
    /// </summary>
    public float Dpi { get; set; } = 160;
    public ScreenOrientation Orientation => ScreenOrientation.LandscapeLeft;
    public Rect SafeArea => new(Vector2.Zero, RenderingSize);
    public Rect[] Cutouts => [];
    public float Brightness { get; set; } = 1;
    public RenderBuffer ColorBuffer => new(RenderingSize, 32);
    public RenderBuffer DepthBuffer => new(RenderingSize, 24);
    /// <summary>Tells the window to keep the monitor awake even if there is no input.</summary>
    public bool NeverSleeps { get; set; }

    public FullScreenMode FullScreenMode { get; private set; } = FullScreenMode.Windowed;
    public bool FullScreen => FullScreenMode != FullScreenMode.Windowed;

    /// <summary>Requests another window size or mode, which may take a few frames.</summary>
    public void Resize(Vector2 size, FullScreenMode mode)
    {
        FullScreenMode = mode;
        if (Resizing is null) RenderingSize = size;
        else Resizing(size, mode);
    }

    internal Action<Vector2, FullScreenMode>? Resizing { get; set; }

    /// <summary>
    /// Converts a screen position to a position on the display that contains it. Z is the index of this display. It is
    /// always 0, because there is only one.
    /// </summary>
    public static Vector3 Locate(Vector2 point) => new(point, 0);
}
