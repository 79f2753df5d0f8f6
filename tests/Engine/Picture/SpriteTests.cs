namespace Engine.Tests;

public sealed class SpriteTests
{
    [Fact]
    public void Sprite_shows_a_whole_image_or_a_placeholder_if_the_image_is_missing()
    {
        using var play = new Play().ExpectErrors();
        using var content = new TestContent();
        content.Write("town/Textures/Star.png", "");
        File.WriteAllBytes(Path.Combine(content.Path, "town/Textures/Star.png"), new Texture(40, 20).EncodePng());
        content.Write("town/Sky.template.json", """
            {"name": "Sky", "components": [{"type": "SpriteRenderer", "Sprite": "Textures/Star"}],
             "children": [{"name": "Moon", "components": [{"type": "SpriteRenderer", "Sprite": "Textures/Moon"}]}, {"name": "Ship", "template": "Models/Ship"}]}
            """);
        var sky = Objects.Copy(Resources.Load<SceneObject>("Sky")!);
        Assert.Equal(new(40, 20, 0), sky.Get<SpriteRenderer>()!.WorldBounds.Size);
        Assert.Equal(Vector3.Zero, sky.Get<SpriteRenderer>()!.WorldBounds.Center);
        Assert.All(
            sky.Transform.Children,
            child => Assert.NotEqual(Vector3.Zero, child.Object.Get<Renderer>()!.WorldBounds.Size));
        Assert.Equal(2, play.LogErrors.Count);
    }
}
