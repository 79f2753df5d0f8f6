namespace Engine.Tests;

public sealed class GuiTests
{
    [Fact]
    public void A_row_shares_out_its_room_and_a_button_is_pressed_where_it_is_seen()
    {
        using var stage = new TestCanvas();
        var places = new Dictionary<string, Rect>();
        int pressed = 0;
        Gui.Drawing += () =>
        {
            Gui.BeginHorizontal(size: new(Height: 100, ExpandWidth: true));
            Gui.Label("left", size: new(Width: 200));
            places["left"] = Gui.LastRect;
            Gui.FlexibleSpace();
            if (Gui.Button("right", size: new(Width: 100, ExpandHeight: true))) pressed++;
            places["right"] = Gui.LastRect;
            Gui.EndHorizontal();
        };
        stage.Play.Step();
        Assert.Equal(0, places["left"].X);
        Assert.Equal(new Rect(1180, 0, 100, 100), places["right"]);

        stage.Hand.Tap(new(1200, 720 - 50));
        stage.Hand.Tap(new(1000, 720 - 50));
        Assert.Equal(1, pressed);
    }

    [Fact]
    public void A_window_is_dragged_by_its_title_and_scrolls_what_is_long()
    {
        using var stage = new TestCanvas();
        var place = new Rect(100, 100, 300, 200);
        var position = new Vector2(0, float.PositiveInfinity);
        var ends = new Rect();
        Gui.Drawing += () => place = Gui.Window(0, place, _ =>
        {
            Gui.DragWindow(new(0, 0, 300, 24));
            position = Gui.BeginScroll(position);
            for (int i = 0; i < 50; i++) Gui.Label($"line {i}");
            ends = Gui.LastRect;
            Gui.EndScroll();
        }, "Console");
        stage.Play.Step(2);
        Assert.InRange(ends.YMax - position.Y, 180, 200);                    // the last line is seen at the bottom

        stage.Hand.Drag(new(150, 720 - 110), new(250, 720 - 160));
        stage.Hand.Lift();
        Assert.Equal(new Rect(200, 150, 300, 200), place);
        var seen = Renderer.All.First(renderer => renderer.IsOverlay && renderer.SortingOrder > 0).DrawnMesh!;
        foreach (int i in seen.Triangles[..seen.PartEnds[^1]]) Assert.True(new Rect(199, 720 - 351, 302, 202).Contains(seen.Vertices[i].XY()));
    }
}
