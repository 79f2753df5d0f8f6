using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>Finds the triangles of a mesh near a position or along a ray.</summary>
/// <remarks>Each box of the tree is divided into two, across its longest side.</remarks>
internal sealed class TriangleTree
{
    private const int LeafSize = 4;

    /// <summary>A node with more than LeafSize triangles has children at Left and Left + 1.</summary>
    private struct Node
    {
        public Vector3 Min, Max;
        public int First, Count;                            // range of triangles
        public int Left;
    }

    private readonly Vector3[] _corners;                    // three for each triangle
    private readonly List<Node> _nodes = [];

    // Fully optimises this code before its first call. A tree is built only once, while a stage loads, so the runtime
    // could not optimise it step by step.
    [MethodImpl(MethodImplOptions.AggressiveOptimization)]
    public TriangleTree(ReadOnlySpan<Vector3> points, ReadOnlySpan<int> indices)
    {
        int count = indices.Length / 3;
        var centers = new Vector3[count];
        var order = new int[count];
        for (int i = 0; i < count; i++)
        {
            centers[i] = (points[indices[i * 3]] + points[indices[i * 3 + 1]] + points[indices[i * 3 + 2]]) / 3;
            order[i] = i;
        }
        _corners = new Vector3[count * 3];
        if (count == 0) return;
        _nodes.Add(default);
        Split(0, 0, count, order, centers);
        _nodes.TrimExcess();
        for (int i = 0; i < count; i++)
            for (int corner = 0; corner < 3; corner++)
                _corners[i * 3 + corner] = points[indices[order[i] * 3 + corner]];
        for (int i = _nodes.Count - 1; i >= 0; i--) _nodes[i] = Enclose(_nodes[i]);
    }

    public int Count => _corners.Length / 3;
    public Box Bounds => Count == 0 ? default : Box.Between(_nodes[0].Min, _nodes[0].Max);

    [MethodImpl(MethodImplOptions.AggressiveOptimization)]
    private void Split(int nodeIndex, int first, int count, int[] order, Vector3[] centers)
    {
        var node = new Node { First = first, Count = count, Left = -1 };
        if (count > LeafSize)
        {
            Vector3 min = centers[order[first]], max = min;
            for (int i = first; i < first + count; i++)
            {
                min = Vector3.Min(min, centers[order[i]]);
                max = Vector3.Max(max, centers[order[i]]);
            }
            var size = max - min;
            int axis = size.X >= size.Y && size.X >= size.Z ? 0 : size.Y >= size.Z ? 1 : 2;
            float cut = (min[axis] + max[axis]) / 2;
            int half = first;
            for (int i = first; i < first + count; i++)
                if (centers[order[i]][axis] < cut) (order[half], order[i]) = (order[i], order[half++]);
            // If the centres of all triangles are at the same position, divide the list in half.
            if (half == first || half == first + count) half = first + count / 2;
            node.Left = _nodes.Count;
            _nodes.Add(default);
            _nodes.Add(default);
            Split(node.Left, first, half - first, order, centers);
            Split(node.Left + 1, half, first + count - half, order, centers);
        }
        _nodes[nodeIndex] = node;
    }

    [MethodImpl(MethodImplOptions.AggressiveOptimization)]
    private Node Enclose(Node node)
    {
        if (node.Left >= 0)
        {
            node.Min = Vector3.Min(_nodes[node.Left].Min, _nodes[node.Left + 1].Min);
            node.Max = Vector3.Max(_nodes[node.Left].Max, _nodes[node.Left + 1].Max);
            return node;
        }
        node.Min = node.Max = _corners[node.First * 3];
        for (int i = node.First * 3; i < (node.First + node.Count) * 3; i++)
        {
            node.Min = Vector3.Min(node.Min, _corners[i]);
            node.Max = Vector3.Max(node.Max, _corners[i]);
        }
        return node;
    }

    public (Vector3 A, Vector3 B, Vector3 C) this[int triangle] =>
        (_corners[triangle * 3], _corners[triangle * 3 + 1], _corners[triangle * 3 + 2]);

    /// <summary>
    /// Clears the list, and fills it with the indices of all triangles whose bounding box overlaps a box.
    /// </summary>
    public void Find(Box box, List<int> into)
    {
        into.Clear();
        if (Count == 0) return;
        var (min, max) = (box.Min, box.Max);
        Span<int> stack = stackalloc int[64];
        int stackSize = 1;
        stack[0] = 0;
        var all = System.Runtime.InteropServices.CollectionsMarshal.AsSpan(_nodes);
        while (stackSize > 0)
        {
            ref var node = ref all[stack[--stackSize]];
            if (!Overlap(node.Min, node.Max, min, max)) continue;
            if (node.Left >= 0 && stackSize + 2 <= stack.Length)
            {
                stack[stackSize++] = node.Left;
                stack[stackSize++] = node.Left + 1;
                continue;
            }
            for (int i = node.First; i < node.First + node.Count; i++)
            {
                var (a, b, c) = this[i];
                var triangleMin = Vector3.Min(a, Vector3.Min(b, c));
                var triangleMax = Vector3.Max(a, Vector3.Max(b, c));
                if (Overlap(triangleMin, triangleMax, min, max)) into.Add(i);
            }
        }

        static bool Overlap(Vector3 min, Vector3 max, Vector3 otherMin, Vector3 otherMax) =>
            min.X <= otherMax.X && otherMin.X <= max.X
            && min.Y <= otherMax.Y && otherMin.Y <= max.Y
            && min.Z <= otherMax.Z && otherMin.Z <= max.Z;
    }

