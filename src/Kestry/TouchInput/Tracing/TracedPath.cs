namespace Kestry.Tracing;

/// <summary>The path that a player traces. Decides which of its points a finger has reached.</summary>
internal abstract class TracedPath
{
    // Nearer points are merged, because tracing needs a direction from each point to the next.
    private const float MinPointDistance = 1e-5f;

    private readonly Camera _camera;

    /// <param name="range">Maximum distance between the finger and the path, in world units.</param>
    protected TracedPath(IEnumerable<Vector3> points, float range, Camera camera)
    {
        Range = range;
        _camera = camera;
        foreach (var point in points) AddPathTo(point);
        if (Points.Count == 0) throw new ArgumentException("Points to trace collection cannot be empty");
    }

    protected float Range { get; }
    protected List<Vector3> Points { get; } = [];

    public bool IsDot => Points.Count == 1;
    /// <summary>Where the cursor is. The player can continue the line there.</summary>
    public abstract Vector3 Position { get; }
    public abstract int ReachedCount { get; }
    public bool IsComplete => ReachedCount == Points.Count;
    /// <summary>Whether the path counts as complete when the finger leaves it, although points are missing.</summary>
    public abstract bool IsGoodEnough { get; }

    /// <summary>Adds a straight line to the path.</summary>
    private void AddPathTo(Vector3 point)
    {
        var start = Points.Count > 0 ? Points[^1] : point;
        float length = Vector3.Distance(start, point);
        if (Points.Count > 0 && length < MinPointDistance) return;
        // Divide the line into short steps, because a finger only reaches a point of the path if it is near this point.
        int steps = Range > 0 ? (int)(length * 2 / Range) + 1 : 1;
        for (int i = 1; i <= steps; i++) Points.Add(Vector3.Lerp(start, point, i / (float)steps));
    }

    /// <summary>Moves the end of the line along the path, to the finger.</summary>
    /// <param name="start">Where a touch begins its line on the screen.</param>
    /// <param name="finger">Where the touch is now.</param>
    /// <returns>False if the finger is too far away.</returns>
    public abstract bool Follow(int touchId, Vector2 start, Vector2 finger);

    /// <summary>Call this when a touch ends.</summary>
    public virtual void Lift(int touchId) { }

    /// <summary>Marks all points as reached.</summary>
    public abstract void Complete();

    /// <summary>Replaces the contents of a list with the points that have been reached.</summary>
    public abstract void GetLine(List<Vector3> line);

    /// <summary>Returns the part of the path with which the player can continue the line.</summary>
    public abstract List<Vector3> GetNextPart();

    /// <summary>Returns the distance between the finger and a point of the path, in world units.</summary>
    public float GetDistance(Vector2 finger, int point) => Vector3.Distance(Points[point], Project(finger, point));

    /// <summary>Returns the position under the finger that is as far from the camera as a point of the path.</summary>
    /// <remarks>This distance can be different for each point.</remarks>
    protected Vector3 Project(Vector2 finger, int point) => _camera.PointUnder(finger, Points[point]);
}
