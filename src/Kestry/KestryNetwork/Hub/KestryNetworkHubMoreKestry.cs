using Kestry.Advertisements;
using Kestry.Cameras;
using Kestry.Flow;
using Kestry.Networking;
using Kestry.UI;
using Kestry.Utilities;

namespace Kestry.KestryNetwork;

/// <summary>Creates the hub, a view that promotes the publisher's other apps.</summary>
/// <remarks>
/// Each preloaded ad gets a new hub, which is destroyed when it closes. Only one hub is open at a time.
/// </remarks>
public sealed class KestryNetworkHubMoreKestryAdService
{
    private Action<AdvertisementServiceStatus>? _callback;

    public KestryNetworkHubMoreKestryAdService() => new LocalizedHeaderRequest().Init();

    public event Action<IconMetadata>? ButtonTapped;
    public event Action? AdDismissed;

    public KestryNetworkHubLayoutConfiguration LayoutConfiguration { get; } = new();
    /// <summary>The hub that is open, or the one that was created last.</summary>
    public KestryNetworkHubMoreKestry? MoreKestryHub { get => field.OrNull(); private set; }
    public bool MoreKestryIsShowing { get; private set; }

    public Layout GetRandomLayout(AdConfig.AdEntry adEntry, AdConfig.AdType adType) =>
        LayoutConfiguration.GetRandomLayout(adEntry, adType);

    public void Cache(Action<AdvertisementServiceStatus> callback, CachedAd cachedAd)
    {
        ArgumentNullException.ThrowIfNull(cachedAd);
        _callback = callback;
        bool hasAspectVariants = cachedAd.AdEntry.AdType() == AdConfig.AdType.HubButton;
        if (Load("Prefabs/Hub", "KestryNetworkHubMoreKestry", hasAspectVariants) is not { } template)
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
        hub.OnDownloadTapped += icon =>
        {
            DisableTouches();
            Guard.Raise(ButtonTapped, icon);
        };
        hub.Cache(cachedAd);
    }

