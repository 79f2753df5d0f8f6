using System.Globalization;
using Kestry.Advertisements;
using Kestry.Analytics;
using Kestry.Debugging;
using Kestry.Saving;
using Kestry.Serialization.Json;
using Kestry.Timing;
using Kestry.UserData;
using Kestry.Utilities;

namespace Kestry.KestryNetwork;

/// <summary>Saved data about this installation and its player.</summary>
/// <remarks>The names and the order of the fields are part of the save format.</remarks>
public sealed class KestryNetworkTracking
{
    public string? ProjectID;
    /// <summary>
    /// True if <see cref="KestryUserData.PrivateId"/>, the random ID of this installation, was created in this session.
    /// </summary>
    public bool KestryIDCreated;
    /// <summary>How often the app was installed and launched.</summary>
    /// <remarks>Earlier installations are included if a backup has restored this data.</remarks>
    public int TotalNbInstall, TotalNbLaunch;
    /// <summary>Whether cloud saving is enabled, on any platform. ReInstall is not used.</summary>
    public bool iCloudEnabled, ReInstall;
    // Dates of the very first installation, the current one and the last reinstallation, in the format "yyyy-MM-dd".
    public string? FirstTimeInstallDate, InitialInstallDate, ReInstallDate;
    /// <summary>Not used, but part of the save format.</summary>
    public bool SearchAdDataAvailable;
    /// <summary>
    /// Only counts ads that appeared by themselves, not those that the player has opened with the hub button.
    /// </summary>
    public int TotalAdsSeen;
    /// <summary>Codes of the publisher's apps on this device, separated by commas.</summary>
    public string? ListOfInstalledApps;
    /// <summary>Days since <see cref="FirstTimeInstallDate"/> and since <see cref="ReInstallDate"/>.</summary>
    public int NbDaysSinceInitialInstall, NbDaysSinceReInstall;
    public int TotalRewardedAdsCached, TotalRewardedAdsViewed, TotalRewardedAdButtonTaps, TotalCurrencyFromRewardedAds;
    public bool RewardedAdsEligible;

    /// <summary>
    /// Creates the data of a new player. These defaults are not used for older save data: fields that are missing there
    /// become empty, false or 0.
    /// </summary>
    public static KestryNetworkTracking CreateDefault() => new()
    {
        ProjectID = "Unknown",
        ListOfInstalledApps = "Unknown",
        RewardedAdsEligible = true
    };
}

/// <summary>Loads and saves the data of this installation, and reports parts of it as user properties.</summary>
public sealed class KestryNetworkUser
{
    internal const string DateFormat = "yyyy-MM-dd";
    private const string Key = KestryNetworkConfiguration.ConfigurationKey;
    private const string FirstInstallKey = "KestryNetworkFirstInstall", Unknown = "UNKNOWN";

    static KestryNetworkUser() => Statics.Resetting += static () => TotalSpending = static () => 0;

    public KestryNetworkUser()
    {
        Tracewell.LogNative("KNW", "Loading SaveData from KeyChain");
        UserTelemetry = JsonStorage.Load<KestryNetworkTracking>(Key) ?? KestryNetworkTracking.CreateDefault();
    }

    public KestryNetworkTracking UserTelemetry { get; }

    public static string PlayerTierByLocale => PlayerDefinition.CountryTierByLocale();
    public static string PlayerSpendingTier => RevenueDefinition.GetPlayerSpendingTier(TotalSpending());
    /// <summary>Returns how much the player has spent, in the currency of the store.</summary>
    /// <remarks>Set by apps that sell something.</remarks>
    public static Func<float> TotalSpending { get; set; } = static () => 0;

    internal static string Today => Timestamp.GetDateTime().ToString(DateFormat, CultureInfo.InvariantCulture);

    public void SaveTelemetry() => JsonStorage.Save(Key, UserTelemetry);

    /// <summary>
    /// Counts this launch. If it is the first one after an installation, also saves today's date as the date of the
    /// installation.
    /// </summary>
    public void InitializeUserTelemetry(string projectID)
    {
        UserTelemetry.ProjectID = projectID;
        AdvertisementHelper.AdvertisementsReady +=
            () => AdvertisementStatusHandler.RegisterAdvertisementCallbacks(OnAdSeenByUser);
        KestryTelemetry.OnAttributionTokenReceived += KestryNetworkTelemetry.PostAttributionTokenEvent;
        CountLaunch();
        SaveTelemetry();
    }

