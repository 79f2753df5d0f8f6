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
    [InlineData(384, 4 / 3f, RepositiontoResizeCamAxis.XAndY, 400, 100)]     // the size and aspect ratio of the original layout
    [InlineData(384, 8 / 3f, RepositiontoResizeCamAxis.XAndY, 800, 100)]
    [InlineData(768, 4 / 3f, RepositiontoResizeCamAxis.XAndY, 800, 200)]
    [InlineData(768, 4 / 3f, RepositiontoResizeCamAxis.XOnly, 800, 100)]
    [InlineData(768, 4 / 3f, RepositiontoResizeCamAxis.YOnly, 400, 200)]
    public void Object_keeps_its_relative_position_on_the_screen(
        float size, float aspect, RepositiontoResizeCamAxis axis, float x, float y)
    {
        var camera = Camera(384, 4 / 3f);
        var target = Objects.New("Target");
        target.SetActive(false);
        target.Transform.LocalPosition = new(400, 100, 5);
        var repositioner = target.Add<RepositionToResizeCam>();
        (repositioner.Camera, repositioner.RepositionAxis) = (camera, axis);
        target.SetActive(true);
        (camera.OrthographicSize, camera.Aspect) = (size, aspect);
        _play.Step(2);
        Assert.Equal(0, Vector3.Distance(new(x, y, 5), target.Transform.LocalPosition), 0.1f);
    }

    [Fact]
    public void Repositioned_object_moves_closer_to_the_centre_by_the_given_factor()
    {
        var target = Objects.New("Target");
        target.SetActive(false);
        target.Transform.LocalPosition = new(400, 100, 5);
        var repositioner = target.Add<CrossPromo.ResettableRepositionToResizeCam>();
        repositioner.Camera = Camera(384, 4 / 3f);
        target.SetActive(true);
        repositioner.Scaler = new(0.5f, 1);
        repositioner.Refresh(true);
        Assert.Equal(0, Vector3.Distance(new(200, 100, 5), target.Transform.LocalPosition), 0.1f);
    }

    [Theory, InlineData(5, 2), InlineData(0, 1)]
    public void ScaleByDeviceScreenSize_scales_objects_on_displays_below_the_limit(float lowerThan, float scale)
    {
        var target = Objects.New("Target");
        target.SetActive(false);
        target.Add<ScaleByDeviceScreenSize>().ScreenSizeData =
            [new() { ScreenSizeLowerThan = lowerThan, ScaleRatio = 2 }];
        target.SetActive(true);
        _play.Step(2);
        Assert.Equal(new(scale, scale, 1), target.Transform.LocalScale);
    }

    [Theory]
    [InlineData("None", "All", 4 / 3f, 4 / 3f, 0, 0)]        // the layout was made for 4:3, and is shown on 16:9
    [InlineData("Left", "WidthOnly", 4 / 3f, 1, 128, 0)]
    [InlineData("Top", "HeightOnly", 1, 4 / 3f, 0, -128)]
    public void Object_is_scaled_and_moved_to_fit_another_aspect_ratio(
        string anchor, string type, float width, float height, float x, float y)
    {
        using var content = new TestContent();
        content.Write("test/Scenes/Wide.scene.json", $$"""
            {"objects": [{"name": "Eye", "components": [{"type": "Camera", "Orthographic": true, "OrthographicSize": 384}]},
              {"name": "Wide", "components": [{"type": "ScaleToResolution", "_anchor": "{{anchor}}", "_scaleType": "{{type}}", "_cameraToUse": "#Eye"}]}]}
            """);
        _play.Load("Wide");
        var wide = Objects.Find("Wide")!.Transform;
        Assert.Equal(0, Vector3.Distance(new(width, height, 1), wide.LocalScale), 1e-3f);
        Assert.Equal(0, Vector3.Distance(new(x, y, 0), wide.LocalPosition), 0.1f);
    }

    [Theory, InlineData(8, 4, 1, 0.5f), InlineData(4, 8, 0.5f, 1), InlineData(4, 4, 1, 1)]
    public void Flat_mesh_gets_the_aspect_ratio_of_its_texture(int width, int height, float x, float z)
    {
        var plane = Objects.New("Plane");
        var material = new Material(Shader.Flat) { MainTexture = new Texture(width, height) };
        plane.Add<MeshRenderer>().SharedMaterials = [material];
        plane.Add<ScaleToRatio>();
        _play.Step(2);
        Assert.Equal(new(x, 1, z), plane.Transform.LocalScale);
    }

    private static SceneObject Piece(string name)
    {
        var piece = Objects.New(name);
        Vector3[] vertices = [new(-5, -5, 0), new(5, -5, 0), new(5, 5, 0)];
        piece.Add<MeshFilter>().SharedMesh = new Mesh { Vertices = vertices, Triangles = [0, 2, 1] };
        piece.Add<MeshRenderer>().SharedMaterials = [new Material(Shader.Flat)];
        return piece;
    }

    [Theory, InlineData(10, false, 0), InlineData(35, false, 3), InlineData(35, true, 2.2f)]
    [InlineData(35, true, 2.2f, true)]
    public void ScalableBox_grows_with_its_content(
        float content, bool isStretched, float scale, bool isSizedBeforeStart = false)
    {
        var box = Objects.New("Box").Add<ScalableBox>();
        (box.LeftPiece, box.MiddlePiece, box.RightPiece) = (Piece("Left"), Piece("Middle"), Piece("Right"));
        (box.ExpendAnchor, box.StretchTexture) = (Objects.New("Edge", box.MiddlePiece.Transform).Transform, isStretched);
        box.ExpendAnchor.LocalPosition = new(5, 0, 0);
        if (isSizedBeforeStart)
        {
            box.DefaultSize = 100;                           // only used if no other size was set
            box.UpdateBoxSize(50);
            Assert.Equal(4, box.MiddlePiece.Transform.LocalScale.X, 1e-3f);
            _play.Step(2);
            Assert.Equal(4, box.MiddlePiece.Transform.LocalScale.X, 1e-3f);
        }
        _play.Step(2);
        box.UpdateBoxSize(content);
        Assert.Equal(scale, box.MiddlePiece.Transform.LocalScale.X, 1e-3f);
        Assert.Equal(5 * scale, box.RightPiece.Transform.Position.X, 1e-2f);
        Assert.Equal(scale == 3 ? 3 : 1, box.MiddlePiece.Get<Renderer>()!.Material!.GetTiling("_MainTex").Scale.X);
    }
}
