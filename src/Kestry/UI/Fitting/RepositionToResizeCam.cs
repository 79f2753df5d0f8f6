using Kestry.Cameras;
using Kestry.Core;
using Kestry.Hardware;

namespace Kestry.UI.Components;

public enum RepositiontoResizeCamAxis { XAndY, XOnly, YOnly }

/// <summary>
/// Keeps an object at the same relative position on the screen when the display or the camera size differs from the
/// original layout.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public class RepositionToResizeCam : Component
{
    private Vector3? _startPosition;

    [Authored] public Camera? Camera { get; set; }
    [Authored] public RepositiontoResizeCamAxis RepositionAxis { get; set; }
    /// <summary>The size of the camera's view for which the object was placed.</summary>
    /// <remarks>If the view has another size, the object is moved.</remarks>
    [Authored] public Vector2 DefaultSize { get; set; } = new(1024, 768);
    /// <summary>Added to the original position to calculate how far the object is moved.</summary>
    [Authored] public float TweakOffset { get; set; }
    /// <summary>
    /// If true, the object ignores the size of the view. It is only moved inwards, by the width of the margin between
    /// the edge of the screen and its safe area.
    /// </summary>
    [Authored] public bool UseAbsolutePosition { get; set; }
    [Authored] public bool RespectSafeArea { get; set; }
    public float ScreenHeight { get; private set; }
    public float ScreenWidth { get; private set; }
    public Vector3 StartPosition { get => _startPosition ?? Transform.LocalPosition; set => _startPosition = value; }

    public event Action? PositionUpdated;

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        Setup();
        Reposition();
        CameraManager.OnOrthograpicCameraSizeChanged += Refresh;
    }

    protected override void OnDestroyed() => CameraManager.OnOrthograpicCameraSizeChanged -= Refresh;
    protected override void Update() => Refresh();

    public virtual void Setup()
    {
        if (Camera == null) Camera = CameraManager.Instance.GUICamera;
        if (Camera != null) (ScreenWidth, ScreenHeight) = (ViewSize(Camera).X, ViewSize(Camera).Y);
        _startPosition ??= Transform.LocalPosition;
    }

    private static Vector2 ViewSize(Camera camera) => new Vector2(camera.Aspect, 1) * camera.OrthographicSize * 2;

    /// <summary>Size of the camera's view, or of its safe area if <see cref="RespectSafeArea"/> is set.</summary>
    protected virtual Vector2 VisibleSize(Camera camera) =>
        ViewSize(camera) * (RespectSafeArea ? GetScreenSpaceSafeArea().Size : Vector2.One);

    // ---- Position ----

    public virtual void Refresh() => Refresh(false);
    public void ForceRefresh() => Refresh(true);

    public virtual void Refresh(bool forceReposition)
    {
        if (Camera == null) Setup();
        if (Camera == null) return;
        var size = VisibleSize(Camera);
        if (!forceReposition && size == new Vector2(ScreenWidth, ScreenHeight) || !ShouldReposition()) return;
        (ScreenWidth, ScreenHeight) = (size.X, size.Y);
        Reposition();
    }

    public virtual bool ShouldReposition() => true;

    public void Reposition() => Reposition(ScreenWidth, ScreenHeight);

    public void Reposition(float screenWidth, float screenHeight)
    {
        Transform.LocalPosition = GetNewPosition(screenWidth, screenHeight);
        Guard.Raise(PositionUpdated);
    }

    public virtual Vector3 GetNewPosition(float screenWidth, float screenHeight)
    {
        Vector2 start = StartPosition.XY(), offset;
        if (UseAbsolutePosition)
        {
            var safe = GetScreenSpaceSafeArea();
            var farMargin = Vector2.One - safe.Position - safe.Size;
            float x = start.X < 0 ? safe.Position.X : -farMargin.X;
            float y = start.Y < 0 ? safe.Position.Y : -farMargin.Y;
            offset = DefaultSize * new Vector2(x, y);
        }
        else
        {
            var growth = new Vector2(screenWidth, screenHeight) / DefaultSize - Vector2.One;
            offset = growth * (start + new Vector2(TweakOffset));
        }
        if (RepositionAxis == RepositiontoResizeCamAxis.YOnly) offset.X = 0;
        if (RepositionAxis == RepositiontoResizeCamAxis.XOnly) offset.Y = 0;
        return StartPosition + new Vector3(offset, 0);
    }

    /// <summary>In pixels.</summary>
    public static Rect GetSafeArea()
    {
        var display = CoreServices.Get<IHardwareService>()?.GetDevice<IDisplay>(0);
        return display?.SafeArea ?? new(Vector2.Zero, Display.Main.RenderingSize);
    }

    /// <summary>As a fraction of the screen size, from 0 to 1.</summary>
    public static Rect GetScreenSpaceSafeArea()
    {
        var safe = GetSafeArea();
        var screenSize = Display.Main.RenderingSize;
        return new(safe.Position / screenSize, safe.Size / screenSize);
    }
}
