namespace Engine.Tests;

public sealed class TextTests
{
    private static TextSettings Settings(float width = 300, float height = 200) =>
        new() { Size = 20, Extents = new(width, height) };

    private static string[] Lines(string text, TextSettings settings)
    {
        var layout = new TextLayout();
        layout.Generate(text, settings);
        var starts = layout.LineStarts;
        return [.. Enumerable.Range(0, starts.Count).Select(i => text[starts[i]..EndOf(i)])];

        int EndOf(int line) => line + 1 < starts.Count ? starts[line + 1] : text.Length;
    }

    [Theory]
    [InlineData("The lanterns are all out!", "The lanterns |are all out!")]
    [InlineData("The lanterns\nare all out!\n", "The lanterns\n|are all out!\n|")]
    [InlineData("a\n\nb", "a\n|\n|b")]
    [InlineData("zero\u200Bwidth\u200Bspaces", "zero\u200Bwidth\u200B|spaces")]
    [InlineData("Unbelievablylongword", "Unbelievablyl|ongword")]
    [InlineData("提灯が全部、消えてる！", "提灯が全部、|消えてる！")]
    [InlineData("<b>The</b> lan<color=red>terns are</color> all", "<b>The</b> lan<color=red>terns |are</color> all")]
    public void Text_wraps_where_its_script_allows(string text, string lines)
    {
        using var play = new Play();
        Assert.Equal(lines, string.Join('|', Lines(text, Settings(width: 130))));
    }

    [Fact]
    public void Thai_lines_begin_with_a_whole_word()
    {
        using var play = new Play();
        string[] words = ["โคมไฟ", "ดับ", "หมด", "แล้ว", "ช่วย", "จุด", "ไฟ", "หน่อย"];
        foreach (var line in Lines(string.Concat(words), Settings(width: 90)))
            Assert.Contains(words, word => line.StartsWith(word, StringComparison.Ordinal));
    }

    [Fact]
    public void BestFit_chooses_the_largest_size_that_fits()
    {
        using var play = new Play();
        var layout = new TextLayout();
        var settings = Settings(200, 60) with { BestFit = true, MinSize = 8, MaxSize = 90 };
        layout.Generate("Will you help me light them?", settings);
        int fitted = layout.FittedSize;
        Assert.InRange(fitted, 16, 40);
        Assert.True(layout.Size.X <= 200 && layout.Size.Y <= 60, layout.Size.ToString());
        var larger = settings with { BestFit = false, Size = fitted + 1, VerticalOverflow = VerticalOverflow.Overflow };
        layout.Generate("Will you help me light them?", larger);
        Assert.True(layout.Size.X > 200 || layout.Size.Y > 60, "a larger size fits, too");

        layout.Generate("Datenschutzerklärung", settings);       // a long word gets smaller instead of breaking
        Assert.Single(layout.LineStarts);
    }

    public static TheoryData<string> OddTexts => new(
        "", "\n", "\r\n", "<b", "<b>never closed", "</b></color>", "<color=>x</color>", "<>", "half \ud83d of a pair", "\udc00", "\0\u0001",
        new string('a', 10_000), string.Concat(Enumerable.Repeat("many words ", 1000)), "e\u0301\u0301\u0301\u0301", "👩‍👩‍👧‍👦🏳️‍🌈", "مرحبا بالعالم", "\U0010FFFF");

    [Theory, MemberData(nameof(OddTexts))]
    public void Empty_malformed_and_very_long_texts_can_be_laid_out(string text)
    {
        using var play = new Play();
        var layout = new TextLayout();
        var into = new VertexList();
        foreach (float width in (float[])[0, 1, 120, float.PositiveInfinity])
        {
            Assert.Equal(text.Length > 0, layout.Generate(text, Settings(width, 0) with { BestFit = width == 1 }));
            layout.Build(into);
            Assert.True(layout.LineStarts[0] == 0 && layout.LineStarts[^1] <= text.Length);
        }
    }

    [Fact]
    public void Rich_text_tags_change_color_and_weight()
    {
        using var play = new Play();
        var layout = new TextLayout();
        var into = new VertexList();
        layout.Generate("a<color=red>b<color=#00FF00>c</color>d</color>e", Settings() with { Color = new Color(0, 0, 1, 0.5f) });
        layout.Build(into);
        var colors = Enumerable.Range(0, 5).Select(letter => ((Color)into[letter * 4].Color).WithAlpha(1));
        Assert.Equal([Color.Blue, Color.Red, Color.Green, Color.Red, Color.Blue], colors);
        Assert.All(into.Vertices.ToArray(), vertex => Assert.InRange(vertex.Color.A, 127, 128));

        Assert.Equal(TextLayout.Measure("mm", Settings()).X, TextLayout.Measure("<i>mm</i>", Settings()).X, 3);
        Assert.True(TextLayout.Measure("<b>mmmmmm</b>", Settings()).X > TextLayout.Measure("mmmmmm", Settings()).X);
    }

