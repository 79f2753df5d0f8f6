namespace Engine;

/// <summary>Takes away the sides between triangles wherever what is left stays convex.</summary>
internal static class ConvexMerger
{
    private const int MostSides = OpenGround.FirstCut;

    public static (Ground.ConvexPolygon[], Ground.Side[], int[] FieldOf) Join(Vector2[] points, Ground.Triangle[] triangles)
    {
        var shapes = new List<int>?[triangles.Length];
        var fieldOf = new int[triangles.Length];            // for now the triangle whose shape has taken it in
        var inner = new List<(int A, int B, int Own, int Other, float Length)>();
        for (int i = 0; i < triangles.Length; i++)
        {
            ref readonly var t = ref triangles[i];
            shapes[i] = [t.A, t.B, t.C];
            fieldOf[i] = i;
            Note(t.A, t.B, t.AcrossAB);
            Note(t.B, t.C, t.AcrossBC);
            Note(t.C, t.A, t.AcrossCA);

            void Note(int a, int b, int across)
            {
                if (across > i && triangles[across].Area == triangles[i].Area) inner.Add((a, b, i, across, Vector2.DistanceSquared(points[a], points[b])));
            }
        }
        foreach (var (a, b, own, other, _) in inner.OrderByDescending(side => side.Length))
            if (TryJoin(points, shapes[Root(own)]!, shapes[Root(other)]!, a, b))
            {
                shapes[Root(other)] = null;
                fieldOf[Root(other)] = Root(own);
            }

        var number = new int[triangles.Length];
        var fields = new List<Ground.ConvexPolygon>();
        var corners = new List<int>();
        for (int i = 0; i < triangles.Length; i++)
        {
            if (shapes[i] is not { } shape) continue;
            number[i] = fields.Count;
            fields.Add(new(corners.Count, shape.Count, triangles[i].Area));
            corners.AddRange(shape);
        }
        return ([.. fields], Sides(fields, corners), [.. Enumerable.Range(0, triangles.Length).Select(i => number[Root(i)])]);

        int Root(int triangle)
        {
            while (fieldOf[triangle] != triangle) triangle = fieldOf[triangle] = fieldOf[fieldOf[triangle]];
            return triangle;
        }
    }

    /// <summary>Takes the other shape in, across the side from a to b, unless that leaves a dent.</summary>
    private static bool TryJoin(Vector2[] points, List<int> own, List<int> other, int a, int b)
    {
        if (ReferenceEquals(own, other) || own.Count + other.Count - 2 > MostSides) return false;
        int atA = own.IndexOf(a), atB = other.IndexOf(b);
        if (atA < 0 || atB < 0 || own[(atA + 1) % own.Count] != b || other[(atB + 1) % other.Count] != a) return false;
        if (!Bulges(own[(atA + own.Count - 1) % own.Count], a, other[(atB + 2) % other.Count])) return false;
        if (!Bulges(other[(atB + other.Count - 1) % other.Count], b, own[(atA + 2) % own.Count])) return false;
        for (int i = 0; i < other.Count - 2; i++) own.Insert(atA + 1 + i, other[(atB + 2 + i) % other.Count]);
        return true;

        bool Bulges(int before, int at, int after) => Geometry2D.Cross((points[at] - points[before]).Normalized(), (points[after] - points[at]).Normalized()) >= 0;
    }

    private static Ground.Side[] Sides(List<Ground.ConvexPolygon> fields, List<int> corners)
    {
        var known = new Dictionary<(int, int), (int Field, int Side)>(corners.Count);
        for (int field = 0; field < fields.Count; field++)
            for (int side = 0; side < fields[field].SideCount; side++) known[Ends(fields[field], side)] = (field, side);
        var sides = new Ground.Side[corners.Count];
        foreach (var field in fields)
            for (int side = 0; side < field.SideCount; side++)
            {
                var (from, to) = Ends(field, side);
                var (across, twin) = known.GetValueOrDefault((to, from), (-1, -1));
                sides[field.FirstSide + side] = new(from, across, twin);
            }
        return sides;

        (int, int) Ends(Ground.ConvexPolygon field, int side) => (corners[field.FirstSide + side], corners[field.FirstSide + (side + 1) % field.SideCount]);
    }
}
