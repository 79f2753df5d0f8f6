using Kestry.Configurations;
using Kestry.Initialization;
using Kestry.Patterns.Singleton;
using Kestry.Purchasing;

namespace Kestry.Analytics.Initialization;

public sealed class AnalyticsSettings : ModuleSettings
{
    [Authored] private bool _isSearchAdAttributionEnabled = true;
    [Authored] private string _telemetryConsolePath = "Prefabs/TelemetryConsole";

    public bool IsSearchAdAttributionEnabled => _isSearchAdAttributionEnabled;
    public string TelemetryConsolePath => _telemetryConsolePath;
    /// <summary>Not used by this app.</summary>
    /// <remarks><see cref="KestryTelemetry.IsConsoleEnabled"/> determines whether the console is shown.</remarks>
    public bool IsTelemetryConsoleEnabled => false;
}

/// <summary>Initializes the telemetry. Analytics services are registered by initializers of their own.</summary>
public sealed class AnalyticsInitializer : ModuleInitializer<AnalyticsSettings>
{
    public override bool IsModuleInitialized => true;

    protected override void InitializeModule()
    {
        DynamicConfiguration.UserProperties = new ConfigurationsUserProperties();
        KestryTelemetry.Initialize();
        StoreLocalization.Initialize();
        KestryTelemetry.Configuration.Updated += _ => ShowConsole();
        ShowConsole();
        if (Settings!.IsSearchAdAttributionEnabled) SearchAdAttributionDetailsListener.PrewarmInstance();
        OnSuccess();
    }

    private void ShowConsole()
    {
        if (!KestryTelemetry.IsConsoleEnabled || Objects.FindFirst<TelemetryConsole>() is not null) return;
        if (Resources.Load<SceneObject>(Settings!.TelemetryConsolePath) is { } console) Objects.Copy(console);
    }
}

/// <summary>
/// Receives the source of each remote configuration, such as "dataServer", and stores it as a user property.
/// </summary>
public sealed class ConfigurationsUserProperties : IUserProperties
{
    public string this[string key] { set => KestryTelemetry.SetUserProperty(key, value); }
}

/// <summary>Receives a token that identifies the ad through which the app was installed.</summary>
/// <remarks>The app store of this build never sends one.</remarks>
[UnscaledTime]
public sealed class SearchAdAttributionDetailsListener : SingletonComponent<SearchAdAttributionDetailsListener>
{
    public void AttributionTokenReceived(string token) => KestryTelemetry.AttributionTokenReceived(token);
}
