namespace Kestry.Vellox.Props;

/// <summary>
/// Lets a prop roll on if it is released while it is being moved. For example, a ball can knock over bowling pins.
/// After a tap, the prop hops.
/// </summary>
/// <remarks>The prop starts to roll at the last free position over which it was held.</remarks>
public sealed class Momentum : Component
{
    private const float MinSpeed = 1, MaxSpeed = 6;                // metres per second

    // Metres
    private const float HopHeight = 0.15f;                         // low enough for a finger that drums on the prop
    private const float MaxStartHeight = 0.15f;                    // above the ground, at the start of a hop

    // Seconds
    // The speed is averaged over this time. A prop that is held still for longer before its release does not roll.
    private const float SmoothingTime = 0.08f;
    private const float HopDuration = 0.45f;

    [Authored] private NavMeshDraggableProp? _prop = null;

    private Vector3 _lastPosition, _lastFreePosition, _velocity;
    private double _pickUpTime;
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

    private void OnPickedUp(Prop prop)
    {
        _lastPosition = _lastFreePosition = Transform.Position;
        _velocity = default;
        _pickUpTime = Clock.Time;
    }

    private void OnReleased(Prop prop) => _isReleased = true;

    protected override void LateUpdate()
    {
        if (_isReleased) RollOrHop();
        if (!_prop!.IsHeld || Clock.Delta <= 0) return;
        var velocity = (Transform.Position - _lastPosition).WithY(0) / Clock.Delta;
        _velocity = Vector3.Lerp(velocity, _velocity, MathF.Exp(-Clock.Delta / SmoothingTime));
        _lastPosition = Transform.Position;
        if (_prop.HasValidPlacement) _lastFreePosition = _lastPosition;
    }

    private void RollOrHop()
    {
        _isReleased = false;
        if (_prop!.IsOverFallZone) return;
        if (_velocity.Length() >= MinSpeed) Roll();
        else if (Clock.Time < _pickUpTime + TapLimits.Duration) Hop();
    }

    private void Roll()
    {
        if (Get<Rigidbody>() is not { Kinematic: false } body) return;
        var shown = Transform.VisualPosition;
        // The prop is already gliding to where the player has put it down.
        Tweens.Kill(Transform);
        Transform.Position = _lastFreePosition;
        Transform.GlideFrom(shown, Glide.GetDuration(Vector3.Distance(shown, _lastFreePosition)));
        body.Velocity = _velocity.Normalized() * Math.Min(_velocity.Length(), MaxSpeed);
    }

    /// <remarks>Only the picture hops, so the prop stays where the player has put it.</remarks>
    private void Hop()
    {
        var shown = Transform.VisualPosition;
        // If the player taps the prop during a hop, it first comes down. Otherwise, a series of taps would lift it.
        if (shown.Y > Transform.Position.Y + MaxStartHeight) return;
        Tweens.Kill(Transform);
        Transform.VisualPosition = shown;
        Transform.JumpTo(Transform.Position, HopHeight, jumps: 1, HopDuration);
    }
}
