namespace Engine.Tests;

public sealed class PlayTests
{
    private static event Action? Raised;

    private sealed class Subscriber : Component
    {
        protected override void OnWake() => Raised += Handle;
        protected override void OnDestroyed() => Raised -= Handle;
        private static void Handle() { }
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Subscribers_of_static_events_are_removed_after_each_test(bool isRestarted)
    {
        using (var play = new Play())
        {
            Objects.New("Ear").Add<Subscriber>();
            if (isRestarted) play.Restart();
            Objects.New("Ear").Add<Subscriber>();
        }
        Assert.Null(Raised);
    }

    [Fact]
    public void PointOf_finds_UI_elements_and_objects_in_the_world()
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
