using System.Globalization;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;
using Kestry.Sprites;
using Kestry.Sprites.Builder;

namespace Atlas;

/// <summary>
/// The template file of an atlas. It contains the settings of the builder, which are written by hand, and the generated
/// sprites. The pages are in a folder with the name of the atlas.
/// </summary>
public sealed class AtlasFile
{
    private const string Version = "1";

    private readonly string _contentFolder, _path, _name, _file;
    private readonly JsonObject _settings;
    private readonly KestrySpriteAtlasBuilder _builder;

    public AtlasFile(string contentFolder, string path)
    {
        _contentFolder = contentFolder;
        _path = path;
        _name = Path.GetFileName(path);
        _file = Path.Combine(contentFolder, path + ".template.json");
        _settings = ReadSettings() ?? new() { ["type"] = nameof(KestrySpriteAtlasBuilder) };

        // Loads the settings as content, from a temporary content root, so that they support everything that content
        // files do.
        var temporaryRoot = Directory.CreateTempSubdirectory();
        var previousRoot = Files.Root;
        var template = new JsonObject { ["name"] = _name, ["components"] = new JsonArray(_settings.DeepClone()) };
        var room = temporaryRoot.CreateSubdirectory("room").FullName;
        File.WriteAllText(Path.Combine(room, _name + ".template.json"), template.ToJsonString());
        Files.Root = temporaryRoot.FullName;
        _builder = Resources.Load<KestrySpriteAtlasBuilder>(_name) ?? throw new InvalidDataException($"{_file} could not be loaded.");
        Files.Root = previousRoot;
        temporaryRoot.Delete(recursive: true);
        if (!_settings.ContainsKey("_settings")) _builder.CheckSettingsFormat();
        _builder.Initialize();
    }

    /// <summary>Returns null for a new atlas.</summary>
    private JsonObject? ReadSettings()
    {
        if (!File.Exists(_file)) return null;
        var options = new JsonDocumentOptions
        {
            CommentHandling = JsonCommentHandling.Skip,
            AllowTrailingCommas = true
        };
        var components = JsonNode.Parse(File.ReadAllText(_file), null, options)!["components"]!.AsArray();
        var builder = components.FirstOrDefault(static c => (string?)c!["type"] == nameof(KestrySpriteAtlasBuilder));
        return (JsonObject?)builder?.DeepClone();
    }

    /// <summary>
    /// Adds the images of a folder. If <c>AutoSyncFiles</c> is set, also adds new images from the folders of the atlas,
    /// and removes images that were deleted.
    /// </summary>
    public void Find(string? folder)
    {
        foreach (var textures in _builder.TextureGroupInfoContainers.Prepend(_builder.TextureInfoContainer))
        {
            var images = textures.TextureInfos.Select(static info => info.TexturePath);
            var folders = images.Select(static image => Path.GetDirectoryName(image)!).Distinct().ToList();
            if (!_builder.Settings.AutoSyncFiles) folders.Clear();
            else textures.TextureInfos.RemoveAll(static info => !File.Exists(info.TexturePath));
            if (folder is not null && textures == _builder.TextureInfoContainer) folders.Add(folder.TrimEnd('/'));
            foreach (var file in folders.Distinct().SelectMany(static path => Directory.GetFiles(path, "*.png")))
                if (!textures.Contains(file)) textures.Add(file);
            textures.SortByName();
        }
    }

    /// <summary>Writes the template and all pages. Returns a line with the size of each page.</summary>
    public IEnumerable<string> Build()
    {
        var resolutions = new AtlasBuild(_builder, static file =>
        {
            var image = new Texture();
            return image.Decode(File.ReadAllBytes(file)) ? image : throw new InvalidDataException($"{file} is not an image.");
        }).Run();
        var folder = Path.Combine(_contentFolder, _path);
        Directory.CreateDirectory(folder);
        foreach (var oldFile in Directory.GetFiles(folder, _name + "*")) File.Delete(oldFile);
        int pageNumber = 0;
        var descriptions = new List<string>();
        foreach (var resolution in resolutions)
        {
            var suffixes = resolution.Pages.Select((_, i) => SuffixOf(resolution, i)).ToArray();
            for (int i = 0; i < suffixes.Length; i++) WritePage(resolution.Pages[i], suffixes[i]);
            foreach (var sprite in resolution.Sprites)
            {
                int page = int.Parse(sprite.Material, CultureInfo.InvariantCulture);
                sprite.Material = $"{_path}/{_name}Page{suffixes[page]}";
            }
            descriptions.Add(Serialize(resolution));
        }
        var sprites = resolutions.SelectMany(static resolution => resolution.Sprites);
        File.WriteAllText(_file, Serialize(descriptions, sprites.Select(static sprite => sprite.Name).Distinct()));
        return resolutions.SelectMany(static resolution =>
            resolution.Source.Atlases.Select(atlas => $"{resolution.Source} {atlas}"));

        string SuffixOf(BuiltResolution resolution, int page)
        {
            if (!_builder.Settings.UseResolutionInName) return $"{++pageNumber}";
            return resolution.Source + (page > 0 ? $"-{page + 1}" : "");
        }
    }

