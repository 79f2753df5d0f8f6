namespace Engine.Tests;

public sealed class MaterialTests : IDisposable
{
    private readonly Play play = new();
    private readonly Material wood = new() { Name = "Wood" };

    public void Dispose() => play.Dispose();

    private MeshRenderer Make()
    {
        var renderer = Objects.New("Thing").Add<MeshRenderer>();
        renderer.SharedMaterials = [wood];
        return renderer;
    }

    [Fact]
    public void Shared_material_affects_all_its_renderers_and_a_copy_only_one()
    {
        var (table, chair) = (Make(), Make());
        table.SharedMaterial!.Color = Color.Red;
        Assert.Equal(Color.Red, chair.SharedMaterial!.Color);
        table.Material!.Color = Color.Blue;
        Assert.Equal(Color.Red, chair.SharedMaterial.Color);
        Assert.Equal(Color.Blue, table.SharedMaterial!.Color);
        Assert.Same(table.Material, table.Materials[0]);    // the second access returns the same copy
    }

    [Fact]
    public void Setting_a_property_that_the_shader_lacks_does_nothing()
    {
        wood.Set("_FillRatio", 0.5f);
        Assert.False(wood.Has("_FillRatio"));
        Assert.Equal(0, wood.Get<float>("_FillRatio"));
        wood.Shader = Shader.Gauge;
        wood.Set("_FillRatio", 0.5f);
        wood.Shader = Shader.Flat;
        wood.Shader = Shader.Gauge;
        Assert.Equal(0.5f, wood.Get<float>("_FillRatio"));      // the value was kept while the material had another shader
    }

    [Fact]
    public void Property_block_applies_to_one_renderer_until_it_is_removed()
    {
        var table = Make();
        var block = table.GetBlock();
        block.Set("_Color", Color.Green);
        table.SetBlock(block);
        block.Set("_Color", Color.Red);                      // has no effect: the renderer has its own copy of the block
        Assert.Equal(Color.Green, table.GetBlock().Get<Color>("_Color"));
        Assert.Equal(Color.White, table.SharedMaterial!.Color);
        table.SetBlock(null);
        Assert.True(table.GetBlock().IsEmpty);
    }

    [Fact]
    public void Blend_factors_and_queue_make_a_material_transparent()
    {
        wood.Set("_SourceBlend", 5f);
        wood.Set("_DestinationBlend", 10f);
        wood.Queue = 3000;
        Assert.True(wood.IsTransparent);
        wood.Set("_SourceBlend", 1f);
        wood.Set("_DestinationBlend", 0f);
        wood.Queue = 2000;
        Assert.False(wood.IsTransparent);
    }

    [Fact]
    public void Material_can_be_loaded_from_a_content_file()
    {
        using var content = new TestContent();
        content.Write("town/Looks/Bar.asset.json", """{"type": "Material", "shaderName": "Gauge", "numbers": {"_FillRatio": 0.4}, "colors": {"_Color": "FF0000"}}""");
        var bar = Resources.Load<Material>("Looks/Bar")!;
        Assert.Same(Shader.Gauge, bar.Shader);
        Assert.Equal(0.4f, bar.Get<float>("_FillRatio"));
        Assert.Equal(new Color(1, 0, 0), bar.Color);
        Assert.Equal(0.4f, bar.Copy().Get<float>("_FillRatio"));
    }
}
