using Kestry.TouchInput;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Tests;

public sealed class CarouselTests : IDisposable
{
    private sealed class Tray(string id, List<string> notes) : ICarousel
    {
        public string Id => id;
        public void Show(bool snap) => notes.Add($"{id} comes");
        public void Hide(bool snap) => notes.Add($"{id} goes");
    }

    /// <summary>Fills the screen, so that each finger is on it.</summary>
    public sealed class Toy : Component, ITouchable, IDraggable
    {
        private TouchableComponent? _touchable;

        public new string Id => Name;
        public bool IsHeld { get; set; }
        public List<string> Notes { get; set; } = [];

        protected override void OnEnabled() => (_touchable = new(this, swallowsTouches: false)).RegisterTouchComponent();
        public bool OnTouchBegan(TouchEvent touch) => true;
        public void OnTouchMoved(TouchEvent touch) { }
        public void OnTouchEnded(TouchEvent touch) { }
        public void OnDroppedInZone(IDropZone dropZone) => Notes.Add($"{Name} falls");
    }

    private readonly TestCanvas _stage = new();
    private readonly List<string> _notes = [];

    public void Dispose() => _stage.Dispose();

    private string Notes()
    {
        var all = string.Join(", ", _notes);
        _notes.Clear();
        return all;
    }

    [Fact]
    public void Trays_are_found_by_their_ids()
    {
        var service = new KUICarouselService();
        var (first, second) = (new Tray("Texture", _notes), new Tray("Texture", _notes));
        foreach (var tray in (ICarousel[])[first, first, second, new Tray("Furniture", _notes)]) service.RegisterCarousel(tray);
        Assert.Same(first, service.GetCarousel("Texture"));
        Assert.Null(service.GetCarousel("texture"));
        service.UnregisterCarousel(first);
        Assert.Same(second, service.GetCarousel("Texture"));
        service.HideAllCarousels(snap: true);
        Assert.Equal("Texture goes, Furniture goes", Notes());
    }

    [Fact]
    public void A_panel_slides_by_its_pivot_and_turns_round_on_its_way()
    {
        var panel = _stage.New<KUIPanel>("Panel", 0, 0, 200, 100);
        var rect = (LayoutRect)panel.Transform;
        rect.Pivot = new(0.5f, 0);
        Clock.TimeScale = 0;                                 // as under a pause menu
        panel.Show(() => _notes.Add("is there already"), snap: false);
        Assert.Equal("is there already", Notes());

        panel.Hide(() => _notes.Add("hidden"), snap: false);
        Assert.False(panel.IsShown);
        _stage.Play.StepFor(0.15f);
        Assert.Equal(0.5f, rect.Pivot.Y, 0.05f);
        panel.Show(() => _notes.Add("shown"), snap: false);
        _stage.Play.Step(2);
        Assert.InRange(rect.Pivot.Y, 0.3f, 0.5f);
        _stage.Play.StepFor(0.35f);
        Assert.Equal((0, "shown"), (rect.Pivot.Y, Notes()));                      // nobody hears of the way that was given up

        panel.Hide(() => panel.Show(() => _notes.Add("back"), snap: true), snap: true);
        Assert.Equal((true, 0, "back"), (panel.IsShown, rect.Pivot.Y, Notes()));
    }

    [Theory]
    [InlineData("hold", "down, out, up")]                                           // and no second release
    [InlineData("15 up", "down, begin, end, up")]
    [InlineData("15 up, 10 up", "down, begin, out, end, up")]
    [InlineData("30 down", "down, begin, end, up")]
    public void A_tile_is_held_or_pulled_out_or_else_scrolls_its_tray(string gesture, string expected)
    {
        var tile = _stage.New<KUIDragOut>("Tile", 200, 200, 100, 100);
        tile.OnDraggedOut.Add((_, _) => _notes.Add("out"));
        tile.OnPointerDownPassThrough.Add(_ => _notes.Add("down"));
        tile.OnPointerUpPassThrough.Add(_ => _notes.Add("up"));
        tile.OnBeginDragPassThrough.Add(_ => _notes.Add("begin"));
        tile.OnEndDragPassThrough.Add(_ => _notes.Add("end"));
        var at = new Vector2(250, 250);
        _stage.Hand.Press(at);
        if (gesture == "hold") _stage.Play.StepFor(1.1f);
        else
            foreach (var move in gesture.Split(", "))
                _stage.Hand.Move(at += new Vector2(0, move.EndsWith("up", StringComparison.Ordinal) ? 1 : -1) * float.Parse(move.Split(' ')[0]));
        _stage.Hand.Lift();
        Assert.Equal(expected, Notes());
    }

    /// <summary>Ten cards of 60 to 240 units, in a view of 400.</summary>
    private KUICarouselRect Cards(string settings, string line)
    {
        using var content = new TestContent().IncludeGameContent();
        bool isRow = line.Contains("Horizontal", StringComparison.Ordinal);
        content.Write("test/Cards.template.json", $$"""
            {"name": "Cards", "rect": {"SizeDelta": [400, 400]}, "components": [{"type": "Image"}, {"type": "KUICarouselRect", "Content": "#Line", "{{(isRow ? "Vertical" : "Horizontal")}}": false {{settings}}}],
             "children": [{"name": "Line", "rect": {"AnchorMin": [0, 0], "AnchorMax": [0, 0], "Pivot": [0, 0]}, "components": [{"type": {{line}}, "Spacing": 10, "ControlWidth": false, "ControlHeight": false}, {"type": "ContentSizeFitter", "{{(isRow ? "Horizontal" : "Vertical")}}Fit": "PreferredSize"}]}]}
            """);
        var rect = Objects.Copy(Resources.Load<KUICarouselRect>("Cards")!, _stage.Canvas.Transform);
        for (int i = 0; i < 10; i++) ((LayoutRect)Objects.New("Card" + i, rect.Content!, layoutRectangle: true).Transform).SizeDelta = new(60 + i * 20);
        _stage.Play.Step(2);
        return rect;
    }

