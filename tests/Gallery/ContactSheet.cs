using System.Runtime.InteropServices;
using SkiaSharp;

namespace Gallery;

/// <summary>Draws a contact sheet: small images of many models and templates, each with its path.</summary>
internal sealed class ContactSheet
{
    private const int Width = 220, Height = 165, LabelHeight = 22;

    public Texture Draw(string[] models)
    {
        var thumbnails = models
            .Select(path => (path, Image: DrawThumbnail(path)))
            .Where(static pair => pair.Image is not null)
            .ToArray();
        int columns = Math.Clamp((int)MathF.Ceiling(MathF.Sqrt(thumbnails.Length * 1.3f)), 1, 16);
        int rows = Math.Max(1, (thumbnails.Length + columns - 1) / columns);

        int sheetHeight = rows * (Height + LabelHeight);
        var sheetInfo = new SKImageInfo(columns * Width, sheetHeight, SKColorType.Rgba8888, SKAlphaType.Premul);
        using var sheet = new SKBitmap(sheetInfo);
        using var canvas = new SKCanvas(sheet);
        canvas.Clear(new SKColor(0xF7, 0xEB, 0xD3));
        using var font = new SKFont(SKTypeface.Default, 12);
        using var textPaint = new SKPaint { Color = new SKColor(0x39, 0x32, 0x4A), IsAntialias = true };
        for (int i = 0; i < thumbnails.Length; i++)
        {
            var (path, image) = thumbnails[i];
            int x = i % columns * Width, y = i / columns * (Height + LabelHeight);
            using var bitmap = SKBitmap.Decode(image!.EncodePng());
            canvas.DrawBitmap(bitmap, x, y, new SKSamplingOptions(SKFilterMode.Nearest));
            var name = path.Length > 34 ? "…" + path[^33..] : path;
            canvas.DrawText(name, x + 4, y + Height + 15, SKTextAlign.Left, font, textPaint);
        }
        var result = new Texture(sheet.Width, sheet.Height);
        var rowsTopDown = MemoryMarshal.Cast<byte, Color32>(sheet.GetPixelSpan());
        for (int y = 0; y < sheet.Height; y++)
        {
            var row = rowsTopDown.Slice((sheet.Height - 1 - y) * sheet.Width, sheet.Width);
            row.CopyTo(result.Pixels[(y * sheet.Width)..]);
        }
        Console.Out.WriteLine($"{thumbnails.Length} images");
        return result;
    }

    private static Texture? DrawThumbnail(string path)
    {
        if (Resources.Load<SceneObject>(path) is not { Transform: not LayoutRect } template) return null;
        if (SceneLighting.Current is null) Objects.New("Light").Add<SceneLighting>().Miniature = 0;
        var copy = SceneBuilder.Copy(template);
        if (copy.AllInChildren<Renderer>().Length == 0)
        {
            Objects.DestroyNow(copy);
            return null;
        }
        if (copy.Get<Model>() is not null) copy.Transform.LocalEuler = new(0, 150, 0);
        SceneBuilder.Pose(copy, "Idle", 0);
        var camera = SceneBuilder.AddCamera();
        camera.Target = new RenderTexture(Width, Height);
        SceneBuilder.Frame(camera, SceneBuilder.BoundsOf(copy), 28, 0, 0);
        camera.Render();
        var image = new Texture();
        Painter.Current.Read(camera.Target, image);
        Objects.DestroyNow(camera.Target);
        Objects.DestroyNow(camera.Object);
        Objects.DestroyNow(copy);
        return image;
    }
}