    /// <summary>The game's font has no Japanese characters, so they are drawn with a system font.</summary>
    [Fact]
    public void System_font_used_for_missing_characters_is_equally_bold()
    {
        using var play = new Play();
        Font regular = Resources.Load<Font>("Fonts/Hopround-Regular")!, bold = Resources.Load<Font>("Fonts/Hopround-Bold")!, heading = Resources.Load<Font>("Fonts/Hopround-ExtraBold")!;
        Assert.True(InkOf("文", bold) > InkOf("文", regular) * 1.2f);
        Assert.Equal(InkOf("文", bold), InkOf("文", heading));
        Assert.True(InkOf("<b>文</b>", bold) > InkOf("文", bold) * 1.1f);
        Assert.InRange(InkOf("<b>書</b>", bold) / InkOf("書", bold), 1.1f, 1.25f);      // the gaps in a dense character stay open

        static float InkOf(string letter, Font font)
        {
            var layout = new TextLayout();
            var into = new VertexList();
            layout.Generate(letter, Settings() with { Font = font, Size = 40 });
            layout.Build(into);
            var textureSize = new Vector2(font.Texture.Width, font.Texture.Height);
            var corners = Enumerable.Range(0, 4).Select(i => into[i].UV * textureSize).ToArray();
            Vector2 low = corners.Aggregate(Vector2.Min), high = corners.Aggregate(Vector2.Max);
            float ink = 0;
            for (int y = (int)low.Y; y < high.Y; y++)
                for (int x = (int)low.X; x < high.X; x++) ink += font.Texture.Pixels[y * font.Texture.Width + x].A;
            return ink;
        }
    }

    [Fact]
    public void Text_is_positioned_by_its_alignment()
    {
        using var play = new Play();
        var layout = new TextLayout();
        var into = new VertexList();
        foreach (var alignment in Enum.GetValues<Alignment>())
        {
            into.Clear();
            var settings = Settings() with { Alignment = alignment, Pivot = new(0.5f, 0.5f), AlignByGeometry = true };
            layout.Generate("oooo", settings);
            layout.Build(into);
            var factors = alignment.ToFactors();
            float left = into[0].Position.X, right = into[into.Count - 1].Position.X;
            Assert.InRange(left + (right - left) * factors.X, factors.X * 300 - 150 - 2, factors.X * 300 - 150 + 2);
            Assert.Equal(factors.Y.CompareTo(0.5f), MathF.Round(into[0].Position.Y / 40).CompareTo(0f));
        }
    }

    [Fact]
    public void TextMesh_shows_the_right_glyphs_if_it_has_enlarged_the_atlas()
    {
        using var play = new Play();
        var sign = Objects.New("Sign").Add<TextMesh>();
        sign.Value = string.Concat(Enumerable.Range('!', 90).Select(static code => (char)code));
        int side = AtlasSide();
        for (int size = 40; size < 200 && AtlasSide() == side; size += 10)
        {
            sign.CharacterSize = size;
            var coordinates = sign.DrawnMesh!.Uv;
            // Builds the text again, now that all its glyphs are in the atlas.
            sign.Color = sign.Color == Color.White ? Color.Black : Color.White;
            Assert.Equal(sign.DrawnMesh!.Uv, coordinates);
        }

        int AtlasSide() => sign.DrawnMesh is not null ? sign.SharedMaterials[0].MainTexture!.Width : 0;
    }

    [Fact]
    public void TextMesh_updates_its_bounds_immediately_when_its_text_changes()
    {
        using var play = new Play();
        var sign = Objects.New("Sign").Add<TextMesh>();
        (sign.CharacterSize, sign.Anchor) = (2, Alignment.LowerLeft);
        float a = WidthOf("a"), spaced = WidthOf("a a");
        Assert.Equal(spaced - 2 * a, WidthOf(" "), 2);
        Assert.Equal(a + WidthOf(" "), WidthOf("a "), 3);
        Assert.Equal(TextMesh.Measure("Saltmere Bay", null, 2).X, WidthOf("Saltmere Bay"), 3);
        Assert.Equal(sign.Transform.Position, sign.WorldBounds.Min);
        float height = sign.WorldBounds.Size.Y;
        sign.Value = "two\nlines";
        Assert.Equal(height * 2, sign.WorldBounds.Size.Y, 3);
        sign.Object.SetActive(false);
        Assert.Equal(0, sign.WorldBounds.Size.X);

        float WidthOf(string text)
        {
            sign.Value = text;
            return sign.WorldBounds.Size.X;
        }
    }
}
