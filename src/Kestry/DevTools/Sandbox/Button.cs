namespace Kestry.Sandbox.DemoTemplates.Toggles;

/// <summary>Animates a push button: when its switch is tapped, a part of the button moves in and out again.</summary>
public sealed class Button : AnimatedToggle
{
    [Authored] private Transform? _part = null;
    [Authored] private Vector3 _targetPosition = Vector3.Zero;

    protected override Tween? Animate() => _part.OrNull()?.MoveLocalTo(_targetPosition, _animationDuration);
}
