using System.Runtime.InteropServices;

namespace Outlines;

/// <summary>
/// Finds fewer triangles between the corners that a mesh has. One corner after the other is drawn onto a neighbour, first where that changes the
/// shape least; never over the edge between two colours, so that eyes stay eyes.
/// </summary>
internal sealed class Simplifier
{
    private const int SameColor = 48;                       // steps of red, green and blue together
    private const float Shortness = 0.002f;                 // flat ground is thinned out evenly

    private readonly Mesh mesh;
    private readonly int[] pointOf;                         // corners at one place are one point
    private readonly List<Vector3> places = [];
    private readonly List<List<int>> cornersOf = [];
    private readonly Quadric[] quadrics;
    private List<int> triangles;

    private Simplifier(Mesh mesh)
    {
        this.mesh = mesh;
        pointOf = new int[mesh.VertexCount];
        var known = new Dictionary<Vector3, int>();
        for (int i = 0; i < pointOf.Length; i++)
        {
            ref int point = ref CollectionsMarshal.GetValueRefOrAddDefault(known, mesh.Vertices[i], out bool isKnown);
            if (!isKnown)
            {
                point = places.Count;
                places.Add(mesh.Vertices[i]);
                cornersOf.Add([]);
            }
            cornersOf[pointOf[i] = point].Add(i);
        }
        triangles = [.. mesh.Triangles];
        quadrics = new Quadric[places.Count];
        var areas = new Dictionary<Vector2, float>();
        for (int i = 0; i < triangles.Count; i += 3) CollectionsMarshal.GetValueRefOrAddDefault(areas, SurfaceOf(i), out _) += AreaOf(i);
        float whole = areas.Values.Sum();
        for (int i = 0; i < triangles.Count; i += 3)
        {
            // A millimetre less is nothing on a belly, and much on an eye.
            float share = Math.Max(1e-3f, areas[SurfaceOf(i)] / whole);
            var face = Quadric.Of(Place(i), Place(i + 1), Place(i + 2), AreaOf(i) / share);
            for (int corner = 0; corner < 3; corner++) quadrics[pointOf[triangles[i + corner]]].Add(face);
        }
    }

    /// <param name="share">Of the triangles; a few more stay where colours or rims forbid it.</param>
    public static int[] Simplify(Mesh mesh, float share)
    {
        var simplifier = new Simplifier(mesh);
        int wanted = (int)(mesh.Triangles.Length / 3 * share);
        for (int pass = 0; pass < 24 && simplifier.triangles.Count / 3 > wanted; pass++)
            if (!simplifier.Thin(simplifier.triangles.Count / 3 - wanted)) break;
        return [.. simplifier.triangles];
    }

    private Vector2 SurfaceOf(int triangle) => mesh.Uv2.Length == 0 ? default : mesh.Uv2[triangles[triangle]];
    private float AreaOf(int triangle) => Vector3.Cross(Place(triangle + 1) - Place(triangle), Place(triangle + 2) - Place(triangle)).Length() / 2;
    private Vector3 Place(int corner) => places[pointOf[triangles[corner]]];

    /// <summary>Draws as many points onto neighbours as can go without touching each other.</summary>
    private bool Thin(int tooMany)
    {
        var around = new List<int>[places.Count];
        var sides = new Dictionary<(int, int), int>();
        for (int i = 0; i < triangles.Count; i++)
        {
            int point = pointOf[triangles[i]], next = pointOf[triangles[i % 3 == 2 ? i - 2 : i + 1]];
            (around[point] ??= []).Add(i / 3 * 3);
            CollectionsMarshal.GetValueRefOrAddDefault(sides, (Math.Min(point, next), Math.Max(point, next)), out _)++;
        }
        var rim = new bool[places.Count];
        foreach (var ((a, b), count) in sides)
            if (count == 1) rim[a] = rim[b] = true;

        var moves = new List<(float Cost, int From, int To)>();
        foreach (var ((a, b), count) in sides)
        {
            Consider(a, b);
            Consider(b, a);

            void Consider(int from, int to)
            {
                if (rim[from] && count != 1) return;         // along the rim only
                moves.Add((quadrics[from].At(places[to]) + quadrics[to].At(places[to]) + Shortness * Shortness * Vector3.DistanceSquared(places[from], places[to]), from, to));
            }
        }
        moves.Sort();

        var isTouched = new bool[places.Count];
        var onto = new Dictionary<int, int>();
        int most = Math.Max(1, tooMany / 2), done = 0;       // each takes two triangles along
        foreach (var (_, from, to) in moves)
        {
            if (done == most) break;
            if (isTouched[from] || isTouched[to] || !Fits(from, to, around[from], onto)) continue;
            foreach (int triangle in around[from])
                for (int corner = 0; corner < 3; corner++) isTouched[pointOf[triangles[triangle + corner]]] = true;
            foreach (int triangle in around[from])
                for (int corner = triangle; corner < triangle + 3; corner++)
                    if (onto.TryGetValue(triangles[corner], out int other)) triangles[corner] = other;
            quadrics[to].Add(quadrics[from]);
            done++;
        }
        var left = new List<int>(triangles.Count);
        for (int i = 0; i < triangles.Count; i += 3)
        {
            int a = pointOf[triangles[i]], b = pointOf[triangles[i + 1]], c = pointOf[triangles[i + 2]];
            if (a != b && b != c && c != a) left.AddRange(triangles.GetRange(i, 3));
        }
        triangles = left;
        return done > 0;
    }

