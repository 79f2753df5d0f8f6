using Kestry.Flow;
using Kestry.Pausing;
using Kestry.Utilities;

namespace Kestry.Advertisements;

/// <summary>Shows an ad before the next view if one loads in time. Opens the next view in any case.</summary>
public class AdvertisementIntroView : View
{
    private const string Location = AdvertisementLocationName.IntroVideo;

    [Authored] private string _actionKey = "";

    private readonly Timer _timeout = new();
    private bool _isLeaving;

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        _isLeaving = false;
        _timeout.OnDone = GoToNextScene;
        _timeout.Start(AdvertisementHelper.Configuration.IntroAdvertisementTimeOutTime);
        AdvertisementStatusHandler.RegisterAdvertisementCallbacks(OnAdstatusReceived);
        AdvertisementHelper.OnPreloadResult += PreloadResult;
        // Subscribe before this call: if no ad is available, it raises OnPreloadResult before it returns.
        AdvertisementHelper.PreloadAdvertisement(Location, false);
    }

    protected override void Update()
    {
        base.Update();
        if (!PauseManager.Instance.IsPaused) _timeout.Update();
    }

    private void PreloadResult(bool result, string location)
    {
        if (location != Location) return;
        AdvertisementHelper.OnPreloadResult -= PreloadResult;
        AdvertisementHelper.OnAdResult += GoToNextScene;
        if (result) AdvertisementHelper.ShowAdvertisement(Location);
        else GoToNextScene();
    }

    private void OnAdstatusReceived(AdStatusListener listener)
    {
        // Ads at other locations also raise this event.
        if (AdvertisementHelper.LocationBeingShown != Location) return;
        switch (listener.Status)
        {
            case AdvertisementServiceStatus.AdDisplayed:
                StopTimer();
                break;
            case AdvertisementServiceStatus.AdPaused:
                OnInterstitialClick();
                break;
            // Some services report nothing after these two statuses, so don't wait for OnAdResult.
            case AdvertisementServiceStatus.AdClosedByUser or AdvertisementServiceStatus.AdDismissed:
                GoToNextScene();
                break;
            case AdvertisementServiceStatus.AdDisplayFailed:
                if (listener.AdInfo.LastShownLocation.Contains(Location, StringComparison.Ordinal)) GoToNextScene();
                break;
        }
    }

    public virtual void OnInterstitialClick() => StopTimer();
    public void StopTimer() => _timeout.Stop();
    public void GoToNextSceneClose() => GoToNextScene();

    public virtual void GoToNextScene()
    {
        if (_isLeaving) return;
        _isLeaving = true;
        StopTimer();
        StopListening();
        StartTask(OpenNextView());
    }

    private IEnumerator OpenNextView()
    {
        while (FlowManager.Instance.IsBusy) yield return null;
        FlowManager.Instance.TriggerAction(_actionKey);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        StopListening();
    }

    private void StopListening()
    {
        AdvertisementHelper.OnPreloadResult -= PreloadResult;
        AdvertisementHelper.OnAdResult -= GoToNextScene;
        AdvertisementStatusHandler.UnRegisterAdvertisementCallbacks(OnAdstatusReceived);
    }
}
