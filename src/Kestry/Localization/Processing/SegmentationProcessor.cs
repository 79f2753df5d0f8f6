namespace Kestry.Localization;

/// <summary>
/// Allows line breaks between words in Chinese, Japanese, Korean and Thai. The texts mark these positions with "␠",
/// because they have no spaces there.
/// </summary>
public sealed class SegmentationProcessor : ITextProcessor
{
    private const char WordBoundary = '\u2420', ZeroWidthSpace = '\u200B';

    private static readonly Language[] s_languages =
    [
        new(null, LanguageCodes.ISO6391.Alpha2.JA), new(null, LanguageCodes.ISO6391.Alpha2.KO), new(null, LanguageCodes.ISO6391.Alpha2.TH), new(null, LanguageCodes.ISO6391.Alpha2.ZH)
    ];

    public bool IsSupported(Locale locale)
    {
        ArgumentNullException.ThrowIfNull(locale);
        return Array.Exists(s_languages, language => language == locale.Language);
    }

    public string Process(string value) =>
        string.IsNullOrEmpty(value) ? value : value.Replace(WordBoundary, ZeroWidthSpace);
}
