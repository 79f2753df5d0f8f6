using Kestry.Characters;
using Kestry.Core;
using Kestry.Hotspots;
using Kestry.Utilities;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Skills;

/// <summary>
/// Switches to a closer camera while the player character is near the haystack, until the stuck critter is free.
/// </summary>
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
        if (!Object.ActiveInHierarchy) return;
        if (CoreServices.Get<ICameraService>() is not { } cameras) return;
        if (CharacterUtilities.ActiveCharacter is not { } character) return;
        _isCameraActive = true;
        _camera.Follow = _camera.LookAt = character.SceneObject?.Transform;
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
            if (CharacterUtilities.ActiveCharacter?.SceneObject is { } character)
                cameras.EnableZoneContainingTarget(character.Transform, snap: true);
        });
    }

    /// <summary>Returns the camera of the zone that contains the character.</summary>
    public static VirtualCamera? GetStageVirtualCamera(ICharacter? character)
    {
        if (character?.SceneObject is not { } sceneObject) return null;
        return CoreServices.Get<ICameraService>()?.GetZoneContaining(sceneObject.Transform)?.VirtualCamera;
    }
}
