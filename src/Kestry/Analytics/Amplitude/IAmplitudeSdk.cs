namespace Kestry.Analytics.Amplitude;

/// <summary>Speaks with the analytics service. Without it nothing ever leaves this device.</summary>
public interface IAmplitudeSdk
{
    void SetTrackingOptions(IReadOnlyDictionary<string, bool> options);
    /// <summary>Nothing by which a child could be found.</summary>
    void EnableCoppaControl();
    void TrackSessionEvents(bool isEnabled);
    void Initialize(string apiKey, string? userId);
    void SetServerUrl(string url);
    void SetLogging(bool isEnabled);
    void SetOnceUserProperty(string name, string value);
    void AddUserProperty(string name, int value);
    void AddUserProperty(string name, Dictionary<string, object> values);
    void AppendUserProperty(string name, Dictionary<string, object> values);
    void SetUserProperties(Dictionary<string, object> properties);
    void LogEvent(string name, Dictionary<string, object>? parameters);
}
