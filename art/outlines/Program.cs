// Generates simplified versions of models with bones: one for drawing them small, and one for their shadows.
//   dotnet run --project art/outlines -- content/trotlings/Models
// Both are saved in the model as index lists, "plain" and "silhouette". Models that already have them are not changed.
using System.Globalization;
using System.Text.Json.Nodes;
using Outlines;
using SharpGLTF.Schema2;
using Mesh = SharpGLTF.Schema2.Mesh;

const float LowDetailShare = 0.3f, SilhouetteShare = 0.1f;       // of the triangles of the original model

CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
if (args.Length == 0)
{
    Console.Error.WriteLine("Usage: dotnet run --project art/outlines -- MODEL_OR_FOLDER...");
    return 1;
}
foreach (var path in args.SelectMany(FindModels).Order())
{
    var model = ModelRoot.Load(path);
    var skinned = model.LogicalNodes.Where(static node => node.Skin is not null && node.Mesh.Extras is null);
    var meshes = skinned.Select(static node => node.Mesh).Distinct().ToArray();
    foreach (var mesh in meshes) Console.Out.WriteLine($"{path}: {AddSimplifiedMeshes(mesh)}");
    if (meshes.Length > 0) model.SaveGLB(path);
}
return 0;

static IEnumerable<string> FindModels(string path) =>
    Directory.Exists(path) ? Directory.GetFiles(path, "*.glb", SearchOption.AllDirectories) : [path];

// The integer part of UV2.x is the type of surface. The fractional part is the length of the loose wool, which only the
// full mesh has.
static Vector2 WithoutWool(Vector2 uv2) => new(MathF.Round(uv2.X), uv2.Y);

static string AddSimplifiedMeshes(Mesh mesh)
{
    var original = new Engine.Mesh
    {
        Vertices = ReadAll("POSITION", static values => values.AsVector3Array()), Normals = ReadAll("NORMAL", static values => values.AsVector3Array()),
        Colors = ReadAll("COLOR_0", static values => values.AsColorArray().Select(static color => (Color32)Color.From(color))),
        Uv2 = ReadAll("TEXCOORD_1", static values => values.AsVector2Array().Select(WithoutWool))
    };
    int vertexCount = 0;
    foreach (var part in mesh.Primitives)
    {
        int offset = vertexCount;
        original.Triangles = [.. original.Triangles, .. part.GetIndices().Select(vertex => offset + (int)vertex)];
        vertexCount += part.GetVertexAccessor("POSITION").Count;
    }
    int[] lowDetail = Simplifier.Simplify(original, LowDetailShare);
    // A shadow needs no colours or hard edges, so vertices with the same position are merged.
    var vertexAt = new Dictionary<Vector3, int>();
    foreach (int vertex in lowDetail) vertexAt.TryAdd(original.Vertices[vertex], vertex);
    var shape = new Engine.Mesh
    {
        Vertices = original.Vertices,
        Triangles = Array.ConvertAll(lowDetail, vertex => vertexAt[original.Vertices[vertex]])
    };
    int[] silhouette = Simplifier.Simplify(shape, original.Triangles.Length * SilhouetteShare / lowDetail.Length);
    mesh.Extras = new JsonObject { ["plain"] = AddIndices(lowDetail), ["silhouette"] = AddIndices(silhouette) };
    return $"{original.Triangles.Length / 3} triangles, {lowDetail.Length / 3} with low detail, {silhouette.Length / 3} for the shadow";

    T[] ReadAll<T>(string name, Func<Accessor, IEnumerable<T>> read)
    {
        var accessors = mesh.Primitives.Select(part => part.GetVertexAccessor(name));
        return [.. accessors.Where(static accessor => accessor is not null).SelectMany(read)];
    }

    int AddIndices(int[] indices)
    {
        var list = mesh.LogicalParent.CreateAccessor();
        byte[] shorts = [.. indices.SelectMany(static index => BitConverter.GetBytes(checked((ushort)index)))];
        var view = mesh.LogicalParent.UseBufferView(shorts);
        list.SetIndexData(view, 0, indices.Length, IndexEncodingType.UNSIGNED_SHORT);
        return list.LogicalIndex;
    }
}
