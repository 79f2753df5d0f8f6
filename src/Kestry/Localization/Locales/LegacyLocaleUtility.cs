namespace Kestry.Localization;

/// <summary>Earlier versions named languages with "_", such as "es_la".</summary>
/// <remarks>Nobody in this program uses it.</remarks>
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

    public static bool IsLegacyLanguageCode(string? language) =>
        language?.Split('_')[0] is { } first && Codes<LanguageCodes.ISO6391.Alpha2>.TryFind(first, out var code) && code.ToString() == first;
}
