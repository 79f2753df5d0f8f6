namespace Kestry.Tracing;

/// <summary>A path that can be traced from anywhere, in both directions and in several parts.</summary>
/// <remarks>
/// The end of the line is always at the point nearest to the finger, but it only moves along the path. If the finger
/// crosses another part of the path, the line doesn't jump there. To continue elsewhere, the player lifts the finger.
/// </remarks>
internal sealed class FreePath : TracedPath
{
    private const float MinTracedPart = 0.9f;
    /// <summary>
    /// The finger may leave out this much of the path at once, relative to the range: small children cut corners, and dry
    /// fingers skip.
    /// </summary>
    private const float MaxShortcut = 1.5f;

    private readonly bool[] _isReached;
    private readonly bool _isClosed;                        // the last point is next to the first one
    private int _current;                                   // the index of Position
    private int _reachedCount;
    private bool _hasLanded;
    private bool _isLost;                                   // the finger has left the path, and isn't back yet

    public FreePath(IEnumerable<Vector3> points, float range, Camera camera) : base(points, range, camera)
    {
        _isReached = new bool[Points.Count];
        _isClosed = Vector3.Distance(Points[0], Points[^1]) < range;
    }

    public override Vector3 Position => Points[_current];
    public override int ReachedCount => _reachedCount;
    public override bool IsGoodEnough => _reachedCount >= Points.Count * MinTracedPart;

    // ---- Following the finger ----

    public override bool Follow(Vector2 start, Vector2 finger)
    {
        if (!_hasLanded)
        {
            if (!TryLand(start, finger)) return false;
            // Until then, the direction of the finger isn't certain.
            _hasLanded = Vector3.Distance(Project(start, _current), Project(finger, _current)) >= Range;
        }
        if (_isLost && GetDistance(finger, _current) >= Range) return false;
        while (FindNearestAround(finger) is var nearest && nearest != _current) DrawTo(nearest);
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
        if (GetLength(_current, landing) < Range * MaxShortcut) DrawTo(landing);
        _current = landing;
        Reach(landing);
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

    /// <summary>
    /// Returns the point nearest to the finger, among those that are in range and within a short way along the path.
    /// </summary>
    private int FindNearestAround(Vector2 finger)
    {
        int nearest = _current;
        float lowestDistance = Math.Min(Range, GetDistance(finger, _current));
        for (int step = -1; step <= 1; step += 2)
        {
            float length = 0;
            int previous = _current;
            while (length < Range * MaxShortcut && GetIndex(previous + step) is var i and >= 0)
            {
                length += Vector3.Distance(Points[previous], Points[i]);
                previous = i;
                float distance = GetDistance(finger, i);
                if (distance >= lowestDistance) continue;
                nearest = i;
                lowestDistance = distance;
            }
        }
        return nearest;
    }

    private void DrawTo(int point)
    {
        int step = GetStep(_current, point);
        while (_current != point)
        {
            _current = GetIndex(_current + step);
            Reach(_current);
        }
    }

    /// <summary>Returns the direction of the shortest way along the path: 1 towards its end, -1 towards its start.</summary>
    private int GetStep(int from, int to)
    {
        bool isAcrossEnd = _isClosed && Math.Abs(to - from) > Points.Count / 2;
        return to > from != isAcrossEnd ? 1 : -1;
    }

    private float GetLength(int from, int to)
    {
        float length = 0;
        int step = GetStep(from, to);
        for (int i = from; i != to;)
        {
            int next = GetIndex(i + step);
            length += Vector3.Distance(Points[i], Points[next]);
            i = next;
        }
        return length;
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
        _reachedCount++;
    }

    public override void Complete()
    {
        Array.Fill(_isReached, true);
        _reachedCount = Points.Count;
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
        if (_reachedCount == 0) return _current;
        for (int distance = 1; distance < Points.Count; distance++)
            for (step = 1; step >= -1; step -= 2)
                if (GetIndex(_current + distance * step) is var next and >= 0 && !_isReached[next])
                    return GetIndex(next - step);
        return _current;
    }
}
