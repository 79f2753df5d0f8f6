using System.Globalization;
using Kestry.Advertisements;
using Kestry.AgeGates;
using Kestry.Analytics;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Debugging;
using Kestry.Downloads;
using Kestry.Flow;
using Kestry.Localization;
using Kestry.Networking;
using Kestry.Patterns.Observer;
using Kestry.Utilities;

namespace Kestry.KestryNetwork;

/// <summary>
/// Shows the hub button: a small button with icons of the publisher's other apps. Tapping it opens the hub, which
/// promotes these apps.
/// </summary>
/// <remarks>
/// After <see cref="ShowHubButton"/>, the button appears as soon as there is an app to promote. It disappears when the
/// current view closes.
/// </remarks>
public sealed class KestryNetworkHubButtonManager : SubjectObserver
{
    private const string LogTag = "KestryNetworkHubButton", TemplatePath = "Prefabs/KestryNetworkHubButton/";
    private const string GateAction = "GO_TO_MORE_APPS_BUTTON_VERIFICATION";

    private static KestryNetworkHubButtonManager? s_instance;
    private static int s_buttonType;

    private readonly PromotionTextures _iconMasks = new();
    private KestryNetworkHubButtonConfig.LocationEntry _entry = KestryNetworkHubButtonConfig.LocationEntry.Empty;
    private KestryNetworkHubButton? _button;
    private SceneObject? _buttonRoot;                            // contains the button and its canvas
    private Transform? _parent;
    private View? _view;
    private string _location = "";
    private int _complexAnimation = -1;
    private bool _isOpeningHub, _isGateOpen, _hasPausedGame;
    private Action? _onPaused, _onResumed, _onTapped, _onOpening, _onFinished;
    private Action<eKestryNetworkHubButtonStatus>? _onStatusChanged;

    static KestryNetworkHubButtonManager() => Statics.Resetting += static () =>
    {
        s_instance = null;
        s_buttonType = 0;
        CurrentButtonAnimationName = "Unknown";
        Initialized = false;
    };

    public static bool IsInstanceNull => s_instance == null;

    public static KestryNetworkHubButtonManager Instance
    {
        get
        {
            if (s_instance == null)
            {
                s_instance = Objects.New(nameof(KestryNetworkHubButtonManager)).Add<KestryNetworkHubButtonManager>();
                s_instance.Object.KeepAcrossScenes();
            }
            return s_instance;
        }
    }

    public static bool Initialized { get; private set; }
    /// <summary>Name of the button template that was chosen last.</summary>
    public static string CurrentButtonAnimationName { get; private set; } = "Unknown";

    public KestryNetworkHubButtonConfiguration? Configuration { get; private set; }
    public bool UseUnscaledTime { get; private set; }
    internal IWait WaitFor(float seconds) => UseUnscaledTime ? Wait.UnscaledSeconds(seconds) : Wait.Seconds(seconds);
    /// <summary>Not used by this app.</summary>
    public string CustomOverlayPath { get; private set; } = "";
    public string ViewLocation => _view != null ? _view.Name : "";
    public float KestryNetworkHubButtonWidth => _button != null ? _button.ButtonColliderWidth : 0;

    // A view may subscribe the same handler each time that it opens. The handler is still called only once per event.
    public new event Action OnPaused
    {
        add => _onPaused = _onPaused - value + value;
        remove => _onPaused -= value;
    }

    public event Action OnResumed
    {
        add => _onResumed = _onResumed - value + value;
        remove => _onResumed -= value;
    }

    public event Action OnKestryNetworkHubButtonTapped
    {
        add => _onTapped = _onTapped - value + value;
        remove => _onTapped -= value;
    }

    public event Action OnKestryNetworkHubButtonOpening
    {
        add => _onOpening = _onOpening - value + value;
        remove => _onOpening -= value;
    }

    /// <summary>Raised when the hub has closed, or if a tap on the button has not opened it.</summary>
    public event Action OnKestryNetworkHubButtonFinished
    {
        add => _onFinished = _onFinished - value + value;
        remove => _onFinished -= value;
    }

    public event Action<eKestryNetworkHubButtonStatus> OnKestryNetworkHubButtonStatusChanged
    {
        add => _onStatusChanged = _onStatusChanged - value + value;
        remove => _onStatusChanged -= value;
    }

    private static ContentProvider? Media => KestryNetworkHubAdService.Media;
    private string AdLocation => _location + KestryNetworkHubAdService.HubButton;

    // ---- Initialization ----

