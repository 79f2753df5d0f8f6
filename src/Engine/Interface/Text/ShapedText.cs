using System.Globalization;
using System.Text;
using HarfBuzzSharp;

namespace Engine;

/// <summary>A glyph of a text, measured in parts of an em; y points up.</summary>
internal readonly record struct ShapedGlyph(FontFace Face, ushort Id, int At, float Advance, float X, float Y, Color32? Color);

/// <summary>A line of a laid out text.</summary>
/// <param name="Width">In parts of an em, without the spaces at its end.</param>
internal readonly record struct TextLine(int FirstGlyph, int EndGlyph, int FirstCharacter, float Width);

/// <summary>
/// A text turned into glyphs. This is the dear part, and the same for all sizes and widths: it is done once for each text and kept.
/// </summary>
internal sealed class ShapedText
{
    private const int MostKept = 1000;

    private readonly record struct Key(string Text, Font Font, FontStyle Style, bool RichText);

    private static readonly Dictionary<Key, ShapedText> kept = [];
    private static readonly HarfBuzzSharp.Buffer run = new();

    private readonly string text;
    private readonly List<Mark> marks = [];
    private readonly List<int> places = [];
    private readonly List<ShapedGlyph> glyphs = [];
    private readonly LineBreak[] breaks;

    /// <summary>From the baseline to the top and to the bottom of a line.</summary>
    public float Ascent { get; private set; }
    public float Descent { get; private set; }
    /// <summary>All glyphs in one row, spaces at the end included.</summary>
    public float Width { get; private set; }
    public IReadOnlyList<ShapedGlyph> Glyphs => glyphs;

    static ShapedText() => Statics.Resetting += Forget;

    public static ShapedText Of(string text, Font font, FontStyle style, bool richText)
    {
        var key = new Key(text, font, style, richText);
        if (kept.TryGetValue(key, out var known)) return known;
        if (kept.Count >= MostKept) kept.Clear();
        return kept[key] = new ShapedText(text, font, style, richText);
    }

    public static void Forget() => kept.Clear();

    private ShapedText(string given, Font font, FontStyle style, bool richText)
    {
        if (richText && given.Contains('<')) text = Markup.Read(given, style, marks, places);
        else
        {
            text = given;
            marks.Add(new Mark(style, null));
        }
        breaks = LineBreaks.Find(text);
        Ascent = font.Own(style).Ascent;
        Descent = font.Own(style).Descent;
        ShapeRuns(font);
    }

    private Mark MarkAt(int at) => marks[Math.Min(at, marks.Count - 1)];

    /// <summary>The place of a character in the text as it was given, marks included.</summary>
    public int SourceIndexOf(int at) => places.Count == 0 ? at : at < places.Count ? places[at] : places[^1] + 1;

    // ---- Shaping ----

    /// <summary>A run has one face, one mark and one script, and never goes over the end of a line.</summary>
    private void ShapeRuns(Font font)
    {
        FontFace? face = null;
        var mark = default(Mark);
        var script = Script.Common;
        int start = 0;
        for (int i = 0, length; i < text.Length; i += length)
        {
            Rune rune;
            Script own;
            if (text[i] < 128 && (i + 1 == text.Length || text[i + 1] < 128))       // most texts, and much quicker
            {
                (rune, length) = (new Rune(text[i]), 1);
                own = char.IsAsciiLetter(text[i]) ? Script.Latin : Script.Common;
            }
            else
            {
                length = StringInfo.GetNextTextElementLength(text, i);
                Rune.DecodeFromUtf16(text.AsSpan(i), out rune, out _);
                own = UnicodeFunctions.Default.GetScript((uint)rune.Value);
            }
            bool isShared = own == Script.Common || own == Script.Inherited;        // marks and joiners belong to what they stand by
            bool stays = face is not null && mark == MarkAt(i) && (rune.Value < ' ' || rune.Value > 127 && isShared && (IsInvisible(rune) || face.Has(rune.Value)));
            var wanted = stays ? face : font.FaceFor(rune.Value < ' ' ? ' ' : rune.Value, MarkAt(i).Style);
            bool isNewScript = !isShared && script != Script.Common && own != script;
            if (face is not null && (wanted != face || mark != MarkAt(i) || isNewScript || text[i - 1] == '\n'))
            {
                Shape(face, mark, start, i);
                start = i;
                script = Script.Common;
            }
            if (!isShared) script = own;
            face = wanted;
            mark = MarkAt(i);
        }
        if (face is not null) Shape(face, mark, start, text.Length);
    }

