using System.Xml;
using System.Xml.Linq;

namespace Kestry.Localization;

/// <summary>Reads tables of "LocalizedString" elements from folders with names such as "PT_BR".</summary>
public sealed class XmlContentProvider : FileContentProvider
{
    /// <summary>
    /// Returns the name of the folder for a language. Some folder names are older than the language tags, and differ
    /// from them: "es-419" is in "ES_LA".
    /// </summary>
    public static string GetKestryLocaleID(Locale locale)
    {
        ArgumentNullException.ThrowIfNull(locale);
        var language = locale.Language.Alpha2;
        if (language == LanguageCodes.ISO6391.Alpha2.ZH && locale.Script.Alpha4 == ScriptCodes.ISO15924.Alpha4.HANS)
            return nameof(LanguageCodes.ISO6391.Alpha2.ZH);
        if (language == LanguageCodes.ISO6391.Alpha2.ES && locale.Region.Numeric == RegionCodes.Unm49.Numeric._419)
            return "ES_LA";
        return locale.ID.Replace('-', '_').ToUpperInvariant();
    }

    protected override string PathOf(Locale locale, string? fileName) =>
        $"XML/LocalizedStrings/{GetKestryLocaleID(locale)}/{fileName}";

    protected override IEnumerable<(string, string)> Read(string text, ContentFile file)
    {
        try
        {
            return [.. from entry in XDocument.Parse(text, LoadOptions.PreserveWhitespace).Descendants("LocalizedString")
                       let key = entry.Element("Key")?.Value
                       let value = entry.Element("Value")?.Value
                       where !string.IsNullOrEmpty(key) && value is not null
                       select (key, value.Replace("\\n", "\n"))];
        }
        catch (XmlException e)
        {
            throw new FormatException(e.Message, e);
        }
    }
}
