using System.Security.Cryptography;
using System.Text;
using Kestry.Serialization.Json;
using Kestry.UserData;
using Kestry.Utilities;

namespace Kestry.Analytics.Amplitude;

/// <summary>
/// Sends analytics events to a server every few seconds, as a JSON list. Does nothing without a server URL.
/// </summary>
/// <remarks>Events that have not been sent when the app quits are sent at the next launch.</remarks>
public sealed class EventSender : IAmplitudeSdk
{
    // Maximum number of events that wait to be sent; further events replace old ones.
    private const int MaxWaitingEvents = 300;
    private const double SendInterval = 5, MaxSendInterval = 300;

    private readonly List<Hashtable> _waiting = [];
    private readonly Dictionary<string, object> _knownProperties = [];
    // User properties that have changed since the last event.
    private Hashtable _newProperties = [];
    private string _key = "", _user = "";
    private Uri? _address;
    private WebRequest? _request;
    private Hashtable[] _unconfirmed = [];                          // sent, but not confirmed by the server yet
    private double _interval = SendInterval, _nextSendTime, _propertiesDeadline;

    private static string FilePath => Path.Combine(App.PersistentFolder, "Events.json");

    public void Initialize(string apiKey, string? userId)
    {
        if (SafeFile.ReadWithBackup(FilePath, Deserialize) is { } unsent) _waiting.AddRange(unsent.OfType<Hashtable>());
        _key = apiKey;
        // Only a hash of the ID is sent, because the ID itself gives access to the player's saved values.
        _user = userId is null ? "" : Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(userId)));
        UpdateRunner.UpdateCallback += Update;
        App.Paused += isPaused =>
        {
            if (isPaused) SaveSoon();
        };
        // Saves events that were logged after the window was hidden.
        App.Quitting += SaveSoon;
    }

    public void SetServerUrl(string url)
    {
        bool isWebAddress = Uri.TryCreate(url, UriKind.Absolute, out var address) && address.Scheme is "http" or "https";
        _address = isWebAddress ? address : null;
    }

    // These methods do nothing: this class collects no data about the device or its location, and has no sessions and
    // no log.
    public void SetTrackingOptions(IReadOnlyDictionary<string, bool> options) { }
    public void EnableCoppaControl() { }
    public void TrackSessionEvents(bool isEnabled) { }
    public void SetLogging(bool isEnabled) { }

    // ---- Events and user properties ----

    public void SetOnceUserProperty(string name, string value) => AddChange("once", name, value);
    public void AddUserProperty(string name, int value) => AddChange("add", name, value);
    public void AddUserProperty(string name, Dictionary<string, object> values) => AddChange("add", name, values);
    public void AppendUserProperty(string name, Dictionary<string, object> values) => AddChange("append", name, values);

    public void SetUserProperties(Dictionary<string, object> properties)
    {
        foreach (var (name, value) in properties)
        {
            if (Equals(_knownProperties.GetValueOrDefault(name), value)) continue;
            _knownProperties[name] = value;
            AddChange("set", name, value);
        }
    }

    public void LogEvent(string name, Dictionary<string, object>? parameters)
    {
        if (_address is null) return;
        if (_waiting.Count == 0 && _request is null) _nextSendTime = Clock.UnscaledTime + _interval;
        if (_waiting.Count == MaxWaitingEvents) DropOldest();
        _waiting.Add(new OrderedTable
        {
            ["name"] = name,
            ["time"] = Clock.UtcNow.ToString("o"),
            ["key"] = _key,
            ["user"] = _user,
            ["parameters"] = parameters?.ToDictionary(static pair => pair.Key, static pair => (object?)pair.Value),
            ["facts"] = _newProperties
        });
        _newProperties = [];
    }

    // Save runs at the end of the frame, after all other components have logged their last events.
    private void SaveSoon() => Scribe.SaveSoon(Save);

    // Not called after each event, because this would write to the disk after each tap. If the app is killed, events
    // that were neither sent nor saved are lost.
    private void Save()
    {
        if (_newProperties.Count > 0) LogEvent("Facts", null);
        Hashtable[] unsent = [.. _unconfirmed, .. _waiting];
        if (unsent.Length == 0) Scribe.Delete(FilePath);
        else Scribe.Write(FilePath, () => Serialize(unsent), SafeFile.Write);
    }

    private static byte[] Serialize(Hashtable[] events) => Encoding.ASCII.GetBytes(KestryJson.JSONEncode(events)!);
    private static ArrayList? Deserialize(byte[] file) =>
        KestryJson.JSONDecode(Encoding.ASCII.GetString(file)) as ArrayList;

    /// <summary>
    /// Removes the oldest event that contains no changes of user properties. If all events contain changes, removes the
    /// oldest one.
    /// </summary>
    /// <remarks>
    /// Each change of a user property is sent with only one event. If this event were removed, the change would be
    /// lost.
    /// </remarks>
    private void DropOldest()
    {
        int index = _waiting.FindIndex(static waiting => waiting["facts"] is Hashtable { Count: 0 });
        _waiting.RemoveAt(Math.Max(0, index));
    }

    private void AddChange(string operation, string name, object value)
    {
        // An event can contain only one "add", "append" or "once" for each property. If one is already waiting, send it
        // first. A "set" can replace an earlier one.
        if (operation != "set" && _newProperties[operation] is Hashtable pending && pending.Contains(name))
            LogEvent("Facts", null);
        if (_newProperties.Count == 0) _propertiesDeadline = Clock.UnscaledTime + SendInterval;
        if (_newProperties[operation] is not Hashtable changes) _newProperties[operation] = changes = [];
        changes[name] = value;
    }

    // ---- Sending ----

    private void Update()
    {
        // Changed user properties are sent with the next event. If no event is logged in time, they are sent in an
        // event of their own.
        bool isIdle = _waiting.Count == 0 && _request is null;
        if (isIdle && _newProperties.Count > 0 && Clock.UnscaledTime >= _propertiesDeadline) LogEvent("Facts", null);
        if (_waiting.Count == 0 || _request is not null || _address is null) return;
        if (Clock.UnscaledTime < _nextSendTime) return;
        if (DataSharing.IsOnHold())
        {
            _nextSendTime = Clock.UnscaledTime + SendInterval;
            return;
        }
        _unconfirmed = [.. _waiting];
        _waiting.Clear();
        _request = WebRequest.Post(_address, Serialize(_unconfirmed), "application/json");
        _request.Completed += request =>
        {
            bool isDelivered = request.Result == WebResult.Success;
            if (!isDelivered)
            {
                Log.WarnOnce($"Events could not be sent to {_address} and will be sent again: {request.Error}");
                _waiting.InsertRange(0, _unconfirmed);
                while (_waiting.Count > MaxWaitingEvents) DropOldest();
            }
            _interval = isDelivered ? SendInterval : Math.Min(_interval * 2, MaxSendInterval);
            _nextSendTime = Clock.UnscaledTime + _interval;
            (_request, _unconfirmed) = (null, []);
            if (!isDelivered || SafeFile.Exists(FilePath)) SaveSoon();
            request.Dispose();
        };
        _request.Send();
    }
}
