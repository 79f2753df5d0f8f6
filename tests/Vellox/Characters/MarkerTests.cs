using Kestry.Cameras;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Tests;

public sealed class MarkerTests : IDisposable
{
    private readonly Play _play = new();
    private readonly MarkerTarget _target;
    private readonly Camera _camera;

    public MarkerTests()
    {
        CameraManager.Init();
        _camera = Objects.New("Camera").Add<Camera>();
        _target = Objects.Copy(Resources.Load<SceneObject>("Marks/Target")!).Need<MarkerTarget>();
        _camera.Object.Add<Tagging.GameObjectTags>().Add([Cameras.CameraTags.StageCamera]);
        _target.Transform.Position = new(0, 0, 10);
        _play.StepUntil(() =>
            _target.OnMarker?.InstantiatedVisual is not null && _target.OffMarker?.InstantiatedVisual is not null);
        _play.Step(2);
    }

    public void Dispose() => _play.Dispose();

    private (bool On, bool Off) Shown => (_target.OnMarker!.MarkerActive, _target.OffMarker!.MarkerActive);
    private Vector2 OffScreenPosition =>
        CameraManager.Instance.GUICamera!.WorldToScreen(_target.OffMarker!.Transform.Position).XY();

    [Fact]
    public void Marker_floats_above_a_visible_object_and_points_to_one_out_of_view()
    {
        Assert.Equal((true, false), Shown);
        _target.Transform.Position = new(50, 0, 10);
        _play.Step(2);
        Assert.Equal((false, true), Shown);
        var screen = Display.Main.RenderingSize;
        Assert.InRange(OffScreenPosition.X, screen.X * 0.85f, screen.X);
        Assert.InRange(OffScreenPosition.Y, screen.Y * 0.3f, screen.Y * 0.7f);

        // An icon that is seen from the side would be invisible.
        _target.Transform.Rotation = Maths.Rotation(90, Vector3.UnitY);
        _play.Step(2);
        Assert.Equal(1, Vector3.Dot(_target.OffMarker!.InstantiatedVisual!.Transform.Forward, Vector3.UnitZ), 0.01f);

        // Behind the camera, left and right are swapped.
        _target.Transform.Position = new(-50, 0, -10);
        _play.Step(2);
        Assert.InRange(OffScreenPosition.X, 0, screen.X * 0.15f);

        _target.IsMarkersActive = false;
        _play.Step(2);
        Assert.Equal((false, false), Shown);
    }

    [Fact]
    public void Marker_floats_at_the_same_height_on_a_larger_screen()
    {
        float height = _target.OnMarker!.Transform.Position.Y;
        Display.Main.RenderingSize = new(3840, 2160);
        var newTarget = Objects.Copy(_target);
        _play.StepUntil(() => newTarget.OnMarker is { MarkerActive: true });
        _play.Step(2);
        Assert.Equal(height, newTarget.OnMarker!.Transform.Position.Y, 0.5f);
        // This target was created before the window was enlarged.
        Assert.Equal(height, _target.OnMarker.Transform.Position.Y, 0.5f);
    }

    [Fact]
    public void Markers_hide_together_with_the_UI()
    {
        var service = new UI.UIService();
        Core.CoreServices.Set<Kestry.UI.IUIService>(service);
        service.HideAll();
        _play.Step(2);
        Assert.Equal((false, false), Shown);
        service.ShowAll();
        _play.Step(2);
        Assert.Equal((true, false), Shown);
    }

    /// <summary>They could hide the faces that a cutscene shows.</summary>
    [Fact]
    public void Markers_are_hidden_in_close_ups()
    {
        _camera.FieldOfView = Resources.Load<SceneObject>("Quests/Near")!.Get<VirtualCamera>()!.FieldOfView;
        _play.Step(2);
        Assert.Equal((false, false), Shown);
    }

    [Fact]
    public void Icon_can_be_replaced_and_reset()
    {
        var visuals = _target.OnMarker!.InstantiatedVisual!.Get<MarkerVisuals>()!;
        var icon = visuals.Transform.FindBelow("Icon")!.Get<Renderer>()!;
        var (before, newIcon) = (icon.Material!.MainTexture, new Texture());
        _target.ChangeIcon(newIcon, changeOffscreen: false, changeOnscreen: true);
        Assert.Same(newIcon, icon.Material!.MainTexture);
        _target.ChangeIcon(null, true, true);
        Assert.Same(newIcon, icon.Material.MainTexture);
        visuals.ResetIcon();
        Assert.Same(before, icon.Material.MainTexture);
    }

    [Fact]
    public void Markers_do_not_overlap_reserved_areas_of_the_screen()
    {
        _target.Transform.Position = new(50, 0, 10);
        _play.Step(2);
        var before = _target.OffMarker!.Transform.Position;
        var service = new UI.UIService();
        Core.CoreServices.Set<Kestry.UI.IUIService>(service);
        service.SetOccupiedSpace("Tray", new(before.X - 60, before.Y - 100, 120, 180));
        _play.Step(2);
        var after = _target.OffMarker.Transform.Position;
        Assert.Equal(before.X, after.X, 0.5f);
        Assert.True(after.Y >= before.Y + 80 || after.Y <= before.Y - 100);

        // The marker of a visible object avoids reserved areas, too.
        _target.Transform.Position = new(0, 2, 10);
        _play.Step(2);
        var marker = _target.OnMarker!;
        Assert.True(marker.MarkerActive);
        var position = marker.Transform.Position;
        service.SetOccupiedSpace("Bar", new(position.X - 235, position.Y - 20, 470, 76));
        _play.Step();
        Assert.Equal(position.X, marker.Transform.Position.X, 0.5f);
        float unitsPerPixel = CameraManager.Instance.GUICamera!.OrthographicSize * 2 / Display.Main.RenderingSize.Y;
        Assert.Equal(position.Y - 20, marker.Transform.Position.Y + marker.UIOffset.Y * unitsPerPixel, 0.5f);
    }
}