    private static bool IsInvisible(Rune rune) => rune.Value is 0x200B or 0x200C or 0x200D or 0x2060 or 0xFEFF or >= 0xFE00 and <= 0xFE0F;

    private void Shape(FontFace face, Mark mark, int start, int end)
    {
        run.ClearContents();
        run.AddUtf16(text.AsSpan(), start, end - start);
        run.GuessSegmentProperties();
        face.Shape(run);
        var infos = run.GetGlyphInfoSpan();
        var positions = run.GetGlyphPositionSpan();
        float em = 1 / face.UnitsPerEm;
        for (int i = 0; i < infos.Length; i++)
        {
            int at = (int)infos[i].Cluster;
            float advance = text[at] < ' ' && text[at] != '\t' ? 0 : positions[i].XAdvance * em;
            glyphs.Add(new ShapedGlyph(face, (ushort)infos[i].Codepoint, at, advance, positions[i].XOffset * em, positions[i].YOffset * em, mark.Color));
            Width += advance;
        }
        Ascent = Math.Max(Ascent, face.Ascent);
        Descent = Math.Max(Descent, face.Descent);
    }

    public bool IsDrawn(in ShapedGlyph glyph) => text[glyph.At] > ' ' && text[glyph.At] != '\u200B';

    // ---- Lines ----

    /// <summary>Fills a list with the lines of the text at a width in parts of an em.</summary>
    public void Wrap(float room, List<TextLine> lines)
    {
        lines.Clear();
        room += 1e-4f;
        int first = 0, mayBreak = 0;
        float width = 0, drawn = 0, drawnAtBreak = 0;
        for (int i = 0; i < glyphs.Count; i++)
        {
            int at = glyphs[i].At;
            bool beginsCluster = i == 0 || glyphs[i - 1].At != at;
            if (beginsCluster && i > first)
            {
                if (breaks[at] == LineBreak.Must)
                {
                    EndLine(i, drawn);
                    i--;
                    continue;
                }
                if (breaks[at] == LineBreak.May) (mayBreak, drawnAtBreak) = (i, drawn);
            }
            width += glyphs[i].Advance;
            if (char.IsWhiteSpace(text[at])) continue;                              // spaces may stick out
            if (width > room)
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
        if (first < glyphs.Count || lines.Count == 0) EndLine(glyphs.Count, drawn);
        if (breaks[^1] == LineBreak.Must) lines.Add(new TextLine(glyphs.Count, glyphs.Count, SourceIndexOf(text.Length), 0));

        void EndLine(int end, float lineWidth)
        {
            lines.Add(new TextLine(first, end, lines.Count == 0 ? 0 : SourceIndexOf(glyphs[first].At), lineWidth));
            first = mayBreak = end;
            width = drawn = 0;
        }
    }

    /// <summary>The line begins in the middle of a word that found no room.</summary>
    public bool BreaksWord(TextLine line) => line.FirstGlyph > 0 && line.FirstGlyph < glyphs.Count && breaks[glyphs[line.FirstGlyph].At] == LineBreak.None;

    public float FullWidthOf(TextLine line)
    {
        float width = 0;
        for (int i = line.FirstGlyph; i < line.EndGlyph; i++) width += glyphs[i].Advance;
        return width;
    }

    public float WidthBefore(int character)
    {
        float width = 0;
        foreach (var glyph in glyphs)
            if (glyph.At < character) width += glyph.Advance;
        return width;
    }

    private int BeginOfCluster(int glyph)
    {
        while (glyph > 0 && glyphs[glyph - 1].At == glyphs[glyph].At) glyph--;
        return glyph;
    }

    /// <summary>What the glyphs of a line draw, from its left end and baseline.</summary>
    public Rect InkOf(TextLine line)
    {
        Vector2 min = new(float.MaxValue), max = new(float.MinValue);
        float x = 0;
        for (int i = line.FirstGlyph; i < line.EndGlyph; i++)
        {
            var glyph = glyphs[i];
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
