namespace Engine.Tests;

/// <summary>Models are cut up and mirrored when they are read. A triangle that is lost, doubled or turned over would be a hole.</summary>
public sealed class TriangleOrderTests
{
    [Theory, InlineData("Models/tansy"), InlineData("Models/crate"), InlineData("Models/Crowd/mare-coils")]
    public void A_model_has_each_triangle_of_its_file(string path)
    {
        using var play = new Play();
        var parts = SharpGLTF.Schema2.ModelRoot.ParseGLB(Files.At(path)[0].ReadBytes()).LogicalMeshes.SelectMany(static mesh => mesh.Primitives);
        // Mirrored, and so from the other side.
        var inFile = parts.SelectMany(static part => part.GetTriangleIndices().Select(t => Corners(part.GetVertexAccessor("POSITION").AsVector3Array(), t.A, t.C, t.B, -1)));
        var drawn = MeshesOf(path).SelectMany(static mesh => mesh.Triangles.Chunk(3).Select(t => Corners(mesh.Vertices, t[0], t[1], t[2], 1)));
        Assert.Equal(inFile.Order(), drawn.Order());

        static string Corners(IList<Vector3> places, int a, int b, int c, int side)
        {
            string[] all = [.. new[] { a, b, c }.Select(i => $"{places[i].X * side + 0f:0.00000} {places[i].Y:0.00000} {places[i].Z:0.00000}")];
            int first = Array.IndexOf(all, all.Min());
            return $"{all[first]}, {all[(first + 1) % 3]}, {all[(first + 2) % 3]}";
        }
    }

    /// <summary>Whoever draws them remembers the last corners. Where many are worked out anew, "art/kit/order.py" was left out.</summary>
    [Fact]
    public void The_triangles_of_all_models_lie_in_an_order_that_shares_corners()
    {
        using var play = new Play();
        Assert.DoesNotContain(Files.Below("Models"), static file => file.Kind == ".glb" && MeshesOf(file.Path).Any(static mesh => WorkedOut(mesh.Triangles) > 1.5f * mesh.VertexCount));

        static int WorkedOut(int[] corners)
        {
            var remembered = new Queue<int>();
            int count = 0;
            foreach (int corner in corners)
            {
                if (remembered.Contains(corner)) continue;
                count++;
                remembered.Enqueue(corner);
                if (remembered.Count > 32) remembered.Dequeue();
            }
            return count;
        }
    }

    private static IEnumerable<Mesh> MeshesOf(string path) => Resources.Load<SceneObject>(path)!.AllInChildren<Renderer>(inactive: true).Select(static part => part.DrawnMesh!);
}
