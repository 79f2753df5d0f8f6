using Atlas;
using Kestry.Sprites;
using Kestry.Sprites.Builder;

namespace Kestry.Tests.Media;

/// <summary>Pictures are packed, and every sprite is found again on its page.</summary>
public sealed class AtlasBuilderTests : IDisposable
{
    private static readonly Color32 rim = new(200, 40, 40, 255), heart = new(40, 40, 200, 255);

    private readonly Play play = new();
    private readonly TestContent content = new();
    private readonly DirectoryInfo pictures = Directory.CreateTempSubdirectory();

    public AtlasBuilderTests()
    {
        foreach (var (name, width, height) in (ReadOnlySpan<(string, int, int)>)[("Icon10", 100, 60), ("Icon9", 40, 120), ("Twin", 100, 60), ("Dot", 8, 8)]) Draw(name, width, height);
        Directory.CreateDirectory(Path.Combine(content.Path, "room"));
    }

    /// <summary>A frame of four pixels around another colour, with as much room around it again that is clear; the rim is thicker on the left.</summary>
    private void Draw(string name, int width, int height)
    {
        var picture = new Texture(width, height);
        for (int y = 4; y < height - 4; y++)
            for (int x = 4; x < width - 4; x++) picture.Pixels[y * width + x] = x < 12 || x >= width - 8 || y < 8 || y >= height - 8 ? rim : heart;
        if (width == 8) picture.Pixels.Clear();
        File.WriteAllBytes(Path.Combine(pictures.FullName, name + ".png"), picture.EncodePng());
    }

    private List<string> Build(string settings = "")
    {
        content.Write("room/Icons.template.json", $$"""{"name": "Icons", "components": [{"type": "KestrySpriteAtlasBuilder"{{(settings.Length > 0 ? ", " + settings : "")}}}]}""");
        var file = new AtlasFile(Path.Combine(content.Path, "room"), "Icons");
        file.Find(pictures.FullName);
        var pages = file.Build().ToList();
        Files.Root = content.Path;
        Resources.Unload(Resources.Load<SceneObject>("Icons")!);
        return pages;
    }

    public void Dispose()
    {
        play.Dispose();
        content.Dispose();
        pictures.Delete(recursive: true);
    }

    [Theory]
    [InlineData("", 1)]
    [InlineData("\"_resolutions\": [{\"_scale\": 1}, {\"_scale\": 2}]", 2)]
    [InlineData("\"_resolutions\": [{\"MaxAtlasSize\": 128}]", 2)]
    [InlineData("\"_resolutions\": [{\"_dicingSize\": 16}], \"_settings\": {\"UseDicing\": true, \"DetectIdentical\": true}", 1)]
    [InlineData("\"_settings\": {\"PackAlgorithms\": [\"BestAreaFit\", \"BestLongSideFit\", \"BestShortSideFit\"], \"UseResolutionInName\": false, \"ScaleFactor\": 0.5}", 1)]
    [InlineData("\"_settings\": {\"DiscardPaddedTransparency\": false, \"UsePvrtcExtraPadding\": true, \"AtlasCompression\": \"Reduced16Bit\"}", 1)]
    public void Every_sprite_shows_its_picture(string settings, int pages)
    {
        var built = Build(settings);
        Assert.Equal(pages, built.Count);
        var builder = Resources.Load<KestrySpriteAtlasBuilder>("Icons")!;
        Assert.Contains($"{builder.FinalAtlasWidth} x {builder.FinalAtlasHeight}, {builder.FinalAtlasWastage:F2}%", built[0]);
        var atlas = Resources.Load<KestrySpriteAtlasData>("Icons")!;
        Assert.Equal(["Dot", "Icon9", "Icon10", "Twin"], atlas.Sprites);
        float unit = settings.Contains("ScaleFactor") ? 0.5f : 1;
        foreach (var resolution in atlas.Resolutions)
            foreach (var (name, width, height) in (ReadOnlySpan<(string, int, int)>)[("Icon10", 100, 60), ("Icon9", 40, 120), ("Twin", 100, 60)])
            {
                var sprite = resolution.SpriteDataList[name];
                var largest = atlas.Resolutions[0].Scale;
                // In the picture: clear, rim, heart, rim on the other side.
                foreach (var (x, y, expected) in (ReadOnlySpan<(float, float, Color32)>)[(10, height / 2f, rim), (width / 2f, 6, rim), (14, height / 2f, heart), (width - 10, height - 10, heart), (width - 6, height / 2f, rim)])
                {
                    var seen = (Color32)At(sprite, new Vector2(x - width / 2f, y - height / 2f) / largest * unit);
                    Assert.True(Math.Abs(seen.R - expected.R) + Math.Abs(seen.B - expected.B) < 40 && seen.A > 230, $"{name} {resolution} at {x}, {y}: {seen}");
                }
            }
    }

    /// <summary>What the mesh shows at a point.</summary>
    private static Color At(SpriteData sprite, Vector2 point)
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
    public void What_is_alike_is_there_once_and_pictures_come_and_go()
    {
        float all = Wastage(Build().Single()), once = Wastage(Build("\"_settings\": {\"DetectIdentical\": true}").Single());
        Assert.True(once > all);
        var anchored = File.ReadAllText(Path.Combine(content.Path, "room/Icons.template.json")).Replace("\"_name\":\"Icon9\"", "\"_name\":\"Ninth\",\"_anchor\":\"BottomLeft\"");
        File.WriteAllText(Path.Combine(content.Path, "room/Icons.template.json"), anchored);
        File.Delete(Path.Combine(pictures.FullName, "Twin.png"));
        Draw("New", 20, 20);

        var again = new AtlasFile(Path.Combine(content.Path, "room"), "Icons");
        again.Find(null);
        again.Build();
        Files.Root = content.Path;
        var atlas = Resources.Load<KestrySpriteAtlasData>("Icons")!;
        Assert.Equal(["Dot", "Icon10", "New", "Ninth"], atlas.Sprites);
        Assert.Equal(new(4, 4, 0), atlas.Resolutions[0].SpriteDataList["Ninth"].Vertices[0]);

        static float Wastage(string page) => float.Parse(page.Split(", ")[1].Split('%')[0]);
    }

    [Fact]
    public void A_picture_that_fits_nowhere_is_named() =>
        Assert.Contains("40 x 120", Assert.Throws<InvalidDataException>(() => Build("\"_settings\": {\"DiscardPaddedTransparency\": false}, \"_resolutions\": [{\"MaxAtlasSize\": 64}]")).Message);
}
