using Kestry.Core;
using Kestry.Theatre;
using Kestry.Vellox.Dollhouse.UI;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Props;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Dollhouse;

/// <summary>
/// A room that the player furnishes. The name of its scene object is the ID of its location. During the tutorial,
/// nothing is saved until the first step has been completed.
/// </summary>
public class DollhouseStage : Stages.Stage
{
    private readonly DollhouseStageTelemetry _telemetry = new();

    public override ELocationID Location => field ??= Object.Name;
    public override EStageType StageType => EStageType.Dollhouse;
    protected virtual bool IsTutorial => false;

    public override void Initialize()
    {
        base.Initialize();
        _telemetry.OnStageEntered();
    }

    protected override ServiceCollection CreateServices()
    {
        var services = base.CreateServices();
        services.Add<IDollhouseService>(new DollhouseService());
        var cameras = new DollhouseCameraService();
        services.Add<IDollhouseCameraService>(cameras);
        Loaded += cameras.Initialize;
        var (confine, props) = (new DollhousePropConfineService(), new DollhousePropService());
        services.Add<IDollhousePropConfineService>(confine);
        services.Add<IDollhousePropService>(props);
        props.Initialize(Location.Value, this);
        props.CanSaveData = props.HasSaveData || !IsTutorial;
        Loaded += confine.GetViewPropConfine;
        Loaded += props.OnStageLoaded;
        Loaded += InitializeEditors;
        return services;
    }

    private static void InitializeEditors()
    {
        var editors = new List<EditModeUI>();
        DollhouseTags.DollhouseUIManager.GetElements(editors);
        foreach (var editor in editors) editor.Initialize();
        CoreServices.Get<IFtuxDollhouseService>()?.Initialize();
    }

    public override void Save()
    {
        SaveProps();
        base.Save();
    }

    /// <summary>Saves all props. Those that are being dragged are put down first.</summary>
    private static void SaveProps()
    {
        foreach (var prop in Objects.FindActive<EditModeProp>()) prop.PutDown();
        CoreServices.Get<IDollhousePropService>()?.SaveProxiesAndData();
    }

    public override StageUnloadOperation Unload()
    {
        _telemetry.OnStageExited();
        return base.Unload();
    }
}

/// <summary>Reports to telemetry what the player did during a visit to the room.</summary>
/// <remarks>
/// The telemetry counters contain the totals of all visits. So the report contains their increase from the beginning to
/// the end of the visit.
/// </remarks>
public sealed class DollhouseStageTelemetry
{
    private static readonly string[] s_counters =
    [
        TelemetryService.TOTAL_NB_DH_PROP_INTERACTIONS, TelemetryService.TOTAL_NB_DH_CHARACTER_PROP_ANIMATIONS, TelemetryService.TOTAL_NB_DH_TANSY_PROP_ANIMATIONS,
        TelemetryService.TOTAL_NB_DH_GARROW_PROP_ANIMATIONS, TelemetryService.TOTAL_NB_DH_WRENNA_PROP_ANIMATIONS, TelemetryService.TOTAL_NB_DH_BRISA_PROP_ANIMATIONS,
        TelemetryService.TOTAL_NB_DH_CORALIE_PROP_ANIMATIONS
    ];

    private int[] _before = new int[s_counters.Length];
    private int _furnitureBefore;
    private double _stageEnteredTime;

    public void OnStageEntered()
    {
        _stageEnteredTime = Clock.Time;
        if (CoreServices.Get<TelemetryService>() is not { } telemetry) return;
        _furnitureBefore = telemetry.FurnitureInteractionCount;
        _before = Array.ConvertAll(s_counters, telemetry.GetIntValue);
    }

    public void OnStageExited()
    {
        var telemetry = CoreServices.Get<TelemetryService>();
        int furniture = telemetry is null ? 0 : telemetry.FurnitureInteractionCount - _furnitureBefore;
        int[] increases = telemetry is null
            ? new int[s_counters.Length]
            : [.. s_counters.Zip(_before, (key, before) => telemetry.GetIntValue(key) - before)];
        var room = CoreServices.Get<IDollhouseService>();
        var exitPoint = TelemetryService.FlowActionToTelemetryLocationID(TelemetryService.GetLastUsedFlowActionKey());
        EventTelemetry.ExitDollhouseStage(
            nameof(EventTelemetry.EventPropertyValue.livingroom),
            exitPoint,
            (int)(Clock.Time - _stageEnteredTime),
            furniture,
            // The first counter includes furniture. It is subtracted here, because it is reported separately.
            increases[0] - furniture,
            increases[1],
            increases[2],
            increases[3],
            increases[4],
            increases[5],
            increases[6],
            room?.GetFurnitureCount() ?? 0,
            room?.GetDecorCount() ?? 0);
    }
}
