using System.Text;

namespace Kestry.Localization;

/// <summary>Converts Hindi texts for an old font, whose glyphs are arranged like the keys of a typewriter.</summary>
/// <remarks>
/// Not used by this app. Only the old font needs converted texts: all other fonts can display the original ones.
/// </remarks>
public sealed class HindiProcessor : ITextProcessor
{
    public const int Offset = 0xD000;                        // the first character of the font

    private const char ShortI = '\u093F', Nukta = '\u093C', Virama = '\u094D';
    private const char HeldOpenBrace = '\0', HeldCloseBrace = '\a';
    private const string Reph = "\u0930\u094D";
    private const string Marks =
        "\u093C\u093E\u093F\u0940\u0941\u0942\u0943\u0947\u0948\u094B\u094C\u0902:\u0901\u0945";

    private static readonly Language s_hindi = new(null, LanguageCodes.ISO6391.Alpha2.HI);
    private static readonly string s_openingQuote = Shift("^"), s_closingQuote = Shift("*");
    private static readonly string s_openingDoubleQuote = Shift("Þ"), s_closingDoubleQuote = Shift("ß");
    private static readonly string s_shortIGlyph = Shift("f"), s_rephGlyph = Shift("Z");

    /// <summary>Letters with a dot below.</summary>
    /// <remarks>Each one is split into the letter without the dot and the dot itself.</remarks>
    private static readonly (string Letter, string Parts)[] s_nukta =
    [
        ("\u0958", "\u0915\u093C"), ("\u0959", "\u0916\u093C"), ("\u095A", "\u0917\u093C"), ("\u095B", "\u091C\u093C"),
        ("\u095C", "\u0921\u093C"), ("\u095D", "\u0922\u093C"), ("\u0929", "\u0928\u093C"), ("\u095E", "\u092B\u093C"),
        ("\u095F", "\u092F\u093C"),
        ("\u0930\u093C", "\u0931")                          // the opposite: combines the two parts into one letter
    ];

