using System.Globalization;
using System.Text;
using HarfBuzzSharp;

namespace Engine;

/// <summary>A positioned glyph of a text, measured in em. The y axis points up.</summary>
/// <param name="At">Index of the glyph's character in the text without tags.</param>
internal readonly record struct ShapedGlyph(
    FontFace Face, ushort Id, int At, float Advance, float X, float Y, Color32? Color);

/// <summary>One line of a wrapped text.</summary>
/// <remarks><paramref name="EndGlyph"/> is the index of the first glyph after the line.</remarks>
/// <param name="FirstCharacter">Index in the source text, so the characters of tags are counted, too.</param>
/// <param name="Width">In em, without the spaces at the end.</param>
internal readonly record struct TextLine(int FirstGlyph, int EndGlyph, int FirstCharacter, float Width);

/// <summary>
/// A text that was converted to glyphs. The conversion is the slow part of displaying a text. Its result is the same
/// for all font sizes and widths, so it is cached.
/// </summary>
internal sealed class ShapedText
{
    private const int MaxCached = 1000;

    private readonly record struct Key(string Text, Font Font, FontStyle Style, bool RichText);

    private static readonly Dictionary<Key, ShapedText> s_cache = [];
    private static readonly HarfBuzzSharp.Buffer s_run = new();

    private readonly string _text;
    private readonly List<Mark> _marks = [];
    private readonly List<int> _sourceIndices = [];
    private readonly List<ShapedGlyph> _glyphs = [];
    private readonly LineBreak[] _breaks;

    static ShapedText() => Statics.Resetting += Forget;

    private ShapedText(string source, Font font, FontStyle style, bool richText)
    {
        if (richText && source.Contains('<')) _text = Markup.Read(source, style, _marks, _sourceIndices);
        else
        {
            _text = source;
            _marks.Add(new Mark(style, null));
        }
        _breaks = LineBreaks.Find(_text);
        Ascent = font.Own(style).Ascent;
        Descent = font.Own(style).Descent;
        ShapeRuns(font);
    }

    /// <summary>Distances from the baseline to the top and to the bottom of a line, in em.</summary>
    public float Ascent { get; private set; }
    public float Descent { get; private set; }
    /// <summary>Width of all glyphs in a single line, in em, including spaces at the end.</summary>
    public float Width { get; private set; }
    public IReadOnlyList<ShapedGlyph> Glyphs => _glyphs;

    public static ShapedText Of(string text, Font font, FontStyle style, bool richText)
    {
        var key = new Key(text, font, style, richText);
        if (s_cache.TryGetValue(key, out var cached)) return cached;
        if (s_cache.Count >= MaxCached) s_cache.Clear();
        return s_cache[key] = new ShapedText(text, font, style, richText);
    }

    public static void Forget() => s_cache.Clear();

    private Mark MarkAt(int at) => _marks[Math.Min(at, _marks.Count - 1)];

    /// <summary>
    /// Converts the index of a character in the plain text to its index in the source text, which contains the tags.
    /// </summary>
    public int SourceIndexOf(int at) =>
        _sourceIndices.Count == 0 ? at : at < _sourceIndices.Count ? _sourceIndices[at] : _sourceIndices[^1] + 1;

    // ---- Shaping ----

    /// <summary>Splits the text into runs and shapes each of them.</summary>
    /// <remarks>A run has a single font face, style and script, and ends at each line break.</remarks>
    private void ShapeRuns(Font font)
    {
        FontFace? face = null;
        var mark = default(Mark);
        var script = Script.Common;
        int start = 0;
        for (int i = 0, length; i < _text.Length; i += length)
        {
            Rune rune;
            Script runeScript;
            if (_text[i] < 128 && (i + 1 == _text.Length || _text[i + 1] < 128))    // a fast path for ASCII characters
            {
                (rune, length) = (new Rune(_text[i]), 1);
                runeScript = char.IsAsciiLetter(_text[i]) ? Script.Latin : Script.Common;
            }
            else
            {
                length = StringInfo.GetNextTextElementLength(_text, i);
                Rune.DecodeFromUtf16(_text.AsSpan(i), out rune, out _);
                runeScript = UnicodeFunctions.Default.GetScript((uint)rune.Value);
            }
            // Characters that all scripts share, such as combining marks and joiners, continue the script of the text
            // before them.
            bool isShared = runeScript == Script.Common || runeScript == Script.Inherited;
            bool keepsFace = face is not null && mark == MarkAt(i) && TakesFace(rune, face, isShared);
            var newFace = keepsFace ? face : font.FaceFor(rune.Value < ' ' ? ' ' : rune.Value, MarkAt(i).Style);
            bool isNewScript = !isShared && script != Script.Common && runeScript != script;
            if (face is not null && (newFace != face || mark != MarkAt(i) || isNewScript || _text[i - 1] == '\n'))
            {
                Shape(face, mark, start, i);
                start = i;
                script = Script.Common;
            }
            if (!isShared) script = runeScript;
            face = newFace;
            mark = MarkAt(i);
        }
        if (face is not null) Shape(face, mark, start, _text.Length);
    }

    /// <summary>Returns whether a character takes the face of the text before it.</summary>
    /// <remarks>For all others, the font chooses a face.</remarks>
    private static bool TakesFace(Rune rune, FontFace face, bool isShared)
    {
        if (rune.Value < ' ') return true;
        return rune.Value > 127 && isShared && (IsInvisible(rune) || face.Has(rune.Value));
    }

