using Kestry.TouchInput;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Tests;

public sealed class CarouselTests : IDisposable
{
    private sealed class RecordingTray(string id, List<string> events) : ICarousel
    {
        public string Id => id;
        public void Show(bool snap) => events.Add($"{id} shown");
        public void Hide(bool snap) => events.Add($"{id} hidden");
    }

    /// <summary>Fills the screen, so that every touch hits it.</summary>
    public sealed class DraggableObject : Component, ITouchable, IDraggable
    {
        private TouchableComponent? _touchable;

        public new string Id => Name;
        public bool IsHeld { get; set; }
        public List<string> Events { get; set; } = [];

        protected override void OnEnabled()
        {
            _touchable = new(this, swallowsTouches: false);
            _touchable.RegisterTouchComponent();
        }
        public bool OnTouchBegan(TouchEvent touch) => true;
        public void OnTouchMoved(TouchEvent touch) { }
        public void OnTouchEnded(TouchEvent touch) { }
        public void OnDroppedInZone(IDropZone dropZone) => Events.Add($"{Name} dropped");
    }

    private readonly TestCanvas _canvas = new();
    private readonly List<string> _events = [];

    public void Dispose() => _canvas.Dispose();

    private string TakeEvents()
    {
        var all = string.Join(", ", _events);
        _events.Clear();
        return all;
    }

    [Fact]
    public void Carousel_service_finds_trays_by_ID()
    {
        var service = new KUICarouselService();
        var (first, second) = (new RecordingTray("Texture", _events), new RecordingTray("Texture", _events));
        ICarousel[] trays = [first, first, second, new RecordingTray("Furniture", _events)];
        foreach (var tray in trays) service.RegisterCarousel(tray);
        Assert.Same(first, service.GetCarousel("Texture"));
        Assert.Null(service.GetCarousel("texture"));
        service.UnregisterCarousel(first);
        Assert.Same(second, service.GetCarousel("Texture"));
        service.HideAllCarousels(snap: true);
        Assert.Equal("Texture hidden, Furniture hidden", TakeEvents());
    }

    [Fact]
    public void Panel_can_reverse_its_slide_halfway()
    {
        var panel = _canvas.New<KUIPanel>("Panel", 0, 0, 200, 100);
        var rect = (LayoutRect)panel.Transform;
        rect.Pivot = new(0.5f, 0);
        Clock.TimeScale = 0;                                 // as under a pause menu
        panel.Show(() => _events.Add("already shown"), snap: false);
        Assert.Equal("already shown", TakeEvents());

        panel.Hide(() => _events.Add("hidden"), snap: false);
        Assert.False(panel.IsShown);
        _canvas.Play.StepFor(0.15f);
        Assert.Equal(0.5f, rect.Pivot.Y, 0.05f);
        panel.Show(() => _events.Add("shown"), snap: false);
        _canvas.Play.Step(2);
        Assert.InRange(rect.Pivot.Y, 0.3f, 0.5f);
        _canvas.Play.StepFor(0.35f);
        // The callback of the interrupted Hide is not called.
        Assert.Equal((0, "shown"), (rect.Pivot.Y, TakeEvents()));

        panel.Hide(() => panel.Show(() => _events.Add("back"), snap: true), snap: true);
        Assert.Equal((true, 0, "back"), (panel.IsShown, rect.Pivot.Y, TakeEvents()));
    }

