namespace Engine.Tests;

/// <summary>Models are split and mirrored when they are loaded.</summary>
/// <remarks>A triangle that is lost, duplicated or reversed would be visible as a hole.</remarks>
public sealed class TriangleOrderTests
{
    [Theory, InlineData("Models/tansy"), InlineData("Models/crate"), InlineData("Models/Crowd/mare-coils")]
    public void Imported_model_has_all_triangles_of_its_file(string path)
    {
        using var play = new Play();
        var parts = SharpGLTF.Schema2.ModelRoot.ParseGLB(Files.At(path)[0].ReadBytes()).LogicalMeshes.SelectMany(static mesh => mesh.Primitives);
        // Mirroring reverses the order of the vertices.
        var inFile = parts.SelectMany(static part => part.GetTriangleIndices().Select(t => Corners(part.GetVertexAccessor("POSITION").AsVector3Array(), t.A, t.C, t.B, -1)));
        var drawn = MeshesOf(path).SelectMany(static mesh => mesh.Triangles.Chunk(3).Select(t => Corners(mesh.Vertices, t[0], t[1], t[2], 1)));
        Assert.Equal(inFile.Order(), drawn.Order());

        static string Corners(IList<Vector3> positions, int a, int b, int c, int side)
        {
            string[] all = [.. new[] { a, b, c }.Select(i => $"{positions[i].X * side + 0f:0.00000} {positions[i].Y:0.00000} {positions[i].Z:0.00000}")];
            int first = Array.IndexOf(all, all.Min());
            return $"{all[first]}, {all[(first + 1) % 3]}, {all[(first + 2) % 3]}";
        }
    }

    /// <summary>
    /// GPUs cache the vertices that they have processed last, so triangles with common vertices should follow each
    /// other. If this test fails, the model was not ordered with "art/kit/order.py".
    /// </summary>
    [Fact]
    public void Triangles_of_all_models_are_ordered_for_the_vertex_cache()
    {
        using var play = new Play();
        Assert.DoesNotContain(Files.Below("Models"), static file => file.Kind == ".glb" && MeshesOf(file.Path).Any(static mesh => CountProcessedVertices(mesh.Triangles) > 1.5f * mesh.VertexCount));

        static int CountProcessedVertices(int[] indices)
        {
            var cache = new Queue<int>();
            int count = 0;
            foreach (int index in indices)
            {
                if (cache.Contains(index)) continue;
                count++;
                cache.Enqueue(index);
                if (cache.Count > 32) cache.Dequeue();
            }
            return count;
        }
    }

    private static IEnumerable<Mesh> MeshesOf(string path) => Resources.Load<SceneObject>(path)!.AllInChildren<Renderer>(inactive: true).Select(static part => part.DrawnMesh!);
}