    private void CountLaunch()
    {
        var (t, saved) = (UserTelemetry, SaveManager.Instance);
        if (!saved.ContainsKey(FirstInstallKey))
        {
            saved.Save(FirstInstallKey, true);
            t.TotalNbInstall++;
        }
        if (IsUnknown(t.InitialInstallDate)) t.InitialInstallDate = Today;
        if (IsUnknown(t.FirstTimeInstallDate))
            t.FirstTimeInstallDate = t.TotalNbInstall < 2 ? t.InitialInstallDate : Today;
        if (saved.IsFirstLaunch && t.TotalNbInstall > 1) t.ReInstallDate = Today;
        Tracewell.LogNative("KNW: InitialInstallDate", t.InitialInstallDate!);
        if (!string.IsNullOrEmpty(t.FirstTimeInstallDate))
            Tracewell.LogNative("KNW: FirstTimeInstallDate", t.FirstTimeInstallDate);
        if (!string.IsNullOrEmpty(t.ReInstallDate)) Tracewell.LogNative("KNW: ReInstallDate", t.ReInstallDate);
        t.NbDaysSinceInitialInstall = DaysSince(t.FirstTimeInstallDate) ?? t.NbDaysSinceInitialInstall;
        t.NbDaysSinceReInstall = DaysSince(t.ReInstallDate) ?? t.NbDaysSinceReInstall;
        t.TotalNbLaunch++;
        t.iCloudEnabled = saved.IsCloudEnabled;
    }

    private static bool IsUnknown(string? date) =>
        string.IsNullOrEmpty(date) || date.Equals(Unknown, StringComparison.OrdinalIgnoreCase);

    // The result is 0 if the date is in the future: the clock was wrong when the date was saved, or is wrong now.
    private static int? DaysSince(string? date)
    {
        if (!DateTime.TryParse(date, CultureInfo.InvariantCulture, out var day)) return null;
        return Math.Max(0, (Timestamp.GetDateTime() - day.Date).Days);
    }

    // ---- Telemetry ----

    /// <summary>Reports the user properties. Called once per launch.</summary>
    public void BuildUserProperties()
    {
        var t = UserTelemetry;
        var properties = new OrderedTable { ["list_app_current"] = t.ListOfInstalledApps };
        if (!string.IsNullOrEmpty(t.ListOfInstalledApps))
            properties["nb_app_current"] = FormatNumber(t.ListOfInstalledApps.Split(',').Length);
        if (!string.IsNullOrEmpty(t.ProjectID)) properties["project_name"] = t.ProjectID;
        if (KestryUserData.Instance.PrivateId.Length > 0) properties["kestry_id"] = KestryUserData.Instance.Fingerprint;
        properties["NB_DAYS_SINCE_INITIAL_INSTALL"] = FormatNumber(t.NbDaysSinceInitialInstall);
        properties["NB_DAYS_SINCE_REINSTALL"] = FormatNumber(t.NbDaysSinceReInstall);
        properties["total_ads_seen"] = FormatNumber(t.TotalAdsSeen);
        bool isLandscape = Display.Main.Orientation
            is ScreenOrientation.LandscapeLeft or ScreenOrientation.LandscapeRight;
        properties["app_orientation"] = isLandscape ? "Landscape" : "Portrait";
        KestryTelemetry.SetUserProperties(properties);
        SaveTelemetry();
    }

    public static void SetUserProperty(string key, string? value) => KestryTelemetry.SetUserProperty(key, value);

    /// <summary>
    /// Reports the installation immediately, and the launch two seconds later, when the first view is open.
    /// </summary>
    public void LogInitEvents()
    {
        KestryNetworkTelemetry.LogInstall();
        DelayCall.BySeconds(2, static () =>
        {
            KestryNetworkTelemetry.Launch();
            ResumeLaunch.Init();
        });
    }

    private void OnAdSeenByUser(AdStatusListener listener)
    {
        if (listener.Status != AdvertisementServiceStatus.AdDisplayed) return;
        if (KestryNetworkHubWrapper.HubTrigger != eHubTrigger.AUTOMATIC) return;
        UserTelemetry.TotalAdsSeen++;
        SetUserProperty("total_ads_seen", FormatNumber(UserTelemetry.TotalAdsSeen));
        SaveTelemetry();
    }

    internal static string FormatNumber(int number) => number.ToString(CultureInfo.InvariantCulture);
}
