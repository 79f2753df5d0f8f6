using Kestry.Core;
using Kestry.Localization;
using Kestry.Platforms;

namespace Kestry.Tests.Localization;

public sealed class LocalizationServiceTests : IDisposable
{
    private readonly Play play = new();
    private readonly TestContent content = new();

    public void Dispose()
    {
        content.Dispose();
        play.Dispose();
    }

    private void Write(string document, string supported, string more = "") => content.Write($"texts/Configs/{document}.json", $$"""{"SupportedLocales": [{{supported}}]{{more}}}""");

    private static LocalizationService Start(string computer, params LocalizedFont[] fonts)
    {
        Phone.Current.LocaleId = computer;
        return new LocalizationService(fonts);
    }

    [Theory]
    [InlineData("fr-CA", "fr"), InlineData("en-US", "en-US"), InlineData("pt-PT", "pt-BR"), InlineData("pt-AO", "pt-BR"), InlineData("in-ID", "id"), InlineData("it", "de"), InlineData("ji", "de"), InlineData("", "de")]
    public void The_computer_decides_at_first(string computer, string expected)
    {
        Write("Localization", "'de', 'fr', 'EN-us', 'pt-BR', 'id'".Replace('\'', '"'), """, "DefaultLocale": "de", "CustomFallbacks": {"pt": "pt-BR"}""");
        Assert.Equal(expected, Start(computer).Locale?.ID);
        Assert.Equal(expected, Font.Language);
    }

    [Fact]
    public void What_the_player_chose_stays()
    {
        Write("Localization", "\"en\", \"fr\", \"ja\"");
        var service = Start("en");
        string? told = null;
        service.LocaleUpdated += locale => told = locale.ID;
        service.Locale = Locale.Parse("fr-CA");
        service.PreferredLocale = Locale.Parse("fr-CA");
        Assert.Equal("fr", told);

        Preferences.Save();
        Statics.Reset();
        _ = Kestry.Saving.SaveManager.Instance;
        Assert.Equal("fr", Start("ja").Locale?.ID);
    }

    [Fact]
    public void Who_hears_of_a_language_may_choose_another_and_all_speak_that_in_the_end()
    {
        Write("Localization", "\"en\", \"fr\", \"ja\"");
        var service = Start("en");
        service.LocaleUpdated += locale =>
        {
            if (locale.ID == "ja") service.Locale = Locale.Parse("fr");
        };
        string? told = null;
        service.LocaleUpdated += locale => told = locale.ID;
        service.Locale = Locale.Parse("ja");
        Assert.Equal(("fr", "fr"), (service.Locale?.ID, told));
    }

    [Fact]
    public void A_language_that_nobody_can_replace_is_refused()
    {
        play.ExpectErrors();
        Write("Localization", "\"en\"");
        var service = Start("en");
        service.Locale = Locale.Parse("ja");
        Assert.Equal("en", service.Locale?.ID);
        Assert.Equal("Locale unsupported: \"ja\". Fallback cannot be determined.", Assert.Single(play.LogErrors));
    }

    [Theory]
    [InlineData("zh-Hans-CN", "zh-Hans-CN zh-Hans zh-CN zh"), InlineData("pt-PT", "pt-PT pt-BR pt es"), InlineData("fr-CA", "fr-CA fr-FR fr"), InlineData("de", "de"), InlineData("es", "es en"), InlineData("en", "en")]
    public void What_a_language_lacks_comes_from_the_next(string id, string expected)
    {
        Write("Localization", "\"en\"", """
            , "LocaleFallbacks": {"pt-PT": "pt-BR", "fr-CA": "fr-FR", "fr-FR": "fr-CA", "de": "", "en": "nonsense"}, "CustomFallbacks": {"pt": "es", "es": "en", "en": "en"}
            """);
        if (id == "pt-PT") expected += " en";
        Assert.Equal(expected, string.Join(' ', Start("en").GetFallbacks(Locale.Parse(id)!).Select(locale => locale.ID)));
    }

