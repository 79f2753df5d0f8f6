using System.Globalization;
using Kestry.Analytics;
using Kestry.Authentication.Services;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Debugging;
using Kestry.Extensions;
using Kestry.Flow;
using Kestry.Hardware;
using Kestry.Ntp;
using Kestry.Saving;
using Kestry.Serialization.Json;
using Kestry.UserData;

namespace Kestry.KestryNetwork;

/// <summary>Reports the installation, each launch, and the advertising campaign that led to the installation.</summary>
public static class KestryNetworkTelemetry
{
    private const string FirstLaunchDateKey = "KestryNetworkFirstLaunchDate", TokenSentKey = "AttributionTokenSent";
    private const string Unknown = "Unknown";

    private static readonly Dictionary<string, string> s_audioOutputs = new()
    {
        ["Speakers"] = "Device",
        ["Speaker"] = "Device"
    };
    private static bool s_isFirstInstall;

    static KestryNetworkTelemetry() => Statics.Resetting += static () => s_isFirstInstall = false;

    private static KestryNetworkTracking? Record => KestryNetworkService.User?.UserTelemetry;

    // ---- Install ----

    /// <summary>Reports the installation. Only has an effect during the first launch.</summary>
    public static void LogInstall()
    {
        if (Record is not { } t || !SaveManager.Instance.IsFirstLaunch) return;
        var today = KestryNetworkUser.Today;
        var parameters = GetIdentity(t);
        parameters["icloud_enabled"] = t.iCloudEnabled.ToString();
        s_isFirstInstall = t is { KestryIDCreated: true, TotalNbInstall: <= 1, TotalNbLaunch: <= 1 };
        if (!t.KestryIDCreated)
        {
            // The player's ID already existed, so this is a reinstallation. If the device's backup has restored nothing
            // but the ID, add the missing data.
            if (t.TotalNbInstall <= 1) t.TotalNbInstall++;
            t.ReInstallDate ??= today;
        }
        parameters["total_nb_install"] = KestryNetworkUser.FormatNumber(t.TotalNbInstall);
        parameters["reinstall"] = s_isFirstInstall ? "false" : "true";
        parameters["install_date"] = t.InitialInstallDate = today;
        SetConnectionStatus(parameters);
        KestryNetworkService.User!.SaveTelemetry();
        KestryTelemetry.LogEvent(s_isFirstInstall ? "FirstInstall" : "Reinstall", parameters);
    }

    // ---- Launch ----

    public static void Launch()
    {
        if (Record is not { } t || SaveManager.IsInstanceNull) return;
        bool isFirst = SaveManager.Instance.IsFirstLaunch;
        t.TotalNbInstall = Math.Max(1, t.TotalNbInstall);
        var parameters = GetLaunchParameters(t);
        parameters["launch_from_first_install"] = isFirst && s_isFirstInstall ? "true" : "false";
        parameters["launch_from_reinstall"] = isFirst && !s_isFirstInstall ? "true" : "false";
        SetConnectionStatus(parameters);
        SetHardwareInfoProperties();
        KestryTelemetry.LogEvent("Launch", parameters);
    }

    internal static Dictionary<string, string> GetLaunchParameters(KestryNetworkTracking t)
    {
        var parameters = GetIdentity(t);
        parameters["initial_launch_date"] = FirstLaunchDate();
        parameters["total_nb_install"] = KestryNetworkUser.FormatNumber(t.TotalNbInstall);
        parameters["total_nb_launch"] = KestryNetworkUser.FormatNumber(t.TotalNbLaunch);
        return parameters;
    }

    private static Dictionary<string, string> GetIdentity(KestryNetworkTracking t) => new()
    {
        ["projectID"] = t.ProjectID ?? "",
        ["kestryID"] = KestryUserData.Instance.Fingerprint
    };

    private static string FirstLaunchDate()
    {
        var saved = SaveManager.Instance;
        if (!saved.ContainsKey(FirstLaunchDateKey)) saved.Save(FirstLaunchDateKey, KestryNetworkUser.Today);
        return saved.Load(FirstLaunchDateKey, "")!;
    }

    public static void SetConnectionStatus(Dictionary<string, string> parameters)
    {
        ArgumentNullException.ThrowIfNull(parameters);
        parameters["connection_status"] = App.Reachability == Reachability.None ? "offline" : "online";
        parameters["connection_type"] = App.Reachability switch
        {
            Reachability.None => "No Connection",
            Reachability.LocalNetwork => "wifi",
            _ => "cellular"
        };
    }

