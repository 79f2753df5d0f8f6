using Kestry.Characters;

namespace Kestry.Vellox.Cameras;

/// <summary>Decides through which of its cameras a place is seen. It lives as long as the place.</summary>
public interface ICameraService
{
    /// <summary>Nothing can be decided yet.</summary>
    bool IsBrainNull { get; }
    void Add(CameraZone zone);
    /// <summary>The picture is where it was going to, at once.</summary>
    void CancelCameraBlends();
    /// <param name="snap">Without a way there.</param>
    void EnableZoneContainingTarget(Transform target, bool snap);
    /// <summary>Seconds that the way to the present picture takes; 0 when it stands.</summary>
    float GetActiveBlendDuration();
    VirtualCamera? GetActiveVirtualCamera();
    CameraZone? GetZoneContaining(Transform target);
    void InstantJumpCameraForCharacter(ICharacter character);
    /// <summary>The picture has another size or stands elsewhere: fingers find the ground in it anew.</summary>
    void RefreshCameraTouchHandler();
    void Remove(CameraZone zone);
    void SetBrain(CameraBrainController controller);
    /// <summary>Off: a change of character leaves the picture where it is.</summary>
    void SetBrainUsesRegularCharacterSwitching(bool isRegular);
    /// <summary>Off: the picture stays with its camera, wherever the child walks.</summary>
    void SetZonesCanGrabControl(bool canGrabControl);
    void StopCameraFollow();
    void SwitchTo(VirtualCamera camera);
}
