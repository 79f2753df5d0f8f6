using Kestry.Characters;
using Kestry.Hotspots;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Minigames.Bubbles;

/// <summary>
/// The spot in front of a bubble machine. When the player character comes here and stops, the machine starts, and the character turns to face it.
/// </summary>
/// <remarks>A character that only walks across the spot, or leaves it, does not start the machine.</remarks>
public sealed class BubbleMakerProximityHotspot : Hotspot
{
    /// <summary>
    /// A character that is this close to its destination, in metres, counts as having stopped. It doesn't stop completely while a held touch leads it.
    /// </summary>
    private const float ArrivalDistance = 0.3f;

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
    private bool _isCharacterIgnored;                       // the character was already inside when the hotspot was enabled, and has not left yet

    protected override void OnStart() => GetMarker();

    public void PlayAnimation() => _spinning = true;
    public void StopAnimation() => _spinning = false;

    protected override void Update()
    {
        if (_monitorHotspot) StartIfCharacterStops();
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
        _isCharacterIgnored = CharacterInside is not null;
    }

    private SceneObject? GetMarker() => _hotspotObject ??= _hotspot == null ? null : Objects.Copy(_hotspot, Transform).KeepOutOfCopies();

    // ---- Detection ----

    private Transform? CharacterInside =>
        CharacterUtilities.ActiveCharacter?.SceneObject is { } sceneObject && EnterVolume.Refresh(Transform.Position, sceneObject.Transform, Vector3.Zero, 0) ? sceneObject.Transform : null;

    /// <summary>Lets the machine start for a character that is already inside. Call this when the player sends the character here.</summary>
    public void RecheckCharacters() => _isCharacterIgnored = false;

    private void StartIfCharacterStops()
    {
        if (CharacterInside is not { } character) _isCharacterIgnored = false;
        else if (!_isCharacterIgnored && CharacterUtilities.ActiveNavigator is not { Agent.RemainingDistance: > ArrivalDistance }) StartMachine(character);
    }

    private void StartMachine(Transform character)
    {
        CharacterUtilities.ActiveNavigator?.SetPosition((_hotspotObject?.Transform ?? Transform).Position);
        character.LookAlong(-Transform.Forward);
        if (_bubbleMaker != null) _bubbleMaker.StartActivity();
    }
}
