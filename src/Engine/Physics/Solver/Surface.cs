using Jitter2;
using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// Ground made of triangles, met from their front side only. For the solver the whole mesh is one shape: a town has too many triangles to
/// hand it each of them.
/// </summary>
internal sealed class Surface : RigidBodyShape, IShape
{
    private const float Level = -0.95f, Slack = 0.01f;      // a push that is nearly against the normal; metres by which things may sink in or float
    private const float Deepest = 0.5f;                     // what has sunk in farther than this has come from below, and may go on

    private static readonly List<int> found = [];

    private readonly TriangleTree triangles;
    private readonly ulong firstId;                         // each triangle keeps contacts of its own
    private Matrix4x4 toWorld, toLocal;
    private bool isMirrored;
    private float scale;                                    // 0 when it is not the same on all sides

    public Collider Collider { get; }

    public Surface(Collider collider, TriangleTree triangles)
    {
        Collider = collider;
        this.triangles = triangles;
        firstId = World.RequestId(Math.Max(1, triangles.Count)).Item1;
    }

    public void Place(in Matrix4x4 place)
    {
        if (toWorld == place) return;
        toWorld = place;
        if (!Matrix4x4.Invert(place, out toLocal)) toLocal = default;
        isMirrored = place.GetDeterminant() < 0;
        var sizes = new Vector3(Row(0).Length(), Row(1).Length(), Row(2).Length());
        scale = Vector3.Distance(sizes, new(sizes.X)) < 1e-3f * sizes.X ? sizes.X : 0;
        if (RigidBody is null) return;
        UpdateWorldBoundingBox();
        RigidBody.World.DynamicTree.Update(this);

        Vector3 Row(int i) => new(toWorld[i, 0], toWorld[i, 1], toWorld[i, 2]);
    }

    // ---- Queries ----

    public bool Intersects(Ray ray, out float distance, out Vector3 normal)
    {
        normal = default;
        if (!triangles.Intersects(Vector3.Transform(ray.Origin, toLocal), Vector3.TransformNormal(ray.Direction, toLocal), out distance, out int triangle)) return false;
        normal = At(triangle).Normal;
        return true;
    }

    /// <summary>Only as far as anybody asks: beyond a hand's breadth it just says that there is a gap.</summary>
    public float Gap<T>(in T other, Quaternion turn, Vector3 at) where T : ISupportMappable
    {
        float gap = 0.1f;
        if (scale > 0 && other is ConvexShape { OriginalShape: SphereShape ball } solid)
        {
            // The wide circles around those who walk about are asked in each step, where many triangles stand: this is far quicker.
            solid.GetCenter(out var middle);
            var center = Vector3.Transform(middle, turn) + at;
            return Math.Max(0, triangles.Distance(Vector3.Transform(center, toLocal), (ball.Radius + gap) / scale) * scale - ball.Radius);
        }
        ShapeHelper.CalculateBoundingBox(other, turn, at, out var box);
        Find(box.Min - new Vector3(gap), box.Max + new Vector3(gap));
        foreach (int i in found)
        {
            if (!NarrowPhase.Distance(other, At(i), turn, JQuaternion.Identity, at, JVector.Zero, out _, out _, out _, out float free)) return 0;
            gap = Math.Min(gap, free);
        }
        return gap;
    }

    public bool IntersectsSweep<T>(in T other, Quaternion turn, Vector3 from, Vector3 direction, out float distance, out Vector3 point, out Vector3 normal) where T : ISupportMappable
    {
        (distance, point, normal) = (float.MaxValue, default, default);
        ShapeHelper.CalculateBoundingBox(other, turn, from, out var box);
        var all = JBoundingBox.CreateMerged(WorldBoundingBox, box);
        var far = direction * (all.Max - all.Min).Length();
        Find(Vector3.Min(box.Min, box.Min + far), Vector3.Max(box.Max, box.Max + far));
        foreach (int i in found)
        {
            var triangle = At(i);
            if (triangle.Earliest(box, direction) > distance - ConvexShape.MinThickness) continue;     // on level ground all but the first
            if (NarrowPhase.Sweep(other, triangle, turn, JQuaternion.Identity, from, JVector.Zero, direction, JVector.Zero, out _, out var at, out var towards, out float way) && way < distance)
                (distance, point, normal) = (way, at, -(Vector3)towards);
        }
        return distance < float.MaxValue;
    }

    // ---- Contacts ----