    public void Initialize(bool useUnscaledTime)
    {
        UseUnscaledTime = useUnscaledTime;
        if (!Initialized && KestryInternetReachability.IsInternetReachable)
        {
            Initialized = true;
            AdvertisementStatusHandler.RegisterAdvertisementCallbacks(OnAdStatusReceived);
            Media?.RequiresCachedAssetCleanup();
            KestryNetworkHubAdService.OnIntialized += Request;
            KestryInternetReachability.ReachabilityChanged += InternetStatusChange;
        }
        if (Configuration is null)
        {
            Configuration = DynamicConfiguration.Create<KestryNetworkHubButtonConfiguration>();
            Configuration.ServerResponseReceived += InitiateDownload;
        }
        Configuration.Load();
    }

    private void InitiateDownload(DynamicConfiguration configuration)
    {
        foreach (var uri in Configuration!.TextureUris)
            Media?.Download(uri, OnDownloadEnded, new(UriExtensions.BuildAssetUri("")));
        Request();
    }

    private void OnDownloadEnded()
    {
        if (_button != null) _button.ApplyIconMask();
        Request();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        KestryInternetReachability.ReachabilityChanged -= InternetStatusChange;
        KestryNetworkHubAdService.OnIntialized -= Request;
        AdvertisementHelper.OnPreloadResult -= OnPreloadComplete;
        AdvertisementHelper.OnAdResult -= OnHubClosed;
        AdvertisementStatusHandler.UnRegisterAdvertisementCallbacks(OnAdStatusReceived);
        if (Configuration is not null) Configuration.ServerResponseReceived -= InitiateDownload;
        _iconMasks.Destroy();
    }

    // ---- Location ----

    /// <summary>Shows the button at a location as soon as there is an app to promote.</summary>
    /// <remarks>If there is none, the button does not appear.</remarks>
    public void ShowHubButton(string location, Transform? parentObject = null)
    {
        _location = location;
        _parent = parentObject;
        Observe(FlowManager.IsInstanceNull ? null : FlowManager.Instance.CurrentView);
        Request();
    }

    /// <param name="clearCache">
    /// True to hide the button until <see cref="ShowHubButton"/> is called again. If false, the button can also
    /// reappear by itself, for example when the device is online again.
    /// </param>
    public void RemoveKestryNetworkHubButton(bool clearCache)
    {
        if (clearCache)
        {
            _location = "";
            _isOpeningHub = false;
            Observe(null);
        }
        // Hide reports the new status, so that other UI no longer leaves space for the button.
        if (_button != null) _button.Hide();
        Objects.Destroy(_buttonRoot);
        _buttonRoot = null;
        _button = null;
    }

    public bool IsKestryNetworkHubButtonVisible() => _button != null && _button.IsVisible;

    private void Observe(View? view)
    {
        if (view == _view) return;
        if (_view != null) _view.UnregisterObserver(this);
        _view = view;
        if (view != null) view.RegisterObserver(this);
    }

    public override void OnNotify(ISubject subject, object? args)
    {
        base.OnNotify(subject, args);
        if (subject is View { State: ViewStateId.Closing }) RemoveKestryNetworkHubButton(true);
        // Try again, because no button could be created while another view covered this one.
        else if (subject is View { State: ViewStateId.Opened } && _button == null) Request();
    }

    private void InternetStatusChange(bool isReachable)
    {
        if (isReachable) Request();
        else RemoveKestryNetworkHubButton(false);
    }

    // ---- Preloading ----

    /// <summary>Preloads the hub if the current location has a hub button.</summary>
    /// <remarks>The button appears when the hub has been loaded.</remarks>
    private void Request()
    {
        if (!Initialized || _location.Length == 0) return;
        if (Configuration?.GetLocation(_location) is not { EnabledForPaidUser: true } entry) return;
        if (Media is not { TextureCount: > 0 }) return;
        _entry = entry;
        Preload();
    }

    private void Preload()
    {
        // The hub's remote configuration does not contain this location. Add it before each request, because it is lost
        // when the configuration is read again.
        var hub = AdvertisementHelper.GetAdServiceFromName(KestryNetworkHubWrapper.MODULE_KEY);
        hub?.Advertisement.Configuration?.AddLocation(new()
        {
            Location = AdLocation,
            EntryPoint = KestryNetworkHubAdService.HubButton,
            Type = nameof(AdConfig.AdType.HubButton),
            Enabled = true,
            ShowExitGate = Configuration!.ShowExitGate,
            PaidFrequency = 1,
            UnpaidFrequency = _entry.EnabledForFreeUser ? 1 : 0
        });
        AdvertisementHelper.OnPreloadResult -= OnPreloadComplete;
        AdvertisementHelper.OnPreloadResult += OnPreloadComplete;
        AdvertisementHelper.PreloadAdvertisement(AdLocation, true);
    }

    private void OnPreloadComplete(bool success, string location)
    {
        if (location != AdLocation || _location.Length == 0) return;
        AdvertisementHelper.OnPreloadResult -= OnPreloadComplete;
        bool wasTapped = _isOpeningHub;
        _isOpeningHub = false;
        if (wasTapped && success) ShowHub(location);
        else if (wasTapped) OnHubClosed();
        else if (success) ShowButton();
    }

