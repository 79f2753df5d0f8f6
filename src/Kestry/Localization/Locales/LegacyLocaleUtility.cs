namespace Kestry.Localization;

/// <summary>
/// Converts the language IDs of earlier versions, which contain an underscore, to language tags. For example, "es_la"
/// becomes "es-419".
/// </summary>
/// <remarks>Not used by this app.</remarks>
public static class LegacyLocaleUtility
{
    public static string? GetProperLanguageString(string? oldLanguageId)
    {
        if (string.IsNullOrWhiteSpace(oldLanguageId)) return null;
        var id = oldLanguageId.ToLowerInvariant();
        if (id.Contains("es") && id.Contains("la")) return "es-419";
        if (id.Contains("zh")) return id.Contains("hans") ? "zh-Hans" : id.Contains("hant") ? "zh-Hant" : "zh";
        return id.Split('_') is [var language, var region, ..] ? $"{language}-{region.ToUpperInvariant()}" : id;
    }

    public static bool IsLegacyLanguageCode(string? language)
    {
        var first = language?.Split('_')[0];
        return Codes<LanguageCodes.ISO6391.Alpha2>.TryFind(first, out var code) && code.ToString() == first;
    }
}
