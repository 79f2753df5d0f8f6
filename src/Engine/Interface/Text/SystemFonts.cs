using HarfBuzzSharp;
using SkiaSharp;

namespace Engine;

/// <summary>What the machine has for scripts that the game's letters do not cover.</summary>
internal static class SystemFonts
{
    private const int Unnoticed = 100;                       // by which letters may be lighter than those beside them

    private static readonly Dictionary<string, FontFace> byName = [];
    private static readonly Dictionary<(Script Script, int Weight, FontStyle Style), FontFace> byScript = [];

    static SystemFonts() => Statics.Resetting += () => Language = "en";

    public static string Language
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            byScript.Clear();
            ShapedText.Forget();
            Version++;
            GlyphAtlas.Shared.InvalidateGlyphs();
        }
    } = "en";

    /// <summary>Counts the changes of language: what was found before may have other forms now.</summary>
    public static int Version { get; private set; }

    /// <param name="weight">Of the letters beside it: 400 is regular, 700 bold.</param>
    public static FontFace? Find(int codepoint, int weight, FontStyle style)
    {
        // Asking the system takes 0.4 ms: most characters are in the font that the last one of their script came from.
        var script = UnicodeFunctions.Default.GetScript((uint)codepoint);
        if (byScript.TryGetValue((script, weight, style), out var known) && known.Has(codepoint)) return known;
        if (Ask(codepoint, weight, style) is { } found && found.Has(codepoint)) return byScript[(script, weight, style)] = found;
        Log.WarnOnce($"no font has all letters of the script \"{script}\"; boxes stand in their place");
        return null;
    }

    private static FontFace? Ask(int codepoint, int weight, FontStyle style)
    {
        var wanted = new SKFontStyle(weight, (int)SKFontStyleWidth.Normal, SKFontStyleSlant.Upright);
        var typeface = SKFontManager.Default.MatchCharacter(null, wanted, [LanguageTag(codepoint)], codepoint);
        if (typeface is null || typeface.FamilyName.Length == 0) return null;
        // Few have a cut beyond bold, by which a word would stand out, and some machines have none but the regular one.
        bool isTooThin = typeface.FontWeight < (style.HasFlag(FontStyle.Bold) ? weight : weight - Unnoticed);
        var faked = style & FontStyle.Italic | (isTooThin ? FontStyle.Bold : FontStyle.Normal);
        var name = $"{typeface.FamilyName} {typeface.FontWeight} {faked}";
        if (!byName.TryGetValue(name, out var face)) byName[name] = face = new FontFace(typeface, faked);
        return face;
    }

    /// <summary>"zh-Hans" would give Japanese forms, and only "und-Zsye" gives emoji in colour.</summary>
    private static string LanguageTag(int codepoint) =>
        codepoint is >= 0x1F000 and < 0x1FB00 ? "und-Zsye"
        : !Language.StartsWith("zh", StringComparison.Ordinal) ? Language
        : Language.Contains("Hant") || Language.Contains("TW") || Language.Contains("HK") ? "zh-TW" : "zh-CN";
}
