using System.Globalization;
using Kestry.Extensions;
using Kestry.Pausing;
using Kestry.Serialization.Json;

namespace Kestry.Analytics;

/// <summary>
/// Measures the duration of an analytics event, without the time during which the device was in standby.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class TelemetryTimer(string eventName, string? parametersJson = null)
{
    public const string EventIdKey = "EVENT_ID";

    private const string EventNameKey = "EVENT_NAME", AccumulatedTimeKey = "ACCUMULATED_TIME", ParametersJsonKey = "PARAMETERS_JSON", ParametersDelimiter = "; ";
    private const float MaxFrameTime = 1;

    public string? EventName { get; private set; } = eventName;
    public string? EventId { get; set; }
    public string? ParametersJson { get; private set; } = parametersJson;
    /// <summary>In seconds.</summary>
    public float AccumulatedTime { get; private set; }
    public bool IsStarted { get; private set; }
    /// <summary>If true, the timer is paused while the whole game is paused.</summary>
    public bool IsHandlingPauseManager { get; set; }

    public Dictionary<string, string> ParametersDictionary => ParametersJson.HashtableFromJson()
        .Cast<DictionaryEntry>()
        .Where(static entry => entry.Value is not null)
        .ToDictionary(
            static entry => (string)entry.Key,
            static entry => Convert.ToString(entry.Value, CultureInfo.InvariantCulture)!);

    /// <summary>The parameters sorted by name, such as "Place: Beach; With: Tansy".</summary>
    public string ParametersString => string.Join(ParametersDelimiter,
        from DictionaryEntry entry in ParametersJson.HashtableFromJson()
        where entry.Key is not EventIdKey
        orderby (string)entry.Key
        select $"{entry.Key}: {entry.Value as string}");

    public void Start(bool reset = false)
    {
        if (reset) Reset();
        IsStarted = true;
    }

    public void Stop() => IsStarted = false;

    /// <summary>Returns a new timer that measures the same event from 0.</summary>
    /// <remarks>The old timer keeps its time, because event handlers may still read it.</remarks>
    internal TelemetryTimer Restart() => new(EventName!, ParametersJson)
    {
        EventId = EventId,
        IsStarted = true
    };

    public void Reset()
    {
        AccumulatedTime = 0;
        Stop();
    }

    /// <summary>Has to be called once per frame.</summary>
    /// <remarks>Frames that took more than a second are not counted, because the device was in standby.</remarks>
    public void Update()
    {
        if (!IsStarted || IsHandlingPauseManager && PauseManager.Instance.IsPaused) return;
        float delta = Clock.UnscaledDelta;
        if (delta <= MaxFrameTime) AccumulatedTime += delta;
        else KestryTelemetry.LogEvent("DEBUG.Timer.DeltaTime", new()
        {
            ["AccumulatedTime"] = AccumulatedTime.ToString(CultureInfo.InvariantCulture), ["UnscaledDeltaTime"] = delta.ToString(CultureInfo.InvariantCulture), ["EventName"] = EventName ?? ""
        });
    }

    public Hashtable ToHashtable() => new()
    {
        [EventNameKey] = EventName, [AccumulatedTimeKey] = AccumulatedTime, [ParametersJsonKey] = ParametersJson, [EventIdKey] = EventId
    };

    public void FromHashtable(Hashtable? table)
    {
        if (table is null) return;
        if (table.ContainsKey(EventNameKey)) EventName = table[EventNameKey] as string;
        if (table.ContainsKey(ParametersJsonKey)) ParametersJson = table[ParametersJsonKey] as string;
        if (table.ContainsKey(EventIdKey)) EventId = table[EventIdKey] as string;
        AccumulatedTime = table.GetValue(AccumulatedTimeKey, AccumulatedTime);
    }
}
