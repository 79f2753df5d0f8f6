using System.Runtime.InteropServices;
using SkiaSharp;

namespace Engine.Tests;

/// <summary>Draws what canvases show into a picture, without a window.</summary>
internal static class Sheet
{
    public static SKBitmap Draw(params Canvas[] canvases)
    {
        var bitmap = new SKBitmap(new SKImageInfo((int)Display.Main.RenderingSize.X, (int)Display.Main.RenderingSize.Y, SKColorType.Rgba8888, SKAlphaType.Premul));
        using var sheet = new SKCanvas(bitmap);
        sheet.Clear(new SKColor(0xEF, 0xE3, 0xCB));
        foreach (var canvas in canvases)
            for (int part = 0; canvas.DrawnMesh is { } mesh && part < mesh.PartCount; part++) Draw(sheet, canvas, mesh, part);
        return bitmap;
    }

    public static void Save(string path, params Canvas[] canvases)
    {
        using var bitmap = Draw(canvases);
        using var file = File.Create(path);
        bitmap.Encode(file, SKEncodedImageFormat.Png, 100);
    }

    private static void Draw(SKCanvas sheet, Canvas canvas, Mesh mesh, int part)
    {
        var corners = mesh.Triangles[(part == 0 ? 0 : mesh.PartEnds[part - 1])..mesh.PartEnds[part]];
        var height = Display.Main.RenderingSize.Y;
        SKPoint[] positions = [.. corners.Select(i => canvas.Transform.ToWorld(mesh.Vertices[i])).Select(p => canvas.IsOverlay ? p : canvas.Camera!.WorldToScreen(p)).Select(p => new SKPoint(p.X, height - p.Y))];
        SKColor[] colors = [.. corners.Select(i => mesh.Colors[i]).Select(c => new SKColor(c.R, c.G, c.B, c.A))];
        using var paint = new SKPaint();
        if (canvas.SharedMaterials[part].MainTexture is not { } texture)
        {
            using var plain = SKVertices.CreateCopy(SKVertexMode.Triangles, positions, colors);
            sheet.DrawVertices(plain, SKBlendMode.Dst, paint);
            return;
        }
        using var picture = new SKBitmap(new SKImageInfo(texture.Width, texture.Height, SKColorType.Rgba8888, SKAlphaType.Unpremul));
        MemoryMarshal.AsBytes(texture.Pixels).CopyTo(picture.GetPixelSpan());
        using var shader = picture.ToShader(SKShaderTileMode.Clamp, SKShaderTileMode.Clamp, new SKSamplingOptions(SKFilterMode.Linear));
        paint.Shader = shader;
        SKPoint[] points = [.. corners.Select(i => new SKPoint(mesh.Uv[i].X * texture.Width, mesh.Uv[i].Y * texture.Height))];
        using var vertices = SKVertices.CreateCopy(SKVertexMode.Triangles, positions, points, colors);
        sheet.DrawVertices(vertices, SKBlendMode.Modulate, paint);
    }
}
