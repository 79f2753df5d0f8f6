using Jitter2;
using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>Ground made of triangles, which can only be hit from the front.</summary>
/// <remarks>
/// For the solver, the whole mesh is a single shape. A town has too many triangles to add each of them as a separate
/// shape.
/// </remarks>
internal sealed class Surface : RigidBodyShape, IShape
{
    // MaxFlatDot: a body touches the face of a triangle, and not only its edge, if the dot product of contact direction
    // and triangle normal is below this. Tolerance: metres by which bodies may sink into the ground or float above it.
    private const float MaxFlatDot = -0.95f, Tolerance = 0.01f;
    private const float MaxDepth = 0.5f;                    // metres; a deeper body has come from below; let it pass

    private static readonly List<int> s_found = [];

    private readonly TriangleTree _triangles;
    private readonly ulong _firstId;                        // of the first triangle; each one has contacts of its own
    private Matrix4x4 _toWorld, _toLocal;
    private bool _isMirrored;
    private float _scale;                                   // scale of all three axes, or 0 if it differs between them

    public Surface(Collider collider, TriangleTree triangles)
    {
        Collider = collider;
        _triangles = triangles;
        _firstId = World.RequestId(Math.Max(1, triangles.Count)).Item1;
    }

    public Collider Collider { get; }

    public void Place(in Matrix4x4 matrix)
    {
        if (_toWorld == matrix) return;
        _toWorld = matrix;
        if (!Matrix4x4.Invert(matrix, out _toLocal)) _toLocal = default;
        _isMirrored = matrix.GetDeterminant() < 0;
        var sizes = new Vector3(Row(0).Length(), Row(1).Length(), Row(2).Length());
        _scale = Vector3.Distance(sizes, new(sizes.X)) < 1e-3f * sizes.X ? sizes.X : 0;
        if (RigidBody is null) return;
        UpdateWorldBoundingBox();
        RigidBody.World.DynamicTree.Update(this);

        Vector3 Row(int i) => new(_toWorld[i, 0], _toWorld[i, 1], _toWorld[i, 2]);
    }

    // ---- Queries ----

    public bool Intersects(Ray ray, out float distance, out Vector3 normal)
    {
        normal = default;
        var origin = Vector3.Transform(ray.Origin, _toLocal);
        var direction = Vector3.TransformNormal(ray.Direction, _toLocal);
        if (!_triangles.Intersects(origin, direction, out distance, out int triangle)) return false;
        normal = At(triangle).Normal;
        return true;
    }

    /// <summary>Measures gaps of up to 0.1 metres.</summary>
    /// <remarks>Larger ones are returned as 0.1, because no caller needs to know them exactly.</remarks>
    public float Gap<T>(in T other, Quaternion rotation, Vector3 position) where T : ISupportMappable
    {
        float gap = 0.1f;
        if (_scale > 0 && other is ConvexShape { OriginalShape: SphereShape ball } convexShape)
        {
            // The distance to a sphere can be calculated faster. This matters because the large spheres around
            // characters are often close to many triangles.
            convexShape.GetCenter(out var localCenter);
            var center = Vector3.Transform(localCenter, rotation) + position;
            float distance = _triangles.Distance(Vector3.Transform(center, _toLocal), (ball.Radius + gap) / _scale);
            return Math.Max(0, distance * _scale - ball.Radius);
        }
        ShapeHelper.CalculateBoundingBox(other, rotation, position, out var box);
        Find(box.Min - new Vector3(gap), box.Max + new Vector3(gap));
        foreach (int i in s_found)
        {
            bool isSeparate = NarrowPhase.Distance(
                other, At(i),
                rotation, JQuaternion.Identity,
                position, JVector.Zero,
                out _, out _, out _, out float distance);
            if (!isSeparate) return 0;
            gap = Math.Min(gap, distance);
        }
        return gap;
    }

    public bool IntersectsSweep<T>(
        in T other,
        Quaternion rotation,
        Vector3 from,
        Vector3 direction,
        out float distance,
        out Vector3 point,
        out Vector3 normal) where T : ISupportMappable
    {
        (distance, point, normal) = (float.MaxValue, default, default);
        ShapeHelper.CalculateBoundingBox(other, rotation, from, out var box);
        var all = JBoundingBox.CreateMerged(WorldBoundingBox, box);
        var far = direction * (all.Max - all.Min).Length();
        Find(Vector3.Min(box.Min, box.Min + far), Vector3.Max(box.Max, box.Max + far));
        foreach (int i in s_found)
        {
            var triangle = At(i);
            // Skip triangles that can't be hit earlier than the nearest hit so far. On level ground, only the first
            // triangle has to be checked exactly.
            if (triangle.DistanceToBounds(box, direction) > distance - ConvexShape.MinThickness) continue;
            bool isHit = NarrowPhase.Sweep(
                other, triangle,
                rotation, JQuaternion.Identity,
                from, JVector.Zero,
                direction, JVector.Zero,
                out _, out var at, out var towards, out float pathLength);
            bool isNearest = isHit && pathLength < distance;
            if (!isNearest) continue;
            distance = pathLength;
            point = at;
            normal = -(Vector3)towards;
        }
        return distance < float.MaxValue;
    }

    // ---- Contacts ----

