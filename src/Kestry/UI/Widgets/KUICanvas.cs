using Kestry.Cameras;

namespace Kestry.UI;

/// <summary>The sheet of a screen: picks the camera that sees it, and lets fingers through or not.</summary>
public class KUICanvas : Component, IKUIElement
{
    [Authored] private RenderMode _renderModeOnEnable = RenderMode.World;
    [Authored] private Camera? _renderCamera = null;
    private Canvas? _canvas;
    private CanvasGroup? _canvasGroup;

    public bool IsTouchable { get => GetIsTouchable(); set => SetIsTouchable(value); }

    public bool GetIsTouchable() => _canvasGroup == null || _canvasGroup.BlocksRays;

    public void SetIsTouchable(bool isTouchable)
    {
        if (_canvasGroup != null) _canvasGroup.BlocksRays = isTouchable;
    }

    /// <summary>Its own, or the one that all screens share.</summary>
    public Camera? GetCamera() => _renderCamera != null ? _renderCamera : CameraManager.Instance.GUICamera;

    /// <summary>The nearer to the viewer, the more it is below 0.</summary>
    public void SetDepth(float depth)
    {
        if (_canvas == null) return;
        var place = _canvas.Transform.LocalPosition;
        place.Z = depth;
        _canvas.Transform.LocalPosition = place;
    }

    /// <summary>From then on the shared one sees it.</summary>
    public void DestroyCamera()
    {
        if (_renderCamera == null) return;
        Objects.Destroy(_renderCamera.Object);
        _renderCamera = null;
        if (_canvas != null) _canvas.Camera = GetCamera();
    }

    public void SetRenderModeToCameraSpace()
    {
        if (_canvas != null) _canvas.Mode = RenderMode.ScreenCamera;
    }

    protected override void OnWake()
    {
        _canvas = Get<Canvas>();
        _canvasGroup = Get<CanvasGroup>();
        if (_canvas != null) _canvas.Camera = GetCamera();
    }

    protected override void OnEnabled()
    {
        if (_canvas == null) return;
        _canvas.Mode = _renderModeOnEnable;
        SetDepth(0);
    }
}
