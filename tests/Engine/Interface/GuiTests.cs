namespace Engine.Tests;

public sealed class GuiTests
{
    [Fact]
    public void Gui_row_distributes_its_space_and_buttons_are_pressed_where_they_are_drawn()
    {
        using var ui = new TestCanvas();
        var rects = new Dictionary<string, Rect>();
        int pressed = 0;
        Gui.Drawing += () =>
        {
            Gui.BeginHorizontal(size: new(Height: 100, ExpandWidth: true));
            Gui.Label("left", size: new(Width: 200));
            rects["left"] = Gui.LastRect;
            Gui.FlexibleSpace();
            if (Gui.Button("right", size: new(Width: 100, ExpandHeight: true))) pressed++;
            rects["right"] = Gui.LastRect;
            Gui.EndHorizontal();
        };
        ui.Play.Step();
        Assert.Equal(0, rects["left"].X);
        Assert.Equal(new Rect(1180, 0, 100, 100), rects["right"]);

        ui.Hand.Tap(new(1200, 720 - 50));
        ui.Hand.Tap(new(1000, 720 - 50));
        Assert.Equal(1, pressed);
    }

    [Fact]
    public void Gui_window_is_dragged_by_its_title_and_scrolls_long_content()
    {
        using var ui = new TestCanvas();
        var rect = new Rect(100, 100, 300, 200);
        var position = new Vector2(0, float.PositiveInfinity);
        var lastLine = new Rect();
        Gui.Drawing += () => rect = Gui.Window(0, rect, _ =>
        {
            Gui.DragWindow(new(0, 0, 300, 24));
            position = Gui.BeginScroll(position);
            for (int i = 0; i < 50; i++) Gui.Label($"line {i}");
            lastLine = Gui.LastRect;
            Gui.EndScroll();
        }, "Console");
        ui.Play.Step(2);
        Assert.InRange(lastLine.YMax - position.Y, 180, 200);                // the last line is visible at the bottom

        ui.Hand.Drag(new(150, 720 - 110), new(250, 720 - 160));
        ui.Hand.Lift();
        Assert.Equal(new Rect(200, 150, 300, 200), rect);
        var mesh = Renderer.All.First(renderer => renderer.IsOverlay && renderer.SortingOrder > 0).DrawnMesh!;
        var area = new Rect(199, 720 - 351, 302, 202);
        foreach (int i in mesh.Triangles[..mesh.PartEnds[^1]]) Assert.True(area.Contains(mesh.Vertices[i].XY()));
    }
}
