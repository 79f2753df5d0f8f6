using System.Runtime.CompilerServices;
using System.Text.Json.Nodes;
using System.Text.RegularExpressions;

namespace Kestry.Vellox.Tests;

/// <summary>What the guides write in the middle of a sentence: a component, settings, or a number that a clip moves, such as "Light.Intensity".</summary>
public sealed partial class GuideLinesTests
{
    [GeneratedRegex("`(?<part>\\{\"type\": [^`\n]+\\})`|`\"(?<type>[A-Z]\\w+)\\.(?<field>[A-Z]\\w+)\"`")]
    private static partial Regex Parts { get; }

    [Theory, InlineData("content/README.md"), InlineData("src/Vellox/README.md")]
    public void Whatever_part_a_guide_names_is_there(string page)
    {
        using var content = new TestContent().IncludeGameContent();
        using var play = new Play().ExpectErrors();
        var parts = Parts.Matches(Read(page)).Select(static found => found.Groups["part"] is { Success: true } part ? part.Value
            : $$"""{"type": "{{found.Groups["type"]}}", "{{found.Groups["field"]}}": 1}""").ToArray();
        for (int i = 0; i < parts.Length; i++)
        {
            bool isSettings = KnownTypes.Find((string)JsonNode.Parse(parts[i])!["type"]!, typeof(Asset)) is not null;
            content.Write($"lines/Lines/{i}{(isSettings ? ".asset.json" : ".template.json")}", isSettings ? parts[i] : $$"""{"name": "Line", "components": [{{parts[i]}}]}""");
            Resources.Load($"Lines/{i}", typeof(EngineObject));
        }
        Assert.NotEmpty(parts);
        Assert.DoesNotContain(play.LogLines, static line => !line.Contains("there is no"));       // models and pictures are the reader's own
    }

    private static string Read(string page, [CallerFilePath] string here = "") => File.ReadAllText(Path.Combine(Path.GetDirectoryName(here)!, "../../..", page));
}
