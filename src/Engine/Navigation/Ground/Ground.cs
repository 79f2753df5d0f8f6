namespace Engine;

/// <summary>The walkable triangles of a stage, seen from above: x and z of the world are X and Y here.</summary>
/// <remarks>The triangles never change. <see cref="OpenGround"/> handles obstacles that appear and disappear.</remarks>
internal sealed class Ground
{
    private const int LeafSize = 4;

    /// <summary>
    /// The corners are in counter-clockwise order. AcrossAB is the index of the neighbouring triangle at the side AB,
    /// or -1 at the edge of the ground.
    /// </summary>
    public struct Triangle(int a, int b, int c, int area)
    {
        public int A = a, B = b, C = c, AcrossAB = -1, AcrossBC = -1, AcrossCA = -1;
        /// <summary>Index of the navigation area, not a size.</summary>
        /// <remarks>Searches take a mask of areas, which has a bit for each index.</remarks>
        public readonly int Area = area;
    }

    /// <summary>
    /// A box around some triangles. If it contains more than <see cref="LeafSize"/> triangles, its two halves are the
    /// nodes Left and Left + 1.
    /// </summary>
    private struct Node
    {
        public Vector2 Min, Max;
        public int First, Count, Left;

        public readonly float DistanceSquared(Vector2 point) =>
            Vector2.DistanceSquared(Vector2.Clamp(point, Min, Max), point);
    }

    /// <summary>
    /// Several triangles that form a convex polygon together. Paths are searched over polygons, because there are far
    /// fewer of them than triangles.
    /// </summary>
    public readonly record struct ConvexPolygon(int FirstSide, int SideCount, int Area);

    /// <summary>A side of a <see cref="ConvexPolygon"/>.</summary>
    /// <param name="Corner">Index of the point at which the side begins.</param>
    /// <param name="Across">Index of the polygon on the other side, or -1 at the edge of the ground.</param>
    /// <param name="Twin">
    /// Number of this side in the polygon <paramref name="Across"/>, or -1 at the edge of the ground.
    /// </param>
    public readonly record struct Side(int Corner, int Across, int Twin);

    private readonly Vector2[] _points;
    private readonly Triangle[] _triangles;
    private readonly Node[] _nodes;
    private readonly int[] _polygonOf;                      // index of the polygon, for each triangle

    private readonly bool[] _isPathCorner;                  // for each point: whether a path may turn there

    public Ground(Vector2[] points, Triangle[] triangles)
    {
        (_points, _triangles) = (points, triangles);
        for (int i = 0; i < triangles.Length; i++)
        {
            ref var t = ref triangles[i];
            if (Geometry2D.Cross(points[t.B] - points[t.A], points[t.C] - points[t.A]) < 0) (t.B, t.C) = (t.C, t.B);
        }
        var newNodes = new List<Node>();
        if (triangles.Length > 0)
        {
            newNodes.Add(default);
            Split(newNodes, 0, 0, triangles.Length);
        }
        _nodes = [.. newNodes];

        var sides = new Dictionary<(int, int), int>(triangles.Length * 3);
        for (int i = 0; i < triangles.Length; i++)
        {
            ref var t = ref triangles[i];
            sides[(t.A, t.B)] = sides[(t.B, t.C)] = sides[(t.C, t.A)] = i;
        }
        for (int i = 0; i < triangles.Length; i++)
        {
            ref var t = ref triangles[i];
            t.AcrossAB = sides.GetValueOrDefault((t.B, t.A), -1);
            t.AcrossBC = sides.GetValueOrDefault((t.C, t.B), -1);
            t.AcrossCA = sides.GetValueOrDefault((t.A, t.C), -1);
        }
        _isPathCorner = FindPathCorners();
        (Polygons, Sides, _polygonOf) = ConvexMerger.Join(points, triangles);
    }

    public int Count => _triangles.Length;
    public int PointCount => _points.Length;
    public ConvexPolygon[] Polygons { get; }
    public Side[] Sides { get; }

    /// <summary>Returns <paramref name="point"/> itself if a path may turn at this point, or else -1.</summary>
    public int PathCornerAt(int point) => _isPathCorner[point] ? point : -1;

    /// <summary>Returns for each point whether a path may turn there.</summary>
    private bool[] FindPathCorners()
    {
        var angles = new float[_points.Length];
        // Paths may turn at all points on the border of a navigation area, because a walker that may not enter the area
        // has to go around it.
        foreach (ref readonly var t in _triangles.AsSpan())
            if (EndsArea(t, t.AcrossAB) || EndsArea(t, t.AcrossBC) || EndsArea(t, t.AcrossCA))
                angles[t.A] = angles[t.B] = angles[t.C] = MathF.Tau;
        // Paths may also turn at all other points with more than 180 degrees of ground around them.
        foreach (ref readonly var t in _triangles.AsSpan())
        {
            angles[t.A] += Angle(t.A, t.B, t.C);
            angles[t.B] += Angle(t.B, t.C, t.A);
            angles[t.C] += Angle(t.C, t.A, t.B);
        }
        return [.. angles.Select(static angle => angle > MathF.PI + 1e-4f)];

        bool EndsArea(in Triangle t, int across) => across >= 0 && _triangles[across].Area != t.Area;

        float Angle(int at, int from, int to)
        {
            Vector2 a = _points[from] - _points[at], b = _points[to] - _points[at];
            return MathF.Atan2(Geometry2D.Cross(a, b), Vector2.Dot(a, b));
        }
    }

