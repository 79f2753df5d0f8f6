namespace Kestry.Analytics;

/// <summary>An event that waits until an analytics service is ready.</summary>
public readonly record struct QueuedEvent(string EventName, Dictionary<string, string>? Parameters);

/// <summary>An event with parameters that can be added until it is logged.</summary>
/// <param name="isUniqueEvent">
/// If true, adding this event to a context removes all events that the context already contains.
/// </param>
public sealed class TelemetryEvent(string eventName, bool isUniqueEvent = false)
{
    private readonly Dictionary<string, string> _parameters = [];

    public string EventName { get; } = eventName;
    public bool IsUniqueEvent { get; } = isUniqueEvent;

    public Dictionary<string, string> GetParameters() => _parameters;
    public void AddParameter(string key, string value) => _parameters[key] = value;
    public void RemoveParameter(string key) => _parameters.Remove(key);
    public void ClearParameters() => _parameters.Clear();
}