    // Don't use _location here: a handler of _onOpening may remove the hub button, which clears this field.
    private void ShowHub(string location)
    {
        Guard.Raise(_onOpening);
        UserActivity.AddToHubTelemery("button_animation", CurrentButtonAnimationName);
        AdvertisementHelper.OnAdResult += OnHubClosed;
        AdvertisementHelper.ShowAdvertisement(location, ignoreTimers: true);
    }

    /// <summary>Called when the hub was closed or could not be opened.</summary>
    private void OnHubClosed()
    {
        AdvertisementHelper.OnAdResult -= OnHubClosed;
        KestryNetworkHubWrapper.HubTrigger = eHubTrigger.NONE;
        // Lets the game show those parts of its UI again that it has hidden while the hub was open.
        KestryNetworkHubButtonFinishedCallback();
    }

    private void OnAdStatusReceived(AdStatusListener listener)
    {
        if (listener.Status != AdvertisementServiceStatus.AdDismissed) return;
        if (AdvertisementHelper.CurrentAdType == AdConfig.AdType.Reward || _location.Length == 0) return;
        DelayCall.ByOneFrame(Request);
    }

    // ---- The button ----

    private void ShowButton()
    {
        if (_view == null || _view.IsCovered) return;
        if (_button == null) _button = CreateKestryNetworkHubButton();
        if (_button is { IsButtonEnabled: false })
        {
            _button.SetCurrentStatus(eKestryNetworkHubButtonStatus.IN_ACTIVE);
            _button.HideImmediately();
        }
        else if (_button != null) _button.ShowButton();
    }

    private KestryNetworkHubButton? CreateKestryNetworkHubButton()
    {
        CurrentButtonAnimationName = GetAnimationType();
        if (CurrentButtonAnimationName.Length == 0)
        {
            Tracewell.LogError(LogTag, "Button Animation is not set");
            return null;
        }
        // First look for a template for this location, then for the default one.
        string defaultPath = TemplatePath + CurrentButtonAnimationName;
        string[] paths = [TemplatePath + _location + CurrentButtonAnimationName, defaultPath];
        foreach (var path in paths)
        {
            if (!Resources.Exists(path) || Resources.Load<SceneObject>(path) is not { } template) continue;
            _buttonRoot = Objects.Copy(template, _parent != null ? _parent : Transform);
            if (_buttonRoot.InChildren<KestryNetworkHubButton>(inactive: true) is not { } button) break;
            button.Service.StatusChanged += status => Guard.Raise(_onStatusChanged, status);
            button.InitializeButton(_entry, _location);
            return button;
        }
        Log.Error($"Failed to create KestryNetworkHubButton button prefab ({defaultPath}).");
        return null;
    }

    /// <summary>
    /// Chooses the next animation. Simple ones are chosen at random, but none is repeated before all others were used.
    /// Complex ones are used in order.
    /// </summary>
    private string GetAnimationType()
    {
        if (_entry.ButtonTypes.Count == 0) return "";
        if (s_buttonType >= _entry.ButtonTypes.Count) s_buttonType = 0;
        switch (_entry.ButtonTypes[s_buttonType++])
        {
            case "Simple" when Configuration!.SimpleAnimations is { Count: > 0 } simple:
                if (simple.All(static animation => animation.IsUsed))
                    foreach (var animation in simple) animation.IsUsed = false;
                var unused = simple.Where(static animation => !animation.IsUsed).ToArray();
                var chosen = unused[Dice.Range(0, unused.Length)];
                chosen.IsUsed = true;
                return chosen.Name;
            case "Complex" when Configuration!.ComplexAnimations is { Count: > 0 } complex:
                _complexAnimation = (_complexAnimation + 1) % complex.Count;
                return complex[_complexAnimation].Name;
            default: return "";
        }
    }

    // ---- Taps ----

    public void OpenKestryNetworkHub()
    {
        LogTelemetryEventWithLocation("KestryNetworkHubButton.ButtonTapped");
        Guard.Raise(_onTapped);
        if (!KestryInternetReachability.IsInternetReachable) return;
        if (_isGateOpen || _isOpeningHub || AdvertisementHelper.IsAttemptingToShowAd) return;
        if (Configuration?.UseButtonAgeGate != true)
        {
            OpenHub();
            return;
        }
        var location = _location;
        _isGateOpen = true;
        _isGateOpen = AgeGateBuilder.TriggerFlowAction(GateAction, new()
        {
            [AgeGateParameters.ClosedAction] = (AgeGateChallengeResult result) =>
            {
                _isGateOpen = false;
                if (location != _location) return;           // the player has moved on to another location
                if (result == AgeGateChallengeResult.Success) OpenHub();
                else KestryNetworkHubButtonFinishedCallback();
            }
        });
    }

