using Kestry.Cameras;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Tests;

public sealed class MarkerTests : IDisposable
{
    private readonly Play play = new();
    private readonly MarkerTarget target;
    private readonly Camera camera;

    public MarkerTests()
    {
        CameraManager.Init();
        camera = Objects.New("Camera").Add<Camera>();
        target = Objects.Copy(Resources.Load<SceneObject>("Marks/Target")!).Need<MarkerTarget>();
        camera.Object.Add<Tagging.GameObjectTags>().Add([Cameras.CameraTags.StageCamera]);
        target.Transform.Position = new(0, 0, 10);
        play.StepUntil(() => target.OnMarker?.InstantiatedVisual is not null && target.OffMarker?.InstantiatedVisual is not null);
        play.Step(2);
    }

    public void Dispose() => play.Dispose();

    private (bool On, bool Off) Shown => (target.OnMarker!.MarkerActive, target.OffMarker!.MarkerActive);
    private Vector2 OffScreenPosition => CameraManager.Instance.GUICamera!.WorldToScreen(target.OffMarker!.Transform.Position).XY();

    [Fact]
    public void Marker_floats_above_a_visible_object_and_points_to_one_out_of_view()
    {
        Assert.Equal((true, false), Shown);
        target.Transform.Position = new(50, 0, 10);
        play.Step(2);
        Assert.Equal((false, true), Shown);
        var screen = Display.Main.RenderingSize;
        Assert.InRange(OffScreenPosition.X, screen.X * 0.85f, screen.X);
        Assert.InRange(OffScreenPosition.Y, screen.Y * 0.3f, screen.Y * 0.7f);

        // Behind the camera, left and right are swapped.
        target.Transform.Position = new(-50, 0, -10);
        play.Step(2);
        Assert.InRange(OffScreenPosition.X, 0, screen.X * 0.15f);

        target.IsMarkersActive = false;
        play.Step(2);
        Assert.Equal((false, false), Shown);
    }

    [Fact]
    public void Marker_floats_at_the_same_height_on_a_larger_screen()
    {
        float height = target.OnMarker!.Transform.Position.Y;
        Display.Main.RenderingSize = new(3840, 2160);
        var newTarget = Objects.Copy(target);
        play.StepUntil(() => newTarget.OnMarker is { MarkerActive: true });
        play.Step(2);
        Assert.Equal(height, newTarget.OnMarker!.Transform.Position.Y, 0.5f);
        Assert.Equal(height, target.OnMarker.Transform.Position.Y, 0.5f);      // this one was created before the window was enlarged
    }

    [Fact]
    public void Markers_hide_together_with_the_UI()
    {
        var service = new UI.UIService();
        Core.CoreServices.Set<Kestry.UI.IUIService>(service);
        service.HideAll();
        play.Step(2);
        Assert.Equal((false, false), Shown);
        service.ShowAll();
        play.Step(2);
        Assert.Equal((true, false), Shown);
    }

    /// <summary>They could hide the faces that a cutscene shows.</summary>
    [Fact]
    public void Markers_are_hidden_in_close_ups()
    {
        camera.FieldOfView = Resources.Load<SceneObject>("Quests/Near")!.Get<VirtualCamera>()!.FieldOfView;
        play.Step(2);
        Assert.Equal((false, false), Shown);
    }

    [Fact]
    public void Icon_can_be_replaced_and_reset()
    {
        var visuals = target.OnMarker!.InstantiatedVisual!.Get<MarkerVisuals>()!;
        var icon = visuals.Transform.FindBelow("Icon")!.Get<Renderer>()!;
        var (before, newIcon) = (icon.Material!.MainTexture, new Texture());
        target.ChangeIcon(newIcon, changeOffscreen: false, changeOnscreen: true);
        Assert.Same(newIcon, icon.Material!.MainTexture);
        target.ChangeIcon(null, true, true);
        Assert.Same(newIcon, icon.Material.MainTexture);
        visuals.ResetIcon();
        Assert.Same(before, icon.Material.MainTexture);
    }

    [Fact]
    public void Markers_do_not_overlap_reserved_areas_of_the_screen()
    {
        target.Transform.Position = new(50, 0, 10);
        play.Step(2);
        var before = target.OffMarker!.Transform.Position;
        var service = new UI.UIService();
        Core.CoreServices.Set<Kestry.UI.IUIService>(service);
        service.SetOccupiedSpace("Tray", new(before.X - 60, before.Y - 100, 120, 180));
        play.Step(2);
        var after = target.OffMarker.Transform.Position;
        Assert.Equal(before.X, after.X, 0.5f);
        Assert.True(after.Y >= before.Y + 80 || after.Y <= before.Y - 100);

        // The marker of a visible object avoids reserved areas, too.
        target.Transform.Position = new(0, 2, 10);
        play.Step(2);
        var marker = target.OnMarker!;
        Assert.True(marker.MarkerActive);
        var position = marker.Transform.Position;
        service.SetOccupiedSpace("Bar", new(position.X - 235, position.Y - 20, 470, 76));
        play.Step();
        Assert.Equal(position.X, marker.Transform.Position.X, 0.5f);
        float unitsPerPixel = CameraManager.Instance.GUICamera!.OrthographicSize * 2 / Display.Main.RenderingSize.Y;
        Assert.Equal(position.Y - 20, marker.Transform.Position.Y + marker.UIOffset.Y * unitsPerPixel, 0.5f);
    }
}
