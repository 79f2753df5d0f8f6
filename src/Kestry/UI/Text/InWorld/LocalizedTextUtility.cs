using System.Globalization;
using System.Text;
using Kestry.Core;
using Kestry.Localization;

namespace Kestry.UI.Components.Text;

/// <summary>Breaks texts into lines, and returns texts in the player's language.</summary>
public static class LocalizedTextUtility
{
    public const string Space = " ", ZeroWidthSpace = "\u200B";

    public static readonly IReadOnlyList<string> LanguagesThatDontUseSpaces = ["zh", "zh-Hant"];

    public static string? GetLocalizedText(string key, string? defaultValue) =>
        key.Length > 0 ? KUIText.GetLocalizedText(key, defaultValue) : defaultValue;

    /// <summary>Keeps the line breaks of the text, and splits lines that are too long.</summary>
    public static string FormatMultiline(string text, float lineWidth, Func<string, float> widthCalculator)
    {
        Check(text, lineWidth, widthCalculator);
        var paragraphs = text.Split('\n').Select(paragraph => SplitLines(paragraph, lineWidth, widthCalculator));
        return string.Join('\n', paragraphs.Select(JoinLines));
    }

    public static string JoinLines(IEnumerable<string> lines)
    {
        ArgumentNullException.ThrowIfNull(lines);
        return string.Join('\n', lines).Trim();
    }

    public static List<string> SplitLines(string text, float lineWidth, Func<string, float> widthCalculator)
    {
        Check(text, lineWidth, widthCalculator);
        var locale = CoreServices.Get<ILocalizationService>()?.Locale;
        bool usesSpaces = locale is null || !LanguagesThatDontUseSpaces.Contains(locale.ID);
        var separator = usesSpaces ? Space : "";
        var lines = new List<string>();
        var line = new StringBuilder();
        float width = 0;
        foreach (var piece in text.Split(' ', '\u200B'))
            foreach (var word in SplitWord(piece.Trim(), separator)) Add(word);
        Close();
        return lines;

        void Add(string word)
        {
            float wordWidth = widthCalculator(word);
            width += wordWidth;
            if (width >= lineWidth && line.Length > 0)
            {
                // Keep closing punctuation on the line of the word before it.
                if (IsClosingPunctuation(word[0]))
                {
                    while (line[^1] == ' ') line.Length--;
                    line.Append(word[0]);
                    word = word[1..].TrimStart();
                    wordWidth = word.Length == 0 ? 0 : widthCalculator(word);
                }
                Close();
                width = wordWidth;
            }
            line.Append(word);
        }

        void Close()
        {
            if (line.ToString().Trim() is { Length: > 0 } closed) lines.Add(closed);
            line.Clear();
        }
    }

    /// <summary>Splits a piece of text wherever a line break is allowed.</summary>
    /// <remarks>The separator is added once, after the last part of the piece.</remarks>
    private static IEnumerable<string> SplitWord(string piece, string separator)
    {
        if (piece.Length == 0) yield break;
        int start = 0;
        // Only scripts without spaces, such as Chinese, allow line breaks within a piece. Any other piece is a single
        // word.
        if (piece.Any(static c => c >= '\u2E80'))
        {
            var breaks = LineBreaks.Find(piece);
            for (int i = 1; i < piece.Length; i++)
                if (breaks[i] == LineBreak.May)
                {
                    yield return piece[start..i];
                    start = i;
                }
        }
        yield return piece[start..] + separator;
    }

    private static bool IsClosingPunctuation(char c) =>
        ".,;:!?…、。，．！？：；".Contains(c)
        || char.GetUnicodeCategory(c) is UnicodeCategory.ClosePunctuation or UnicodeCategory.FinalQuotePunctuation;

    private static void Check(string text, float lineWidth, Func<string, float> widthCalculator)
    {
        ArgumentNullException.ThrowIfNull(text);
        ArgumentNullException.ThrowIfNull(widthCalculator);
        ArgumentOutOfRangeException.ThrowIfNegative(lineWidth);
    }
}
