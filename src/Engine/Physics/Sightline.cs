namespace Engine;

/// <summary>The line from an eye to a point. Everything that is drawn can hide the point, even without a collider.</summary>
public readonly record struct Sightline(Vector3 Eye, Vector3 Point)
{
    /// <summary>
    /// Returns whether a renderer hides the point, and where. If the shape of its mesh has not been computed yet, that happens in the background, and the
    /// renderer hides nothing until then: no frame waits for it.
    /// </summary>
    public bool IsBlockedBy(MeshRenderer renderer, out Vector3 at)
    {
        at = default;
        var line = Point - Eye;
        if (!renderer.WorldBounds.Intersects(new(Eye, line), out float distance) || distance > line.Length() || renderer.DrawnMesh is not { } mesh) return false;
        var shape = MeshShape.Of(mesh);
        if (!shape.IsReady || !Matrix4x4.Invert(renderer.Transform.LocalToWorld, out var toLocal)) return false;
        bool isCut = shape.Triangles.Intersects(Vector3.Transform(Eye, toLocal), Vector3.TransformNormal(line, toLocal), out float fraction, out _) && fraction < 1;
        at = Eye + line * fraction;
        return isCut;
    }

    /// <summary>Computes the shape of a mesh in advance, for callers that check the line only once.</summary>
    public static void Prepare(MeshRenderer renderer)
    {
        if (renderer.DrawnMesh is { } mesh) MeshShape.Of(mesh);
    }
}