    /// <summary>Loads the template for the aspect ratio of this screen.</summary>
    /// <remarks>If there is none, loads the default template, which is made for 4:3 or 3:4.</remarks>
    /// <param name="hasAspectVariants">
    /// False if only the default template exists. Popups need no others, because they do not fill the screen.
    /// </param>
    internal static SceneObject? Load(string folder, string name, bool hasAspectVariants = true)
    {
        bool isPortrait = KestryNetworkHardwareSettings.IsPortrait();
        var defaultAspect = isPortrait ? ePlayerAspect._3x4 : ePlayerAspect._4x3;
        var firstAspect = hasAspectVariants ? KestryNetworkHardwareSettings.PlayerAspect : defaultAspect;
        ePlayerAspect[] aspects = [firstAspect, defaultAspect];
        foreach (var aspect in aspects)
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

    /// <summary>Returns false if the ad is no longer loaded.</summary>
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

/// <summary>
/// The hub, which promotes the publisher's other apps. Depending on the layout, it shows the icons of several apps, or
/// a single app with an image or a video.
/// </summary>
public sealed class KestryNetworkHubMoreKestry : Component
{
    private const string CameraName = "HubCamera";

    [Authored] private Transform? _layoutContainer = null;
    [Authored] private KUIEventSystem? _eventSystem = null;
    [Authored] private CanvasGroup? _canvasGroup = null;
    [Authored] private KUIButton? _closeButton = null;
    [Authored] private UIImageAlpha? _closeButtonFade = null;
    [Authored] private UIMoreKestryHeader? _header = null;
    /// <summary>Background of the title.</summary>
    [Authored] private KUIImage? _blurbHeader = null;
    [Authored] private UILocalizedAdText? _adText = null;
    [Authored] private Camera? _hubCamera = null;

    private readonly List<MoreKestryView> _views = [];
    private readonly List<Camera> _camerasOff = [];
    // Uses unscaled time, because videos also play while the game is paused.
    private readonly Timer _closeButtonTimer = new(useUnscaledTime: true);
    private CachedAd? _cachedAd;
    private int _loadedViews;
    private bool _isOpen;

    public event Action? OnAdDismissed, OnAdDisplayed, OnAdCacheSucceeded, OnAdCacheFailed;
    public event Action<IconMetadata>? OnDownloadTapped;

    /// <summary>
    /// The camera that renders the hub, which lists the publisher's other apps: its own camera if the template contains
    /// one, otherwise the UI camera.
    /// </summary>
    public Camera? HubCamera
    {
        get
        {
            if (HasOwnCamera) return _hubCamera;
            return CameraManager.IsInstanceNull ? null : CameraManager.Instance.GUICamera;
        }
    }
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
        ReleaseGame();
        if (_hubCamera is not null && !CameraManager.IsInstanceNull)
            CameraManager.Instance.UnregisterCamera(CameraName, _hubCamera);
    }

    // ---- Loading ----

    public void Cache(CachedAd cachedAd)
    {
        ArgumentNullException.ThrowIfNull(cachedAd);
        _cachedAd = cachedAd;
        // The template contains previews, which only help to design it.
        if (_layoutContainer != null)
            foreach (var preview in _layoutContainer.Children.ToArray()) Objects.Destroy(preview.Object);
        foreach (var section in cachedAd.Layout.Sections)
        {
            if (KestryNetworkHubMoreKestryAdService.Load("Prefabs/Layouts", section) is not { } template) continue;
            _views.Add(Objects.Copy(template, _layoutContainer).Get<MoreKestryView>()!);
        }
        if (_views.Count == 0) Guard.Raise(OnAdCacheFailed);
        foreach (var view in _views.ToArray())
        {
            view.ButtonTapped += icon => Guard.Raise(OnDownloadTapped, icon);
            view.OnCachedAdSuccess += OnSectionReady;
            view.OnCachedAdFailed += () => Guard.Raise(OnAdCacheFailed);
            view.CachedAd(cachedAd);
        }
    }

    private void OnSectionReady()
    {
        if (++_loadedViews == _views.Count) Guard.Raise(OnAdCacheSucceeded);
    }

    public bool IsCached(CachedAd cachedAd) =>
        cachedAd == _cachedAd && _views.Count > 0 && _loadedViews >= _views.Count;

    // ---- Showing ----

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
        KestryNetworkHubAdService.OnAgeGateSuccess += OnAgeGatePassed;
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

    // Turns the game's cameras off during a video, because playing it needs the full performance of the device.
    private void TurnCamerasOff()
    {
        var hubCamera = HubCamera;
        foreach (var camera in Objects.FindActive<Camera>())
        {
            if (camera == hubCamera || camera.CullingMask == hubCamera?.CullingMask || !camera.Enabled) continue;
            camera.Enabled = false;
            _camerasOff.Add(camera);
        }
        if (_hubCamera == null || _camerasOff.Count == 0) return;
        _hubCamera.Clear = ClearMode.Color;
        _hubCamera.Background = Color.Clear;
    }

    /// <summary>Turns the hub's own camera on or off.</summary>
    /// <remarks>While it is off, the game's cameras are on, because they render the age gate.</remarks>
    internal void SwitchCamera(bool isOn)
    {
        if (_hubCamera == null) return;
        _hubCamera.Enabled = isOn;
        SwitchGameCameras(!isOn);
    }

    private void SwitchGameCameras(bool areOn)
    {
        foreach (var camera in _camerasOff)
            if (camera != null) camera.Enabled = areOn;
    }

    private void OnAgeGatePassed()
    {
        var adType = _cachedAd?.CurrentServingRequest.Type;
        var location = KestryNetworkHubAdService.Configuration?.GetLocationByType(adType);
        KestryNetworkHubAdService.SuppressExitGate = location?.SuppressExitGate == true;
    }

    public void EnableTouches() => SetTouches(true);
    public void DisableTouches() => SetTouches(false);

    private void SetTouches(bool areEnabled)
    {
        if (_canvasGroup != null) _canvasGroup.Interactable = areEnabled;
        if (_eventSystem != null) _eventSystem.Enabled = areEnabled;
    }

    // ---- Closing ----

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

    /// <summary>Closes this view of the publisher's other apps if it is open.</summary>
    /// <remarks>The template of the close button refers to this method.</remarks>
    public void OnClosePressed()
    {
        if (_isOpen) ClearCache();
    }

    /// <summary>Closes the hub and destroys its content, so the ad has to be loaded again.</summary>
    public void ClearCache()
    {
        ReleaseGame();
        foreach (var view in _views) Objects.Destroy(view.Object);
        _views.Clear();
        _loadedViews = 0;
        Object.SetActive(false);
        Guard.Raise(OnAdDismissed);
    }

    /// <summary>Returns control of the cameras and the back button to the game.</summary>
    /// <remarks>Also called if the hub is destroyed without being closed.</remarks>
    private void ReleaseGame()
    {
        if (!_isOpen) return;
        _isOpen = false;
        KestryNetworkHubAdService.OnAgeGateSuccess -= OnAgeGatePassed;
        SwitchGameCameras(true);
        _camerasOff.Clear();
        if (_hubCamera != null) _hubCamera.Clear = ClearMode.Depth;
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.ReleaseBackButton(this);
    }
}
