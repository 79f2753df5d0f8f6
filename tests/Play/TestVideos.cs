using SkiaSharp;

namespace Engine;

/// <summary>Creates short videos. The color of each frame encodes its number.</summary>
public sealed class TestVideos : IDisposable
{
    private readonly DirectoryInfo _folder = Directory.CreateTempSubdirectory("films");

    public string Make(int frames, int framesPerSecond = 30, params VideoWriter.Track[] tracks)
    {
        var name = Path.Combine(_folder.FullName, $"{Guid.NewGuid()}.avi");
        using var video = new VideoWriter(name, 32, 16, framesPerSecond, tracks);
        using var bitmap = new SKBitmap(32, 16);
        for (int i = 0; i < frames; i++)
        {
            bitmap.Erase(new SKColor((byte)(i * 4), 100, 0));
            // A white stripe at the top shows whether the image is upside down.
            for (int x = 0; x < 32; x++)
                for (int y = 0; y < 8; y++) bitmap.SetPixel(x, y, SKColors.White);
            using var jpeg = bitmap.Encode(SKEncodedImageFormat.Jpeg, 95);
            video.Add(jpeg.AsSpan());
        }
        return name;
    }

    public string Write(byte[] bytes)
    {
        var name = Path.Combine(_folder.FullName, $"{Guid.NewGuid()}.avi");
        File.WriteAllBytes(name, bytes);
        return name;
    }

    public static int NumberOf(Texture frame) => (int)MathF.Round(frame.Pixels[0].R / 4f);

    public void Dispose() => _folder.Delete(recursive: true);
}