    /// <summary>Registers where a solid shape touches the ground.</summary>
    public void Touch(ConvexShape solid)
    {
        var (body, own) = (solid.RigidBody, RigidBody);
        var box = solid.WorldBoundingBox;
        // It carries what swings where that falls: where it is seen, it would reach through a fence, and be drawn to the far side.
        if (solid.Collider.Body!.HasVisualOffset) ShapeHelper.CalculateBoundingBox(solid, body.Orientation, body.Position, out box);
        Find(box.Min, box.Max + new Vector3(0, Deepest, 0));
        solid.GetCenter(out var middle);
        var center = (Vector3)(JVector.Transform(middle, body.Orientation) + body.Position);
        foreach (int i in found)
        {
            var triangle = At(i);
            var up = triangle.Normal;
            if (up == Vector3.Zero) continue;
            float height = Vector3.Dot(center - triangle.A, up);
            if (height < -Deepest || height < 0 && !triangle.IsBelow(center)) continue;

            if (!NarrowPhase.Collision(solid, triangle, body.Orientation, JQuaternion.Identity, body.Position, JVector.Zero, out var a, out var b, out var towards, out float depth)) continue;
            if (depth < -Slack && height >= 0) continue;
            // Where two triangles of a level floor meet, there is no edge to stumble over.
            if (height < 0 || Vector3.Dot(towards, up) < Level)
            {
                var down = JVector.Transform(-up, JQuaternion.Conjugate(body.Orientation));
                solid.SupportMap(down, out var lowest);
                lowest = JVector.Transform(lowest, body.Orientation) + body.Position;
                // A single stone of a pavement bears only what lies over it. A ball is borne below its middle, or it would roll off to a side as it lands.
                if (solid.OriginalShape is SphereShape || height < 0 || Vector3.Dot((Vector3)lowest - triangle.A, up) > -Slack || triangle.IsBelow(lowest)) a = lowest;
                b = a - (JVector)up * JVector.Dot(a - (JVector)triangle.A, up);
                towards = -up;
            }
            CollisionManifold manifold = default;
            manifold.BuildManifold(solid, triangle, body.Orientation, JQuaternion.Identity, body.Position, JVector.Zero, a, b, towards);
            body.World.RegisterContact(solid.ShapeId, firstId + (ulong)i, body, own, towards, ref manifold);
        }
    }

    private void Find(Vector3 min, Vector3 max) => triangles.Find(Box.Between(min, max).Transformed(toLocal), found);

    private Triangle At(int i)
    {
        var (a, b, c) = triangles[i];
        if (isMirrored) (b, c) = (c, b);
        return new Triangle(Vector3.Transform(a, toWorld), Vector3.Transform(b, toWorld), Vector3.Transform(c, toWorld));
    }

    // ---- As the solver sees it where it asks for the whole ----

    /// <summary>Reaches below the ground, so that what fell too fast is found there and lifted again.</summary>
    public override void CalculateBoundingBox(in JQuaternion orientation, in JVector position, out JBoundingBox box)
    {
        var bounds = triangles.Bounds.Transformed(toWorld);
        box = new JBoundingBox(bounds.Min - new Vector3(0, Deepest, 0), bounds.Max);
    }

    public override void SupportMap(in JVector direction, out JVector result)
    {
        var half = triangles.Bounds.Transformed(toWorld).Extents;
        result = new JVector(MathF.CopySign(half.X, direction.X), MathF.CopySign(half.Y, direction.Y), MathF.CopySign(half.Z, direction.Z));
    }

    public override void GetCenter(out JVector point) => point = JVector.Zero;

    private readonly struct Triangle(Vector3 a, Vector3 b, Vector3 c) : ISupportMappable
    {
        public Vector3 A => a;
        public Vector3 Normal => Vector3.Cross(b - a, c - a) is var normal && normal.Length() is > 0 and var length ? normal / length : Vector3.Zero;

        /// <summary>The point lies over it, seen along its normal.</summary>
        public bool IsBelow(Vector3 point)
        {
            var normal = Normal;
            return IsLeft(a, b) && IsLeft(b, c) && IsLeft(c, a);

            bool IsLeft(Vector3 from, Vector3 to) => Vector3.Dot(Vector3.Cross(to - from, point - from), normal) >= 0;
        }

        /// <summary>How far a box must go before its sides can reach those of the box around the triangle.</summary>
        public float Earliest(in JBoundingBox box, Vector3 direction)
        {
            Vector3 min = Vector3.Min(a, Vector3.Min(b, c)), max = Vector3.Max(a, Vector3.Max(b, c));
            float earliest = 0;
            for (int i = 0; i < 3; i++)
                if (Math.Abs(direction[i]) > 1e-6f)
                    earliest = Math.Max(earliest, direction[i] > 0 ? (min[i] - ((Vector3)box.Max)[i]) / direction[i] : (max[i] - ((Vector3)box.Min)[i]) / direction[i]);
            return earliest;
        }

        public void SupportMap(in JVector direction, out JVector result)
        {
            Vector3 way = direction;
            float onA = Vector3.Dot(a, way), onB = Vector3.Dot(b, way), onC = Vector3.Dot(c, way);
            result = onA >= onB && onA >= onC ? a : onB >= onC ? b : c;
        }

        public void GetCenter(out JVector point) => point = (a + b + c) / 3;
    }
}
