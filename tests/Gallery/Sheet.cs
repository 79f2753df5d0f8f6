using System.Runtime.InteropServices;
using SkiaSharp;

namespace Gallery;

/// <summary>Small pictures of many models and templates, each with its path.</summary>
internal sealed class Sheet
{
    private const int Width = 220, Height = 165, Line = 22;

    public Texture Draw(string[] models)
    {
        var pictures = models.Select(path => (path, Picture: DrawOne(path))).Where(one => one.Picture is not null).ToArray();
        int columns = Math.Clamp((int)MathF.Ceiling(MathF.Sqrt(pictures.Length * 1.3f)), 1, 16), rows = Math.Max(1, (pictures.Length + columns - 1) / columns);

        using var sheet = new SKBitmap(new SKImageInfo(columns * Width, rows * (Height + Line), SKColorType.Rgba8888, SKAlphaType.Premul));
        using var canvas = new SKCanvas(sheet);
        canvas.Clear(new SKColor(0xF7, 0xEB, 0xD3));
        using var letters = new SKFont(SKTypeface.Default, 12);
        using var ink = new SKPaint { Color = new SKColor(0x39, 0x32, 0x4A), IsAntialias = true };
        for (int i = 0; i < pictures.Length; i++)
        {
            var (path, picture) = pictures[i];
            int x = i % columns * Width, y = i / columns * (Height + Line);
            using var bitmap = SKBitmap.Decode(picture!.EncodePng());
            canvas.DrawBitmap(bitmap, x, y, new SKSamplingOptions(SKFilterMode.Nearest));
            var name = path.Length > 34 ? "…" + path[^33..] : path;
            canvas.DrawText(name, x + 4, y + Height + 15, SKTextAlign.Left, letters, ink);
        }
        var result = new Texture(sheet.Width, sheet.Height);
        var rowsTopDown = MemoryMarshal.Cast<byte, Color32>(sheet.GetPixelSpan());
        for (int y = 0; y < sheet.Height; y++) rowsTopDown.Slice((sheet.Height - 1 - y) * sheet.Width, sheet.Width).CopyTo(result.Pixels[(y * sheet.Width)..]);
        Console.Out.WriteLine($"{pictures.Length} pictures");
        return result;
    }

    private static Texture? DrawOne(string path)
    {
        if (Resources.Load<SceneObject>(path) is not { Transform: not LayoutRect } template) return null;
        if (SceneLighting.Current is null) Objects.New("Light").Add<SceneLighting>().Miniature = 0;
        var shown = Objects.Copy(template);
        if (shown.AllInChildren<Renderer>().Length == 0)
        {
            Objects.DestroyNow(shown);
            return null;
        }
        if (shown.Get<Model>() is not null) shown.Transform.LocalEuler = new(0, 150, 0);
        Exhibit.Pose(shown, "Idle", 0);
        var camera = Exhibit.AddCamera();
        camera.Target = new RenderTexture(Width, Height);
        Exhibit.Frame(camera, Exhibit.BoundsOf(shown), 28, 0, 0);
        camera.Render();
        var picture = new Texture();
        Painter.Current.Read(camera.Target, picture);
        Objects.DestroyNow(camera.Target);
        Objects.DestroyNow(camera.Object);
        Objects.DestroyNow(shown);
        return picture;
    }
}
