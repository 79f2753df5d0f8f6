using Kestry.Core;
using Kestry.Theatre;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Stages;

/// <summary>Reports each visit to an outdoor stage when it ends.</summary>
public sealed class AdventureStageTelemetry
{
    private double _enteredTime;

    public void OnStageEntered() => _enteredTime = Clock.Time;

    public void OnStageExited()
    {
        if (CoreServices.Get<TelemetryService>() is not { } telemetry) return;
        int duration = (int)(Clock.Time - _enteredTime);
        var flowAction = TelemetryService.GetLastUsedFlowActionKey();
        telemetry.AdventureStageExited(GetActiveStageName(), duration, flowAction, GetActiveCharacterID());
    }

    private static string GetActiveCharacterID() => Stage.GetActiveCharacter()?.ID ?? "unknown";
    private static string? GetActiveStageName() => (CoreServices.Get<ITheatreService>()?.ActiveStage as Stage)?.Name;
}
