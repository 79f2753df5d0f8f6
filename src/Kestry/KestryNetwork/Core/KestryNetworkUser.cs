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

/// <summary>What is known of the person on this device. Its fields are saved by their names, in this order.</summary>
public sealed class KestryNetworkTracking
{
    public string? ProjectID;
    /// <summary>This run made the private id.</summary>
    public bool KestryIDCreated;
    public int TotalNbInstall, TotalNbLaunch;
    public bool iCloudEnabled, ReInstall;
    // Days, as "yyyy-MM-dd".
    public string? FirstTimeInstallDate, InitialInstallDate, ReInstallDate;
    public bool SearchAdDataAvailable;
    public int TotalAdsSeen;
    /// <summary>The codes of the maker's programs on this device, with commas between them.</summary>
    public string? ListOfInstalledApps;
    public int NbDaysSinceInitialInstall, NbDaysSinceReInstall;
    public int TotalRewardedAdsCached, TotalRewardedAdsViewed, TotalRewardedAdButtonTaps, TotalCurrencyFromRewardedAds;
    public bool RewardedAdsEligible;

    /// <summary>Of somebody who was never here. What an old record lacks is empty instead.</summary>
    public static KestryNetworkTracking Fresh() => new() { ProjectID = "Unknown", ListOfInstalledApps = "Unknown", RewardedAdsEligible = true };
}

/// <summary>Keeps the record of this install, and tells parts of it to the analytics.</summary>
public sealed class KestryNetworkUser
{
    internal const string DateFormat = "yyyy-MM-dd";
    private const string Key = KestryNetworkConfiguration.ConfigurationKey, FirstInstallKey = "KestryNetworkFirstInstall", Unknown = "UNKNOWN";

    static KestryNetworkUser() => Statics.Resetting += static () => TotalSpending = static () => 0;

    public KestryNetworkUser()
    {
        Tracewell.LogNative("KNW", "Loading SaveData from KeyChain");
        UserTelemetry = JsonRecords.Load<KestryNetworkTracking>(Key) ?? KestryNetworkTracking.Fresh();
    }

    public KestryNetworkTracking UserTelemetry { get; }

    public static string PlayerTierByLocale => PlayerDefinition.CountryTierByLocale();
    public static string PlayerSpendingTier => RevenueDefinition.GetPlayerSpendingTier(TotalSpending());
    /// <summary>In the shop's currency. A program in which something can be bought says how much was.</summary>
    public static Func<float> TotalSpending { get; set; } = static () => 0;

    internal static string Today => Timestamp.GetDateTime().ToString(DateFormat, CultureInfo.InvariantCulture);

    public void SaveTelemetry() => JsonRecords.Save(Key, UserTelemetry);

    /// <summary>Counts this start.</summary>
    public void InitializeUserTelemetry(string projectID)
    {
        UserTelemetry.ProjectID = projectID;
        AdvertisementHelper.AdvertisementsReady += () => AdvertisementStatusHandler.RegisterAdvertisementCallbacks(OnAdSeenByUser);
        KestryTelemetry.OnAttributionTokenReceived += KestryNetworkTelemetry.PostAttributionTokenEvent;
        Count();
        SaveTelemetry();
    }

    private void Count()
    {
        var (t, saved) = (UserTelemetry, SaveManager.Instance);
        if (!saved.ContainsKey(FirstInstallKey))
        {
            saved.Save(FirstInstallKey, true);
            t.TotalNbInstall++;
        }
        if (IsUnknown(t.InitialInstallDate)) t.InitialInstallDate = Today;
        if (IsUnknown(t.FirstTimeInstallDate)) t.FirstTimeInstallDate = t.TotalNbInstall < 2 ? t.InitialInstallDate : Today;
        if (saved.IsFirstLaunch && t.TotalNbInstall > 1) t.ReInstallDate = Today;
        Tracewell.LogNative("KNW: InitialInstallDate", t.InitialInstallDate!);
        if (!string.IsNullOrEmpty(t.FirstTimeInstallDate)) Tracewell.LogNative("KNW: FirstTimeInstallDate", t.FirstTimeInstallDate);
        if (!string.IsNullOrEmpty(t.ReInstallDate)) Tracewell.LogNative("KNW: ReInstallDate", t.ReInstallDate);
        t.NbDaysSinceInitialInstall = DaysSince(t.FirstTimeInstallDate) ?? t.NbDaysSinceInitialInstall;
        t.NbDaysSinceReInstall = DaysSince(t.ReInstallDate) ?? t.NbDaysSinceReInstall;
        t.TotalNbLaunch++;
        t.iCloudEnabled = saved.IsCloudEnabled;
    }

    private static bool IsUnknown(string? date) => string.IsNullOrEmpty(date) || date.Equals(Unknown, StringComparison.OrdinalIgnoreCase);

    // A clock that was wrong once, or is wrong now, may put a day into the future.
    private static int? DaysSince(string? date) =>
        DateTime.TryParse(date, CultureInfo.InvariantCulture, out var day) ? Math.Max(0, (Timestamp.GetDateTime() - day.Date).Days) : null;

    // ---- What others hear of it ----

    /// <summary>Once a start.</summary>
    public void BuildUserProperties()
    {
        var t = UserTelemetry;
        var properties = new OrderedTable { ["list_app_current"] = t.ListOfInstalledApps };
        if (!string.IsNullOrEmpty(t.ListOfInstalledApps)) properties["nb_app_current"] = TextOf(t.ListOfInstalledApps.Split(',').Length);
        if (!string.IsNullOrEmpty(t.ProjectID)) properties["project_name"] = t.ProjectID;
        if (KestryUserData.Instance.PrivateId.Length > 0) properties["kestry_id"] = KestryUserData.Instance.Fingerprint;
        properties["NB_DAYS_SINCE_INITIAL_INSTALL"] = TextOf(t.NbDaysSinceInitialInstall);
        properties["NB_DAYS_SINCE_REINSTALL"] = TextOf(t.NbDaysSinceReInstall);
        properties["total_ads_seen"] = TextOf(t.TotalAdsSeen);
        properties["app_orientation"] = Display.Main.Orientation is ScreenOrientation.LandscapeLeft or ScreenOrientation.LandscapeRight ? "Landscape" : "Portrait";
        KestryTelemetry.SetUserProperties(properties);
        SaveTelemetry();
    }

    public static void SetUserProperty(string key, string? value) => KestryTelemetry.SetUserProperty(key, value);

    /// <summary>The install at once, the launch when the first screen stands.</summary>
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
        if (listener.Status != AdvertisementServiceStatus.AdDisplayed || KestryNetworkHubWrapper.HubTrigger != eHubTrigger.AUTOMATIC) return;
        SetUserProperty("total_ads_seen", TextOf(++UserTelemetry.TotalAdsSeen));
        SaveTelemetry();
    }

    internal static string TextOf(int number) => number.ToString(CultureInfo.InvariantCulture);
}
