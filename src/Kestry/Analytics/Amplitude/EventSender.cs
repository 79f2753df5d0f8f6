using System.Security.Cryptography;
using System.Text;
using Kestry.Serialization.Json;
using Kestry.Utilities;

namespace Kestry.Analytics.Amplitude;

/// <summary>
/// Sends events as a list in JSON, a few seconds' worth at a time. It does nothing without an address, and while nobody answers it keeps the
/// latest ones only. What nobody has taken when the program ends is sent at the next start.
/// </summary>
/// <remarks>
/// They are written down when the window is hidden or closed, and when a server has refused them. Otherwise they are on their way within seconds: that much is
/// lost with a program that is killed, and no tap costs the disk anything.
/// </remarks>
public sealed class EventSender : IAmplitudeSdk
{
    private const int MostKept = 300;
    private const double Pause = 5, LongestPause = 300;

    private readonly List<Hashtable> _waiting = [];
    private readonly Dictionary<string, object> _properties = [];
    private Hashtable _facts = [];                           // what is new about the user since the last event
    private string _key = "", _user = "";
    private Uri? _address;
    private WebRequest? _request;
    private Hashtable[] _sent = [];                          // nobody has said yet that they have come
    private double _pause = Pause, _sendAt, _factsAt;

    static EventSender() => Statics.Resetting += static () => MustWait = static () => false;

    /// <summary>While this returns true, events are kept on the device. The game holds them until a parent has confirmed the legal notice.</summary>
    public static Func<bool> MustWait { get; set; } = static () => false;

    private static string File => Path.Combine(App.PersistentFolder, "Events.json");

    public void Initialize(string apiKey, string? userId)
    {
        if (SafeFile.ReadWithBackup(File, static bytes => KestryJson.JSONDecode(Encoding.ASCII.GetString(bytes)) as ArrayList) is { } left) _waiting.AddRange(left.OfType<Hashtable>());
        _key = apiKey;
        // The id itself opens the player's saved values to whoever knows it.
        _user = userId is null ? "" : Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(userId)));
        UpdateRunner.UpdateCallback += Update;
        App.Paused += isPaused =>
        {
            if (isPaused) SaveSoon();
        };
        App.Quitting += SaveSoon;                            // it may have been hidden for long
    }

    public void SetServerUrl(string url) => _address = Uri.TryCreate(url, UriKind.Absolute, out var address) && address.Scheme is "http" or "https" ? address : null;

    // It asks for nothing about the device or its place, and has no sessions and no log of its own.
    public void SetTrackingOptions(IReadOnlyDictionary<string, bool> options) { }
    public void EnableCoppaControl() { }
    public void TrackSessionEvents(bool isEnabled) { }
    public void SetLogging(bool isEnabled) { }

    // ---- What there is to tell ----

    public void SetOnceUserProperty(string name, string value) => Tell("once", name, value);
    public void AddUserProperty(string name, int value) => Tell("add", name, value);
    public void AddUserProperty(string name, Dictionary<string, object> values) => Tell("add", name, values);
    public void AppendUserProperty(string name, Dictionary<string, object> values) => Tell("append", name, values);

    public void SetUserProperties(Dictionary<string, object> properties)
    {
        foreach (var (name, value) in properties)
        {
            if (Equals(_properties.GetValueOrDefault(name), value)) continue;
            _properties[name] = value;
            Tell("set", name, value);
        }
    }

    public void LogEvent(string name, Dictionary<string, object>? parameters)
    {
        if (_address is null) return;
        if (_waiting.Count == 0 && _request is null) _sendAt = Clock.UnscaledTime + _pause;
        if (_waiting.Count == MostKept) LeaveOne();
        _waiting.Add(new OrderedTable { ["name"] = name, ["time"] = Clock.UtcNow.ToString("o"), ["key"] = _key, ["user"] = _user, ["parameters"] = parameters?.ToDictionary(static pair => pair.Key, static pair => (object?)pair.Value), ["facts"] = _facts });
        _facts = [];
    }

    // By then all have told of the end what they have to tell.
    private void SaveSoon() => Scribe.SaveSoon(Save);

    private void Save()
    {
        if (_facts.Count > 0) LogEvent("Facts", null);
        Hashtable[] left = [.. _sent, .. _waiting];
        if (left.Length == 0) Scribe.Delete(File);
        else Scribe.Write(File, () => Spell(left), SafeFile.Write);
    }

    private static byte[] Spell(Hashtable[] events) => Encoding.ASCII.GetBytes(KestryJson.JSONEncode(events)!);

    /// <summary>The oldest one that tells nothing of the user: each fact is told but once.</summary>
    private void LeaveOne() => _waiting.RemoveAt(Math.Max(0, _waiting.FindIndex(static waiting => waiting["facts"] is Hashtable { Count: 0 })));

    private void Tell(string how, string name, object value)
    {
        if (how != "set" && _facts[how] is Hashtable told && told.Contains(name)) LogEvent("Facts", null);         // the second one adds to the first
        if (_facts.Count == 0) _factsAt = Clock.UnscaledTime + Pause;
        if (_facts[how] is not Hashtable facts) _facts[how] = facts = [];
        facts[name] = value;
    }

    // ---- Sending ----

    private void Update()
    {
        if (_facts.Count > 0 && _waiting.Count == 0 && _request is null && Clock.UnscaledTime >= _factsAt) LogEvent("Facts", null);      // no event came that could take them along
        if (_waiting.Count == 0 || _request is not null || _address is null || Clock.UnscaledTime < _sendAt || MustWait()) return;
        _sent = [.. _waiting];
        _waiting.Clear();
        _request = WebRequest.Post(_address, Spell(_sent), "application/json");
        _request.Completed += request =>
        {
            bool isDelivered = request.Result == WebResult.Success;
            if (!isDelivered)
            {
                Log.WarnOnce($"{_address} takes no events: {request.Error}; they are sent again");
                _waiting.InsertRange(0, _sent);
                while (_waiting.Count > MostKept) LeaveOne();
            }
            _pause = isDelivered ? Pause : Math.Min(_pause * 2, LongestPause);
            _sendAt = Clock.UnscaledTime + _pause;
            (_request, _sent) = (null, []);
            if (!isDelivered || SafeFile.Exists(File)) SaveSoon();
            request.Dispose();
        };
        _request.Send();
    }
}
