using System.Globalization;
using System.Security.Cryptography;
using System.Text;
using Kestry.Debugging;
using Kestry.Pausing;
using Kestry.Saving;
using Kestry.Serialization.Json;
using Kestry.Utilities;

namespace Kestry.Analytics;

/// <summary>
/// Measures the duration of events for an analytics service that cannot do so itself. Events that were still running
/// when the app quit are reported at the next launch.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class TimedEventsManager : IDisposable
{
    private const string LogTag = "TimedEventsManager";

    private readonly Dictionary<string, TelemetryTimer> _timers = [];
    private readonly List<TelemetryTimer> _overThreshold = [];
    private readonly string _saveKey, _hashKey, _sessionId;
    private int _eventCounter;
    private float _sinceSave, _sinceFlush;

    public TimedEventsManager(string saveManagerKey = "TimedTelemetryEvents")
    {
        (_saveKey, _hashKey) = (saveManagerKey, saveManagerKey + "Validation");
        var startTime = Clock.UtcNow.ToLocalTime().Ticks.ToString(CultureInfo.InvariantCulture);
        _sessionId = GetMd5HashString(App.DeviceId + startTime);
        Logger = new TimedEventsLogger(saveManagerKey);
        OnEventEnded += Logger.LogEvent;
        UpdateRunner.UpdateCallback += Update;
        var unfinished = Load();
        Save();
        // Report the events of the last session in the next frame, because nothing can subscribe to OnEventEnded before
        // this constructor has returned.
        FrameLoop.Post(() =>
        {
            foreach (var timer in unfinished.Values) Guard.Raise(OnEventEnded, timer);
        });
    }

    public event Action<TelemetryTimer>? OnEventEnded;
    /// <summary>Raised when the saved events are ignored because another program has modified them.</summary>
    public event Action? OnLoadValidationFailed;

    public TimedEventsLogger Logger { get; }
    public bool IsLoggingEnabled { get => Logger.IsEnabled; set => Logger.IsEnabled = value; }
    public void SetLoggingEnabled(bool isEnabled) => IsLoggingEnabled = isEnabled;
    /// <summary>If true, logs what happens to each event, but no user data and no parameters.</summary>
    public bool IsDebugEnabled { get; set; }
    public bool IsPaused { get; set; }
    /// <summary>If true, all timers are paused while the whole game is paused.</summary>
    public bool IsHandlingPauseManager { get; set; }
    /// <summary>In seconds.</summary>
    public float AutoSaveInterval { get; set; } = 5;
    /// <summary>The interval in seconds at which all events are reported, or 0 to disable it.</summary>
    public float AutoFlushInterval { get; set; }
    /// <summary>
    /// An event is reported as soon as it has run for this many seconds, even if it has not ended. If 0, it is reported
    /// when it ends.
    /// </summary>
    /// <remarks>
    /// If an event ends before it has run for this many seconds, it is not reported. But its time is kept, and
    /// continues when the event is started again.
    /// </remarks>
    public float FlushThreshold { get; set; }

    public void Dispose() => UpdateRunner.UpdateCallback -= Update;

    // ---- Events ----

    /// <summary>
    /// Starts measuring an event. If an event with this name is already running, ends it first. Adds an event ID to the
    /// parameters.
    /// </summary>
    public void StartTimedEvent(string? eventName, Dictionary<string, string>? parameters = null)
    {
        if (string.IsNullOrEmpty(eventName)) return;
        EndTimedEvent(eventName);
        if (_timers.TryGetValue(eventName, out var timer)) LogDetail($"Resumed timed event \"{eventName}\" ({timer.AccumulatedTime:N6})...");
        else
        {
            var id = $"{_sessionId}_{_eventCounter++}";
            parameters ??= [];
            parameters[TelemetryTimer.EventIdKey] = id;
            timer = new TelemetryTimer(eventName, parameters.ToJson()) { EventId = id };
            _timers[eventName] = timer;
            LogDetail($"Started timed event \"{eventName}\"");
        }
        timer.Start();
    }

    /// <param name="parameters">Ignored: the event keeps the parameters with which it was started.</param>
    public void EndTimedEvent(string? eventName, Dictionary<string, string>? parameters = null)
    {
        if (string.IsNullOrEmpty(eventName) || !_timers.TryGetValue(eventName, out var timer)) return;
        timer.Stop();
        int cutoff = KestryTelemetry.TimerCutoffThreshold;
        if (timer.AccumulatedTime > cutoff)
        {
            RemoveTimedEvent(eventName);
            Tracewell.LogError(LogTag, $"Removed timed event {eventName} (over cutoff: {timer.AccumulatedTime} / {cutoff}).");
        }
        else if (timer.AccumulatedTime < FlushThreshold)
            LogDetail($"Ended timed event \"{eventName}\" without flush (below threshold: {timer.AccumulatedTime:N6} / {FlushThreshold:N6}).");
        else
        {
            FlushTimedEvent(eventName);
            LogDetail($"Ended timed event \"{eventName}\" ({timer.AccumulatedTime:N6}).");
        }
    }

    /// <summary>Reports the duration of an event immediately. A running event is then measured again from 0.</summary>
    public void FlushTimedEvent(string? eventName)
    {
        if (string.IsNullOrEmpty(eventName) || !_timers.Remove(eventName, out var timer)) return;
        if (timer.IsStarted) _timers[eventName] = timer.Restart();
        // Updates the saved events, so that the time reported now is not reported again at the next launch.
        Save();
        LogDetail($"Flushed timed event \"{eventName}\" ({timer.AccumulatedTime:N6}).");
        Guard.Raise(OnEventEnded, timer);
    }

    public void RemoveTimedEvent(string eventName)
    {
        if (_timers.Remove(eventName)) Save();
    }

    public void ClearTimers()
    {
        _timers.Clear();
        Save();
    }

    public void FlushSavedTimers()
    {
        foreach (var (name, timer) in Load()) _timers.TryAdd(name, timer);
        if (_timers.Count > 0) LogDetail($"Flushing {_timers.Count} timed events...");
        foreach (var name in _timers.Keys.ToArray()) FlushTimedEvent(name);
        Save();
    }

    private void Update()
    {
        if ((_sinceSave += Clock.Delta) >= AutoSaveInterval)
        {
            _sinceSave = 0;
            Save();
        }
        if (IsPaused || IsHandlingPauseManager && PauseManager.Instance.IsPaused) return;
        if (AutoFlushInterval > 0 && (_sinceFlush += Clock.Delta) >= AutoFlushInterval)
        {
            _sinceFlush = 0;
            FlushSavedTimers();
        }
        foreach (var timer in _timers.Values)
        {
            timer.Update();
            if (FlushThreshold > 0 && timer.AccumulatedTime > FlushThreshold) _overThreshold.Add(timer);
        }
        foreach (var timer in _overThreshold) FlushTimedEvent(timer.EventName);
        _overThreshold.Clear();
    }

    // ---- Saving ----

    private void Save()
    {
        var records = new Hashtable();
        foreach (var (name, timer) in _timers) records[name] = timer.ToHashtable();
        var text = records.ToJson()!;
        SaveManager.Instance.Save(_saveKey, text);
        SaveManager.Instance.Save(_hashKey, GetMd5HashString(App.Identifier + text));
        LogTimers("Saved", _timers);
    }

    private bool HasValidHash(string text)
    {
        var savedHash = SaveManager.Instance.Load(_hashKey, "");
        return string.Equals(savedHash, GetMd5HashString(App.Identifier + text), StringComparison.OrdinalIgnoreCase);
    }

    private Dictionary<string, TelemetryTimer> Load()
    {
        var text = SaveManager.Instance.Load(_saveKey, "") ?? "";
        var loaded = new Dictionary<string, TelemetryTimer>();
        if (text.Length > 0 && !HasValidHash(text))
        {
            LogDetail("Failed to load timed events.");
            KestryTelemetry.LogDebug("Failed to load timed events. Invalid hash.");
            FrameLoop.Post(() => Guard.Raise(OnLoadValidationFailed));
            return loaded;
        }
        foreach (DictionaryEntry entry in text.HashtableFromJson())
        {
            var timer = loaded[(string)entry.Key] = new TelemetryTimer((string)entry.Key);
            timer.FromHashtable(entry.Value as Hashtable);
        }
        LogTimers("Loaded", loaded);
        return loaded;
    }

    private void LogDetail(string message)
    {
        if (IsDebugEnabled) Log.Info($"[{_saveKey}] {message}");
    }

    private void LogTimers(string action, Dictionary<string, TelemetryTimer> timers)
    {
        if (!IsDebugEnabled || timers.Count == 0) return;
        foreach (var (name, timer) in timers)
            LogDetail($"{action} timed event \"{name}\" ({timer.AccumulatedTime:N6}).");
        LogDetail($"{action} {timers.Count} timed events.");
    }

    /// <summary>Returns text such as "Place: Beach, With: Tansy", in the order of the dictionary.</summary>
    public static string GetParametersString(Dictionary<string, string>? parameters)
    {
        var texts = (parameters ?? []).Select(static parameter => $" {parameter.Key}: {parameter.Value},");
        return string.Concat(texts).TrimStart(' ').TrimEnd(',');
    }

    public static string GetMd5HashString(string text) =>
        Convert.ToHexString(MD5.HashData(Encoding.UTF8.GetBytes(text)));
}
