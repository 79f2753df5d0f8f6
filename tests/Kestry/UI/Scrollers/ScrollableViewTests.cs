using Kestry.TouchInput;
using Kestry.UI.Components;

namespace Kestry.Tests.Touch.Scrolling;

public sealed class ScrollableViewTests : IDisposable
{
    private static readonly Vector2 Middle = new(640, 384);

    private readonly Play _play = new();

    public ScrollableViewTests() => Display.Main.RenderingSize = Middle * 2;

    public void Dispose() => _play.Dispose();

    /// <summary>A window 200 long over something 1000 long whose collider is not in its middle. One pixel is one unit.</summary>
    private (ScrollableView View, BoxCollider Content) Open(bool isVertical, float length = 1000)
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.Position = new(0, 0, -100);
        (camera.IsMain, camera.Orthographic, camera.OrthographicSize) = (true, true, 384);
        _ = TouchManager.Instance;
        var content = Objects.New("Content").Add<BoxCollider>();
        (content.Size, content.Center) = isVertical ? (new(100, length, 1), new(0, 30, 0)) : (new Vector3(length, 100, 1), new Vector3(30, 0, 0));
        var window = Objects.New("Window");
        window.Add<BoxCollider>().Size = new(200, 200, 1);
        var view = window.Add<ScrollableView>();
        (view.ScrollingObject, view.IsVertical) = (content.Object, isVertical);
        _play.Step(2);
        return (view, content);
    }

    /// <summary>How far the beginning has gone out of the window.</summary>
    private static float Gone(ScrollableView view) => MathF.Round(Math.Abs(view.GetScrollingObjectTopOrLeft() - view.GetScrollViewTopOrLeft()), 1);

    [Theory]
    [InlineData(8, 0)]                                       // a finger that trembles
    [InlineData(60, 40)]                                     // the first move of 20 only begins it
    [InlineData(-60, 0)]                                     // there is nothing before the beginning
    [InlineData(3000, 800)]                                  // nor after the end
    public void What_is_longer_than_its_window_follows_the_finger(float way, float gone)
    {
        foreach (bool isVertical in (bool[])[true, false])
        {
            using var play = new Play();
            var (view, _) = new ScrollableViewTests().Open(isVertical);
            var to = isVertical ? new Vector2(0, way) : new(-way, 0);
            play.Hand.Drag(Middle, Middle + to, frames: 3);
            Assert.Equal((isVertical, gone), (isVertical, Gone(view)));
        }
    }

    [Fact]
    public void What_is_pushed_comes_to_rest_where_it_was()
    {
        var (view, content) = Open(isVertical: true);
        content.Transform.PunchPosition(new(0, 30, 0), 0.5f);
        _play.StepFor(1);
        Assert.Equal(0, Gone(view));
    }

    [Fact]
    public void In_a_large_window_it_goes_no_farther_than_the_finger()
    {
        Display.Main.RenderingSize *= 3;
        var (view, _) = Open(isVertical: true);
        _play.Hand.Drag(Middle * 3, Middle * 3 + new Vector2(0, 180), frames: 3);
        Assert.Equal(40, Gone(view));
    }

    [Theory, InlineData(0, 40 + 300 * 300 / 800f), InlineData(0.5f, 40)]                        // unless the finger has stopped it
    public void It_glides_on_until_it_has_slowed_down(float rested, float gone)
    {
        var (view, _) = Open(isVertical: true);
        _play.Hand.Drag(Middle, Middle + new Vector2(0, 60), frames: 3);
        _play.StepFor(rested);
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.Equal(gone, Gone(view), 5f);
        float rest = Gone(view);
        _play.StepFor(0.5f);
        Assert.Equal(rest, Gone(view));
    }

    /// <summary>A page slides in, past the edge of the screen or out at the other.</summary>
    [Theory, InlineData(true), InlineData(false)]
    public void A_window_ends_where_the_screen_does_and_is_whole_again_when_it_has_come_in(bool isVertical)
    {
        var (view, content) = Open(isVertical);
        content.Transform.SetParent(view.Transform);
        view.IsClipBoxToScreen = true;
        var screen = Kestry.Cameras.CameraManager.Instance.GUICamera!;
        float half = screen.OrthographicSize * (isVertical ? 1 : screen.Aspect);
        foreach (var (away, size) in ((float, float)[])[(half + 300, 0), (half, 100), (half - 70, 170), (0, 200), (-half + 50, 150), (-half - 300, 0), (0, 200)])
        {
            view.Transform.Position = isVertical ? new(0, away, 0) : new(away, 0, 0);
            _play.Step();
            var window = view.Get<BoxCollider>()!.Size;
            Assert.Equal((away, size), (away, MathF.Round(isVertical ? window.Y : window.X)));
        }
        Assert.Equal(0, Gone(view));
    }

    [Theory, InlineData(1024), InlineData(1366)]
    public void Its_end_can_be_seen_also_when_the_screen_has_got_another_shape(float width)
    {
        var (view, content) = Open(isVertical: false, length: 6000);
        view.Get<BoxCollider>()!.Size = new(4000, 200, 1);
        view.IsClipBoxToScreen = true;
        view.Refresh();
        var screen = Kestry.Cameras.CameraManager.Instance.GUICamera!;
        Display.Main.RenderingSize = new(width, 768);
        App.ChangeDisplays();
        view.SnapBottomOrRight();
        Assert.Equal(screen.PixelRect.XMax, screen.WorldToScreen(content.Bounds.Max).X, 2f);
    }

    private sealed class Ears : Kestry.Patterns.Observer.Observer
    {
        public int Moves { get; private set; }
        public override void OnNotify(Kestry.Patterns.Observer.ISubject subject, object? args) => Moves += args is TouchPhase.Moved ? 1 : 0;
    }

    /// <summary>Each asks anew how much the cameras are to see.</summary>
    [Theory, InlineData(false), InlineData(true)]
    public void Nothing_moves_in_it_because_another_page_opens(bool endsWithScreen)
    {
        var (view, _) = Open(isVertical: true);
        view.IsClipBoxToScreen = endsWithScreen;
        view.Refresh();
        var ears = Objects.New("Ears").Add<Ears>();
        view.RegisterObserver(ears);
        Kestry.Cameras.CameraManager.Instance.ChangeOrthographicSize(Kestry.Cameras.CameraManager.Instance.GUICamera!.OrthographicSize);
        _play.Step();
        Assert.Equal(0, ears.Moves);
    }

    [Fact]
    public void A_second_finger_does_not_make_it_leap()
    {
        var (view, _) = Open(isVertical: true);
        _play.Hand.Drag(Middle - new Vector2(0, 80), Middle - new Vector2(0, 20), frames: 3);
        float before = Gone(view);
        Input.Devices.Touches[1] = Middle + new Vector2(0, 90);
        _play.Step();
        Input.Devices.Touches[1] = Middle + new Vector2(0, 95);
        _play.Hand.Move(Middle - new Vector2(0, 15));
        Assert.Equal(before + 5, Gone(view), 0.1f);
    }

    [Fact]
    public void What_is_shorter_stays_and_what_shrinks_comes_back()
    {
        var (view, content) = Open(isVertical: true, length: 150);
        _play.Hand.Drag(Middle, Middle + new Vector2(0, 60));
        _play.Hand.Lift();
        Assert.Equal(0, Gone(view));
        content.Size = new(100, 180, 1);
        _play.Step(2);
        Assert.Equal(0, Gone(view));
        content.Size = new(100, 1000, 1);
        _play.Step(2);
        view.SnapBottomOrRight();
        Assert.Equal(800, Gone(view));
        content.Size = new(100, 500, 1);
        _play.Step(2);
        Assert.Equal(300, Gone(view));
    }

    [Fact]
    public void Another_page_takes_the_place_of_the_first_one()
    {
        var (view, first) = Open(isVertical: true);
        first.Object.SetActive(false);
        var second = Objects.New("Second").Add<BoxCollider>();
        second.Size = new(100, 400, 1);
        view.ScrollingObject = second.Object;
        _play.Step(2);
        _play.Hand.Drag(Middle, Middle + new Vector2(0, 3000), frames: 3);
        Assert.Equal((-100, 300), (second.Bounds.Min.Y, second.Bounds.Max.Y));
    }
}
