using System.Globalization;
using System.Text;
using Kestry.Sprites.Builder;

namespace Gallery;

/// <summary>
/// Packs the pictures of a folder into pages, in full and in half size, and writes the template that sprites in the world take them from:
/// atlas FOLDER content/ROOM Atlases/Icons.
/// </summary>
internal static class Atlas
{
    private const int Gap = 2;

    private sealed record Placed(string Name, Texture Picture, int X, int Y);

    public static void Build(string folder, string room, string path)
    {
        var files = new KestrySpriteAtlasBuilderTextureListContainer();
        foreach (var file in Directory.GetFiles(folder, "*.png")) files.Add(file);
        files.SortByName();
        Directory.CreateDirectory(Path.Combine(room, Path.GetDirectoryName(path)!));
        var resolutions = ((float[])[1, 0.5f]).Select(scale => Write(files, room, path, scale)).ToArray();
        var names = string.Join(", ", files.TextureInfos.Select(info => $"\"{info.Name}\""));
        File.WriteAllText(Path.Combine(room, path + ".template.json"), $$"""
            {"name": "{{Path.GetFileName(path)}}", "active": false, "components": [{"type": "KestrySpriteAtlasData", "_atlasName": "{{Path.GetFileName(path)}}",
              "_createdVersion": "1", "_sprites": [{{names}}], "_resolutions": [
            {{string.Join(",\n", resolutions)}}
            ]}]}

            """);
    }

    /// <summary>One page with its material; gives the resolution as the template says it.</summary>
    private static string Write(KestrySpriteAtlasBuilderTextureListContainer files, string room, string path, float scale)
    {
        var pictures = files.TextureInfos.Select(info => (info.Name, Picture: Scaled(info.TexturePath, scale))).ToArray();
        int width = 64;
        List<Placed> placed;
        int height;
        while (!Pack(pictures, width, out placed, out height)) width *= 2;
        var page = new Texture(width, height);
        foreach (var (_, picture, x, y) in placed)
            for (int row = 0; row < picture.Height; row++) picture.Pixels.Slice(row * picture.Width, picture.Width).CopyTo(page.Pixels[((y + row) * width + x)..]);

        var name = string.Create(CultureInfo.InvariantCulture, $"{path}@{scale}x");
        File.WriteAllBytes(Path.Combine(room, name + ".png"), page.EncodePng());
        File.WriteAllText(Path.Combine(room, name + "Page.asset.json"), $$"""{"type": "Material", "shaderName": "KestrySprite/UnlitBlendColor", "texture": "{{name}}"}""" + "\n");

        var sprites = new StringBuilder();
        foreach (var (sprite, picture, x, y) in placed)
        {
            float w = picture.Width / scale / 2, h = picture.Height / scale / 2, left = (float)x / width, low = (float)y / height, right = (float)(x + picture.Width) / width, high = (float)(y + picture.Height) / height;
            if (sprites.Length > 0) sprites.Append(",\n");
            sprites.Append(CultureInfo.InvariantCulture, $$"""
                  {"Name": "{{sprite}}", "Vertices": [[{{-w}}, {{-h}}, 0], [{{-w}}, {{h}}, 0], [{{w}}, {{-h}}, 0], [{{w}}, {{h}}, 0]], "Indices": [0, 1, 3, 0, 3, 2],
                   "Uvs": [[{{left}}, {{low}}], [{{left}}, {{high}}], [{{right}}, {{low}}], [{{right}}, {{high}}]], "Material": "{{name}}Page", "Anchor": "MiddleCenter"}
                """);
        }
        var keys = string.Join(", ", placed.Select(p => $"\"{p.Name}\""));
        return $"  {{\"_scale\": {scale.ToString(CultureInfo.InvariantCulture)}, \"_spriteDataList\": {{\"_keys\": [{keys}], \"_values\": [\n{sprites}]}}}}";
    }

    /// <summary>In rows from below, the tallest first. Too narrow a page would be too tall.</summary>
    private static bool Pack((string Name, Texture Picture)[] pictures, int width, out List<Placed> placed, out int height)
    {
        placed = [];
        int x = Gap, y = Gap, row = 0;
        foreach (var (name, picture) in pictures.OrderByDescending(p => p.Picture.Height))
        {
            if (x + picture.Width + Gap > width) (x, y, row) = (Gap, y + row + Gap, 0);
            placed.Add(new(name, picture, x, y));
            x += picture.Width + Gap;
            row = Math.Max(row, picture.Height);
        }
        height = y + row + Gap;
        return height <= width && placed.TrueForAll(p => p.X + p.Picture.Width + Gap <= width);
    }

    private static Texture Scaled(string file, float scale)
    {
        var full = new Texture();
        full.Decode(File.ReadAllBytes(file));
        if (scale == 1) return full;
        var small = new Texture(Math.Max(1, (int)(full.Width * scale)), Math.Max(1, (int)(full.Height * scale)));
        for (int y = 0; y < small.Height; y++)
            for (int x = 0; x < small.Width; x++) small.Pixels[y * small.Width + x] = full.Sample((x + 0.5f) / small.Width, (y + 0.5f) / small.Height);
        return small;
    }
}
