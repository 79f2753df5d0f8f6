using System.Globalization;
using Kestry.Core;
using Kestry.Localization;

namespace Kestry.Settings;

/// <summary>Provides the names of languages, each written in the language itself.</summary>
public static class LanguageData
{
    private const string KeyPrefix = "LANGUAGE_NAME_";

    /// <summary>Localization keys of those languages whose key can't be derived from their tag.</summary>
    private static readonly Dictionary<string, string> s_endonymKeys = new()
    {
        ["en-GB"] = "LANGUAGE_EN_GB", ["en-US"] = "LANGUAGE_EN_US", ["es-419"] = "LANGUAGE_ES_LA", ["fr-FR"] = "LANGUAGE_FR_EU", ["fr-CA"] = "LANGUAGE_FR_CA",
        ["pt-BR"] = "LANGUAGE_NAME_PT", ["zh-Hans"] = "LANGUAGE_NAME_ZH", ["zh-Hant"] = "LANGUAGE_NAME_ZH_HANT"
    };

    /// <summary>Returns the name of a language, written in that language.</summary>
    /// <remarks>If the string tables don't contain the name, .NET provides it.</remarks>
    /// <param name="isQualified">
    /// Whether the name has to include the region, because another locale has the same language.
    /// </param>
    public static string? GetEndonym(Locale locale, bool isQualified)
    {
        ArgumentNullException.ThrowIfNull(locale);
        var tag = isQualified ? locale.ID : locale.Language.GetTag();
        if (string.IsNullOrEmpty(tag)) return null;
        var key = s_endonymKeys.GetValueOrDefault(tag) ?? KeyPrefix + tag.ToUpperInvariant();
        if (CoreServices.Get<ILocalizationService>()?.GetText(key, null) is { Length: > 0 } name) return name;
        var culture = CultureInfo.GetCultureInfo(tag);
        return culture.TextInfo.ToTitleCase(culture.NativeName);
    }
}
