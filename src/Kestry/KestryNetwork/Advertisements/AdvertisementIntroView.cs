using Kestry.Flow;
using Kestry.Pausing;
using Kestry.Utilities;

namespace Kestry.Advertisements;

/// <summary>Shows an advertisement before a screen, if one comes in time, and leads on in any case.</summary>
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
        AdvertisementHelper.PreloadAdvertisement(Location, false);         // where nothing is to come, the answer comes at once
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
        // Other places may show something, too.
        if (AdvertisementHelper.LocationBeingShown != Location) return;
        switch (listener.Status)
        {
            case AdvertisementServiceStatus.AdDisplayed: StopTimer(); break;
            case AdvertisementServiceStatus.AdPaused: OnInterstitialClick(); break;
            // Not every service says more than that.
            case AdvertisementServiceStatus.AdClosedByUser or AdvertisementServiceStatus.AdDismissed: GoToNextScene(); break;
            case AdvertisementServiceStatus.AdDisplayFailed when listener.AdInfo.LastShownLocation.Contains(Location, StringComparison.Ordinal): GoToNextScene(); break;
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
        StartTask(LeadOn());
    }

    private IEnumerator LeadOn()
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
