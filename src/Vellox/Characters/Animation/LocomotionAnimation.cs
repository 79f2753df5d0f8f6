using Kestry.Animations;

namespace Kestry.Characters;

/// <summary>
/// Matches the walk animation to a character's speed, and lets a running character brake when its destination is behind
/// it.
/// </summary>
public sealed class LocomotionAnimation : CharacterAnimation
{
    [Authored] private Navigator? _agent = null;
    [Authored] private AnimatorParameter _acceleratingParameter = new("Accelerating");
    [Authored] private AnimatorParameter _brakeParameter = new("HoofBrakeTrigger");
    [Authored] private AnimatorParameter _speedParameter = new("RunSpeed");
    /// <summary>Minimum speed at which a character brakes, as a fraction of its maximum speed.</summary>
    [Authored] private float _brakeSpeedThreshold = 0.95f;
    [Authored] private string _brakeStateName = "HoofBrake";
    /// <summary>Size of the area that counts as behind the character.</summary>
    /// <remarks>See <see cref="MovementChecks.IsBehind"/>.</remarks>
    [Authored] private float _rearArcAngle = 90;

    private IdleAnimation? _idleAnimation;
    private float _previousSpeedRatio;

    protected override void OnWake() => _idleAnimation = Get<IdleAnimation>();

    protected override void Update()
    {
        if (_agent == null) return;
        // A disabled agent has no destination. Other code may be moving the character, for example up to a seat.
        bool mayBrake = _agent.Enabled && _previousSpeedRatio >= _brakeSpeedThreshold;
        if (mayBrake && MovementChecks.IsBehind(Transform, _agent.Destination, _rearArcAngle)) Brake();

        float ratio = _agent.Speed > 0 ? _agent.Velocity.Length() / _agent.Speed : 0;
        if (MainBodyAnimator is { } mainBody) SetParameters(mainBody, ratio);
        if (BodyPartsAnimators is { } parts)
            foreach (var part in parts)
                if (part != null) SetParameters(part, ratio);
        if (_idleAnimation != null)
            foreach (var item in _idleAnimation.CustomIdleObjects)
                if (item != null) item.SetFloat(_speedParameter, ratio);
        _previousSpeedRatio = ratio;
    }

    private void Brake()
    {
        if (MainBodyAnimator is not { } body) return;
        if (!MovementChecks.IsInOrEntering(body, _brakeStateName)) body.SetTrigger(_brakeParameter);
    }

    private void SetParameters(Animator animator, float ratio)
    {
        animator.SetBool(_acceleratingParameter, _previousSpeedRatio < ratio);
        animator.SetFloat(_speedParameter, ratio);
    }
}
