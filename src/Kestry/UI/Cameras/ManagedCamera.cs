using Kestry.TouchInput;

namespace Kestry.Cameras;

/// <summary>
/// Registers a camera under a name with the <see cref="CameraManager"/>, which fits it to the aspect ratio of the
/// display.
/// </summary>
public sealed class ManagedCamera : Component
{
    [Authored] private Camera? _camera = null;

    [Authored] public string CameraName { get; set; } = "";

    protected override void OnFieldsRestored() => _camera ??= Get<Camera>();

    protected override void OnWake()
    {
        if (_camera != null) CameraManager.Instance.RegisterCamera(CameraName, _camera, applyAspect: true);
    }

    protected override void OnDestroyed()
    {
        if (_camera is not null && !CameraManager.IsInstanceNull)
            CameraManager.Instance.UnregisterCamera(CameraName, _camera);
    }
}

/// <summary>Makes objects respond to touches if the camera on this object renders them.</summary>
public sealed class CameraSetup : Component
{
    // Kept for OnDestroyed, when the camera component may already be destroyed.
    private Camera? _registeredCamera;

    [Authored] public bool AddToTouchManager { get; set; }

    protected override void OnStart()
    {
        // The manager is null if the scene is loaded while the app quits.
        if (AddToTouchManager && Get<Camera>() is { } camera && TouchManager.Instance is { } touches)
            touches.AddCamera(_registeredCamera = camera);
    }

    protected override void OnDestroyed()
    {
        if (_registeredCamera is not null && !TouchManager.IsInstanceNull)
            TouchManager.Instance.RemoveCamera(_registeredCamera);
    }
}

/// <summary>Gives a camera a higher depth than all registered cameras, so that it draws over them.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class DepthModifier : Component
{
    [Authored] private Camera? _camera = null;

    protected override void OnFieldsRestored() => _camera ??= Get<Camera>();

    protected override void OnEnabled()
    {
        if (_camera == null || CameraManager.IsInstanceNull) return;
        if (CameraManager.Instance.GetCamerasExcept().Max(static camera => (float?)camera.Depth) is { } highest)
            _camera.Depth = highest + 1;
    }
}
