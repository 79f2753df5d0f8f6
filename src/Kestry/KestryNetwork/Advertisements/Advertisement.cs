using Kestry.Flow;

namespace Kestry.Advertisements;

/// <summary>Describes an ad that the game requests: the location where it is shown, and the conditions.</summary>
/// <param name="locationPrefix">
/// Only ads with this prefix or without any prefix are shown. Empty allows all ads of the location.
/// </param>
/// <param name="ignoreTimers">
/// If true, preloading the ad ignores the minimum play time and the minimum time between two ads. Showing the ad
/// ignores all rules.
/// </param>
public sealed class Advertisement(
    string location, string locationPrefix = "", float rewardValue = 0, bool ignoreTimers = false)
{
    public string Location { get; } = location;
    public string LocationPrefix { get; } = locationPrefix;
    public float RewardValue { get; } = rewardValue;
    public bool IgnoreTimersValue { get; set; } = ignoreTimers;
}

public sealed class AdRequest(Advertisement ad, AdRequest.eType type)
{
    public enum eType { NONE = 0, PRELOAD_AD = 1, PRELOAD_REWARD_AD = 2, SHOW_AD = 3, SHOW_REWARD_AD = 4 }

    public Advertisement Ad { get; } = ad;
    public eType Type { get; } = type;
    /// <summary>Name of the view that was open at the time of the request.</summary>
    /// <remarks>The ad is not shown in any other view.</remarks>
    public string ViewLocation { get; } = CurrentView;

    internal bool IsPreload => Type is eType.PRELOAD_AD or eType.PRELOAD_REWARD_AD;
    internal bool IsStillWanted => ViewLocation.Length > 0 && ViewLocation == CurrentView;

    /// <summary>Empty if no view is open.</summary>
    internal static string CurrentView
    {
        get
        {
            var view = FlowManager.IsInstanceNull ? null : FlowManager.Instance.CurrentView;
            return view == null ? "" : view.Name;
        }
    }
}

/// <summary>Ad requests that wait until the current one is finished.</summary>
public static class AdRequestQueue
{
    private static readonly Queue<AdRequest> s_requests = [];

    static AdRequestQueue() => Statics.Resetting += s_requests.Clear;

    public static int Count => s_requests.Count;
    public static void Add(AdRequest request) => s_requests.Enqueue(request);
    public static AdRequest? Get() => s_requests.TryDequeue(out var request) ? request : null;
}

/// <summary>Names of common ad locations.</summary>
/// <remarks>The number of visits is saved under these names, so no other saved value may use them as its key.</remarks>
public static class AdvertisementLocationName
{
    public const string IntroVideo = nameof(IntroVideo);
    public const string Launch = nameof(Launch);
    public const string MainMenu = nameof(MainMenu);
    public const string HomeButton = nameof(HomeButton);
    public const string InGame = nameof(InGame);
    public const string Parent = nameof(Parent);
    public const string Payoff = nameof(Payoff);
    public const string Activity = nameof(Activity);
    public const string MoreApps = nameof(MoreApps);
    public const string Reward = nameof(Reward);
    public const string Default = nameof(Default);
    public const string TimedAd = nameof(TimedAd);
}
