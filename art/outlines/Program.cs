// Works out for models with bones how they are drawn when they look small, and what throws their shadow:
//   dotnet run --project art/outlines -- content/trotlings/Models
// Both are written into the model as lists of corners, "plain" and "silhouette". What has them already stays as it is.
using System.Globalization;
using System.Text.Json.Nodes;
using Outlines;
using SharpGLTF.Schema2;
using Mesh = SharpGLTF.Schema2.Mesh;

const float PlainShare = 0.3f, SilhouetteShare = 0.1f;       // of the triangles are left

CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
if (args.Length == 0)
{
    Console.Error.WriteLine("which models, or folders with models?");
    return 1;
}
foreach (var path in args.SelectMany(static arg => Directory.Exists(arg) ? Directory.GetFiles(arg, "*.glb", SearchOption.AllDirectories) : [arg]).Order())
{
    var model = ModelRoot.Load(path);
    var bare = model.LogicalNodes.Where(static node => node.Skin is not null && node.Mesh.Extras is null).Select(static node => node.Mesh).Distinct().ToArray();
    foreach (var mesh in bare) Console.Out.WriteLine($"{path}: {Outline(mesh)}");
    if (bare.Length > 0) model.SaveGLB(path);
}
return 0;

static string Outline(Mesh mesh)
{
    var whole = new Engine.Mesh
    {
        Vertices = All("POSITION", static corners => corners.AsVector3Array()), Normals = All("NORMAL", static corners => corners.AsVector3Array()),
        Colors = All("COLOR_0", static corners => corners.AsColorArray().Select(static color => (Color32)Color.From(color))), Uv2 = All("TEXCOORD_1", static corners => corners.AsVector2Array())
    };
    int first = 0;
    foreach (var part in mesh.Primitives)
    {
        int from = first;
        whole.Triangles = [.. whole.Triangles, .. part.GetIndices().Select(corner => from + (int)corner)];
        first += part.GetVertexAccessor("POSITION").Count;
    }
    int[] plain = Simplifier.Simplify(whole, PlainShare);
    // A shadow has no colours and edges: corners at one place become one.
    var firsts = new Dictionary<Vector3, int>();
    foreach (int corner in plain) firsts.TryAdd(whole.Vertices[corner], corner);
    var outline = new Engine.Mesh { Vertices = whole.Vertices, Triangles = Array.ConvertAll(plain, corner => firsts[whole.Vertices[corner]]) };
    int[] silhouette = Simplifier.Simplify(outline, whole.Triangles.Length * SilhouetteShare / plain.Length);
    mesh.Extras = new JsonObject { ["plain"] = Put(plain), ["silhouette"] = Put(silhouette) };
    return $"{whole.Triangles.Length / 3} triangles, {plain.Length / 3} when it looks small, {silhouette.Length / 3} in its shadow";

    T[] All<T>(string name, Func<Accessor, IEnumerable<T>> read) => [.. mesh.Primitives.Where(part => part.GetVertexAccessor(name) is not null).SelectMany(part => read(part.GetVertexAccessor(name)))];

    int Put(int[] corners)
    {
        var list = mesh.LogicalParent.CreateAccessor();
        byte[] shorts = [.. corners.SelectMany(static corner => BitConverter.GetBytes(checked((ushort)corner)))];
        list.SetIndexData(mesh.LogicalParent.UseBufferView(shorts), 0, corners.Length, IndexEncodingType.UNSIGNED_SHORT);
        return list.LogicalIndex;
    }
}
