namespace Engine.Tests;

public sealed class PlayTests
{
    [Fact]
    public void Things_are_found_on_the_sheet_and_in_the_world()
    {
        using var stage = new Stage();
        var button = stage.New<Image>("Button", 100, 50, 40, 20);
        var camera = Objects.New("Camera").Add<Camera>();
        camera.IsMain = true;
        var lamp = Objects.New("Lamp");
        lamp.Transform.Position = new(0, 0, 5);
        Assert.True(Vector2.Distance(new(120, 60), Play.PointOf(button.Object)) < 0.1f);
        Assert.True(Vector2.Distance(camera.PixelRect.Center, Play.PointOf(lamp)) < 0.1f);
    }
}
