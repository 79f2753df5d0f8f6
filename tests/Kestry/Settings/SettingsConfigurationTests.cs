using Kestry.Configurations;
using Kestry.Core;
using Kestry.Localization;
using Kestry.Settings;
using Kestry.WebViews;

namespace Kestry.Tests.Parents;

public sealed class SettingsConfigurationTests : IDisposable
{
    private readonly TestContent _content = new();
    private readonly Play _play = new();

    public SettingsConfigurationTests() => DataServerClient.IsOffline = true;

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    [Fact]
    public void Privacy_policy_address_depends_on_the_language()
    {
        _content.Write("a/Configs/Localization.json", """{"SupportedLocales": ["en", "de"], "DefaultLocale": "en"}""");
        _content.Write("a/Configs/Settings.json", """{"PrivacyPolicyUrl": {"DEFAULT": "https://maker.example", "de": "https://maker.example/de"}}""");
        var localization = new LocalizationService([]);
        CoreServices.Set<ILocalizationService>(localization);
        Resources.Create<SettingsInitializer>().Initialize();
        Assert.Equal("https://maker.example", NativeWebViewTelemetry.PrivacyPolicyUrl);
        localization.Locale = Locale.Parse("de");
        Assert.Equal("https://maker.example/de", NativeWebViewTelemetry.PrivacyPolicyUrl);
    }

    [Fact]
    public void Exception_in_one_action_of_a_settings_row_does_not_prevent_the_others()
    {
        _play.ExpectErrors();
        var done = new List<string>();
        var handler = new SettingsFunctionHandler(
            () => done.Add("quests"),
            static () => throw new InvalidOperationException("no room"),
            () => done.Add("shimmer"));
        handler.InvokeActions();
        Assert.Equal(["quests", "shimmer"], done);
    }

    [Fact]
    public void New_settings_configuration_resets_hidden_rows_but_keeps_web_addresses()
    {
        var settings = DynamicConfiguration.Create<SettingsConfiguration>();
        settings.LoadFromJsonString("""{"DisabledSections": ["RESET", 3], "PrivacyPolicyUrl": {"DEFAULT": "https://maker.example"}, "ShouldUseAgeGate": false, "ESRB": "{\"CanTap\": false}"}""");
        Assert.Equal((false, true), (settings.IsSectionEnabled("RESET"), settings.IsSectionEnabled("LANGUAGE")));
        Assert.Equal((false, false), (settings.ShouldUseAgeGate, settings.ESRBLogo.CanTap));
        settings.LoadFromJsonString("""{"ESRB": "no table", "ShouldUseAgeGate": [], "PrivacyPolicyUrl": 7}""");
        Assert.Equal(
            (true, true, true),
            (settings.IsSectionEnabled("RESET"), settings.ShouldUseAgeGate, settings.ESRBLogo.CanTap));
        Assert.Equal("https://maker.example", settings.GetUrl(SettingsUrlType.PrivacyPolicy));
        SettingsConfiguration.CustomDisabledSectionIds.Add("LANGUAGE");
        Assert.False(settings.IsSectionEnabled("LANGUAGE"));
    }

    [Fact]
    public void Credits_show_the_publisher_if_set_and_each_group_with_its_entries()
    {
        var credits = DynamicConfiguration.Create<CreditsConfiguration>();
        credits.LoadFromJsonString("""{"Credits": [{"Name": "Studio", "Children": [{"Name": "Sewing", "Entries": ["Ada", 5]}]}]}""");
        Assert.Equal("Studio\n\nSewing\nAda\n\n\n", credits.Content);
        credits.LoadFromJsonString("""{"Credits": "Ada", "Publisher": ""}""");
        Assert.StartsWith("Studio", credits.Content);
        credits.LoadFromJsonString("""{"Publisher": "Ada Ltd, 1 Quay Street, Saltmere, ada@maker.example"}""");
        Assert.StartsWith("Ada Ltd, 1 Quay Street, Saltmere, ada@maker.example\n\nStudio", credits.Content);
    }

    [Fact]
    public void Help_entries_are_filtered_by_platform_and_duplicates_ignored()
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
    public void Configuration_without_texts_keeps_the_previous_legal_texts()
    {
        _play.ExpectErrors();
        var policy = DynamicConfiguration.Create<PrivacyPolicyConfiguration>();
        policy.LoadFromJsonString("""{"en": {"Content": ["One", 2, "Three"]}}""");
        Assert.Equal("One\n\nThree\n", policy.Text);
        policy.LoadFromJsonString("""{"Metadata": {"Version": "2.0"}}""");
        Assert.Equal("One\n\nThree\n", policy.Text);
    }
}
