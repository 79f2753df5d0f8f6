namespace Engine.Tests;

/// <summary>Models are split and mirrored when they are loaded.</summary>
/// <remarks>A triangle that is lost, duplicated or reversed would be visible as a hole.</remarks>
public sealed class TriangleOrderTests
{
    [Theory, InlineData("Models/tansy"), InlineData("Models/crate"), InlineData("Models/Crowd/mare-coils")]
    public void Imported_model_has_all_triangles_of_its_file(string path)
    {
        using var play = new Play();
        var model = SharpGLTF.Schema2.ModelRoot.ParseGLB(Files.At(path)[0].ReadBytes());
        var parts = model.LogicalMeshes.SelectMany(static mesh => mesh.Primitives);
        // Mirroring reverses the order of the vertices.
        var inFile = parts.SelectMany(static part =>
        {
            var positions = part.GetVertexAccessor("POSITION").AsVector3Array();
            return part.GetTriangleIndices().Select(t => Corners(positions, t.A, t.C, t.B, -1));
        });
        var drawn = MeshesOf(path).SelectMany(static mesh =>
            mesh.Triangles.Chunk(3).Select(t => Corners(mesh.Vertices, t[0], t[1], t[2], 1)));
        Assert.Equal(inFile.Order(), drawn.Order());

        static string Corners(IList<Vector3> positions, int a, int b, int c, int side)
        {
            string[] all = [Describe(a), Describe(b), Describe(c)];
            int first = Array.IndexOf(all, all.Min());
            return $"{all[first]}, {all[(first + 1) % 3]}, {all[(first + 2) % 3]}";

            string Describe(int corner)
            {
                var position = positions[corner];
                return $"{position.X * side + 0f:0.00000} {position.Y:0.00000} {position.Z:0.00000}";
            }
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
        var models = Files.Below("Models").Where(static file => file.Kind == ".glb");
        Assert.DoesNotContain(models, static file => MeshesOf(file.Path).Any(IsSlow));

        static bool IsSlow(Mesh mesh) => CountProcessedVertices(mesh.Triangles) > 1.5f * mesh.VertexCount;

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

    private static IEnumerable<Mesh> MeshesOf(string path)
    {
        var parts = Resources.Load<SceneObject>(path)!.AllInChildren<Renderer>(inactive: true);
        return parts.Select(static part => part.DrawnMesh!);
    }
}
