using Kestry.Core;
using Kestry.Theatre;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Minigames;

/// <summary>Reports the end of a small activity, such as popping bubbles or colouring a poster, to telemetry.</summary>
internal static class InteractionReport
{
    private const string Unknown = nameof(EventTelemetry.EventPropertyValue.unknown);

    /// <param name="duration">Seconds.</param>
    /// <param name="reward">
    /// Shimmer that the player has already received. It is reported even if the activity was cancelled.
    /// </param>
    public static void Close(
        EventTelemetry.EventPropertyValue activity,
        EventTelemetry.EventPropertyValue type,
        int duration,
        EventTelemetry.EventPropertyValue exitPoint,
        int reward)
    {
        if (CoreServices.Get<TelemetryService>() is { } telemetry)
        {
            if (exitPoint == EventTelemetry.EventPropertyValue.success)
                telemetry.IncrementCurrentCompletedActivitiesAmount();
            telemetry.AddCurrentEarnedShimmerAmount(reward);
        }
        var stage = CoreServices.Get<ITheatreService>()?.ActiveStage as Stages.Stage;
        EventTelemetry.CloseActivity(
            activity.ToString(),
            type.ToString(),
            CharacterUtilities.ActiveCharacter?.ID ?? Unknown,
            duration,
            exitPoint.ToString(),
            reward,
            stage?.Name ?? Unknown);
    }
}
