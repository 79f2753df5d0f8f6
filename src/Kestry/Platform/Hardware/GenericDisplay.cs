namespace Kestry.Hardware;

public sealed class GenericDisplay(Display display) : IDisplay
{
    private const int NeverSleep = -1, SystemDefault = -2;

    public float AspectRatio => Ratio(display.RenderingSize);
    public float Brightness => display.Brightness;
    public RenderBuffer ColorBuffer => display.ColorBuffer;
    public Rect[] Cutouts => display.Cutouts;
    public RenderBuffer DepthBuffer => display.DepthBuffer;
    public float DensityDpi => display.Dpi;

    // This is intentional: between 163 and 326 dpi, the value is 0, which means that everything keeps its default size.
    public float DensityScale => DensityDpi switch { >= 400 => 3, >= 326 => 2, <= 163 => 1, _ => 0 };

    public FullScreenMode FullScreenMode
    {
        get => display.FullScreenMode;
        set => display.Resize(display.RenderingSize, value);
    }

    public bool IsActive => Display.All.Contains(display);

    public bool IsFullScreen
    {
        get => display.FullScreen;
        set => FullScreenMode = value ? FullScreenMode.FullScreenWindow : FullScreenMode.Windowed;
    }

    public bool IsLandscape => Orientation is ScreenOrientation.LandscapeLeft or ScreenOrientation.LandscapeRight;
    public bool IsMain => display == Display.Main;
    public bool IsPortrait =>
        Orientation is ScreenOrientation.Portrait or ScreenOrientation.PortraitUpsideDown && AspectRatio < 1;
    public float NativeAspectRatio => Ratio(display.SystemSize);
    public Vector2Int NativeResolution => ToInt(display.SystemSize);
    public ScreenOrientation Orientation => display.Orientation;
    public float PhysicalSize => DensityDpi > 0 ? (int)display.RenderingSize.Length() / DensityDpi : 0;

    public Vector2Int Resolution
    {
        get => ToInt(display.RenderingSize);
        set => display.Resize(new(value.X, value.Y), FullScreenMode);
    }

    public Rect SafeArea => display.SafeArea;

    public int SleepTimeout
    {
        get => display.NeverSleeps ? NeverSleep : SystemDefault;
        set => display.NeverSleeps = value == NeverSleep;
    }

    private static float Ratio(Vector2 size) => size.X / size.Y;
    private static Vector2Int ToInt(Vector2 size) => new((int)size.X, (int)size.Y);
}
