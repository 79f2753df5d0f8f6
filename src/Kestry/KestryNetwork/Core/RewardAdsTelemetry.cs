/*
 * Sends telemetry events and keeps running totals for videos that players watch for a reward. Each
 * button event stores its data in one shared static field, and the event for the end of a video
 * reads it from there, so the button has to be logged before the video closes. The totals are part
 * of the saved data of the current KestryNetworkUser: they are changed there, reported as user
 * properties and saved at once. Events are sent even if there is no such user, but totals are then
 * neither counted nor reported.
 */
using System.Globalization;
using Kestry.Advertisements;
using Kestry.Analytics;

namespace Kestry.KestryNetwork;

/// <summary>Telemetry about videos that players watch for a reward.</summary>
/// <remarks>The methods count and report events, but do not show or close anything.</remarks>
public static class RewardAdsTelemetry
{
    /// <summary>Whether the player has skipped the video. The names are sent as telemetry values.</summary>
    public enum eSkipResult { Unknown = 0, Skipped = 1, NotSkipped = 2, NotSkippable = 3 }

    private const string ThirdParty = "ThirdParty", Unknown = "Unknown";

    // Data of the last event about a button that offers a video for a reward. The same data is sent again when the
    // video ends.
    private static (string EntryPoint, string Details, int Currency) s_button = (Unknown, Unknown, 0);

    static RewardAdsTelemetry() => Statics.Resetting += static () => s_button = (Unknown, Unknown, 0);

    // ---- Button that offers a video ----

    public static void ShowRewardedAdButton(string entryPoint, string entryPointDetails, int currencyValueRewarded) =>
        LogButton("ShowRewardedAdButton", entryPoint, entryPointDetails, currencyValueRewarded);
    public static void TapRewardedAdCTA(string entryPoint, string entryPointDetails, int currencyValueRewarded) =>
        LogButton("TapRewardedAdCTA", entryPoint, entryPointDetails, currencyValueRewarded);

    public static void TapRewardedAdButton(string entryPoint, string entryPointDetails, int currencyValueRewarded)
    {
        LogButton("TapRewardedAdButton", entryPoint, entryPointDetails, currencyValueRewarded);
        Update("AD_REWARDED_TOTAL_TAPS", static t => ++t.TotalRewardedAdButtonTaps);
    }

    /// <summary>
    /// Stores the data before building the parameters, which are read from the stored data. A later
    /// button event replaces it, even if that button was only shown.
    /// </summary>
    private static void LogButton(string eventName, string entryPoint, string details, int currency)
    {
        s_button = (entryPoint, details, currency);
        KestryTelemetry.LogEvent(eventName, GetButtonParameters());
    }

    /// <summary>
    /// Creates a new dictionary for each event, so the caller can add its own entries without
    /// changing later events.
    /// </summary>
    private static Dictionary<string, string> GetButtonParameters() => new()
    {
        ["entry_point"] = s_button.EntryPoint, ["entry_point_details"] = s_button.Details, ["currency_given_qty"] = KestryNetworkUser.FormatNumber(s_button.Currency), ["type"] = ThirdParty
    };

    // ---- Video ----

    public static void CacheRewardedAd(string adResult, string adType) =>
        KestryTelemetry.LogEvent("CacheRewardedAd", new() { ["result"] = adResult, ["type"] = adType });

    public static void CloseRewardedAd(AdRewardInfo.RewardResult rewardResult, double duration, bool isSkippable)
    {
        var parameters = GetButtonParameters();
        // The order matters: a rewarded video that can't be skipped gives NotSkippable, a failed
        // reward gives Skipped even if isSkippable is false, and the remaining cases, such as a
        // rewarded skippable video, give NotSkipped.
        parameters["skippable_result"] = (rewardResult switch
        {
            AdRewardInfo.RewardResult.RewardSucces when !isSkippable => eSkipResult.NotSkippable,
            AdRewardInfo.RewardResult.RewardFailed => eSkipResult.Skipped,
            _ => eSkipResult.NotSkipped
        }).ToString();
        // Drops the fraction instead of rounding: 29.9 is sent as "29".
        parameters["total_duration"] = Math.Truncate(duration).ToString(CultureInfo.InvariantCulture);
        parameters["exit_reason"] = "ReturnGame";
        KestryTelemetry.LogEvent("CloseRewardedAd", parameters);
    }

    public static void UpdateTotalRewardedAdsCached() =>
        Update("AD_REWARDED_TOTAL_CACHE", static t => ++t.TotalRewardedAdsCached);
    public static void UpdateTotalRewardedAdsViewed() =>
        Update("AD_REWARDED_TOTAL_VIEWS", static t => ++t.TotalRewardedAdsViewed);
    public static void UpdateTotalCurrencyFromRewardedAds(int value) =>
        Update("AD_REWARDED_TOTAL_CURRENCY", t => t.TotalCurrencyFromRewardedAds += value);

    public static void UpdateRewardedAdsEligibility(bool eligible)
    {
        // Reported before the check for a user, so unlike the totals, this property is sent even
        // if it can't be saved.
        KestryTelemetry.SetUserProperty("AD_REWARDED_ELIGIBLE", eligible.ToString());
        if (KestryNetworkService.User is not { } user) return;
        user.UserTelemetry.RewardedAdsEligible = eligible;
        user.SaveTelemetry();
    }

    /// <summary>
    /// The function has to change the total and return the new value, hence the prefix increments:
    /// a total of 4 becomes 5, and 5 is reported and then saved.
    /// </summary>
    private static void Update(string property, Func<KestryNetworkTracking, int> count)
    {
        if (KestryNetworkService.User is not { } user) return;
        KestryTelemetry.SetUserProperty(property, KestryNetworkUser.FormatNumber(count(user.UserTelemetry)));
        user.SaveTelemetry();
    }
}
