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
/// A stage of the game. Has its own services, characters, camera and sounds, which are removed when the stage is
/// unloaded.
/// </summary>
public abstract class Stage : Theatre.Stage
{
    public const string EnterZoneAdvertisementLocation = "EnterZone";

    private static readonly TaggedGameObjectLocator s_locator = new();
    private static bool s_isAdLoaded;

    /// <summary>How many objects each probe checks per frame, to load those nearby.</summary>
    /// <remarks>Stored here while the stage loads without these limits.</remarks>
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

    /// <summary>
    /// Raised when the player leaves the stage and the loading screen is visible: first <c>Leaving</c>, and then
    /// <c>Exited</c>.
    /// </summary>
    /// <remarks>
    /// The order matters. A handler of <c>Exited</c> ends the current mission, which normally opens the gifts that the
    /// player has earned. A handler of <c>Leaving</c> keeps these gifts closed while the stage changes.
    /// </remarks>
    public event Action? Leaving, Exited;
    /// <summary>Raised when the player has moved to another part of the stage.</summary>
    public event Action? Moved;
    public event Action? ApplicationQuit;
    public event Action? ApplicationPause;

    /// <summary>Type of the stage that was initialized last. Does not change when this stage is unloaded.</summary>
    public static EStageType CurrentStageType { get; private set; } = null!;

    public StageCharacterManager? StageCharacterManager { get; private set; }
    /// <summary>
    /// The probes that load the objects of the stage's layers when the player is near. The probes for all other objects
    /// are in <c>Compositions</c>.
    /// </summary>
    public List<ProxyCullingGroupProbe> Probes { get; } = [];
    public StageTelemetry Telemetry { get; } = new();

    public abstract ELocationID Location { get; }
    public abstract EStageType StageType { get; }
    /// <summary>True if the active character comes along to this stage and can walk around in it.</summary>
    public virtual bool AllowsCharacters => false;
    public override string Name => Location.Value;

    // ---- Initialization ----

    /// <remarks>Creates the services first, because the other steps use them to find the camera.</remarks>
    public override void Initialize()
    {
        CurrentStageType = StageType;
        var services = _services = CreateServices();
        Guard.CallEach(Feature.All, feature => feature.AddServices(this, services));
        base.Initialize();
        Telemetry.OnStageEntered(Location);
        Telemetry.OnStageLoadStarted();

        if (GetNearest<Camera>(CameraTags.StageCamera, Transform, Vector3.Zero) is { } camera)
        {
            if (camera.Get<CameraBrainController>() is { } controller)
                CoreServices.Get<ICameraService>()?.SetBrain(controller);
            StageCharacterManager = new(this);
            InitializeCamera(camera);
        }
        else Log.Error("Could not find main camera!");
        SetMainCameraActive(false);

        // Nothing is visible yet, so any number of objects may load in the same frame. OnLoaded restores the limits.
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
        else if (GetActiveCharacter()?.SceneObject is { } character) MoveCameraTo(character.Transform);
        ShowStageAd();
    }

    // ---- Leaving ----

    /// <summary>Called when the loading screen is visible, before the flow action that opens the next view.</summary>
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

    // ---- Moving within the stage ----

    public override Camera? StageTransitionCamera => GetStageCamera(this) ?? base.StageTransitionCamera;

    protected override void OnTransitionLoadComplete(Vector3 position)
    {
        base.OnTransitionLoadComplete(position);
        MovePlayerTo(position);
        Guard.Raise(Moved);
    }

    /// <summary>Moves the active character, if there is one, and the camera to the position.</summary>
    protected virtual void MovePlayerTo(Vector3 position) { }

    // ---- Characters and the camera ----

    public static ICharacter? GetActiveCharacter() => CoreServices.Get<ICharactersService>()?.ActiveCharacter;

    public static void SetCharacterPosition(ICharacter character, Vector3 position)
    {
        ArgumentNullException.ThrowIfNull(character);
        character.GetCachedComponent<ICharacterNavigator>()?.SetPosition(position);
    }

    /// <summary>Moves the camera of the character's zone to its final position immediately, without damping.</summary>
    public static void SnapToVirtualCamera(ICharacter character)
    {
        ArgumentNullException.ThrowIfNull(character);
        if (character.SceneObject is { } sceneObject && GetCameraZoneContaining(sceneObject.Transform) is { } zone)
            SnapToVirtualCamera(zone);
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

    /// <summary>Shows the target immediately, instead of moving the camera through the stage.</summary>
    private static void MoveCameraTo(Transform target)
    {
        if (CoreServices.Get<ICameraService>() is not { } cameras) return;
        cameras.EnableZoneContainingTarget(target, snap: true);
        cameras.CancelCameraBlends();
    }

    /// <summary>Activates or deactivates the camera that is used outside stages.</summary>
    /// <remarks>Each stage has its own camera.</remarks>
    public static void SetMainCameraActive(bool isActive)
    {
        if (!CameraManager.IsInstanceNull && CameraManager.Instance.MainCamera is { } main)
            main.Object.SetActive(isActive);
    }

    public static Camera? GetStageCamera(Theatre.Stage stage)
    {
        if (CoreServices.Get<ICameraService>() is null) return null;
        return GetNearest<Camera>(CameraTags.StageCamera, stage.Transform, Vector3.Zero);
    }

    // ---- Finding objects ----

    /// <summary>Returns a component of the nearest object in the stage that has the tag.</summary>
    /// <remarks>Returns null if this object has no such component.</remarks>
    public static T? GetNearest<T>(Tag tag, Transform stageTransform, Vector3 position) where T : class
    {
        SceneObject? nearest = null;
        float best = float.PositiveInfinity;
        s_locator.ForEach(tag, candidate =>
        {
            float distance = Vector3.DistanceSquared(candidate.Transform.Position, position);
            if (distance < best && candidate.Transform.IsChildOf(stageTransform))
                (nearest, best) = (candidate, distance);
        });
        return nearest?.Get<T>();
    }

    // ---- Number of objects loaded per frame ----

    public static bool ContainsUnloaded(IEnumerable<StageComposition> compositions)
    {
        ArgumentNullException.ThrowIfNull(compositions);
        return compositions.Any(static composition => composition.Probe is { Status.IsLoaded: false });
    }

    public static void GetProxiesPerRefreshByProbe(
        Dictionary<ProxyCullingGroupProbe, int> output, IEnumerable<StageComposition> compositions)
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

    // ---- Advertisement ----

    protected virtual void PreloadStageAd() =>
        InterstitialsHelper.PreloadAd(OnAdPreloaded, EnterZoneAdvertisementLocation);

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
