namespace Kestry.Saving.Analytics;

public enum SavingTelemetryEventType
{
    MismatchedHash, MismatchedLegacyHash, HashWriteException, SaveFileWriteException, HashReadException, SaveFileReadException, ModuleUpdateSuccess, ModuleUpdateFailure, LegacyLoadingFailure
}

public sealed class TelemetryEvent
{
    public string? Name { get; set; }
    public Dictionary<string, string>? Parameters { get; set; }
    /// <summary>Sent although its name is on no list of allowed ones.</summary>
    public bool IsWhitelistIgnored { get; set; }
}

/// <summary>
/// What went wrong with the save files. The telemetry stands above this layer, so events wait here until it fetches them.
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

    /// <summary>There is no cloud store of the platform, whatever anybody sets.</summary>
    public static bool CloudEnabled { get => false; set { } }

    public static void LogEvent(string logType, SavingTelemetryEventType eventType, Dictionary<string, string>? parameters = null)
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

    /// <summary>
    /// Tells which keys a refused file held and a few letters of the signatures: neither what the child did nor a signature that would make the
    /// altered file good.
    /// </summary>
    public static void LogException(string logType, Exceptions.InvalidSignatureException? error) =>
        LogEvent(logType, SavingTelemetryEventType.MismatchedHash, error is null ? null : new()
        {
            ["expectedSignature"] = error.ExpectedSignature is { } expected ? Convert.ToBase64String(expected) : "null",
            ["signature"] = error.Signature is { } computed ? Exceptions.InvalidSignatureException.Digest(computed) : "null",
            ["signedData"] = error.SignedKeys ?? "null"
        });
}
