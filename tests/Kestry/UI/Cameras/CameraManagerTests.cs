using Kestry.Cameras;

namespace Kestry.Tests.Frame.Cameras;

public sealed class CameraManagerTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestContent _folder = new();

    public CameraManagerTests()
    {
        foreach (var name in (string[])["MainCamera", "GUICamera"])
            _folder.Write($"test/Prefabs/Cameras/{name}.template.json", $$"""{"name": "{{name}}", "position": [1, 2, -100], "components": [{"type": "Camera", "Orthographic": true}]}""");
    }

    public void Dispose()
    {
        _play.Dispose();
        _folder.Dispose();
    }

    private void Supports(string from, string to, string fitTo) =>
        _folder.Write("test/Prefabs/Cameras/CameraAspect.asset.json", $$"""{"type": "CameraAspect", "_screenSizeTallest": [{{from}}], "_screenSizeWidest": [{{to}}], "_fitTo": "{{fitTo}}"}""");

    [Theory]
    [InlineData(1024, 768, "Width", 288, 1, 1), InlineData(1200, 800, "Width", 256, 1, 1)]
    [InlineData(2100, 900, "Width", 384, 0.762f, 1)]         // too wide: bars beside the picture, and no other size
    [InlineData(600, 800, "Width", 288, 1, 0.5625f)]         // too narrow: bars above and below it
    [InlineData(1200, 800, "Height", 384, 1, 1), InlineData(600, 800, "Height", 288, 1, 0.5625f)]
    public void Cameras_fit_the_screen(int width, int height, string fitTo, float size, float partWide, float partHigh)
    {
        Supports("4, 3", "16, 9", fitTo);
        Display.Main.RenderingSize = new(width, height);
        var camera = CameraManager.Instance.GUICamera!;
        Assert.Equal(size, camera.OrthographicSize, 0.01f);
        Assert.Equal((partWide, partHigh), (MathF.Round(camera.Viewport.Width, 3), MathF.Round(camera.Viewport.Height, 4)));
        Assert.Equal(new Vector2(0.5f), camera.Viewport.Center);
        Assert.Equal(camera.PixelRect.Width / camera.PixelRect.Height, camera.Aspect, 1e-4f);
    }

    [Theory, InlineData("Width", 216), InlineData("Height", 384)]
    public void A_window_may_change_its_shape_and_back(string fitTo, float size)
    {
        Supports("4, 3", "16, 9", fitTo);
        Display.Main.RenderingSize = new(1600, 900);
        var camera = CameraManager.Instance.MainCamera!;
        Assert.Equal(size, camera.OrthographicSize);
        Display.Main.RenderingSize = new(600, 800);
        App.ChangeDisplays();
        Assert.Equal((288, 4 / 3f), (camera.OrthographicSize, camera.Aspect));
        Display.Main.RenderingSize = new(1600, 900);
        App.ChangeDisplays();
        Assert.Equal(size, camera.OrthographicSize);
    }

    [Fact]
    public void A_screen_keeps_its_own_size_in_a_window_of_another_shape()
    {
        Supports("4, 3", "16, 9", "Width");
        _folder.Write("test/Prefabs/Cameras/SceneCameraSetup.asset.json", """{"type": "SceneCameraSetup", "_sceneKeys": ["TOWN"]}""");
        var camera = CameraManager.Instance.MainCamera!;
        CameraManager.Instance.CameraSetup!.RefreshCamerasForScene("TOWN");
        foreach (var (width, height, size) in ((int, int, float)[])[(1600, 900, 320), (1200, 800, 320), (1024, 768, 288), (1600, 900, 320)])
        {
            Display.Main.RenderingSize = new(width, height);
            App.ChangeDisplays();
            Assert.Equal(size, camera.OrthographicSize);
        }
    }

    [Fact]
    public void A_second_manager_does_nothing_not_even_when_it_goes()
    {
        var manager = CameraManager.Instance;
        var second = Objects.New("Second").Add<CameraManager>();
        Objects.DestroyNow(second.Object);
        Assert.Same(manager, CameraManager.Instance);
        Assert.Equal(["MainCamera", "GUICamera"], CameraManager.Instance.RegisteredKeys);
    }

    [Fact]
    public void A_camera_that_has_gone_leaves_its_name_to_the_next_one()
    {
        for (int visit = 0; visit < 2; visit++)
        {
            var camera = Objects.New("Place").Add<Camera>();
            CameraManager.Instance.RegisterCamera("Place", camera, applyAspect: true);
            Assert.Same(camera, CameraManager.Instance["Place"]);
            Objects.DestroyNow(camera.Object);
        }
    }

    [Fact]
    public void Of_several_screens_the_camera_of_the_newest_one_has_the_name()
    {
        foreach (var screen in (string[])["Last", "Next", "Popup"])
            _folder.Write($"test/Scenes/{screen}.scene.json", $$"""{"objects": [{"name": "{{screen}}", "components": [{"type": "Camera"}, {"type": "ManagedCamera", "CameraName": "World"}]}]}""");
        var last = _play.Load("Last", LoadMode.Additive);
        _play.Load("Next", LoadMode.Additive);
        Assert.Equal("Next", WithoutScene(last));
        Assert.Equal("Next", WithoutScene(_play.Load("Popup", LoadMode.Additive)));

        string? WithoutScene(Scene gone)
        {
            Scene.Unload(gone);
            _play.Step();
            return CameraManager.Instance["World"]?.Name;
        }
    }

    [Fact]
    public void A_camera_can_draw_over_all_that_are_known()
    {
        var known = Objects.New("Known");
        known.Add<Camera>().Depth = 5;
        known.Add<ManagedCamera>();
        CameraManager.Instance.RegisterCamera("Known", known.Need<Camera>(), applyAspect: false);
        var front = Objects.New("Front");
        var camera = front.Add<Camera>();
        front.Add<DepthModifier>();
        Assert.Equal(6, camera.Depth);
        _play.ExpectErrors();                                // the first one had no name
    }
}
