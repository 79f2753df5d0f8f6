using Kestry.Core;
using Kestry.Localization;
using Kestry.Platforms;

namespace Kestry.Tests.Localization;

public sealed class LocalizationServiceTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestContent _content = new();

    public void Dispose()
    {
        _content.Dispose();
        _play.Dispose();
    }

    private void Write(string configuration, string supported, string more = "") =>
        _content.Write($"texts/Configs/{configuration}.json", $$"""{"SupportedLocales": [{{supported}}]{{more}}}""");

    private static LocalizationService Start(string systemLocale, params LocalizedFont[] fonts)
    {
        Phone.Current.LocaleId = systemLocale;
        return new LocalizationService(fonts);
    }

    [Theory]
    [InlineData("fr-CA", "fr"), InlineData("en-US", "en-US"), InlineData("pt-PT", "pt-BR"), InlineData("pt-AO", "pt-BR"), InlineData("in-ID", "id"), InlineData("it", "de"), InlineData("ji", "de"), InlineData("", "de")]
    public void System_language_is_used_until_the_player_chooses_one(string systemLocale, string expected)
    {
        Write("Localization", "'de', 'fr', 'EN-us', 'pt-BR', 'id'".Replace('\'', '"'), """, "DefaultLocale": "de", "CustomFallbacks": {"pt": "pt-BR"}""");
        Assert.Equal(expected, Start(systemLocale).Locale?.ID);
        Assert.Equal(expected, Font.Language);
    }

    [Fact]
    public void Language_chosen_by_the_player_is_saved()
    {
        Write("Localization", "\"en\", \"fr\", \"ja\"");
        var service = Start("en");
        string? updated = null;
        service.LocaleUpdated += locale => updated = locale.ID;
        service.Locale = Locale.Parse("fr-CA");
        service.PreferredLocale = Locale.Parse("fr-CA");
        Assert.Equal("fr", updated);

        Preferences.Save();
        Statics.Reset();
        _ = Kestry.Saving.SaveManager.Instance;
        Assert.Equal("fr", Start("ja").Locale?.ID);
    }

    [Fact]
    public void LocaleUpdated_handler_can_set_another_language()
    {
        Write("Localization", "\"en\", \"fr\", \"ja\"");
        var service = Start("en");
        service.LocaleUpdated += locale =>
        {
            if (locale.ID == "ja") service.Locale = Locale.Parse("fr");
        };
        string? updated = null;
        service.LocaleUpdated += locale => updated = locale.ID;
        service.Locale = Locale.Parse("ja");
        Assert.Equal(("fr", "fr"), (service.Locale?.ID, updated));
    }

    [Fact]
    public void Language_without_a_supported_fallback_is_rejected()
    {
        _play.ExpectErrors();
        Write("Localization", "\"en\"");
        var service = Start("en");
        service.Locale = Locale.Parse("ja");
        Assert.Equal("en", service.Locale?.ID);
        Assert.Equal("Locale unsupported: \"ja\". Fallback cannot be determined.", Assert.Single(_play.LogErrors));
    }

    [Theory]
    [InlineData("zh-Hans-CN", "zh-Hans-CN zh-Hans zh-CN zh"), InlineData("pt-PT", "pt-PT pt-BR pt es"), InlineData("fr-CA", "fr-CA fr-FR fr"), InlineData("de", "de"), InlineData("es", "es en"), InlineData("en", "en")]
    public void Fallbacks_are_listed_in_order_of_preference(string id, string expected)
    {
        Write("Localization", "\"en\"", """
            , "LocaleFallbacks": {"pt-PT": "pt-BR", "fr-CA": "fr-FR", "fr-FR": "fr-CA", "de": "", "en": "nonsense"}, "CustomFallbacks": {"pt": "es", "es": "en", "en": "en"}
            """);
        if (id == "pt-PT") expected += " en";
        Assert.Equal(expected, string.Join(' ', Start("en").GetFallbacks(Locale.Parse(id)!).Select(locale => locale.ID)));
    }

    [Fact]
    public void Texts_are_merged_from_all_content_folders_and_fallback_languages()
    {
        Write("Localization", "\"en\", \"fr\"", """, "LocaleFallbacks": null, "CustomFallbacks": {"fr": "en"}""");
        _content.Write("texts/Configs/LocalizationOverrides.json", """{"fr": {"CHANGED": "nouveau"}, ":hash": "1", "en": {"CHANGED": "new"}}""");
        _content.Write("texts/Configs/Localization/en/strings.json", """{"ONLY_ENGLISH": "hello", "BOTH": "both", "CHANGED": "old"}""");
        _content.Write("beach/Configs/Localization/en/strings.json", """{"BEACH": "sand"}""");
        _content.Write("beach/Configs/Localization/fr/strings.json", """{"BEACH": "sable", "BOTH": "json"}""");
        _content.Write("beach/Configs/Localization/fr/broken.json", """{"BEACH": """);
        _content.Write("texts/XML/LocalizedStrings/FR/strings.xml", """
            <Table><Group><LocalizedString><Key>BOTH</Key><Value>xml</Value></LocalizedString>
            <LocalizedString><Key>LINES</Key><Value>un\ndeux</Value></LocalizedString><LocalizedString><Key></Key><Value>x</Value></LocalizedString><LocalizedString><Key>HALF</Key></LocalizedString></Group></Table>
            """);
        var service = Start("fr");
        string?[] texts = [.. ((string[])["ONLY_ENGLISH", "BEACH", "BOTH", "LINES", "CHANGED", "HALF"]).Select(key => service.GetText(key, "none"))];
        Assert.Equal<object?>(["hello", "sable", "json", "un\ndeux", "nouveau", "none"], texts);
        Assert.Contains(_play.LogLines, line => line.Contains("broken"));
    }

    [Fact]
    public void Texts_from_a_bundle_are_available_while_it_is_loaded()
    {
        Write("Localization", "\"en\", \"fr\"", """, "CustomFallbacks": {"fr": "en"}""");
        _content.Write("later/Configs/Localization/en/strings.json", """{"LATER": "later", "BOTH": "changed"}""");
        _content.Write("later/Configs/Localization/fr/strings.json", """{"LATER": "plus tard"}""");
        string later = Path.Combine(_content.Path, "later"), file = later + ".bundle";
        Bundle.Write(file, Files.In(later));
        Directory.Delete(later, true);
        _content.Write("texts/Configs/Localization/en/strings.json", """{"BOTH": "both"}""");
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
    public void Invalid_localization_configuration_falls_back_to_English()
    {
        _content.Write("texts/Configs/Localization.json", """{"DefaultLocale": 7, "SupportedLocales": {"en": true}, "LocaleFallbacks": [1]}""");
        Assert.Equal("en", Start("fr").Locale?.ID);
    }

    [Theory, InlineData("fr", "https://maker.example/fr"), InlineData("fr-CA", "https://maker.example"), InlineData(null, "https://maker.example")]
    public void LocalizedUrl_depends_on_the_language(string? locale, string url)
    {
        Write("Localization", "\"fr\", \"fr-CA\"");
        if (locale is not null) CoreServices.Set<ILocalizationService>(Start(locale));
        Assert.Equal(url, new LocalizedUrl(new() { ["fr"] = "https://maker.example/fr", ["DEFAULT"] = "https://maker.example" }).Url);
    }

    [Fact]
    public void Currency_is_formatted_for_the_locale() => Assert.Equal(
        ["$1,234.50", "1.234,50 €", "R$ 1.234,50", "$1,234.50"],
        ((string[])["en-US", "de-DE", "pt-BR", "en"]).Select(id => Start("en").FormatCurrency(Locale.Parse(id)!, 1234.5m)?.Replace('\u00A0', ' ')));
}
