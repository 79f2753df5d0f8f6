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
    };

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

    public static void ShowAdvertisement(string location, float reward = 0, string locationPrefix = "", bool ignoreTimers = false) => FrameLoop.Post(static () => s_onAdResult?.Invoke());
}
