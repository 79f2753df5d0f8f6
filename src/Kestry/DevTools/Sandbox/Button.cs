namespace Kestry.Sandbox.DemoTemplates.Toggles;

/// <summary>A part that is pressed in.</summary>
public sealed class Button : AnimatedToggle
{
    [Authored] private Transform? _part = null;
    [Authored] private Vector3 _targetPosition = Vector3.Zero;

    protected override Tween? Animate() => _part == null ? null : _part.MoveLocalTo(_targetPosition, _animationDuration);
}
