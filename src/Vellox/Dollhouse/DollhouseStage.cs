using Kestry.Core;
using Kestry.Theatre;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Dollhouse;

/// <summary>A room that the child furnishes.</summary>
public abstract class DollhouseStage : Stages.Stage
{
    private readonly DollhouseStageTelemetry _telemetry = new();

    public override EStageType StageType => EStageType.Dollhouse;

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
        return services;
    }

    public override StageUnloadOperation Unload()
    {
        _telemetry.OnStageExited();
        return base.Unload();
    }
}

/// <summary>Reports what a visit to the room has added to the counters.</summary>
public sealed class DollhouseStageTelemetry
{
    private static readonly string[] counters =
    [
        TelemetryService.TOTAL_NB_DH_PROP_INTERACTIONS, TelemetryService.TOTAL_NB_DH_CHARACTER_PROP_ANIMATIONS, TelemetryService.TOTAL_NB_DH_TANSY_PROP_ANIMATIONS,
        TelemetryService.TOTAL_NB_DH_GARROW_PROP_ANIMATIONS, TelemetryService.TOTAL_NB_DH_WRENNA_PROP_ANIMATIONS, TelemetryService.TOTAL_NB_DH_BRISA_PROP_ANIMATIONS,
        TelemetryService.TOTAL_NB_DH_CORALIE_PROP_ANIMATIONS
    ];

    private int[] _before = new int[counters.Length];
    private int _furnitureBefore;
    private double _stageEnteredTime;

    public void OnStageEntered()
    {
        _stageEnteredTime = Clock.Time;
        if (CoreServices.Get<TelemetryService>() is not { } telemetry) return;
        _furnitureBefore = telemetry.FurnitureInteractionCount;
        _before = Array.ConvertAll(counters, telemetry.GetIntValue);
    }

    public void OnStageExited()
    {
        var telemetry = CoreServices.Get<TelemetryService>();
        int furniture = telemetry is null ? 0 : telemetry.FurnitureInteractionCount - _furnitureBefore;
        int[] grown = telemetry is null ? new int[counters.Length] : [.. counters.Zip(_before, (key, before) => telemetry.GetIntValue(key) - before)];
        var room = CoreServices.Get<IDollhouseService>();
        EventTelemetry.ExitDollhouseStage(nameof(EventTelemetry.EventPropertyValue.livingroom), TelemetryService.FlowActionToTelemetryLocationID(TelemetryService.GetLastUsedFlowActionKey()),
            (int)(Clock.Time - _stageEnteredTime), furniture, grown[0] - furniture, grown[1], grown[2], grown[3], grown[4], grown[5], grown[6],
            room?.GetFurnitureCount() ?? 0, room?.GetDecorCount() ?? 0);
    }
}
