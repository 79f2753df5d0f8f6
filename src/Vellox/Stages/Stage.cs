using Kestry.Cameras;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Occlusions;
using Kestry.Proxies.Probes;
using Kestry.Tagging;
using Kestry.Theatre;
using Kestry.Vellox.Advertisements;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Stages;

/// <summary>
/// A place of the game: a stage with services, characters, a camera and sounds of its own, all of which go with it.
/// </summary>
public abstract class Stage : Theatre.Stage
{
    public const string EnterZoneAdvertisementLocation = "EnterZone";

    private static readonly TaggedGameObjectLocator s_locator = new();
    private static bool s_isAdLoaded;

    private readonly Dictionary<ProxyCullingGroupProbe, int> _proxiesPerRefreshByProbe = [];
    private ServiceCollection? _services;

    static Stage()
    {
        Statics.Resetting += Reset;
        Reset();

        static void Reset()
        {
            CurrentStageType = EStageType.None;
            s_isAdLoaded = false;
        }
    }

    /// <summary>The child goes somewhere else; the loading screen is up. First whoever has something to hold back hears of it, then everybody.</summary>
    public event Action? Leaving, Exited;
    /// <summary>The child is in another part of the place.</summary>
    public event Action? Moved;
    public event Action? ApplicationQuit;
    public event Action? ApplicationPause;

    /// <summary>Of the last place that began; it stays when the place goes.</summary>
    public static EStageType CurrentStageType { get; private set; } = null!;

    public StageCharacterManager? StageCharacterManager { get; private set; }
    /// <summary>Those that came with layers, beside the compositions' own.</summary>
    public List<ProxyCullingGroupProbe> Probes { get; } = [];
    public StageTelemetry Telemetry { get; } = new();

    public abstract ELocationID Location { get; }
    public abstract EStageType StageType { get; }
    /// <summary>The friend whom the child plays comes along and walks about here.</summary>
    public virtual bool WelcomesCharacters => false;
    public override string Name => Location.Value;

    // ---- It comes ----

    /// <remarks>Services first: what follows finds the camera through them.</remarks>
    public override void Initialize()
    {
        CurrentStageType = StageType;
        var services = _services = CreateServices();
        Guard.CallEach(Feature.All, room => room.AddServices(this, services));
        base.Initialize();
        Telemetry.OnStageEntered(Location);
        Telemetry.OnStageLoadStarted();

        if (GetNearest<Camera>(CameraTags.StageCamera, Transform, Vector3.Zero) is { } camera)
        {
            if (CoreServices.Get<ICameraService>() is { } cameras && camera.Get<CameraBrainController>() is { } controller) cameras.SetBrain(controller);
            StageCharacterManager = new(this);
            InitializeCamera(camera);
        }
        else Log.Error("Could not find main camera!");
        SetMainCameraActive(false);

        // All at once while nobody sees it, and then a few in each frame again.
        GetProxiesPerRefreshByProbe(_proxiesPerRefreshByProbe, Compositions);
        SetProxiesPerRefresh(Compositions, int.MaxValue);

        if (CoreServices.Get<IAudioService>() is { } audio)
        {
            audio.LoadLocationAudioData(Name);
            Loaded += audio.OnStageLoaded;
        }
        Loaded += OnLoaded;
        LocationNotifications.SetVisited(Location, true);
    }

    protected virtual ServiceCollection CreateServices()
    {
        var services = new ServiceCollection();
        services.Add<ICameraService>(new CameraService());
        services.Add<IOcclusionsService>(new OcclusionsService("Detection"));
        PreloadStageAd();
        return services;
    }

    private static void InitializeCamera(Camera camera)
    {
        if (CoreServices.Get<IOcclusionsService>() is { } occlusions) occlusions.Observer = camera.Transform;
        CoreServices.Get<ICameraService>()?.EnableZoneContainingTarget(camera.Transform, snap: true);
    }

    protected virtual void OnLoaded()
    {
        Telemetry.OnStageLoadEnded();
        RestoreProxiesPerRefresh(_proxiesPerRefreshByProbe);
        _proxiesPerRefreshByProbe.Clear();
        if (StageCharacterManager.LastSelectedCharacterId.Length == 0) MoveCameraToProbes();
        else if (GetActiveCharacter()?.SceneObject is { } friend) MoveCameraTo(friend.Transform);
        ShowStageAd();
    }

    // ---- It goes ----

    /// <summary>Once the loading screen of a journey is up, and before the action that leads away.</summary>
    public virtual void InvokeStageExit(string flowAction)
    {
        Guard.Raise(Leaving);
        Guard.Raise(Exited);
    }

    public override StageUnloadOperation Unload()
    {
        Telemetry.OnStageExited(Location);
        var operation = base.Unload();
        DisposeStage();
        SetMainCameraActive(true);
        return operation;
    }

    protected virtual void DisposeStage()
    {
        StageCharacterManager?.DisposeManager();
        _services?.Dispose();
        _services = null;
    }

    protected override void OnQuit()
    {
        base.OnQuit();
        Guard.Raise(ApplicationQuit);
        ApplicationQuit = null;
        InterstitialsHelper.ClearPreloadAdCallback(OnAdPreloaded);
        InterstitialsHelper.ClearAdResultCallback();
        DisposeStage();
    }

