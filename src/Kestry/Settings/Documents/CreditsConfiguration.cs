using System.Text;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Localization;
using Kestry.Serialization.Json;

namespace Kestry.Settings;

/// <summary>The credits. Lines that are localization keys are shown in the player's language.</summary>
public sealed class CreditsConfiguration : FilterableConfiguration
{
    private IReadOnlyList<CreditsNode> _nodes = [];
    private string _publisher = "";

    public override string Key => "Credits";

    /// <summary>
    /// The text of the credits: first the name and address of the publisher, if the configuration contains them, then
    /// each group of names under its title.
    /// </summary>
    public string Content
    {
        get
        {
            var text = new StringBuilder(_publisher.Length > 0 ? _publisher + "\n\n" : "");
            Parse(text, _nodes);
            return text.ToString();
        }
    }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        _publisher = document.Read("Publisher", _publisher) ?? "";
        if (document.Read<ArrayList>(Key, null) is { } nodes)
            _nodes = [.. nodes.OfType<Hashtable>().Select(static node => new CreditsNode(node))];
    }

    public static void Parse(StringBuilder builder, IReadOnlyList<CreditsNode> nodes)
    {
        foreach (var node in nodes)
        {
            if (node.Name.Length > 0)
            {
                builder.Append(Translate(node.Name)).Append('\n');
                if (node.Children.Count > 0) builder.Append('\n');
            }
            foreach (var entry in node.Entries) builder.Append(Translate(entry)).Append('\n');
            Parse(builder, node.Children);
            builder.Append('\n');
        }

        static string? Translate(string line) => CoreServices.Get<ILocalizationService>()?.GetText(line, line) ?? line;
    }
}

/// <summary>A group of the credits: a heading, the entries below it, and subgroups.</summary>
public sealed class CreditsNode(Hashtable table)
{
    public string Name { get; } = table["Name"] as string ?? "";
    public IReadOnlyList<CreditsNode> Children { get; } =
        [.. ListOf(table, nameof(Children)).OfType<Hashtable>().Select(static node => new CreditsNode(node))];
    public IReadOnlyList<string> Entries { get; } = [.. ListOf(table, nameof(Entries)).OfType<string>()];

    private static ArrayList ListOf(Hashtable table, string key) => table[key] as ArrayList ?? [];
}
