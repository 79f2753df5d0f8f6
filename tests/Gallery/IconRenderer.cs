using System.Runtime.InteropServices;
using SkiaSharp;

namespace Gallery;

/// <summary>Draws models as icons, such as those in the trays of the room.</summary>
/// <remarks>Saves one file for each model, with a transparent background.</remarks>
internal static class IconRenderer
{
    private const int Size = 256;
    /// <summary>Icons are rendered at this multiple of their size, for smooth edges.</summary>
    private const int Supersampling = 3;
    /// <summary>Average difference of the colour channels, out of 255. Icons that differ less look the same.</summary>
    private const float MinDifference = 6;

    /// <summary>Returns false if a model is missing, or if two icons look the same.</summary>
    public static bool Draw(string[] models, string folder, CommandLine options)
    {
        Directory.CreateDirectory(folder);
        var lighting = Objects.New("Light").Add<SceneLighting>();
        lighting.Miniature = 0;
        lighting.HazeRange = new(1000, 2000);
        var icons = new List<(string Name, SKBitmap Icon)>();
        foreach (var path in models)
        {
            if (Resources.Load<SceneObject>(path) is not { } model)
            {
                Console.Error.WriteLine($"There is no model or template \"{path}\"{Files.Hint(path)}");
                return false;
            }
            var name = options.Text("--as", "") + Path.GetFileName(path);
            var icon = DrawIcon(model, lighting, options);
            using (var file = File.Create(Path.Combine(folder, name + ".webp")))
                icon.Encode(file, SKEncodedImageFormat.Webp, 88);
            icons.Add((name, icon));
        }
        var pairs =
            from a in icons
            from b in icons
            where string.CompareOrdinal(a.Name, b.Name) < 0
            select (a, b, Distance: Difference(a.Icon, b.Icon));
        var duplicates = pairs.Where(static pair => pair.Distance < MinDifference).ToArray();
        foreach (var (a, b, distance) in duplicates) Console.Error.WriteLine($"{a.Name} and {b.Name} look the same: {distance:0.0}");
        Console.Out.WriteLine($"{icons.Count} images");
        return duplicates.Length == 0;
    }

    private static SKBitmap DrawIcon(SceneObject template, SceneLighting lighting, CommandLine options)
    {
        var copy = SceneBuilder.Copy(template);
        copy.Transform.LocalEuler = new(0, 180 - options.Number("--turn", 24), 0);
        SceneBuilder.Pose(copy, "Idle", 0);
        var camera = SceneBuilder.AddCamera();
        camera.Target = new RenderTexture(Size * Supersampling, Size * Supersampling);
        camera.FieldOfView = 20;
        // Shadows are drawn around the point of the ground at which the camera looks. A larger range than necessary
        // would give them jagged edges.
        copy.Transform.Position -= SceneBuilder.BoundsOf(copy).Center;
        var bounds = SceneBuilder.BoundsOf(copy);
        lighting.ShadowRange = bounds.Size.Length() / 2;
        SceneBuilder.Frame(camera, bounds, options.Number("--pitch", 16), 0, 0);
        // Only transparent pixels look different in front of a black and a white background. The difference is their
        // transparency.
        lighting.Haze = Color.Black;
        var onBlack = Render(camera);
        lighting.Haze = Color.White;
        var onWhite = Render(camera);
        copy.SetActive(false);
        var white = Render(camera);
        Objects.DestroyNow(camera.Target);
        Objects.DestroyNow(camera.Object);
        Objects.DestroyNow(copy);
        for (int i = 0; i < white.Length; i++)
        {
            int transparency = Math.Clamp((onWhite[i].G - onBlack[i].G) * 255 / Math.Max(1, (int)white[i].G), 0, 255);
            // The colours on black are already premultiplied.
            onBlack[i] = onBlack[i] with { A = (byte)(255 - transparency) };
        }
        return Trim(onBlack);
    }

    private static Color32[] Render(Camera camera)
    {
        camera.Render();
        var image = new Texture();
        Painter.Current.Read(camera.Target, image);
        return image.Pixels.ToArray();
    }

    /// <summary>Crops an image to its visible part, and scales it to fill the icon up to a narrow margin.</summary>
    private static SKBitmap Trim(Color32[] pixels)
    {
        const int side = Size * Supersampling, margin = 10;
        using var source = new SKBitmap(new SKImageInfo(side, side, SKColorType.Rgba8888, SKAlphaType.Premul));
        var rows = MemoryMarshal.Cast<byte, Color32>(source.GetPixelSpan());
        int left = side, right = 0, top = side, bottom = 0;
        for (int i = 0; i < pixels.Length; i++)
        {
            int x = i % side, y = side - 1 - i / side;
            rows[y * side + x] = pixels[i];
            if (pixels[i].A < 40) continue;
            (left, right, top, bottom) = (Math.Min(left, x), Math.Max(right, x), Math.Min(top, y), Math.Max(bottom, y));
        }
        float extent = Math.Max(right - left, bottom - top) + 1, scale = (Size - 2 * margin) / extent;
        var icon = new SKBitmap(new SKImageInfo(Size, Size, SKColorType.Rgba8888, SKAlphaType.Premul));
        using var canvas = new SKCanvas(icon);
        canvas.Translate(Size / 2f - (left + right) / 2f * scale, Size / 2f - (top + bottom) / 2f * scale);
        canvas.Scale(scale);
        using var image = SKImage.FromBitmap(source);
        canvas.DrawImage(image, 0, 0, new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear));
        return icon;
    }

    private static double Difference(SKBitmap a, SKBitmap b)
    {
        ReadOnlySpan<byte> first = a.GetPixelSpan(), second = b.GetPixelSpan();
        long sum = 0;
        for (int i = 0; i < first.Length; i++) sum += Math.Abs(first[i] - second[i]);
        return sum / (double)first.Length;
    }
}
