namespace Kestry.Vellox.Props;

/// <summary>Let go in motion, it rolls on, from the last free ground under it: who carries a ball to the skittles wants them to fall.</summary>
public sealed class Momentum : Component
{
    private const float Least = 1, Most = 6;                // metres a second
    private const float Memory = 0.08f;                      // seconds; a hand that rests has forgotten where it came from

    [Authored] private NavMeshDraggableProp? _prop = null;

    private Vector3 _place, _free, _way;
    private bool _isLetGo;

    protected override void OnFieldsRestored() => _prop ??= Get<NavMeshDraggableProp>();

    protected override void OnEnabled()
    {
        _prop!.TouchBegan += OnTaken;
        _prop.TouchEnded += OnLetGo;
    }

    protected override void OnDisabled()
    {
        _prop!.TouchBegan -= OnTaken;
        _prop.TouchEnded -= OnLetGo;
    }

    private void OnTaken(Prop prop) => (_place, _free, _way) = (Transform.Position, Transform.Position, default);
    private void OnLetGo(Prop prop) => _isLetGo = true;

    protected override void LateUpdate()
    {
        if (_isLetGo) Roll();
        if (!_prop!.IsHeld || Clock.Delta <= 0) return;
        _way = Vector3.Lerp((Transform.Position - _place).WithY(0) / Clock.Delta, _way, MathF.Exp(-Clock.Delta / Memory));
        _place = Transform.Position;
        if (_prop.HasValidPlacement) _free = _place;
    }

    private void Roll()
    {
        _isLetGo = false;
        if (_prop!.IsOverFallZone || _way.Length() < Least || Get<Rigidbody>() is not { Kinematic: false } body) return;
        Transform.Position = _free;
        body.Velocity = _way.Normalized() * Math.Min(_way.Length(), Most);
    }
}
