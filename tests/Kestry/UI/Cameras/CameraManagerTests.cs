using Kestry.Cameras;

namespace Kestry.Tests.UI.Cameras;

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

    private void WriteAspectRange(string tallest, string widest, string fitTo) =>
        _folder.Write("test/Prefabs/Cameras/CameraAspect.asset.json", $$"""{"type": "CameraAspect", "_screenSizeTallest": [{{tallest}}], "_screenSizeWidest": [{{widest}}], "_fitTo": "{{fitTo}}"}""");

    [Theory]
    [InlineData(1024, 768, "Width", 288, 1, 1), InlineData(1200, 800, "Width", 256, 1, 1)]
    [InlineData(2100, 900, "Width", 384, 0.762f, 1)]         // too wide: bars at the sides, and the size stays the same
    [InlineData(600, 800, "Width", 288, 1, 0.5625f)]         // too narrow: bars above and below
    [InlineData(1200, 800, "Height", 384, 1, 1), InlineData(600, 800, "Height", 288, 1, 0.5625f)]
    public void Cameras_fit_the_display(
        int width, int height, string fitTo, float size, float viewportWidth, float viewportHeight)
    {
        WriteAspectRange("4, 3", "16, 9", fitTo);
        Display.Main.RenderingSize = new(width, height);
        var camera = CameraManager.Instance.GUICamera!;
        Assert.Equal(size, camera.OrthographicSize, 0.01f);
        Assert.Equal(
            (viewportWidth, viewportHeight),
            (MathF.Round(camera.Viewport.Width, 3), MathF.Round(camera.Viewport.Height, 4)));
        Assert.Equal(new Vector2(0.5f), camera.Viewport.Center);
        Assert.Equal(camera.PixelRect.Width / camera.PixelRect.Height, camera.Aspect, 1e-4f);
    }

    [Theory, InlineData("Width", 216), InlineData("Height", 384)]
    public void Restoring_the_window_size_also_restores_the_camera_size(string fitTo, float size)
    {
        WriteAspectRange("4, 3", "16, 9", fitTo);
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
    public void Camera_size_set_for_a_view_is_restored_after_resizing_the_window()
    {
        WriteAspectRange("4, 3", "16, 9", "Width");
        _folder.Write("test/Prefabs/Cameras/SceneCameraSetup.asset.json", """{"type": "SceneCameraSetup", "_sceneKeys": ["TOWN"]}""");
        var camera = CameraManager.Instance.MainCamera!;
        CameraManager.Instance.CameraSetup!.RefreshCamerasForScene("TOWN");
        (int, int, float)[] cases = [(1600, 900, 320), (1200, 800, 320), (1024, 768, 288), (1600, 900, 320)];
        foreach (var (width, height, size) in cases)
        {
            Display.Main.RenderingSize = new(width, height);
            App.ChangeDisplays();
            Assert.Equal(size, camera.OrthographicSize);
        }
    }

    [Fact]
    public void Destroying_a_duplicate_CameraManager_does_not_affect_the_first_one()
    {
        var manager = CameraManager.Instance;
        var second = Objects.New("Second").Add<CameraManager>();
        Objects.DestroyNow(second.Object);
        Assert.Same(manager, CameraManager.Instance);
        Assert.Equal(["MainCamera", "GUICamera"], CameraManager.Instance.RegisteredKeys);
    }

    [Fact]
    public void Name_of_a_destroyed_camera_can_be_used_again()
    {
        for (int visit = 0; visit < 2; visit++)
        {
            var camera = Objects.New("Stage").Add<Camera>();
            CameraManager.Instance.RegisterCamera("Stage", camera, applyAspect: true);
            Assert.Same(camera, CameraManager.Instance["Stage"]);
            Objects.DestroyNow(camera.Object);
        }
    }

    [Fact]
    public void Camera_name_refers_to_the_newest_registered_camera()
    {
        foreach (var scene in (string[])["Last", "Next", "Popup"])
            _folder.Write($"test/Scenes/{scene}.scene.json", $$"""{"objects": [{"name": "{{scene}}", "components": [{"type": "Camera"}, {"type": "ManagedCamera", "CameraName": "World"}]}]}""");
        var previous = _play.Load("Last", LoadMode.Additive);
        _play.Load("Next", LoadMode.Additive);
        Assert.Equal("Next", CameraAfterUnloading(previous));
        Assert.Equal("Next", CameraAfterUnloading(_play.Load("Popup", LoadMode.Additive)));

        string? CameraAfterUnloading(Scene unloaded)
        {
            Scene.Unload(unloaded);
            _play.Step();
            return CameraManager.Instance["World"]?.Name;
        }
    }

    [Fact]
    public void DepthModifier_puts_its_camera_in_front_of_registered_cameras()
    {
        var registered = Objects.New("Known");
        registered.Add<Camera>().Depth = 5;
        registered.Add<ManagedCamera>();
        CameraManager.Instance.RegisterCamera("Known", registered.Need<Camera>(), applyAspect: false);
        var front = Objects.New("Front");
        var camera = front.Add<Camera>();
        front.Add<DepthModifier>();
        Assert.Equal(6, camera.Depth);
        _play.ExpectErrors();                                // the ManagedCamera tried to register without a name
    }
}
