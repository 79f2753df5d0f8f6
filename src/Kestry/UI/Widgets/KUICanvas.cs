using Kestry.Cameras;

namespace Kestry.UI;

/// <summary>
/// The canvas of a view: selects the camera that displays it, and determines whether it receives touches.
/// </summary>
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

    /// <summary>Returns the canvas's own camera or, if it has none, the GUI camera that all views share.</summary>
    public Camera? GetCamera() => _renderCamera != null ? _renderCamera : CameraManager.Instance.GUICamera;

    /// <summary>Sets the z position of the canvas. Smaller values are closer to the camera.</summary>
    public void SetDepth(float depth)
    {
        if (_canvas == null) return;
        var position = _canvas.Transform.LocalPosition;
        position.Z = depth;
        _canvas.Transform.LocalPosition = position;
    }

    /// <summary>Destroys the canvas's own camera, and displays the canvas through the shared one.</summary>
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
