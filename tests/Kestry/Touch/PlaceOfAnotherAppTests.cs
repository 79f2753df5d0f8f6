using Kestry.Cameras;
using Kestry.TouchInput;
using Kestry.UI.Components;
using Kestry.UI.Scrollers;
using Kestry.UI.Scrollers.Draggable;

namespace Kestry.Tests.Touch;

/// <summary>A place in metres, which a camera of its own sees from above. Under that the framework's flat one goes on, whose metres are pixels.</summary>
public sealed class PlaceOfAnotherAppTests : IDisposable
{
    private readonly Play _play = new();
    private readonly Camera _camera;

    public PlaceOfAnotherAppTests()
    {
        CameraManager.Init();
        _ = TouchManager.Instance;
        _camera = Objects.New("Camera").Add<Camera>();
        _camera.Transform.Place(new(0, 4, -10), Maths.FromEuler(20, 0, 0));
        TouchManager.Instance.AddCamera(_camera);
    }

    public void Dispose() => _play.Dispose();

    private static T Thing<T>(Vector3 size, Action<T>? setUp = null) where T : Component, new()
    {
        var thing = Objects.New(typeof(T).Name);
        thing.SetActive(false);
        thing.Add<BoxCollider>().Size = size;
        var component = thing.Add<T>();
        setUp?.Invoke(component);
        thing.SetActive(true);
        return component;
    }

    private static Transform Mark(float x)
    {
        var mark = Objects.New("Mark").Transform;
        mark.Position = new(x, 0, 0);
        return mark;
    }

    private SceneObject Make(string what)
    {
        switch (what)
        {
            case "thing": return Thing<TransformableController>(Vector3.One).Object;
            case "copy":
                var pile = Thing<TransformableController>(Vector3.One).Object;
                _play.Step(2);
                Objects.Destroy(pile);
                return Objects.Copy(pile);
            case "slider":
                var knob = Mark(0);
                Thing<UISlider>(new(4, 1, 1), slider => (slider.Slider, slider.MinBound, slider.MaxBound) = (knob, Mark(-2), Mark(2)));
                return knob.Object;
            case "roll":
                var roll = Objects.New("Roll");
                roll.Add<BoxCollider>().Size = new(20, 1, 1);
                Thing<ScrollableView>(new(4, 1, 1), view => (view.ScrollingObject, view.IsVertical) = (roll, false));
                return roll;
            default: throw new ArgumentOutOfRangeException(nameof(what));
        }
    }

    [Theory, InlineData("thing"), InlineData("copy"), InlineData("slider"), InlineData("roll")]
    public void What_is_pulled_stays_under_the_finger(string what)
    {
        var pulled = Make(what);
        _play.Step(2);
        var from = _camera.WorldToScreen(default).XY();
        _play.Hand.Drag(from, from + new Vector2(-20, 0), frames: 2);
        var (before, at) = (_camera.WorldToScreen(pulled.Transform.Position).X, from.X - 20);
        _play.Hand.Move(new(at - 60, from.Y));
        Assert.Equal(-60, _camera.WorldToScreen(pulled.Transform.Position).X - before, 0.5f);
    }

    [Fact]
    public void What_is_flung_glides_on_across_the_picture()
    {
        var roll = Make("roll");
        _play.Step(2);
        var from = _camera.WorldToScreen(default).XY();
        _play.Hand.Drag(from, from + new Vector2(-60, 0), frames: 3);
        float left = Place();
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.InRange(Place() - left, -130, -80);

        float Place() => _camera.WorldToScreen(roll.Transform.Position).X;
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Who_has_forgotten_to_let_fingers_into_a_place_is_told_at_the_first_tap(bool isForgotten)
    {
        _camera.IsMain = true;
        if (isForgotten) TouchManager.Instance.RemoveCamera(_camera);
        var house = Objects.New("House").Add<Toy>();
        house.Object.Add<BoxCollider>();
        new TappableComponent(house).RegisterTouchComponent();
        _play.Step(2);
        _play.Hand.Tap(_camera.WorldToScreen(default).XY());
        Assert.Equal(isForgotten ? "" : "tapped", house.TakeNotes());
        Assert.Equal(isForgotten, _play.Lines.Any(static line => line.Contains("AddToTouchManager", StringComparison.Ordinal)));
    }

    [Fact]
    public void A_button_before_something_that_can_be_carried_gets_its_taps()
    {
        int taps = 0;
        Thing<UIButton>(Vector3.One, static lamp => lamp.SetTouchPriority(TouchPriority.High)).ButtonFiredResponse += () => taps++;
        var boot = Objects.New("Boot").Add<Toy>();
        boot.Object.Add<BoxCollider>();
        boot.Transform.Position = new(0, 0, 0.9f);
        new DraggableComponent(boot).RegisterTouchComponent(TouchPriority.High);
        _play.Step(2);
        _play.Hand.Tap(_camera.WorldToScreen(default).XY());
        Assert.Equal((1, ""), (taps, boot.TakeNotes()));
    }

    [Theory, InlineData(5, 1), InlineData(-2, 0)]
    public void A_picture_in_the_place_keeps_fingers_from_what_lies_behind_it_alone(float away, int taps)
    {
        Objects.New("Events").Add<EventSystem>();
        var picture = Objects.New("Picture", layoutRectangle: true);
        (picture.Add<Canvas>().Mode, picture.Get<Canvas>()!.Camera) = (RenderMode.World, _camera);
        picture.Add<CanvasRaycaster>();
        picture.Add<Image>();
        ((LayoutRect)picture.Transform).SizeDelta = new(20, 20);
        picture.Transform.Position = new(0, 0, away);
        int heard = 0;
        Thing<UIButton>(Vector3.One, static lamp => lamp.SetTouchPriority(TouchPriority.High)).ButtonFiredResponse += () => heard++;
        _play.Step(2);
        _play.Hand.Tap(_camera.WorldToScreen(default).XY());
        Assert.Equal(taps, heard);
    }

    [Fact]
    public void Nobody_is_touched_where_only_the_flat_camera_would_see_them()
    {
        var house = Objects.New("House").Add<Toy>();
        house.Object.Add<BoxCollider>().Size = new(30, 30, 1);
        house.Transform.Position = new(0, 0, -50);                // behind the camera
        new TappableComponent(house).RegisterTouchComponent();
        _play.Step(2);
        _play.Hand.Tap(Display.Main.RenderingSize / 2);
        Assert.Equal("", house.TakeNotes());
    }

    /// <summary>A widget's template lies on the layer of the screens. Who sees it on a toy is whoever sees the sheet there.</summary>
    [Fact]
    public void A_label_on_a_toy_is_where_the_place_shows_it()
    {
        var sheet = Objects.New("Sheet", layoutRectangle: true).Add<Canvas>();
        sheet.Mode = RenderMode.World;
        sheet.Transform.Position = new(2, 0, 0);
        var label = Objects.Copy(Resources.Load<SceneObject>("Interface/Label")!, sheet.Transform);
        _camera.CullingMask = Layers.Mask("Default");
        _play.Step(2);
        Assert.NotEqual(sheet.Object.Layer, label.Layer);
        Assert.Equal(_camera.WorldToScreen(sheet.Transform.Position).XY(), Play.PointOf(label));
    }
}