    [Theory]
    [InlineData("hold", "down, out, up")]                                           // "up" is reported when the item is taken out, and not again when the touch ends
    [InlineData("15 up", "down, begin, end, up")]
    [InlineData("15 up, 10 up", "down, begin, out, end, up")]
    [InlineData("30 down", "down, begin, end, up")]
    public void Long_press_or_upward_drag_takes_out_an_item_and_other_drags_scroll(string gesture, string expected)
    {
        var tile = _canvas.New<KUIDragOut>("Tile", 200, 200, 100, 100);
        tile.OnDraggedOut.Add((_, _) => _events.Add("out"));
        tile.OnPointerDownPassThrough.Add(_ => _events.Add("down"));
        tile.OnPointerUpPassThrough.Add(_ => _events.Add("up"));
        tile.OnBeginDragPassThrough.Add(_ => _events.Add("begin"));
        tile.OnEndDragPassThrough.Add(_ => _events.Add("end"));
        var at = new Vector2(250, 250);
        _canvas.Hand.Press(at);
        if (gesture == "hold") _canvas.Play.StepFor(1.1f);
        else
            foreach (var move in gesture.Split(", "))
            {
                int direction = move.EndsWith("up", StringComparison.Ordinal) ? 1 : -1;
                at += new Vector2(0, direction) * float.Parse(move.Split(' ')[0]);
                _canvas.Hand.Move(at);
            }
        _canvas.Hand.Lift();
        _canvas.Play.StepFor(0.25f);                         // the finger may have left the screen by mistake
        Assert.Equal(expected, TakeEvents());
    }

    /// <summary>Creates a tray with ten tiles of 60 to 240 units, in a view of 400 units.</summary>
    private KUICarouselRect CreateTray(string settings, string layoutGroup)
    {
        using var content = new TestContent().IncludeGameContent();
        bool isRow = layoutGroup.Contains("Horizontal", StringComparison.Ordinal);
        content.Write("test/Cards.template.json", $$"""
            {"name": "Cards", "rect": {"SizeDelta": [400, 400]}, "components": [{"type": "Image"}, {"type": "KUICarouselRect", "Content": "#Line", "{{(isRow ? "Vertical" : "Horizontal")}}": false {{settings}}}],
             "children": [{"name": "Line", "rect": {"AnchorMin": [0, 0], "AnchorMax": [0, 0], "Pivot": [0, 0]}, "components": [{"type": {{layoutGroup}}, "Spacing": 10, "ControlWidth": false, "ControlHeight": false}, {"type": "ContentSizeFitter", "{{(isRow ? "Horizontal" : "Vertical")}}Fit": "PreferredSize"}]}]}
            """);
        var rect = Objects.Copy(Resources.Load<KUICarouselRect>("Cards")!, _canvas.Canvas.Transform);
        for (int i = 0; i < 10; i++)
        {
            var card = Objects.New("Card" + i, rect.Content!, layoutRectangle: true);
            ((LayoutRect)card.Transform).SizeDelta = new(60 + i * 20);
        }
        _canvas.Play.Step(2);
        return rect;
    }

    [Theory, InlineData("\"HorizontalLayoutGroup\""), InlineData("\"VerticalLayoutGroup\""), InlineData("\"VerticalLayoutGroup\", \"ReverseArrangement\": true"), InlineData("\"HorizontalLayoutGroup\", \"ReverseArrangement\": true")]
    public void Looping_tray_keeps_the_touched_tile_under_the_finger(string layoutGroup)
    {
        var rect = CreateTray(", \"_isLooping\": true", layoutGroup.Trim());
        var middle = Play.PointOf(rect.Object);
        int axis = rect.Horizontal ? 0 : 1;
        foreach (int direction in (int[])[1, -1])
            for (int drag = 0; drag < 12; drag++)
            {
                _canvas.Hand.Press(middle);
                _canvas.Hand.Move(middle + new Vector2(direction * 30));
                var tiles = rect.Content!.Children.Cast<LayoutRect>();
                var tile = tiles.MinBy(child => Vector2.Distance(Play.PointOf(child.Object), middle))!;
                float offset = Play.PointOf(tile.Object)[axis] - direction * 30;
                for (int i = 2; i <= 6; i++)
                {
                    _canvas.Hand.Move(middle + new Vector2(direction * 30 * i));
                    Assert.Equal(offset, Play.PointOf(tile.Object)[axis] - direction * 30 * i, 1f);
                    var content = rect.ContentBounds;
                    var view = rect.View.Rect;
                    Assert.True(content.Min[axis] <= view.Min[axis] && content.Max[axis] >= view.Max[axis]);
                }
                _canvas.Hand.Lift();
                rect.Velocity = Vector2.Zero;
            }
    }

