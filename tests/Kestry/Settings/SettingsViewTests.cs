using Kestry.Cameras;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Localization;
using Kestry.Settings;
using Kestry.Tests.Parents.AgeGates;
using Kestry.UI;

namespace Kestry.Tests.Parents;

/// <summary>Tests the settings view of an app that adds a row of its own.</summary>
public sealed class SettingsViewTests : IDisposable
{
    private readonly AgeGateFixture _fixture = new();

    public SettingsViewTests()
    {
        _fixture.Write("Rows/Row99Reset.template.json", """
            {"name": "Row99Reset", "template": "Interface/SettingsLink", "components": [{"type": "ResetSection", "SectionContainer": "#Row99Reset", "_resetButton": "#Row99Reset"}]}
            """);
        _fixture.Write("DynamicConfigs/Settings.asset.json", """{"type": "SettingsConfiguration", "_customButtons": ["Rows/Row99Reset"]}""");
        var localization = new LocalizationService([]);
        localization.SetLocale(Locale.Parse("en")!);
        CoreServices.Set<ILocalizationService>(localization);
        Resources.Create<SettingsInitializer>().Initialize();
        FlowManager.Instance.TriggerAction("GO_TO_SETTINGS");
        _fixture.Settle();
    }

    public void Dispose() => _fixture.Dispose();

    [Fact]
    public void Reset_rows_are_shown_once_there_is_a_ResetHandler()
    {
        SettingsInitializer.Configuration!.LoadFromJsonString("""{"ShowESRB": false}""");
        Assert.Empty(Objects.FindActive<ResetSection>());
        SettingsConfiguration.ResetHandler = new();
        new DialogBuilder().ShowDialog();
        _fixture.Settle();
        _fixture.Perform("back");
        Assert.Equal("SETTINGS", AgeGateFixture.CurrentViewKey);
        Assert.Equal(["Row11Reset", "Row99Reset"], Objects.FindActive<ResetSection>().Select(static row => row.Name).Order());
    }

    [Fact]
    public void Unknown_row_in_DisabledSections_is_logged()
    {
        SettingsInitializer.Configuration!.LoadFromJsonString("""{"DisabledSections": ["HOW_TO_PLY", "CREDITS"]}""");
        Assert.Equal(["document \"Settings\": DisabledSections: \"HOW_TO_PLY\" has no effect (is \"HOW_TO_PLAY\" meant?)"], _fixture.Play.LogLines.Where(static line => line.Contains("DisabledSections")));
    }

    [Fact]
    public void Settings_text_hidden_during_a_language_change_is_still_translated()
    {
        var row = Objects.Find("Row05HowToPlay")!;
        row.Transform.FindBelow("Heading")!.Object.Need<KUIToggleButton>().Value = true;
        _fixture.Play.StepFor(0.5f);
        row.SetActive(false);
        var localization = CoreServices.Get<ILocalizationService>()!;
        localization.Locale = Locale.Parse("de");
        row.SetActive(true);
        Assert.Contains(row.AllInChildren<KUIText>(), text => text.Value == localization.GetText("HOW_TO_PLAY_MAP_ANSWER", null));
    }

    [Fact]
    public void Closing_the_settings_enables_the_cameras_again()
    {
        FlowManager.Instance.TriggerAction("CLOSE");
        _fixture.Settle();
        Camera stageCamera = Objects.New("Place").Add<Camera>(), popupCamera = Objects.New("Popup").Add<Camera>();
        foreach (var camera in (Camera[])[stageCamera, popupCamera])
            CameraManager.Instance.RegisterCamera("World", camera, applyAspect: false);
        FlowManager.Instance.TriggerAction("GO_TO_SETTINGS");
        _fixture.Settle();
        Assert.False(stageCamera.Enabled || popupCamera.Enabled);
        FlowManager.Instance.TriggerAction("CLOSE");
        _fixture.Settle();
        Assert.True(stageCamera.Enabled && popupCamera.Enabled);
    }

    [Fact]
    public void Every_supported_language_has_a_name_and_can_be_selected()
    {
        string[] languages = ["en", "en-GB", "fr", "es", "de", "it", "nl", "da", "sv", "fi", "pl", "cs"];
        _fixture.Write("Configs/Localization_GooglePlay.json", $$"""{"DefaultLocale": "en", "SupportedLocales": ["{{string.Join("\", \"", languages)}}"]}""");
        var localization = new LocalizationService([]);
        CoreServices.Set<ILocalizationService>(localization);
        FlowManager.Instance.TriggerAction("CLOSE");
        _fixture.Settle();
        FlowManager.Instance.TriggerAction("GO_TO_SETTINGS");
        _fixture.Settle();
        Assert.All(Objects.FindActive<LanguageToggleButton>(), static button => Assert.NotEmpty(button.Text));
        foreach (var language in languages.Reverse())
        {
            _fixture.Play.Tap(language);
            _fixture.Play.StepFor(0.6f);                          // waits, because a quick second tap would be ignored
            Assert.Equal(language, localization.Locale!.ID);
        }
    }
}
