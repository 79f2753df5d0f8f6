using SkiaSharp;

namespace Engine;

/// <summary>Small films whose frames tell their number by their colour.</summary>
public sealed class TestVideos : IDisposable
{
    private readonly DirectoryInfo folder = Directory.CreateTempSubdirectory("films");

    public string Make(int frames, int framesPerSecond = 30, params VideoWriter.Track[] tracks)
    {
        var name = Path.Combine(folder.FullName, $"{Guid.NewGuid()}.avi");
        using var film = new VideoWriter(name, 32, 16, framesPerSecond, tracks);
        using var bitmap = new SKBitmap(32, 16);
        for (int i = 0; i < frames; i++)
        {
            bitmap.Erase(new SKColor((byte)(i * 4), 100, 0));
            // A stripe along the top tells up from down.
            for (int x = 0; x < 32; x++)
                for (int y = 0; y < 8; y++) bitmap.SetPixel(x, y, SKColors.White);
            using var jpeg = bitmap.Encode(SKEncodedImageFormat.Jpeg, 95);
            film.Add(jpeg.AsSpan());
        }
        return name;
    }

    public string Write(byte[] bytes)
    {
        var name = Path.Combine(folder.FullName, $"{Guid.NewGuid()}.avi");
        File.WriteAllBytes(name, bytes);
        return name;
    }

    public static int NumberOf(Texture picture) => (int)MathF.Round(picture.Pixels[0].R / 4f);

    public void Dispose() => folder.Delete(recursive: true);
}