    private static bool IsInvisible(Rune rune) =>
        rune.Value is 0x200B or 0x200C or 0x200D or 0x2060 or 0xFEFF or >= 0xFE00 and <= 0xFE0F;

    private void Shape(FontFace face, Mark mark, int start, int end)
    {
        s_run.ClearContents();
        s_run.AddUtf16(_text.AsSpan(), start, end - start);
        s_run.GuessSegmentProperties();
        face.Shape(s_run);
        var infos = s_run.GetGlyphInfoSpan();
        var positions = s_run.GetGlyphPositionSpan();
        float em = 1 / face.UnitsPerEm;
        for (int i = 0; i < infos.Length; i++)
        {
            int at = (int)infos[i].Cluster;
            float advance = _text[at] < ' ' && _text[at] != '\t' ? 0 : positions[i].XAdvance * em;
            _glyphs.Add(new ShapedGlyph(
                face,
                (ushort)infos[i].Codepoint,
                at,
                advance,
                positions[i].XOffset * em,
                positions[i].YOffset * em,
                mark.Color));
            Width += advance;
        }
        Ascent = Math.Max(Ascent, face.Ascent);
        Descent = Math.Max(Descent, face.Descent);
    }

    public bool IsDrawn(in ShapedGlyph glyph) => _text[glyph.At] > ' ' && _text[glyph.At] != '\u200B';

    // ---- Lines ----

    /// <summary>Breaks the text into lines of a maximum width, in em, and writes them to a list.</summary>
    public void Wrap(float maxWidth, List<TextLine> lines)
    {
        lines.Clear();
        maxWidth += 1e-4f;
        int first = 0, mayBreak = 0;
        float width = 0, drawn = 0, drawnAtBreak = 0;
        for (int i = 0; i < _glyphs.Count; i++)
        {
            int at = _glyphs[i].At;
            bool beginsCluster = i == 0 || _glyphs[i - 1].At != at;
            if (beginsCluster && i > first)
            {
                if (_breaks[at] == LineBreak.Must)
                {
                    EndLine(i, drawn);
                    i--;
                    continue;
                }
                if (_breaks[at] == LineBreak.May) (mayBreak, drawnAtBreak) = (i, drawn);
            }
            width += _glyphs[i].Advance;
            // Spaces at the end of a line may extend beyond its maximum width.
            if (char.IsWhiteSpace(_text[at])) continue;
            if (width > maxWidth)
            {
                int cut = mayBreak > first ? mayBreak : BeginOfCluster(i);
                if (cut > first)
                {
                    EndLine(cut, cut == mayBreak ? drawnAtBreak : drawn);
                    i = cut - 1;
                    continue;
                }
            }
            drawn = width;
        }
        if (first < _glyphs.Count || lines.Count == 0) EndLine(_glyphs.Count, drawn);
        if (_breaks[^1] == LineBreak.Must)
            lines.Add(new TextLine(_glyphs.Count, _glyphs.Count, SourceIndexOf(_text.Length), 0));

        void EndLine(int end, float lineWidth)
        {
            lines.Add(new TextLine(first, end, lines.Count == 0 ? 0 : SourceIndexOf(_glyphs[first].At), lineWidth));
            first = mayBreak = end;
            width = drawn = 0;
        }
    }

    /// <summary>
    /// Returns whether a line begins in the middle of a word, because the word was wider than a line.
    /// </summary>
    public bool BreaksWord(TextLine line)
    {
        if (line.FirstGlyph <= 0 || line.FirstGlyph >= _glyphs.Count) return false;
        return _breaks[_glyphs[line.FirstGlyph].At] == LineBreak.None;
    }

    /// <summary>Returns the width of a line in em, including the spaces at its end.</summary>
    public float FullWidthOf(TextLine line)
    {
        float width = 0;
        for (int i = line.FirstGlyph; i < line.EndGlyph; i++) width += _glyphs[i].Advance;
        return width;
    }

    public float WidthBefore(int character)
    {
        float width = 0;
        foreach (var glyph in _glyphs)
            if (glyph.At < character) width += glyph.Advance;
        return width;
    }

    private int BeginOfCluster(int glyph)
    {
        while (glyph > 0 && _glyphs[glyph - 1].At == _glyphs[glyph].At) glyph--;
        return glyph;
    }

    /// <summary>Returns the bounding box of the visible part of a line.</summary>
    /// <remarks>The coordinates are in em, and begin at the left end of the baseline.</remarks>
    public Rect InkOf(TextLine line)
    {
        Vector2 min = new(float.MaxValue), max = new(float.MinValue);
        float x = 0;
        for (int i = line.FirstGlyph; i < line.EndGlyph; i++)
        {
            var glyph = _glyphs[i];
            var ink = glyph.Face.InkOf(glyph.Id);
            if (IsDrawn(glyph) && ink.Width > 0)
            {
                var corner = new Vector2(x + glyph.X, glyph.Y) + ink.Position;
                min = Vector2.Min(min, corner);
                max = Vector2.Max(max, corner + ink.Size);
            }
            x += glyph.Advance;
        }
        return min.X > max.X ? default : Rect.Between(min, max);
    }
}
