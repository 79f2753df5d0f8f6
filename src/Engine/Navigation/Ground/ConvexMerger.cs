namespace Engine;

/// <summary>
/// Merges triangles into larger convex polygons, by removing the sides between them as long as the result stays convex.
/// </summary>
internal static class ConvexMerger
{
    // OpenGround numbers the sides of a polygon from 0. It uses FirstCut and all higher numbers for cuts along
    // obstacles.
    private const int MaxSides = OpenGround.FirstCut;

    public static (Ground.ConvexPolygon[], Ground.Side[], int[] PolygonOf) Join(
        Vector2[] points, Ground.Triangle[] triangles)
    {
        var shapes = new List<int>?[triangles.Length];
        // For each triangle, the index of the triangle into which it was merged, or its own index.
        var polygonOf = new int[triangles.Length];
        var innerSides = new List<(int A, int B, int Own, int Other, float Length)>();
        for (int i = 0; i < triangles.Length; i++)
        {
            ref readonly var t = ref triangles[i];
            shapes[i] = [t.A, t.B, t.C];
            polygonOf[i] = i;
            AddInnerSide(t.A, t.B, t.AcrossAB);
            AddInnerSide(t.B, t.C, t.AcrossBC);
            AddInnerSide(t.C, t.A, t.AcrossCA);

            void AddInnerSide(int a, int b, int across)
            {
                if (across > i && triangles[across].Area == triangles[i].Area)
                    innerSides.Add((a, b, i, across, Vector2.DistanceSquared(points[a], points[b])));
            }
        }
        foreach (var (a, b, own, other, _) in innerSides.OrderByDescending(side => side.Length))
            if (TryMerge(points, shapes[Root(own)]!, shapes[Root(other)]!, a, b))
            {
                shapes[Root(other)] = null;
                polygonOf[Root(other)] = Root(own);
            }

        var polygonIndex = new int[triangles.Length];
        var polygons = new List<Ground.ConvexPolygon>();
        var corners = new List<int>();
        for (int i = 0; i < triangles.Length; i++)
        {
            if (shapes[i] is not { } shape) continue;
            polygonIndex[i] = polygons.Count;
            polygons.Add(new(corners.Count, shape.Count, triangles[i].Area));
            corners.AddRange(shape);
        }
        var sides = Sides(polygons, corners);
        return ([.. polygons], sides, [.. Enumerable.Range(0, triangles.Length).Select(i => polygonIndex[Root(i)])]);

        int Root(int triangle)
        {
            while (polygonOf[triangle] != triangle) triangle = polygonOf[triangle] = polygonOf[polygonOf[triangle]];
            return triangle;
        }
    }

    /// <summary>
    /// Adds the shape <paramref name="other"/> to <paramref name="own"/>, if both share the side from a to b. Returns
    /// false if they do not share it, or if the result would have too many sides or not be convex.
    /// </summary>
    private static bool TryMerge(Vector2[] points, List<int> own, List<int> other, int a, int b)
    {
        if (ReferenceEquals(own, other) || own.Count + other.Count - 2 > MaxSides) return false;
        int atA = own.IndexOf(a), atB = other.IndexOf(b);
        if (atA < 0 || atB < 0 || own[(atA + 1) % own.Count] != b || other[(atB + 1) % other.Count] != a) return false;
        if (!IsConvex(own[(atA + own.Count - 1) % own.Count], a, other[(atB + 2) % other.Count])) return false;
        if (!IsConvex(other[(atB + other.Count - 1) % other.Count], b, own[(atA + 2) % own.Count])) return false;
        for (int i = 0; i < other.Count - 2; i++) own.Insert(atA + 1 + i, other[(atB + 2 + i) % other.Count]);
        return true;

        bool IsConvex(int before, int at, int after)
        {
            var towards = (points[at] - points[before]).Normalized();
            var onwards = (points[after] - points[at]).Normalized();
            return Geometry2D.Cross(towards, onwards) >= 0;
        }
    }

    private static Ground.Side[] Sides(List<Ground.ConvexPolygon> polygons, List<int> corners)
    {
        var sidesByEnds = new Dictionary<(int, int), (int Polygon, int Side)>(corners.Count);
        for (int polygon = 0; polygon < polygons.Count; polygon++)
            for (int side = 0; side < polygons[polygon].SideCount; side++)
                sidesByEnds[Ends(polygons[polygon], side)] = (polygon, side);
        var sides = new Ground.Side[corners.Count];
        foreach (var polygon in polygons)
            for (int side = 0; side < polygon.SideCount; side++)
            {
                var (from, to) = Ends(polygon, side);
                var (across, twin) = sidesByEnds.GetValueOrDefault((to, from), (-1, -1));
                sides[polygon.FirstSide + side] = new(from, across, twin);
            }
        return sides;

        (int, int) Ends(Ground.ConvexPolygon polygon, int side)
        {
            int next = (side + 1) % polygon.SideCount;
            return (corners[polygon.FirstSide + side], corners[polygon.FirstSide + next]);
        }
    }
}
