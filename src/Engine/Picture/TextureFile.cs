namespace Engine;

/// <summary>Reads image files. An invalid one is replaced by a checked pattern that is easy to notice.</summary>
internal static class TextureFile
{
    public static DecodedImage Read(ContentFile file)
    {
        var read = DecodedCache.From(
            file,
            static bytes => DecodedImage.Read(bytes),
            static picture => picture with { Pixels = [.. picture.Pixels] });
        if (read is not null) return read;
        Log.Error($"{file}: not a valid image file; a checked pattern is shown instead");
        return CheckedPattern();
    }

    /// <summary>Shown instead of a missing image.</summary>
    public static Texture Placeholder
    {
        get
        {
            var texture = new Texture { Name = "Missing" };
            texture.SetImage(CheckedPattern());
            return texture;
        }
    }

    private static DecodedImage CheckedPattern()
    {
        var pixels = new Color32[64 * 64];
        for (int i = 0; i < pixels.Length; i++)
            pixels[i] = (i / 8 + i / 512) % 2 == 0 ? new(229, 112, 92, 255) : new(247, 235, 211, 255);
        return new(64, 64, pixels);
    }

    public static Texture Make(DecodedImage read, ContentFile file)
    {
        var texture = new Texture();
        texture.SetImage(read, () => Resources.ReadData(file) as DecodedImage ?? CheckedPattern());
        return texture;
    }
}
