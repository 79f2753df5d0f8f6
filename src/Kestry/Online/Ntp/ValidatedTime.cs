using System.Globalization;
using Kestry.Configurations;
using Kestry.Debugging;
using Kestry.Networking;
using Kestry.Patterns.Singleton;
using Kestry.Saving;

namespace Kestry.Ntp;

/// <summary>
/// The current time according to a time server, independent of the device's clock, and whether it can be trusted. The
/// device's clock is used until a server has responded.
/// </summary>
[UnscaledTime]
public sealed class ValidatedTime : SingletonComponent<ValidatedTime>
{
    private const string ServerTimeKey = "UtcServerTime", SecondsKey = "SecondsSinceServerResponse", LogTag = nameof(ValidatedTime);
    private const float AttemptTimeout = 1;

    private static ValidatedTimeConfiguration? s_configuration;
    private static bool s_hasReceivedServerResponse;
    private static DateTime s_referenceTime = Clock.UtcNow;
    private static double s_referenceTimestamp = Clock.RealTime;
    private static (DateTime Time, double Timestamp)? s_unconfirmedResponse;

    private bool _hasRegisteredKeys;
    private int _lastSecond;

    static ValidatedTime() => Statics.Resetting += static () =>
    {
        s_configuration = null;
        Client = null;
        s_hasReceivedServerResponse = false;
        s_unconfirmedResponse = null;
        UtcTime = Clock.UtcNow;
        ResponseReceived = null;
        TrustChanged = null;
    };

    /// <summary>
    /// Raised when a time from the server was accepted, because it is later than the last one or is a confirmed
    /// correction.
    /// </summary>
    public static event Action<ValidatedTime>? ResponseReceived;
    public static event Action<bool>? TrustChanged;

    /// <summary>
    /// If this is null, <see cref="Refresh"/> creates a client for the time server in <see cref="OnlineServices"/>.
    /// </summary>
    internal static NtpClient? Client { get; set; }

    public static DateTime UtcTime
    {
        get => s_referenceTime.AddSeconds(Clock.RealTime - s_referenceTimestamp);
        set => (s_referenceTime, s_referenceTimestamp) = (value, Clock.RealTime);
    }

    public static DateTime LocalTime => UtcTime.ToLocalTime();

    /// <summary>The time in the last response, which may be from an earlier session.</summary>
    public static DateTime UtcServerTime
    {
        get
        {
            const DateTimeStyles styles = DateTimeStyles.AssumeUniversal | DateTimeStyles.AdjustToUniversal;
            bool isKnown = DateTime.TryParse(Load(ServerTimeKey), CultureInfo.InvariantCulture, styles, out var time);
            return isKnown ? time : DateTime.MinValue;
        }
        private set => Save(ServerTimeKey, value.ToString(CultureInfo.InvariantCulture));
    }

    /// <summary>Does not include the time while the app was closed.</summary>
    /// <remarks>Updated once per <see cref="ValidatedTimeConfiguration.RefreshInterval"/>.</remarks>
    public static int SecondsSinceServerResponse
    {
        get => int.TryParse(Load(SecondsKey), CultureInfo.InvariantCulture, out int seconds) ? seconds : 0;
        private set => Save(SecondsKey, value.ToString(CultureInfo.InvariantCulture));
    }

    public static bool IsTrusted
    {
        get
        {
            if (s_configuration is not { ErrorMargin: var margin }) return false;
            bool isAccurate = (UtcTime - UtcServerTime).Duration() <= margin;
            return isAccurate && margin.TotalSeconds > SecondsSinceServerResponse;
        }
    }

    public override string ToString() => string.Create(CultureInfo.InvariantCulture,
        $"IsTrusted=\"{IsTrusted}\", LocalTime=\"{LocalTime}\", UtcTime=\"{UtcTime}\"");

    /// <summary>Requests the time from the server, if there is one and the internet can be reached.</summary>
    public static void Refresh()
    {
        if (!s_hasReceivedServerResponse) UtcTime = Clock.UtcNow;
        if (Client is null && OnlineServices.Instance is { TimeServer: { Length: > 0 } server })
            Client = new NtpClient(server);
        if (KestryInternetReachability.IsInternetReachable) Client?.RequestInternetTime(Accept, null, AttemptTimeout);
    }

    private static void Accept(DateTime time)
    {
        Tracewell.Log(LogTag, string.Create(CultureInfo.InvariantCulture, $"NTP Time Received: {time}"));
        if (time <= UtcServerTime && !IsCorrection(time)) return;
        s_unconfirmedResponse = null;
        bool wasTrusted = IsTrusted;
        s_hasReceivedServerResponse = true;
        SecondsSinceServerResponse = 0;
        UtcServerTime = time;
        UtcTime = time;
        Guard.Raise(ResponseReceived, Instance);
        if (IsTrusted is var isTrusted && isTrusted != wasTrusted) Guard.Raise(TrustChanged, isTrusted);
    }

    /// <summary>Returns true if the last accepted time was wrong: two responses agree on a much earlier time.</summary>
    /// <remarks>
    /// Without this check, a single wrong response that is years ahead would cause all correct times to be rejected for
    /// years.
    /// </remarks>
    private static bool IsCorrection(DateTime time)
    {
        if (s_configuration is not { ErrorMargin: var margin } || UtcServerTime - time <= margin) return false;
        bool isConfirmed = false;
        if (s_unconfirmedResponse is { } first)
        {
            var elapsed = TimeSpan.FromSeconds(Clock.RealTime - first.Timestamp);
            isConfirmed = (time - first.Time - elapsed).Duration() < TimeSpan.FromMinutes(1);
        }
        s_unconfirmedResponse = (time, Clock.RealTime);
        return isConfirmed;
    }

    // ---- Lifecycle ----

    public override void Initialize()
    {
        base.Initialize();
        // Loads its document when the data server client starts.
        s_configuration = DynamicConfiguration.Create<ValidatedTimeConfiguration>();
        _lastSecond = (int)Clock.RealTime;
        RegisterKeys();
        Refresh();
    }

    protected override void OnEnabled() => KestryInternetReachability.ReachabilityChanged += OnReachabilityChanged;
    protected override void OnDisabled() => KestryInternetReachability.ReachabilityChanged -= OnReachabilityChanged;

    protected override void OnPaused(bool paused)
    {
        if (!paused) Refresh();
    }

    protected override void Update()
    {
        // This component may be created before the save manager, which it needs to save the time.
        if (!_hasRegisteredKeys && RegisterKeys()) Refresh();
        if (s_configuration is not { RefreshInterval: var interval }) return;
        if (interval > 0)
        {
            int second = (int)Clock.RealTime, before = _lastSecond;
            _lastSecond = second;
            if (second / interval == before / interval) return;
            SecondsSinceServerResponse += interval;
        }
        if (!IsTrusted) Refresh();
    }

    private static void OnReachabilityChanged(bool isReachable)
    {
        if (isReachable) Refresh();
    }

    // ---- Save data ----

    private bool RegisterKeys()
    {
        if (SaveManager.IsInstanceNull) return false;
        SaveManager.Instance.AddEncryptedKey(SecondsKey);
        SaveManager.Instance.AddEncryptedKey(ServerTimeKey);
        return _hasRegisteredKeys = true;
    }

    private static void Save(string key, string text)
    {
        if (!SaveManager.IsInstanceNull) SaveManager.Instance.Save(key, text);
    }

    private static string? Load(string key) =>
        SaveManager.IsInstanceNull ? null : SaveManager.Instance.Load(key, (string?)null);
}
