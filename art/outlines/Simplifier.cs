using System.Runtime.InteropServices;

namespace Outlines;

/// <summary>
/// Simplifies a mesh by collapsing edges: moves one vertex after the other onto a neighbour, first where this changes
/// the shape least. Only the triangles change; all vertices stay. Never merges vertices of different colours, so that
/// details such as eyes remain.
/// </summary>
internal sealed class Simplifier
{
    private const int ColorTolerance = 48;                  // sum of the differences in red, green and blue
    // Prefers short edges, so that flat parts are simplified evenly.
    private const float EdgeLengthWeight = 0.002f;

    private readonly Mesh _mesh;
    private readonly int[] _pointOf;                        // vertices at the same position share a point
    private readonly List<Vector3> _positions = [];
    private readonly List<List<int>> _verticesOf = [];
    private readonly Quadric[] _quadrics;
    private List<int> _triangles;

    private Simplifier(Mesh mesh)
    {
        _mesh = mesh;
        _pointOf = new int[mesh.VertexCount];
        var points = new Dictionary<Vector3, int>();
        for (int i = 0; i < _pointOf.Length; i++)
        {
            ref int point = ref CollectionsMarshal.GetValueRefOrAddDefault(points, mesh.Vertices[i], out bool isKnown);
            if (!isKnown)
            {
                point = _positions.Count;
                _positions.Add(mesh.Vertices[i]);
                _verticesOf.Add([]);
            }
            _verticesOf[_pointOf[i] = point].Add(i);
        }
        _triangles = [.. mesh.Triangles];
        _quadrics = new Quadric[_positions.Count];
        var surfaceAreas = new Dictionary<Vector2, float>();
        for (int i = 0; i < _triangles.Count; i += 3)
            CollectionsMarshal.GetValueRefOrAddDefault(surfaceAreas, SurfaceOf(i), out _) += AreaOf(i);
        float totalArea = surfaceAreas.Values.Sum();
        for (int i = 0; i < _triangles.Count; i += 3)
        {
            // Weighted by the size of the surface: a change of a millimetre is invisible on a belly, but not on an eye.
            float share = Math.Max(1e-3f, surfaceAreas[SurfaceOf(i)] / totalArea);
            var plane = Quadric.Of(PositionOf(i), PositionOf(i + 1), PositionOf(i + 2), AreaOf(i) / share);
            for (int corner = 0; corner < 3; corner++) _quadrics[_pointOf[_triangles[i + corner]]].Add(plane);
        }
    }

    /// <param name="share">
    /// The share of triangles that should remain. The result has a few more if colours or borders prevent a collapse.
    /// </param>
    public static int[] Simplify(Mesh mesh, float share)
    {
        var result = new Simplifier(mesh);
        int targetCount = (int)(mesh.Triangles.Length / 3 * share);
        for (int pass = 0; pass < 24 && result._triangles.Count / 3 > targetCount; pass++)
            if (!result.CollapseEdges(result._triangles.Count / 3 - targetCount)) break;
        return [.. result._triangles];
    }

    private Vector2 SurfaceOf(int triangle) => _mesh.Uv2.Length == 0 ? default : _mesh.Uv2[_triangles[triangle]];
    private Vector3 PositionOf(int corner) => _positions[_pointOf[_triangles[corner]]];

    private float AreaOf(int triangle)
    {
        var corner = PositionOf(triangle);
        return Vector3.Cross(PositionOf(triangle + 1) - corner, PositionOf(triangle + 2) - corner).Length() / 2;
    }

    /// <summary>
    /// Collapses as many edges as possible. Edges whose triangles touch each other have to wait for the next pass.
    /// Returns false if nothing changed.
    /// </summary>
    private bool CollapseEdges(int excessTriangles)
    {
        var trianglesAround = new List<int>[_positions.Count];
        var edges = new Dictionary<(int, int), int>();
        for (int i = 0; i < _triangles.Count; i++)
        {
            int point = _pointOf[_triangles[i]], next = _pointOf[_triangles[i % 3 == 2 ? i - 2 : i + 1]];
            (trianglesAround[point] ??= []).Add(i / 3 * 3);
            CollectionsMarshal.GetValueRefOrAddDefault(edges, (Math.Min(point, next), Math.Max(point, next)), out _)++;
        }
        var isOnBorder = new bool[_positions.Count];
        foreach (var ((a, b), count) in edges)
            if (count == 1) isOnBorder[a] = isOnBorder[b] = true;

        var collapses = new List<(float Cost, int From, int To)>();
        foreach (var ((a, b), count) in edges)
        {
            AddCollapse(a, b);
            AddCollapse(b, a);

            void AddCollapse(int from, int to)
            {
                if (isOnBorder[from] && count != 1) return;         // points on the border only move along it
                var target = _positions[to];
                float change = _quadrics[from].DistanceSquared(target) + _quadrics[to].DistanceSquared(target);
                float lengthSquared = Vector3.DistanceSquared(_positions[from], target);
                collapses.Add((change + EdgeLengthWeight * EdgeLengthWeight * lengthSquared, from, to));
            }
        }
        collapses.Sort();

        var isChanged = new bool[_positions.Count];
        var replacements = new Dictionary<int, int>();
        int limit = Math.Max(1, excessTriangles / 2), done = 0;       // each collapse removes two triangles
        foreach (var (_, from, to) in collapses)
        {
            if (done == limit) break;
            if (isChanged[from] || isChanged[to]) continue;
            if (!CanCollapse(from, to, trianglesAround[from], replacements)) continue;
            foreach (int triangle in trianglesAround[from])
                for (int corner = 0; corner < 3; corner++) isChanged[_pointOf[_triangles[triangle + corner]]] = true;
            foreach (int triangle in trianglesAround[from])
                for (int corner = triangle; corner < triangle + 3; corner++)
                    if (replacements.TryGetValue(_triangles[corner], out int other)) _triangles[corner] = other;
            _quadrics[to].Add(_quadrics[from]);
            done++;
        }
        var remaining = new List<int>(_triangles.Count);
        for (int i = 0; i < _triangles.Count; i += 3)
        {
            int a = _pointOf[_triangles[i]], b = _pointOf[_triangles[i + 1]], c = _pointOf[_triangles[i + 2]];
            if (a != b && b != c && c != a) remaining.AddRange(_triangles.GetRange(i, 3));
        }
        _triangles = remaining;
        return done > 0;
    }

