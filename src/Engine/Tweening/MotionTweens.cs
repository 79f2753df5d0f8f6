namespace Engine;

internal sealed class TurnTween(Transform moved, float seconds, bool isLocal, Func<Quaternion, float, Quaternion> at) : Tween(moved, seconds)
{
    private Quaternion from;

    private protected override void ReadStart() => from = isLocal ? moved.LocalRotation : moved.Rotation;

    private protected override void Show(float part)
    {
        var turn = Quaternion.Normalize(at(from, part));
        if (isLocal) moved.LocalRotation = turn;
        else moved.Rotation = turn;
    }
}

/// <summary>Over the straight way. Who hops on the spot leaves that to others, and comes down wherever they lead her.</summary>
internal sealed class JumpTween : Tween
{
    private readonly Transform moved;
    private readonly Vector3 to;
    private readonly float height;
    private readonly int jumps;
    private readonly bool isLocal;
    private bool isOnTheSpot;
    private Vector3 from, end;
    private Vector3 fall;                                   // from where the hop before has led

    public JumpTween(Transform moved, Vector3 to, float height, int jumps, float seconds, bool isLocal) : base(moved, seconds)
    {
        (this.moved, this.to, this.height, this.jumps, this.isLocal) = (moved, to, height, Math.Max(1, jumps), isLocal);
        Ease(Engine.Ease.Linear);
        isOnTheSpot = to == Place;
    }

    private Vector3 Place
    {
        get => isLocal ? moved.LocalPosition : moved.Position;
        set
        {
            if (isLocal) moved.LocalPosition = value;
            else moved.Position = value;
        }
    }

    private protected override void ReadStart()
    {
        (from, fall) = (Place, moved.Away(Swung.Position));
        end = IsRelative ? from + to : to;
        isOnTheSpot &= end == from || !IsPart && !IsRelative;                // a sequence may lead back to there
    }

    private protected override void Show(float part)
    {
        float jump = part * jumps;
        jump -= MathF.Floor(jump);
        var arc = new Vector3(0, 4 * height * jump * (1 - jump), 0);
        if (!isOnTheSpot)
        {
            Place = part >= 1 ? end : Vector3.Lerp(from, end, part) + arc;
            return;
        }
        if (!isLocal && moved.Parent is { } parent) arc = Vector3.TransformNormal(arc, parent.WorldToLocal);
        moved.Swing(Swung.Position, part is 0 or >= 1 ? default : arc + fall * (1 - part));
    }

    private protected override void LetGo()
    {
        if (isOnTheSpot) moved.Swing(Swung.Position, default);
    }
}

/// <summary>Straight from point to point.</summary>
internal sealed class PathTween : Tween
{
    private const float Ahead = 0.4f;                       // metres: who looks a little ahead does not jerk round corners

    private readonly Transform moved;
    private readonly Vector3[] points;                      // the first one is where it starts
    private readonly float[] lengths;                       // from the start up to each point
    private readonly bool faces;
    private readonly float speed;

    public PathTween(Transform moved, IReadOnlyList<Vector3> points, float seconds, bool faces) : base(moved, seconds)
    {
        this.moved = moved;
        this.points = [default, .. points];
        lengths = new float[points.Count + 1];
        this.faces = faces;
        speed = seconds;
        Ease(Engine.Ease.Linear);
    }

    private protected override void ReadStart()
    {
        points[0] = moved.Position;
        if (IsRelative)
            for (int i = 1; i < points.Length; i++) points[i] += points[0];
        Measure();
    }

    private protected override void Measure()
    {
        points[0] = moved.Position;
        for (int i = 1; i < points.Length; i++) lengths[i] = lengths[i - 1] + Vector3.Distance(points[i - 1], points[i]);
        if (IsSpeedBased && !IsPart) Length = speed <= 0 ? 0 : lengths[^1] / speed;
    }

    private protected override void Show(float part)
    {
        float way = Math.Clamp(part, 0, 1) * lengths[^1];
        var at = part >= 1 ? points[^1] : At(way);
        if (faces && At(way + Ahead) - At(Math.Max(0, way - Ahead / 4)) is var forward && (forward with { Y = 0 }).Length() > 0.01f) moved.LookAlong(forward with { Y = 0 });
        moved.Position = at;
    }

    private Vector3 At(float way)
    {
        int next = 1;
        while (next < points.Length - 1 && lengths[next] < way) next++;
        if (points.Length == 1) return points[0];
        return Vector3.Lerp(points[next - 1], points[next], Maths.InverseLerp(lengths[next - 1], lengths[next], way));
    }
}
