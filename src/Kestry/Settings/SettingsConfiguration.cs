using Kestry.Configurations;
using Kestry.Legal;
using Kestry.Localization;
using Kestry.Serialization.Json;

namespace Kestry.Settings;

/// <summary>The web pages that the settings link to.</summary>
public enum SettingsUrlType { None, Kestry, Facebook, MoreApps, MoreFaq, PrivacyPolicy, UserAgreement, Youtube }

/// <summary>Implemented by parts of the settings view.</summary>
/// <remarks>They receive the configuration when the view opens, and whenever the configuration changes.</remarks>
public interface ISettingsConfigurable : IConfigurable<SettingsConfiguration>;

/// <summary>Configures which rows the settings have, the web pages they link to, and the longer texts.</summary>
public sealed class SettingsConfiguration : FilterableConfiguration
{
    public sealed class ExternalLogo : RatingBoardLogo;

    [Authored] private string _homeButtonFlowAction = "CLOSE";
    // The keys under which UserPreferences saves its options.
    [Authored] private string _musicEnabledKey = "MusicEnabled", _soundEffectsEnabledKey = "SoundEffectsEnabled", _voiceoversEnabledKey = "VoiceoversEnabled";
    [Authored] private string _mobileDataEnabledKey = "MobileDataEnabled";
    [Authored] private List<SceneObject?> _customButtons = [];
    [Authored] private CreditsConfiguration? _credits = null;
    [Authored] private HelpConfiguration? _help = null;
    [Authored] private PrivacyPolicyConfiguration? _privacyPolicy = null;
    [Authored] private UserAgreementConfiguration? _userAgreement = null;
    [Authored] private HelpAndFaqConfiguration? _helpAndFaq = null;

    private readonly HashSet<string> _disabledSections = [];
    private readonly LocalizedUrl _privacyPolicyUrl = new(), _userAgreementUrl = new();
    private readonly PlatformSpecificUrl _kestryUrl = new(), _moreAppsUrl = new();
    private string _facebookUrl = "", _youtubeUrl = "";

    static SettingsConfiguration() => Statics.Resetting += static () =>
    {
        ResetHandler = null;
        CustomDisabledSectionIds.Clear();
    };

    /// <summary>Called when a parent resets the game in the settings view.</summary>
    /// <remarks>If null, the settings view has no row for this.</remarks>
    public static ResetHandler? ResetHandler { get; set; }
    /// <summary>IDs of rows that the app hides, in addition to those that remote configuration hides.</summary>
    public static HashSet<string> CustomDisabledSectionIds { get; } = [];

    public override string Key => "Settings";

    /// <summary>Whether the player has to pass an age gate to open the settings.</summary>
    public bool ShouldUseAgeGate { get; private set; } = true;
    /// <summary>Whether each <see cref="ESRBTag"/> is visible.</summary>
    /// <remarks>The logo that can be tapped has its own setting in <see cref="ESRBLogo"/>.</remarks>
    public bool ShowESRB { get; private set; } = true;
    public ExternalLogo ESRBLogo { get; private set; } = new();
    /// <summary>
    /// The <see cref="Flow.FlowManager"/> action that the button in the header triggers to close the settings.
    /// </summary>
    public string HomeButtonFlowAction { get => _homeButtonFlowAction; set => _homeButtonFlowAction = value; }
    /// <summary>Templates for additional rows.</summary>
    /// <remarks>Each is named "Row" and its index with two digits, such as "Row03".</remarks>
    public IReadOnlyList<SceneObject?> CustomButtons => _customButtons;
    public string MusicEnabledKey => _musicEnabledKey;
    public string SoundEffectsEnabledKey => _soundEffectsEnabledKey;
    public string VoiceoversEnabledKey => _voiceoversEnabledKey;
    public string MobileDataEnabledKey => _mobileDataEnabledKey;

    public bool IsSectionEnabled(string? id) =>
        string.IsNullOrEmpty(id) || !_disabledSections.Contains(id) && !CustomDisabledSectionIds.Contains(id);

    /// <summary>
    /// Logs a warning for each ID in "DisabledSections" that belongs to no row of the settings view, because it is
    /// probably misspelt.
    /// </summary>
    internal void WarnAboutUnknownSections(IEnumerable<string> known) =>
        Spelling.WarnAboutUnread($"document \"{Key}\": DisabledSections", _disabledSections, known.ToHashSet());

