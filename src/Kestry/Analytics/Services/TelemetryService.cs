using System.Globalization;
using Kestry.Ntp;
using Kestry.Saving;
using Kestry.Saving.Analytics;

namespace Kestry.Analytics.Services;

/// <summary>An analytics back end. Until it is ready it keeps the first events.</summary>
public abstract class TelemetryService
{
    private const int MaxQueuedEvents = 20;
    private const string DateFormat = "dd/MM/yyyy", NewInstallKey = "KestryNewInstall", FirstLaunchKey = "FirstLaunch";

    private Queue<QueuedEvent>? _queuedEvents = [];
    private readonly HashSet<string> _heldBack = [];

    protected bool Enabled { get; set; } = true;
    public bool IsInitialized { get; private set; }
    public string SaveManagerKey { get; private set; } = "";

    public bool IsEnabled { get => Enabled; set => SetEnabled(value); }

    // ---- What each back end does in its own way ----

    public abstract string Name { get; }
    public abstract bool CanQueueEvents();
    public abstract bool CanLogEvent(string eventName);
    public abstract void LogEvent(string eventName, Dictionary<string, string>? parameters);
    public abstract void StartTimedEvent(string eventName, Dictionary<string, string>? parameters);
    public abstract void EndTimedEvent(string eventName, Dictionary<string, string>? parameters);
    public abstract void SetUserProperty(string key, string? value);
    public abstract void AddUserProperty(string key, Dictionary<string, string>? parameters);
    public abstract void AppendUserProperty(string key, Dictionary<string, string>? parameters);
    public abstract void RemoveUserProperty(string key);
    public abstract void UpdateUserProperties();

    // ---- What all have in common ----

    public virtual void Initialize(string saveManagerKey)
    {
        if (!IsInitialized) SaveManagerKey = saveManagerKey + Name;
        IsInitialized = true;
        SetEnabled(Enabled);
    }

    public virtual void SetEnabled(bool isEnabled) => Enabled = isEnabled;

    /// <summary>Only the first ones, and only until it is ready. The caller may go on to use its parameters.</summary>
    public virtual void QueueEvent(string eventName, Dictionary<string, string>? parameters)
    {
        if (_queuedEvents is { Count: <= MaxQueuedEvents }) _queuedEvents.Enqueue(new(eventName, parameters is null ? null : new(parameters)));
    }

    /// <summary>Its list of events may lie on a server: who adds one to the program reads here why nobody hears of it.</summary>
    public void PassOn(string eventName, Dictionary<string, string>? parameters)
    {
        if (CanLogEvent(eventName)) LogEvent(eventName, parameters);
        else if (_heldBack.Add(eventName)) Log.Debug($"{Name} is not told of \"{eventName}\": its list of events does not name it");
    }

    /// <summary>It is ready: out with all that waited.</summary>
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
        var waiting = _queuedEvents;
        _queuedEvents = null;
        foreach (var (name, parameters) in waiting ?? [])
            if (Enabled) Guard.Run(() => PassOn(name, parameters), this);
    }

    /// <summary>Once in the life of an installation.</summary>
    public static void LogNewInstall()
    {
        var saved = SaveManager.Instance;
        if (saved.ContainsKey(NewInstallKey)) return;
        saved.AddCloudKey(NewInstallKey, false);
        if (!saved.Load(NewInstallKey, true))
        {
            KestryTelemetry.LogEvent("ReInstall", new() { ["REINSTALL_DATE"] = Today }, true);
            return;
        }
        saved.Save(NewInstallKey, false);
        saved.SyncCloudService();
        KestryTelemetry.LogEvent("NewInstall", new() { ["NEW_INSTALL_DATE"] = Today }, true);
    }

    public void LogFirstLaunchEvent()
    {
        if (SaveManager.IsInstanceNull || !SaveManager.Instance.IsFirstLaunch) return;
        bool isKnown = SaveManager.Instance.ContainsKey(FirstLaunchKey);
        if (!isKnown) KestryTelemetry.LogEvent("FirstLaunch", new() { ["FIRST_LAUNCH_DATE"] = Today }, true);
        SaveManager.Instance.Save(FirstLaunchKey, !isKnown);
    }

    /// <summary>What the save files had to say before anybody listened.</summary>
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
