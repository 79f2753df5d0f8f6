using Kestry.Core;
using Kestry.Localization;

namespace Kestry.Video;

public static class LocalizationUtility
{
    /// <summary>In which languages a film may speak to this player, the best first: each by both of its codes of three letters.</summary>
    public static List<string> GetFallbackLanguageIdentifiers() =>
        CoreServices.Get<ILocalizationService>() is { Locale: { } locale } service
            ? [.. service.GetFallbacks(locale).SelectMany(static fallback => (string[])[fallback.Language.Alpha3B.ToString(), fallback.Language.Alpha3T.ToString()])] : [];
}
