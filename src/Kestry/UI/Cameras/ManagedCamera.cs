using Kestry.TouchInput;

namespace Kestry.Cameras;

/// <summary>Makes a camera known by a name, and fits it to the screen.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class ManagedCamera : Component
{
    [Authored] public string CameraName { get; set; } = "";
    [Authored] private Camera? _camera = null;

    protected override void OnFieldsRestored() => _camera ??= Get<Camera>();

    protected override void OnWake()
    {
        if (_camera != null) CameraManager.Instance.RegisterCamera(CameraName, _camera, applyAspect: true);
    }

    protected override void OnDestroyed()
    {
        if (_camera is not null && !CameraManager.IsInstanceNull) CameraManager.Instance.UnregisterCamera(CameraName, _camera);
    }
}

/// <summary>What its camera sees can be touched.</summary>
public sealed class CameraSetup : Component
{
    [Authored] public bool AddToTouchManager { get; set; }

    private Camera? _added;                                  // with the object's end it is gone before this is told

    protected override void OnStart()
    {
        // A place may come while the program closes.
        if (AddToTouchManager && Get<Camera>() is { } camera && TouchManager.Instance is { } touches) touches.AddCamera(_added = camera);
    }

    protected override void OnDestroyed()
    {
        if (_added is not null && !TouchManager.IsInstanceNull) TouchManager.Instance.RemoveCamera(_added);
    }
}

/// <summary>Draws over all cameras that have a name.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class DepthModifier : Component
{
    [Authored] private Camera? _camera = null;

    protected override void OnFieldsRestored() => _camera ??= Get<Camera>();

    protected override void OnEnabled()
    {
        if (_camera == null || CameraManager.IsInstanceNull) return;
        if (CameraManager.Instance.AllBut().Max(static camera => (float?)camera.Depth) is { } highest) _camera.Depth = highest + 1;
    }
}
