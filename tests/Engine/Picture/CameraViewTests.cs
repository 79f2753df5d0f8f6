namespace Engine.Tests;

public sealed class CameraViewTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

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
    public void World_position_converts_to_the_screen_and_back(bool orthographic, float left, float width)
    {
        var camera = Make(orthographic, new(left, 0, width, 1));
        Vector3 point = new(9, 4, -13);                     // 8 in front of the camera, 2 above it, and 3 to its right
        var screenPoint = camera.WorldToScreen(point);
        Assert.Equal(8, screenPoint.Z, 3);
        Assert.True(screenPoint.X > camera.PixelRect.Center.X && screenPoint.Y > camera.PixelRect.Center.Y);
        Assert.True(Vector3.Distance(point, camera.ScreenToWorld(screenPoint)) < 1e-3f);
        var ray = camera.ScreenRay(screenPoint.XY());
        Assert.True(Vector3.Distance(point, ray.At(Vector3.Distance(ray.Origin, point))) < 1e-2f);
    }

    [Fact]
    public void Position_converted_for_another_camera_stays_at_the_same_screen_position()
    {
        var stageCamera = Make(orthographic: false);
        var uiCamera = Make(orthographic: true);
        var onScreen = stageCamera.WorldToScreen(new(9, 4, -13));
        var marker = uiCamera.ScreenToWorld(onScreen with { Z = 5 });
        Assert.True(Vector2.Distance(onScreen.XY(), uiCamera.WorldToScreen(marker).XY()) < 0.01f);
    }

    [Fact]
    public void Orthographic_screen_ray_begins_on_the_plane_of_the_camera()
    {
        var camera = Make(orthographic: true);
        Assert.Equal(1, camera.ScreenRay(new(700, 100)).Origin.X, 4);
    }

    [Fact]
    public void Main_camera_is_the_enabled_IsMain_camera_with_the_greatest_depth()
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
        // Both cameras have IsMain set, and "low" draws over "high" because of its greater depth.
        Assert.Equal(low, Camera.Main);
        high.IsMain = false;
        low.Enabled = false;
        Assert.Null(Camera.Main);
    }

    [Fact]
    public void Reenabled_camera_keeps_its_order_among_cameras_of_equal_depth()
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
