namespace Engine;

public enum ScreenOrientation { Unknown, Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight }
public enum FullScreenMode { Exclusive, FullScreenWindow, MaximizedWindow, Windowed }

/// <summary>One of the layers that a picture is drawn into.</summary>
public readonly record struct RenderBuffer(Vector2 Size, int BitsPerPixel);

/// <summary>What is known of a screen. The window keeps the main one up to date; a test sets what it needs.</summary>
public sealed class Display
{
    static Display() => Statics.Resetting += static () => All = [new()];

    public static IReadOnlyList<Display> All { get; private set; } = [new()];
    public static Display Main => All[0];

    /// <summary>Pixels that are drawn, and those that the system speaks of when it tells of pointers.</summary>
    public Vector2 RenderingSize { get; set; } = new(1280, 720);
    public Vector2 SystemSize => RenderingSize;

    /// <summary>A fixed one, whatever the monitor says: sizes of letters, icons and thresholds hang on it.</summary>
    public float Dpi { get; set; } = 160;
    public ScreenOrientation Orientation => ScreenOrientation.LandscapeLeft;
    public Rect SafeArea => new(Vector2.Zero, RenderingSize);
    public Rect[] Cutouts => [];
    public float Brightness { get; set; } = 1;
    public RenderBuffer ColorBuffer => new(RenderingSize, 32);
    public RenderBuffer DepthBuffer => new(RenderingSize, 24);
    /// <summary>The window has the system leave it on, also when nobody touches anything.</summary>
    public bool NeverSleeps { get; set; }

    public FullScreenMode FullScreenMode { get; private set; } = FullScreenMode.Windowed;
    public bool FullScreen => FullScreenMode != FullScreenMode.Windowed;

    /// <summary>Asks the window for another size or mode, which may take a few frames.</summary>
    public void Resize(Vector2 size, FullScreenMode mode)
    {
        FullScreenMode = mode;
        if (Resizing is null) RenderingSize = size;
        else Resizing(size, mode);
    }

    internal Action<Vector2, FullScreenMode>? Resizing { get; set; }

    /// <summary>A point of the screen as seen from the display under it, whose number is z.</summary>
    public static Vector3 Locate(Vector2 point) => new(point, 0);
}
