using Kestry.Sprites;

namespace Kestry.Tests;

/// <summary>
/// Sprites from the app and from two bundles, all with the same names, are changed at random. Each must always show the
/// image from its own atlas.
/// </summary>
public sealed class PackedAtlasTests
{
    private const int Sprites = 6, Pages = 2;
    private static readonly string[] s_atlases = ["Icons", "Toys"], s_scales = ["1", "0.5"];

    /// <summary>Each texture has a unique size, by which it can be recognised.</summary>
    private static (int, int) SizeOf(int owner, int atlas, int page, int scale) =>
        (4 + owner, 4 + (atlas * Pages + page) * s_scales.Length + scale);

    private static void Write(string contentFolder, int owner)
    {
        for (int atlas = 0; atlas < s_atlases.Length; atlas++)
        {
            var folder = Path.Combine(contentFolder, s_atlases[atlas]);
            Directory.CreateDirectory(folder);
            for (int page = 0; page < Pages; page++)
                for (int scale = 0; scale < s_scales.Length; scale++)
                {
                    var (width, height) = SizeOf(owner, atlas, page, scale);
                    File.WriteAllBytes(Path.Combine(folder, $"Picture{page}-{scale}.png"), new Texture(width, height).EncodePng());
                    var material = Path.Combine(folder, $"Page{page}@{s_scales[scale]}x.asset.json");
                    File.WriteAllText(material, $$"""{"type": "Material", "shaderName": "KestrySprite/UnlitBlendColor", "texture": "{{s_atlases[atlas]}}/Picture{{page}}-{{scale}}"}""");
                }
            var names = string.Join(", ", Enumerable.Range(0, Sprites).Select(static i => $"\"{i}\""));
            var resolutions = s_scales.Select(scale => $$"""
                {"_scale": {{scale}}, "_spriteDataList": {"_keys": [{{names}}], "_values": [{{string.Join(", ", Enumerable.Range(0, Sprites).Select(i =>
                    $$"""{"Name": "{{i}}", "Vertices": [[0, 0, 0], [0, 1, 0], [1, 0, 0], [1, {{i}}, 0]], "Uvs": [[0, 0], [0, 1], [1, 0], [1, 1]], "Material": "{{s_atlases[atlas]}}/Page{{i % Pages}}@{{scale}}x"}"""))}}]} }
                """);
            File.WriteAllText(Path.Combine(folder, $"{s_atlases[atlas]}.template.json"),
                $$"""{"name": "{{s_atlases[atlas]}}", "components": [{"type": "KestrySpriteAtlasData", "_createdVersion": "1", "_sprites": [{{names}}], "_resolutions": [{{string.Join(", ", resolutions)}}]}]}""");
        }
        File.WriteAllText(Path.Combine(contentFolder, "Sign.template.json"), """
            {"name": "Sign", "components": [{"type": "KestrySprite", "_atlasData": "Icons/Icons", "_currentSprite": "1"}],
             "children": [{"name": "Toy", "components": [{"type": "KestrySprite", "_atlasData": "Toys/Toys", "_currentSprite": "2"}]}]}
            """);
    }

    [Theory, InlineData(0, 10)]
    public void Sprites_show_images_of_their_own_atlas_in_random_sequences(int from, int count)
    {
        var errors = Enumerable.Range(from, count).Select(static seed => Run(seed, hasApp: seed % 2 == 0));
        Assert.Equal([], errors.OfType<string>());
    }

    [Fact, Trait("Length", "Trial")]
    public void Sprites_show_images_of_their_own_atlas_in_400_random_sequences() =>
        Sprites_show_images_of_their_own_atlas_in_random_sequences(0, 400);

    private static string? Run(int seed, bool hasApp)
    {
        var dice = new Random(seed);
        using var play = new Play();
        using var content = new TestContent();
        var bundles = new List<Bundle>();
        for (int owner = 1; owner <= 2; owner++)
        {
            var contentFolder = Path.Combine(content.Path, "packed");
            Write(contentFolder, owner);
            var file = Path.Combine(content.Path, $"{owner}.bundle");
            Bundle.Write(file, Files.In(contentFolder));
            Directory.Delete(contentFolder, recursive: true);
            bundles.Add(Bundle.Load(file)!);
        }
        if (hasApp) Write(Path.Combine(content.Path, "a"), 0);
        Files.Root = content.Path;
        Display.Main.Dpi = 132;

        // Each sprite, and the image that it should show. The image is given by the owner of its atlas (0 for the app,
        // 1 or 2 for a bundle), the index of the atlas, and the name of the image.
        var signs = new List<(KestrySprite Sprite, int Owner, int Atlas, int Name)>();
        var steps = new List<string>();
        for (int step = 0; step < 12; step++)
        {
            int owner = dice.Next(hasApp ? 0 : 1, 3);
            int atlas = dice.Next(2);
            int name = dice.Next(Sprites);
            int index = signs.Count == 0 ? 0 : dice.Next(signs.Count);
            if (signs.Count == 0 || dice.Next(4) == 0)
            {
                var template = owner == 0 ? Resources.Load<SceneObject>("Sign") : bundles[owner - 1].Load<SceneObject>("Sign");
                var made = Objects.Copy(template!);
                signs.Add((made.Get<KestrySprite>()!, owner, 0, 1));
                signs.Add((made.Transform.Child(0).Object.Get<KestrySprite>()!, owner, 1, 2));
                steps.Add($"new sign of {owner}");
            }
            else
            {
                var sign = signs[index];
                switch (dice.Next(5))
                {
                    case 0:
                        sign.Sprite.CurrentSprite = $"{name}";
                        signs[index] = sign with { Name = name };
                        break;
                    case 1:
                        sign.Sprite.SwitchSprite($"{name}");
                        signs[index] = sign with { Name = name };
                        break;
                    case 2:
                        sign.Sprite.SwitchCollectionAndSprite(Atlas(owner, atlas), $"{name}");
                        signs[index] = (sign.Sprite, owner, atlas, name);
                        break;
                    case 3:
                        sign.Sprite.AtlasData = Atlas(owner, atlas);
                        signs[index] = (sign.Sprite, owner, atlas, sign.Name);
                        break;
                    default:
                        signs.Add(sign with { Sprite = Objects.Copy(sign.Sprite) });
                        break;
                }
                steps.Add($"{index}: {owner} {s_atlases[atlas]} {name}");
            }
            play.Step();
            for (int i = 0; i < signs.Count; i++)
            {
                var (sprite, whose, of, shown) = signs[i];
                var texture = sprite.MeshRenderer.SharedMaterial?.MainTexture;
                var seen = (texture?.Width ?? 0, texture?.Height ?? 0, sprite.SpriteMesh?.Vertices[^1].Y);
                var (width, height) = SizeOf(whose, of, shown % Pages, 0);
                if (seen == (width, height, shown)) continue;
                return $"seed {seed}: sprite {i} shows {seen} instead of {(width, height, shown)} after {string.Join("; ", steps)}";
            }
        }
        return null;

        KestrySpriteAtlasData Atlas(int owner, int atlas) =>
            owner == 0
                ? Resources.Load<KestrySpriteAtlasData>($"{s_atlases[atlas]}/{s_atlases[atlas]}")!
                : bundles[owner - 1].Load<KestrySpriteAtlasData>(s_atlases[atlas])!;
    }
}
