using Kestry.UI.Components;
using Kestry.UI.Components.Scaling;

namespace Kestry.Tests.Touch.Fitting;

public sealed class FittingTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    private static Camera Camera(float size, float aspect)
    {
        var camera = Objects.New("Camera").Add<Camera>();
        (camera.Orthographic, camera.OrthographicSize, camera.Aspect) = (true, size, aspect);
        return camera;
    }

    [Theory]
    [InlineData(384, 4 / 3f, RepositiontoResizeCamAxis.XAndY, 400, 100)]     // as it was laid out
    [InlineData(384, 8 / 3f, RepositiontoResizeCamAxis.XAndY, 800, 100)]
    [InlineData(768, 4 / 3f, RepositiontoResizeCamAxis.XAndY, 800, 200)]
    [InlineData(768, 4 / 3f, RepositiontoResizeCamAxis.XOnly, 800, 100)]
    [InlineData(768, 4 / 3f, RepositiontoResizeCamAxis.YOnly, 400, 200)]
    public void A_thing_keeps_its_place_on_the_screen(float size, float aspect, RepositiontoResizeCamAxis axis, float x, float y)
    {
        var camera = Camera(384, 4 / 3f);
        var thing = Objects.New("Thing");
        thing.SetActive(false);
        thing.Transform.LocalPosition = new(400, 100, 5);
        var place = thing.Add<RepositionToResizeCam>();
        (place.Camera, place.RepositionAxis) = (camera, axis);
        thing.SetActive(true);
        (camera.OrthographicSize, camera.Aspect) = (size, aspect);
        _play.Step(2);
        Assert.Equal(0, Vector3.Distance(new(x, y, 5), thing.Transform.LocalPosition), 0.1f);
    }

    [Theory, InlineData(5, 2), InlineData(0, 1)]
    public void A_screen_takes_the_first_size_that_it_fits(float lowerThan, float scale)
    {
        var thing = Objects.New("Thing");
        thing.SetActive(false);
        thing.Add<ScaleByDeviceScreenSize>().ScreenSizeData = [new() { ScreenSizeLowerThan = lowerThan, ScaleRatio = 2 }];
        thing.SetActive(true);
        _play.Step(2);
        Assert.Equal(new(scale, scale, 1), thing.Transform.LocalScale);
    }
}
