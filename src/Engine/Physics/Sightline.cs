namespace Engine;

/// <summary>From an eye to a point. What is drawn hides that, also where nobody could bump into it.</summary>
public readonly record struct Sightline(Vector3 Eye, Vector3 Point)
{
    /// <summary>As it stands now, and where. No frame waits for the shape of a mesh that nobody has asked for yet: until it is there it hides nothing.</summary>
    public bool IsCutBy(MeshRenderer drawn, out Vector3 at)
    {
        at = default;
        var way = Point - Eye;
        if (!drawn.WorldBounds.Intersects(new(Eye, way), out float distance) || distance > way.Length() || drawn.DrawnMesh is not { } mesh) return false;
        var shape = MeshShape.Of(mesh);
        if (!shape.IsThere || !Matrix4x4.Invert(drawn.Transform.LocalToWorld, out var inside)) return false;
        bool isCut = shape.Triangles.Intersects(Vector3.Transform(Eye, inside), Vector3.TransformNormal(way, inside), out float share, out _) && share < 1;
        at = Eye + way * share;
        return isCut;
    }

    /// <summary>For whoever looks only once, and wants to know then.</summary>
    public static void Prepare(MeshRenderer drawn)
    {
        if (drawn.DrawnMesh is { } mesh) MeshShape.Of(mesh);
    }
}
