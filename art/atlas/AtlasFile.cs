using System.Globalization;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;
using Kestry.Sprites;
using Kestry.Sprites.Builder;

namespace Atlas;

/// <summary>The template of an atlas: how it is made, which is written by hand, and what was made of it. Its pages lie in a folder of its name.</summary>
public sealed class AtlasFile
{
    private const string Version = "1";

    private readonly string room, path, name, file;
    private readonly JsonObject settings;
    private readonly KestrySpriteAtlasBuilder builder;

    public AtlasFile(string room, string path)
    {
        (this.room, this.path, name, file) = (room, path, Path.GetFileName(path), Path.Combine(room, path + ".template.json"));
        var known = File.Exists(file) ? JsonNode.Parse(File.ReadAllText(file), null, new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true })!["components"]!.AsArray() : [];
        settings = (JsonObject?)known.FirstOrDefault(component => (string?)component!["type"] == nameof(KestrySpriteAtlasBuilder))?.DeepClone() ?? new() { ["type"] = nameof(KestrySpriteAtlasBuilder) };

        // The engine reads the settings as it reads all content, so whatever can be written there counts.
        var alone = Directory.CreateTempSubdirectory();
        var root = Files.Root;
        File.WriteAllText(Path.Combine(alone.CreateSubdirectory("room").FullName, name + ".template.json"), new JsonObject { ["name"] = name, ["components"] = new JsonArray(settings.DeepClone()) }.ToJsonString());
        Files.Root = alone.FullName;
        builder = Resources.Load<KestrySpriteAtlasBuilder>(name) ?? throw new InvalidDataException($"{file} cannot be read");
        Files.Root = root;
        alone.Delete(recursive: true);
        if (!settings.ContainsKey("_settings")) builder.CheckSettingsFormat();
        builder.Initialize();
    }

    /// <summary>Adds the pictures of a folder, or what has come and gone in the folders that it is made of.</summary>
    public void Find(string? folder)
    {
        foreach (var textures in builder.TextureGroupInfoContainers.Prepend(builder.TextureInfoContainer))
        {
            var folders = textures.TextureInfos.Select(info => Path.GetDirectoryName(info.TexturePath)!).Distinct().ToList();
            if (!builder.Settings.AutoSyncFiles) folders.Clear();
            else textures.TextureInfos.RemoveAll(static info => !File.Exists(info.TexturePath));
            if (folder is not null && textures == builder.TextureInfoContainer) folders.Add(folder.TrimEnd('/'));
            foreach (var picture in folders.Distinct().SelectMany(static known => Directory.GetFiles(known, "*.png")))
                if (!textures.Contains(picture)) textures.Add(picture);
            textures.SortByName();
        }
    }

    /// <summary>Writes everything anew; tells the size of each page.</summary>
    public IEnumerable<string> Build()
    {
        var built = new AtlasBuild(builder, static picture =>
        {
            var texture = new Texture();
            return texture.Decode(File.ReadAllBytes(picture)) ? texture : throw new InvalidDataException($"{picture} is no picture");
        }).Run();
        var folder = Path.Combine(room, path);
        Directory.CreateDirectory(folder);
        foreach (var old in Directory.GetFiles(folder, name + "*")) File.Delete(old);
        int page = 0;
        var resolutions = new List<string>();
        foreach (var resolution in built)
        {
            var suffixes = resolution.Pages.Select((_, i) => builder.Settings.UseResolutionInName ? resolution.Source + (i > 0 ? $"-{i + 1}" : "") : $"{++page}").ToArray();
            for (int i = 0; i < suffixes.Length; i++) WritePage(resolution.Pages[i], suffixes[i]);
            foreach (var sprite in resolution.Sprites) sprite.Material = $"{path}/{name}Page{suffixes[int.Parse(sprite.Material, CultureInfo.InvariantCulture)]}";
            resolutions.Add(Describe(resolution));
        }
        File.WriteAllText(file, Describe(resolutions, built.SelectMany(static resolution => resolution.Sprites).Select(static sprite => sprite.Name).Distinct()));
        return built.SelectMany(static resolution => resolution.Source.Atlases.Select(atlas => $"{resolution.Source} {atlas}"));
    }

    private void WritePage(Texture page, string suffix)
    {
        bool isSmall = builder.Settings.AtlasCompression == KestrySpriteTextureCompression.Compressed;
        File.WriteAllBytes(Path.Combine(room, path, name + suffix + (isSmall ? ".webp" : ".png")), isSmall ? Pixels.EncodeWebp(page) : page.EncodePng());
        var shader = builder.Settings.ShaderType switch
        {
            KestrySpriteShaderType.BlendAlpha => Shader.Flat,
            KestrySpriteShaderType.Custom => builder.Settings.CustomShader ?? throw new InvalidDataException("the shader type is \"Custom\", but there is no \"CustomShader\""),
            _ => throw new InvalidDataException("no shader draws colours that are multiplied by their alpha; use \"BlendAlpha\"")
        };
        File.WriteAllText(Path.Combine(room, path, $"{name}Page{suffix}.asset.json"), $$"""{"type": "Material", "shaderName": "{{shader.Name}}", "texture": "{{path}}/{{name}}{{suffix}}"}""" + "\n");
    }

    // ---- The template ----

    private string Describe(List<string> resolutions, IEnumerable<string> sprites)
    {
        settings["_textureInfoContainer"] = Describe(builder.TextureInfoContainer);
        if (builder.Settings.UseSpriteGroups) settings["_textureGroupInfoContainers"] = new JsonArray([.. builder.TextureGroupInfoContainers.Select(Describe)]);
        (settings["FinalAtlasWidth"], settings["FinalAtlasHeight"], settings["FinalAtlasWastage"]) = (builder.FinalAtlasWidth, builder.FinalAtlasHeight, MathF.Round(builder.FinalAtlasWastage, 2));
        var made = new StringBuilder();
        made.Append(CultureInfo.InvariantCulture, $$"""
            {"name": "{{name}}", "active": false, "components": [
              {
            """);
        made.AppendJoin(",\n   ", settings.Select(static field => $"{Text(field.Key)}: {field.Value?.ToJsonString() ?? "null"}"));
        made.Append(CultureInfo.InvariantCulture, $$"""
            },
              {"type": "KestrySpriteAtlasData", "_atlasName": {{Text(name)}}, "_createdVersion": "{{Version}}", "_generatedVersion": "{{Version}}",
               "_sprites": [{{string.Join(", ", sprites.Select(Text))}}],
               "_resolutions": [
            {{string.Join(",\n", resolutions)}}]}
            ]}

            """);
        return made.ToString();
    }

    private static JsonObject Describe(KestrySpriteAtlasBuilderTextureListContainer textures) => new()
    {
        ["TextureInfos"] = new JsonArray([.. textures.TextureInfos.Select(static info =>
        {
            var made = new JsonObject { ["_texturePath"] = info.TexturePath, ["_name"] = info.Name };
            if (info.Anchor != KestrySpriteAnchor.MiddleCenter) made["_anchor"] = info.Anchor.ToString();
            if (info.Anchor == KestrySpriteAnchor.Custom) (made["_customAnchorX"], made["_customAnchorY"]) = (info.CustomAnchorX, info.CustomAnchorY);
            if (info.OverlapVertices) made["_overlapVertices"] = true;
            return made;
        })])
    };

    private static string Describe(BuiltResolution resolution) => string.Create(CultureInfo.InvariantCulture, $$"""
            {"_scale": {{resolution.Source.Scale}}, "_spriteDataList": {"_keys": [{{string.Join(", ", resolution.Sprites.Select(static sprite => Text(sprite.Name)))}}], "_values": [
        {{string.Join(",\n", resolution.Sprites.Select(Describe))}}]} }
        """);

    private static string Describe(SpriteData sprite)
    {
        var indices = sprite.Indices.Length > 6 ? $", \"Indices\": [{string.Join(", ", sprite.Indices)}]" : "";
        return $$"""
                  {"Name": {{Text(sprite.Name)}}, "Material": {{Text(sprite.Material)}}, "Anchor": "{{sprite.Anchor}}",
                   "Vertices": [{{string.Join(", ", sprite.Vertices.Select(static v => $"[{Number(v.X)}, {Number(v.Y)}, 0]"))}}],
                   "Uvs": [{{string.Join(", ", sprite.Uvs.Select(static v => $"[ {Number(v.X)}, {Number(v.Y)} ]"))}}]{{indices}}}
            """;
    }

    private static string Text(string text) => JsonValue.Create(text).ToJsonString();
    private static string Number(float number) => number.ToString("0.######", CultureInfo.InvariantCulture);
}