    /// <summary>
    /// Returns whether the edge can be collapsed: no triangle may flip, and the remaining point needs a vertex of the
    /// same colour for each vertex that moves.
    /// </summary>
    private bool CanCollapse(int from, int to, List<int> trianglesAround, Dictionary<int, int> replacements)
    {
        replacements.Clear();
        foreach (int triangle in trianglesAround)
        {
            int movingCorner = -1;
            bool vanishes = false;
            for (int corner = triangle; corner < triangle + 3; corner++)
            {
                int point = _pointOf[_triangles[corner]];
                if (point == from) movingCorner = corner;
                vanishes |= point == to;
            }
            if (!replacements.ContainsKey(_triangles[movingCorner]))
            {
                if (FindCounterpart(_triangles[movingCorner], to) is not (>= 0 and var other)) return false;
                replacements[_triangles[movingCorner]] = other;
            }
            if (vanishes) continue;
            int second = movingCorner % 3 == 2 ? movingCorner - 2 : movingCorner + 1;
            int third = movingCorner % 3 == 0 ? movingCorner + 2 : movingCorner - 1;
            Vector3 b = PositionOf(second), c = PositionOf(third);
            var before = Vector3.Cross(b - _positions[from], c - _positions[from]).Normalized();
            var after = Vector3.Cross(b - _positions[to], c - _positions[to]).Normalized();
            if (Vector3.Dot(before, after) < 0.3f) return false;
        }
        return true;
    }

    private int FindCounterpart(int vertex, int point)
    {
        int best = -1;
        float nearest = -2;
        foreach (int other in _verticesOf[point])
        {
            if (!HasSameColor(vertex, other)) continue;
            float similarity = _mesh.Normals.Length == 0 ? 0 : Vector3.Dot(_mesh.Normals[vertex], _mesh.Normals[other]);
            if (similarity > nearest) (nearest, best) = (similarity, other);
        }
        return best;
    }

    private bool HasSameColor(int a, int b)
    {
        if (_mesh.Uv2.Length > 0 && _mesh.Uv2[a] != _mesh.Uv2[b]) return false;
        if (_mesh.Colors.Length == 0) return true;
        Color32 x = _mesh.Colors[a], y = _mesh.Colors[b];
        return Math.Abs(x.R - y.R) + Math.Abs(x.G - y.G) + Math.Abs(x.B - y.B) <= ColorTolerance;
    }

    /// <summary>The weighted sum of squared distances from a point to several planes.</summary>
    private struct Quadric
    {
        private Vector3 _squares, _mixed, _linear;           // coefficients of x² y² z², of xy yz zx, and of x y z
        private float _constant;

        public static Quadric Of(Vector3 a, Vector3 b, Vector3 c, float weight)
        {
            var n = Vector3.Cross(b - a, c - a).Normalized();
            float d = -Vector3.Dot(n, a);
            return new()
            {
                _squares = n * n * weight,
                _mixed = new Vector3(n.X * n.Y, n.Y * n.Z, n.Z * n.X) * weight,
                _linear = n * d * weight,
                _constant = d * d * weight
            };
        }

        public void Add(in Quadric other)
        {
            _squares += other._squares;
            _mixed += other._mixed;
            _linear += other._linear;
            _constant += other._constant;
        }

        public readonly float DistanceSquared(Vector3 p)
        {
            float squares = Vector3.Dot(_squares, p * p);
            float mixed = Vector3.Dot(_mixed, new(p.X * p.Y, p.Y * p.Z, p.Z * p.X));
            return Math.Max(0, squares + 2 * mixed + 2 * Vector3.Dot(_linear, p) + _constant);
        }
    }
}