    /// <summary>No triangle turns over, and each corner finds one of its own colour.</summary>
    private bool Fits(int from, int to, List<int> around, Dictionary<int, int> onto)
    {
        onto.Clear();
        foreach (int triangle in around)
        {
            int moving = -1;
            bool vanishes = false;
            for (int corner = triangle; corner < triangle + 3; corner++)
            {
                int point = pointOf[triangles[corner]];
                if (point == from) moving = corner;
                vanishes |= point == to;
            }
            if (!onto.ContainsKey(triangles[moving]))
            {
                if (Counterpart(triangles[moving], to) is not (>= 0 and var other)) return false;
                onto[triangles[moving]] = other;
            }
            if (vanishes) continue;
            int second = moving % 3 == 2 ? moving - 2 : moving + 1, third = moving % 3 == 0 ? moving + 2 : moving - 1;
            Vector3 b = Place(second), c = Place(third);
            var before = Vector3.Cross(b - places[from], c - places[from]).Normalized();
            var after = Vector3.Cross(b - places[to], c - places[to]).Normalized();
            if (Vector3.Dot(before, after) < 0.3f) return false;
        }
        return true;
    }

    private int Counterpart(int corner, int point)
    {
        int best = -1;
        float nearest = -2;
        foreach (int other in cornersOf[point])
        {
            if (!LooksLike(corner, other)) continue;
            float likeness = mesh.Normals.Length == 0 ? 0 : Vector3.Dot(mesh.Normals[corner], mesh.Normals[other]);
            if (likeness > nearest) (nearest, best) = (likeness, other);
        }
        return best;
    }

    private bool LooksLike(int a, int b)
    {
        if (mesh.Uv2.Length > 0 && mesh.Uv2[a] != mesh.Uv2[b]) return false;
        if (mesh.Colors.Length == 0) return true;
        Color32 x = mesh.Colors[a], y = mesh.Colors[b];
        return Math.Abs(x.R - y.R) + Math.Abs(x.G - y.G) + Math.Abs(x.B - y.B) <= SameColor;
    }

    /// <summary>How far a point lies from a number of planes: the sum of the squares, each with its weight.</summary>
    private struct Quadric
    {
        private Vector3 square, mixed, linear;              // xx yy zz, xy yz zx
        private float rest;

        public static Quadric Of(Vector3 a, Vector3 b, Vector3 c, float weight)
        {
            var n = Vector3.Cross(b - a, c - a).Normalized();
            float d = -Vector3.Dot(n, a);
            return new() { square = n * n * weight, mixed = new Vector3(n.X * n.Y, n.Y * n.Z, n.Z * n.X) * weight, linear = n * d * weight, rest = d * d * weight };
        }

        public void Add(in Quadric other)
        {
            square += other.square;
            mixed += other.mixed;
            linear += other.linear;
            rest += other.rest;
        }

        public readonly float At(Vector3 p) =>
            Math.Max(0, Vector3.Dot(square, p * p) + 2 * Vector3.Dot(mixed, new(p.X * p.Y, p.Y * p.Z, p.Z * p.X)) + 2 * Vector3.Dot(linear, p) + rest);
    }
}
