namespace Engine.Tests;

public sealed class ModelTests : IDisposable
{
    private readonly Play play = new();
    private readonly TestContent content = new();

    public void Dispose()
    {
        content.Dispose();
        play.Dispose();
    }

    private void Write(string path, byte[] file)
    {
        content.Write(path, "");
        File.WriteAllBytes(Path.Combine(content.Path, path), file);
    }

    [Fact]
    public void A_model_is_mirrored_so_that_it_looks_the_same_and_still_faces_forward()
    {
        Write("town/Models/Flag.glb", SmallModel.Make());
        var flag = Objects.Copy(Resources.Load<SceneObject>("Models/Flag")!);
        var mesh = flag.InChildren<MeshRenderer>()!.DrawnMesh!;

        Assert.Contains(new Vector3(-2, 0, 0), mesh.Vertices);
        Assert.Equal(Vector3.UnitZ, mesh.Normals[0]);
        Assert.Equal(new Color32(128, 0, 255, 255), mesh.Colors[0]);
        var (a, b, c) = (mesh.Vertices[mesh.Triangles[0]], mesh.Vertices[mesh.Triangles[1]], mesh.Vertices[mesh.Triangles[2]]);
        Assert.True(Vector3.Dot(Vector3.Cross(b - a, c - a), Vector3.UnitZ) > 0, "its front is not clockwise for who stands before it");

        var pole = flag.Transform.Find("Pole")!;
        Assert.Equal(new(-3, 0, 0), pole.LocalPosition);
        // In the file the pole turns towards +x, which is on the other side here.
        var end = flag.Get<Model>()!.Clips[0].Tracks[0].At(1);
        Assert.True(Vector3.Transform(Vector3.UnitZ, new Quaternion(end.X, end.Y, end.Z, end.W)).X < -0.99f);
    }

    [Fact]
    public void A_model_of_other_tools_shows_the_picture_beside_it_and_says_when_there_is_none()
    {
        play.ExpectErrors();
        Write("town/Models/Pictures/Sky.png", new Texture(5, 4).EncodePng());
        foreach (var name in (string[])["Sky", "Sea"]) Write($"town/Models/{name}.glb", SmallModel.Make(picture: $"Pictures/{name}.png"));
        var sky = Resources.Load<SceneObject>("Models/Sky")!.InChildren<MeshRenderer>(inactive: true)!;
        Assert.Equal((5, 0), (sky.SharedMaterials[0]!.MainTexture!.Width, sky.DrawnMesh!.Uv[0].Y));           // files count from the top
        Resources.Load<SceneObject>("Models/Sea");
        Assert.Contains("\"Pictures/Sea.png\" does not lie beside it", Assert.Single(play.LogErrors));
    }

    [Fact]
    public void A_model_is_on_its_layer_with_all_its_parts_that_have_none_of_their_own()
    {
        content.Write("town/Layers.json", """{"Terrain": 8, "Water": 4}""");
        content.Write("town/Ground.template.json", """
            {"name": "Ground", "components": [{"type": "Model"}, {"type": "MeshRenderer"}],
             "children": [{"name": "Ground 2", "components": [{"type": "MeshRenderer"}]}, {"name": "Pond", "layer": "Water", "components": [{"type": "MeshRenderer"}]}]}
            """);
        content.Write("town/Hill.template.json", """{"name": "Hill", "template": "Ground", "layer": "Terrain"}""");
        Assert.Equal([8, 8, 4], Resources.Load<SceneObject>("Hill")!.AllInChildren<MeshRenderer>(inactive: true).Select(static part => part.Object.Layer));
    }

    [Theory, InlineData("Models/Torn.glb", "felt cube"), InlineData("Textures/Torn.png", "checked pattern")]
    public void What_cannot_be_read_is_seen_and_said_once(string path, string stand_in)
    {
        play.ExpectErrors();
        Write("town/" + path, [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16]);
        var name = path[..path.IndexOf('.')];
        var made = path.EndsWith("glb", StringComparison.Ordinal) ? (EngineObject?)Resources.Load<SceneObject>(name) : Resources.Load<Texture>(name);
        if (made is SceneObject cube) Assert.NotEqual(Vector3.Zero, Objects.Copy(cube).InChildren<Renderer>()!.WorldBounds.Size);
        else Assert.True(((Texture)made!).Width > 8);
        Resources.Load<EngineObject>(name);
        Assert.Single(play.LogErrors);
        Assert.Contains(stand_in, play.LogErrors[0], StringComparison.Ordinal);
    }

    [Fact]
    public void Clothes_follow_the_bones_of_the_body_that_they_are_hung_on()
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
        Assert.Empty(clothes.Bones);                          // alone they keep their shape
    }
}
