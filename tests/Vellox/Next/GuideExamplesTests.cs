using System.Runtime.CompilerServices;
using System.Text.Json.Nodes;
using System.Text.RegularExpressions;

namespace Kestry.Vellox.Tests;

/// <summary>
/// Checks what the guides mention within sentences: components, settings, and fields that a clip can animate, such as
/// "Light.Intensity".
/// </summary>
public sealed partial class GuideExamplesTests
{
    [GeneratedRegex("`(?<part>\\{\"type\": [^`\n]+\\})`|`\"(?<type>[A-Z]\\w+)\\.(?<field>[A-Z]\\w+)\"`")]
    private static partial Regex Parts { get; }

    /// <summary>Finds the objects in code blocks.</summary>
    /// <remarks>Leaves out code blocks that are whole files, which <see cref="GuideFiles"/> creates.</remarks>
    [GeneratedRegex("(?<!^`[^`\n]+/[^`\n]+`[^\n]*\n\n)```json\n(\\{\\s*\"name\": .+?)\n```", RegexOptions.Multiline | RegexOptions.Singleline)]
    private static partial Regex ObjectBlocks { get; }

    [Theory, InlineData("content/README.md"), InlineData("src/Vellox/README.md")]
    public void Components_settings_and_fields_in_the_guides_exist(string page)
    {
        using var content = new TestContent().IncludeGameContent();
        using var play = new Play().ExpectErrors();
        var parts = Parts.Matches(Read(page)).Select(ToPart).ToArray();
        for (int i = 0; i < parts.Length; i++)
        {
            bool isSettings = KnownTypes.Find((string)JsonNode.Parse(parts[i])!["type"]!, typeof(Asset)) is not null;
            content.Write($"lines/Lines/{i}{(isSettings ? ".asset.json" : ".template.json")}", isSettings ? parts[i] : $$"""{"name": "Line", "components": [{{parts[i]}}]}""");
            Resources.Load($"Lines/{i}", typeof(EngineObject));
        }
        Assert.NotEmpty(parts);
        // The models and images in the examples do not exist.
        Assert.DoesNotContain(play.LogLines, static line => !line.Contains("there is no"));

        static string ToPart(Match match)
        {
            if (match.Groups["part"] is { Success: true } part) return part.Value;
            return $$"""{"type": "{{match.Groups["type"]}}", "{{match.Groups["field"]}}": 1}""";
        }
    }

    [Theory, InlineData("content/README.md"), InlineData("src/Vellox/README.md")]
    public void Objects_in_the_code_blocks_of_the_guides_can_be_loaded(string page)
    {
        using var content = new TestContent().IncludeGameContent();
        using var play = new Play().ExpectErrors();
        var blocks = ObjectBlocks.Matches(Read(page)).Select(static match => match.Groups[1].Value).ToArray();
        for (int i = 0; i < blocks.Length; i++)
        {
            content.Write($"lines/Blocks/{i}.template.json", blocks[i]);
            Assert.NotNull(Resources.Load<SceneObject>($"Blocks/{i}"));
        }
        Assert.NotEmpty(blocks);
        // Other examples in the guide create these files.
        Assert.DoesNotContain(play.LogLines, static line => !line.Contains("there is no"));
    }

    private static string Read(string page, [CallerFilePath] string sourceFile = "") =>
        File.ReadAllText(Path.Combine(Path.GetDirectoryName(sourceFile)!, "../../..", page));
}
