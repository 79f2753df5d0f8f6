namespace Engine;

/// <summary>A rectangle, given by its lower left corner and its size. The y axis points up.</summary>
public record struct Rect(float X, float Y, float Width, float Height)
{
    public Rect(Vector2 position, Vector2 size) : this(position.X, position.Y, size.X, size.Y) { }

    public readonly Vector2 Position => new(X, Y);
    public readonly Vector2 Size => new(Width, Height);
    public readonly Vector2 Center => new(X + Width / 2, Y + Height / 2);
    public readonly float XMin => X;
    public readonly float YMin => Y;
    public readonly float XMax => X + Width;
    public readonly float YMax => Y + Height;
    public readonly Vector2 Min => Position;
    public readonly Vector2 Max => new(XMax, YMax);

    public static Rect Between(Vector2 min, Vector2 max) => new(min, max - min);
    public readonly bool Contains(Vector2 p) => p.X >= X && p.X < XMax && p.Y >= Y && p.Y < YMax;
    public readonly bool Overlaps(Rect other) => other.XMax > X && other.X < XMax && other.YMax > Y && other.Y < YMax;
}

/// <summary>An axis-aligned box. The size is the full length of its edges, not half of it.</summary>
public record struct Box(Vector3 Center, Vector3 Size)
{
    public readonly Vector3 Extents => Size / 2;
    public readonly Vector3 Min => Center - Size / 2;
    public readonly Vector3 Max => Center + Size / 2;

    public static Box Between(Vector3 min, Vector3 max) => new((min + max) / 2, max - min);
    public readonly bool Contains(Vector3 p) => Vector3.Clamp(p, Min, Max) == p;
    public readonly bool Overlaps(Box other)
    {
        Vector3 low = Vector3.Max(Min, other.Min), high = Vector3.Min(Max, other.Max);
        return low.X <= high.X && low.Y <= high.Y && low.Z <= high.Z;
    }
    public readonly Box Including(Vector3 p) => Between(Vector3.Min(Min, p), Vector3.Max(Max, p));
    public readonly Box Including(Box other) => Between(Vector3.Min(Min, other.Min), Vector3.Max(Max, other.Max));
    public readonly Vector3 ClosestPoint(Vector3 p) => Vector3.Clamp(p, Min, Max);

    /// <summary>Returns the axis-aligned bounds of this box after a transformation.</summary>
    public readonly Box Transformed(in Matrix4x4 matrix)
    {
        var half = Size / 2;
        var alongX = Vector3.Abs(new Vector3(matrix.M11, matrix.M12, matrix.M13)) * half.X;
        var alongY = Vector3.Abs(new Vector3(matrix.M21, matrix.M22, matrix.M23)) * half.Y;
        var alongZ = Vector3.Abs(new Vector3(matrix.M31, matrix.M32, matrix.M33)) * half.Z;
        return new Box(Vector3.Transform(Center, matrix), (alongX + alongY + alongZ) * 2);
    }

    /// <summary>Returns whether a ray hits the box, and at which distance.</summary>
    /// <remarks>The distance is 0 if the ray begins inside the box.</remarks>
    public readonly bool Intersects(Ray ray, out float distance)
    {
        distance = 0;
        float exitDistance = float.PositiveInfinity;
        for (int axis = 0; axis < 3; axis++)
        {
            float min = Min[axis] - ray.Origin[axis], max = Max[axis] - ray.Origin[axis], along = ray.Direction[axis];
            if (along == 0 && (min > 0 || max < 0)) return false;
            if (along == 0) continue;
            distance = Math.Max(distance, Math.Min(min / along, max / along));
            exitDistance = Math.Min(exitDistance, Math.Max(min / along, max / along));
        }
        return distance <= exitDistance;
    }
}

/// <summary>A ray. Its direction has length 1.</summary>
public readonly record struct Ray
{
    public Ray(Vector3 origin, Vector3 direction) => (Origin, Direction) = (origin, direction.Normalized());

    public Vector3 Origin { get; }
    public Vector3 Direction { get; }

    public Vector3 At(float distance) => Origin + Direction * distance;
    /// <summary>Returns the distance of a point from the line on which the ray lies.</summary>
    public float DistanceTo(Vector3 point) => Vector3.Cross(point - Origin, Direction).Length();

    /// <summary>Returns whether the ray hits a plane, and at which distance.</summary>
    /// <remarks>False if it is parallel to the plane or points away from it.</remarks>
    public bool Intersects(Plane plane, out float distance)
    {
        float towards = Vector3.Dot(Direction, plane.Normal);
        distance = Math.Abs(towards) < 1e-7f ? 0 : -(Vector3.Dot(Origin, plane.Normal) + plane.D) / towards;
        return distance > 0;
    }
}

public readonly record struct Vector2Int(int X, int Y)
{
    public static Vector2Int operator +(Vector2Int a, Vector2Int b) => new(a.X + b.X, a.Y + b.Y);
    public static Vector2Int operator -(Vector2Int a, Vector2Int b) => new(a.X - b.X, a.Y - b.Y);
    public static implicit operator Vector2(Vector2Int v) => new(v.X, v.Y);
}

public readonly record struct Vector3Int(int X, int Y, int Z)
{
    public static Vector3Int operator +(Vector3Int a, Vector3Int b) => new(a.X + b.X, a.Y + b.Y, a.Z + b.Z);
    public static Vector3Int operator -(Vector3Int a, Vector3Int b) => new(a.X - b.X, a.Y - b.Y, a.Z - b.Z);
    public static implicit operator Vector3(Vector3Int v) => new(v.X, v.Y, v.Z);
}