    /// <summary>Tells the solver where a convex shape touches this surface.</summary>
    public void RegisterContacts(ConvexShape convexShape)
    {
        var (body, own) = (convexShape.RigidBody, RigidBody);
        var box = convexShape.WorldBoundingBox;
        // Search for triangles around the body, and not around the drawn object. While an object hops, it may be drawn
        // partly behind a fence, and would be pulled to the other side.
        if (convexShape.Collider.Body!.HasVisualOffset)
            ShapeHelper.CalculateBoundingBox(convexShape, body.Orientation, body.Position, out box);
        Find(box.Min, box.Max + new Vector3(0, MaxDepth, 0));
        convexShape.GetCenter(out var localCenter);
        var center = (Vector3)(JVector.Transform(localCenter, body.Orientation) + body.Position);
        foreach (int i in s_found)
        {
            var triangle = At(i);
            var up = triangle.Normal;
            if (up == Vector3.Zero) continue;
            float height = Vector3.Dot(center - triangle.A, up);
            if (height < -MaxDepth || height < 0 && !triangle.IsBelow(center)) continue;

            bool isTouching = NarrowPhase.Collision(
                convexShape, triangle,
                body.Orientation, JQuaternion.Identity,
                body.Position, JVector.Zero,
                out var a, out var b, out var towards, out float depth);
            if (!isTouching) continue;
            if (depth < -Tolerance && height >= 0) continue;
            // Where two triangles of a level floor meet, the contact is treated as flat. Otherwise objects would
            // stumble over the edge between them.
            if (height < 0 || Vector3.Dot(towards, up) < MaxFlatDot)
            {
                var down = JVector.Transform(-up, JQuaternion.Conjugate(body.Orientation));
                convexShape.SupportMap(down, out var lowest);
                lowest = JVector.Transform(lowest, body.Orientation) + body.Position;
                // Usually, the triangle supports the lowest point of the object. If this point hangs down beside the
                // triangle, keep the contact that was found above. A ball is always supported at its lowest point.
                // Otherwise, it would roll aside when it lands.
                bool isAbove = Vector3.Dot((Vector3)lowest - triangle.A, up) > -Tolerance;
                bool isBall = convexShape.OriginalShape is SphereShape;
                if (isBall || height < 0 || isAbove || triangle.IsBelow(lowest)) a = lowest;
                b = a - (JVector)up * JVector.Dot(a - (JVector)triangle.A, up);
                towards = -up;
            }
            CollisionManifold manifold = default;
            manifold.BuildManifold(
                convexShape, triangle,
                body.Orientation, JQuaternion.Identity,
                body.Position, JVector.Zero,
                a, b, towards);
            body.World.RegisterContact(convexShape.ShapeId, _firstId + (ulong)i, body, own, towards, ref manifold);
        }
    }

    private void Find(Vector3 min, Vector3 max) =>
        _triangles.Find(Box.Between(min, max).Transformed(_toLocal), s_found);

    private Triangle At(int i)
    {
        var (a, b, c) = _triangles[i];
        if (_isMirrored) (b, c) = (c, b);
        return new Triangle(
            Vector3.Transform(a, _toWorld),
            Vector3.Transform(b, _toWorld),
            Vector3.Transform(c, _toWorld));
    }

    // ---- The whole mesh as one shape ----

    /// <summary>
    /// Objects can fall through the ground at high speed. The box extends below the ground, so that these objects are
    /// still found and lifted again.
    /// </summary>
    public override void CalculateBoundingBox(in JQuaternion orientation, in JVector position, out JBoundingBox box)
    {
        var bounds = _triangles.Bounds.Transformed(_toWorld);
        box = new JBoundingBox(bounds.Min - new Vector3(0, MaxDepth, 0), bounds.Max);
    }

    public override void SupportMap(in JVector direction, out JVector result)
    {
        var half = _triangles.Bounds.Transformed(_toWorld).Extents;
        result = new JVector(
            MathF.CopySign(half.X, direction.X),
            MathF.CopySign(half.Y, direction.Y),
            MathF.CopySign(half.Z, direction.Z));
    }

    public override void GetCenter(out JVector point) => point = JVector.Zero;

    private readonly struct Triangle(Vector3 a, Vector3 b, Vector3 c) : ISupportMappable
    {
        public Vector3 A => a;
        public Vector3 Normal
        {
            get
            {
                var normal = Vector3.Cross(b - a, c - a);
                float length = normal.Length();
                return length > 0 ? normal / length : Vector3.Zero;
            }
        }

        /// <summary>Returns whether a point is within the edges of the triangle, seen along its normal.</summary>
        public bool IsBelow(Vector3 point)
        {
            var normal = Normal;
            return IsLeft(a, b) && IsLeft(b, c) && IsLeft(c, a);

            bool IsLeft(Vector3 from, Vector3 to) => Vector3.Dot(Vector3.Cross(to - from, point - from), normal) >= 0;
        }

        /// <summary>Returns how far a box has to move before it can touch the bounding box of the triangle.</summary>
        public float DistanceToBounds(in JBoundingBox box, Vector3 direction)
        {
            Vector3 min = Vector3.Min(a, Vector3.Min(b, c)), max = Vector3.Max(a, Vector3.Max(b, c));
            float earliest = 0;
            Vector3 boxMin = box.Min, boxMax = box.Max;
            for (int i = 0; i < 3; i++)
            {
                if (Math.Abs(direction[i]) <= 1e-6f) continue;
                float gap = direction[i] > 0 ? min[i] - boxMax[i] : max[i] - boxMin[i];
                earliest = Math.Max(earliest, gap / direction[i]);
            }
            return earliest;
        }

        public void SupportMap(in JVector direction, out JVector result)
        {
            Vector3 vector = direction;
            float onA = Vector3.Dot(a, vector), onB = Vector3.Dot(b, vector), onC = Vector3.Dot(c, vector);
            result = onA >= onB && onA >= onC ? a : onB >= onC ? b : c;
        }

        public void GetCenter(out JVector point) => point = (a + b + c) / 3;
    }
}
