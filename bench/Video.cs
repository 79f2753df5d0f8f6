using SkiaSharp;

namespace Bench;

public static class Video
{
    /// <summary>
    /// Plays a cartoon of 1280x720 pixels and measures a frame from the file to the texture. Each frame has many shapes
    /// with gradients, and is a JPEG image of quality 85.
    /// </summary>
    [Measure]
    public static void Decoding()
    {
        var path = Path.GetTempFileName();
        using (var writer = new VideoWriter(path, 1280, 720, 30))
        using (var surface = SKSurface.Create(new SKImageInfo(1280, 720)))
            for (int i = 0; i < 30; i++)
            {
                DrawFrame(surface.Canvas, i);
                using var image = surface.Snapshot();
                using var jpeg = image.Encode(SKEncodedImageFormat.Jpeg, 85);
                writer.Add(jpeg.AsSpan());
            }
        FrameLoop.WaitsForWork = true;
        var player = Objects.New("Screen").Add<VideoPlayer>();
        player.Clip = new VideoClip(path);
        player.Looping = true;
        player.Play();
        var (milliseconds, bytes) = Measurements.Time(() => FrameLoop.Step(1 / 30f), times: 120, warmUp: 60);
        player.Stop();
        FrameLoop.WaitsForWork = false;
        Measurements.Report("video: playing a frame of 1280x720", milliseconds, "ms", 8);
        Measurements.Report("video: playing a frame, allocated", bytes, "bytes", double.NaN);
        File.Delete(path);
    }

    private static void DrawFrame(SKCanvas canvas, int frame)
    {
        var dice = new Random(1);
        canvas.Clear(new SKColor(0xFFAFD6E4));
        using var paint = new SKPaint { IsAntialias = true };
        for (int i = 0; i < 160; i++)
        {
            float x = dice.Next(1280) + frame * (i % 5), y = dice.Next(720), size = dice.Next(10, 120);
            using var shader = SKShader.CreateLinearGradient(
                new SKPoint(x, y - size),
                new SKPoint(x, y + size),
                [RandomColor(), RandomColor()],
                SKShaderTileMode.Clamp);
            paint.Shader = shader;
            if (i % 2 == 0) canvas.DrawCircle(x, y, size, paint);
            else canvas.DrawRoundRect(x, y, size * 2, size, 12, 12, paint);
        }

        SKColor RandomColor() => new((uint)dice.Next() | 0xFF000000);
    }
}
