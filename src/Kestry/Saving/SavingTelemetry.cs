namespace Kestry.Saving.Analytics;

public enum SavingTelemetryEventType
{
    MismatchedHash,
    MismatchedLegacyHash,
    HashWriteException,
    SaveFileWriteException,
    HashReadException,
    SaveFileReadException,
    ModuleUpdateSuccess,
    ModuleUpdateFailure,
    LegacyLoadingFailure
}

public sealed class TelemetryEvent
{
    public string? Name { get; set; }
    public Dictionary<string, string>? Parameters { get; set; }
    /// <summary>True to send the event even if its name is not on the whitelist.</summary>
    public bool IsWhitelistIgnored { get; set; }
}

/// <summary>
/// Queues events about errors in save files until the telemetry service fetches them. That service belongs to a higher
/// layer and cannot be called from here.
/// </summary>
public static class SaveManagerTelemetry
{
    private static readonly Queue<TelemetryEvent> s_events = new();

    static SaveManagerTelemetry() => Statics.Resetting += static () =>
    {
        s_events.Clear();
        EventQueued = null;
    };

    public static event Action? EventQueued;

    public static Queue<TelemetryEvent> QueuedEvents => s_events;

    /// <summary>Always false, because the platform has no cloud storage. Setting it has no effect.</summary>
    public static bool CloudEnabled { get => false; set { } }

    public static void LogEvent(
        string logType, SavingTelemetryEventType eventType, Dictionary<string, string>? parameters = null)
    {
        if (!App.IsPlaying) return;
        parameters ??= [];
        parameters["eventType"] = eventType.ToString();
        parameters["TYPE"] = logType;
        s_events.Enqueue(new() { Name = "DEBUG", IsWhitelistIgnored = true, Parameters = parameters });
        Guard.Raise(EventQueued);
    }

    public static void LogException(string logType, SavingTelemetryEventType eventType, Exception exception) =>
        LogEvent(logType, eventType, new() { ["EXCEPTION"] = $"{exception.GetType().Name} {exception.HResult:X}" });

    /// <summary>Reports a save file that was rejected because its signature is wrong.</summary>
    public static void LogException(string logType, Exceptions.InvalidSignatureException? error) =>
        LogEvent(logType, SavingTelemetryEventType.MismatchedHash, error is null ? null : new()
        {
            ["expectedSignature"] = error.ExpectedSignature is { } expected ? Convert.ToBase64String(expected) : "null",
            // Only a short hash, because the correct signature could be used to make the changed file valid.
            ["signature"] = error.Signature is { } computed ? Exceptions.InvalidSignatureException.Digest(computed) : "null",
            // The names of the saved values, but not the values, which are private.
            ["signedData"] = error.SignedKeys ?? "null"
        });
}
