namespace Kestry.Vellox.Props;

/// <summary>
/// Lets a prop roll on if it is released while it is being moved. For example, a ball can knock over bowling pins.
/// </summary>
/// <remarks>The prop starts to roll at the last free position over which it was held.</remarks>
public sealed class Momentum : Component
{
    private const float MinSpeed = 1, MaxSpeed = 6;                // metres per second
    // Seconds over which the speed is averaged; a prop that is held still for longer before its release does not roll.
    private const float SmoothingTime = 0.08f;

    [Authored] private NavMeshDraggableProp? _prop = null;

    private Vector3 _lastPosition, _lastFreePosition, _velocity;
    private bool _isReleased;

    protected override void OnFieldsRestored() => _prop ??= Get<NavMeshDraggableProp>();

    protected override void OnEnabled()
    {
        _prop!.TouchBegan += OnPickedUp;
        _prop.TouchEnded += OnReleased;
    }

    protected override void OnDisabled()
    {
        _prop!.TouchBegan -= OnPickedUp;
        _prop.TouchEnded -= OnReleased;
    }

    private void OnPickedUp(Prop prop) =>
        (_lastPosition, _lastFreePosition, _velocity) = (Transform.Position, Transform.Position, default);
    private void OnReleased(Prop prop) => _isReleased = true;

    protected override void LateUpdate()
    {
        if (_isReleased) Roll();
        if (!_prop!.IsHeld || Clock.Delta <= 0) return;
        _velocity = Vector3.Lerp((Transform.Position - _lastPosition).WithY(0) / Clock.Delta, _velocity, MathF.Exp(-Clock.Delta / SmoothingTime));
        _lastPosition = Transform.Position;
        if (_prop.HasValidPlacement) _lastFreePosition = _lastPosition;
    }

    private void Roll()
    {
        _isReleased = false;
        if (_prop!.IsOverFallZone || _velocity.Length() < MinSpeed || Get<Rigidbody>() is not { Kinematic: false } body)
            return;
        var shown = Transform.VisualPosition;
        // The prop is already gliding to where the player has put it down.
        Tweens.Kill(Transform);
        Transform.Position = _lastFreePosition;
        Transform.GlideFrom(shown, Glide.GetDuration(Vector3.Distance(shown, _lastFreePosition)));
        body.Velocity = _velocity.Normalized() * Math.Min(_velocity.Length(), MaxSpeed);
    }
}
