using Kestry.Configurations;
using Kestry.Flow;
using Kestry.Initialization;
using Kestry.Networking;
using Kestry.Patterns.Singleton;
using Kestry.Saving;

namespace Kestry.CrossPromo;

public sealed class CrossPromoSettings : ModuleSettings
{
    /// <summary>A path; empty where the landing page sees to its music itself.</summary>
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

/// <summary>A tray of the maker's other toys at the edge of some screens. Screens switch it on by the name of their place.</summary>
[UnscaledTime]
public sealed class CrossPromoDrawer : SingletonComponent<CrossPromoDrawer>
{
    internal const string LaunchCountKey = "CrossPromoLaunchCount", GameLoopsCountKey = "CrossPromoGameLoopsCount";

    private CrossPromoController? _controller;
    private string _awaited = "";
    private bool _isKnown;
    private Action<IReadOnlyList<string>>? _onClose;
    private Action? _trayOpened, _trayClosed;

    static CrossPromoDrawer() => Statics.Resetting += static () => ConfigurationUpdated = null;

    /// <summary>The first document has come.</summary>
    public static event Action<CrossPromoConfiguration>? ConfigurationUpdated;

    /// <summary>With the codes of the toys that were tapped since the last time.</summary>
    public event Action<IReadOnlyList<string>> OnCrossPromoControllerCloseAction { add => _onClose = _onClose - value + value; remove => _onClose -= value; }
    public event Action TrayOpened { add => _trayOpened = _trayOpened - value + value; remove => _trayOpened -= value; }
    public event Action TrayClosed { add => _trayClosed = _trayClosed - value + value; remove => _trayClosed -= value; }

    public CrossPromoConfiguration? Configuration { get; private set; }
    public CrossPromoController? Controller => _controller != null ? _controller : null;
    /// <summary>On which the tray lies, or is to lie.</summary>
    internal View? HostView { get; private set; }
    /// <summary>Somebody has answered already, and is not asked again on this screen.</summary>
    public bool SuppressExitGate { get; set; }

    public string CurrentLocationName => Controller?.CurrentLocationName ?? "";
    public CrossPromoLocation? CurrentLocation => Controller?.CurrentLocation;
    public bool IsActive => Controller?.IsActive == true;
    public CrossPromoController.eState CurrentState => Controller?.CurrentState ?? CrossPromoController.eState.HIDE_WITHOUT_TRAY_BUTTON;
    public bool IsVisible => Controller?.View?.IsVisible == true;

    public override void Initialize()
    {
        base.Initialize();
        Advance(LaunchCountKey);
        Configuration = DynamicConfiguration.Create<CrossPromoConfiguration>();
    }

    /// <summary>Once it is known which toys there are, and their pictures have come. A screen may have asked for the tray long before.</summary>
    internal void LoadConfiguration()
    {
        Configuration!.ServerResponseReceived += OnServerResponse;
        KestryInternetReachability.ReachabilityChanged += AskAgain;
        Configuration.Load();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        KestryInternetReachability.ReachabilityChanged -= AskAgain;
        if (Configuration is not null) Configuration.ServerResponseReceived -= OnServerResponse;
    }

    /// <summary>There is no tray as long as no document has toys for it. Once there is one it asks by itself.</summary>
    private void AskAgain(bool isReachable)
    {
        if (isReachable && Controller is null) Configuration!.Load();
    }

    private void OnServerResponse(DynamicConfiguration configuration)
    {
        MakeTray();
        if (!_isKnown)
        {
            _isKnown = true;
            Guard.Raise(ConfigurationUpdated, Configuration!);
        }
        if (_awaited.Length > 0) Enable(_awaited, HostView);
    }

    private void MakeTray()
    {
        if (Configuration!.AppDetails.Count == 0 || Resources.Load<SceneObject>("Prefabs/CrossPromoController") is not { } template) return;
        Configuration.ServerResponseReceived -= OnServerResponse;                 // the tray asks once more before its toys lie in it
        _controller = Objects.Copy(template, Transform).Get<CrossPromoController>()!;
        _controller.OnCrossPromoControllerCloseAction += tapped => Guard.Raise(_onClose, tapped);
        if (_controller.View is { } view)
        {
            view.TrayOpened += () => Guard.Raise(_trayOpened);
            view.TrayClosed += () => Guard.Raise(_trayClosed);
        }
        _controller.Init(Configuration);
    }

    /// <summary>A screen may open before there is a tray: then its place is remembered.</summary>
    /// <param name="page">On which it is to lie; if nobody says it, the one that is open.</param>
    public void Enable(string location, View? page = null)
    {
        if (page == null && !FlowManager.IsInstanceNull) page = FlowManager.Instance.CurrentView;
        if (page != HostView && IsActive) Controller!.Disable();                   // the one below has it back later
        HostView = page;
        if (_isKnown && Controller is null) MakeTray();      // it went with the last screen
        _awaited = Controller is null ? location : "";
        if (Controller is null) return;
        if (!Configuration!.Enabled || ShouldSkipLocation(location)) Disable();
        else Controller.Enable(location, Configuration);
    }

    /// <summary>Where the document wants that, the tray goes with its screen. The next one gets a new one.</summary>
    public void Disable()
    {
        (SuppressExitGate, _awaited, HostView) = (false, "", null);
        Controller?.Disable();
        if (Configuration?.DestroyCrossPromoOnDisable != true) return;
        Objects.Destroy(Controller?.Object);
        _controller = null;
    }

    public void SetVisible(bool visible, bool instant) => Controller?.SetVisible(visible, instant);

    public bool ShouldSkipLocation(string locationName) =>
        Configuration?.Locations.GetValueOrDefault(locationName) is { } location && SaveManager.Instance.Load(LaunchCountKey, 1) < location.SkipUntilSessionCount;

    public void ShouldSuppressExitGate() => SuppressExitGate = Configuration?.SuppressExitGate == true;

    public static T Load<T>(string overrideResourcePath) where T : DynamicConfiguration => UI.KUIInitializer.Load<T>(overrideResourcePath);

    public static void GameLoopCompleted() => Advance(GameLoopsCountKey);

    private static void Advance(string key)
    {
        int count = SaveManager.Instance.Load(key, 0);
        SaveManager.Instance.Save(key, count >= int.MaxValue - 1 ? 0 : count + 1);
    }
}
