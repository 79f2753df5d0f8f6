using Kestry.Core;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Stages;

/// <summary>Reports the telemetry events that all stages have in common.</summary>
public sealed class StageTelemetry
{
    private static TelemetryService? Service => CoreServices.Get<TelemetryService>();

    public void OnStageEntered(ELocationID location) => Service?.StageEntered(location);
    public void OnStageExited(ELocationID location) => Service?.StageExited(location);
    public void OnStageLoadStarted() => Service?.StageLoadStarted();
    public void OnStageLoadEnded() => Service?.StageLoadEnded();
}
