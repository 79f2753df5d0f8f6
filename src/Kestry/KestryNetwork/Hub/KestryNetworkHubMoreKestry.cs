using Kestry.Advertisements;
using Kestry.Cameras;
using Kestry.Flow;
using Kestry.Networking;
using Kestry.UI;
using Kestry.Utilities;

namespace Kestry.KestryNetwork;

/// <summary>Makes a shelf for each thing that is made ready, and shows one at a time. It belongs to what it was made for, and goes when it was closed.</summary>
public sealed class KestryNetworkHubMoreKestryAdService
{
    private Action<AdvertisementServiceStatus>? _callback;

    public KestryNetworkHubMoreKestryAdService() => new LocalizedHeaderRequest().Init();

    public event Action<IconMetadata>? ButtonTapped;
    public event Action? AdDismissed;

    public KestryNetworkHubLayoutConfiguration LayoutConfiguration { get; } = new();
    /// <summary>What is open, or was made last.</summary>
    public KestryNetworkHubMoreKestry? MoreKestryHub { get => field != null ? field : null; private set; }
    public bool MoreKestryIsShowing { get; private set; }

    public Layout GetRandomLayout(AdConfig.AdEntry adEntry, AdConfig.AdType adType) => LayoutConfiguration.GetRandomLayout(adEntry, adType);

    public void Cache(Action<AdvertisementServiceStatus> callback, CachedAd cachedAd)
    {
        ArgumentNullException.ThrowIfNull(cachedAd);
        _callback = callback;
        if (Load("Prefabs/Hub", "KestryNetworkHubMoreKestry", isFitted: cachedAd.AdEntry.AdType() == AdConfig.AdType.HubButton) is not { } template)
        {
            callback(AdvertisementServiceStatus.AdCacheFailed);
            return;
        }
        Objects.Destroy(cachedAd.MoreAppsView?.Object);
        var hub = MoreKestryHub = cachedAd.MoreAppsView = Objects.Copy(template).Get<KestryNetworkHubMoreKestry>()!;
        hub.OnAdCacheSucceeded += () => Report(hub, AdvertisementServiceStatus.AdCacheSucess);
        hub.OnAdCacheFailed += () => Report(hub, AdvertisementServiceStatus.AdCacheFailed);
        hub.OnAdDisplayed += () => Report(hub, AdvertisementServiceStatus.AdDisplayed);
        hub.OnAdDismissed += () =>
        {
            MoreKestryIsShowing = false;
            Objects.Destroy(hub.Object);
            Guard.Raise(AdDismissed);
        };
        hub.OnDownloadTapped += toy =>
        {
            DisableTouches();
            Guard.Raise(ButtonTapped, toy);
        };
        hub.Cache(cachedAd);
    }

    /// <summary>Of the shape of this screen, or of the usual one.</summary>
    /// <param name="isFitted">False for what has only the usual one: popups leave room around them.</param>
    internal static SceneObject? Load(string folder, string name, bool isFitted = true)
    {
        bool isPortrait = KestryNetworkHardwareSettings.IsPortrait();
        var usual = isPortrait ? ePlayerAspect._3x4 : ePlayerAspect._4x3;
        foreach (var aspect in (ePlayerAspect[])[isFitted ? KestryNetworkHardwareSettings.PlayerAspect : usual, usual])
        {
            var path = $"{folder}/{(isPortrait ? "Portrait" : "Landscape")}/{aspect}/{name}";
            if (Resources.Exists(path)) return Resources.Load<SceneObject>(path);
        }
        return null;
    }

    private void Report(KestryNetworkHubMoreKestry hub, AdvertisementServiceStatus status)
    {
        if (hub != MoreKestryHub) return;
        MoreKestryIsShowing |= status == AdvertisementServiceStatus.AdDisplayed;
        Guard.Raise(_callback, status);
    }

    public static bool IsCached(CachedAd cachedAd) => cachedAd.MoreAppsView?.IsCached(cachedAd) == true;

    /// <summary>False when it has gone meanwhile.</summary>
    public bool Show(CachedAd cachedAd)
    {
        if (!IsCached(cachedAd)) return false;
        MoreKestryHub = cachedAd.MoreAppsView!;
        MoreKestryHub.Show();
        return true;
    }

