namespace Kestry.Theatre.Tools;

/// <summary>
/// A tool for level designers. Combines the meshes of all static objects below it into one mesh for each material.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class MeshCombineTool : Component
{
    private readonly Dictionary<Material, List<(MeshFilter Filter, int Part)>> _materialMap = [];
    private readonly List<SceneObject> _newParents = [], _oldMeshObjects = [];

    public bool HasOldMeshes => _oldMeshObjects.Count > 0;
    public bool HasNewParentMeshes => _newParents.Count > 0;

    public void CombineMeshesByMaterial()
    {
        _newParents.Clear();
        _oldMeshObjects.Clear();
        _materialMap.Clear();
        foreach (var renderer in Object.AllInChildren<MeshRenderer>(inactive: true))
        {
            // The tool's own object can't become a child of the new objects, which are its children.
            if (renderer.Object == Object || !renderer.Object.IsStatic) continue;
            if (renderer.Get<MeshFilter>() is not { SharedMesh: { } mesh } filter) continue;
            for (int part = 0; part < mesh.PartCount; part++)
            {
                if (renderer.SharedMaterials.ElementAtOrDefault(part) is not { } material) continue;
                if (!_materialMap.TryGetValue(material, out var parts)) _materialMap[material] = parts = [];
                parts.Add((filter, part));
            }
        }
        foreach (var (material, parts) in _materialMap) Combine(material, parts);
        foreach (var old in _oldMeshObjects) old.SetActive(false);
    }

    private void Combine(Material material, List<(MeshFilter Filter, int Part)> parts)
    {
        var combined = Objects.New(material.Name, Transform);
        combined.Transform.LocalPosition = Vector3.Zero;
        combined.Transform.Rotation = Quaternion.Identity;
        combined.IsStatic = true;
        combined.Add<MeshFilter>().SharedMesh = Merge(parts, combined.Transform.WorldToLocal);
        combined.Add<MeshRenderer>().SharedMaterial = material;
        _newParents.Add(combined);
        foreach (var (filter, _) in parts)
        {
            if (_oldMeshObjects.Contains(filter.Object)) continue;
            filter.Transform.SetParent(combined.Transform, keepWorld: true);
            _oldMeshObjects.Add(filter.Object);
        }
    }

    private static Mesh Merge(List<(MeshFilter Filter, int Part)> parts, Matrix4x4 toNew)
    {
        List<Vector3> vertices = [], normals = [];
        List<Color32> colors = [];
        List<Vector2> uv = [], uv2 = [];
        List<int> triangles = [];
        foreach (var (filter, part) in parts)
        {
            var mesh = filter.SharedMesh!;
            var matrix = filter.Transform.LocalToWorld * toNew;
            int first = vertices.Count;
            vertices.AddRange(mesh.Vertices.Select(vertex => Vector3.Transform(vertex, matrix)));
            var oldNormals = OrDefault(mesh.Normals, mesh, Vector3.UnitY);
            normals.AddRange(oldNormals.Select(normal => Vector3.TransformNormal(normal, matrix).Normalized()));
            colors.AddRange(OrDefault(mesh.Colors, mesh, new Color32(255, 255, 255, 255)));
            uv.AddRange(OrDefault(mesh.Uv, mesh, default));
            uv2.AddRange(OrDefault(mesh.Uv2, mesh, default));
            int begin = part == 0 ? 0 : mesh.PartEnds[part - 1];
            int end = mesh.PartEnds.Length == 0 ? mesh.Triangles.Length : mesh.PartEnds[part];
            foreach (int corner in mesh.Triangles.AsSpan(begin..end)) triangles.Add(first + corner);
        }
        return new()
        {
            Vertices = [.. vertices],
            Normals = [.. normals],
            Colors = [.. colors],
            Uv = [.. uv],
            Uv2 = [.. uv2],
            Triangles = [.. triangles]
        };

        static IEnumerable<T> OrDefault<T>(T[] values, Mesh mesh, T defaultValue) =>
            values.Length == mesh.VertexCount ? values : Enumerable.Repeat(defaultValue, mesh.VertexCount);
    }

    public void DestroyOldMeshObjects()
    {
        foreach (var old in _oldMeshObjects)
            if (old != null) Objects.DestroyNow(old);
        _oldMeshObjects.Clear();
    }

    /// <summary>Prepares the new meshes for saving: creates the folder, and names each mesh after the file.</summary>
    /// <remarks>Does not write the file.</remarks>
    public void SaveGeneratedMesh(string meshSavePath)
    {
        ArgumentNullException.ThrowIfNull(meshSavePath);
        if (meshSavePath.Length == 0) throw new ArgumentException(meshSavePath);
        var pieces = meshSavePath.Split('/');
        int last = Array.IndexOf(pieces, "GeneratedMeshes");
        var folders = last < 0 ? pieces : pieces[..(last + 1)];
        Directory.CreateDirectory(string.Concat(folders.Select(static piece => piece + "/")));
        string name = pieces[^1].Split('.')[0];
        for (int i = 0; i < _newParents.Count; i++)
            if (_newParents[i].Get<MeshFilter>() is { SharedMesh: { } mesh })
                mesh.Name = $"{name}_{_newParents[i].Get<MeshRenderer>()?.SharedMaterial?.Name}_{i}";
    }
}
