namespace Engine.Tests;

/// <summary>Models are drawn in another order than their files have. A triangle that is lost, doubled or turned over would be a hole.</summary>
public sealed class TriangleOrderTests
{
    [Theory, InlineData("Models/tansy"), InlineData("Models/crate"), InlineData("Models/Crowd/mare-coils")]
    public void A_model_has_each_triangle_of_its_file_in_an_order_that_shares_corners(string path)
    {
        using var play = new Play();
        var parts = SharpGLTF.Schema2.ModelRoot.ParseGLB(Files.At(path)[0].ReadBytes()).LogicalMeshes.SelectMany(static mesh => mesh.Primitives);
        // Mirrored, and so from the other side.
        var inFile = parts.SelectMany(static part => part.GetTriangleIndices().Select(t => Corners(part.GetVertexAccessor("POSITION").AsVector3Array(), t.A, t.C, t.B, -1)));
        var meshes = Resources.Load<SceneObject>(path)!.AllInChildren<Renderer>(inactive: true).Select(static part => part.DrawnMesh!).ToArray();
        var drawn = meshes.SelectMany(static mesh => mesh.Triangles.Chunk(3).Select(t => Corners(mesh.Vertices, t[0], t[1], t[2], 1)));
        Assert.Equal(inFile.Order(), drawn.Order());

        foreach (var mesh in meshes)
        {
            var remembered = new Queue<int>();
            int workedOut = 0;
            foreach (int corner in mesh.Triangles)
            {
                if (remembered.Contains(corner)) continue;
                workedOut++;
                remembered.Enqueue(corner);
                if (remembered.Count > 32) remembered.Dequeue();
            }
            Assert.InRange(workedOut / (float)mesh.VertexCount, 1, 1.5f);
        }

        static string Corners(IList<Vector3> places, int a, int b, int c, int side)
        {
            string[] all = [.. new[] { a, b, c }.Select(i => $"{places[i].X * side + 0f:0.00000} {places[i].Y:0.00000} {places[i].Z:0.00000}")];
            int first = Array.IndexOf(all, all.Min());
            return $"{all[first]}, {all[(first + 1) % 3]}, {all[(first + 2) % 3]}";
        }
    }
}
