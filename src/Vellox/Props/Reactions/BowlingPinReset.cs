using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Activities;

namespace Kestry.Vellox.Props;

/// <summary>One of several skittles. Once all have lain still for a while, those that were bowled over or pushed aside hop back to where they first stood, for the next game.</summary>
public sealed class BowlingPinReset : Component
{
    private const float Pause = 12, Duration = 0.6f, Later = 0.12f;      // seconds; they hop one after the other
    private const float Upright = 0.9f;
    private const float Height = 0.5f, Room = 1.2f, Aside = 0.05f, Away = 0.6f;        // metres; one that was carried away may stand there

    private static readonly List<BowlingPinReset> _all = [];
    private static float _waited;

    [Authored] private AudioClip? _landing = null;

    private AdventureModeProp _pin = null!;
    private Tween? _hop;

    static BowlingPinReset() => Statics.Resetting += static () =>
    {
        _all.Clear();
        _waited = 0;
    };

    private bool Lies => Transform.Up.Y < Upright;
    private bool IsAside => Vector3.Distance(Transform.Position, _pin.InitialPlacement.Position) is > Aside and < Away;
    private bool IsMoving => _hop is not null || _pin.IsHeld || _pin.Rigidbody is not { IsAtRest: true };
    private bool HasRoom => CharacterUtilities.ActiveCharacter?.SceneObject is not { } child || Vector3.Distance(child.Transform.Position, _pin.InitialPlacement.Position) > Room;

    protected override void OnWake() => _pin = Object.Need<AdventureModeProp>();
    protected override void OnEnabled() => _all.Add(this);

    protected override void OnDisabled()
    {
        _all.Remove(this);
        if (_hop is null) return;
        _hop.Kill();
        Stand();
    }

    /// <summary>The first one speaks for all.</summary>
    protected override void Update()
    {
        if (!ReferenceEquals(_all[0], this)) return;
        bool isOver = _all.Exists(static pin => pin.Lies) && !_all.Exists(static pin => pin.IsMoving);
        _waited = isOver ? _waited + Clock.Delta : 0;
        if (_waited < Pause || !StageVisibility.IsStageVisible || !_all.TrueForAll(static pin => pin.HasRoom)) return;
        float delay = 0;
        foreach (var pin in _all)
            if (pin.Lies || pin.IsAside) pin.Hop(delay += Later);
    }

    /// <summary>On its way it neither pushes anything nor is taken.</summary>
    private void Hop(float delay)
    {
        SetLoose(false);
        _pin.SetTouchManagerRegistration(false);
        var (place, angles) = _pin.InitialPlacement;
        _hop = new Sequence().Insert(delay, Transform.JumpTo(place, Height, 1, Duration)).Insert(delay, Transform.TurnTo(angles, Duration)).OnComplete(() =>
        {
            Stand();
            _pin.SetTouchManagerRegistration(true);
            CoreServices.Get<IAudioService>()?.PlaySFX(_landing, isStageSFX: false);
        });
    }

    private void Stand()
    {
        _hop = null;
        SetLoose(true);
        _pin.ResetPlacement();
    }

    private void SetLoose(bool isLoose)
    {
        if (_pin.Rigidbody is { } body) body.Kinematic = !isLoose;
        foreach (var collider in Object.GetAll<Collider>()) collider.IsTrigger = !isLoose;
    }
}