    // ---- The device ----

    public static void SetHardwareInfoProperties()
    {
        var hardware = CoreServices.Get<IHardwareService>();
        var storage = hardware?.GetDevice<IStorage>();
        var battery = hardware?.GetDevice<IBattery>();
        var speaker = hardware?.GetDevice<ISpeaker>();
        int memory = hardware?.SystemMemorySize ?? Device.MemoryMegabytes;
        var architecture = KestryNetworkNativeUtilities.GetAndroidDeviceArchitecture();
        var offset = ValidatedTime.LocalTime - ValidatedTime.UtcTime;
        var roundedOffset = TimeSpan.FromMinutes(Math.Round(offset.TotalMinutes));
        float level = battery?.Level ?? -1;
        var batteryStatus = battery?.Status ?? BatteryStatus.Unknown;
        if (battery is { Level: 1, Status: BatteryStatus.Charging }) batteryStatus = BatteryStatus.Full;
        var properties = new Hashtable
        {
            ["DEVICE_RAM"] = memory < 1 ? Unknown : KestryNetworkUser.FormatNumber(memory),
            ["DEVICE_ARCHITECTURE"] = string.IsNullOrEmpty(architecture) ? Unknown : architecture,
            ["DEVICE_TOTAL_STORAGE"] = Megabytes(storage?.TotalSize),
            ["DEVICE_CURRENT_STORAGE"] = Megabytes(storage?.AvailableFreeSpace),
            ["DEVICE_REMAINING_STORAGE"] = storage is { TotalSize: > 0 }
                ? Percent((double)storage.AvailableFreeSpace / storage.TotalSize)
                : Unknown,
            ["DEVICE_TIMEZONE"] = "UTC" + roundedOffset.ToString("c", CultureInfo.InvariantCulture),
            ["DEVICE_BATTERY_STATE"] = batteryStatus.ToString(),
            ["DEVICE_BATTERY_LEVEL"] = level < 0 ? "NoBattery" : Percent(level),
            ["DEVICE_ASPECTRATIO"] = KestryNetworkHardwareSettings.GetAspectRatio(),
            ["DEVICE_VOLUME_SOURCE"] = AudioOutput(speaker?.AudioSource),
            ["DEVICE_VOLUME_LEVEL"] = Percent(speaker?.VolumeRatio ?? 0)
        };
        KestryTelemetry.SetUserProperties(properties);
    }

    public static string AudioOutput(string? source) => source switch
    {
        null or "" => Unknown,
        _ when s_audioOutputs.TryGetValue(source, out var name) => name,
        _ when source.Contains("Bluetooth", StringComparison.Ordinal) => "Bluetooth",
        _ when source.Contains("Headphone", StringComparison.Ordinal) => "Headphone",
        _ => source
    };

    private static string Megabytes(long? bytes) =>
        bytes is > 0 ? (bytes.Value >> 20).ToString(CultureInfo.InvariantCulture) : Unknown;

    // Rounds first, because 57% as a float is slightly less than 0.57, and would become 56%.
    private static string Percent(double ratio) =>
        Math.Truncate(Math.Round(ratio * 100, 4)).ToString(CultureInfo.InvariantCulture) + "%";

    // ---- Attribution ----

    /// <summary>
    /// Asks the publisher's server which campaign a token belongs to, and reports this campaign. After the first
    /// response, further tokens are ignored.
    /// </summary>
    public static void PostAttributionTokenEvent(string token)
    {
        if (DataSharing.IsOnHold())
        {
            DataSharing.WhenAllowed(() => PostAttributionTokenEvent(token));
            return;
        }
        if (Record is not { } t || SaveManager.Instance.Load(TokenSentKey, false)) return;
        if (OnlineServices.Instance is not { AttributionURL: { Length: > 0 } host } services) return;
        var isInternal = (CoreServices.Get<IAuthenticationService>()?.IsAuthenticated == true).ToString();
        var id = KestryUserData.Instance.PrivateId;
        var body = KestryJson.JSONEncode(new OrderedTable
        {
            ["token"] = token,
            ["is_dev"] = isInternal,
            ["kestryID"] = id,
            ["projectID"] = t.ProjectID
        })!;
        var environment = t.ProjectID == services.TestProjectID ? "dev" : "live";
        var query = $"id={Uri.EscapeDataString(id)}&app={Uri.EscapeDataString(t.ProjectID ?? "")}";
        var address = $"{host.TrimEnd('/')}/{environment}/v2/ios-search-ads-attribution?{query}";
        if (!Uri.TryCreate(address, UriKind.Absolute, out var uri)) return;

        var request = WebRequest.Post(uri, System.Text.Encoding.UTF8.GetBytes(body), "application/json");
        request.Completed += response =>
        {
            // After an error, the request is repeated when the next attribution token arrives.
            if (response.Result != WebResult.Success)
                Tracewell.LogNative("AdServices", response.Error);
            else if (KestryJson.JSONDecode(response.Handler.Text) is Hashtable properties)
                OnAttributed(t, isInternal, properties);
            else
                Tracewell.LogNative("AdServices", "The response is empty or incomplete");
            response.Dispose();
        };
        request.Send();
    }

