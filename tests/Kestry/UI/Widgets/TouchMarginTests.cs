namespace Kestry.Tests.UI.Widgets;

public sealed class TouchMarginTests
{
    /// <summary>
    /// Small controls also accept touches beside their edges, but not on a neighbouring control. In an earlier version,
    /// they did: a tap on one control pressed the next one, and cleared the cloud storage.
    /// </summary>
    [Fact]
    public void Touch_on_a_control_does_not_press_its_neighbour()
    {
        using var content = new TestContent().IncludeGameContent();
        using var stage = new TestCanvas();
        var controls = Objects.Copy(Resources.Load<SceneObject>("DevTools/HomeTab")!, stage.Canvas.Transform).AllInChildren<Selectable>();
        stage.Play.Step(2);
        Assert.NotEmpty(controls);
        foreach (var control in controls)
            foreach (var edge in (Vector2[])[new(0.5f, 0.02f), new(0.5f, 0.98f), new(0.02f, 0.5f), new(0.98f, 0.5f)])
            {
                var rect = (LayoutRect)control.Transform;
                var position = rect.ToWorld(new(rect.Rect.Min + rect.Rect.Size * edge, 0)).XY();
                var touched = Engine.Events.ControlAbove(EventSystem.FindFirst(position));
                Assert.Equal((edge, control.Object), (edge, touched));
            }
    }
}
