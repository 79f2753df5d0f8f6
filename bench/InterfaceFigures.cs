using System.Diagnostics;

namespace Bench;

/// <summary>A settings screen of 200 elements, and a page full of letters.</summary>
public static class InterfaceFigures
{
    private static Canvas MakeCanvas()
    {
        var canvas = Objects.New("Screen", layoutRectangle: true).Add<Canvas>();
        canvas.Mode = RenderMode.ScreenOverlay;
        return canvas;
    }

    private static LayoutRect New(string name, Transform parent) => (LayoutRect)Objects.New(name, parent, layoutRectangle: true).Transform;

    /// <summary>Rows of a picture, a label and a button with its own label: five elements each.</summary>
    private static LayoutRect MakeSettings(Canvas canvas, int run)
    {
        var list = New("Settings", canvas.Transform);
        list.SizeDelta = new(800, 100);
        list.Object.Add<VerticalLayoutGroup>().Spacing = 4;
        list.Object.Add<ContentSizeFitter>().VerticalFit = Fit.PreferredSize;
        var (panel, button) = (Resources.Load<Sprite>("Sprites/Interface/Tag"), Resources.Load<Sprite>("Sprites/Interface/Button/Moss"));
        for (int i = 0; i < 40; i++)
        {
            var row = New("Row", list);
            row.Object.Add<Image>().Sprite = panel;
            row.Object.Add<HorizontalLayoutGroup>().Padding = new(8);
            New("Icon", row).Object.Add<Image>().Sprite = button;
            var label = New("Label", row).Object.Add<Text>();
            (label.Value, label.Size) = ($"Setting {i} of try {run}", 20);
            var press = New("Button", row);
            press.Object.Add<Image>().Sprite = button;
            press.Object.Add<Button>();
            press.Object.Add<HorizontalLayoutGroup>().Padding = new(10);
            var word = New("Word", press).Object.Add<Text>();
            (word.Value, word.Size) = ($"Change {i} {run}", 18);
        }
        return list;
    }

    [Measure]
    public static void SettingsScreen()
    {
        var canvas = MakeCanvas();
        var samples = new List<double>();
        for (int run = 0; run < 300; run++)
        {
            var list = MakeSettings(canvas, run);
            long begin = Stopwatch.GetTimestamp();
            Layout.RebuildNow(list);
            samples.Add(Stopwatch.GetElapsedTime(begin).TotalMilliseconds);
            if (run < 299) Objects.DestroyNow(list.Object);
        }
        samples.RemoveRange(0, 200);
        samples.Sort();
        Measurements.Report("interface: layout of 200 elements from nothing", samples[samples.Count / 2], "ms", 2);

        FrameLoop.Step(1 / 60f);
        var (still, bytes) = Measurements.Time(Canvas.UpdateAll);
        Measurements.Report("interface: a still frame of it", still, "ms", 0.1);
        Measurements.Report("interface: its garbage", bytes, "bytes", 1);

        var moved = (LayoutRect)canvas.Transform.Child(0);
        var (moving, movingBytes) = Measurements.Time(() =>
        {
            moved.AnchoredPosition += new Vector2(0, 1);
            Canvas.UpdateAll();
        }, warmUp: 1000);
        Measurements.Report("interface: its corners", canvas.DrawnMesh!.PartEnds[^1] / 6 * 4, "", double.NaN);
        Measurements.Report("interface: its draws", canvas.SharedMaterials.Length, "", double.NaN);
        Measurements.Report("interface: a frame in which all of it scrolls", moving, "ms", double.NaN);
        Measurements.Report("interface: its garbage", movingBytes, "bytes", double.NaN);
    }

    [Measure]
    public static void Letters()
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
        Measurements.Report("interface: 2,000 letters laid out and built anew", time, "ms", 2);
        Measurements.Report("interface: their garbage", bytes, "bytes", double.NaN);
    }
}
