namespace Engine.Tests;

public sealed class MaterialTests : IDisposable
{
    private readonly Play _play = new();
    private readonly Material _wood = new() { Name = "Wood" };

    public void Dispose() => _play.Dispose();

    private MeshRenderer Make()
    {
        var renderer = Objects.New("Thing").Add<MeshRenderer>();
        renderer.SharedMaterials = [_wood];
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
        _wood.Set("_FillRatio", 0.5f);
        Assert.False(_wood.Has("_FillRatio"));
        Assert.Equal(0, _wood.Get<float>("_FillRatio"));
        _wood.Shader = Shader.Gauge;
        _wood.Set("_FillRatio", 0.5f);
        _wood.Shader = Shader.Flat;
        _wood.Shader = Shader.Gauge;
        Assert.Equal(0.5f, _wood.Get<float>("_FillRatio"));     // the value was kept while the material had another shader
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
        _wood.Set("_SourceBlend", 5f);
        _wood.Set("_DestinationBlend", 10f);
        _wood.Queue = 3000;
        Assert.True(_wood.IsTransparent);
        _wood.Set("_SourceBlend", 1f);
        _wood.Set("_DestinationBlend", 0f);
        _wood.Queue = 2000;
        Assert.False(_wood.IsTransparent);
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
