using Kestry.Core;
using Kestry.Localization;

namespace Kestry.Video;

public static class LocalizationUtility
{
    /// <summary>Returns the player's language and its fallbacks in order of preference, each with both of its three-letter codes.</summary>
    public static List<string> GetFallbackLanguageIdentifiers() =>
        CoreServices.Get<ILocalizationService>() is { Locale: { } locale } service
            ? [.. service.GetFallbacks(locale).SelectMany(static fallback => (string[])[fallback.Language.Alpha3B.ToString(), fallback.Language.Alpha3T.ToString()])] : [];
}
