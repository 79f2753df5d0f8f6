using System.Diagnostics;

namespace Bench;

/// <summary>Layout and mesh updates of a settings list with 200 elements, and of 40 lines of text.</summary>
public static class UserInterface
{
    private static Canvas MakeCanvas()
    {
        var canvas = Objects.New("Screen", layoutRectangle: true).Add<Canvas>();
        canvas.Mode = RenderMode.ScreenOverlay;
        return canvas;
    }

    private static LayoutRect New(string name, Transform parent) =>
        (LayoutRect)Objects.New(name, parent, layoutRectangle: true).Transform;

    /// <summary>
    /// Creates 40 rows with five elements each: the row itself, an icon, a label, and a button with a label of its own.
    /// </summary>
    private static LayoutRect MakeSettings(Canvas canvas, int attempt)
    {
        var list = New("Settings", canvas.Transform);
        list.SizeDelta = new(800, 100);
        list.Object.Add<VerticalLayoutGroup>().Spacing = 4;
        list.Object.Add<ContentSizeFitter>().VerticalFit = Fit.PreferredSize;
        var (panel, buttonSprite) = (Resources.Load<Sprite>("Sprites/Interface/Tag"), Resources.Load<Sprite>("Sprites/Interface/Button/Moss"));
        for (int i = 0; i < 40; i++)
        {
            var row = New("Row", list);
            row.Object.Add<Image>().Sprite = panel;
            row.Object.Add<HorizontalLayoutGroup>().Padding = new(8);
            New("Icon", row).Object.Add<Image>().Sprite = buttonSprite;
            var label = New("Label", row).Object.Add<Text>();
            (label.Value, label.Size) = ($"Setting {i} of try {attempt}", 20);
            var button = New("Button", row);
            button.Object.Add<Image>().Sprite = buttonSprite;
            button.Object.Add<Button>();
            button.Object.Add<HorizontalLayoutGroup>().Padding = new(10);
            var buttonLabel = New("Word", button).Object.Add<Text>();
            (buttonLabel.Value, buttonLabel.Size) = ($"Change {i} {attempt}", 18);
        }
        return list;
    }

    [Measure]
    public static void Settings_list()
    {
        var canvas = MakeCanvas();
        var samples = new List<double>();
        int warmUp = Measurements.Times(200), lists = warmUp + Measurements.Times(100);
        for (int attempt = 0; attempt < lists; attempt++)
        {
            var list = MakeSettings(canvas, attempt);
            long start = Stopwatch.GetTimestamp();
            Layout.RebuildNow(list);
            samples.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
            if (attempt < lists - 1) Objects.DestroyNow(list.Object);
        }
        samples.RemoveRange(0, warmUp);
        samples.Sort();
        Measurements.Report("UI: first layout of 200 elements", samples[samples.Count / 2], "ms", 2);

        FrameLoop.Step(1 / 60f);
        var (idle, bytes) = Measurements.Time(Canvas.UpdateAll);
        Measurements.Report("UI: 200 unchanged elements", idle, "ms", 0.1);
        Measurements.Report("UI: 200 unchanged elements, allocated", bytes, "bytes", 1);

        var content = (LayoutRect)canvas.Transform.Child(0);
        var (scrolling, scrollingBytes) = Measurements.Time(() =>
        {
            content.AnchoredPosition += new Vector2(0, 1);
            Canvas.UpdateAll();
        }, warmUp: 1000);
        Measurements.Report("UI: 200 elements, vertices", canvas.DrawnMesh!.PartEnds[^1] / 6 * 4, "", double.NaN);
        Measurements.Report("UI: 200 elements, draws", canvas.SharedMaterials.Length, "", double.NaN);
        Measurements.Report("UI: 200 scrolling elements", scrolling, "ms", double.NaN);
        Measurements.Report("UI: 200 scrolling elements, allocated", scrollingBytes, "bytes", double.NaN);
    }

    [Measure]
    public static void Text_layout()
    {
        var canvas = MakeCanvas();
        Text[] lines = [.. Enumerable.Range(0, 40).Select(_ => New("Line", canvas.Transform).Object.Add<Text>())];
        foreach (var line in lines)
        {
            (line.Value, line.Size) = ("The lanterns are all out! Will you help me to light them all?", 20);
            line.Rect.SizeDelta = new(900, 30);
        }
        FrameLoop.Step(1 / 60f);
        var (time, bytes) = Measurements.Time(() =>
        {
            foreach (var line in lines) line.MarkDirty();
            Canvas.UpdateAll();
        }, warmUp: 1000);
        Measurements.Report("UI: rebuilding 2,000 characters of text", time, "ms", 2);
        Measurements.Report("UI: rebuilding text, allocated", bytes, "bytes", double.NaN);
    }
}
