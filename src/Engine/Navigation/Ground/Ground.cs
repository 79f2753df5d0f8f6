namespace Engine;

/// <summary>
/// The walkable triangles of a place, seen from above: x and z of the world are X and Y here. It answers where the nearest ground is and where
/// it ends. Nothing changes in it; what comes and goes is the business of <see cref="OpenGround"/>.
/// </summary>
internal sealed class Ground
{
    private const int LeafSize = 4;

    /// <summary>Corners against the clock, and the neighbours across the sides AB, BC and CA; -1 where the ground ends.</summary>
    public struct Triangle(int a, int b, int c, int area)
    {
        public int A = a, B = b, C = c, AcrossAB = -1, AcrossBC = -1, AcrossCA = -1;
        public readonly int Area = area;
    }

    /// <summary>A box around some triangles; one with more than a leaf's has its halves at Left and Left + 1.</summary>
    private struct Node
    {
        public Vector2 Min, Max;
        public int First, Count, Left;

        public readonly float DistanceSquared(Vector2 point) => Vector2.DistanceSquared(Vector2.Clamp(point, Min, Max), point);
    }

    /// <summary>Triangles that together are convex: ways lead over far fewer of these.</summary>
    public readonly record struct ConvexPolygon(int FirstSide, int SideCount, int Area);

    /// <summary>From its own corner to that of the next one; what lies across it, as a field and a side of that, -1 where the ground ends.</summary>
    public readonly record struct Side(int Corner, int Across, int Twin);

    private readonly Vector2[] points;
    private readonly Triangle[] triangles;
    private readonly Node[] nodes;
    private readonly int[] fieldOf;                         // each triangle

    private readonly bool[] bends;                          // a way may bend around this point

    public int Count => triangles.Length;
    public int PointCount => points.Length;
    public ConvexPolygon[] Polygons { get; }
    public Side[] Sides { get; }

    public Ground(Vector2[] points, Triangle[] triangles)
    {
        (this.points, this.triangles) = (points, triangles);
        for (int i = 0; i < triangles.Length; i++)
        {
            ref var t = ref triangles[i];
            if (Geometry2D.Cross(points[t.B] - points[t.A], points[t.C] - points[t.A]) < 0) (t.B, t.C) = (t.C, t.B);
        }
        var made = new List<Node>();
        if (triangles.Length > 0)
        {
            made.Add(default);
            Split(made, 0, 0, triangles.Length);
        }
        nodes = [.. made];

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
        bends = FindBends();
        (Polygons, Sides, fieldOf) = ConvexMerger.Join(points, triangles);
    }

    /// <summary>The number of a corner that a way may bend around, -1 for any other.</summary>
    public int PathCornerAt(int point) => bends[point] ? point : -1;

    /// <summary>Around those points the ground takes up more than half a turn, or an area ends that somebody may not enter.</summary>
    private bool[] FindBends()
    {
        var angles = new float[points.Length];
        foreach (ref readonly var t in triangles.AsSpan())
            if (EndsArea(t, t.AcrossAB) || EndsArea(t, t.AcrossBC) || EndsArea(t, t.AcrossCA)) angles[t.A] = angles[t.B] = angles[t.C] = MathF.Tau;
        foreach (ref readonly var t in triangles.AsSpan())
        {
            angles[t.A] += Angle(t.A, t.B, t.C);
            angles[t.B] += Angle(t.B, t.C, t.A);
            angles[t.C] += Angle(t.C, t.A, t.B);
        }
        return [.. angles.Select(static angle => angle > MathF.PI + 1e-4f)];

        bool EndsArea(in Triangle t, int across) => across >= 0 && triangles[across].Area != t.Area;
        float Angle(int at, int from, int to) => MathF.Atan2(Geometry2D.Cross(points[from] - points[at], points[to] - points[at]), Vector2.Dot(points[from] - points[at], points[to] - points[at]));
    }