    protected override void OnPaused(bool paused)
    {
        base.OnPaused(paused);
        if (paused) Guard.Raise(ApplicationPause);
    }

    // ---- From one part of the place to another ----

    public override Camera? StageTransitionCamera => GetStageCamera(this) ?? base.StageTransitionCamera;

    protected override void OnTransitionLoadComplete(Vector3 position)
    {
        base.OnTransitionLoadComplete(position);
        Settle(position);
        Guard.Raise(Moved);
    }

    /// <summary>Whoever is played stands there now, and the camera with them.</summary>
    protected virtual void Settle(Vector3 position) { }

    // ---- Characters and the camera ----

    public static ICharacter? GetActiveCharacter() => CoreServices.Get<ICharactersService>()?.ActiveCharacter;

    public static void SetCharacterPosition(ICharacter character, Vector3 position)
    {
        ArgumentNullException.ThrowIfNull(character);
        character.GetCachedComponent<ICharacterNavigator>()?.SetPosition(position);
    }

    /// <summary>The camera of the character's zone stands where it belongs, without a way there.</summary>
    public static void SnapToVirtualCamera(ICharacter character)
    {
        ArgumentNullException.ThrowIfNull(character);
        if (character.SceneObject is { } there && GetCameraZoneContaining(there.Transform) is { } zone) SnapToVirtualCamera(zone);
    }

    public static void SnapToVirtualCamera(CameraZone zone)
    {
        ArgumentNullException.ThrowIfNull(zone);
        zone.VirtualCamera?.InvalidatePrevious();
    }

    public static CameraZone? GetCameraZoneContaining(Transform transform)
    {
        ArgumentNullException.ThrowIfNull(transform);
        return CoreServices.Get<ICameraService>()?.GetZoneContaining(transform);
    }

    protected void MoveCameraToProbes()
    {
        if (Compositions is [{ Probe: { } probe }, ..]) MoveCameraTo(probe.Transform);
    }

    /// <summary>The picture is there at once, without a flight through the place.</summary>
    private static void MoveCameraTo(Transform target)
    {
        if (CoreServices.Get<ICameraService>() is not { } cameras) return;
        cameras.EnableZoneContainingTarget(target, snap: true);
        cameras.CancelCameraBlends();
    }

    public static void SetMainCameraActive(bool isActive)
    {
        if (!CameraManager.IsInstanceNull && CameraManager.Instance.MainCamera is { } main) main.Object.SetActive(isActive);
    }

    public static Camera? GetStageCamera(Theatre.Stage stage) =>
        CoreServices.Get<ICameraService>() is null ? null : GetNearest<Camera>(CameraTags.StageCamera, stage.Transform, Vector3.Zero);

    // ---- Finding things of the place ----

    /// <summary>The component of the nearest tagged object below the stage. If that one has none, nothing is found.</summary>
    public static T? GetNearest<T>(Tag tag, Transform stageTransform, Vector3 position) where T : class
    {
        SceneObject? nearest = null;
        float best = float.PositiveInfinity;
        s_locator.ForEach(tag, candidate =>
        {
            float distance = Vector3.DistanceSquared(candidate.Transform.Position, position);
            if (distance < best && candidate.Transform.IsChildOf(stageTransform)) (nearest, best) = (candidate, distance);
        });
        return nearest?.Get<T>();
    }

    // ---- How many things come in one frame ----

    public static bool ContainsUnloaded(IEnumerable<StageComposition> compositions)
    {
        ArgumentNullException.ThrowIfNull(compositions);
        return compositions.Any(static composition => composition.Probe is { Status.IsLoaded: false });
    }

    public static void GetProxiesPerRefreshByProbe(Dictionary<ProxyCullingGroupProbe, int> output, IEnumerable<StageComposition> compositions)
    {
        ArgumentNullException.ThrowIfNull(output);
        ArgumentNullException.ThrowIfNull(compositions);
        output.Clear();
        foreach (var composition in compositions)
            if (composition.Probe is { } probe) output[probe] = probe.ProxiesPerRefresh;
    }

    public static void SetProxiesPerRefresh(IEnumerable<StageComposition> compositions, int count)
    {
        ArgumentNullException.ThrowIfNull(compositions);
        ArgumentOutOfRangeException.ThrowIfNegative(count);
        foreach (var composition in compositions)
            if (composition.Probe is { } probe) probe.ProxiesPerRefresh = count;
    }

    public static void RestoreProxiesPerRefresh(Dictionary<ProxyCullingGroupProbe, int> map)
    {
        ArgumentNullException.ThrowIfNull(map);
        foreach (var (probe, count) in map)
            if (probe != null) probe.ProxiesPerRefresh = count;
    }

    // ---- An advertisement on the way in ----

    protected virtual void PreloadStageAd() => InterstitialsHelper.PreloadAd(OnAdPreloaded, EnterZoneAdvertisementLocation);

    private static void OnAdPreloaded(bool result, string location)
    {
        InterstitialsHelper.ClearPreloadAdCallback(OnAdPreloaded);
        s_isAdLoaded |= InterstitialsHelper.ValidateAd(result, location, EnterZoneAdvertisementLocation);
    }

    protected virtual void ShowStageAd()
    {
        if (s_isAdLoaded) InterstitialsHelper.ShowLoadedAd(EnterZoneAdvertisementLocation);
        s_isAdLoaded = false;
    }
}
