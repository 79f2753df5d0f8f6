namespace Engine.Tests;

public sealed class PlayTests
{
    private static event Action? Rang;

    private sealed class Ear : Component
    {
        protected override void OnWake() => Rang += Listen;
        protected override void OnDestroyed() => Rang -= Listen;
        private static void Listen() { }
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Nobody_listens_any_more_when_the_next_test_begins(bool isClosedBefore)
    {
        using (var play = new Play())
        {
            Objects.New("Ear").Add<Ear>();
            if (isClosedBefore) play.Restart();
            Objects.New("Ear").Add<Ear>();
        }
        Assert.Null(Rang);
    }

    [Fact]
    public void Things_are_found_on_the_sheet_and_in_the_world()
    {
        using var stage = new TestCanvas();
        var button = stage.New<Image>("Button", 100, 50, 40, 20);
        var camera = Objects.New("Camera").Add<Camera>();
        camera.IsMain = true;
        var lamp = Objects.New("Lamp");
        lamp.Transform.Position = new(0, 0, 5);
        Assert.True(Vector2.Distance(new(120, 60), Play.PointOf(button.Object)) < 0.1f);
        Assert.True(Vector2.Distance(camera.PixelRect.Center, Play.PointOf(lamp)) < 0.1f);
    }
}
