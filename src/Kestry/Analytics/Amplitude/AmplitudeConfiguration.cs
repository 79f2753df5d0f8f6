using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.Analytics.Amplitude;

/// <summary>Settings of the analytics service that receives the telemetry.</summary>
/// <remarks>
/// <see cref="DebugLogging"/>, <see cref="TrackSessionEvents"/> and <see cref="TrackingOptions"/> are ignored by
/// <see cref="EventSender"/>.
/// </remarks>
public sealed class AmplitudeConfiguration : FilterableConfiguration
{
    private static readonly string[] s_defaultOptions =
        ["disableRegion", "disableCity", "disableLatLng", "disableIDFA", "disableIPAddress", "disableDMA", "disableADID", "disableCarrier"];

    public override string Key => "Amplitude";

    /// <summary>If false, nothing is sent.</summary>
    public bool Enabled { get; private set; }
    public string ApiKey { get; private set; } = "";
    /// <summary>Replaces <see cref="ApiKey"/> on internal devices of the publisher.</summary>
    public string InternalDevApiKey { get; private set; } = "";
    public bool DebugLogging { get; private set; }
    public bool TrackSessionEvents { get; private set; }
    /// <summary>If false, no events are sent, but user properties still are.</summary>
    public bool TelemetryEnabled { get; private set; }
    /// <summary>
    /// If true, events are sent with the player's private ID, which identifies the player to the analytics service.
    /// </summary>
    public bool UseId { get; private set; } = true;
    /// <summary>Only these events are sent.</summary>
    public IReadOnlyList<string> TelemetryWhitelist { get; private set; } = [];
    /// <summary>These events are never sent, even if they are on the whitelist.</summary>
    public IReadOnlyList<string> TelemetryBlacklist { get; private set; } = [];
    /// <summary>Each option, such as "disableCity", excludes one kind of user data.</summary>
    /// <remarks>Options are true unless the configuration file sets them false.</remarks>
    public Dictionary<string, bool> TrackingOptions { get; } =
        s_defaultOptions.ToDictionary(static option => option, static _ => true);
    /// <summary>The URL that receives the events. If it is empty, no events are sent.</summary>
    public string ServerUrlOverride { get; private set; } = DefaultUrl;

    private static string DefaultUrl => OnlineServices.Instance?.AnalyticsURL ?? "";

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
        ServerUrlOverride = document.Read("ServerUrlOverride", DefaultUrl) ?? DefaultUrl;
        var options = document.Read("TrackingOptions", new Hashtable()) ?? [];
        foreach (string option in options.Keys)
            if (option.Length > 0) TrackingOptions[option] = options.GetValue(option, true);
    }
}
