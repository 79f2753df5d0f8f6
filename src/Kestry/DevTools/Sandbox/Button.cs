namespace Kestry.Sandbox.DemoTemplates.Toggles;

/// <summary>Presses a part in when a switch is tapped.</summary>
public sealed class Button : AnimatedToggle
{
    [Authored] private Transform? _part = null;
    [Authored] private Vector3 _targetPosition = Vector3.Zero;

    protected override Tween? Animate() => _part == null ? null : _part.MoveLocalTo(_targetPosition, _animationDuration);
}
