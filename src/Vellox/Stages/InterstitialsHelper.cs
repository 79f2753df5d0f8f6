using Kestry.Advertisements;
using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Advertisements;

/// <summary>Shows advertisements between two stages. The music is paused while an advertisement is visible.</summary>
/// <remarks>The location or zone of an advertisement is the name of its entry in the remote configuration.</remarks>
public static class InterstitialsHelper
{
    /// <summary>
    /// Preloads an advertisement. The callback receives the results of all requests until
    /// <see cref="ClearPreloadAdCallback"/> removes it.
    /// </summary>
    public static void PreloadAd(Action<bool, string> callback, string interstitialZone)
    {
        AdvertisementHelper.OnPreloadResult += callback;
        AdvertisementHelper.PreloadAdvertisement(interstitialZone, false);
    }

    public static bool ValidateAd(bool result, string location, string interstitialZone) =>
        result && location == interstitialZone;

    public static void ClearPreloadAdCallback(Action<bool, string> callback) =>
        AdvertisementHelper.OnPreloadResult -= callback;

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
