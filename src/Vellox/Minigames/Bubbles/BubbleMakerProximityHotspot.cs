using Kestry.Characters;
using Kestry.Hotspots;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Minigames.Bubbles;

/// <summary>The spot in front of a bubble machine. When the player character steps on it, the machine starts, and the character turns to face it.</summary>
/// <remarks>
/// The inner area of this hotspot, its start volume, must have a size of 0, so that no character can enter or leave it.
/// If a character could leave it, <see cref="Hotspot.Entered"/> would be raised a second time.
/// </remarks>
public sealed class BubbleMakerProximityHotspot : Hotspot
{
    /// <summary>Minimum distance in metres that counts as a step of the character.</summary>
    private const float MinStep = 0.05f;

    [Authored] private Animator? _animator = null;
    /// <summary>Name of the animator parameter for the machine's rotation speed, from 0 to 1.</summary>
    [Authored] private string _animationParameter = "";
    [Authored] private BubbleMakerMachine? _bubbleMaker = null;
    /// <summary>Template of the marker that is visible while the machine can be started.</summary>
    [Authored] private SceneObject? _hotspot = null;
    /// <summary>True while the machine can be started.</summary>
    [Authored] private bool _monitorHotspot = true;
    /// <summary>Change of the rotation speed per second. The full speed is 1.</summary>
    [Authored] private float _spinAcceleration = 0.3f, _spinDeceleration = 0.15f;

    private SceneObject? _hotspotObject;
    private float _spinSpeed;
    private bool _spinning;
    private Vector3? _positionOnEnable;                     // position of a character that was already inside when the hotspot was enabled

    protected override void OnStart() => GetMarker();

    public void PlayAnimation() => _spinning = true;
    public void StopAnimation() => _spinning = false;

    protected override void Update()
    {
        if (_positionOnEnable is not null) StartAfterStep();
        if (!_spinning && _spinSpeed == 0) return;
        _spinSpeed = Math.Clamp(_spinSpeed + (_spinning ? _spinAcceleration : -_spinDeceleration) * Clock.Delta, 0, 1);
        if (_animator != null) _animator.SetFloat(_animationParameter, _spinSpeed);
    }

    // ---- Availability ----

    public void EnableHotspot() => SetOpen(true);
    public void DisableHotspot() => SetOpen(false);

    private void SetOpen(bool isOpen)
    {
        GetMarker()?.SetActive(isOpen);
        _monitorHotspot = isOpen;
        _positionOnEnable = isOpen ? CharacterInside?.Position : null;
    }

    private SceneObject? GetMarker() => _hotspotObject ??= _hotspot == null ? null : Objects.Copy(_hotspot, Transform).KeepOutOfCopies();

    // ---- Detection ----

    private Transform? CharacterInside =>
        CharacterUtilities.ActiveCharacter?.SceneObject is { } sceneObject && EnterVolume.Refresh(Transform.Position, sceneObject.Transform, Vector3.Zero, 0) ? sceneObject.Transform : null;

    /// <summary>Starts the machine for a character that was already inside when the hotspot was enabled.</summary>
    /// <remarks>The character only has to walk a little and stop inside the hotspot. It does not have to leave the hotspot and return.</remarks>
    private void StartAfterStep()
    {
        if (CharacterInside is not { } character) _positionOnEnable = null;
        else if (Vector3.Distance(character.Position, _positionOnEnable!.Value) > MinStep && CharacterUtilities.ActiveNavigator is not { Agent.HasPath: true }) OnEntered();
    }

    /// <summary>Starts the machine if the character is already inside. Call this when the player sends the character here.</summary>
    public void RecheckCharacters()
    {
        if (CharacterInside is not null) OnEntered();
    }

    protected override void OnEntered()
    {
        base.OnEntered();
        if (!_monitorHotspot || !IsActiveAndEnabled) return;
        if (CharacterUtilities.ActiveCharacter is { SceneObject: { } sceneObject } character && character.GetCachedComponent<ICharacterNavigator>() is { } navigator)
        {
            navigator.SetPosition((_hotspotObject?.Transform ?? Transform).Position);
            sceneObject.Transform.LookAlong(-Transform.Forward);
        }
        if (_bubbleMaker != null) _bubbleMaker.StartActivity();
    }
}
