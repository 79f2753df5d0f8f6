using Kestry.Core;
using Kestry.Localization;

namespace Kestry.Video;

public static class LocalizationUtility
{
    /// <summary>
    /// Returns the codes of the player's language and its fallbacks, in order of preference. ISO 639-2 has two three-letter codes for some languages, such as
    /// "ger" and "deu" for German, so the list contains two codes for each language.
    /// </summary>
    public static List<string> GetFallbackLanguageIdentifiers() =>
        CoreServices.Get<ILocalizationService>() is { Locale: { } locale } service
            ? [.. service.GetFallbacks(locale).SelectMany(static fallback => (string[])[fallback.Language.Alpha3B.ToString(), fallback.Language.Alpha3T.ToString()])] : [];
}
