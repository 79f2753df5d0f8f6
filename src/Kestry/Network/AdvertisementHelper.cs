namespace Kestry.Advertisements;

/// <summary>Where the game asks for advertisements. There are none to show, but whoever asks always gets an answer, in the next frame.</summary>
public static class AdvertisementHelper
{
    private static Action? s_onAdResult;
    private static Action<bool, string>? s_onPreloadResult;

    static AdvertisementHelper() => Statics.Resetting += static () =>
    {
        s_onAdResult = null;
        s_onPreloadResult = null;
        (AreAdvertisementsEnabled, IsAttemptingToShowAd) = (true, false);
    };

    /// <summary>What the player wants.</summary>
    public static bool AreAdvertisementsEnabled { get; set; } = true;
    /// <summary>Whether the player is asked at all: there is nothing to switch off.</summary>
    public static bool CanToggleAdvertisement => false;

    /// <summary>What was shown is over, or there was nothing to show. A handler is held once.</summary>
    public static event Action OnAdResult
    {
        add => s_onAdResult = s_onAdResult - value + value;
        remove => s_onAdResult -= value;
    }

    /// <summary>Whether one is ready, and for which location. A handler is held once.</summary>
    public static event Action<bool, string> OnPreloadResult
    {
        add => s_onPreloadResult = s_onPreloadResult - value + value;
        remove => s_onPreloadResult -= value;
    }

    public static void PreloadAdvertisement(string location, bool ignorePlaytimeTimer) => FrameLoop.Post(() => s_onPreloadResult?.Invoke(false, location));

    /// <summary>Somebody has asked for one, and has no answer yet.</summary>
    public static bool IsAttemptingToShowAd { get; private set; }

    public static void ShowAdvertisement(string location, float reward = 0, string locationPrefix = "", bool ignoreTimers = false)
    {
        IsAttemptingToShowAd = true;
        FrameLoop.Post(static () =>
        {
            IsAttemptingToShowAd = false;
            s_onAdResult?.Invoke();
        });
    }
}
