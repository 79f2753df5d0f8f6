using System.Globalization;
using Kestry.Core;
using Kestry.Localization;

namespace Kestry.Settings;

/// <summary>What the speakers of a language call it.</summary>
public static class LanguageData
{
    private const string KeyPrefix = "LANGUAGE_NAME_";

    private static readonly Dictionary<string, string> s_endonymKeys = new()
    {
        ["en-GB"] = "LANGUAGE_EN_GB", ["en-US"] = "LANGUAGE_EN_US", ["es-419"] = "LANGUAGE_ES_LA", ["fr-FR"] = "LANGUAGE_FR_EU", ["fr-CA"] = "LANGUAGE_FR_CA",
        ["pt-BR"] = "LANGUAGE_NAME_PT", ["zh-Hans"] = "LANGUAGE_NAME_ZH", ["zh-Hant"] = "LANGUAGE_NAME_ZH_HANT"
    };

    static LanguageData()
    {
        foreach (var code in "af ar be bg ca cs da de el en es et eu fi fo fr he hi hr hu id is it ja ko lt lv ms nb nl pl pt ro ru sk sl sv th tr uk vi zh".Split(' '))
            s_endonymKeys[code] = KeyPrefix + code.ToUpperInvariant();
    }

    /// <summary>As the texts have it; where they lack it, as the computer knows it.</summary>
    /// <param name="isQualified">The region matters, too: another locale has the same language.</param>
    public static string? GetEndonym(Locale locale, bool isQualified)
    {
        ArgumentNullException.ThrowIfNull(locale);
        var tag = isQualified ? locale.ID : locale.Language.GetTag();
        if (string.IsNullOrEmpty(tag)) return null;
        if (s_endonymKeys.TryGetValue(tag, out var key) && CoreServices.Get<ILocalizationService>()?.GetText(key, null) is { Length: > 0 } name) return name;
        var culture = CultureInfo.GetCultureInfo(tag);
        return culture.TextInfo.ToTitleCase(culture.NativeName);
    }
}
