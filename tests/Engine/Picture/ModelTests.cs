namespace Engine.Tests;

public sealed class ModelTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestContent _content = new();

    public void Dispose()
    {
        _content.Dispose();
        _play.Dispose();
    }

    private void Write(string path, byte[] file)
    {
        _content.Write(path, "");
        File.WriteAllBytes(Path.Combine(_content.Path, path), file);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Model_is_converted_to_left_handed_space_and_still_faces_forward(bool hasIndices)
    {
        Write("town/Models/Flag.glb", SmallModel.Make(hasIndices: hasIndices));
        var flag = Objects.Copy(Resources.Load<SceneObject>("Models/Flag")!);
        var mesh = flag.InChildren<MeshRenderer>()!.DrawnMesh!;

        Assert.Contains(new Vector3(-2, 0, 0), mesh.Vertices);
        Assert.Equal(Vector3.UnitZ, mesh.Normals[0]);
        Assert.Equal(new Color32(128, 0, 255, 255), mesh.Colors[0]);
        var a = mesh.Vertices[mesh.Triangles[0]];
        var b = mesh.Vertices[mesh.Triangles[1]];
        var c = mesh.Vertices[mesh.Triangles[2]];
        Assert.True(Vector3.Dot(Vector3.Cross(b - a, c - a), Vector3.UnitZ) > 0, "the front face is not clockwise");

        var pole = flag.Transform.Find("Pole")!;
        Assert.Equal(new(-3, 0, 0), pole.LocalPosition);
        // In the file, the pole turns towards +x. In the engine that is -x.
        var end = flag.Get<Model>()!.Clips[0].Tracks[0].At(1);
        Assert.True(Vector3.Transform(Vector3.UnitZ, new Quaternion(end.X, end.Y, end.Z, end.W)).X < -0.99f);
    }

    [Fact]
    public void Model_loads_its_texture_from_another_file_and_logs_a_missing_one()
    {
        _play.ExpectErrors();
        Write("town/Models/Pictures/Sky.png", new Texture(5, 4).EncodePng());
        foreach (var name in (string[])["Sky", "Sea"]) Write($"town/Models/{name}.glb", SmallModel.Make(picture: $"Pictures/{name}.png"));
        var sky = Resources.Load<SceneObject>("Models/Sky")!.InChildren<MeshRenderer>(inactive: true)!;
        Assert.Equal(5, sky.SharedMaterials[0]!.MainTexture!.Width);
        // In the file, the origin of texture coordinates is at the top. Here, it is at the bottom.
        Assert.Equal(0, sky.DrawnMesh!.Uv[0].Y);
        Resources.Load<SceneObject>("Models/Sea");
        Assert.Contains("the file \"Pictures/Sea.png\" is missing from the model's folder", Assert.Single(_play.LogErrors));
    }

    [Fact]
    public void Layer_of_a_template_applies_to_children_without_a_layer_of_their_own()
    {
        _content.Write("town/Layers.json", """{"Terrain": 8, "Water": 4}""");
        _content.Write("town/Ground.template.json", """
            {"name": "Ground", "components": [{"type": "Model"}, {"type": "MeshRenderer"}],
             "children": [{"name": "Ground 2", "components": [{"type": "MeshRenderer"}]}, {"name": "Pond", "layer": "Water", "components": [{"type": "MeshRenderer"}]}]}
            """);
        _content.Write("town/Hill.template.json", """{"name": "Hill", "template": "Ground", "layer": "Terrain"}""");
        var parts = Resources.Load<SceneObject>("Hill")!.AllInChildren<MeshRenderer>(inactive: true);
        Assert.Equal([8, 8, 4], parts.Select(static part => part.Object.Layer));
    }

    [Theory, InlineData("Models/Torn.glb", "felt cube"), InlineData("Textures/Torn.png", "checked pattern")]
    public void Unreadable_asset_is_replaced_by_a_placeholder_and_logged_once(string path, string placeholder)
    {
        _play.ExpectErrors();
        Write("town/" + path, [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16]);
        var name = path[..path.IndexOf('.')];
        bool isModel = path.EndsWith("glb", StringComparison.Ordinal);
        EngineObject? asset = isModel ? Resources.Load<SceneObject>(name) : Resources.Load<Texture>(name);
        if (asset is SceneObject cube)
            Assert.NotEqual(Vector3.Zero, Objects.Copy(cube).InChildren<Renderer>()!.WorldBounds.Size);
        else
            Assert.True(((Texture)asset!).Width > 8);
        Resources.Load<EngineObject>(name);
        Assert.Single(_play.LogErrors);
        Assert.Contains(placeholder, _play.LogErrors[0], StringComparison.Ordinal);
    }

    [Fact]
    public void Clothes_follow_the_bones_of_the_body_to_which_they_are_attached()
    {
        Write("town/Models/Body.glb", SmallModel.Make(isSkinned: true));
        var template = Resources.Load<SceneObject>("Models/Body")!;
        SceneObject first = Objects.Copy(template), second = Objects.Copy(template, new(10, 0, 0), Quaternion.Identity);
        var clothes = Objects.New("Scarf", first.Transform).Add<SkinnedRenderer>();
        clothes.Mesh = first.InChildren<SkinnedRenderer>()!.Mesh;
        Assert.Equal([first.Transform.Find("Pole")], clothes.Bones);

        clothes.Transform.SetParent(second.Transform);
        Assert.Equal([second.Transform.Find("Pole")], clothes.Bones);

        clothes.Transform.SetParent(null);
        // Clothes without a body have no bones, and keep their shape.
        Assert.Empty(clothes.Bones);
    }
}