    [Fact]
    public void Texts_come_from_all_rooms_and_the_nearest_language()
    {
        Write("Localization", "\"en\", \"fr\"", """, "LocaleFallbacks": null, "CustomFallbacks": {"fr": "en"}""");
        content.Write("texts/Configs/LocalizationOverrides.json", """{"fr": {"CHANGED": "nouveau"}, ":hash": "1", "en": {"CHANGED": "new"}}""");
        content.Write("texts/Configs/Localization/en/strings.json", """{"ONLY_ENGLISH": "hello", "BOTH": "both", "CHANGED": "old"}""");
        content.Write("beach/Configs/Localization/en/strings.json", """{"BEACH": "sand"}""");
        content.Write("beach/Configs/Localization/fr/strings.json", """{"BEACH": "sable", "BOTH": "json"}""");
        content.Write("beach/Configs/Localization/fr/broken.json", """{"BEACH": """);
        content.Write("texts/XML/LocalizedStrings/FR/strings.xml", """
            <Table><Group><LocalizedString><Key>BOTH</Key><Value>xml</Value></LocalizedString>
            <LocalizedString><Key>LINES</Key><Value>un\ndeux</Value></LocalizedString><LocalizedString><Key></Key><Value>x</Value></LocalizedString><LocalizedString><Key>HALF</Key></LocalizedString></Group></Table>
            """);
        var service = Start("fr");
        string?[] texts = [.. ((string[])["ONLY_ENGLISH", "BEACH", "BOTH", "LINES", "CHANGED", "HALF"]).Select(key => service.GetText(key, "none"))];
        Assert.Equal<object?>(["hello", "sable", "json", "un\ndeux", "nouveau", "none"], texts);
        Assert.Contains(play.LogLines, line => line.Contains("broken"));
    }

    [Fact]
    public void A_bundle_brings_its_texts_for_as_long_as_it_is_open()
    {
        Write("Localization", "\"en\", \"fr\"", """, "CustomFallbacks": {"fr": "en"}""");
        content.Write("later/Configs/Localization/en/strings.json", """{"LATER": "later", "BOTH": "changed"}""");
        content.Write("later/Configs/Localization/fr/strings.json", """{"LATER": "plus tard"}""");
        string later = Path.Combine(content.Path, "later"), file = later + ".bundle";
        Bundle.Write(file, Files.In(later));
        Directory.Delete(later, true);
        content.Write("texts/Configs/Localization/en/strings.json", """{"BOTH": "both"}""");
        var service = Start("en");
        Assert.Equal("none both", Texts());
        var bundle = Bundle.Load(file)!;
        Assert.Equal("later changed", Texts());
        service.Locale = Locale.Parse("fr");
        Assert.Equal("plus tard changed", Texts());
        bundle.Unload(objects: true);
        Assert.Equal("none both", Texts());

        string Texts() => $"{service.GetText("LATER", "none")} {service.GetText("BOTH", "none")}";
    }

    [Fact]
    public void A_document_full_of_nonsense_still_leaves_a_language()
    {
        content.Write("texts/Configs/Localization.json", """{"DefaultLocale": 7, "SupportedLocales": {"en": true}, "LocaleFallbacks": [1]}""");
        Assert.Equal("en", Start("fr").Locale?.ID);
    }

    [Theory, InlineData("fr", "https://maker.example/fr"), InlineData("fr-CA", "https://maker.example"), InlineData(null, "https://maker.example")]
    public void An_address_follows_the_language(string? locale, string url)
    {
        Write("Localization", "\"fr\", \"fr-CA\"");
        if (locale is not null) CoreServices.Set<ILocalizationService>(Start(locale));
        Assert.Equal(url, new LocalizedUrl(new() { ["fr"] = "https://maker.example/fr", ["DEFAULT"] = "https://maker.example" }).Url);
    }

    [Fact]
    public void Money_looks_as_it_does_at_home() => Assert.Equal(
        ["$1,234.50", "1.234,50 €", "R$ 1.234,50", "$1,234.50"],
        ((string[])["en-US", "de-DE", "pt-BR", "en"]).Select(id => Start("en").FormatCurrency(Locale.Parse(id)!, 1234.5m)?.Replace('\u00A0', ' ')));
}