    public void EnableTouches() => MoreKestryHub?.EnableTouches();
    public void DisableTouches() => MoreKestryHub?.DisableTouches();
}

/// <summary>The shelf itself, for all three looks of it: toys side by side, or a single one with its picture or film.</summary>
public sealed class KestryNetworkHubMoreKestry : Component
{
    private const string CameraName = "HubCamera";

    [Authored] private Transform? _layoutContainer = null;
    [Authored] private KUIEventSystem? _eventSystem = null;
    [Authored] private CanvasGroup? _canvasGroup = null;
    [Authored] private KUIButton? _closeButton = null;
    [Authored] private UIImageAlpha? _closeButtonFade = null;
    [Authored] private UIMoreKestryHeader? _header = null;
    [Authored] private KUIImage? _blurbHeader = null;
    [Authored] private UILocalizedAdText? _adText = null;
    [Authored] private Camera? _hubCamera = null;

    private readonly List<MoreKestryView> _views = [];
    private readonly List<Camera> _camerasOff = [];
    private readonly Timer _closeButtonTimer = new(useUnscaledTime: true);      // a film goes on while the game stands still
    private CachedAd? _cachedAd;
    private int _finished;
    private bool _isOpen;

    public event Action? OnAdDismissed, OnAdDisplayed, OnAdCacheSucceeded, OnAdCacheFailed;
    public event Action<IconMetadata>? OnDownloadTapped;

    /// <summary>Sees it: its own, if its template brings one, or that of all screens.</summary>
    public Camera? HubCamera => HasOwnCamera ? _hubCamera : CameraManager.IsInstanceNull ? null : CameraManager.Instance.GUICamera;
    internal bool HasOwnCamera => _hubCamera != null;

    protected override void OnWake()
    {
        Object.KeepAcrossScenes();
        KestryInternetReachability.ReachabilityChanged += OnReachabilityChanged;
        if (_hubCamera != null) CameraManager.Instance.RegisterCamera(CameraName, _hubCamera, applyAspect: false);
        Object.SetActive(false);
    }

    protected override void OnDestroyed()
    {
        KestryInternetReachability.ReachabilityChanged -= OnReachabilityChanged;
        GiveBack();
        if (_hubCamera is not null && !CameraManager.IsInstanceNull) CameraManager.Instance.UnregisterCamera(CameraName, _hubCamera);
    }

    // ---- Getting ready ----

    public void Cache(CachedAd cachedAd)
    {
        ArgumentNullException.ThrowIfNull(cachedAd);
        _cachedAd = cachedAd;
        if (_layoutContainer != null)
            foreach (var preview in _layoutContainer.Children.ToArray()) Objects.Destroy(preview.Object);         // parts that only whoever lays it out is to see
        foreach (var section in cachedAd.Layout.Sections)
            if (KestryNetworkHubMoreKestryAdService.Load("Prefabs/Layouts", section) is { } template) _views.Add(Objects.Copy(template, _layoutContainer).Get<MoreKestryView>()!);
        if (_views.Count == 0) Guard.Raise(OnAdCacheFailed);
        foreach (var view in _views.ToArray())
        {
            view.ButtonTapped += toy => Guard.Raise(OnDownloadTapped, toy);
            view.OnCachedAdSuccess += OnSectionReady;
            view.OnCachedAdFailed += () => Guard.Raise(OnAdCacheFailed);
            view.CachedAd(cachedAd);
        }
    }

    private void OnSectionReady()
    {
        if (++_finished == _views.Count) Guard.Raise(OnAdCacheSucceeded);
    }

    public bool IsCached(CachedAd cachedAd) => cachedAd == _cachedAd && _views.Count > 0 && _finished >= _views.Count;

    // ---- Open ----

