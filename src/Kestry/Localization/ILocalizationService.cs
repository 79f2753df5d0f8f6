namespace Kestry.Localization;

/// <summary>Provides texts, fonts and currency formats for the player's language.</summary>
public interface ILocalizationService
{
    /// <summary>Also raised when the same language is set again, because its texts may have changed.</summary>
    event Action<Locale>? LocaleUpdated;

    /// <summary>
    /// The current language. Null until one has been set. If an unsupported language is set, its first supported
    /// fallback is used instead.
    /// </summary>
    Locale? Locale { get; set; }
    Locale? DefaultLocale { get; }
    /// <summary>The language that the player has chosen.</summary>
    /// <remarks>It is saved for the next launch, and doesn't change the current language.</remarks>
    Locale? PreferredLocale { set; }
    IReadOnlyList<Locale?>? SupportedLocales { get; }
    /// <summary>The language of the operating system. Null if it is unknown.</summary>
    Locale? SystemLocale { get; }

    string? FormatCurrency(Locale locale, decimal value);
    /// <summary>The languages in which to search for a text or an asset, in this order.</summary>
    /// <remarks>The first one is the given language itself.</remarks>
    IReadOnlyList<Locale> GetFallbacks(Locale locale);
    /// <summary>Returns the font that replaces the given one in this language, or null if it is not replaced.</summary>
    LocalizedFont? GetFont(Locale locale, Font? font);
    string? GetText(string key, string? defaultValue);
    /// <summary>
    /// Returns the texts in the operating system's language, or in the default language if the app doesn't support it.
    /// </summary>
    /// <returns>Null if the app already uses this language.</returns>
    IReadOnlyDictionary<string, string>? LoadSystemTexts() => null;
}