    private void OpenHub()
    {
        if (_button != null && _button.GetCurrentImage() is { Length: > 0 } app)
        {
            UserActivity.AddToHubTelemery("icon_button_tapped", app);
            LogTelemetryEventWithLocation($"KestryNetworkHubButton.{app}_Tapped");
        }
        KestryNetworkHubWrapper.HubTrigger = eHubTrigger.HUB_BUTTON_TAPPED;
        _isOpeningHub = true;
        Preload();
    }

    public void KestryNetworkHubButtonFinishedCallback()
    {
        Guard.Raise(_onFinished);
        if (_location.Length > 0) DelayCall.ByOneFrame(ShowButton);
    }

    // ---- Textures ----

    /// <summary>Whether an icon of the app has been downloaded.</summary>
    /// <remarks>This does not load a texture, so it can be called at any time.</remarks>
    public static bool HasTexture(string app)
    {
        if (KestryNetworkCreativesConfiguration.GetAppMetadata(app)?.IconURIInfo is not { } icons) return false;
        var uris = icons.Creatives.Select(static icon => UriExtensions.BuildAssetUri(icon.URI));
        return uris.Any(static uri => Media?.IsAssetAvailable(uri) == true);
    }

    /// <summary>Loads one of the app's icons. The caller owns the new texture.</summary>
    public static Texture? GetTexture(string app)
    {
        string? icon = KestryNetworkHubButtonConfiguration.ExpandIconName(app);
        return string.IsNullOrEmpty(icon) ? null : Media?.GetTextureForUri(UriExtensions.BuildAssetUri(icon));
    }

    // All icons share these textures.
    public Texture? GetMaskTexture() => _iconMasks.Get(Configuration?.Mask);
    public Texture? GetOutlineTexture() => _iconMasks.Get(Configuration?.Outline);

    // ---- Language ----

    /// <summary>Returns null while the language is unknown.</summary>
    public static string? GetActiveLanguageTag() => CoreServices.Get<ILocalizationService>()?.Locale?.Language.GetTag();
    /// <summary>
    /// Languages that can replace the player's language: the closest one first, the app's default last.
    /// </summary>
    public static List<string> GetFallbackLocaleIdentifiers()
    {
        var fallbacks = Audio.AudioManager.GetFallbackLocaleIdentifiers();
        var last = CoreServices.Get<ILocalizationService>()?.DefaultLocale;
        return last is null ? fallbacks : [.. fallbacks, last.ID];
    }

    // ---- Pausing the game ----

    public void SetCustomOverlayPath(string path) => CustomOverlayPath = path;

    /// <summary>Pauses or resumes the game and its sounds.</summary>
    /// <remarks>A game that was already paused before stays paused.</remarks>
    public void Pause(bool pause)
    {
        var pauseManager = Pausing.PauseManager.Instance;
        if (pause)
        {
            _hasPausedGame |= !pauseManager.IsPaused;
            pauseManager.Pause();
            Audio.AudioPause.Request(this, Audio.Sounds.All);
        }
        else
        {
            if (_hasPausedGame) pauseManager.Resume();
            _hasPausedGame = false;
            Audio.AudioPause.Release(this);
        }
        Guard.Raise(pause ? _onPaused : _onResumed);
    }

    // ---- Telemetry ----

    public void LogTelemetryEventWithLocation(string eventName, Dictionary<string, string>? parameters = null)
    {
        if (_location.Length > 0) (parameters ??= [])["location"] = _location;
        KestryTelemetry.LogEvent(eventName, parameters);
    }

    public void LogShowButtonTelemetry()
    {
        var codes = (Configuration?.Apps ?? []).Select(KestryNetworkHubButtonConfiguration.CodeOf).ToArray();
        LogTelemetryEventWithLocation("DisplayKQButton", new()
        {
            ["nb_icon_displayed"] = codes.Length.ToString(CultureInfo.InvariantCulture),
            ["list_icon_displayed"] = string.Join(',', codes),
            ["entry_point"] = GetEntryPoint(FlowManager.IsInstanceNull ? "" : FlowManager.Instance.LastActiveViewKey),
            ["button_animation"] = CurrentButtonAnimationName
        });
    }

    private static string GetEntryPoint(string lastView)
    {
        if (lastView.Contains("CROSS_PROMO_DRAWER", StringComparison.Ordinal)) return "LandingPage";
        if (lastView.Contains("LANDING_PAGE", StringComparison.Ordinal)) return "LandingPage";
        return lastView.Contains("SETTINGS", StringComparison.Ordinal) ? "Settings" : "GameLoop";
    }
}
