using System.Text;

namespace Engine.Tests;

/// <summary>Characters that appear small on the screen are drawn with simplified meshes.</summary>
/// <remarks>Players must not notice the difference.</remarks>
public sealed class SimplifiedMeshTests
{
    [Fact]
    public void Models_with_bones_contain_a_low_detail_mesh_and_a_silhouette()
    {
        var models = Files.All
            .Where(static file => file.Kind == ".glb")
            .Select(static file => (file, Text: Encoding.ASCII.GetString(file.ReadBytes())));
        var incomplete = models
            .Where(static model => model.Text.Contains("\"skins\"") && !model.Text.Contains("\"silhouette\""));
        Assert.Empty(incomplete.Select(static model => model.file));    // run "art/outlines" to create them
    }

    [Theory, InlineData("Models/tansy"), InlineData("Models/Crowd/mare"), InlineData("Models/Crowd/stallion-ribbons")]
    public void Simplified_mesh_keeps_the_size_and_all_colours(string path)
    {
        using var play = new Play();
        var mesh = Resources.Load<SceneObject>(path)!.InChildren<SkinnedRenderer>(inactive: true)!.DrawnMesh!;
        Assert.InRange(mesh.LowDetail!.Triangles.Length / (float)mesh.Triangles.Length, 0.2f, 0.45f);

        Assert.InRange(mesh.Silhouette!.Triangles.Length / (float)mesh.Triangles.Length, 0.05f, 0.15f);
        Assert.InRange(Vector3.Distance(mesh.Bounds.Size, mesh.Silhouette.Bounds.Size), 0, 0.1f);

        foreach (var color in mesh.Uv2.Select(ColorOf).Distinct())
        {
            var (full, simplified) = (Measure(mesh, color), Measure(mesh.LowDetail, color));
            float minDistance = Vector3.Distance(full.Box.Min, simplified.Box.Min);
            float maxDistance = Vector3.Distance(full.Box.Max, simplified.Box.Max);
            Assert.InRange(minDistance + maxDistance, 0, 0.08f);
            // Narrow areas such as seams may become thinner, but must not disappear.
            Assert.InRange(simplified.Area / full.Area, 0.45f, 1.1f);
        }
    }

    /// <summary>The type of surface and the dye slot, from the second texture coordinates.</summary>
    /// <remarks>Rounding removes the length of the loose wool, which simplified meshes don't have.</remarks>
    private static Vector2 ColorOf(Vector2 uv2) => new(MathF.Round(uv2.X), uv2.Y);

    /// <summary>Returns the bounds and the total area of all triangles of one colour.</summary>
    private static (Box Box, float Area) Measure(Mesh mesh, Vector2 color)
    {
        int[] triangles = mesh.Triangles;
        Vector3 min = new(float.MaxValue), max = new(float.MinValue);
        float area = 0;
        for (int i = 0; i < triangles.Length; i += 3)
        {
            if (ColorOf(mesh.Uv2[triangles[i]]) != color) continue;
            var a = mesh.Vertices[triangles[i]];
            var b = mesh.Vertices[triangles[i + 1]];
            var c = mesh.Vertices[triangles[i + 2]];
            area += Vector3.Cross(b - a, c - a).Length() / 2;
            min = Vector3.Min(min, Vector3.Min(a, Vector3.Min(b, c)));
            max = Vector3.Max(max, Vector3.Max(a, Vector3.Max(b, c)));
        }
        return (Box.Between(min, max), area);
    }
}
