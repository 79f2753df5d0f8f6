using Kestry.Audio;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Initialization;
using Kestry.Localization;
using Kestry.Saving.Cloud;
using Kestry.Settings.Configurations;
using Kestry.UI;
using Kestry.Voiceovers;
using Kestry.WebViews;

namespace Kestry.Settings;

/// <summary>
/// Loads the remote configuration of the settings view, and applies the player's preferences, such as the volume.
/// </summary>
public sealed class SettingsInitializer : ModuleInitializer
{
    private const string ConfigurationPath = "DynamicConfigs/Settings";

    static SettingsInitializer() => Statics.Resetting += static () =>
    {
        Configuration = null;
        ConfigurationUpdated = null;
    };

    public static SettingsConfiguration? Configuration { get; private set; }
    public static event Action<SettingsConfiguration>? ConfigurationUpdated;

    public override bool IsModuleInitialized => true;

    protected override void InitializeModule()
    {
        Configuration = KUIInitializer.Load<SettingsConfiguration>(ConfigurationPath);
        UpdatePrivacyPolicyUrl();
        Configuration.Updated += OnConfigurationUpdated;
        if (CoreServices.Get<ILocalizationService>() is { } texts)
            texts.LocaleUpdated += static _ => UpdatePrivacyPolicyUrl();

        UserPreferences.Load();
        if (CoreServices.Get<ICloudSaving>() is { } cloud) cloud.ReadComplete += UserPreferences.Load;
        if (!AudioManager.IsInstanceNull)
        {
            // Set these properties after UserPreferences.Load. It calls MuteMusic and MuteSFX, which do nothing if the
            // properties already have the new values.
            AudioManager.Instance.IsMusicMuted = !UserPreferences.MusicEnabled;
            AudioManager.Instance.IsSFXMuted = !UserPreferences.SoundEffectsEnabled;
            AudioManager.Instance.IsVOEnabled = UserPreferences.VoiceoversEnabled;
        }
        if (!VoiceoverManager.IsInstanceNull) VoiceoverManager.Instance.IsEnabled = UserPreferences.VoiceoversEnabled;
        OnSuccess();
    }

    public void OnConfigurationUpdated(DynamicConfiguration configuration)
    {
        if (configuration is not SettingsConfiguration settings) return;
        Configuration = settings;
        UpdatePrivacyPolicyUrl();
        Guard.Raise(ConfigurationUpdated, settings);
    }

    /// <summary>Called after each change of the language, because the address may depend on it.</summary>
    private static void UpdatePrivacyPolicyUrl() =>
        NativeWebViewTelemetry.PrivacyPolicyUrl = Configuration?.GetUrl(SettingsUrlType.PrivacyPolicy) ?? "";
}
