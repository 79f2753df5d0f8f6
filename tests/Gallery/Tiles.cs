using System.Runtime.InteropServices;
using SkiaSharp;

namespace Gallery;

/// <summary>Pictures of things by themselves, on nothing, as they lie in a tray: one file for each.</summary>
internal static class Tiles
{
    private const int Size = 256, Fine = 3;                  // drawn so many times larger, so that edges are smooth
    private const float TooAlike = 6;                        // of 255, on average

    /// <summary>False when two of them look the same.</summary>
    public static bool Draw(string[] models, string folder, CommandLineOptions wishes)
    {
        Directory.CreateDirectory(folder);
        var mood = Objects.New("Light").Add<SceneLighting>();
        (mood.Miniature, mood.HazeRange) = (0, new(1000, 2000));
        var drawn = new List<(string Name, SKBitmap Picture)>();
        foreach (var path in models)
        {
            var name = wishes.Text("as", "") + Path.GetFileName(path);
            var picture = DrawOne(Resources.Load<SceneObject>(path)!, mood, wishes);
            using (var file = File.Create(Path.Combine(folder, name + ".webp"))) picture.Encode(file, SKEncodedImageFormat.Webp, 88);
            drawn.Add((name, picture));
        }
        var pairs = from a in drawn from b in drawn where string.CompareOrdinal(a.Name, b.Name) < 0 select (a, b, Distance: Difference(a.Picture, b.Picture));
        var alike = pairs.Where(static pair => pair.Distance < TooAlike).ToArray();
        foreach (var (a, b, distance) in alike) Console.Error.WriteLine($"{a.Name} and {b.Name} look the same: {distance:0.0}");
        Console.Out.WriteLine($"{drawn.Count} pictures");
        return alike.Length == 0;
    }

    private static SKBitmap DrawOne(SceneObject template, SceneLighting mood, CommandLineOptions wishes)
    {
        var shown = Objects.Copy(template);
        shown.Transform.LocalEuler = new(0, 180 - wishes.Number("turn", 24), 0);
        Exhibit.Pose(shown, "Idle", 0);
        var camera = Exhibit.AddCamera();
        camera.Target = new RenderTexture(Size * Fine, Size * Fine);
        camera.FieldOfView = 20;
        Exhibit.Frame(camera, Exhibit.BoundsOf(shown), wishes.Number("pitch", 16), 0, 0);
        // What the ground shines through differs between black and white.
        mood.Haze = Color.Black;
        var onBlack = Photograph(camera);
        mood.Haze = Color.White;
        var onWhite = Photograph(camera);
        shown.SetActive(false);
        var white = Photograph(camera);
        Objects.DestroyNow(camera.Target);
        Objects.DestroyNow(camera.Object);
        Objects.DestroyNow(shown);
        for (int i = 0; i < white.Length; i++)
        {
            int clear = Math.Clamp((onWhite[i].G - onBlack[i].G) * 255 / Math.Max(1, (int)white[i].G), 0, 255);
            onBlack[i] = onBlack[i] with { A = (byte)(255 - clear) };        // its colour is multiplied by that already
        }
        return Trim(onBlack);
    }

    private static Color32[] Photograph(Camera camera)
    {
        camera.Render();
        var picture = new Texture();
        Painter.Current.Read(camera.Target, picture);
        return picture.Pixels.ToArray();
    }

    /// <summary>So that it fills its tile but for a narrow margin, and stands in the middle.</summary>
    private static SKBitmap Trim(Color32[] pixels)
    {
        const int side = Size * Fine, margin = 10;
        using var whole = new SKBitmap(new SKImageInfo(side, side, SKColorType.Rgba8888, SKAlphaType.Premul));
        var rows = MemoryMarshal.Cast<byte, Color32>(whole.GetPixelSpan());
        int left = side, right = 0, top = side, bottom = 0;
        for (int i = 0; i < pixels.Length; i++)
        {
            int x = i % side, y = side - 1 - i / side;
            rows[y * side + x] = pixels[i];
            if (pixels[i].A < 40) continue;
            (left, right, top, bottom) = (Math.Min(left, x), Math.Max(right, x), Math.Min(top, y), Math.Max(bottom, y));
        }
        float far = Math.Max(right - left, bottom - top) + 1, scale = (Size - 2 * margin) / far;
        var tile = new SKBitmap(new SKImageInfo(Size, Size, SKColorType.Rgba8888, SKAlphaType.Premul));
        using var canvas = new SKCanvas(tile);
        canvas.Translate(Size / 2f - (left + right) / 2f * scale, Size / 2f - (top + bottom) / 2f * scale);
        canvas.Scale(scale);
        using var image = SKImage.FromBitmap(whole);
        canvas.DrawImage(image, 0, 0, new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear));
        return tile;
    }

    private static double Difference(SKBitmap a, SKBitmap b)
    {
        ReadOnlySpan<byte> first = a.GetPixelSpan(), second = b.GetPixelSpan();
        long sum = 0;
        for (int i = 0; i < first.Length; i++) sum += Math.Abs(first[i] - second[i]);
        return sum / (double)first.Length;
    }
}
