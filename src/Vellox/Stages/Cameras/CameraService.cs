using Kestry.Characters;

namespace Kestry.Vellox.Cameras;

/// <summary>Forwards all calls to the controller on the camera of the stage.</summary>
/// <remarks>Without a controller, the calls have no effect.</remarks>
public sealed class CameraService : ICameraService, IDisposable
{
    private CameraBrainController? _brainController;

    public bool IsBrainNull => _brainController == null;
    public IReadOnlyList<CameraZone>? CameraZones => _brainController?.CameraZones;
    public IReadOnlyList<VirtualCamera>? VirtualCameras => _brainController?.VirtualCameras;

    public void SetBrain(CameraBrainController controller) => _brainController = controller;
    public void Dispose() => _brainController = null;

    // ---- Zones ----

    public void Add(CameraZone zone)
    {
        ArgumentNullException.ThrowIfNull(zone);
        _brainController?.Add(zone);
    }

    public void Remove(CameraZone zone)
    {
        ArgumentNullException.ThrowIfNull(zone);
        _brainController?.Remove(zone);
    }

    public CameraZone? GetZoneContaining(Transform target)
    {
        ArgumentNullException.ThrowIfNull(target);
        return _brainController is null ? null : GetZoneContaining(_brainController.CameraZones, target);
    }

    public static CameraZone? GetZoneContaining(IReadOnlyList<CameraZone> zones, Transform target)
    {
        ArgumentNullException.ThrowIfNull(zones);
        ArgumentNullException.ThrowIfNull(target);
        foreach (var zone in zones)
            if (zone != null && zone.SubjectZoneContains(target)) return zone;
        return null;
    }

    public void EnableZoneContainingTarget(Transform target, bool snap)
    {
        if (GetZoneContaining(target) is not { } zone) return;
        zone.SetFollowTarget(target);
        zone.GrabCameraControl();
        if (snap && zone.VirtualCamera != null) zone.VirtualCamera.InvalidatePrevious();
    }

    public void SetZonesCanGrabControl(bool canGrabControl)
    {
        foreach (var zone in CameraZones ?? []) zone.CanGrabCamera = canGrabControl;
    }

    // ---- Active camera ----

    public void SwitchTo(VirtualCamera camera)
    {
        ArgumentNullException.ThrowIfNull(camera);
        _brainController?.SwitchToVirtualCamera(camera);
    }

    public VirtualCamera? GetActiveVirtualCamera() => _brainController?.LiveCamera;
    public float GetActiveBlendDuration() => _brainController?.ActiveBlendDuration ?? 0;
    public void CancelCameraBlends() => _brainController?.CancelBlends();
    public void InstantJumpCameraForCharacter(ICharacter character) =>
        _brainController?.InstantSwitchCameraToCharacter(character);
    public void SetBrainUsesRegularCharacterSwitching(bool isRegular) =>
        _brainController?.UseRegularCharacterSwitching = isRegular;
    public void RefreshCameraTouchHandler() => _brainController?.RefreshTouchHandler();

    public void StopCameraFollow()
    {
        if (GetActiveVirtualCamera() is { } live) live.Follow = null;
    }
}
