using Kestry.Core;
using Kestry.Hotspots;
using Kestry.LoadingScreens;
using Kestry.Proxies.Probes;
using Kestry.Tagging;
using Kestry.Theatre;
using Kestry.UI;
using Kestry.Utilities;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Stages;

public sealed class AdventureStageTags(string value) : Tag(value)
{
    /// <summary>Tag of all exits of a stage.</summary>
    /// <remarks>The stage finds its exits by this tag to hide them during missions.</remarks>
    public static readonly AdventureStageTags StageHotspot = new("StageHotspot");
    public static readonly AdventureStageTags AdventureUI = new("AdventureUI");
}

/// <summary>
/// An outdoor stage, where the player walks around with a character, does activities and collects shimmer.
/// </summary>
/// <remarks>
/// During a mission, the exits of the stage are closed. After the stage has been loaded, each <see cref="IStageLayer"/>
/// adds more objects to it.
/// </remarks>
public abstract class AdventureStage : Stage
{
    private static readonly List<SceneObject> s_tagged = [];

    private readonly List<IStageLayer> _layers = [];
    private readonly AdventureStageTelemetry _telemetry = new();
    private int _loadedLayerCount;

    public override EStageType StageType => EStageType.Adventure;
    public override bool AllowsCharacters => true;

    // ---- Initialization ----

    public override void Initialize()
    {
        base.Initialize();
        _telemetry.OnStageEntered();
    }

    protected override ServiceCollection CreateServices()
    {
        var services = base.CreateServices();
        var activities = new ActivitiesService();
        services.Add<IActivitiesService>(activities);
        services.Add<IUIService>(new UI.UIService());
        activities.MissionEnded += ShowStageHotspots;
        activities.MissionStarted += HideStageHotspots;
        Loaded += OnStageLoaded;
        Exited += OnStageExited;
        ApplicationQuit += OnStageExited;
        return services;
    }

    private void OnStageLoaded()
    {
        if (Tutorial is not { IsRunning: true }) LoadLayers();
    }

    private static IStageTutorial? Tutorial => CoreServices.Get<IStageTutorial>();

    protected override void OnLoaded()
    {
        if (Tutorial is not { IsRunning: true } tutorial) base.OnLoaded();
        else
        {
            tutorial.Ended += LoadLayers;
            DelayCall.BySeconds(tutorial.IntroDuration, () =>
            {
                if (!IsMissing(this) && Object.ActiveInHierarchy) base.OnLoaded();
            });
        }
    }

    // ---- Exits ----

    /// <summary>
    /// Hides the exits during a mission, except the one to which the player has last sent the character.
    /// </summary>
    /// <remarks>The character may only have passed an NPC on its way there, and the mission has stopped it.</remarks>
    public void HideStageHotspots() => ShowStageHotspots(false);
    public void ShowStageHotspots() => ShowStageHotspots(true);

    private static void ShowStageHotspots(bool visible)
    {
        AdventureStageTags.StageHotspot.GetElements(s_tagged);
        foreach (var tagged in s_tagged)
        {
            bool isGoal = tagged.Get<Hotspot>() is { } hotspot && CharacterUtilities.IsGoal(hotspot);
            tagged.Get<IStageExit>()?.ToggleHotspotVisibility(visible || isGoal);
        }
    }

    // ---- Layers ----

    protected virtual List<IStageLayer>? CreateStageLayers() => [];

    protected virtual void OnLayersLoaded()
    {
        Resources.UnloadUnused();
        StageCharacterManager?.AttachProbesToActiveCharacter();
    }

    protected virtual void OnLayersUnloaded() { }

    /// <summary>Creates and loads additional stage layers, which add objects to the stage.</summary>
    /// <remarks>Also calls <c>Load</c> again for the existing layers.</remarks>
    public void LoadLayers()
    {
        if (CreateStageLayers() is not { } newLayers) return;
        _layers.AddRange(newLayers);
        foreach (var layer in _layers.ToArray())
        {
            layer.Loaded -= OnLayerLoaded;
            layer.Loaded += OnLayerLoaded;
            layer.Load();
        }
    }

    private void OnLayerLoaded(IStageLayer layer)
    {
        ArgumentNullException.ThrowIfNull(layer);
        layer.Loaded -= OnLayerLoaded;
        AddProbes(layer.Probes);
        if (++_loadedLayerCount == _layers.Count) OnLayersLoaded();
    }

    private void UnloadLayers()
    {
        for (int i = _layers.Count - 1; i >= 0; i--)
        {
            var layer = _layers[i];
            layer.Loaded -= OnLayerLoaded;
            RemoveProbes(layer.Probes);
            layer.Unloaded += OnLayerUnloaded;
            layer.Unload();
        }
        _layers.Clear();
    }

    private void OnLayerUnloaded(IStageLayer layer)
    {
        layer.Unloaded -= OnLayerUnloaded;
        if (--_loadedLayerCount == 0) OnLayersUnloaded();
    }

    private void AddProbes(IReadOnlyList<IProxyProbe> probes)
    {
        ArgumentNullException.ThrowIfNull(probes);
        Probes.AddRange(probes.OfType<ProxyCullingGroupProbe>());
    }

    private void RemoveProbes(IReadOnlyList<IProxyProbe> probes)
    {
        ArgumentNullException.ThrowIfNull(probes);
        foreach (var probe in probes.OfType<ProxyCullingGroupProbe>()) Probes.Remove(probe);
    }

    // ---- Leaving ----

    private void OnStageExited() => CoreServices.Get<IActivitiesService>()?.CancelMission();

    public override StageUnloadOperation Unload()
    {
        _telemetry.OnStageExited();
        UnloadLayers();
        if (CoreServices.Get<IActivitiesService>() is { } activities)
        {
            activities.MissionEnded -= ShowStageHotspots;
            activities.MissionStarted -= HideStageHotspots;
        }
        Exited -= OnStageExited;
        return base.Unload();
    }

    // ---- Moving within the stage ----

    protected override void OnTransitionLoadingScreenShown(
        ILoadingScreensService service, ILoadingScreen? loadingScreen)
    {
        base.OnTransitionLoadingScreenShown(service, loadingScreen);
        StageCharacterManager.DeanchorLastActiveCharacter();
    }

    protected override void MovePlayerTo(Vector3 position)
    {
        if (GetActiveCharacter() is { } character)
        {
            SetCharacterPosition(character, position);
            SnapToVirtualCamera(character);
            return;
        }
        foreach (var composition in Compositions)
            if (composition.Probe is { } probe) probe.Transform.Position = position;
        MoveCameraToProbes();
    }
}