    /// <summary>The replacements are applied in this order.</summary>
    /// <remarks>Most combinations of letters are replaced before the single letters that they contain.</remarks>
    private static readonly (string Text, string Glyphs)[] s_conversions =
    [
        ("‘", "^"), ("’", "*"), ("“", "Þ"), ("”", "ß"), ("(", "¼"), (")", "½"), ("{", "¿"), ("}", "À"), ("=", "¾"), ("।", "A"), ("?", "\\"),
        ("-", "&"), ("µ", "&"), ("॰", "Œ"), (", ", "]"), (".", "-"), ("् ", "~ "), ("०", "å"), ("१", "ƒ"), ("२", "„"), ("३", "…"), ("४", "†"),
        ("५", "‡"), ("६", "ˆ"), ("७", "‰"), ("८", "Š"), ("९", "‹"), ("x", "Û"), ("फ़्", "¶"), ("क़", "d"), ("ख़", "[k"), ("ग़", "x"), ("ज़्", "T"),
        ("ज़", "t"), ("ड़", "M+"), ("ढ़", "<+"), ("फ़", "Q"), ("य़", ";"), ("ऱ", "j"), ("ऩ", "u"), ("त्त्", "Ù"), ("त्त", "Ùk"), ("क्त", "Dr"),
        ("दृ", "–"), ("कृ", "—"), ("ह्न", "à"), ("ह्य", "á"), ("हृ", "â"), ("ह्म", "ã"), ("ह्र", "ºz"), ("ह्", "º"), ("द्द", "í"), ("क्ष्", "{"),
        ("क्ष", "{k"), ("त्र्", "«"), ("त्र", "="), ("ज्ञ", "K"), ("छ्य", "Nî"), ("ट्य", "Vî"), ("ठ्य", "Bî"), ("ड्य", "Mî"), ("ढ्य", "<î"),
        ("द्य", "|"), ("द्व", "}"), ("श्र", "J"), ("ट्र", "Vª"), ("ड्र", "Mª"), ("ढ्र", "<ªª"), ("छ्र", "Nª"), ("क्र", "Ø"), ("फ्र", "Ý"),
        ("द्र", "æ"), ("प्र", "ç"), ("ग्र", "xz"), ("रु", "#"), ("रू", ":"), ("्र", "z"), ("ओ", "vks"), ("औ", "vkS"), ("आ", "vk"), ("अ", "v"),
        ("ई", "bZ"), ("इ", "b"), ("उ", "m"), ("ऊ", "Å"), ("ऐ", ",s"), ("ए", ", "), ("ऋ", "_"), ("क्", "D"), ("क", "d"), ("क्क", "ô"), ("ख्", "["),
        ("ख", "[k"), ("ग्", "X"), ("ग", "x"), ("घ्", "?"), ("घ", "?k"), ("ङ", "³"), ("चै", "pkS"), ("च्", "P"), ("च", "p"), ("छ", "N"), ("ज्", "T"),
        ("ज", "t"), ("झ्", "÷"), ("झ", ">"), ("ञ", "¥"), ("ट्ट", "ê"), ("ट्ठ", "ë"), ("ट", "V"), ("ठ", "B"), ("ड्ड", "ì"), ("ड्ढ", "ï"), ("ड", "M"),
        ("ढ", "<"), ("ण्", "."), ("ण", ".k"), ("त्", "R"), ("त", "r"), ("थ्", "F"), ("थ", "Fk"), ("द्ध", ")"), ("द", "n"), ("ध्", "/"), ("ध", "/k"),
        ("न्", "U"), ("न", "u"), ("प्", "I"), ("प", "i"), ("फ्", "¶"), ("फ", "Q"), ("ब्", "C"), ("ब", "c"), ("भ्", "H"), ("भ", "Hk"), ("म्", "E"),
        ("म", "e"), ("य्", "¸"), ("य", ";"), ("र", "j"), ("ल्", "Y"), ("ल", "y"), ("ळ", "G"), ("व्", "O"), ("व", "o"), ("श्", "'"), ("श", "'k"),
        ("ष्", "\""), ("ष", "\"k"), ("स्", "L"), ("स", "l"), ("ह", "g"), ("ऑ", "v‚"), ("ॉ", "‚"), ("ो", "ks"), ("ौ", "kS"), ("ा", "k"), ("ी", "h"),
        ("ु", "q"), ("ू", "w"), ("ृ", "`"), ("े", "s"), ("ै", "S"), ("ं", "a"), ("ँ", "¡"), ("ः", "%"), ("ॅ", "W"), ("ऽ", "·"), ("् ", "~ "),
        ("्", "~")
    ];

    private static readonly string[] s_texts = [.. s_conversions.Select(static row => row.Text)];
    private static readonly string[] s_glyphs = [.. s_conversions.Select(static row => Shift(row.Glyphs))];

    public bool IsSupported(Locale locale)
    {
        ArgumentNullException.ThrowIfNull(locale);
        return s_hindi == locale.Language;
    }

    public string Process(string value)
    {
        value = ReplaceFormatSpecifiers(value);
        value = ReplaceQuotationMarks(value, "'", s_openingQuote, s_closingQuote);
        value = ReplaceQuotationMarks(value, "\"", s_openingDoubleQuote, s_closingDoubleQuote);
        foreach (var (letter, parts) in s_nukta) value = value.Replace(letter, parts, StringComparison.Ordinal);
        value = ReplaceChhotiEeKiMatra(value, s_shortIGlyph);
        value = ReplaceHalfR(value, s_rephGlyph);
        return RestoreFormatSpecifiers(Replace(value, s_texts, s_glyphs));
    }

    /// <summary>Reverses <see cref="Process"/>, but does not move letters back to their original positions.</summary>
    /// <remarks>
    /// A few glyphs stand for several texts. These glyphs are converted to the first text in the table.
    /// </remarks>
    public string Revert(string value)
    {
        value = Replace(ReplaceFormatSpecifiers(value), s_glyphs, s_texts);
        value = value.Replace(s_closingDoubleQuote, "\"").Replace(s_openingDoubleQuote, "\"");
        value = value.Replace(s_openingQuote, "'");
        return RestoreFormatSpecifiers(value.Replace("  ", ""));
    }

    // ---- Conversion steps ----

    /// <summary>
    /// Replaces the braces of placeholders such as "{0}", so that <see cref="Process"/> does not convert them to Hindi
    /// glyphs.
    /// </summary>
    public static string ReplaceFormatSpecifiers(string value)
    {
        ArgumentNullException.ThrowIfNull(value);
        return value.Replace('{', HeldOpenBrace).Replace('}', HeldCloseBrace);
    }

