namespace Engine;

/// <summary>A flat shape for touch input.</summary>
/// <remarks>Only its x and y coordinates in the world matter, not its depth. Other objects never push it.</remarks>
public abstract class Collider2D : Component
{
    private Vector2[] _outline = [];
    private Vector2 _min, _max;
    private int _transformVersion = -1;

    [Authored] public Vector2 Offset { get; set { field = value; MarkShapeDirty(); } }
    /// <summary>An overlap of two colliders is only reported if at least one of them is a trigger.</summary>
    [Authored] public bool IsTrigger { get; set { field = value; MarkShapeDirty(); } }

    /// <summary>
    /// The bounding box in world space. Its depth is 0, because the collider is two-dimensional. Empty while the
    /// collider is disabled or inactive.
    /// </summary>
    public Box Bounds
    {
        get
        {
            if (!IsActiveAndEnabled) return default;
            UpdateOutline();
            float z = Transform.Position.Z;
            return Box.Between(new Vector3(_min, z), new Vector3(_max, z));
        }
    }

    /// <summary>Corners in the space of the object.</summary>
    /// <remarks>The collider is the area inside them, grown by <see cref="RoundedBy"/> on all sides.</remarks>
    private protected abstract ReadOnlySpan<Vector2> Corners { get; }
    private protected virtual float RoundedBy => 0;

    private float WorldRadius
    {
        get
        {
            if (RoundedBy == 0) return 0;
            var scale = Transform.WorldScale;
            return Math.Abs(RoundedBy) * Math.Max(Math.Abs(scale.X), Math.Abs(scale.Y));
        }
    }

    internal bool Contains(Vector2 point)
    {
        UpdateOutline();
        if (Vector2.Clamp(point, _min, _max) != point) return false;
        if (IsInside(point)) return true;
        float radius = WorldRadius;
        for (int i = 0; i < _outline.Length && radius > 0; i++)
        {
            var nearest = Geometry2D.Nearest(_outline[i], _outline[(i + 1) % _outline.Length], point);
            if (Vector2.DistanceSquared(nearest, point) <= radius * radius) return true;
        }
        return false;
    }

    internal bool IsNear(Collider2D other)
    {
        UpdateOutline();
        other.UpdateOutline();
        return _min.X <= other._max.X && other._min.X <= _max.X && _min.Y <= other._max.Y && other._min.Y <= _max.Y;
    }

    internal bool Overlaps(Collider2D other)
    {
        if (!IsNear(other) || _outline.Length == 0 || other._outline.Length == 0) return false;
        if (IsInside(other._outline[0]) || other.IsInside(_outline[0])) return true;
        float reach = WorldRadius + other.WorldRadius;
        for (int i = 0; i < _outline.Length; i++)
        {
            Vector2 start = _outline[i], end = _outline[(i + 1) % _outline.Length];
            for (int j = 0; j < other._outline.Length; j++)
            {
                Vector2 otherStart = other._outline[j], otherEnd = other._outline[(j + 1) % other._outline.Length];
                if (Distance(start, end, otherStart, otherEnd) <= reach) return true;
            }
        }
        return false;
    }

    protected internal override void OnEnabled()
    {
        Transform.Moved += MarkDirty;
        Physics2D.Add(this);
    }

    protected internal override void OnDisabled()
    {
        Transform.Moved -= MarkDirty;
        Physics2D.Remove(this);
    }

    protected internal override void OnDestroyed() => Physics2D.Contacts.EndAllOf(this);

    private protected void MarkShapeDirty()
    {
        _transformVersion = -1;
        if (IsOn) MarkDirty();
    }

    private void MarkDirty() => Physics2D.Contacts.MarkDirty(this);

    private void UpdateOutline()
    {
        if (_transformVersion == Transform.Version) return;
        _transformVersion = Transform.Version;
        var corners = Corners;
        if (_outline.Length != corners.Length) _outline = new Vector2[corners.Length];
        _min = _max = Transform.Position.XY();
        for (int i = 0; i < corners.Length; i++)
        {
            var corner = _outline[i] = Transform.ToWorld(new Vector3(corners[i] + Offset, 0)).XY();
            _min = i == 0 ? corner : Vector2.Min(_min, corner);
            _max = i == 0 ? corner : Vector2.Max(_max, corner);
        }
        var reach = new Vector2(WorldRadius);
        _min -= reach;
        _max += reach;
    }

    /// <summary>A point is inside if a line from it to the right crosses the outline an odd number of times.</summary>
    private bool IsInside(Vector2 point)
    {
        bool isInside = false;
        for (int i = 0, last = _outline.Length - 1; i < _outline.Length; last = i++)
        {
            var (a, b) = (_outline[i], _outline[last]);
            if (a.Y > point.Y != b.Y > point.Y && point.X < a.X + (b.X - a.X) * (point.Y - a.Y) / (b.Y - a.Y))
                isInside = !isInside;
        }
        return isInside;
    }

    private static float Distance(Vector2 a, Vector2 b, Vector2 c, Vector2 d)
    {
        if (AreOnBothSides(a, b, c, d) && AreOnBothSides(c, d, a, b)) return 0;
        float fromCD = Math.Min(ToSegment(a, b, c), ToSegment(a, b, d));
        float fromAB = Math.Min(ToSegment(c, d, a), ToSegment(c, d, b));
        return MathF.Sqrt(Math.Min(fromCD, fromAB));

        static bool AreOnBothSides(Vector2 start, Vector2 end, Vector2 first, Vector2 second) =>
            Geometry2D.Cross(end - start, first - start) * Geometry2D.Cross(end - start, second - start) < 0;

        static float ToSegment(Vector2 start, Vector2 end, Vector2 point) =>
            Vector2.DistanceSquared(Geometry2D.Nearest(start, end, point), point);
    }
}

public sealed class BoxCollider2D : Collider2D
{
    private readonly Vector2[] _corners = new Vector2[4];

    [Authored] public Vector2 Size { get; set { field = value; MarkShapeDirty(); } } = Vector2.One;

    private protected override ReadOnlySpan<Vector2> Corners
    {
        get
        {
            var half = Size / 2;
            _corners[0] = -half;
            _corners[1] = new(half.X, -half.Y);
            _corners[2] = half;
            _corners[3] = new(-half.X, half.Y);
            return _corners;
        }
    }
}

public sealed class CircleCollider2D : Collider2D
{
    private static readonly Vector2[] s_center = [Vector2.Zero];

    [Authored] public float Radius { get; set { field = value; MarkShapeDirty(); } } = 0.5f;

    private protected override ReadOnlySpan<Vector2> Corners => s_center;
    private protected override float RoundedBy => Radius;
}

/// <summary>Any outline that does not cross itself. It need not be convex.</summary>
public sealed class PolygonCollider2D : Collider2D
{
    [Authored] public Vector2[] Points { get; set { field = value; MarkShapeDirty(); } } = [];

    private protected override ReadOnlySpan<Vector2> Corners => Points;
}
