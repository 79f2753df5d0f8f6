using SkiaSharp;

namespace Engine;

/// <summary>
/// Letters of one family and weight. What it lacks comes from the system's fonts, so that every script can be read. A bolder cut is looked for
/// beside its file ("Name-Regular", "Name-Bold", "Name-ExtraBold"), and made up where there is none.
/// </summary>
public sealed class Font : Asset
{
    private static readonly string[] weights = ["Regular", "Bold", "ExtraBold"];

    private readonly Dictionary<(int Codepoint, FontStyle Style), FontFace> faces = [];
    private readonly FontFace?[] own = new FontFace?[4];
    private readonly SKTypeface typeface;
    private readonly string path;

    private int round;                                      // of the system's fonts

    private Font(SKTypeface typeface, string path) => (this.typeface, this.path) = (typeface, path);

    static Font() => Statics.Resetting += () => defaultFont = null;

    private static Font? defaultFont;

    /// <summary>The game's own letters. Without them the system's stand in.</summary>
    public static Font Default => defaultFont ??= Resources.Load<Font>("Fonts/Hopround-Bold") ?? FromSystem();

    /// <summary>The letters of all fonts lie in one texture.</summary>
    public Texture Texture => GlyphAtlas.Shared.Texture;

    /// <summary>
    /// What the texts are written in, such as "ja" or "zh-Hant": Chinese, Japanese and Korean share characters, but not their forms.
    /// </summary>
    public static string Language { get => SystemFonts.Language; set => SystemFonts.Language = value; }

    internal static SKTypeface Read(ContentFile file) =>
        SKTypeface.FromStream(new MemoryStream(file.ReadBytes())) ?? throw new InvalidDataException("is no font");

    internal static Font Make(SKTypeface read, ContentFile file) => new(read, file.Path);

    private static Font FromSystem()
    {
        Log.WarnOnce("there is no \"Fonts/Hopround-Bold\"; texts take a font of the system");
        return new Font(SKTypeface.Default, "");
    }

    /// <summary>The room that a character takes up in a line; false when no font has it.</summary>
    public bool Advance(char c, int size, FontStyle style, out float width)
    {
        var face = FaceFor(c, style);
        width = ShapedText.Of(c.ToString(), this, style, richText: false).Width * size;
        return face.Has(c);
    }

    /// <summary>The cut that draws a character: the own one, else one of the system's, else the own one with its empty box.</summary>
    internal FontFace FaceFor(int codepoint, FontStyle style)
    {
        if (round != SystemFonts.Version)
        {
            round = SystemFonts.Version;
            faces.Clear();
        }
        if (faces.TryGetValue((codepoint, style), out var known)) return known;
        var face = Own(style);
        if (!face.Has(codepoint)) face = SystemFonts.Find(codepoint, face.Typeface.FontWeight, style) ?? face;
        return faces[(codepoint, style)] = face;
    }

    internal FontFace Own(FontStyle style) => own[(int)style] ??= MakeCut(style);

    private FontFace MakeCut(FontStyle style)
    {
        var cut = style.HasFlag(FontStyle.Bold) ? Bolder() : null;
        var faked = cut is null ? style : style & ~FontStyle.Bold;
        return new FontFace(cut ?? typeface, faked);
    }

    private SKTypeface? Bolder()
    {
        int dash = path.LastIndexOf('-');
        int weight = dash < 0 ? -1 : Array.IndexOf(weights, path[(dash + 1)..]);
        return weight < 0 || weight + 1 >= weights.Length ? null : Resources.Load<Font>(path[..(dash + 1)] + weights[weight + 1])?.typeface;
    }
}
