namespace Engine;

/// <summary>The line of sight from an eye to a point.</summary>
/// <remarks>Everything that is drawn can hide the point, even without a collider.</remarks>
public readonly record struct Sightline(Vector3 Eye, Vector3 Point)
{
    /// <summary>
    /// Returns whether a renderer hides <see cref="Point"/> from the <see cref="Eye"/>, and where the line between them
    /// hits the renderer.
    /// </summary>
    /// <param name="waitsForShape">
    /// The shape of a mesh is computed in the background when it is first needed. Until then, the method returns false,
    /// so that no frame has to wait. If this is true, it waits instead.
    /// </param>
    public bool IsBlockedBy(MeshRenderer renderer, out Vector3 at, bool waitsForShape = false)
    {
        at = default;
        var line = Point - Eye;
        if (!renderer.WorldBounds.Intersects(new(Eye, line), out float distance)) return false;
        if (distance > line.Length() || renderer.DrawnMesh is not { } mesh) return false;
        var shape = MeshShape.Of(mesh);
        if (!waitsForShape && !shape.IsReady) return false;
        if (!Matrix4x4.Invert(renderer.Transform.LocalToWorld, out var toLocal)) return false;
        Vector3 from = Vector3.Transform(Eye, toLocal), direction = Vector3.TransformNormal(line, toLocal);
        bool isCut = shape.Triangles.Intersects(from, direction, out float fraction, out _) && fraction < 1;
        at = Eye + line * fraction;
        return isCut;
    }

    /// <summary>
    /// Starts to compute the shape of a mesh. Call this in advance if <see cref="IsBlockedBy"/> is not called in every
    /// frame.
    /// </summary>
    /// <remarks>
    /// Otherwise the first result of <see cref="IsBlockedBy"/> may wrongly be false, because the shape is not ready
    /// yet.
    /// </remarks>
    public static void Prepare(MeshRenderer renderer)
    {
        if (renderer.DrawnMesh is { } mesh) MeshShape.Of(mesh);
    }
}
