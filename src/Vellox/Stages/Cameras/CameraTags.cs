using Kestry.Tagging;

namespace Kestry.Vellox.Cameras;

public sealed class CameraTags(string value) : Tag(value)
{
    public static readonly CameraTags CameraBounds = new("CameraBounds");
    public static readonly CameraTags CameraZone = new("CameraZone");
    /// <summary>The camera that renders collected shimmers on their way to the shimmer bar.</summary>
    public static readonly CameraTags ShimmerCamera = new("ShimmerCamera");
    /// <summary>The camera that renders the stage, but not the UI.</summary>
    public static readonly CameraTags StageCamera = new("StageCamera");
    public static readonly CameraTags SubjectZone = new("SubjectZone");
}

/// <summary>Adds a tag to a camera, so that other code can find it.</summary>
public sealed class CameraTagSubscriber : Component
{
    [Authored] private Camera? _cameraToSubscribe = null;
    [Authored] private Tag? _tagToSubscribeTo = null;

    protected override void OnWake()
    {
        if (_cameraToSubscribe != null) _tagToSubscribeTo?.Add(_cameraToSubscribe);
    }

    protected override void OnDestroyed()
    {
        if (_cameraToSubscribe is not null) _tagToSubscribeTo?.Remove(_cameraToSubscribe);
    }
}

public sealed class VirtualCameraTagSubscriber : Component
{
    [Authored] private VirtualCamera? _virtualCameraToSubscribe = null;
    [Authored] private Tag? _tagToSubscribeTo = null;

    protected override void OnWake()
    {
        if (_virtualCameraToSubscribe != null) _tagToSubscribeTo?.Add(_virtualCameraToSubscribe);
    }

    protected override void OnDestroyed()
    {
        if (_virtualCameraToSubscribe is not null) _tagToSubscribeTo?.Remove(_virtualCameraToSubscribe);
    }
}
