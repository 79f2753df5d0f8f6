using Kestry.Configurations;
using Kestry.Core;
using Kestry.Localization;
using Kestry.Settings;
using Kestry.WebViews;

namespace Kestry.Tests.Parents;

public sealed class SettingsDocumentTests : IDisposable
{
    private readonly TestContent _content = new();
    private readonly Play _play = new();

    public SettingsDocumentTests() => DataServerClient.IsOffline = true;

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    [Fact]
    public void Each_language_may_have_its_own_page_on_privacy()
    {
        _content.Write("a/Configs/Localization.json", """{"SupportedLocales": ["en", "de"], "DefaultLocale": "en"}""");
        _content.Write("a/Configs/Settings.json", """{"PrivacyPolicyUrl": {"DEFAULT": "https://maker.example", "de": "https://maker.example/de"}}""");
        var texts = new LocalizationService([]);
        CoreServices.Set<ILocalizationService>(texts);
        Resources.Create<SettingsInitializer>().Initialize();
        Assert.Equal("https://maker.example", NativeWebViewTelemetry.PrivacyPolicyUrl);
        texts.Locale = Locale.Parse("de");
        Assert.Equal("https://maker.example/de", NativeWebViewTelemetry.PrivacyPolicyUrl);
    }

    [Fact]
    public void What_a_row_does_is_done_also_where_a_part_of_it_fails()
    {
        _play.ExpectErrors();
        var done = new List<string>();
        new SettingsFunctionHandler(() => done.Add("quests"), static () => throw new InvalidOperationException("no room"), () => done.Add("shimmer")).InvokeActions();
        Assert.Equal(["quests", "shimmer"], done);
    }

    [Fact]
    public void A_later_document_shows_all_rows_again_and_keeps_the_addresses()
    {
        var settings = DynamicConfiguration.Create<SettingsConfiguration>();
        settings.LoadFromJsonString("""{"DisabledSections": ["RESET", 3], "PrivacyPolicyUrl": {"DEFAULT": "https://maker.example"}, "ShouldUseAgeGate": false, "ESRB": "{\"CanTap\": false}"}""");
        Assert.Equal((false, true, false, false), (settings.IsSectionEnabled("RESET"), settings.IsSectionEnabled("LANGUAGE"), settings.ShouldUseAgeGate, settings.ESRBLogo.CanTap));
        settings.LoadFromJsonString("""{"ESRB": "no table", "ShouldUseAgeGate": [], "PrivacyPolicyUrl": 7}""");
        Assert.Equal((true, true, true), (settings.IsSectionEnabled("RESET"), settings.ShouldUseAgeGate, settings.ESRBLogo.CanTap));
        Assert.Equal("https://maker.example", settings.GetUrl(SettingsUrlType.PrivacyPolicy));
        SettingsConfiguration.CustomDisabledSectionIds.Add("LANGUAGE");
        Assert.False(settings.IsSectionEnabled("LANGUAGE"));
    }

    [Fact]
    public void Credits_are_written_down_group_by_group()
    {
        var credits = DynamicConfiguration.Create<CreditsConfiguration>();
        credits.LoadFromJsonString("""{"Credits": [{"Name": "Studio", "Children": [{"Name": "Sewing", "Entries": ["Ada", 5]}]}]}""");
        Assert.Equal("Studio\n\nSewing\nAda\n\n\n", credits.Content);
        credits.LoadFromJsonString("""{"Credits": "Ada"}""");
        Assert.StartsWith("Studio", credits.Content);
    }

    [Fact]
    public void The_credits_name_all_whose_work_is_in_the_program()
    {
        _content.IncludeGameContent();
        var credits = DynamicConfiguration.Create<CreditsConfiguration>();
        credits.Load();
        var own = new[] { typeof(Objects), typeof(CreditsConfiguration) }.Select(static type => type.Assembly).ToList();
        var libraries = own.SelectMany(static floor => floor.GetReferencedAssemblies()).Select(static library => library.Name!.Split('.')[0]).Distinct().Except([.. own.Select(static floor => floor.GetName().Name!), "System", "Microsoft", "netstandard"]);
        Assert.All(libraries, library => Assert.Contains(library, credits.Content));
    }

    [Fact]
    public void Questions_are_for_this_platform_and_the_first_answer_counts()
    {
        var help = DynamicConfiguration.Create<HelpConfiguration>();
        help.LoadFromJsonString("""
            {"HowToPlay": [{"Question": "B", "Answer": "1", "Platforms": ["ANDROID"]}, {"Question": "X", "Answer": "1", "Platforms": ["IOS"]}, {"Question": "A", "Answer": "2", "Platforms": ["GOOGLEPLAY"]},
                           {"Question": "B", "Answer": "3", "Platforms": ["ANDROID"]}, {"Question": "C", "Answer": 4, "Platforms": ["ANDROID"]}, "?"]}
            """);
        Assert.Equal(["B1", "A2"], help.HowToPlay.Select(static pair => pair.Key + pair.Value));
        Assert.Single(_play.LogLines, static line => line.Contains("Attempted to add the same B twice"));
    }

    [Fact]
    public void A_document_without_texts_does_not_take_the_legal_ones_away()
    {
        _play.ExpectErrors();
        var policy = DynamicConfiguration.Create<PrivacyPolicyConfiguration>();
        policy.LoadFromJsonString("""{"en": {"Content": ["One", 2, "Three"]}}""");
        Assert.Equal("One\n\nThree\n", policy.Text);
        policy.LoadFromJsonString("""{"Metadata": {"Version": "2.0"}}""");
        Assert.Equal("One\n\nThree\n", policy.Text);
    }
}
