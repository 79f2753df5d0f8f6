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
    private Vector2 OffPlace => CameraManager.Instance.GUICamera!.WorldToScreen(target.OffMarker!.Transform.Position).XY();

    [Fact]
    public void It_floats_over_what_is_seen_and_points_to_what_is_not()
    {
        Assert.Equal((true, false), Shown);
        target.Transform.Position = new(50, 0, 10);
        play.Step(2);
        Assert.Equal((false, true), Shown);
        var screen = Display.Main.RenderingSize;
        Assert.InRange(OffPlace.X, screen.X * 0.85f, screen.X);
        Assert.InRange(OffPlace.Y, screen.Y * 0.3f, screen.Y * 0.7f);

        // Behind the viewer left is right.
        target.Transform.Position = new(-50, 0, -10);
        play.Step(2);
        Assert.InRange(OffPlace.X, 0, screen.X * 0.15f);

        target.IsMarkersActive = false;
        play.Step(2);
        Assert.Equal((false, false), Shown);
    }

    [Fact]
    public void It_goes_with_all_that_lies_over_the_place()
    {
        var controls = new UI.UIService();
        Core.CoreServices.Set<Kestry.UI.IUIService>(controls);
        controls.HideAll();
        play.Step(2);
        Assert.Equal((false, false), Shown);
        controls.ShowAll();
        play.Step(2);
        Assert.Equal((true, false), Shown);
    }

    [Fact]
    public void Its_icon_can_be_another_one_for_a_time()
    {
        var visuals = target.OnMarker!.InstantiatedVisual!.Get<MarkerVisuals>()!;
        var icon = visuals.Transform.FindBelow("Icon")!.Get<Renderer>()!;
        var (before, cake) = (icon.Material!.MainTexture, new Texture());
        target.ChangeIcon(cake, changeOffscreen: false, changeOnscreen: true);
        Assert.Same(cake, icon.Material!.MainTexture);
        target.ChangeIcon(null, true, true);
        Assert.Same(cake, icon.Material.MainTexture);
        visuals.ResetIcon();
        Assert.Same(before, icon.Material.MainTexture);
    }

    [Fact]
    public void It_keeps_clear_of_what_lies_on_the_screen()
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

        // Also when it stands where the thing itself is.
        target.Transform.Position = new(0, 2, 10);
        play.Step(2);
        var mark = target.OnMarker!;
        Assert.True(mark.MarkerActive);
        var under = mark.Transform.Position;
        service.SetOccupiedSpace("Bar", new(under.X - 235, under.Y - 20, 470, 76));
        play.Step();
        Assert.Equal(under.X, mark.Transform.Position.X, 0.5f);
        Assert.Equal(under.Y - 20, mark.Transform.Position.Y + mark.UIOffset.Y, 0.5f);
    }
}
