using Kestry.Localization;

namespace Kestry.Tests.Localization;

public sealed class TextProcessorTests
{
    private static string Glyphs(string glyphs) => HindiProcessor.Shift(glyphs);

    [Theory, InlineData("ja", true), InlineData("ja-JP", true), InlineData("zh-Hant", true), InlineData("en", false)]
    public void Marked_words_may_be_parted_where_there_are_no_blanks(string locale, bool isSupported)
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
        { "स्थि", Glyphs("fLFk") },                          // the i goes before the whole cluster
        { "िक", "ि" + Glyphs("d") },                          // and has nowhere to go at the start
        { "कर्मा", Glyphs("dekZ") },                           // the r goes behind the vowel
        { "कर्मि", Glyphs("dfeZ") },
        { "र्क", Glyphs("j~d") },
        { "फिर्", Glyphs("fQj~") },
        { "क़", Glyphs("d") }
    };

    [Theory, MemberData(nameof(Hindi))]
    public void Hindi_is_written_as_the_old_font_has_it(string text, string glyphs) => Assert.Equal(glyphs, new HindiProcessor().Process(text));

    [Fact]
    public void Most_glyphs_can_be_read_back() => Assert.Equal("“मेला” {0}", new HindiProcessor().Revert(new HindiProcessor().Process("\"मेला\" {0}")));
}
