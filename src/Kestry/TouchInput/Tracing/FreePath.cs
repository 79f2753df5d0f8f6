namespace Kestry.Tracing;

/// <summary>A path that can be traced from anywhere, in both directions and in several parts.</summary>
/// <remarks>
/// A line begins where the finger lands, and its end follows the finger along the path. If the finger goes back over
/// the line, the position goes with it, and the line can also grow at its other end. If the finger leaves the line, it
/// has to come back to the position. To continue elsewhere, the player lifts it.
/// </remarks>
internal sealed class FreePath : TracedPath
{
    private const float MinTracedPart = 0.9f;
    /// <summary>
    /// The finger may leave out this much of the path at once, relative to the range: small children cut corners, and dry
    /// fingers skip.
    /// </summary>
    private const float MaxShortcut = 1.5f;

    private readonly List<int> _reached = [];               // all points of the line
    private readonly bool[] _isReached;
    private readonly bool _isClosed;                        // the last point is next to the first one
    private readonly List<int> _part = [];                  // the result of GetPart
    private int _current;                                   // the index of Position
    private bool _hasLanded;
    private bool _isLost;                                   // the finger has left the line, and isn't back yet

    public FreePath(IEnumerable<Vector3> points, float range, Camera camera) : base(points, range, camera)
    {
        _isReached = new bool[Points.Count];
        _isClosed = Vector3.Distance(Points[0], Points[^1]) < range;
    }

    public override Vector3 Position => Points[_current];
    public override int ReachedCount => _reached.Count;
    public override bool IsGoodEnough => ReachedCount >= Points.Count * MinTracedPart;

    // ---- Following the finger ----

    public override bool Follow(Vector2 start, Vector2 finger)
    {
        if (!_hasLanded && !TryLand(start, finger)) return false;
        if (_isLost && GetDistance(finger, _current) >= Range / 2) return false;
        GrowTowards(finger);
        bool isAtEnd = FindEnd(out _) == _current;
        if (!isAtEnd || GetDistance(finger, _current) >= Range) _current = FindNearest(finger, _reached);
        _isLost = GetDistance(finger, _current) >= Range;
        return !_isLost;
    }

    public override void Lift()
    {
        _hasLanded = _isLost = false;
        _current = FindEnd(out _);
    }

    private bool TryLand(Vector2 start, Vector2 finger)
    {
        int landing = FindLanding(start, finger);
        if (GetDistance(start, landing) >= Range) return false;
        // Close the gap if the player continues the line, but has not landed exactly at its end.
        if (ReachedCount > 0 && GetDistance(start, _current) < Range) GrowTowards(start);
        _current = landing;
        Reach(landing);
        _hasLanded = true;
        return true;
    }

    /// <summary>Returns the point of the path where a finger has landed.</summary>
    /// <remarks>Where the path crosses itself, this is on the part that leads in the direction of the finger.</remarks>
    private int FindLanding(Vector2 start, Vector2 finger)
    {
        int landing = 0;
        float lowestDeviation = float.PositiveInfinity;
        for (int i = 0; i < Points.Count; i++)
        {
            var direction = (Points[Math.Min(i + 1, Points.Count - 1)] - Points[Math.Max(i - 1, 0)]).Normalized();
            var movement = Project(finger, i) - Project(start, i);
            float deviation = GetDistance(start, i) + Vector3.Cross(movement, direction).Length();
            if (deviation >= lowestDeviation) continue;
            landing = i;
            lowestDeviation = deviation;
        }
        return landing;
    }

    private void GrowTowards(Vector2 finger)
    {
        int next = FindNext(finger, 1), previous = FindNext(finger, -1);
        int step = GetDistance(finger, next) < GetDistance(finger, previous) ? 1 : -1;
        int target = step > 0 ? next : previous;
        if (_isReached[target]) return;
        while (_current != target)
        {
            _current = GetIndex(_current + step);
            Reach(_current);
        }
    }

    /// <summary>Returns an end of the line, or the point beyond it that is nearest to the finger.</summary>
    /// <remarks>
    /// The position may be a short way before this end: after a sharp corner, an unsteady finger is often nearer to the
    /// part before it.
    /// </remarks>
    private int FindNext(Vector2 finger, int step)
    {
        int end = GetPart(_current, step, isReached: true)[^1];
        return FindNearest(finger, GetPart(end, step, isReached: false));
    }

    /// <summary>Returns a point and those after it, up to the length of a shortcut.</summary>
    /// <param name="isReached">Whether to stop at the end of the line, or where the next line begins.</param>
    private List<int> GetPart(int start, int step, bool isReached)
    {
        _part.Clear();
        _part.Add(start);
        float length = 0;
        while (length < Range * MaxShortcut && GetIndex(_part[^1] + step) is var next and >= 0)
        {
            if (_isReached[next] != isReached) break;
            length += Vector3.Distance(Points[_part[^1]], Points[next]);
            _part.Add(next);
        }
        return _part;
    }

    private int FindNearest(Vector2 finger, List<int> points)
    {
        int nearest = points[0];
        foreach (int point in points)
            if (GetDistance(finger, point) < GetDistance(finger, nearest)) nearest = point;
        return nearest;
    }

    /// <summary>Returns -1 beyond the ends of a path that is not closed.</summary>
    private int GetIndex(int i)
    {
        if (_isClosed) return (i + Points.Count) % Points.Count;
        return i < Points.Count ? i : -1;
    }

    private void Reach(int point)
    {
        if (_isReached[point]) return;
        _isReached[point] = true;
        _reached.Add(point);
    }

    public override void Complete()
    {
        for (int i = 0; i < Points.Count; i++) Reach(i);
    }

    // ---- The line ----

    public override void GetLine(List<Vector3> line)
    {
        line.Clear();
        for (int i = 0; i < Points.Count; i++)
        {
            if (!_isReached[i]) continue;
            if (line.Count > 0 && !_isReached[i - 1]) line.Add(LineRenderer.Gap);
            line.Add(Points[i]);
        }
        if (_isClosed && _isReached[0] && _isReached[^1]) line.Add(Points[0]);
    }

    public override List<Vector3> GetNextPart()
    {
        int end = FindEnd(out int step);
        List<Vector3> part = [Points[end]];
        while (part.Count < Points.Count && GetIndex(end + part.Count * step) is var next and >= 0 && !_isReached[next])
            part.Add(Points[next]);
        return part;
    }

    /// <summary>Returns the end of the line that is nearest to the position, along the path.</summary>
    /// <param name="step">The direction in which the path goes on: 1 or -1.</param>
    private int FindEnd(out int step)
    {
        step = 1;
        if (ReachedCount == 0) return _current;
        for (int distance = 1; distance < Points.Count; distance++)
            for (step = 1; step >= -1; step -= 2)
                if (GetIndex(_current + distance * step) is var next and >= 0 && !_isReached[next])
                    return GetIndex(next - step);
        return _current;
    }
}
