using Kestry.Localization;

namespace Kestry.Tests.Localization;

public sealed class TextProcessorTests
{
    private static string Glyphs(string glyphs) => HindiProcessor.Shift(glyphs);

    [Theory, InlineData("ja", true), InlineData("ja-JP", true), InlineData("zh-Hant", true), InlineData("en", false)]
    public void Segmentation_marks_become_zero_width_spaces_where_lines_may_break(string locale, bool isSupported)
    {
        using var play = new Play();
        var processor = new SegmentationProcessor();
        Assert.Equal(isSupported, processor.IsSupported(Locale.Parse(locale)!));
        Assert.Equal("ab\u200Bcd", processor.Process("ab␠cd"));
    }

    public static TheoryData<string, string> Hindi => new()
    {
        { "{0}", "{0}" },
        { "\"क\"", Glyphs("Þdß") },
        { "'क", Glyphs("^d") },
        { "कि", Glyphs("fd") },
        { "स्थि", Glyphs("fLFk") },                          // the i is moved before the whole cluster
        { "िक", "ि" + Glyphs("d") },                          // an i at the start of the text can't be moved
        { "कर्मा", Glyphs("dekZ") },                           // the r is moved behind the vowel
        { "कर्मि", Glyphs("dfeZ") },
        { "र्क", Glyphs("j~d") },
        { "फिर्", Glyphs("fQj~") },
        { "क़", Glyphs("d") },
        { "फ़िल्म", Glyphs("fQYe") },                          // the i is also moved before a letter with a dot below
        { "गाड़ियाँ", Glyphs("xkfM+;k¡") },
        { "मर्ज़ी", Glyphs("ethZ") }                           // the r is moved behind the dot and the vowel
    };

    [Theory, MemberData(nameof(Hindi))]
    public void Hindi_text_is_converted_to_the_glyph_codes_of_its_legacy_font(string text, string glyphs) =>
        Assert.Equal(glyphs, new HindiProcessor().Process(text));

    [Fact]
    public void Hindi_text_can_be_restored_from_legacy_glyph_codes() =>
        Assert.Equal("“मेला” {0}", new HindiProcessor().Revert(new HindiProcessor().Process("\"मेला\" {0}")));
}
