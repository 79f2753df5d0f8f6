using Kestry.Characters;
using Kestry.Core;
using Kestry.Utilities;

namespace Kestry.Vellox.Cameras;

// Moves the camera to the new character when the player switches characters.
public sealed partial class CameraBrainController
{
    private Transform? _switchTarget;                       // null unless the camera is moving to a new character
    private CameraZone? _previousZone;                      // at the beginning of the switch
    private VirtualCamera? _previousSwitchCamera;           // takes turns with _characterSwitchCamera
    /// <summary>
    /// The ID of the touch with which the player has selected the new character in the stage. The view doesn't move to
    /// the character until this touch ends.
    /// </summary>
    /// <remarks>The finger may go on to lead the character. In another view, it would point at other ground.</remarks>
    private int? _selectingTouchId;

    private void OnCharacterActivated(ICharactersService characters, ICharacter character)
    {
        if (character.SceneObject?.Transform is not { } target) return;
        if (Get<KeepInSight>() is { } sight) sight.Target = target;
        _previousZone = GetActiveZone();
        DelayCall.CancelWithTag(CharacterSwitchBlendTag);
        _switchTarget = _characterSwitchCamera == null ? null : target;
        _selectingTouchId = character.GetCachedComponent<Characters.CharacterSwitcher>()?.TouchId;
        if (_selectingTouchId is null) BeginSwitch(target);
    }

    private void SwitchWhenLifted()
    {
        if (_selectingTouchId is not { } id || IsHeld(id)) return;
        _selectingTouchId = null;
        if (_switchTarget is { } target && !IsMissing(target)) BeginSwitch(target);
    }

    /// <remarks>The mouse causes the same events, but <see cref="Input.FindTouch"/> doesn't find it.</remarks>
    private static bool IsHeld(int touchId) =>
        Input.MouseHeld(0) || Input.FindTouch(touchId) is { Phase: not (TouchPhase.Ended or TouchPhase.Canceled) };

    private void BeginSwitch(Transform target)
    {
        if (_characterSwitchCamera is { Enabled: true } && UseRegularCharacterSwitching)
            ChangeSwitchCamera(_characterSwitchCamera);
        if (_characterSwitchCameraConfiner != null && _previousZone != null)
            _characterSwitchCameraConfiner.Volume = _previousZone.Confiner;
        if (_characterSwitchCamera == null) return;
        if (UseRegularCharacterSwitching)
        {
            _characterSwitchCamera.Follow = target;
            _characterSwitchCamera.InvalidatePrevious();
            _characterSwitchCamera.Enabled = true;
        }
        // The blend starts in the next frame. Its duration is not known until then.
        DelayCall.ByOneFrame(() =>
        {
            if (IsMissing(this) || !ReferenceEquals(_switchTarget, target)) return;
            float duration = ActiveBlendDuration;
            DelayCall.BySeconds(duration, () => OnCharacterSwitchBlendCompleted(target), CharacterSwitchBlendTag);
            if (UseRegularCharacterSwitching) DelayCall.BySeconds(duration, RefreshTouchHandler);
        });
    }

    /// <summary>
    /// Replaces the camera that is still moving to the previous character. If it jumped to the next one instead, the
    /// picture would jump, too.
    /// </summary>
    private void ChangeSwitchCamera(VirtualCamera current)
    {
        current.Enabled = false;
        _characterSwitchCamera = _previousSwitchCamera ?? Objects.Copy(current, current.Transform.Parent);
        _previousSwitchCamera = current;
        _characterSwitchCameraConfiner = _characterSwitchCamera.Confiner;
    }

    private void OnCharacterSwitchBlendCompleted(Transform target)
    {
        if (IsMissing(this)) return;
        _switchTarget = null;
        if (_characterSwitchCamera != null) _characterSwitchCamera.Enabled = false;
        if (IsMissing(target)) return;
        foreach (var zone in _cameraZones) zone.SetFollowTarget(target);
        if (!UseRegularCharacterSwitching) return;
        if (CoreServices.Get<ICameraService>()?.GetZoneContaining(target)?.VirtualCamera is not { } camera) return;
        // Otherwise, the picture would sway, because this camera would still be coming from the previous character.
        camera.InvalidatePrevious();
        SwitchToVirtualCamera(camera);
    }

    internal void InstantSwitchCameraToCharacter(ICharacter character)
    {
        if (character.SceneObject is { } sceneObject) FinishSwitch(sceneObject.Transform);
    }

    private void FinishSwitch(Transform target)
    {
        DelayCall.CancelWithTag(CharacterSwitchBlendTag);
        OnCharacterSwitchBlendCompleted(target);
    }

    private CameraZone? GetActiveZone() =>
        LiveCamera is { } live ? _cameraZones.Find(zone => ReferenceEquals(zone.VirtualCamera, live)) : null;

    internal void RefreshTouchHandler()
    {
        if (_cameraTouchHandler != null) _cameraTouchHandler.RefreshCollider();
    }
}
