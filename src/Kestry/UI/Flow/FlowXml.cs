using System.Globalization;
using System.Xml.Linq;

namespace Kestry.Flow;

/// <summary>Reads values from the XML of the flow graph.</summary>
/// <remarks>An invalid value throws an exception that names the element.</remarks>
internal static class FlowXml
{
    /// <summary>Returns null if the attribute is missing or empty.</summary>
    public static string? Text(this XElement element, string attribute)
    {
        element.ReadNames().Add(attribute);
        return element.Attribute(attribute)?.Value is { Length: > 0 } text ? text : null;
    }

    public static IEnumerable<XElement> All(this XElement element, string kind)
    {
        element.ReadNames().Add(Tag(kind));
        return element.Elements(kind);
    }

    public static string RequiredText(this XElement element, string attribute) =>
        element.Text(attribute) ?? throw new FormatException($"{element} has no \"{attribute}\"");

    public static bool Flag(this XElement element, string attribute, bool defaultValue)
    {
        if (element.Text(attribute) is not { } text) return defaultValue;
        return bool.TryParse(text, out bool flag) ? flag : throw InvalidValue(element, attribute, text);
    }

    public static float Number(this XElement element, string attribute, float defaultValue)
    {
        if (element.Text(attribute) is not { } text) return defaultValue;
        return TryNumber(text, out float number) ? number : throw InvalidValue(element, attribute, text);
    }

    public static object? Value(this XElement parameter)
    {
        var text = parameter.Value;
        var type = parameter.Text("type");
        return type switch
        {
            "string" => text,
            "bool" when bool.TryParse(text, out bool flag) => flag,
            "float" when TryNumber(text, out float number) => number,
            "int" when int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out int whole) => whole,
            "bool" or "float" or "int" => throw InvalidValue(parameter, type, text),
            _ => IgnoreUntypedValue(parameter)
        };
    }

    private static object? IgnoreUntypedValue(XElement parameter)
    {
        if (parameter.Value.Length > 0)
            Log.Error($"{parameter.Describe()}: the value is ignored; \"type\" must be string, bool, float or int");
        return null;
    }

    /// <summary>Accepts a comma only if it separates thousands, as in "1,500".</summary>
    /// <remarks>Otherwise, the mistake "1,5" would be read as fifteen.</remarks>
    private static bool TryNumber(string text, out float number)
    {
        const NumberStyles Styles = NumberStyles.Float | NumberStyles.AllowThousands;
        return float.TryParse(text, Styles, CultureInfo.InvariantCulture, out number) && HasValidThousands(text.Trim());
    }

    private static bool HasValidThousands(string text)
    {
        if (!text.Contains(',')) return true;
        var groups = text.TrimStart('+', '-').Split('.', 'e', 'E')[0].Split(',');
        return groups[0].Length is > 0 and <= 3 && groups.Skip(1).All(static group => group.Length == 3);
    }

    private static FormatException InvalidValue(XElement element, string what, string text) =>
        new($"\"{text}\" is not a valid value for \"{what}\" in {element}");

    // ---- Unread attributes and elements ----

    /// <summary>Returns the file and the element's name and key, for log messages.</summary>
    public static string Describe(this XElement element)
    {
        var file = element.Document?.Root!.Annotation<ContentFile>();
        return $"{file}: {element.Name} {element.Attribute("key")?.Value}".TrimEnd();
    }

    /// <summary>
    /// Warns about names that were never read, because they are probably misspelled. Call this when the whole flow
    /// graph has been read.
    /// </summary>
    /// <remarks>
    /// Misspelled names are easy to miss: an action with "popUp" instead of "popup" would still work, but replace the
    /// current view instead of covering it.
    /// </remarks>
    public static void WarnAboutUnread(XElement root)
    {
        foreach (var element in root.DescendantsAndSelf())
            if (element.Annotation<HashSet<string>>() is { } readNames)
                Spelling.WarnAboutUnread(element.Describe(), element.PresentNames(), readNames);
    }

    /// <summary>
    /// Call this after logging an error about an element, so that there are no further warnings about the parts that
    /// could not be read.
    /// </summary>
    public static void MarkAsRead(XElement element)
    {
        foreach (var descendant in element.DescendantsAndSelf())
            descendant.ReadNames().UnionWith(descendant.PresentNames());
    }

    private static HashSet<string> ReadNames(this XElement element)
    {
        if (element.Annotation<HashSet<string>>() is not { } readNames) element.AddAnnotation(readNames = []);
        return readNames;
    }

    private static IEnumerable<string> PresentNames(this XElement element) =>
        element.Attributes()
            .Select(static attribute => attribute.Name.LocalName)
            .Concat(element.Elements().Select(static child => Tag(child.Name.LocalName)));

    private static string Tag(string kind) => $"<{kind}>";
}

/// <summary>The parameters of an action or a view. If a key is given twice, the first value is used.</summary>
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
