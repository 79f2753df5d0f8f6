using Kestry.Cameras;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Localization;
using Kestry.Settings;
using Kestry.Tests.Parents.Gate;
using Kestry.UI;

namespace Kestry.Tests.Parents;

/// <summary>The screen of an app that has rows of its own.</summary>
public sealed class SettingsScreenTests : IDisposable
{
    private readonly AgeGateFixture _stage = new();

    public SettingsScreenTests()
    {
        _stage.Write("Rows/Row99Reset.template.json", """
            {"name": "Row99Reset", "template": "Interface/SettingsLink", "components": [{"type": "ResetSection", "SectionContainer": "#Row99Reset", "_resetButton": "#Row99Reset"}]}
            """);
        _stage.Write("DynamicConfigs/Settings.asset.json", """{"type": "SettingsConfiguration", "_customButtons": ["Rows/Row99Reset"]}""");
        var texts = new LocalizationService([]);
        texts.SetLocale(Locale.Parse("en")!);
        CoreServices.Set<ILocalizationService>(texts);
        Resources.Create<SettingsInitializer>().Initialize();
        FlowManager.Instance.TriggerAction("GO_TO_SETTINGS");
        _stage.Settle();
    }

    public void Dispose() => _stage.Dispose();

    [Fact]
    public void A_row_of_its_own_comes_when_there_is_something_to_do_also_after_a_new_document()
    {
        SettingsInitializer.Configuration!.LoadFromJsonString("""{"ShowESRB": false}""");
        Assert.Empty(Objects.FindActive<ResetSection>());
        SettingsConfiguration.ResetHandler = new();
        new DialogBuilder().ShowDialog();
        _stage.Settle();
        _stage.Do("back");
        Assert.Equal("SETTINGS", AgeGateFixture.Screen);
        Assert.Equal(["Row11Reset", "Row99Reset"], Objects.FindActive<ResetSection>().Select(static row => row.Name).Order());
    }

    [Fact]
    public void A_row_that_is_to_be_hidden_and_is_not_there_is_told()
    {
        SettingsInitializer.Configuration!.LoadFromJsonString("""{"DisabledSections": ["HOW_TO_PLY", "CREDITS"]}""");
        Assert.Equal(["document \"Settings\": DisabledSections: nobody reads \"HOW_TO_PLY\" (is \"HOW_TO_PLAY\" meant?)"], _stage.Play.LogLines.Where(static line => line.Contains("DisabledSections")));
    }

    [Fact]
    public void A_text_that_was_away_when_the_language_changed_comes_back_in_the_new_one()
    {
        var row = Objects.Find("Row05HowToPlay")!;
        row.Transform.FindBelow("Heading")!.Object.Need<KUIToggleButton>().Value = true;
        _stage.Play.StepFor(0.5f);
        row.SetActive(false);
        var texts = CoreServices.Get<ILocalizationService>()!;
        texts.Locale = Locale.Parse("de");
        row.SetActive(true);
        Assert.Contains(row.AllInChildren<KUIText>(), text => text.Value == texts.GetText("HOW_TO_PLAY_SAVING_ANSWER", null));
    }

    [Fact]
    public void What_was_seen_before_is_seen_again_afterwards()
    {
        FlowManager.Instance.TriggerAction("CLOSE");
        _stage.Settle();
        Camera place = Objects.New("Place").Add<Camera>(), popup = Objects.New("Popup").Add<Camera>();
        foreach (var camera in (Camera[])[place, popup]) CameraManager.Instance.RegisterCamera("World", camera, applyAspect: false);
        FlowManager.Instance.TriggerAction("GO_TO_SETTINGS");
        _stage.Settle();
        Assert.False(place.Enabled || popup.Enabled);
        FlowManager.Instance.TriggerAction("CLOSE");
        _stage.Settle();
        Assert.True(place.Enabled && popup.Enabled);
    }

    [Fact]
    public void Whatever_languages_it_speaks_each_has_its_name_and_can_be_chosen()
    {
        string[] languages = ["en", "en-GB", "fr", "es", "de", "it", "nl", "da", "sv", "fi", "pl", "cs"];
        _stage.Write("Configs/Localization_GooglePlay.json", $$"""{"DefaultLocale": "en", "SupportedLocales": ["{{string.Join("\", \"", languages)}}"]}""");
        var texts = new LocalizationService([]);
        CoreServices.Set<ILocalizationService>(texts);
        FlowManager.Instance.TriggerAction("CLOSE");
        _stage.Settle();
        FlowManager.Instance.TriggerAction("GO_TO_SETTINGS");
        _stage.Settle();
        Assert.All(Objects.FindActive<LanguageToggleButton>(), static button => Assert.NotEmpty(button.Text));
        foreach (var language in languages.Reverse())
        {
            _stage.Play.Tap(language);
            _stage.Play.StepFor(0.6f);                          // two taps in a row would be one
            Assert.Equal(language, texts.Locale!.ID);
        }
    }
}
