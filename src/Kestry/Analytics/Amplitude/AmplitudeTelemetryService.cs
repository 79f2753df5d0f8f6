using Kestry.Analytics.Services;

namespace Kestry.Analytics.Amplitude;

/// <summary>Sends whitelisted events to the analytics service.</summary>
/// <remarks>Before each event, it sends the current user properties.</remarks>
public sealed class AmplitudeTelemetryService : TelemetryService
{
    private readonly Dictionary<string, string> _userProperties = [];
    private bool _canQueueEvents = true;                    // false once the data server has sent the configuration

    public override string Name => "Amplitude";

    /// <summary>Starts disabled.</summary>
    /// <remarks><see cref="AmplitudeWrapper"/> enables the service if its configuration allows it.</remarks>
    public override void Initialize(string saveManagerKey)
    {
        Enabled = false;
        base.Initialize(saveManagerKey);
    }

    public override void LogInitEvents()
    {
        _canQueueEvents = false;
        base.LogInitEvents();
    }

    public override bool CanQueueEvents() => _canQueueEvents;

    public override bool CanLogEvent(string eventName)
    {
        var configuration = AmplitudeWrapper.Configuration;
        if (!configuration.TelemetryWhitelist.Contains(eventName)) return false;
        return !configuration.TelemetryBlacklist.Contains(eventName);
    }

    public override void LogEvent(string eventName, Dictionary<string, string>? parameters)
    {
        UpdateUserProperties();
        AmplitudeWrapper.ActiveSdk?.LogEvent(eventName, parameters is { Count: > 0 } ? ToObjects(parameters) : null);
    }

    // Timed events are not sent to this service.
    public override void StartTimedEvent(string eventName, Dictionary<string, string>? parameters) { }
    public override void EndTimedEvent(string eventName, Dictionary<string, string>? parameters) { }

    // ---- User properties ----

    public override void SetUserProperty(string key, string? value)
    {
        if (!string.IsNullOrEmpty(key) && value is not null) _userProperties[key] = value;
    }

    public override void RemoveUserProperty(string key) => _userProperties.Remove(key);
    public override void UpdateUserProperties() =>
        AmplitudeWrapper.ActiveSdk?.SetUserProperties(ToObjects(_userProperties));
    public override void AddUserProperty(string key, Dictionary<string, string>? parameters) =>
        AmplitudeWrapper.ActiveSdk?.AddUserProperty(key, ToObjects(parameters ?? []));
    public override void AppendUserProperty(string key, Dictionary<string, string>? parameters) =>
        AmplitudeWrapper.ActiveSdk?.AppendUserProperty(key, ToObjects(parameters ?? []));

    private static Dictionary<string, object> ToObjects(Dictionary<string, string> texts) =>
        texts.ToDictionary(static pair => pair.Key, static pair => (object)pair.Value);
}
