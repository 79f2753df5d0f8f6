namespace Kestry.Tracing;

/// <summary>A path that can be traced from anywhere, in both directions and in several parts.</summary>
/// <remarks>
/// A line begins where the finger lands, or where it first comes into range. Its end follows the finger along the path.
/// If the finger goes back over the line, the cursor goes with it, and the line can also grow at its other end. If the
/// finger leaves the line, it has to come back to the cursor. To continue elsewhere, the player lifts it.
/// </remarks>
internal sealed class FreePath : TracedPath
{
    private const float MinTracedPart = 0.9f;
    /// <summary>
    /// The finger may leave out this much of the path at once, relative to the range: small children cut corners, and
    /// dry fingers skip.
    /// </summary>
    private const float MaxShortcut = 1.5f;

    private readonly List<int> _reached = [];               // all points of the line
    private readonly bool[] _isReached;
    private readonly bool _isClosed;                        // the last point is next to the first one
    private readonly List<int> _part = [];                  // the result of GetPart
    private int _cursor;                                    // the index of Position
    private int? _touchId;                                  // the touch that has begun a line, until this touch ends
    private bool _isLost;                                   // the finger has left the line, and isn't back yet

    public FreePath(IEnumerable<Vector3> points, float range, Camera camera) : base(points, range, camera)
    {
        _isReached = new bool[Points.Count];
        _isClosed = Vector3.Distance(Points[0], Points[^1]) < range;
    }

    public override Vector3 Position => Points[_cursor];
    public override int ReachedCount => _reached.Count;
    public override bool IsGoodEnough => ReachedCount >= Points.Count * MinTracedPart;

    // ---- Following the finger ----

    public override bool Follow(int touchId, Vector2 start, Vector2 finger)
    {
        if (touchId != _touchId && !TryLand(start, finger)) return false;
        _touchId = touchId;
        // Within the whole range, twice as many wild scribbles would complete a figure.
        if (_isLost && GetDistance(finger, _cursor) >= Range / 2) return false;
        GrowTowards(finger);
        MoveCursor(finger);
        _isLost = GetDistance(finger, _cursor) >= Range;
        return !_isLost;
    }

    public override void Lift(int touchId)
    {
        if (touchId != _touchId) return;
        _touchId = null;
        _cursor = FindEnd(out _);
    }

    private bool TryLand(Vector2 start, Vector2 finger)
    {
        int landing = FindLanding(start, finger);
        if (GetDistance(start, landing) >= Range) return false;
        // Small children don't land exactly where the line ends. If they land shortly beyond it, leave no gap.
        bool continuesLine = ReachedCount > 0 && IsJustBeyondCursor(landing);
        if (!continuesLine) _cursor = landing;
        Reach(_cursor);
        _isLost = false;
        return true;
    }

    private bool IsJustBeyondCursor(int point) =>
        GetPart(_cursor, 1, isOnLine: false).Contains(point) || GetPart(_cursor, -1, isOnLine: false).Contains(point);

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
        int next = FindTarget(finger, 1), previous = FindTarget(finger, -1);
        int step = GetDistance(finger, next) < GetDistance(finger, previous) ? 1 : -1;
        int target = step > 0 ? next : previous;
        if (_isReached[target]) return;
        while (_cursor != target)
        {
            _cursor = GetIndex(_cursor + step);
            Reach(_cursor);
        }
    }

    /// <summary>
    /// Returns the end of the line, or the point up to one shortcut beyond it that is nearest to the finger.
    /// </summary>
    /// <remarks>
    /// The cursor may be a short way before this end: after a sharp corner, an unsteady finger is often nearer to the
    /// part before it.
    /// </remarks>
    private int FindTarget(Vector2 finger, int step)
    {
        int end = GetPart(_cursor, step, isOnLine: true)[^1];
        return FindNearest(finger, GetPart(end, step, isOnLine: false));
    }

    private void MoveCursor(Vector2 finger)
    {
        // Only search near the cursor: where the path crosses itself, another part of the line may be nearer.
        for (int step = -1; step <= 1; step += 2)
            _cursor = FindNearest(finger, GetPart(_cursor, step, isOnLine: true));
        // The finger has crossed over to another part of the line.
        if (GetDistance(finger, _cursor) >= Range) _cursor = FindNearest(finger, _reached);
    }

    /// <summary>Returns a point and those after it, up to the length of a shortcut.</summary>
    /// <param name="isOnLine">Whether to go on while the line does, or until the next line begins.</param>
    private List<int> GetPart(int start, int step, bool isOnLine)
    {
        _part.Clear();
        _part.Add(start);
        float length = 0;
        // A closed path can be shorter than a shortcut.
        while (length < Range * MaxShortcut && _part.Count < Points.Count)
        {
            int next = GetIndex(_part[^1] + step);
            if (next < 0 || _isReached[next] != isOnLine) break;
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

    /// <summary>Returns the end of the line that is nearest to the cursor, along the path.</summary>
    /// <param name="step">The direction in which the path goes on: 1 or -1.</param>
    private int FindEnd(out int step)
    {
        step = 1;
        if (ReachedCount == 0) return _cursor;
        for (int distance = 1; distance < Points.Count; distance++)
            for (step = 1; step >= -1; step -= 2)
                if (GetIndex(_cursor + distance * step) is var next and >= 0 && !_isReached[next])
                    return GetIndex(next - step);
        return _cursor;
    }
}
