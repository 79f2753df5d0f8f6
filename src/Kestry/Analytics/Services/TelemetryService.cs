using System.Globalization;
using Kestry.Ntp;
using Kestry.Saving;
using Kestry.Saving.Analytics;

namespace Kestry.Analytics.Services;

/// <summary>Base class of analytics services. Queues the first events until the service is ready.</summary>
public abstract class TelemetryService
{
    private const int MaxQueuedEvents = 20;
    private const string DateFormat = "dd/MM/yyyy", NewInstallKey = "KestryNewInstall", FirstLaunchKey = "FirstLaunch";

    private Queue<QueuedEvent>? _queuedEvents = [];
    private readonly HashSet<string> _rejectedEvents = [];

    protected bool Enabled { get; set; } = true;
    public bool IsInitialized { get; private set; }
    public string SaveManagerKey { get; private set; } = "";

    public bool IsEnabled { get => Enabled; set => SetEnabled(value); }

    // ---- Implemented by each service ----

    public abstract string Name { get; }
    /// <summary>True until the service is ready.</summary>
    public abstract bool CanQueueEvents();
    public abstract bool CanLogEvent(string eventName);
    public abstract void LogEvent(string eventName, Dictionary<string, string>? parameters);
    public abstract void StartTimedEvent(string eventName, Dictionary<string, string>? parameters);
    public abstract void EndTimedEvent(string eventName, Dictionary<string, string>? parameters);
    public abstract void SetUserProperty(string key, string? value);
    // The next two methods add to the value that the analytics service has stored, and do not replace it.
    public abstract void AddUserProperty(string key, Dictionary<string, string>? parameters);
    public abstract void AppendUserProperty(string key, Dictionary<string, string>? parameters);
    public abstract void RemoveUserProperty(string key);
    /// <summary>Sends the current values of all properties that were set with <see cref="SetUserProperty"/>.</summary>
    public abstract void UpdateUserProperties();

    // ---- Shared by all services ----

    public virtual void Initialize(string saveManagerKey)
    {
        if (!IsInitialized) SaveManagerKey = saveManagerKey + Name;
        IsInitialized = true;
        SetEnabled(Enabled);
    }

    public virtual void SetEnabled(bool isEnabled) => Enabled = isEnabled;

    /// <summary>Queues an event until the service is ready, unless the queue is full.</summary>
    /// <remarks>Copies the parameters, so the caller can reuse them.</remarks>
    public virtual void QueueEvent(string eventName, Dictionary<string, string>? parameters)
    {
        if (_queuedEvents is { Count: <= MaxQueuedEvents })
            _queuedEvents.Enqueue(new(eventName, parameters is null ? null : new(parameters)));
    }

    /// <summary>Sends an event if the service accepts it. Otherwise, logs once that the event is not sent.</summary>
    /// <remarks>
    /// The log message is for developers who have added an event, but have not added it to the list of accepted events,
    /// which can be on a server.
    /// </remarks>
    public void LogIfAllowed(string eventName, Dictionary<string, string>? parameters)
    {
        if (CanLogEvent(eventName))
            LogEvent(eventName, parameters);
        else if (_rejectedEvents.Add(eventName))
            Log.Debug($"{Name} does not send event \"{eventName}\": its configuration does not allow it");
    }

    /// <summary>Called when the service is ready. Sends all events that have been queued.</summary>
    public virtual void LogInitEvents()
    {
        SaveManagerTelemetry.EventQueued -= FlushSaveEvents;
        SaveManagerTelemetry.EventQueued += FlushSaveEvents;
        LogPendingEventAndFlush();
        LogNewInstall();
        FlushSaveEvents();
    }

    public void LogPendingEventAndFlush()
    {
        var queued = _queuedEvents;
        _queuedEvents = null;
        foreach (var (name, parameters) in queued ?? [])
            if (Enabled) Guard.Run(() => LogIfAllowed(name, parameters), this);
    }

    /// <summary>Logs once per installation whether the app is new on this device or was installed again.</summary>
    public static void LogNewInstall()
    {
        var saves = SaveManager.Instance;
        if (saves.ContainsKey(NewInstallKey)) return;
        saves.AddCloudKey(NewInstallKey, false);
        if (!saves.Load(NewInstallKey, true))
        {
            KestryTelemetry.LogEvent("ReInstall", new() { ["REINSTALL_DATE"] = Today }, true);
            return;
        }
        saves.Save(NewInstallKey, false);
        saves.SyncCloudService();
        KestryTelemetry.LogEvent("NewInstall", new() { ["NEW_INSTALL_DATE"] = Today }, true);
    }

    /// <summary>Logs an event at the first launch after the installation.</summary>
    public void LogFirstLaunchEvent()
    {
        if (SaveManager.IsInstanceNull || !SaveManager.Instance.IsFirstLaunch) return;
        bool isKnown = SaveManager.Instance.ContainsKey(FirstLaunchKey);
        if (!isKnown) KestryTelemetry.LogEvent("FirstLaunch", new() { ["FIRST_LAUNCH_DATE"] = Today }, true);
        // Other modules read SaveManager.IsFirstLaunch after this call, so the saved value has to stay true until the
        // second launch.
        SaveManager.Instance.Save(FirstLaunchKey, !isKnown);
    }

    /// <summary>
    /// Logs the events that were queued while saved data was loaded, before any analytics service was ready.
    /// </summary>
    public static void Flush(Queue<Saving.Analytics.TelemetryEvent> events)
    {
        ArgumentNullException.ThrowIfNull(events);
        while (events.TryDequeue(out var next))
            if (next is { Name: { } name }) KestryTelemetry.LogEvent(name, next.Parameters, next.IsWhitelistIgnored);
    }

    public bool IsEventListed(string eventName, IList<string>? list) => list?.Contains(eventName) == true;

    private static void FlushSaveEvents() => Flush(SaveManagerTelemetry.QueuedEvents);

    private static string Today => ValidatedTime.UtcTime.Date.ToString(DateFormat, CultureInfo.InvariantCulture);
}
