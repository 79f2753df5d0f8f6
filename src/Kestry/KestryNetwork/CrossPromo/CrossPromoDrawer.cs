using Kestry.Configurations;
using Kestry.Flow;
using Kestry.Initialization;
using Kestry.Networking;
using Kestry.Patterns.Singleton;
using Kestry.Saving;

namespace Kestry.CrossPromo;

public sealed class CrossPromoSettings : ModuleSettings
{
    /// <summary>Path of the music for <see cref="CrossPromoView"/>. If it is empty, the view starts no music.</summary>
    [Authored] public string CrossPromoSceneMusic { get; set; } = "";
}

public sealed class CrossPromoInitializer : ModuleInitializer<CrossPromoSettings>
{
    public override bool IsModuleInitialized => !CrossPromoDrawer.IsInstanceNull;

    protected override void InitializeModule()
    {
        CrossPromoDrawer.Instance.LoadConfiguration();
        OnSuccess();
    }
}

/// <summary>
/// A tray at the edge of the screen that shows the publisher's other apps. Each view that uses it calls
/// <see cref="Enable"/>.
/// </summary>
/// <remarks>
/// The tray is also called "drawer", for example in telemetry and in the name of its remote configuration.
/// </remarks>
[UnscaledTime]
public sealed class CrossPromoDrawer : SingletonComponent<CrossPromoDrawer>
{
    internal const string LaunchCountKey = "CrossPromoLaunchCount", GameLoopsCountKey = "CrossPromoGameLoopsCount";

    private CrossPromoController? _controller;
    private string _pendingLocation = "";
    private bool _isConfigurationReceived;
    private Action<IReadOnlyList<string>>? _onClose;
    private Action? _trayOpened, _trayClosed;

    static CrossPromoDrawer() => Statics.Resetting += static () => ConfigurationUpdated = null;

    /// <summary>Raised once per session, when remote configuration has been received.</summary>
    public static event Action<CrossPromoConfiguration>? ConfigurationUpdated;

    /// <summary>Raised when the tray closes, with the codes of the apps that were tapped while it was open.</summary>
    public event Action<IReadOnlyList<string>> OnCrossPromoControllerCloseAction
    {
        add => _onClose = _onClose - value + value;
        remove => _onClose -= value;
    }

    public event Action TrayOpened { add => _trayOpened = _trayOpened - value + value; remove => _trayOpened -= value; }
    public event Action TrayClosed { add => _trayClosed = _trayClosed - value + value; remove => _trayClosed -= value; }

    public CrossPromoConfiguration? Configuration { get; private set; }
    public CrossPromoController? Controller => _controller.OrNull();
    /// <summary>The view that shows the tray, or will show it as soon as the tray has been created.</summary>
    internal View? HostView { get; private set; }
    /// <summary>
    /// If true, no age gate is shown until the tray is disabled, because the player has already passed one.
    /// </summary>
    public bool SuppressExitGate { get; set; }

    public string CurrentLocationName => Controller?.CurrentLocationName ?? "";
    public CrossPromoLocation? CurrentLocation => Controller?.CurrentLocation;
    public bool IsActive => Controller?.IsActive == true;
    public CrossPromoController.eState CurrentState =>
        Controller?.CurrentState ?? CrossPromoController.eState.HIDE_WITHOUT_TRAY_BUTTON;
    public bool IsVisible => Controller?.View?.IsVisible == true;

    public override void Initialize()
    {
        base.Initialize();
        IncrementCount(LaunchCountKey);
        Configuration = DynamicConfiguration.Create<CrossPromoConfiguration>();
    }

    /// <summary>
    /// Loads remote configuration, and then creates the tray. Call this when the list of promoted apps is known and
    /// their images have been downloaded. If a view has already called <see cref="Enable"/>, the tray appears there.
    /// </summary>
    internal void LoadConfiguration()
    {
        Configuration!.ServerResponseReceived += OnServerResponse;
        KestryInternetReachability.ReachabilityChanged += ReloadConfiguration;
        Configuration.Load();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        KestryInternetReachability.ReachabilityChanged -= ReloadConfiguration;
        if (Configuration is not null) Configuration.ServerResponseReceived -= OnServerResponse;
    }

