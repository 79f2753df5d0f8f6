using Kestry.UI;

namespace Kestry.Tests.UI.Widgets;

public sealed class LayoutTests
{
    [Theory]
    // The last value contains the left and upper edges of all children in a group of 100 × 100.
    [InlineData("UpperLeft", "", "40 40 40", "0,0 50,0 0,30")]
    [InlineData("UpperLeft", "", "140 40", "0,0 0,30")]
    [InlineData("UpperRight", "", "40 40", "10,0 60,0")]
    [InlineData("LowerLeft", "", "40 40 40", "0,50 0,80 50,80")]
    [InlineData("MiddleCenter", "", "40 40", "5,40 55,40")]
    [InlineData("UpperLeft", """, "_childForceExpandWidth": true""", "40 40", "0,0 55,0")]
    [InlineData("UpperLeft", """, "_expandHorizontalSpacing": true""", "20 20 20", "0,0 40,0 80,0")]
    public void Flow_layout_arranges_children_in_rows(string alignment, string more, string widths, string expected)
    {
        using var content = new TestContent();
        using var stage = new TestCanvas();
        content.Write("test/Row.template.json", $$"""
            {"name": "Row", "rect": {"SizeDelta": [100, 100]}, "components": [{"type": "FlowLayoutGroup", "ChildAlignment": "{{alignment}}", "_spacing": [10, 10] {{more}} }],
             "children": [{{string.Join(",", widths.Split(' ').Select((width, i) => $$"""{"name": "{{i}}", "rect": {}, "components": [{"type": "LayoutElement", "PreferredWidth": {{width}}, "PreferredHeight": 20}]}"""))}}]}
            """);
        var group = (LayoutRect)Objects.Copy(Resources.Load<SceneObject>("Row")!, stage.Canvas.Transform).Transform;
        stage.Play.Step();
        Assert.Equal(expected, string.Join(" ", group.Children.Cast<LayoutRect>().Select(child =>
        {
            var childCorner = group.ToLocal(child.ToWorld(new(child.Rect.XMin, child.Rect.YMax, 0)));
            var corner = childCorner - new System.Numerics.Vector3(group.Rect.XMin, group.Rect.YMax, 0);
            return $"{(int)MathF.Round(corner.X)},{(int)MathF.Round(-corner.Y)}";
        })));
    }

    [Fact]
    public void Split_layout_arranges_an_image_and_its_details_side_by_side()
    {
        using var content = new TestContent();
        using var stage = new TestCanvas();
        content.Write("test/Page.template.json", """
            {"name": "Page", "rect": {"SizeDelta": [410, 100]}, "components": [{"type": "SplitLayoutGroup", "Spacing": 10, "ChildAlignment": "UpperLeft", "_defaultInverseRatio": 0.5,
                "_parentRectTransform": "#", "_leftTransform": "#Picture", "_rightTransform": "#Words", "_leftChildren": ["#Picture"], "_rightChildren": ["#Words"]}],
             "children": [{"name": "Picture", "rect": {}}, {"name": "Words", "rect": {}}]}
            """);
        var page = (LayoutRect)Objects.Copy(Resources.Load<SceneObject>("Page")!, stage.Canvas.Transform).Transform;
        stage.Play.Step(3);
        var columns = page.Children.Cast<LayoutRect>().Select(column =>
        {
            float x = page.ToLocal(column.ToWorld(new(column.Rect.XMin, 0, 0))).X - page.Rect.XMin;
            return $"{x:0} {column.Size.X:0}x{column.Size.Y:0}";
        });
        Assert.Equal("0 300x150, 310 100x150", string.Join(", ", columns));
    }

    [Fact]
    public void Grid_cells_shrink_with_their_container_and_regain_their_width()
    {
        using var content = new TestContent();
        using var stage = new TestCanvas();
        content.Write("test/Grid.template.json", """
            {"name": "Grid", "rect": {"SizeDelta": [600, 100]}, "components": [{"type": "GridLayoutGroup", "Constraint": "FixedColumnCount", "ConstraintCount": 3, "Spacing": [10, 10]}, {"type": "GridLayoutGroupScaler", "_parentRectTransform": "#"}]}
            """);
        var grid = Objects.Copy(Resources.Load<GridLayoutGroup>("Grid")!, stage.Canvas.Transform);
        foreach (int width in (int[])[600, 300, 600])
        {
            ((LayoutRect)grid.Transform).SetSize(0, width);
            stage.Play.Step();
            Assert.Equal(width / 3 - 15, grid.CellSize.X);
        }
    }

    [Theory]
    [InlineData("Up", "Above")]
    [InlineData("Down", "Below")]
    [InlineData("Left", "")]
    [InlineData("Right", "Beside")]
    public void Arrow_keys_lead_to_the_closest_button_in_their_direction(string direction, string expected)
    {
        using var stage = new TestCanvas();
        var all = new Dictionary<string, KUIButton>();
        (string, float, float)[] buttons =
        [
            ("From", 400, 300), ("Above", 420, 400), ("Higher", 400, 500),
            ("Beside", 600, 300), ("Below", 400, 100), ("Asleep", 400, 200)
        ];
        foreach (var (name, x, y) in buttons)
            all[name] = stage.New<KUIButton>(name, x, y, 100, 50);
        all["Asleep"].Navigation.Mode = NavigationMode.None;
        var group = stage.Canvas.Object.Add<NavigationGroup>();
        group.UpdateNavigationLinks();
        var links = all["From"].Navigation;
        Assert.Equal(expected, links.To(Enum.Parse<MoveDirection>(direction))?.Name ?? "");
        Assert.Null(all["Asleep"].Navigation.Up);
    }

    [Theory]
    [InlineData(4f / 3, "ClampToRange", 1)]
    [InlineData(1.5f, "ClampToRange", 1.3747f)]
    [InlineData(16f / 9, "ClampToRange", 0)]
    [InlineData(16f / 9, "ClampToMinOnly", 2)]
    [InlineData(2f, "AllAspects", 2)]
    [InlineData(1f, "AllAspects", 1)]
    [InlineData(1f, "ClampToMaxOnly", 0)]
    public void Objects_are_scaled_by_the_aspect_ratio_of_the_screen(float aspect, string mode, float expected)
    {
        using var content = new TestContent();
        using var play = new Play();
        foreach (var camera in (string[])["MainCamera", "GUICamera"])
            content.Write($"test/Prefabs/Cameras/{camera}.template.json", $$"""{"name": "{{camera}}", "components": [{"type": "Camera"}]}""");
        Display.Main.RenderingSize = new(720 * aspect, 720);
        content.Write("test/Fitted.template.json", $$"""
            {"name": "Fitted", "components": [{"type": "AspectRatioTransform", "_transformers": [{"_aspectMin": [4, 3], "_aspectMax": [16, 9], "_clampMode": "{{mode}}",
                "_transformables": [{"_roots": ["#"], "_scale": true, "_scaleRange": {"Min": 1, "Max": 2} }]}]}], "scale": 0}
            """);
        var fitted = Objects.Copy(Resources.Load<SceneObject>("Fitted")!).Transform;
        Assert.Equal(expected, fitted.LocalScale.X, 0.01f);

        Display.Main.RenderingSize = new(1080, 720);
        App.ChangeDisplays();
        Assert.Equal(1.3747f, fitted.LocalScale.X, 0.01f);
    }
}
