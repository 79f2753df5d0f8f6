using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Replaces long, thin triangles with more compact ones, by flipping the sides between them.</summary>
/// <remarks>This makes path searches faster.</remarks>
internal static class DelaunayRefiner
{
    public static void Improve(List<Vector2> points, List<Ground.Triangle> triangles)
    {
        var all = CollectionsMarshal.AsSpan(triangles);
        // Key: the corners of a side, counter-clockwise; value: the triangle with this side.
        var sides = new Dictionary<(int, int), int>(all.Length * 3);
        var open = new Stack<(int, int)>(all.Length * 3);
        for (int i = 0; i < all.Length; i++)
        {
            ref var t = ref all[i];
            if (Geometry2D.Cross(points[t.B] - points[t.A], points[t.C] - points[t.A]) < 0) (t.B, t.C) = (t.C, t.B);
            AddSides(i, t);
        }
        while (open.TryPop(out var side))
        {
            var (a, b) = side;
            if (!sides.TryGetValue((a, b), out int own) || !sides.TryGetValue((b, a), out int other)) continue;
            if (all[own].Area != all[other].Area) continue;
            int c = Third(all[own], a, b), d = Third(all[other], a, b);
            if (!IsInCircle(points[a], points[b], points[c], points[d])) continue;
            sides.Remove((a, b));
            sides.Remove((b, a));
            int area = all[own].Area;
            AddSides(own, all[own] = new(a, d, c, area));
            AddSides(other, all[other] = new(d, b, c, area));
        }

        void AddSides(int triangle, in Ground.Triangle t)
        {
            sides[(t.A, t.B)] = sides[(t.B, t.C)] = sides[(t.C, t.A)] = triangle;
            open.Push((t.A, t.B));
            open.Push((t.B, t.C));
            open.Push((t.C, t.A));
        }

        static int Third(in Ground.Triangle t, int a, int b)
        {
            if (t.A != a && t.A != b) return t.A;
            return t.B != a && t.B != b ? t.B : t.C;
        }
    }

    /// <summary>
    /// Returns whether a point is inside the circle through a, b and c, which are in counter-clockwise order.
    /// </summary>
    /// <remarks>
    /// Used for two triangles that share a side. If the circle around one triangle contains the opposite corner of the
    /// other, flipping the shared side makes both triangles more compact.
    /// </remarks>
    private static bool IsInCircle(Vector2 a, Vector2 b, Vector2 c, Vector2 point)
    {
        double ax = a.X - (double)point.X, ay = a.Y - (double)point.Y;
        double bx = b.X - (double)point.X, by = b.Y - (double)point.Y;
        double cx = c.X - (double)point.X, cy = c.Y - (double)point.Y;
        double onA = ax * ax + ay * ay, onB = bx * bx + by * by, onC = cx * cx + cy * cy;
        return ax * (by * onC - onB * cy) - ay * (bx * onC - onB * cx) + onA * (bx * cy - by * cx) > 1e-6 * onA * onB;
    }
}
