namespace Engine.Tests;

public sealed class CameraViewTests : IDisposable
{
    private readonly Play play = new();

    public void Dispose() => play.Dispose();

    private static Camera Make(bool orthographic, Rect? viewport = null)
    {
        Display.Main.RenderingSize = new(1000, 500);
        var camera = Objects.New("Camera").Add<Camera>();
        (camera.Orthographic, camera.OrthographicSize, camera.FieldOfView) = (orthographic, 10, 90);
        camera.Viewport = viewport ?? new(0, 0, 1, 1);
        camera.Transform.LocalPosition = new(1, 2, -10);
        camera.Transform.LocalEuler = new(0, 90, 0);         // looks along x
        return camera;
    }

    [Theory]
    [InlineData(false, 0, 1)]
    [InlineData(true, 0, 1)]
    [InlineData(false, 0.5f, 0.5f)]
    [InlineData(true, 0.25f, 0.5f)]
    public void A_point_goes_to_the_screen_and_back(bool orthographic, float left, float width)
    {
        var camera = Make(orthographic, new(left, 0, width, 1));
        Vector3 point = new(9, 4, -13);                     // 8 before it, 2 above, 3 to its right
        var seen = camera.WorldToScreen(point);
        Assert.Equal(8, seen.Z, 3);
        Assert.True(seen.X > camera.PixelRect.Center.X && seen.Y > camera.PixelRect.Center.Y);
        Assert.True(Vector3.Distance(point, camera.ScreenToWorld(seen)) < 1e-3f);
        var ray = camera.ScreenRay(seen.XY());
        Assert.True(Vector3.Distance(point, ray.At(Vector3.Distance(ray.Origin, point))) < 1e-2f);
    }

    [Fact]
    public void A_marker_keeps_its_place_when_it_goes_through_the_screen_to_another_camera()
    {
        var stage = Make(orthographic: false);
        var gui = Make(orthographic: true);
        var onScreen = stage.WorldToScreen(new(9, 4, -13));
        var marker = gui.ScreenToWorld(onScreen with { Z = 5 });
        Assert.True(Vector2.Distance(onScreen.XY(), gui.WorldToScreen(marker).XY()) < 0.01f);
    }

    [Fact]
    public void A_ray_begins_at_the_camera_so_that_what_lies_on_its_plane_is_hit()
    {
        var camera = Make(orthographic: true);
        Assert.Equal(1, camera.ScreenRay(new(700, 100)).Origin.X, 4);
    }

    [Fact]
    public void Cameras_follow_their_depth_and_the_main_one_is_marked()
    {
        var high = Objects.New("High").Add<Camera>();
        high.Depth = 5;
        var low = Objects.New("Low").Add<Camera>();
        Assert.Null(Camera.Main);
        low.IsMain = true;
        Assert.Equal([low, high], Camera.All);
        low.Depth = 9;
        Assert.Equal([high, low], Camera.All);
        Assert.Equal(low, Camera.Main);
        high.IsMain = true;
        Assert.Equal(low, Camera.Main);                      // it lies over the other one
        high.IsMain = false;
        low.Enabled = false;
        Assert.Null(Camera.Main);
    }

    [Fact]
    public void A_camera_that_rested_has_its_old_place_among_equals()
    {
        Camera below = Objects.New("Below").Add<Camera>(), above = Objects.New("Above").Add<Camera>();
        below.Enabled = false;
        below.Enabled = true;
        Assert.Equal([below, above], Camera.All);
        below.Depth = 1;
        above.Depth = 1;
        Assert.Equal([below, above], Camera.All);
    }
}