    [Theory, InlineData("\"HorizontalLayoutGroup\""), InlineData("\"VerticalLayoutGroup\""), InlineData("\"VerticalLayoutGroup\", \"ReverseArrangement\": true"), InlineData("\"HorizontalLayoutGroup\", \"ReverseArrangement\": true")]
    public void Cards_of_any_size_go_round_and_stay_under_the_finger(string line)
    {
        var rect = Cards(", \"_isLooping\": true", line.Trim());
        var middle = Play.PointOf(rect.Object);
        int axis = rect.Horizontal ? 0 : 1;
        foreach (int way in (int[])[1, -1])
            for (int drag = 0; drag < 12; drag++)
            {
                _stage.Hand.Press(middle);
                _stage.Hand.Move(middle + new Vector2(way * 30));
                var card = rect.Content!.Children.Cast<LayoutRect>().MinBy(one => Vector2.Distance(Play.PointOf(one.Object), middle))!;
                float off = Play.PointOf(card.Object)[axis] - way * 30;
                for (int i = 2; i <= 6; i++)
                {
                    _stage.Hand.Move(middle + new Vector2(way * 30 * i));
                    Assert.Equal(off, Play.PointOf(card.Object)[axis] - way * 30 * i, 1f);
                    Assert.True(rect.ContentBounds.Min[axis] <= rect.View.Rect.Min[axis] && rect.ContentBounds.Max[axis] >= rect.View.Rect.Max[axis]);
                }
                _stage.Hand.Lift();
                rect.Velocity = Vector2.Zero;
            }
    }

    [Theory, InlineData("\"HorizontalLayoutGroup\""), InlineData("\"VerticalLayoutGroup\""), InlineData("\"VerticalLayoutGroup\", \"ReverseArrangement\": true"), InlineData("\"HorizontalLayoutGroup\", \"ReverseArrangement\": true")]
    public void A_fresh_tray_rests_at_its_first_card_and_the_wheel_turns_it_both_ways(string line)
    {
        foreach (int turn in (int[])[1, -1])
        {
            var rect = Cards(", \"_isLooping\": true", line.Trim());
            int axis = rect.Horizontal ? 0 : 1;
            var first = (LayoutRect)rect.Content!.Child(0);
            _stage.Play.StepFor(1);
            Assert.Equal(-first.Size[axis], rect.GetViewportDistance(first), 0.1f);       // whole, at an edge
            float before = Play.PointOf(first.Object)[axis];
            _stage.Hand.Mouse(Play.PointOf(rect.Object), scroll: turn);
            Assert.Equal(-40 * turn, Play.PointOf(first.Object)[axis] - before, 0.5f);
            Objects.DestroyNow(rect.Object);
        }
    }

    [Theory, InlineData(0, 9, 2000), InlineData(9, 0, -2000), InlineData(9, 0, 2000)]
    public void A_tray_that_does_not_go_round_never_leaves_its_view(int from, int to, float speed)
    {
        var rect = Cards(", \"Movement\": \"Unrestricted\"", "\"HorizontalLayoutGroup\"");
        rect.OnAutoScrollCompleted += () => _notes.Add("there");
        rect.InitializeAutoScroll(from, to, speed);
        rect.StartAutoScroll();
        for (int i = 0; i < 300; i++, _stage.Play.Step()) Assert.InRange(rect.NormalizedPosition.X, -0.001f, 1.001f);
        Assert.Equal(speed > 0 ? 1 : 0, rect.NormalizedPosition.X, 0.01f);
        Assert.Equal("there", Notes());
    }

    [Fact]
    public void A_zone_takes_what_a_finger_lets_go_over_it()
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.Position = new(0, 0, -10);
        (camera.IsMain, camera.Orthographic, camera.OrthographicSize) = (true, true, 5);
        TouchManager.Instance.AddCamera(camera);
        var zone = _stage.New<KUIDropZone>("Zone", 0, 0, 640, 720);
        zone.OnDroppedInZone += Note;
        zone.OnDroppedInZone += Note;
        Toy(0);                                                                     // nearer, but nobody holds it
        var ball = Toy(2);
        ball.IsHeld = true;

        _stage.Hand.Drag(new(900, 360), new(700, 360));
        _stage.Hand.Lift();
        Assert.Equal("", Notes());
        _stage.Hand.Drag(new(900, 360), new(300, 360));
        _stage.Hand.Lift();
        Assert.Equal("Toy2 falls, Toy2 is in", Notes());
        _stage.Hand.Drag(new(900, 360), new(300, 360));
        _stage.Hand.Move(new(900, 360));
        _stage.Hand.Lift();
        Assert.Equal("", Notes());

        void Note(IDraggable item, IDropZone into) => _notes.Add($"{item.Id} is in");

        Toy Toy(float z)
        {
            var toy = Objects.New("Toy" + z);
            toy.Transform.Position = new(0, 0, z);
            toy.Add<BoxCollider>().Size = new(20, 10, 1);
            var made = toy.Add<Toy>();
            made.Notes = _notes;
            return made;
        }
    }
}
