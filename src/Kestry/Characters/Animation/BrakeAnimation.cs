using Kestry.Animations;

namespace Kestry.Characters;

/// <summary>Plays a braking animation when a running character gets a new destination behind it.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class BrakeAnimation : Component
{
    private const float MinDistanceSquared = 1e-10f;

    [Authored] private Navigator? _agent = null;
    [Authored] private Animator? _animator = null;
    [Authored] private AnimatorParameter _brakeParameter = new(), _speedParameter = new();
    [Authored] private string _brakeStateName = "";
    [Authored] private float _rearArcAngle = 90, _speedRatioThreshold = 0.9f;
    private Vector3 _previousDestination;

    protected override void Update()
    {
        if (_agent == null || Vector3.DistanceSquared(_agent.Destination, _previousDestination) < MinDistanceSquared)
            return;
        _previousDestination = _agent.Destination;
        if (!MovementChecks.IsBehind(Transform, _previousDestination, _rearArcAngle)) return;
        if (MovementChecks.IsInOrEntering(_animator!, _brakeStateName)) return;
        if (_animator!.GetFloat(_speedParameter) >= _speedRatioThreshold) _animator.SetTrigger(_brakeParameter);
    }
}