    public string GetUrl(SettingsUrlType type) => type switch
    {
        SettingsUrlType.Kestry => _kestryUrl.Url,
        SettingsUrlType.MoreApps => _moreAppsUrl.Url,
        SettingsUrlType.PrivacyPolicy => _privacyPolicyUrl.Url,
        SettingsUrlType.UserAgreement => _userAgreementUrl.Url,
        SettingsUrlType.Facebook => _facebookUrl,
        SettingsUrlType.Youtube => _youtubeUrl,
        SettingsUrlType.MoreFaq => GetMoreFaqUrl(),
        _ => ""
    };

    // ---- Longer texts ----

    public string GetMoreFaqUrl() => _help?.HelpAndFaqUrl.Url ?? "";
    public string GetCredits() => _credits?.Content ?? "";
    public IReadOnlyDictionary<string, string> GetHowToPlay() =>
        _help?.HowToPlay ?? (IReadOnlyDictionary<string, string>)new Dictionary<string, string>();
    public string GetPrivacyPolicyTitle() => _privacyPolicy?.Title ?? "";
    public string GetPrivacyPolicy() => _privacyPolicy?.Text ?? "";
    public string GetUserAgreementTitle() => _userAgreement?.Title ?? "";
    public string GetUserAgreement() => _userAgreement?.Text ?? "";
    public string GetHelpAndFaqTitle() => _helpAndFaq?.Title ?? "";

    /// <summary>Returns the text, followed by the address of the web page for further questions.</summary>
    /// <remarks>Empty if there is no text.</remarks>
    public string GetHelpAndFaq() =>
        _helpAndFaq?.Text is { Length: > 0 } text ? text + GetMoreFaqUrl() : "";   // the text ends with a line break

    // ---- Loading ----

    public override void Load()
    {
        base.Load();
        LoadPart(ref _credits);
        LoadPart(ref _help);
        LoadPart(ref _privacyPolicy);
        LoadPart(ref _userAgreement);
        LoadPart(ref _helpAndFaq);
        Configurations.UserPreferences.MusicEnabledKey = _musicEnabledKey;
        Configurations.UserPreferences.SoundEffectsEnabledKey = _soundEffectsEnabledKey;
        Configurations.UserPreferences.VoiceoversEnabledKey = _voiceoversEnabledKey;
        Configurations.UserPreferences.MobileDataEnabledKey = _mobileDataEnabledKey;

        void LoadPart<T>(ref T? part) where T : DynamicConfiguration
        {
            part ??= Create<T>();
            part.Updated -= InvokeUpdatedEvent;
            // If a part such as the credits page changes, the settings have changed, too.
            part.Updated += InvokeUpdatedEvent;
            part.Load();
        }
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        foreach (var part in (DynamicConfiguration?[])[_credits, _help, _privacyPolicy, _userAgreement, _helpAndFaq])
            if (part is not null) part.Updated -= InvokeUpdatedEvent;
    }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        ReadUrls(_privacyPolicyUrl, "PrivacyPolicyUrl");
        ReadUrls(_userAgreementUrl, "UserAgreementUrl");
        ReadUrls(_kestryUrl, "KestryUrl");
        _facebookUrl = document.Read("FacebookUrl", _facebookUrl) ?? "";
        _youtubeUrl = document.Read("YoutubeUrl", _youtubeUrl) ?? "";
        ReadUrls(_moreAppsUrl, "MoreAppsUrl");
        ShouldUseAgeGate = document.Read("ShouldUseAgeGate", true);
        ShowESRB = document.Read("ShowESRB", true);
        ESRBLogo = RatingBoardLogo.Read<ExternalLogo>(document, "ESRB");
        _disabledSections.Clear();
        _disabledSections.UnionWith((document.Read("DisabledSections", new ArrayList()) ?? []).OfType<string>());

        // Keeps the earlier addresses if a new version of the configuration doesn't contain any.
        void ReadUrls(UrlMap map, string key)
        {
            if (document.Read<Hashtable>(key, null) is { } table) map.Load(table);
        }
    }
}
