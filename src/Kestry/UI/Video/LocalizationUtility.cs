using Kestry.Core;
using Kestry.Localization;

namespace Kestry.Video;

public static class LocalizationUtility
{
    /// <summary>
    /// Returns the three-letter codes of the player's language and its fallbacks, in order of preference.
    /// </summary>
    /// <remarks>
    /// There are two codes for each language, because ISO 639-2 defines different ones for some of them, such as "ger"
    /// and "deu" for German.
    /// </remarks>
    public static List<string> GetFallbackLanguageIdentifiers()
    {
        var identifiers = new List<string>();
        if (CoreServices.Get<ILocalizationService>() is not { Locale: { } locale } service) return identifiers;
        foreach (var fallback in service.GetFallbacks(locale))
        {
            identifiers.Add(fallback.Language.Alpha3B.ToString());
            identifiers.Add(fallback.Language.Alpha3T.ToString());
        }
        return identifiers;
    }
}
