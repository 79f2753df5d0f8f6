using System.Globalization;
using System.Xml.Linq;

namespace Kestry.Flow;

/// <summary>How the flow graph writes its values. One that does not fit is an error that names the element.</summary>
internal static class FlowXml
{
    /// <summary>None when it is absent or empty.</summary>
    public static string? Text(this XElement element, string attribute)
    {
        element.Asked().Add(attribute);
        return element.Attribute(attribute)?.Value is { Length: > 0 } text ? text : null;
    }

    public static IEnumerable<XElement> All(this XElement element, string kind)
    {
        element.Asked().Add(Tag(kind));
        return element.Elements(kind);
    }

    public static string RequiredText(this XElement element, string attribute) => element.Text(attribute) ?? throw new FormatException($"{element} has no \"{attribute}\"");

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
        _ => Nothing(parameter)
    };

    private static object? Nothing(XElement parameter)
    {
        if (parameter.Value.Length > 0) Log.Error($"{parameter.Describe()}: it stays empty; its \"type\" must be string, bool, float or int");
        return null;
    }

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

    // ---- What nobody reads ----

    /// <summary>For a message: the file, and which element of it.</summary>
    public static string Describe(this XElement element) => $"{element.Document?.Root!.Annotation<ContentFile>()}: {element.Name} {element.Attribute("key")?.Value}".TrimEnd();

    /// <summary>Once all is built: with a "popUp" the screen would come, too, but in place of the other.</summary>
    public static void WarnAboutUnread(XElement root)
    {
        foreach (var element in root.DescendantsAndSelf())
            if (element.Annotation<HashSet<string>>() is { } asked) Spelling.WarnAboutUnread(element.Describe(), element.Given(), asked);
    }

    /// <summary>Its fault is told, and has kept the rest of it from being read.</summary>
    public static void MarkAsRead(XElement element)
    {
        foreach (var each in element.DescendantsAndSelf()) each.Asked().UnionWith(each.Given());
    }

    private static HashSet<string> Asked(this XElement element)
    {
        if (element.Annotation<HashSet<string>>() is not { } asked) element.AddAnnotation(asked = []);
        return asked;
    }

    private static IEnumerable<string> Given(this XElement element) =>
        element.Attributes().Select(static attribute => attribute.Name.LocalName).Concat(element.Elements().Select(static child => Tag(child.Name.LocalName)));

    private static string Tag(string kind) => $"<{kind}>";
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
        foreach (var parameter in element.All("parameter")) Add(parameter.RequiredText("key"), parameter.Value());
    }
}