    private static void OnAttributed(KestryNetworkTracking t, string isInternal, Hashtable properties)
    {
        KestryTelemetry.SetUserProperties(properties);
        SaveManager.Instance.Save(TokenSentKey, true);
        if (t.TotalNbInstall > 1 || t.TotalNbLaunch > 1) s_isFirstInstall = false;
        KestryTelemetry.LogEvent("IdentifySource", new()
        {
            ["kestryID"] = KestryUserData.Instance.Fingerprint,
            ["icloud_enabled"] = t.iCloudEnabled.ToString(),
            ["is_dev"] = isInternal,
            ["projectID"] = t.ProjectID ?? "",
            ["type"] = "UA",
            ["source"] = "SearchAds",
            ["install_date"] = t.InitialInstallDate ?? "",
            ["total_nb_install"] = KestryNetworkUser.FormatNumber(t.TotalNbInstall),
            ["reinstall"] = s_isFirstInstall ? "false" : "true"
        });
    }
}

/// <summary>Reports a launch when the player returns after the app was in the background for a long time.</summary>
public static class ResumeLaunch
{
    private const string GameLoop = "GameLoop";

    private static readonly Dictionary<string, string> s_entryPoints = new()
    {
        ["CROSS_PROMO_DRAWER"] = "LandingPage",
        ["LANDING_PAGE"] = "LandingPage",
        ["SETTINGS"] = "Settings",
        ["AGE_GATE"] = "AgeGate"
    };

    private static double s_pauseTime;

    static ResumeLaunch() => Statics.Resetting += static () => s_pauseTime = 0;

    public static void Init()
    {
        ApplicationPauseRelay.OnApplicationPaused -= OnApplicationPaused;
        ApplicationPauseRelay.OnApplicationPaused += OnApplicationPaused;
    }

    private static void OnApplicationPaused(bool isPaused)
    {
        double now = ValidatedTime.UtcTime.ToUnixTime();
        var secondsAway = now - s_pauseTime;
        bool wasAway = !isPaused && s_pauseTime > 0;         // 0 if the app was minimised before Init was called
        s_pauseTime = isPaused ? now : 0;
        double minSeconds = KestryNetworkService.Configuration?.ResumeLaunchInterval ?? 0;
        if (wasAway && secondsAway >= minSeconds) Log(secondsAway);
    }

    private static void Log(double seconds)
    {
        if (KestryNetworkService.User?.UserTelemetry is not { } t) return;
        var parameters = KestryNetworkTelemetry.GetLaunchParameters(t);
        float minutes = MathExtensions.TruncateToTwoDecimals((float)(seconds / 60));
        parameters["duration_minimized"] = minutes.ToString(CultureInfo.InvariantCulture);
        KestryNetworkTelemetry.SetConnectionStatus(parameters);
        var view = FlowManager.IsInstanceNull ? null : FlowManager.Instance.CurrentView;
        string viewKey = view == null ? "" : view.Key ?? "";
        parameters["resume_entry_point"] = s_entryPoints.GetValueOrDefault(viewKey, GameLoop);
        KestryTelemetry.LogEvent("ResumeLaunch", parameters);
    }
}

public static class MathExtensions
{
    private const double PERCENTAGE = 100;

    public static double Truncate(double value) => Math.Truncate(value);
    /// <summary>Rounds to the nearest value in spite of its name. Halves are rounded away from zero.</summary>
    public static float TruncateToTwoDecimals(float value) => MathF.Round(value, 2, MidpointRounding.AwayFromZero);
    public static double TruncateTwoDecimalsNoRounding(double value) => Math.Truncate(value * PERCENTAGE) / PERCENTAGE;
}
