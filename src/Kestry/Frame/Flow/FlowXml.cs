using System.Globalization;
using System.Xml.Linq;

namespace Kestry.Flow;

/// <summary>How the flow graph writes its values. One that does not fit is an error that names the element.</summary>
internal static class FlowXml
{
    private const string Root = "flow";

    private static readonly Dictionary<string, string[]> s_attributes = new()
    {
        [Root] = ["clearActionQueue", "loadingDepth", "overlayDepth", "popupDepth", "popupDepthOffset", "overlayOffset"],
        ["view"] = ["key", "name", "base", "defaultAction", "exitsOnBack", "contextName", "trackTelemetry", "clearActionQueue", "overlayOffset"],
        ["action"] = ["key", "view", "loading", "popup", "reload", "reposition", "overlay", "queue", "unstackAllPopup", "unstackPreviousPopup"],
        ["parameter"] = ["key", "type"]
    };

    /// <summary>Tells of all that nobody reads: with a "popUp" the screen would come, too, but in place of the other.</summary>
    public static void TellSlips(XElement root, ContentFile file)
    {
        foreach (var element in root.DescendantsAndSelf())
        {
            var kind = element == root ? Root : element.Name.LocalName;
            if (!s_attributes.TryGetValue(kind, out var known)) Log.Error($"{file}: nobody reads <{kind}>{Spelling.Hint(kind, s_attributes.Keys)}");
            else foreach (var name in element.Attributes().Select(static attribute => attribute.Name.LocalName).Except(known))
                Log.Error($"{file}: {kind} {element.Text("key")}: nobody reads \"{name}\"{Spelling.Hint(name, known)}");
            if (kind == "parameter" && element.Value.Length > 0 && element.Text("type") is not ("string" or "bool" or "float" or "int"))
                Log.Error($"{file}: parameter {element.Text("key")}: it stays empty; its \"type\" must be string, bool, float or int");
        }
    }

    /// <summary>None when it is absent or empty.</summary>
    public static string? Text(this XElement element, string attribute) => element.Attribute(attribute)?.Value is { Length: > 0 } text ? text : null;

    public static string NeededText(this XElement element, string attribute) => element.Text(attribute) ?? throw new FormatException($"{element} has no \"{attribute}\"");

    public static bool Flag(this XElement element, string attribute, bool otherwise) =>
        element.Text(attribute) is { } text ? bool.TryParse(text, out bool flag) ? flag : throw Wrong(element, attribute, text) : otherwise;

    public static float Number(this XElement element, string attribute, float otherwise) =>
        element.Text(attribute) is { } text ? TryNumber(text, out float number) ? number : throw Wrong(element, attribute, text) : otherwise;

    public static object? Value(this XElement parameter) => parameter.Text("type") switch
    {
        "string" => parameter.Value,
        "bool" => bool.TryParse(parameter.Value, out bool flag) ? flag : throw Wrong(parameter, "bool", parameter.Value),
        "float" => TryNumber(parameter.Value, out float number) ? number : throw Wrong(parameter, "float", parameter.Value),
        "int" => int.TryParse(parameter.Value, NumberStyles.Integer, CultureInfo.InvariantCulture, out int whole) ? whole : throw Wrong(parameter, "int", parameter.Value),
        _ => null
    };

    /// <summary>Commas part thousands only: "1,5" is a mistake that would else be read as fifteen.</summary>
    private static bool TryNumber(string text, out float number) =>
        float.TryParse(text, NumberStyles.Float | NumberStyles.AllowThousands, CultureInfo.InvariantCulture, out number) && PartsThousands(text.Trim());

    private static bool PartsThousands(string text)
    {
        if (!text.Contains(',')) return true;
        var groups = text.TrimStart('+', '-').Split('.', 'e', 'E')[0].Split(',');
        return groups[0].Length is > 0 and <= 3 && groups.Skip(1).All(static group => group.Length == 3);
    }

    private static FormatException Wrong(XElement element, string what, string text) => new($"\"{text}\" is no value for \"{what}\" in {element}");
}

/// <summary>The parameters of an action or a view. The first value of a key stays.</summary>
internal sealed class FlowParameters(string kind, string? owner)
{
    public Dictionary<string, object?> Table { get; } = [];

    public void Add(string key, object? value)
    {
        if (!Table.TryAdd(key, value)) Log.Info($"A parameter with the key {key} already exists in the {kind} {owner}");
    }

    public void Add(XElement element)
    {
        foreach (var parameter in element.Elements("parameter")) Add(parameter.NeededText("key"), parameter.Value());
    }
}
