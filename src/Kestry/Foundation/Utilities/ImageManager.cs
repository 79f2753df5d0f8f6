namespace Kestry.Utilities;

/// <summary>Renders cameras into textures, and loads and saves textures as files.</summary>
/// <remarks>Not used by this app.</remarks>
public static class ImageManager
{
    private static readonly Color s_clearColor = new(0, 0, 0, 0);

    /// <param name="destination">The texture to write to. Null creates a new one.</param>
    /// <param name="renderTexturePath">
    /// The path of a render texture below "Textures/". The camera continues to draw into this texture afterwards. If
    /// empty, a temporary texture is used.
    /// </param>
    public static Texture? RenderToTexture(
        Camera? cameraToRender,
        int textureWidth,
        int textureHeight,
        TextureFormat format = TextureFormat.Rgb24,
        TextureFormat renderTextureFormat = TextureFormat.Default,
        Texture? destination = null,
        bool apply = true,
        bool respectAspect = false,
        string? renderTexturePath = null,
        int depthBuffer = 0,
        bool clearColourBuffer = false,
        bool garbageCollect = true)
    {
        if (cameraToRender == null) return destination;
        bool isRented = string.IsNullOrEmpty(renderTexturePath);
        var target = isRented
            ? RenderTexture.Rent(textureWidth, textureHeight, depthBuffer, renderTextureFormat)
            : Resources.Load<RenderTexture>("Textures/" + renderTexturePath);
        if (clearColourBuffer) Painter.Current.Clear(target, true, true, s_clearColor);
        float? aspect = respectAspect ? textureWidth / (float)textureHeight : null;
        if (isRented) cameraToRender.Render(target, aspect);
        else
        {
            cameraToRender.Target = target;
            if (aspect is { } aspectRatio) cameraToRender.Aspect = aspectRatio;
            cameraToRender.Render();
        }
        destination ??= new Texture(textureWidth, textureHeight, format);
        Painter.Current.Read(target, destination);
        if (apply) destination.Apply();
        if (isRented) RenderTexture.Return(target);
        Resources.UnloadUnused();
        if (garbageCollect) GC.Collect();
        return destination;
    }

    public static void SaveTextureToDisk(string directory, string filename, Texture texture)
    {
        Directory.CreateDirectory(directory);
        File.WriteAllBytes(Path.Combine(directory, filename), texture.EncodePng());
    }

    public static Texture? LoadTextureFromDisk(string directory, string filename)
    {
        var path = Path.Combine(directory, filename);
        if (!File.Exists(path)) return null;
        var texture = new Texture(0, 0, TextureFormat.Rgb24);
        texture.Decode(File.ReadAllBytes(path));
        return texture;
    }

    public static void DeleteFileFromDisk(string directory, string filename)
    {
        if (Path.Combine(directory, filename) is var path && File.Exists(path)) File.Delete(path);
    }

    public static void RenameFileFromDisk(
        string oldDirectory, string oldFilename, string newDirectory, string newFilename)
    {
        if (Path.Combine(oldDirectory, oldFilename) is var path && File.Exists(path))
            File.Move(path, Path.Combine(newDirectory, newFilename));
    }
}
