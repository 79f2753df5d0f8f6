using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.Analytics.Amplitude;

public sealed class AmplitudeConfiguration : FilterableConfiguration
{
    private static readonly string[] s_usualOptions =
        ["disableRegion", "disableCity", "disableLatLng", "disableIDFA", "disableIPAddress", "disableDMA", "disableADID", "disableCarrier"];

    public override string Key => "Amplitude";

    public bool Enabled { get; private set; }
    public string ApiKey { get; private set; } = "";
    /// <summary>For devices of the staff.</summary>
    public string InternalDevApiKey { get; private set; } = "";
    public bool DebugLogging { get; private set; }
    public bool TrackSessionEvents { get; private set; }
    public bool TelemetryEnabled { get; private set; }
    /// <summary>The service knows the user by the private id.</summary>
    public bool UseId { get; private set; } = true;
    /// <summary>Only these events are sent.</summary>
    public IReadOnlyList<string> TelemetryWhitelist { get; private set; } = [];
    /// <summary>And none of these.</summary>
    public IReadOnlyList<string> TelemetryBlacklist { get; private set; } = [];
    /// <summary>What is not to be found out about a user. All of it, unless a document says otherwise.</summary>
    public Dictionary<string, bool> TrackingOptions { get; } = s_usualOptions.ToDictionary(static option => option, static _ => true);
    /// <summary>Where events go; empty for nowhere.</summary>
    public string ServerUrlOverride { get; private set; } = UsualUrl;

    private static string UsualUrl => OnlineServices.Instance?.AnalyticsURL ?? "";

    protected override void LoadFromJsonFile(JsonFile document)
    {
        Enabled = document.Read("Enabled", false);
        ApiKey = document.Read("ApiKey", "") ?? "";
        InternalDevApiKey = document.Read("InternalDevApiKey", "") ?? "";
        DebugLogging = document.Read("DebugLogging", false);
        TrackSessionEvents = document.Read("TrackSession", false);
        TelemetryEnabled = document.Read("TelemetryEnabled", false);
        UseId = document.Read("UseID", true);
        TelemetryWhitelist = [.. (document.Read("TelemetryWhitelist", new ArrayList()) ?? []).OfType<string>()];
        TelemetryBlacklist = [.. (document.Read("TelemetryBlacklist", new ArrayList()) ?? []).OfType<string>()];
        ServerUrlOverride = document.Read("ServerUrlOverride", UsualUrl) ?? UsualUrl;
        var options = document.Read("TrackingOptions", new Hashtable()) ?? [];
        foreach (string option in options.Keys)
            if (option.Length > 0) TrackingOptions[option] = options.GetValue(option, true);
    }
}
