using Kestry.TouchInput;
using Kestry.UI.Components;

namespace Kestry.Tests.Touch.Scrolling;

public sealed class ScrollableViewTests : IDisposable
{
    private static readonly Vector2 s_middle = new(640, 384);

    private readonly Play _play = new();

    public ScrollableViewTests() => Display.Main.RenderingSize = s_middle * 2;

    public void Dispose() => _play.Dispose();

    /// <summary>
    /// Creates a window with a length of 200 for content with a length of 1000, whose collider is not centred. One
    /// pixel is one unit.
    /// </summary>
    private (ScrollableView View, BoxCollider Content) CreateView(bool isVertical, float length = 1000)
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.Position = new(0, 0, -100);
        (camera.IsMain, camera.Orthographic, camera.OrthographicSize) = (true, true, 384);
        _ = TouchManager.Instance;
        var content = Objects.New("Content").Add<BoxCollider>();
        content.Size = isVertical ? new(100, length, 1) : new(length, 100, 1);
        content.Center = isVertical ? new(0, 30, 0) : new(30, 0, 0);
        var window = Objects.New("Window");
        window.Add<BoxCollider>().Size = new(200, 200, 1);
        var view = window.Add<ScrollableView>();
        (view.ScrollingObject, view.IsVertical) = (content.Object, isVertical);
        _play.Step(2);
        return (view, content);
    }

    /// <summary>Returns how far the beginning of the content has been scrolled out of the window.</summary>
    private static float GetScrolledDistance(ScrollableView view)
    {
        float distance = view.GetScrollingObjectTopOrLeft() - view.GetScrollViewTopOrLeft();
        return MathF.Round(Math.Abs(distance), 1);
    }

    [Theory]
    [InlineData(8, 0)]                                       // too short for a drag, as with an unsteady finger
    [InlineData(60, 40)]                                     // the first 20 pixels only start the drag
    [InlineData(-60, 0)]                                     // not beyond the beginning
    [InlineData(3000, 800)]                                  // not beyond the end
    public void Content_follows_the_touch_but_not_beyond_its_ends(float distance, float scrolled)
    {
        foreach (bool isVertical in (bool[])[true, false])
        {
            using var play = new Play();
            var (view, _) = new ScrollableViewTests().CreateView(isVertical);
            var to = isVertical ? new Vector2(0, distance) : new(-distance, 0);
            play.Hand.Drag(s_middle, s_middle + to, frames: 3);
            Assert.Equal((isVertical, scrolled), (isVertical, GetScrolledDistance(view)));
        }
    }

    [Fact]
    public void Scroll_position_is_unchanged_after_a_punch_animation_of_the_content()
    {
        var (view, content) = CreateView(isVertical: true);
        content.Transform.PunchPosition(new(0, 30, 0), 0.5f);
        _play.StepFor(1);
        Assert.Equal(0, GetScrolledDistance(view));
    }

    [Fact]
    public void Content_moves_as_far_as_the_touch_at_any_resolution()
    {
        Display.Main.RenderingSize *= 3;
        var (view, _) = CreateView(isVertical: true);
        _play.Hand.Drag(s_middle * 3, s_middle * 3 + new Vector2(0, 180), frames: 3);
        Assert.Equal(40, GetScrolledDistance(view));
    }

    [Theory, InlineData(0, 40 + 300 * 300 / 800f), InlineData(0.5f, 40)]                        // a touch that rests before it ends stops the content
    public void Content_glides_to_a_stop_unless_the_touch_rests_before_it_ends(float restSeconds, float scrolled)
    {
        var (view, _) = CreateView(isVertical: true);
        _play.Hand.Drag(s_middle, s_middle + new Vector2(0, 60), frames: 3);
        _play.StepFor(restSeconds);
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.Equal(scrolled, GetScrolledDistance(view), 5f);
        float stopped = GetScrolledDistance(view);
        _play.StepFor(0.5f);
        Assert.Equal(stopped, GetScrolledDistance(view));
    }

    /// <summary>A view slides in from one edge of the screen, and out at the opposite edge.</summary>
    [Theory, InlineData(true), InlineData(false)]
    public void Scroll_window_shrinks_where_it_extends_beyond_the_screen(bool isVertical)
    {
        var (view, content) = CreateView(isVertical);
        content.Transform.SetParent(view.Transform);
        view.IsClipBoxToScreen = true;
        var screen = Kestry.Cameras.CameraManager.Instance.GUICamera!;
        float half = screen.OrthographicSize * (isVertical ? 1 : screen.Aspect);
        (float, float)[] places =
        [
            (half + 300, 0), (half, 100), (half - 70, 170), (0, 200),
            (-half + 50, 150), (-half - 300, 0), (0, 200)
        ];
        foreach (var (position, size) in places)
        {
            view.Transform.Position = isVertical ? new(0, position, 0) : new(position, 0, 0);
            _play.Step();
            var window = view.Get<BoxCollider>()!.Size;
            Assert.Equal((position, size), (position, MathF.Round(isVertical ? window.Y : window.X)));
        }
        Assert.Equal(0, GetScrolledDistance(view));
    }

    [Theory, InlineData(1024), InlineData(1366)]
    public void End_of_the_content_is_reachable_after_the_aspect_ratio_changes(float width)
    {
        var (view, content) = CreateView(isVertical: false, length: 6000);
        view.Get<BoxCollider>()!.Size = new(4000, 200, 1);
        view.IsClipBoxToScreen = true;
        view.Refresh();
        var screen = Kestry.Cameras.CameraManager.Instance.GUICamera!;
        Display.Main.RenderingSize = new(width, 768);
        App.ChangeDisplays();
        view.SnapBottomOrRight();
        Assert.Equal(screen.PixelRect.XMax, screen.WorldToScreen(content.Bounds.Max).X, 2f);
    }

    private sealed class MoveCounter : Kestry.Patterns.Observer.Observer
    {
        public int Moves { get; private set; }

        public override void OnNotify(Kestry.Patterns.Observer.ISubject subject, object? args) =>
            Moves += args is TouchPhase.Moved ? 1 : 0;
    }

    /// <summary>Each view that opens sets the size of the cameras, usually to the same value.</summary>
    /// <remarks>The content must ignore the event that this raises.</remarks>
    [Theory, InlineData(false), InlineData(true)]
    public void Content_does_not_move_when_another_view_opens(bool endsWithScreen)
    {
        var (view, _) = CreateView(isVertical: true);
        view.IsClipBoxToScreen = endsWithScreen;
        view.Refresh();
        var counter = Objects.New("Ears").Add<MoveCounter>();
        view.RegisterObserver(counter);
        var cameras = Kestry.Cameras.CameraManager.Instance;
        cameras.ChangeOrthographicSize(cameras.GUICamera!.OrthographicSize);
        _play.Step();
        Assert.Equal(0, counter.Moves);
    }

    [Fact]
    public void Second_touch_does_not_make_the_content_jump()
    {
        var (view, _) = CreateView(isVertical: true);
        _play.Hand.Drag(s_middle - new Vector2(0, 80), s_middle - new Vector2(0, 20), frames: 3);
        float before = GetScrolledDistance(view);
        Input.Devices.Touches[1] = s_middle + new Vector2(0, 90);
        _play.Step();
        Input.Devices.Touches[1] = s_middle + new Vector2(0, 95);
        _play.Hand.Move(s_middle - new Vector2(0, 15));
        Assert.Equal(before + 5, GetScrolledDistance(view), 0.1f);
    }

    [Fact]
    public void Scroll_position_stays_valid_when_the_content_changes_its_length()
    {
        var (view, content) = CreateView(isVertical: true, length: 150);
        _play.Hand.Drag(s_middle, s_middle + new Vector2(0, 60));
        _play.Hand.Lift();
        Assert.Equal(0, GetScrolledDistance(view));
        content.Size = new(100, 180, 1);
        _play.Step(2);
        Assert.Equal(0, GetScrolledDistance(view));
        content.Size = new(100, 1000, 1);
        _play.Step(2);
        view.SnapBottomOrRight();
        Assert.Equal(800, GetScrolledDistance(view));
        content.Size = new(100, 500, 1);
        _play.Step(2);
        Assert.Equal(300, GetScrolledDistance(view));
    }

    [Fact]
    public void Object_that_a_view_scrolls_can_be_replaced()
    {
        var (view, first) = CreateView(isVertical: true);
        first.Object.SetActive(false);
        var second = Objects.New("Second").Add<BoxCollider>();
        second.Size = new(100, 400, 1);
        view.ScrollingObject = second.Object;
        _play.Step(2);
        _play.Hand.Drag(s_middle, s_middle + new Vector2(0, 3000), frames: 3);
        Assert.Equal((-100, 300), (second.Bounds.Min.Y, second.Bounds.Max.Y));
    }
}