    private void WritePage(Texture page, string suffix)
    {
        bool isCompressed = _builder.Settings.AtlasCompression == KestrySpriteTextureCompression.Compressed;
        var folder = Path.Combine(_contentFolder, _path);
        var file = Path.Combine(folder, _name + suffix + (isCompressed ? ".webp" : ".png"));
        File.WriteAllBytes(file, isCompressed ? Pixels.EncodeWebp(page) : page.EncodePng());
        var shader = _builder.Settings.ShaderType switch
        {
            KestrySpriteShaderType.BlendAlpha => Shader.Flat,
            KestrySpriteShaderType.Custom => _builder.Settings.CustomShader ?? throw new InvalidDataException("The shader type is \"Custom\", but \"CustomShader\" is not set."),
            _ => throw new InvalidDataException("There is no shader for premultiplied colours. Use the shader type \"BlendAlpha\".")
        };
        var material = $$"""{"type": "Material", "shaderName": "{{shader.Name}}", "texture": "{{_path}}/{{_name}}{{suffix}}"}""";
        File.WriteAllText(Path.Combine(folder, $"{_name}Page{suffix}.asset.json"), material + "\n");
    }

    // ---- The template ----

    private string Serialize(List<string> resolutions, IEnumerable<string> sprites)
    {
        _settings["_textureInfoContainer"] = Serialize(_builder.TextureInfoContainer);
        if (_builder.Settings.UseSpriteGroups)
        {
            var groups = _builder.TextureGroupInfoContainers.Select(Serialize);
            _settings["_textureGroupInfoContainers"] = new JsonArray([.. groups]);
        }
        _settings["FinalAtlasWidth"] = _builder.FinalAtlasWidth;
        _settings["FinalAtlasHeight"] = _builder.FinalAtlasHeight;
        _settings["FinalAtlasWastage"] = MathF.Round(_builder.FinalAtlasWastage, 2);
        var text = new StringBuilder();
        text.Append(CultureInfo.InvariantCulture, $$"""
            {"name": "{{_name}}", "active": false, "components": [
              {
            """);
        text.AppendJoin(",\n   ", _settings.Select(static field => $"{Quote(field.Key)}: {field.Value?.ToJsonString() ?? "null"}"));
        text.Append(CultureInfo.InvariantCulture, $$"""
            },
              {"type": "KestrySpriteAtlasData", "_atlasName": {{Quote(_name)}}, "_createdVersion": "{{Version}}", "_generatedVersion": "{{Version}}",
               "_sprites": [{{string.Join(", ", sprites.Select(Quote))}}],
               "_resolutions": [
            {{string.Join(",\n", resolutions)}}]}
            ]}

            """);
        return text.ToString();
    }

    private static JsonObject Serialize(KestrySpriteAtlasBuilderTextureListContainer textures) => new()
    {
        ["TextureInfos"] = new JsonArray([.. textures.TextureInfos.Select(static info =>
        {
            var entry = new JsonObject { ["_texturePath"] = info.TexturePath, ["_name"] = info.Name };
            if (info.Anchor != KestrySpriteAnchor.MiddleCenter) entry["_anchor"] = info.Anchor.ToString();
            if (info.Anchor == KestrySpriteAnchor.Custom) (entry["_customAnchorX"], entry["_customAnchorY"]) = (info.CustomAnchorX, info.CustomAnchorY);
            if (info.OverlapVertices) entry["_overlapVertices"] = true;
            return entry;
        })])
    };

    private static string Serialize(BuiltResolution resolution) => string.Create(CultureInfo.InvariantCulture, $$"""
            {"_scale": {{resolution.Source.Scale}}, "_spriteDataList": {"_keys": [{{string.Join(", ", resolution.Sprites.Select(static sprite => Quote(sprite.Name)))}}], "_values": [
        {{string.Join(",\n", resolution.Sprites.Select(Serialize))}}]} }
        """);

    private static string Serialize(SpriteData sprite)
    {
        var indices = sprite.Indices.Length > 6 ? $", \"Indices\": [{string.Join(", ", sprite.Indices)}]" : "";
        return $$"""
                  {"Name": {{Quote(sprite.Name)}}, "Material": {{Quote(sprite.Material)}}, "Anchor": "{{sprite.Anchor}}",
                   "Vertices": [{{string.Join(", ", sprite.Vertices.Select(static v => $"[{Format(v.X)}, {Format(v.Y)}, 0]"))}}],
                   "Uvs": [{{string.Join(", ", sprite.Uvs.Select(static v => $"[ {Format(v.X)}, {Format(v.Y)} ]"))}}]{{indices}}}
            """;
    }

    private static string Quote(string value) => JsonValue.Create(value).ToJsonString();
    private static string Format(float value) => value.ToString("0.######", CultureInfo.InvariantCulture);
}
