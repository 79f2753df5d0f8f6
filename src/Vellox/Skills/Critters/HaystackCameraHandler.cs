using Kestry.Characters;
using Kestry.Core;
using Kestry.Hotspots;
using Kestry.Utilities;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Skills;

/// <summary>Who comes near the hay sees it from closer by, until somebody is freed or it is left again.</summary>
public sealed class HaystackCameraHandler : Component
{
    [Authored] private Hotspot? _hotspot = null;
    [Authored] private VirtualCamera? _camera = null;

    private bool _isCameraActive, _isInHotspot;

    protected override void OnWake()
    {
        if (_hotspot == null) return;
        _hotspot.Entered += SwitchCamera;
        _hotspot.Exited += RestoreCamera;
    }

    protected override void OnEnabled()
    {
        if (_isInHotspot) SwitchCamera();
    }

    protected override void OnDestroyed()
    {
        if (_hotspot is not null)
        {
            _hotspot.Entered -= SwitchCamera;
            _hotspot.Exited -= RestoreCamera;
        }
        RestoreCamera();
    }

    public void SwitchCamera()
    {
        if (_camera == null) return;
        _isInHotspot = true;
        if (!Object.ActiveInHierarchy || CoreServices.Get<ICameraService>() is not { } cameras || CharacterUtilities.ActiveCharacter is not { } friend) return;
        _isCameraActive = true;
        _camera.Follow = _camera.LookAt = friend.SceneObject?.Transform;
        cameras.SetZonesCanGrabControl(false);
        cameras.SwitchTo(_camera);
    }

    public void RestoreCamera()
    {
        _isInHotspot = false;
        if (!_isCameraActive) return;
        _isCameraActive = false;
        DelayCall.ByOneFrame(static () =>
        {
            if (CoreServices.Get<ICameraService>() is not { } cameras) return;
            cameras.SetZonesCanGrabControl(true);
            if (CharacterUtilities.ActiveCharacter?.SceneObject is { } friend) cameras.EnableZoneContainingTarget(friend.Transform, snap: true);
        });
    }

    /// <summary>The one through which the place shows whoever stands there.</summary>
    public static VirtualCamera? GetStageVirtualCamera(ICharacter? character) =>
        character?.SceneObject is { } friend ? CoreServices.Get<ICameraService>()?.GetZoneContaining(friend.Transform)?.VirtualCamera : null;
}
