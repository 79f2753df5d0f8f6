using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Analytics;

public sealed class KestryTelemetryWrapperConfiguration : FilterableConfiguration
{
    private const string ServicesKey = "ListOfServices";
    private const int DefaultCutoff = 60 * 24 * 60 * 60;

    private static readonly string[] s_defaultModules =
    [
        "com.kestry.age-gates", "com.kestry.analytics.amplitude", "com.amplitude.sdk", "com.kestry.purchasing", "com.kestry.purchasing.legacy", "com.kestry.settings",
        "com.kestry.analytics", "com.kestry.ab-testing", "com.kestry.kestrynetwork", "com.kestry.configurations", "com.kestry.ratings", "com.kestry.unified-store",
        "com.kestry.unified-store.advertising", "com.kestry.unified-store.ui"
    ];

    public override string Key => "Telemetry";

    /// <summary>Whether the developer consoles for telemetry and advertisements are shown.</summary>
    public bool IsConsoleEnabled { get; private set; }
    /// <summary>Whether the names of all logged events are collected.</summary>
    /// <remarks>Set by developer tools, and not by the configuration file.</remarks>
    public bool IsEventNameCollectionEnabled { get; set; }
    // The next three settings have no effect in this app.
    public bool IsServiceDebuggingEnabled { get; private set; }
    public bool IsServiceLoggingEnabled { get; private set; }
    public bool IsSearchAdAttributesEnabled { get; private set; }
    public string AppNameLocalizationKey { get; private set; } = "APP_TITLE";
    /// <summary>
    /// The address to which developers can send the list of all event names from the telemetry console.
    /// </summary>
    public string EmailRecipient { get; private set; } = "";
    /// <summary>In seconds. Timed events that took longer are discarded.</summary>
    public int TimerCutoff { get; private set; } = DefaultCutoff;
    /// <summary>The names of the analytics services that receive events.</summary>
    public ArrayList ListOfServices { get; private set; } = [];
    /// <summary>The IDs of the modules whose versions are sent as user properties.</summary>
    public IReadOnlyList<string> PackagesUserProperties { get; private set; } = s_defaultModules;

    protected override void LoadFromJsonFile(JsonFile document)
    {
        IsConsoleEnabled = document.Read("ShowConsoleWindow", false);
        IsServiceDebuggingEnabled = document.Read("EnableServiceDebug", false);
        IsServiceLoggingEnabled = document.Read("EnableServiceLogging", false);
        IsSearchAdAttributesEnabled = document.Read("EnableSearchAdsAttributes", false);
        AppNameLocalizationKey = document.Read("AppTitleLocalizationKey", "APP_TITLE")!;
        EmailRecipient = document.Read("EmailRecipient", "")!;
        TimerCutoff = document.Read("TimerCutoff", DefaultCutoff);
        ListOfServices = document.Read<ArrayList>(ServicesKey, null) ?? [];
        bool useAllServices = !document.ContainsKey(ServicesKey);
        TelemetryServiceManager.UpdateActiveServices(ListOfServices, useAllServices);
        PackagesUserProperties = [.. s_defaultModules, .. (document.Read<ArrayList>("ModulesUserProperties", null) ?? []).OfType<string>()];
        IsEventNameCollectionEnabled = false;
    }
}
