using Kestry.Localization;

namespace Kestry.Tests.Localization;

public sealed class LocaleTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    [Theory]
    [InlineData("en", "en"), InlineData("EN-us", "en-US"), InlineData("zh-hans-cn", "zh-Hans-CN"), InlineData("en-US-Latn", "en-Latn-US"), InlineData("es-419", "es-419")]
    [InlineData("en-Xx9", "en"), InlineData("en-US-GB", "en-US"), InlineData("pt--BR-", "pt-BR"), InlineData("en-840", "en-US")]
    [InlineData("fil", null), InlineData("en_US", null), InlineData("xx", null), InlineData("none", null), InlineData("39", null), InlineData("", null)]
    public void Parse_normalizes_language_tags(string tag, string? id) => Assert.Equal(id, Locale.Parse(tag)?.ID);

    [Fact]
    public void Parsed_locale_contains_names_and_codes_of_its_language_and_region()
    {
        var chinese = Locale.Parse("zh-419")!;
        Assert.Equal(
            ("Chinese", LanguageCodes.ISO6392.Alpha3B.CHI, LanguageCodes.ISO6392.Alpha3T.ZHO),
            (chinese.Language.Name, chinese.Language.Alpha3B, chinese.Language.Alpha3T));
        Assert.Equal("Latin America and the Caribbean", chinese.Region.Name);
        Assert.Equal(("", ""), (Locale.Parse("zh")!.Region.Name, chinese.Script.Name));
    }

    [Fact]
    public void Languages_are_equal_if_the_codes_that_both_define_are_equal()
    {
        var chinese = new Language(null, LanguageCodes.ISO6391.Alpha2.ZH);
        Assert.True(chinese == Locale.Parse("zh-TW")!.Language);
        Assert.False(default(Region) == Locale.Parse("zh-TW")!.Region);
        Assert.True(default == Locale.Parse("zh")!.Region);
    }

    // Stored data contains these numbers, so they must never change.
    [Fact]
    public void Locale_codes_keep_their_numeric_values()
    {
        Assert.Equal((39, 40), ((int)LanguageCodes.ISO6391.Alpha2.EN, (int)LanguageCodes.ISO6391.Alpha2.ES));
        Assert.Equal((57, 183), ((int)LanguageCodes.ISO6391.Alpha2.HE, (int)LanguageCodes.ISO6391.Alpha2.ZH));
        Assert.Equal((57, 58), ((int)ScriptCodes.ISO15924.Alpha4.HANS, (int)ScriptCodes.ISO15924.Alpha4.HANT));
        Assert.Equal(151, (int)RegionCodes.Unm49.Numeric._419);
    }

    [Theory]
    [InlineData("en_us", "en-US"), InlineData("ES_LA", "es-419"), InlineData("zh_hant", "zh-Hant"), InlineData("zh_CN", "zh"), InlineData("fr_ca_x", "fr-CA"), InlineData("FR", "fr"), InlineData(" ", null)]
    public void Legacy_language_IDs_are_converted(string old, string? expected) =>
        Assert.Equal(expected, LegacyLocaleUtility.GetProperLanguageString(old));

    [Theory]
    [InlineData("en", "EN"), InlineData("en-US", "EN_US"), InlineData("pt-BR", "PT_BR"), InlineData("es-419", "ES_LA"), InlineData("es-MX", "ES_MX"), InlineData("zh-Hans-CN", "ZH"), InlineData("zh-Hant", "ZH_HANT")]
    public void Folder_of_XML_texts_is_named_after_the_legacy_language_ID(string id, string folder) =>
        Assert.Equal(folder, XmlContentProvider.GetKestryLocaleID(Locale.Parse(id)!));
}