    public void Show()
    {
        if (_cachedAd is null || _isOpen) return;
        _isOpen = true;
        Object.SetActive(true);
        if (_header != null) _header.SetLocalizedHeader();
        foreach (var view in _views)
        {
            view.CreateLayout(_cachedAd);
            if (view.ShouldTurnOffKestryBranding() && _header != null && _blurbHeader != null)
            {
                _header.ToggleUI(false);
                _blurbHeader.Enabled = false;
            }
            if (view.CloseButtonTimer() >= 1) HideCloseButtonFor(view.CloseButtonTimer());
        }
        if (_views.Exists(static view => view.ShouldTurnOffInGameCameras())) TurnCamerasOff();
        if (_adText != null) _adText.UpdateAdText();
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.CaptureBackButton(this, OnBackButton);
        KestryNetworkHubAdService.OnAgeGateSuccess += OnAnswered;
        Guard.Raise(OnAdDisplayed);
    }

    private void HideCloseButtonFor(float seconds)
    {
        if (_closeButton == null || _closeButtonTimer.IsStarted) return;
        _closeButton.Object.SetActive(false);
        _closeButtonTimer.OnDone = () =>
        {
            _closeButton.Object.SetActive(true);
            if (_closeButtonFade != null) _closeButtonFade.StartFadeIn();
        };
        _closeButtonTimer.Start(seconds);
    }

    protected override void Update() => _closeButtonTimer.Update();

    // A film needs the machine for itself.
    private void TurnCamerasOff()
    {
        var own = HubCamera;
        foreach (var camera in Objects.FindActive<Camera>().Where(camera => camera != own && camera.CullingMask != own?.CullingMask && camera.Enabled))
        {
            camera.Enabled = false;
            _camerasOff.Add(camera);
        }
        if (_hubCamera != null && _camerasOff.Count > 0) (_hubCamera.Clear, _hubCamera.Background) = (ClearMode.Color, Color.Clear);
    }

    /// <summary>While its own camera is off, whatever else is to be seen needs the others again.</summary>
    internal void SwitchCamera(bool isOn)
    {
        if (_hubCamera == null) return;
        _hubCamera.Enabled = isOn;
        SwitchOthers(!isOn);
    }

    private void SwitchOthers(bool areOn)
    {
        foreach (var camera in _camerasOff)
            if (camera != null) camera.Enabled = areOn;
    }

    private void OnAnswered() =>
        KestryNetworkHubAdService.SuppressExitGate = KestryNetworkHubAdService.Configuration?.GetLocationByType(_cachedAd?.CurrentServingRequest.Type)?.SuppressExitGate == true;

    public void EnableTouches() => SetTouches(true);
    public void DisableTouches() => SetTouches(false);

    private void SetTouches(bool areHeard)
    {
        if (_canvasGroup != null) _canvasGroup.Interactable = areHeard;
        if (_eventSystem != null) _eventSystem.Enabled = areHeard;
    }

    // ---- Closed ----

    private void OnBackButton()
    {
        if (_closeButton is { Object.ActiveSelf: true }) OnClosePressed();
    }

    private void OnReachabilityChanged(bool isReachable)
    {
        if (!isReachable && _isOpen) OnClosePressed();
    }

    protected override void OnPaused(bool isPaused)
    {
        if (!_isOpen || KestryNetworkService.Distributer?.StoreViewActive == true) return;
        UserActivity.AddToHubTelemery("close_reason", "CloseApp");
        OnClosePressed();
    }

    /// <summary>Its button calls it, too.</summary>
    public void OnClosePressed()
    {
        if (_isOpen) ClearCache();
    }

    /// <summary>What was made ready is gone, too.</summary>
    public void ClearCache()
    {
        GiveBack();
        foreach (var view in _views) Objects.Destroy(view.Object);
        _views.Clear();
        _finished = 0;
        Object.SetActive(false);
        Guard.Raise(OnAdDismissed);
    }

    /// <summary>What belongs to the game. It may also go without being closed.</summary>
    private void GiveBack()
    {
        if (!_isOpen) return;
        _isOpen = false;
        KestryNetworkHubAdService.OnAgeGateSuccess -= OnAnswered;
        SwitchOthers(true);
        _camerasOff.Clear();
        if (_hubCamera != null) _hubCamera.Clear = ClearMode.Depth;
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.ReleaseBackButton(this);
    }
}
