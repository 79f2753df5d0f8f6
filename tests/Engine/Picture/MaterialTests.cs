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
    public void A_shared_material_changes_for_all_and_an_own_one_for_itself()
    {
        var (table, chair) = (Make(), Make());
        table.SharedMaterial!.Color = Color.Red;
        Assert.Equal(Color.Red, chair.SharedMaterial!.Color);
        table.Material!.Color = Color.Blue;
        Assert.Equal(Color.Red, chair.SharedMaterial.Color);
        Assert.Equal(Color.Blue, table.SharedMaterial!.Color);
        Assert.Same(table.Material, table.Materials[0]);     // copied once
    }

    [Fact]
    public void A_property_that_the_shader_lacks_is_passed_over()
    {
        wood.Set("_FillRatio", 0.5f);
        Assert.False(wood.Has("_FillRatio"));
        Assert.Equal(0, wood.Get<float>("_FillRatio"));
        wood.Shader = Shader.Gauge;
        wood.Set("_FillRatio", 0.5f);
        wood.Shader = Shader.Flat;
        wood.Shader = Shader.Gauge;
        Assert.Equal(0.5f, wood.Get<float>("_FillRatio"));   // it comes back with its shader
    }

    [Fact]
    public void A_block_counts_until_it_is_taken_back()
    {
        var table = Make();
        var block = table.GetBlock();
        block.Set("_Color", Color.Green);
        table.SetBlock(block);
        block.Set("_Color", Color.Red);                      // the renderer has its own copy
        Assert.Equal(Color.Green, table.GetBlock().Get<Color>("_Color"));
        Assert.Equal(Color.White, table.SharedMaterial!.Color);
        table.SetBlock(null);
        Assert.True(table.GetBlock().IsEmpty);
    }

    [Fact]
    public void The_blend_switch_makes_it_transparent_and_back()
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
    public void Content_writes_one_as_a_file()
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
