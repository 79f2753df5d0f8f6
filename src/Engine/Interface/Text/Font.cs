using SkiaSharp;

namespace Engine;

/// <summary>
/// A font of one family and weight. Characters that it lacks are taken from system fonts, so that every script can be
/// displayed.
/// </summary>
/// <remarks>
/// To draw bold text, a font uses the next heavier font file in the same folder ("Name-Regular", "Name-Bold",
/// "Name-ExtraBold"). If there is none, it thickens its own glyphs.
/// </remarks>
public sealed class Font : Asset
{
    private static readonly string[] s_weights = ["Regular", "Bold", "ExtraBold"];
    private static Font? s_defaultFont;

    private readonly Dictionary<(int Codepoint, FontStyle Style), FontFace> _faces = [];
    private readonly FontFace?[] _ownFaces = new FontFace?[4];
    private readonly SKTypeface _typeface;
    private readonly string _path;

    private int _systemFontsVersion;

    private Font(SKTypeface typeface, string path) => (_typeface, _path) = (typeface, path);

    static Font() => Statics.Resetting += () => s_defaultFont = null;

    public static Font Default => s_defaultFont ??= Resources.Load<Font>("Fonts/Hopround-Bold") ?? FromSystem();

    /// <summary>The texture with the glyphs of all fonts.</summary>
    public Texture Texture => GlyphAtlas.Shared.Texture;

    /// <summary>The language of the displayed texts, such as "ja" or "zh-Hant".</summary>
    /// <remarks>
    /// Chinese, Japanese and Korean share characters, but write them differently. The language determines which font is
    /// used for them.
    /// </remarks>
    public static string Language { get => SystemFonts.Language; set => SystemFonts.Language = value; }

    internal static SKTypeface Read(ContentFile file) =>
        SKTypeface.FromStream(new MemoryStream(file.ReadBytes())) ?? throw new InvalidDataException("not a valid font file");

    internal static Font Make(SKTypeface read, ContentFile file) => new(read, file.Path);

    private static Font FromSystem()
    {
        Log.WarnOnce("font \"Fonts/Hopround-Bold\" not found; texts use a system font");
        return new Font(SKTypeface.Default, "");
    }

    /// <summary>Measures the width of a character in a line of text.</summary>
    /// <remarks>Returns false if no font has the character.</remarks>
    public bool Advance(char c, int size, FontStyle style, out float width)
    {
        var face = FaceFor(c, style);
        width = ShapedText.Of(c.ToString(), this, style, richText: false).Width * size;
        return face.Has(c);
    }

    /// <summary>Returns the face that draws a character.</summary>
    /// <remarks>It belongs to this font or, if this font lacks the character, to a system font.</remarks>
    internal FontFace FaceFor(int codepoint, FontStyle style)
    {
        if (_systemFontsVersion != SystemFonts.Version)
        {
            _systemFontsVersion = SystemFonts.Version;
            _faces.Clear();
        }
        if (_faces.TryGetValue((codepoint, style), out var cached)) return cached;
        var face = Own(style);
        // If no font has the character, this one draws an empty box.
        if (!face.Has(codepoint)) face = SystemFonts.Find(codepoint, face.Typeface.FontWeight, style) ?? face;
        return _faces[(codepoint, style)] = face;
    }

    internal FontFace Own(FontStyle style) => _ownFaces[(int)style] ??= CreateFace(style);

    private FontFace CreateFace(FontStyle style)
    {
        var bolder = style.HasFlag(FontStyle.Bold) ? FindBolder() : null;
        var faked = bolder is null ? style : style & ~FontStyle.Bold;
        return new FontFace(bolder ?? _typeface, faked);
    }

    private SKTypeface? FindBolder()
    {
        int dash = _path.LastIndexOf('-');
        int weight = dash < 0 ? -1 : Array.IndexOf(s_weights, _path[(dash + 1)..]);
        if (weight < 0 || weight + 1 >= s_weights.Length) return null;
        return Resources.Load<Font>(_path[..(dash + 1)] + s_weights[weight + 1])?._typeface;
    }
}
