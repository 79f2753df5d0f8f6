namespace Kestry.Localization;

/// <summary>Texts, fonts and amounts of money in the player's language.</summary>
public interface ILocalizationService
{
    /// <summary>Also when the same language was set again: its texts may be others.</summary>
    event Action<Locale>? LocaleUpdated;

    /// <summary>Null until the first one is known. One without texts is replaced by the nearest that has some.</summary>
    Locale? Locale { get; set; }
    Locale? DefaultLocale { get; }
    /// <summary>What the player chose, for the next starts. It changes nothing now.</summary>
    Locale? PreferredLocale { set; }
    IReadOnlyList<Locale?>? SupportedLocales { get; }
    /// <summary>The computer's own.</summary>
    Locale? SystemLocale { get; }

    string? FormatCurrency(Locale locale, decimal value);
    /// <summary>Where to look for what a language lacks, itself first.</summary>
    IReadOnlyList<Locale> GetFallbacks(Locale locale);
    /// <summary>What stands in for a font in that language; null when it can stay.</summary>
    LocalizedFont? GetFont(Locale locale, Font? font);
    string? GetText(string key, string? defaultValue);
}