    private void Split(List<Node> made, int at, int first, int count)
    {
        var node = new Node { Min = new(float.MaxValue), Max = new(float.MinValue), First = first, Count = count, Left = -1 };
        for (int i = first; i < first + count; i++)
        {
            var (a, b, c) = Corners(i);
            node.Min = Vector2.Min(node.Min, Vector2.Min(a, Vector2.Min(b, c)));
            node.Max = Vector2.Max(node.Max, Vector2.Max(a, Vector2.Max(b, c)));
        }
        if (count > LeafSize)
        {
            bool isWide = node.Max.X - node.Min.X > node.Max.Y - node.Min.Y;
            triangles.AsSpan(first, count).Sort((s, t) => Middle(s).CompareTo(Middle(t)));
            node.Left = made.Count;
            made.Add(default);
            made.Add(default);
            Split(made, node.Left, first, count / 2);
            Split(made, node.Left + 1, first + count / 2, count - count / 2);

            float Middle(in Triangle t) => isWide ? points[t.A].X + points[t.B].X + points[t.C].X : points[t.A].Y + points[t.B].Y + points[t.C].Y;
        }
        made[at] = node;
    }

    public (Vector2 A, Vector2 B, Vector2 C) Corners(int i) => (points[triangles[i].A], points[triangles[i].B], points[triangles[i].C]);

    public Vector2 Point(int i) => points[i];
    public int PolygonOf(int triangle) => fieldOf[triangle];

    public bool Allows(int triangle, int areas) => triangle >= 0 && (areas >> triangles[triangle].Area & 1) != 0;

    /// <summary>The triangle nearest to a point, -1 if none lies within that distance.</summary>
    public int Nearest(Vector2 point, float within, int areas, out Vector2 at) => Search(point, within, areas, edgesOnly: false, out at);

    /// <summary>The nearest place where the ground ends, or where an area begins that isn't allowed.</summary>
    public bool ClosestEdge(Vector2 point, int areas, out Vector2 at) => Search(point, float.PositiveInfinity, areas, edgesOnly: true, out at) >= 0;

    private int Search(Vector2 point, float within, int areas, bool edgesOnly, out Vector2 at)
    {
        at = point;
        int found = -1;
        if (triangles.Length == 0 || !float.IsFinite(point.X + point.Y)) return -1;
        float nearest = float.IsInfinity(within) ? float.MaxValue : within * within * 1.000001f + 1e-12f;
        Span<int> open = stackalloc int[64];
        int waiting = 1;
        open[0] = 0;
        while (waiting > 0 && nearest > 0)
        {
            ref var node = ref nodes[open[--waiting]];
            if (node.DistanceSquared(point) >= nearest) continue;
            if (node.Left >= 0)
            {
                bool isLeftNearer = nodes[node.Left].DistanceSquared(point) <= nodes[node.Left + 1].DistanceSquared(point);
                open[waiting++] = node.Left + (isLeftNearer ? 1 : 0);
                open[waiting++] = node.Left + (isLeftNearer ? 0 : 1);       // looked at first
                continue;
            }
            for (int i = node.First; i < node.First + node.Count; i++)
            {
                if (!Allows(i, areas)) continue;
                var (a, b, c) = Corners(i);
                if (!edgesOnly) Try(i, Geometry2D.Nearest([a, b, c], point), ref at);
                else
                {
                    ref var t = ref triangles[i];
                    if (!Allows(t.AcrossAB, areas)) Try(i, Geometry2D.Nearest(a, b, point), ref at);
                    if (!Allows(t.AcrossBC, areas)) Try(i, Geometry2D.Nearest(b, c, point), ref at);
                    if (!Allows(t.AcrossCA, areas)) Try(i, Geometry2D.Nearest(c, a, point), ref at);
                }
            }
        }
        return found;

        void Try(int triangle, Vector2 on, ref Vector2 at)
        {
            float distance = Vector2.DistanceSquared(on, point);
            if (distance >= nearest) return;
            (nearest, found, at) = (distance, triangle, on);
        }
    }
}
