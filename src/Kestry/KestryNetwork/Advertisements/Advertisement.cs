using Kestry.Flow;

namespace Kestry.Advertisements;

/// <summary>What somebody wants to be shown.</summary>
/// <param name="locationPrefix">Narrows the place's entries; may be empty.</param>
/// <param name="ignoreTimers">Now or never.</param>
public sealed class Advertisement(string location, string locationPrefix = "", float rewardValue = 0, bool ignoreTimers = false)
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
    /// <summary>The screen that has asked. On another one nobody waits for it any more.</summary>
    public string ViewLocation { get; } = CurrentView;

    internal bool IsPreload => Type is eType.PRELOAD_AD or eType.PRELOAD_REWARD_AD;
    internal bool IsStillWanted => ViewLocation.Length > 0 && ViewLocation == CurrentView;

    /// <summary>Empty when there is none.</summary>
    internal static string CurrentView => FlowManager.IsInstanceNull || FlowManager.Instance.CurrentView is not { } view || view == null ? "" : view.Name;
}

/// <summary>Those whose turn has not come.</summary>
public static class AdRequestQueue
{
    private static readonly Queue<AdRequest> s_requests = [];

    static AdRequestQueue() => Statics.Resetting += s_requests.Clear;

    public static int Count => s_requests.Count;
    public static void Add(AdRequest request) => s_requests.Enqueue(request);
    public static AdRequest? Get() => s_requests.TryDequeue(out var request) ? request : null;
}

/// <summary>Usual places. Their attempts are saved under these names, so no other saved value may be called like one of them.</summary>
public static class AdvertisementLocationName
{
    public const string IntroVideo = nameof(IntroVideo), Launch = nameof(Launch), MainMenu = nameof(MainMenu), HomeButton = nameof(HomeButton), InGame = nameof(InGame), Parent = nameof(Parent);
    public const string Payoff = nameof(Payoff), Activity = nameof(Activity), MoreApps = nameof(MoreApps), Reward = nameof(Reward), Default = nameof(Default), TimedAd = nameof(TimedAd);
}
