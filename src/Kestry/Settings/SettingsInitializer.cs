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

/// <summary>From now on the program follows what a parent has switched on or off.</summary>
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
        FollowPrivacyPage();
        Configuration.Updated += OnConfigurationUpdated;
        if (CoreServices.Get<ILocalizationService>() is { } texts) texts.LocaleUpdated += static _ => FollowPrivacyPage();

        UserPreferences.Load();
        if (CoreServices.Get<ICloudSaving>() is { } cloud) cloud.ReadComplete += UserPreferences.Load;
        if (!AudioManager.IsInstanceNull)
        {
            // Last: whoever mutes what is muted already changes nothing.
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
        FollowPrivacyPage();
        Guard.Raise(ConfigurationUpdated, settings);
    }

    /// <summary>Each language may have its own.</summary>
    private static void FollowPrivacyPage() => NativeWebViewTelemetry.PrivacyPolicyUrl = Configuration?.GetUrl(SettingsUrlType.PrivacyPolicy) ?? "";
}