    /// <summary>Finds the first triangle that a ray hits from the front.</summary>
    /// <remarks>The direction may have any length, and the distance is a multiple of it.</remarks>
    public bool Intersects(Vector3 from, Vector3 direction, out float distance, out int triangle)
    {
        distance = float.MaxValue;
        triangle = -1;
        if (Count == 0) return false;
        var inverse = Vector3.One / direction;
        Span<int> stack = stackalloc int[64];
        int stackSize = 1;
        stack[0] = 0;
        var all = System.Runtime.InteropServices.CollectionsMarshal.AsSpan(_nodes);
        while (stackSize > 0)
        {
            ref var node = ref all[stack[--stackSize]];
            if (!Passes(node, from, inverse, distance)) continue;
            if (node.Left >= 0 && stackSize + 2 <= stack.Length)
            {
                stack[stackSize++] = node.Left;
                stack[stackSize++] = node.Left + 1;
                continue;
            }
            for (int i = node.First; i < node.First + node.Count; i++)
            {
                var (a, b, c) = this[i];
                if (Intersects(a, b, c, from, direction, out float at) && at < distance) (distance, triangle) = (at, i);
            }
        }
        return triangle >= 0;

        static bool Passes(in Node node, Vector3 from, Vector3 inverse, float max)
        {
            // If the box is flat and the ray runs within its plane, 0 * infinity results in NaN. The ray is then not
            // limited along this axis.
            float enter = 0, leave = max;
            for (int i = 0; i < 3; i++)
            {
                float a = (node.Min[i] - from[i]) * inverse[i], b = (node.Max[i] - from[i]) * inverse[i];
                if (float.IsNaN(a) || float.IsNaN(b)) continue;
                enter = Math.Max(enter, Math.Min(a, b));
                leave = Math.Min(leave, Math.Max(a, b));
            }
            return enter <= leave * 1.00001f + 1e-6f;
        }
    }

    /// <summary>Returns the distance from a point to the nearest triangle, or the limit if none is closer.</summary>
    public float Distance(Vector3 point, float limit)
    {
        if (Count == 0) return limit;
        float nearest = limit * limit;
        Span<int> stack = stackalloc int[64];
        int stackSize = 1;
        stack[0] = 0;
        var all = System.Runtime.InteropServices.CollectionsMarshal.AsSpan(_nodes);
        while (stackSize > 0)
        {
            ref var node = ref all[stack[--stackSize]];
            if (Squared(node) >= nearest) continue;
            if (node.Left >= 0 && stackSize + 2 <= stack.Length)
            {
                int second = Squared(all[node.Left]) <= Squared(all[node.Left + 1]) ? 1 : 0;
                // The nearer child is searched first, because it is added last.
                stack[stackSize++] = node.Left + second;
                stack[stackSize++] = node.Left + 1 - second;
                continue;
            }
            for (int i = node.First; i < node.First + node.Count; i++)
                nearest = Math.Min(nearest, Vector3.DistanceSquared(Nearest(i, point), point));
        }
        return MathF.Sqrt(nearest);

        float Squared(in Node node) => Vector3.DistanceSquared(Vector3.Clamp(point, node.Min, node.Max), point);
    }

    private Vector3 Nearest(int triangle, Vector3 point)
    {
        var (a, b, c) = this[triangle];
        var normal = Vector3.Cross(b - a, c - a);
        if (normal != Vector3.Zero && IsWithin(a, b) && IsWithin(b, c) && IsWithin(c, a))
            return point - normal * (Vector3.Dot(point - a, normal) / normal.LengthSquared());
        Vector3 onAB = OnSide(a, b), onBC = OnSide(b, c), onCA = OnSide(c, a);
        var nearer = Vector3.DistanceSquared(onAB, point) <= Vector3.DistanceSquared(onBC, point) ? onAB : onBC;
        return Vector3.DistanceSquared(nearer, point) <= Vector3.DistanceSquared(onCA, point) ? nearer : onCA;

        bool IsWithin(Vector3 from, Vector3 to) => Vector3.Dot(Vector3.Cross(to - from, point - from), normal) >= 0;
        Vector3 OnSide(Vector3 from, Vector3 to)
        {
            var side = to - from;
            if (side == Vector3.Zero) return from;
            return from + side * Math.Clamp(Vector3.Dot(point - from, side) / side.LengthSquared(), 0, 1);
        }
    }

    /// <summary>Returns whether a ray hits a triangle from the front.</summary>
    /// <remarks>The direction may have any length, and the distance is a multiple of it.</remarks>
    public static bool Intersects(
        Vector3 a, Vector3 b, Vector3 c, Vector3 from, Vector3 direction, out float distance)
    {
        Vector3 u = b - a, v = c - a, across = Vector3.Cross(direction, v);
        distance = 0;
        float towards = Vector3.Dot(u, across);
        if (towards <= 0) return false;                     // the ray is parallel to the triangle, or comes from behind
        float tolerance = 1e-5f * towards;                  // a ray through an edge must not miss both triangles
        var start = from - a;
        var aside = Vector3.Cross(start, u);
        float alongU = Vector3.Dot(start, across), alongV = Vector3.Dot(direction, aside);
        if (alongU < -tolerance || alongV < -tolerance || alongU + alongV > towards + tolerance) return false;
        distance = Vector3.Dot(v, aside) / towards;
        return distance >= 0;
    }
}
