using Kestry.Analytics;

/// <summary>The part of the app that the player is in, such as a view.</summary>
/// <remarks>Events that are added to it are logged when it ends.</remarks>
/// <param name="trackTelemetry">
/// If false, views do not start this context, and the time that the player spends in it is not measured.
/// </param>
public sealed class TelemetryContext(string contextName, bool trackTelemetry)
{
    private readonly List<TelemetryEvent> _events = [];

    public string ContextName { get; } = contextName;
    public bool TrackTelemetry { get; } = trackTelemetry;

    public void AddEvent(TelemetryEvent telemetryEvent)
    {
        if (telemetryEvent.IsUniqueEvent) _events.Clear();
        _events.Add(telemetryEvent);
    }

    public void ClearEvents() => _events.Clear();

    public void LogEvents()
    {
        foreach (var telemetryEvent in _events.ToArray()) KestryTelemetry.LogEvent(telemetryEvent, false);
    }
}
