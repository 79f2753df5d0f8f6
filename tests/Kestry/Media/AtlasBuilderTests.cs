using Atlas;
using Kestry.Sprites;
using Kestry.Sprites.Builder;

namespace Kestry.Tests.Media;

/// <summary>Packs images into an atlas, and checks that each sprite shows its own image.</summary>
public sealed class AtlasBuilderTests : IDisposable
{
    private static readonly Color32 s_border = new(200, 40, 40, 255), s_center = new(40, 40, 200, 255);

    private readonly Play _play = new();
    private readonly TestContent _content = new();
    private readonly DirectoryInfo _images = Directory.CreateTempSubdirectory();

    public AtlasBuilderTests()
    {
        Draw("Icon10", 100, 60);
        Draw("Icon9", 40, 120);
        Draw("Twin", 100, 60);
        Draw("Dot", 8, 8);
        Directory.CreateDirectory(Path.Combine(_content.Path, "room"));
    }

    /// <summary>
    /// Saves an image with a transparent margin of 4 pixels. Inside the margin, a colored border surrounds a center of
    /// another color. The border is 8 pixels wide on the left, and 4 pixels on the other sides.
    /// </summary>
    private void Draw(string name, int width, int height)
    {
        var image = new Texture(width, height);
        for (int y = 4; y < height - 4; y++)
            for (int x = 4; x < width - 4; x++)
            {
                bool isBorder = x < 12 || x >= width - 8 || y < 8 || y >= height - 8;
                image.Pixels[y * width + x] = isBorder ? s_border : s_center;
            }
        if (width == 8) image.Pixels.Clear();
        File.WriteAllBytes(Path.Combine(_images.FullName, name + ".png"), image.EncodePng());
    }

    private List<string> Build(string settings = "")
    {
        _content.Write("room/Icons.template.json", $$"""{"name": "Icons", "components": [{"type": "KestrySpriteAtlasBuilder"{{(settings.Length > 0 ? ", " + settings : "")}}}]}""");
        var file = new AtlasFile(Path.Combine(_content.Path, "room"), "Icons");
        file.Find(_images.FullName);
        var pages = file.Build().ToList();
        Files.Root = _content.Path;
        Resources.Unload(Resources.Load<SceneObject>("Icons")!);
        return pages;
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
        _images.Delete(recursive: true);
    }

    [Theory]
    [InlineData("", 1)]
    [InlineData("\"_resolutions\": [{\"_scale\": 1}, {\"_scale\": 2}]", 2)]
    [InlineData("\"_resolutions\": [{\"MaxAtlasSize\": 128}]", 2)]
    [InlineData("\"_resolutions\": [{\"_dicingSize\": 16}], \"_settings\": {\"UseDicing\": true, \"DetectIdentical\": true}", 1)]
    [InlineData("\"_settings\": {\"PackAlgorithms\": [\"BestAreaFit\", \"BestLongSideFit\", \"BestShortSideFit\"], \"UseResolutionInName\": false, \"ScaleFactor\": 0.5}", 1)]
    [InlineData("\"_settings\": {\"DiscardPaddedTransparency\": false, \"UsePvrtcExtraPadding\": true, \"AtlasCompression\": \"Reduced16Bit\"}", 1)]
    public void Atlas_sprites_show_their_images_whatever_the_packing_settings(string settings, int pages)
    {
        var built = Build(settings);
        Assert.Equal(pages, built.Count);
        var builder = Resources.Load<KestrySpriteAtlasBuilder>("Icons")!;
        Assert.Contains($"{builder.FinalAtlasWidth} x {builder.FinalAtlasHeight}, {builder.FinalAtlasWastage:F2}%", built[0]);
        var atlas = Resources.Load<KestrySpriteAtlasData>("Icons")!;
        Assert.Equal(["Dot", "Icon9", "Icon10", "Twin"], atlas.Sprites);
        float unit = settings.Contains("ScaleFactor") ? 0.5f : 1;
        (string, int, int)[] icons = [("Icon10", 100, 60), ("Icon9", 40, 120), ("Twin", 100, 60)];
        foreach (var resolution in atlas.Resolutions)
            foreach (var (name, width, height) in icons)
            {
                var sprite = resolution.SpriteDataList[name];
                var largest = atlas.Resolutions[0].Scale;
                // Two positions on the border, two in the center, and one on the opposite border.
                (float, float, Color32)[] points =
                [
                    (10, height / 2f, s_border), (width / 2f, 6, s_border),
                    (14, height / 2f, s_center), (width - 10, height - 10, s_center),
                    (width - 6, height / 2f, s_border)
                ];
                foreach (var (x, y, expected) in points)
                {
                    var position = new Vector2(x - width / 2f, y - height / 2f) / largest * unit;
                    var actual = (Color32)ColorAt(sprite, position);
                    int difference = Math.Abs(actual.R - expected.R) + Math.Abs(actual.B - expected.B);
                    Assert.True(difference < 40 && actual.A > 230, $"{name} {resolution} at {x}, {y}: {actual}");
                }
            }
    }

    /// <summary>
    /// Returns the color that the mesh of the sprite shows at this position, or a transparent color beside the mesh.
    /// </summary>
    private static Color ColorAt(SpriteData sprite, Vector2 point)
    {
        for (int i = 0; i < sprite.Vertices.Length; i += 4)
        {
            var (low, high) = (sprite.Vertices[i].XY(), sprite.Vertices[i + 3].XY());
            var part = (point - low) / (high - low);
            if (part.X is < 0 or > 1 || part.Y is < 0 or > 1) continue;
            var on = sprite.Uvs[i] + (sprite.Uvs[i + 3] - sprite.Uvs[i]) * part;
            return Resources.Load<Material>(sprite.Material)!.MainTexture!.Sample(on.X, on.Y);
        }
        return Color.Clear;
    }

    [Fact]
    public void Identical_images_are_packed_once_and_a_rebuild_adds_and_removes_images()
    {
        float all = Wastage(Build().Single()), once = Wastage(Build("\"_settings\": {\"DetectIdentical\": true}").Single());
        Assert.True(once > all);
        var anchored = File.ReadAllText(Path.Combine(_content.Path, "room/Icons.template.json")).Replace("\"_name\":\"Icon9\"", "\"_name\":\"Ninth\",\"_anchor\":\"BottomLeft\"");
        File.WriteAllText(Path.Combine(_content.Path, "room/Icons.template.json"), anchored);
        File.Delete(Path.Combine(_images.FullName, "Twin.png"));
        Draw("New", 20, 20);

        var again = new AtlasFile(Path.Combine(_content.Path, "room"), "Icons");
        again.Find(null);
        again.Build();
        Files.Root = _content.Path;
        var atlas = Resources.Load<KestrySpriteAtlasData>("Icons")!;
        Assert.Equal(["Dot", "Icon10", "New", "Ninth"], atlas.Sprites);
        Assert.Equal(new(4, 4, 0), atlas.Resolutions[0].SpriteDataList["Ninth"].Vertices[0]);

        static float Wastage(string page) => float.Parse(page.Split(", ")[1].Split('%')[0]);
    }

    [Fact]
    public void Building_an_atlas_fails_if_an_image_is_too_large() =>
        Assert.Contains("40 x 120", Assert.Throws<InvalidDataException>(() => Build("\"_settings\": {\"DiscardPaddedTransparency\": false}, \"_resolutions\": [{\"MaxAtlasSize\": 64}]")).Message);
}
