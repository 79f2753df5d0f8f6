using Kestry.Advertisements;
using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Advertisements;

/// <summary>Advertisements between two places. The music is silent while one is shown.</summary>
public static class InterstitialsHelper
{
    /// <summary>The callback hears of every location until it is cleared.</summary>
    public static void PreloadAd(Action<bool, string> callback, string interstitialZone)
    {
        AdvertisementHelper.OnPreloadResult += callback;
        AdvertisementHelper.PreloadAdvertisement(interstitialZone, false);
    }

    public static bool ValidateAd(bool result, string location, string interstitialZone) => result && location == interstitialZone;

    public static void ClearPreloadAdCallback(Action<bool, string> callback) => AdvertisementHelper.OnPreloadResult -= callback;

    public static void ShowLoadedAd(string location)
    {
        CoreServices.Get<IAudioService>()?.PauseMusic();
        AdvertisementHelper.OnAdResult += OnAdResult;
        AdvertisementHelper.ShowAdvertisement(location, 0, "", false);
    }

    public static void ClearAdResultCallback() => AdvertisementHelper.OnAdResult -= OnAdResult;

    private static void OnAdResult()
    {
        ClearAdResultCallback();
        CoreServices.Get<IAudioService>()?.ResumeMusic();
    }
}
