using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Props;

/// <summary>A bowling pin that hops back to its initial position after it was knocked over or pushed aside.</summary>
/// <remarks>
/// When at least one pin has fallen, and all pins have been at rest for a while, they hop back one after the other.
/// </remarks>
public sealed class BowlingPinReset : Component
{
    // Seconds
    private const float ResetDelay = 12, HopDuration = 0.6f;
    private const float HopInterval = 0.12f;                // between the hops of two pins

    // Metres
    private const float HopHeight = 0.5f, MinCharacterDistance = 1.2f;
    private const float MinDisplacement = 0.05f;
    private const float MaxDisplacement = 0.6f;             // an upright pin farther away was carried there

    private const float MinUprightY = 0.9f;

    private static readonly List<BowlingPinReset> s_pins = [];
    private static float s_restTime;

    [Authored] private AudioClip? _landing = null;

    private AdventureModeProp _pin = null!;
    private Tween? _hop;

    static BowlingPinReset() => Statics.Resetting += static () =>
    {
        s_pins.Clear();
        s_restTime = 0;
    };

    private bool IsFallen => Transform.Up.Y < MinUprightY;
    private bool IsDisplaced =>
        Vector3.Distance(Transform.Position, _pin.InitialPlacement.Position) is > MinDisplacement and < MaxDisplacement;
    private bool IsMoving => _hop is not null || _pin.IsHeld || _pin.Rigidbody is not { IsAtRest: true };
    private bool IsInitialPositionFree => CharacterUtilities.ActiveCharacter?.SceneObject is not { } character || Vector3.Distance(character.Transform.Position, _pin.InitialPlacement.Position) > MinCharacterDistance;

    protected override void OnWake() => _pin = Object.Need<AdventureModeProp>();
    protected override void OnEnabled() => s_pins.Add(this);

    protected override void OnDisabled()
    {
        s_pins.Remove(this);
        if (_hop is null) return;
        _hop.Kill();
        EndHop();
    }

    /// <summary>Only the first bowling pin in <see cref="s_pins"/> checks the state of all pins.</summary>
    protected override void Update()
    {
        if (!ReferenceEquals(s_pins[0], this)) return;
        bool isOver = s_pins.Exists(static pin => pin.IsFallen) && !s_pins.Exists(static pin => pin.IsMoving);
        s_restTime = isOver ? s_restTime + Clock.Delta : 0;
        if (s_restTime < ResetDelay || !StageVisibility.IsStageVisible || !s_pins.TrueForAll(static pin => pin.IsInitialPositionFree)) return;
        float delay = 0;
        foreach (var pin in s_pins)
            if (pin.IsFallen || pin.IsDisplaced) pin.Hop(delay += HopInterval);
    }

    /// <summary>While it hops, the pin does not push other objects and can't be picked up.</summary>
    private void Hop(float delay)
    {
        SetPhysicsEnabled(false);
        _pin.SetTouchManagerRegistration(false);
        var (position, angles) = _pin.InitialPlacement;
        _hop = new Sequence().Insert(delay, Transform.JumpTo(position, HopHeight, 1, HopDuration)).Insert(delay, Transform.TurnTo(angles, HopDuration)).OnComplete(() =>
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
        _pin.ResetPlacement();
    }

    private void SetPhysicsEnabled(bool isEnabled)
    {
        if (_pin.Rigidbody is { } body) body.Kinematic = !isEnabled;
        foreach (var collider in Object.GetAll<Collider>()) collider.IsTrigger = !isEnabled;
    }
}
