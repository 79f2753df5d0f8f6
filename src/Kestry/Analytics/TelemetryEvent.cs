namespace Kestry.Analytics;

/// <summary>Waits until a back end is ready for it.</summary>
public readonly record struct QueuedEvent(string EventName, Dictionary<string, string>? Parameters);

/// <summary>Something that happened, by name, with what is to be known about it.</summary>
/// <param name="isUniqueEvent">In a context it takes the place of all others.</param>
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
