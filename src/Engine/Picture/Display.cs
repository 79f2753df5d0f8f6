namespace Engine;

public enum ScreenOrientation { Unknown, Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight }

/// <summary>What is known of a screen. The window keeps the main one up to date; a test sets what it needs.</summary>
public sealed class Display
{
    static Display() => Statics.Resetting += static () => Main = new();

    public static Display Main { get; private set; } = new();

    /// <summary>Pixels that are drawn, and those that the system speaks of when it tells of pointers.</summary>
    public Vector2 RenderingSize { get; set; } = new(1280, 720);
    public Vector2 SystemSize => RenderingSize;

    /// <summary>A fixed one, whatever the monitor says: sizes of letters, icons and thresholds hang on it.</summary>
    public float Dpi { get; set; } = 160;
    public ScreenOrientation Orientation => ScreenOrientation.LandscapeLeft;
    public Rect SafeArea => new(Vector2.Zero, RenderingSize);
    public Rect[] Cutouts => [];
    public float Brightness { get; set; } = 1;
    public bool NeverSleeps { get; set; }
    public bool FullScreen { get; set; }
}
