namespace Kestry.Analytics.Amplitude;

/// <summary>Sends events to the analytics service.</summary>
/// <remarks>Without an implementation, no telemetry leaves this device.</remarks>
public interface IAmplitudeSdk
{
    void SetTrackingOptions(IReadOnlyDictionary<string, bool> options);
    /// <summary>Excludes all data that could identify a child.</summary>
    void EnableCoppaControl();
    void TrackSessionEvents(bool isEnabled);
    void Initialize(string apiKey, string? userId);
    void SetServerUrl(string url);
    void SetLogging(bool isEnabled);
    /// <summary>Sets a user property, unless it already has a value on the server.</summary>
    void SetOnceUserProperty(string name, string value);
    /// <summary>Increases a user property by a number.</summary>
    void AddUserProperty(string name, int value);
    void AddUserProperty(string name, Dictionary<string, object> values);
    void AppendUserProperty(string name, Dictionary<string, object> values);
    void SetUserProperties(Dictionary<string, object> properties);
    void LogEvent(string name, Dictionary<string, object>? parameters);
}