    /// <summary>
    /// Loads remote configuration when the device is online again. Only needed until the tray exists. After that, its
    /// controller loads the configuration.
    /// </summary>
    private void ReloadConfiguration(bool isReachable)
    {
        if (isReachable && Controller is null) Configuration!.Load();
    }

    private void OnServerResponse(DynamicConfiguration configuration)
    {
        CreateTray();
        if (!_isConfigurationReceived)
        {
            _isConfigurationReceived = true;
            Guard.Raise(ConfigurationUpdated, Configuration!);
        }
        if (_pendingLocation.Length > 0) Enable(_pendingLocation, HostView);
    }

    private void CreateTray()
    {
        if (Configuration!.AppDetails.Count == 0 || Resources.Load<SceneObject>("Prefabs/CrossPromoController") is not { } template) return;
        // _controller.Init loads the configuration again, which must not create a second tray.
        Configuration.ServerResponseReceived -= OnServerResponse;
        _controller = Objects.Copy(template, Transform).Get<CrossPromoController>()!;
        _controller.OnCrossPromoControllerCloseAction += tapped => Guard.Raise(_onClose, tapped);
        if (_controller.View is { } view)
        {
            view.TrayOpened += () => Guard.Raise(_trayOpened);
            view.TrayClosed += () => Guard.Raise(_trayClosed);
        }
        _controller.Init(Configuration);
    }

    /// <summary>Shows the tray at a location.</summary>
    /// <remarks>If the tray does not exist yet, it is shown there as soon as it has been created.</remarks>
    /// <param name="view">The view that shows the tray. Null uses the open view.</param>
    public void Enable(string location, View? view = null)
    {
        if (view == null && !FlowManager.IsInstanceNull) view = FlowManager.Instance.CurrentView;
        // Hides the tray of the previous view; that view calls Enable() again when it regains the focus.
        if (view != HostView && IsActive) Controller!.Disable();
        HostView = view;
        if (_isConfigurationReceived && Controller is null) CreateTray();      // Disable() may have destroyed the tray
        _pendingLocation = Controller is null ? location : "";
        if (Controller is null) return;
        if (!Configuration!.Enabled || ShouldSkipLocation(location)) Disable();
        else Controller.Enable(location, Configuration);
    }

    /// <summary>Hides the tray.</summary>
    /// <remarks>Also destroys it if remote configuration says so; the next view then creates a new one.</remarks>
    public void Disable()
    {
        (SuppressExitGate, _pendingLocation, HostView) = (false, "", null);
        Controller?.Disable();
        if (Configuration?.DestroyCrossPromoOnDisable != true) return;
        Objects.Destroy(Controller?.Object);
        _controller = null;
    }

    public void SetVisible(bool visible, bool instant) => Controller?.SetVisible(visible, instant);

    public bool ShouldSkipLocation(string locationName)
    {
        if (Configuration?.Locations.GetValueOrDefault(locationName) is not { } location) return false;
        return SaveManager.Instance.Load(LaunchCountKey, 1) < location.SkipUntilSessionCount;
    }

    /// <summary>Called when the player has passed an age gate.</summary>
    /// <remarks>Skips further ones if remote configuration allows it.</remarks>
    public void ShouldSuppressExitGate() => SuppressExitGate = Configuration?.SuppressExitGate == true;

    /// <summary>Loads any remote configuration, not only that of the tray. Not used by this app.</summary>
    public static T Load<T>(string overrideResourcePath) where T : DynamicConfiguration =>
        UI.KUIInitializer.Load<T>(overrideResourcePath);

    /// <summary>
    /// Counts a completed round of the game, for <see cref="CrossPromoLocation.FrequencyCountType"/>. Not used by this
    /// app.
    /// </summary>
    public static void GameLoopCompleted() => IncrementCount(GameLoopsCountKey);

    private static void IncrementCount(string key)
    {
        int count = SaveManager.Instance.Load(key, 0);
        SaveManager.Instance.Save(key, count >= int.MaxValue - 1 ? 0 : count + 1);
    }
}
