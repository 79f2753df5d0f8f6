namespace Engine;

/// <param name="rotationAt">
/// Returns the new rotation. The arguments are the rotation at the start and the progress.
/// </param>
internal sealed class TurnTween(
    Transform transform, float seconds, bool isLocal, Func<Quaternion, float, Quaternion> rotationAt)
    : Tween(transform, seconds)
{
    private Quaternion from;

    private protected override void ReadStart() => from = isLocal ? transform.LocalRotation : transform.Rotation;

    private protected override void Apply(float progress)
    {
        var rotation = Quaternion.Normalize(rotationAt(from, progress));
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
    private readonly Transform transform;
    private readonly Vector3 to;
    private readonly float height;
    private readonly int jumps;
    private readonly bool isLocal;
    private bool isOnTheSpot;
    private Vector3 from, end;
    private Vector3 startOffset;                            // left by an unfinished jump; fades out during this one

    public JumpTween(Transform transform, Vector3 to, float height, int jumps, float seconds, bool isLocal)
        : base(transform, seconds)
    {
        this.transform = transform;
        this.to = to;
        this.height = height;
        this.jumps = Math.Max(1, jumps);
        this.isLocal = isLocal;
        Ease(Engine.Ease.Linear);
        isOnTheSpot = to == Position;
    }

    private Vector3 Position
    {
        get => isLocal ? transform.LocalPosition : transform.Position;
        set
        {
            if (isLocal) transform.LocalPosition = value;
            else transform.Position = value;
        }
    }

    private protected override void ReadStart()
    {
        (from, startOffset) = (Position, transform.GetVisualOffset(OffsetKind.Position));
        end = IsRelative ? from + to : to;
        // isOnTheSpot was determined when the tween was created. Earlier tweens of the same sequence may have moved the
        // object since then, so check again.
        isOnTheSpot &= end == from || !IsInSequence && !IsRelative;
    }

    private protected override void Apply(float progress)
    {
        float jumpProgress = progress * jumps;
        jumpProgress -= MathF.Floor(jumpProgress);
        var arc = new Vector3(0, 4 * height * jumpProgress * (1 - jumpProgress), 0);
        if (!isOnTheSpot)
        {
            Position = progress >= 1 ? end : Vector3.Lerp(from, end, progress) + arc;
            return;
        }
        if (!isLocal && transform.Parent is { } parent) arc = Vector3.TransformNormal(arc, parent.WorldToLocal);
        bool isOnGround = progress is 0 or >= 1;
        transform.SetVisualOffset(OffsetKind.Position, isOnGround ? default : arc + startOffset * (1 - progress));
    }

    private protected override void OnKilled()
    {
        if (isOnTheSpot && HasStarted) transform.SetVisualOffset(OffsetKind.Position, default);
    }
}

/// <summary>Reduces the visual offset of an object from a certain distance to zero.</summary>
internal sealed class GlideTween : Tween
{
    private readonly Transform transform;
    private readonly Vector3 startOffset;

    public GlideTween(Transform transform, Vector3 from, float seconds) : base(transform, seconds)
    {
        this.transform = transform;
        transform.VisualPosition = from;                    // the tween may only start in the next frame
        startOffset = transform.GetVisualOffset(OffsetKind.Position);
    }

    private protected override void Apply(float progress) =>
        transform.SetVisualOffset(OffsetKind.Position, startOffset * (1 - progress));
    private protected override void OnKilled() => transform.SetVisualOffset(OffsetKind.Position, default);
}

/// <summary>Moves through points, in a straight line from each to the next.</summary>
internal sealed class PathTween : Tween
{
    private const float LookAhead = 0.4f;                   // metres; avoids sudden turns at corners

    private readonly Transform transform;
    private readonly Vector3[] points;                      // the first one is the start position
    private readonly float[] distances;                     // distance along the path from the start to each point
    private readonly bool facesForward;
    private readonly float speed;                           // metres per second, if the tween is speed-based

    public PathTween(Transform transform, IReadOnlyList<Vector3> points, float seconds, bool facesForward)
        : base(transform, seconds)
    {
        this.transform = transform;
        this.points = [default, .. points];
        distances = new float[points.Count + 1];
        this.facesForward = facesForward;
        speed = seconds;
        Ease(Engine.Ease.Linear);
    }

    private protected override void ReadStart()
    {
        points[0] = transform.Position;
        if (IsRelative)
            for (int i = 1; i < points.Length; i++) points[i] += points[0];
        MeasureDistances();
    }

    /// <summary>Measures the path before the tween starts.</summary>
    /// <remarks>Until then, the points of a relative path are offsets from the start position.</remarks>
    private protected override void Measure()
    {
        points[0] = IsRelative ? default : transform.Position;
        MeasureDistances();
    }

    private void MeasureDistances()
    {
        for (int i = 1; i < points.Length; i++)
            distances[i] = distances[i - 1] + Vector3.Distance(points[i - 1], points[i]);
        if (IsSpeedBased && !IsInSequence) LoopDuration = speed <= 0 ? 0 : distances[^1] / speed;
    }

    private protected override void Apply(float progress)
    {
        float distance = Math.Clamp(progress, 0, 1) * distances[^1];
        var position = progress >= 1 ? points[^1] : PositionAt(distance);
        if (facesForward) FaceForward(distance);
        transform.Position = position;
    }

    private void FaceForward(float distance)
    {
        var forward = PositionAt(distance + LookAhead) - PositionAt(Math.Max(0, distance - LookAhead / 4));
        forward.Y = 0;
        if (forward.Length() > 0.01f) transform.LookAlong(forward);
    }

    private Vector3 PositionAt(float distance)
    {
        int next = 1;
        while (next < points.Length - 1 && distances[next] < distance) next++;
        if (points.Length == 1) return points[0];
        float progress = Maths.InverseLerp(distances[next - 1], distances[next], distance);
        return Vector3.Lerp(points[next - 1], points[next], progress);
    }
}
