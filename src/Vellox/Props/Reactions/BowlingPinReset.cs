using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Props;

/// <summary>A bowling pin that stands up again where the player has put it, or at its initial position.</summary>
/// <remarks>
/// When at least one pin has fallen, and all pins have been at rest for a while, those that have fallen or were pushed
/// aside hop back one after the other.
/// </remarks>
public sealed class BowlingPinReset : Component
{
    // Seconds
    private const float ResetDelay = 12, HopDuration = 0.6f;
    private const float HopInterval = 0.12f;                // between the hops of two pins

    // Metres
    private const float HopHeight = 0.5f, MinCharacterDistance = 1.2f;
    private const float MinDisplacement = 0.05f;

    private const float MinUprightY = 0.9f;

    private static readonly List<BowlingPinReset> s_pins = [];
    private static float s_restTime;

    [Authored] private AudioClip? _landing = null;

    private AdventureModeProp _pin = null!;
    private Tween? _hop;
    /// <summary>Where the pin stands up again, in world space.</summary>
    private (Vector3 Position, Vector3 Angles) _home;
    /// <summary>True from when the player picks the pin up until it stands still again.</summary>
    private bool _isCarried = true;

    static BowlingPinReset() => Statics.Resetting += static () =>
    {
        s_pins.Clear();
        s_restTime = 0;
    };

    private bool IsFallen => Transform.Up.Y < MinUprightY;
    private bool IsAway => IsFallen || Vector3.Distance(Transform.Position, _home.Position) > MinDisplacement;
    private bool IsMoving => _hop is not null || _pin.IsHeld || _pin.Rigidbody is not { IsAtRest: true };
    private bool IsHomeFree =>
        CharacterUtilities.ActiveCharacter?.SceneObject is not { } character
        || Vector3.Distance(character.Transform.Position, _home.Position) > MinCharacterDistance;

    protected override void OnWake() => _pin = Object.Need<AdventureModeProp>();
    protected override void OnEnabled() => s_pins.Add(this);

    protected override void OnStart()
    {
        _home = IsFallen ? _pin.InitialPlacement : (Transform.Position, Transform.Euler);
        _isCarried = false;
    }

    /// <remarks>The player finds all pins upright on the next visit.</remarks>
    protected override void OnDisabled()
    {
        s_pins.Remove(this);
        _hop?.Kill();
        if (_hop is not null || IsAway && !_isCarried) EndHop();
    }

    /// <remarks>Only the first bowling pin in <see cref="s_pins"/> checks the state of all pins.</remarks>
    protected override void Update()
    {
        _isCarried |= _pin.IsHeld;
        if (_isCarried && !IsMoving && !IsFallen)
        {
            _home = (Transform.Position, Transform.Euler);
            _isCarried = false;
        }
        if (!ReferenceEquals(s_pins[0], this)) return;
        bool isOver = s_pins.Exists(static pin => pin.IsFallen) && !s_pins.Exists(static pin => pin.IsMoving);
        s_restTime = isOver ? s_restTime + Clock.Delta : 0;
        if (s_restTime < ResetDelay || !StageVisibility.IsStageVisible) return;
        if (!s_pins.TrueForAll(static pin => pin.IsHomeFree)) return;
        float delay = 0;
        foreach (var pin in s_pins)
            if (pin.IsAway) pin.Hop(delay += HopInterval);
    }

    /// <summary>While it hops, the pin does not push other objects and can't be picked up.</summary>
    private void Hop(float delay)
    {
        SetPhysicsEnabled(false);
        _pin.SetTouchManagerRegistration(false);
        _hop = new Sequence()
            .Insert(delay, Transform.JumpTo(_home.Position, HopHeight, 1, HopDuration))
            .Insert(delay, Transform.TurnTo(_home.Angles, HopDuration))
            .OnComplete(() =>
        {
            EndHop();
            _pin.SetTouchManagerRegistration(true);
            CoreServices.Get<IAudioService>()?.PlaySFX(_landing, isStageSFX: false);
        });
    }

    private void EndHop()
    {
        _hop = null;
        SetPhysicsEnabled(true);
        _pin.PlaceAt(_home.Position, _home.Angles);
    }

    private void SetPhysicsEnabled(bool isEnabled)
    {
        if (_pin.Rigidbody is { } body) body.Kinematic = !isEnabled;
        foreach (var collider in Object.GetAll<Collider>()) collider.IsTrigger = !isEnabled;
    }
}