    public static string RestoreFormatSpecifiers(string value)
    {
        ArgumentNullException.ThrowIfNull(value);
        return value.Replace(HeldOpenBrace, '{').Replace(HeldCloseBrace, '}');
    }

    /// <summary>Replaces straight quotation marks alternately with opening and closing ones.</summary>
    public static string ReplaceQuotationMarks(
        string value, string quotationMark, string openingMark, string closingMark)
    {
        ArgumentNullException.ThrowIfNull(value);
        ArgumentNullException.ThrowIfNull(quotationMark);
        ArgumentNullException.ThrowIfNull(openingMark);
        ArgumentNullException.ThrowIfNull(closingMark);
        while (value.Contains(quotationMark, StringComparison.Ordinal))
        {
            value = ReplaceFirstOccurrence(value, quotationMark, openingMark);
            value = ReplaceFirstOccurrence(value, quotationMark, closingMark);
        }
        return value;
    }

    public static string Replace(string value, IReadOnlyList<string> oldValues, IReadOnlyList<string> newValues)
    {
        ArgumentNullException.ThrowIfNull(value);
        ArgumentNullException.ThrowIfNull(oldValues);
        ArgumentNullException.ThrowIfNull(newValues);
        if (oldValues.Count != newValues.Count)
            throw new ArgumentException("oldValues and newValues must be equal in length.");
        var text = new StringBuilder(value);
        for (int i = 0; i < oldValues.Count; i++) text.Replace(oldValues[i], newValues[i]);
        return text.ToString();
    }

    /// <summary>Moves the Hindi vowel sign for a short i.</summary>
    /// <remarks>In a text, it is stored after its consonants, but the font needs it before them.</remarks>
    public static string ReplaceChhotiEeKiMatra(string value, string replacement)
    {
        ArgumentNullException.ThrowIfNull(value);
        ArgumentNullException.ThrowIfNull(replacement);
        var text = new StringBuilder(value);
        for (int i = 1; i < text.Length; i++)
        {
            if (text[i] != ShortI) continue;
            int first = FindLetter(i - 1);
            while (first >= 2 && text[first - 1] == Virama) first = FindLetter(first - 2);
            text.Remove(i, 1).Insert(first, replacement);
            i += replacement.Length - 1;
        }
        return text.ToString();

        // The dot below a letter is a character of its own.
        int FindLetter(int end) => end > 0 && text[end] == Nukta ? end - 1 : end;
    }

    /// <summary>
    /// Moves each Hindi letter r that has no vowel of its own behind the next syllable, because the old font needs it
    /// there.
    /// </summary>
    public static string ReplaceHalfR(string value, string replacement)
    {
        ArgumentNullException.ThrowIfNull(value);
        ArgumentNullException.ThrowIfNull(replacement);
        for (int i = IndexOfReph(0); i > 0; i = IndexOfReph(i + 1))
        {
            int start = i + Reph.Length, end = start + 1;
            // At the end of a word, the letter is not moved.
            if (start == value.Length || char.IsWhiteSpace(value[start])) continue;
            while (end < value.Length && Marks.Contains(value[end])) end++;
            value = value[..i] + value[start..end] + replacement + value[end..];
        }
        return value;

        int IndexOfReph(int from) => value.IndexOf(Reph, from, StringComparison.Ordinal);
    }

    public static string ReplaceFirstOccurrence(string value, string oldValue, string newValue)
    {
        ArgumentNullException.ThrowIfNull(value);
        ArgumentNullException.ThrowIfNull(oldValue);
        ArgumentNullException.ThrowIfNull(newValue);
        int at = value.IndexOf(oldValue, StringComparison.Ordinal);
        return at < 0 ? value : value[..at] + newValue + value[(at + oldValue.Length)..];
    }

    public static char Shift(char value) => (char)(value + Offset);
    public static string Shift(string value)
    {
        ArgumentNullException.ThrowIfNull(value);
        return string.Concat(value.Select(Shift));
    }
    public static List<string> Shift(IEnumerable<string> values)
    {
        ArgumentNullException.ThrowIfNull(values);
        return [.. values.Select(Shift)];
    }
}
