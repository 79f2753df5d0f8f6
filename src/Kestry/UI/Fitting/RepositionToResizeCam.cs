using Kestry.Cameras;
using Kestry.Core;
using Kestry.Hardware;

namespace Kestry.UI.Components;

public enum RepositiontoResizeCamAxis { XAndY, XOnly, YOnly }

/// <summary>Keeps a thing at its place on the screen when the screen, or what a camera sees, has another size than it was laid out for.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public class RepositionToResizeCam : Component
{
    private Vector3? _startPosition;

    [Authored] public Camera? Camera { get; set; }
    [Authored] public RepositiontoResizeCamAxis RepositionAxis { get; set; }
    /// <summary>What the camera saw when the thing was placed.</summary>
    [Authored] public Vector2 DefaultSize { get; set; } = new(1024, 768);
    [Authored] public float TweakOffset { get; set; }
    /// <summary>It only keeps out of the screen's unsafe edges.</summary>
    [Authored] public bool UseAbsolutePosition { get; set; }
    [Authored] public bool RespectSafeArea { get; set; }
    public float ScreenHeight { get; private set; }
    public float ScreenWidth { get; private set; }
    public Vector3 StartPosition { get => _startPosition ?? Transform.LocalPosition; set => _startPosition = value; }

    public event Action? PositionUpdated;

    // ---- Life ----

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
        if (Camera != null) (ScreenWidth, ScreenHeight) = (WholeSize(Camera).X, WholeSize(Camera).Y);
        _startPosition ??= Transform.LocalPosition;
    }

    private static Vector2 WholeSize(Camera camera) => new Vector2(camera.Aspect, 1) * camera.OrthographicSize * 2;

    /// <summary>The part that counts.</summary>
    protected virtual Vector2 VisibleSize(Camera camera) => WholeSize(camera) * (RespectSafeArea ? GetScreenSpaceSafeArea().Size : Vector2.One);

    // ---- Its place ----

    public virtual void Refresh() => Refresh(false);
    public void ForceRefresh() => Refresh(true);

    public virtual void Refresh(bool forceReposition)
    {
        if (Camera == null) Setup();
        if (Camera == null) return;
        var seen = VisibleSize(Camera);
        if (!forceReposition && seen == new Vector2(ScreenWidth, ScreenHeight) || !ShouldReposition()) return;
        (ScreenWidth, ScreenHeight) = (seen.X, seen.Y);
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
            var far = Vector2.One - safe.Position - safe.Size;
            offset = DefaultSize * new Vector2(start.X < 0 ? safe.Position.X : -far.X, start.Y < 0 ? safe.Position.Y : -far.Y);
        }
        else offset = (new Vector2(screenWidth, screenHeight) / DefaultSize - Vector2.One) * (start + new Vector2(TweakOffset));
        if (RepositionAxis == RepositiontoResizeCamAxis.YOnly) offset.X = 0;
        if (RepositionAxis == RepositiontoResizeCamAxis.XOnly) offset.Y = 0;
        return StartPosition + new Vector3(offset, 0);
    }

    /// <summary>In pixels.</summary>
    public static Rect GetSafeArea() => CoreServices.Get<IHardwareService>()?.GetDevice<IDisplay>(0)?.SafeArea ?? new(Vector2.Zero, Display.Main.RenderingSize);

    /// <summary>In parts of the screen.</summary>
    public static Rect GetScreenSpaceSafeArea() => GetSafeArea() is var safe ? new(safe.Position / Display.Main.RenderingSize, safe.Size / Display.Main.RenderingSize) : default;
}