    private void Split(List<Node> newNodes, int nodeIndex, int first, int count)
    {
        var node = new Node
        {
            Min = new(float.MaxValue),
            Max = new(float.MinValue),
            First = first,
            Count = count,
            Left = -1
        };
        for (int i = first; i < first + count; i++)
        {
            var (a, b, c) = Corners(i);
            node.Min = Vector2.Min(node.Min, Vector2.Min(a, Vector2.Min(b, c)));
            node.Max = Vector2.Max(node.Max, Vector2.Max(a, Vector2.Max(b, c)));
        }
        if (count > LeafSize)
        {
            bool isWide = node.Max.X - node.Min.X > node.Max.Y - node.Min.Y;
            _triangles.AsSpan(first, count).Sort((s, t) => Middle(s).CompareTo(Middle(t)));
            node.Left = newNodes.Count;
            newNodes.Add(default);
            newNodes.Add(default);
            Split(newNodes, node.Left, first, count / 2);
            Split(newNodes, node.Left + 1, first + count / 2, count - count / 2);

            float Middle(in Triangle t)
            {
                var sum = _points[t.A] + _points[t.B] + _points[t.C];
                return isWide ? sum.X : sum.Y;
            }
        }
        newNodes[nodeIndex] = node;
    }

    public (Vector2 A, Vector2 B, Vector2 C) Corners(int i) =>
        (_points[_triangles[i].A], _points[_triangles[i].B], _points[_triangles[i].C]);

    public Vector2 Point(int i) => _points[i];
    public int PolygonOf(int triangle) => _polygonOf[triangle];

    public bool Allows(int triangle, int areas) => triangle >= 0 && (areas >> _triangles[triangle].Area & 1) != 0;

    /// <summary>
    /// Returns the triangle nearest to a point, or -1 if there is none within the distance <paramref name="within"/>.
    /// </summary>
    public int Nearest(Vector2 point, float within, int areas, out Vector2 at) =>
        Search(point, within, areas, edgesOnly: false, out at);

    /// <summary>Finds the nearest point where the ground ends or a forbidden area begins.</summary>
    public bool ClosestEdge(Vector2 point, int areas, out Vector2 at) =>
        Search(point, float.PositiveInfinity, areas, edgesOnly: true, out at) >= 0;

    private int Search(Vector2 point, float within, int areas, bool edgesOnly, out Vector2 at)
    {
        at = point;
        int found = -1;
        if (_triangles.Length == 0 || !float.IsFinite(point.X + point.Y)) return -1;
        float nearest = float.IsInfinity(within) ? float.MaxValue : within * within * 1.000001f + 1e-12f;
        Span<int> stack = stackalloc int[64];
        int stackSize = 1;
        stack[0] = 0;
        while (stackSize > 0 && nearest > 0)
        {
            ref var node = ref _nodes[stack[--stackSize]];
            if (node.DistanceSquared(point) >= nearest) continue;
            if (node.Left >= 0)
            {
                float leftDistance = _nodes[node.Left].DistanceSquared(point);
                bool isLeftNearer = leftDistance <= _nodes[node.Left + 1].DistanceSquared(point);
                stack[stackSize++] = node.Left + (isLeftNearer ? 1 : 0);
                // Added last, so that the nearer half is searched first.
                stack[stackSize++] = node.Left + (isLeftNearer ? 0 : 1);
                continue;
            }
            for (int i = node.First; i < node.First + node.Count; i++)
            {
                if (!Allows(i, areas)) continue;
                var (a, b, c) = Corners(i);
                if (!edgesOnly) Update(i, Geometry2D.Nearest([a, b, c], point), ref at);
                else
                {
                    ref var t = ref _triangles[i];
                    if (!Allows(t.AcrossAB, areas)) Update(i, Geometry2D.Nearest(a, b, point), ref at);
                    if (!Allows(t.AcrossBC, areas)) Update(i, Geometry2D.Nearest(b, c, point), ref at);
                    if (!Allows(t.AcrossCA, areas)) Update(i, Geometry2D.Nearest(c, a, point), ref at);
                }
            }
        }
        return found;

        void Update(int triangle, Vector2 on, ref Vector2 at)
        {
            float distance = Vector2.DistanceSquared(on, point);
            if (distance >= nearest) return;
            (nearest, found, at) = (distance, triangle, on);
        }
    }
}
