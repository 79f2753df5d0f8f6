namespace Engine;

/// <param name="rotationAt">
/// Returns the new rotation. The arguments are the rotation at the start and the progress.
/// </param>
internal sealed class TurnTween(
    Transform transform, float seconds, bool isLocal, Func<Quaternion, float, Quaternion> rotationAt)
    : Tween(transform, seconds)
{
    private Quaternion _from;

    private protected override void ReadStart() => _from = isLocal ? transform.LocalRotation : transform.Rotation;

    private protected override void Apply(float progress)
    {
        var rotation = Quaternion.Normalize(rotationAt(_from, progress));
        if (isLocal) transform.LocalRotation = rotation;
        else transform.Rotation = rotation;
    }
}

/// <summary>Moves an object to a position in one or more jumps.</summary>
/// <remarks>
/// A jump on the spot only changes the visual offset of the object, so other code can move the object during the jump.
/// </remarks>
internal sealed class JumpTween : Tween
{
    private readonly Transform _transform;
    private readonly Vector3 _to;
    private readonly float _height;
    private readonly int _jumps;
    private readonly bool _isLocal;
    private bool _isOnTheSpot;
    private Vector3 _from, _end;
    private Vector3 _startOffset;                           // left by an unfinished jump; fades out during this one

    public JumpTween(Transform transform, Vector3 to, float height, int jumps, float seconds, bool isLocal)
        : base(transform, seconds)
    {
        _transform = transform;
        _to = to;
        _height = height;
        _jumps = Math.Max(1, jumps);
        _isLocal = isLocal;
        Ease(Engine.Ease.Linear);
        _isOnTheSpot = to == Position;
    }

    private Vector3 Position
    {
        get => _isLocal ? _transform.LocalPosition : _transform.Position;
        set
        {
            if (_isLocal) _transform.LocalPosition = value;
            else _transform.Position = value;
        }
    }

    private protected override void ReadStart()
    {
        (_from, _startOffset) = (Position, _transform.GetVisualOffset(OffsetKind.Position));
        _end = IsRelative ? _from + _to : _to;
        // _isOnTheSpot was determined when the tween was created. Earlier tweens of the same sequence may have moved
        // the object since then, so check again.
        _isOnTheSpot &= _end == _from || !IsInSequence && !IsRelative;
    }

    private protected override void Apply(float progress)
    {
        float jumpProgress = progress * _jumps;
        jumpProgress -= MathF.Floor(jumpProgress);
        var arc = new Vector3(0, 4 * _height * jumpProgress * (1 - jumpProgress), 0);
        if (!_isOnTheSpot)
        {
            Position = progress >= 1 ? _end : Vector3.Lerp(_from, _end, progress) + arc;
            return;
        }
        if (!_isLocal && _transform.Parent is { } parent) arc = Vector3.TransformNormal(arc, parent.WorldToLocal);
        bool isOnGround = progress is 0 or >= 1;
        _transform.SetVisualOffset(OffsetKind.Position, isOnGround ? default : arc + _startOffset * (1 - progress));
    }

    private protected override void OnKilled()
    {
        if (_isOnTheSpot && HasStarted) _transform.SetVisualOffset(OffsetKind.Position, default);
    }
}

/// <summary>Reduces the visual offset of an object from a certain distance to zero.</summary>
internal sealed class GlideTween : Tween
{
    private readonly Transform _transform;
    private readonly Vector3 _startOffset;

    public GlideTween(Transform transform, Vector3 from, float seconds) : base(transform, seconds)
    {
        _transform = transform;
        transform.VisualPosition = from;                    // the tween may only start in the next frame
        _startOffset = transform.GetVisualOffset(OffsetKind.Position);
    }

    private protected override void Apply(float progress) =>
        _transform.SetVisualOffset(OffsetKind.Position, _startOffset * (1 - progress));
    private protected override void OnKilled() => _transform.SetVisualOffset(OffsetKind.Position, default);
}

/// <summary>Moves through points, in a straight line from each to the next.</summary>
internal sealed class PathTween : Tween
{
    private const float LookAhead = 0.4f;                   // metres; avoids sudden turns at corners

    private readonly Transform _transform;
    private readonly Vector3[] _points;                     // the first one is the start position
    private readonly float[] _distances;                    // distance along the path from the start to each point
    private readonly bool _facesForward;
    private readonly float _speed;                          // metres per second, if the tween is speed-based

    public PathTween(Transform transform, IReadOnlyList<Vector3> points, float seconds, bool facesForward)
        : base(transform, seconds)
    {
        _transform = transform;
        _points = [default, .. points];
        _distances = new float[points.Count + 1];
        _facesForward = facesForward;
        _speed = seconds;
        Ease(Engine.Ease.Linear);
    }

    private protected override void ReadStart()
    {
        _points[0] = _transform.Position;
        if (IsRelative)
            for (int i = 1; i < _points.Length; i++) _points[i] += _points[0];
        MeasureDistances();
    }

    /// <summary>Measures the path before the tween starts.</summary>
    /// <remarks>Until then, the points of a relative path are offsets from the start position.</remarks>
    private protected override void Measure()
    {
        _points[0] = IsRelative ? default : _transform.Position;
        MeasureDistances();
    }

    private void MeasureDistances()
    {
        for (int i = 1; i < _points.Length; i++)
            _distances[i] = _distances[i - 1] + Vector3.Distance(_points[i - 1], _points[i]);
        if (IsSpeedBased && !IsInSequence) LoopDuration = _speed <= 0 ? 0 : _distances[^1] / _speed;
    }

    private protected override void Apply(float progress)
    {
        float distance = Math.Clamp(progress, 0, 1) * _distances[^1];
        var position = progress >= 1 ? _points[^1] : PositionAt(distance);
        if (_facesForward) FaceForward(distance);
        _transform.Position = position;
    }

    private void FaceForward(float distance)
    {
        var forward = PositionAt(distance + LookAhead) - PositionAt(Math.Max(0, distance - LookAhead / 4));
        forward.Y = 0;
        if (forward.Length() > 0.01f) _transform.LookAlong(forward);
    }

    private Vector3 PositionAt(float distance)
    {
        int next = 1;
        while (next < _points.Length - 1 && _distances[next] < distance) next++;
        if (_points.Length == 1) return _points[0];
        float progress = Maths.InverseLerp(_distances[next - 1], _distances[next], distance);
        return Vector3.Lerp(_points[next - 1], _points[next], progress);
    }
}
