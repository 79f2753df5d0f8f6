namespace Kestry.Tracing;

/// <summary>A path that has to be traced from its start to its end, such as a letter.</summary>
internal sealed class OrderedPath(IEnumerable<Vector3> points, float range, Camera camera)
    : TracedPath(points, range, camera)
{
    private int _reachedCount = 1;

    public override Vector3 Position => Points[_reachedCount - 1];
    public override int ReachedCount => _reachedCount;
    public override bool IsGoodEnough => false;

    public override bool Follow(int touchId, Vector2 start, Vector2 finger)
    {
        // A fast finger passes several points within a frame.
        while (!IsComplete)
        {
            if (GetDistance(finger, _reachedCount) >= Range) return false;
            if (!HasPassedNext(finger) && !CutsCorner(finger)) return true;
            _reachedCount++;
        }
        return true;
    }

    private bool HasPassedNext(Vector2 finger)
    {
        var next = Points[_reachedCount];
        return Vector3.Dot(next - Project(finger, _reachedCount), next - Position) < 0;
    }

    /// <summary>
    /// Returns whether the finger takes a shortcut: it is nearer to a later point of the path than to the next one.
    /// Small children often turn before they reach a corner.
    /// </summary>
    private bool CutsCorner(Vector2 finger)
    {
        var position = Project(finger, _reachedCount);
        float distance = Vector3.Distance(Points[_reachedCount], position), ahead = 0;
        for (int i = _reachedCount + 1; i < Points.Count && ahead < Range; i++)
        {
            if (Vector3.Distance(Points[i], position) < distance) return true;
            ahead += Vector3.Distance(Points[i - 1], Points[i]);
        }
        return false;
    }

    public override void Complete() => _reachedCount = Points.Count;

    public override void GetLine(List<Vector3> line)
    {
        line.Clear();
        line.AddRange(Points[.._reachedCount]);
    }

    public override List<Vector3> GetNextPart() => Points[(_reachedCount - 1)..];
}
