using HarfBuzzSharp;
using SkiaSharp;

namespace Engine;

/// <summary>Finds fonts of the operating system for characters that the game's font lacks.</summary>
internal static class SystemFonts
{
    // The weight of a font may be this much lower than that of the text; a lighter font is thickened.
    private const int MaxWeightDifference = 100;

    private static readonly Dictionary<string, FontFace> s_byName = [];
    private static readonly Dictionary<(Script Script, int Weight, FontStyle Style), FontFace> s_byScript = [];

    static SystemFonts() => Statics.Resetting += () => Language = "en";

    public static string Language
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            s_byScript.Clear();
            ShapedText.Forget();
            Version++;
            GlyphAtlas.Shared.InvalidateGlyphs();
        }
    } = "en";

    /// <summary>
    /// Increases when the <see cref="Language"/> changes. Fonts have to be searched again then, because some characters
    /// look different in each language.
    /// </summary>
    public static int Version { get; private set; }

    /// <param name="weight">The weight of the surrounding text: 400 is regular, 700 is bold.</param>
    public static FontFace? Find(int codepoint, int weight, FontStyle style)
    {
        // Querying the system takes 0.4 ms. So first try the last font that was found for the same script, because it
        // has most of the characters.
        var script = UnicodeFunctions.Default.GetScript((uint)codepoint);
        if (s_byScript.TryGetValue((script, weight, style), out var cached) && cached.Has(codepoint)) return cached;
        if (QuerySystem(codepoint, weight, style) is { } found && found.Has(codepoint))
            return s_byScript[(script, weight, style)] = found;
        Log.WarnOnce($"no installed font has all characters of the script \"{script}\"; missing characters are drawn as boxes");
        return null;
    }

    private static FontFace? QuerySystem(int codepoint, int weight, FontStyle style)
    {
        var wanted = new SKFontStyle(weight, (int)SKFontStyleWidth.Normal, SKFontStyleSlant.Upright);
        var typeface = SKFontManager.Default.MatchCharacter(null, wanted, [LanguageTag(codepoint)], codepoint);
        if (typeface is null || typeface.FamilyName.Length == 0) return null;
        // Thicken the font if it is visibly lighter than the text beside it. The system may have no font for this
        // character that is heavy enough.
        bool isTooThin = typeface.FontWeight < (style.HasFlag(FontStyle.Bold) ? weight : weight - MaxWeightDifference);
        var faked = style & FontStyle.Italic | (isTooThin ? FontStyle.Bold : FontStyle.Normal);
        var name = $"{typeface.FamilyName} {typeface.FontWeight} {faked}";
        if (!s_byName.TryGetValue(name, out var face)) s_byName[name] = face = new FontFace(typeface, faked);
        return face;
    }

    /// <summary>Returns the language code for a font search.</summary>
    private static string LanguageTag(int codepoint) =>
        codepoint is >= 0x1F000 and < 0x1FB00 ? "und-Zsye"      // the only language code that finds emoji in colour
        : !Language.StartsWith("zh", StringComparison.Ordinal) ? Language
        // Chinese needs a region: "zh-Hans" would find a font with the Japanese forms of the characters.
        : Language.Contains("Hant") || Language.Contains("TW") || Language.Contains("HK") ? "zh-TW" : "zh-CN";
}
