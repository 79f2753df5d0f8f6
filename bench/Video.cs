using SkiaSharp;

namespace Bench;

public static class Video
{
    /// <summary>A frame of a cartoon in 1280x720, from the file to the texture: many shapes with gradients, quality 85.</summary>
    [Measure]
    public static void Decoding()
    {
        var name = Path.GetTempFileName();
        using (var film = new VideoWriter(name, 1280, 720, 30))
        using (var surface = SKSurface.Create(new SKImageInfo(1280, 720)))
            for (int i = 0; i < 30; i++)
            {
                Draw(surface.Canvas, i);
                using var image = surface.Snapshot();
                using var jpeg = image.Encode(SKEncodedImageFormat.Jpeg, 85);
                film.Add(jpeg.AsSpan());
            }
        FrameLoop.WaitsForWork = true;
        var player = Objects.New("Screen").Add<VideoPlayer>();
        player.Clip = new VideoClip(name);
        player.Looping = true;
        player.Play();
        var (milliseconds, bytes) = Measurements.Time(() => FrameLoop.Step(1 / 30f), times: 120, warmUp: 60);
        player.Stop();
        FrameLoop.WaitsForWork = false;
        Measurements.Report("a film frame of 1280x720, decoded and shown", milliseconds, "ms", 8);
        Measurements.Report("a film frame: garbage", bytes, "bytes", double.NaN);
        File.Delete(name);
    }

    private static void Draw(SKCanvas canvas, int frame)
    {
        var dice = new Random(1);
        canvas.Clear(new SKColor(0xFFAFD6E4));
        using var paint = new SKPaint { IsAntialias = true };
        for (int i = 0; i < 160; i++)
        {
            float x = dice.Next(1280) + frame * (i % 5), y = dice.Next(720), size = dice.Next(10, 120);
            using var shader = SKShader.CreateLinearGradient(new SKPoint(x, y - size), new SKPoint(x, y + size),
                [new SKColor((uint)dice.Next() | 0xFF000000), new SKColor((uint)dice.Next() | 0xFF000000)], SKShaderTileMode.Clamp);
            paint.Shader = shader;
            if (i % 2 == 0) canvas.DrawCircle(x, y, size, paint);
            else canvas.DrawRoundRect(x, y, size * 2, size, 12, 12, paint);
        }
    }
}
