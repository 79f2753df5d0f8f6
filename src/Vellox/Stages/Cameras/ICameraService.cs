using Kestry.Characters;

namespace Kestry.Vellox.Cameras;

/// <summary>Selects the virtual camera through which the player sees the stage.</summary>
/// <remarks>Exists as long as the stage is loaded.</remarks>
public interface ICameraService
{
    /// <summary>
    /// True if the stage has no camera controller, or if <see cref="SetBrain"/> has not been called yet. In both cases,
    /// no camera can be selected.
    /// </summary>
    bool IsBrainNull { get; }
    void Add(CameraZone zone);
    /// <summary>
    /// Ends the current blend immediately, so that the active camera is already in its final position.
    /// </summary>
    void CancelCameraBlends();
    /// <param name="snap">
    /// True to place the camera of the zone at its final position immediately, without damping. The view still blends
    /// from the previous camera.
    /// </param>
    void EnableZoneContainingTarget(Transform target, bool snap);
    /// <summary>Returns the duration of the current blend in seconds, or 0 if there is none.</summary>
    float GetActiveBlendDuration();
    VirtualCamera? GetActiveVirtualCamera();
    CameraZone? GetZoneContaining(Transform target);
    /// <summary>Ends the switch to a character early: activates the camera of its zone.</summary>
    /// <remarks>The view may still blend to this camera.</remarks>
    void InstantJumpCameraForCharacter(ICharacter character);
    /// <summary>
    /// Adapts the collider that receives touches to the current field of view and aspect ratio of the camera.
    /// </summary>
    void RefreshCameraTouchHandler();
    void Remove(CameraZone zone);
    void SetBrain(CameraBrainController controller);
    /// <summary>If false, the camera does not move when the player switches characters.</summary>
    void SetBrainUsesRegularCharacterSwitching(bool isRegular);
    /// <summary>If false, the active camera does not change when the character walks into another zone.</summary>
    void SetZonesCanGrabControl(bool canGrabControl);
    void StopCameraFollow();
    void SwitchTo(VirtualCamera camera);
}
