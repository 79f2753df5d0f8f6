using Kestry.Core;
using Kestry.Theatre;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Activities;

/// <summary>The result of one attempt at a mission, as it is sent to telemetry.</summary>
/// <param name="Duration">In seconds.</param>
/// <param name="ExitPoint">Reason for the end, such as "success" or "walked_away".</param>
/// <param name="Reward">Amount of shimmer.</param>
public readonly record struct MissionResult(string Character, int Duration, string ExitPoint, int Reward, string Stage);

/// <summary>
/// Remembers when a mission was started and with which character, and reports the result to telemetry.
/// </summary>
/// <param name="character">
/// ID of the character, if only one character can do this mission. Null for the active character.
/// </param>
public sealed class MissionReport(string activityName, string activityType, string? character = null)
{
    private string _startingCharacter = "";
    private double _startTime;
    private bool _isOpen;

    public double SecondsPassed => Clock.Time - _startTime;

    public void Begin()
    {
        _startingCharacter = character ?? CharacterUtilities.ActiveCharacter?.ID ?? "";
        _startTime = Clock.Time;
        _isOpen = true;
    }

    /// <summary>Reports the end of the current attempt. Returns null if its end was already reported.</summary>
    /// <param name="exitPoint">Reason for the end, such as "success" or "walked_away". Null if it is unknown.</param>
    /// <param name="reward">Amount of shimmer. Ignored unless the mission was successful.</param>
    public MissionResult? Close(string? exitPoint, int reward)
    {
        if (!_isOpen) return null;
        _isOpen = false;
        bool isSuccess = exitPoint == nameof(EventTelemetry.EventPropertyValue.success);
        var stage = CoreServices.Get<ITheatreService>()?.ActiveStage as Stages.Stage;
        var result = new MissionResult(
            _startingCharacter,
            (int)SecondsPassed,
            exitPoint ?? nameof(EventTelemetry.EventPropertyValue.unknown),
            isSuccess ? reward : 0,
            stage?.Name ?? "");
        if (CoreServices.Get<TelemetryService>() is { } telemetry)
        {
            if (isSuccess) telemetry.IncrementCurrentCompletedActivitiesAmount();
            telemetry.AddCurrentEarnedShimmerAmount(result.Reward);
        }
        EventTelemetry.CloseActivity(
            activityName,
            activityType,
            result.Character,
            result.Duration,
            result.ExitPoint,
            result.Reward,
            result.Stage);
        return result;
    }
}