    [Theory, InlineData("\"HorizontalLayoutGroup\""), InlineData("\"VerticalLayoutGroup\""), InlineData("\"VerticalLayoutGroup\", \"ReverseArrangement\": true"), InlineData("\"HorizontalLayoutGroup\", \"ReverseArrangement\": true")]
    public void New_looping_tray_shows_its_first_tile_and_scrolls_both_ways(string layoutGroup)
    {
        foreach (int direction in (int[])[1, -1])
        {
            var rect = CreateTray(", \"_isLooping\": true", layoutGroup.Trim());
            int axis = rect.Horizontal ? 0 : 1;
            var first = (LayoutRect)rect.Content!.Child(0);
            _canvas.Play.StepFor(1);
            // The first tile is completely visible at an edge.
            Assert.Equal(-first.Size[axis], rect.GetViewportDistance(first), 0.1f);
            float before = Play.PointOf(first.Object)[axis];
            _canvas.Hand.Mouse(Play.PointOf(rect.Object), scroll: direction);
            Assert.Equal(-40 * direction, Play.PointOf(first.Object)[axis] - before, 0.5f);
            Objects.DestroyNow(rect.Object);
        }
    }

    [Theory, InlineData(0, 9, 2000), InlineData(9, 0, -2000), InlineData(9, 0, 2000)]
    public void Automatic_scroll_stops_at_the_ends_of_a_tray_that_does_not_loop(int from, int to, float speed)
    {
        var rect = CreateTray(", \"Movement\": \"Unrestricted\"", "\"HorizontalLayoutGroup\"");
        rect.OnAutoScrollCompleted += () => _events.Add("completed");
        rect.InitializeAutoScroll(from, to, speed);
        rect.StartAutoScroll();
        for (int i = 0; i < 300; i++, _canvas.Play.Step()) Assert.InRange(rect.NormalizedPosition.X, -0.001f, 1.001f);
        Assert.Equal(speed > 0 ? 1 : 0, rect.NormalizedPosition.X, 0.01f);
        Assert.Equal("completed", TakeEvents());
    }

    [Fact]
    public void Lifting_a_finger_does_not_stop_the_automatic_scroll()
    {
        var rect = CreateTray(", \"_isSnapping\": true", "\"HorizontalLayoutGroup\"");
        var middle = Play.PointOf(rect.Object);
        _canvas.Hand.Drag(middle, middle - new Vector2(50, 0));
        rect.InitializeAutoScroll(0, 9, 2000);               // another player opens the tray
        rect.StartAutoScroll();
        _canvas.Hand.Lift();
        _canvas.Play.StepFor(3);
        Assert.Equal(1, rect.NormalizedPosition.X, 0.01f);
    }

    [Fact]
    public void Drop_zone_accepts_an_object_that_is_released_over_it()
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.Position = new(0, 0, -10);
        (camera.IsMain, camera.Orthographic, camera.OrthographicSize) = (true, true, 5);
        TouchManager.Instance.AddCamera(camera);
        var zone = _canvas.New<KUIDropZone>("Zone", 0, 0, 640, 720);
        zone.OnDroppedInZone += Record;
        zone.OnDroppedInZone += Record;
        // This object is nearer, but is not being dragged.
        CreateObject(0);
        var ball = CreateObject(2);
        ball.IsHeld = true;

        _canvas.Hand.Drag(new(900, 360), new(700, 360));
        _canvas.Hand.Lift();
        Assert.Equal("", TakeEvents());
        _canvas.Hand.Drag(new(900, 360), new(300, 360));
        _canvas.Hand.Lift();
        Assert.Equal("Toy2 dropped, Toy2 reported", TakeEvents());
        _canvas.Hand.Drag(new(900, 360), new(300, 360));
        _canvas.Hand.Move(new(900, 360));
        _canvas.Hand.Lift();
        Assert.Equal("", TakeEvents());

        void Record(IDraggable item, IDropZone zone) => _events.Add($"{item.Id} reported");

        DraggableObject CreateObject(float z)
        {
            var sceneObject = Objects.New("Toy" + z);
            sceneObject.Transform.Position = new(0, 0, z);
            sceneObject.Add<BoxCollider>().Size = new(20, 10, 1);
            var draggable = sceneObject.Add<DraggableObject>();
            draggable.Events = _events;
            return draggable;
        }
    }
}
