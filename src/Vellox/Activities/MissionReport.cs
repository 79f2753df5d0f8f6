using Kestry.Core;
using Kestry.Theatre;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Activities;

/// <summary>One go at a mission, as it is reported when it ends.</summary>
public readonly record struct MissionResult(string Character, int Duration, string ExitPoint, int Reward, string Stage);

/// <summary>Remembers who began a mission and when, and tells how it ended.</summary>
/// <param name="character">Who does it, where that is always the same one.</param>
public sealed class MissionReport(string activityName, string activityType, string? character = null)
{
    private string _startingCharacter = "";
    private double _startTime;
    private bool _isOpen;

    public double SecondsPassed => Clock.Time - _startTime;

    public void Begin() => (_startingCharacter, _startTime, _isOpen) = (character ?? CharacterUtilities.ActiveCharacter?.ID ?? "", Clock.Time, true);

    /// <summary>Once for each go; none when that has been told already.</summary>
    /// <param name="exitPoint">Why it ended.</param>
    /// <param name="reward">Counts only for a success.</param>
    public MissionResult? Close(string? exitPoint, int reward)
    {
        if (!_isOpen) return null;
        _isOpen = false;
        bool isSuccess = exitPoint == nameof(EventTelemetry.EventPropertyValue.success);
        var closed = new MissionResult(_startingCharacter, (int)SecondsPassed, exitPoint ?? nameof(EventTelemetry.EventPropertyValue.unknown), isSuccess ? reward : 0,
            (CoreServices.Get<ITheatreService>()?.ActiveStage as Stages.Stage)?.Name ?? "");
        if (CoreServices.Get<TelemetryService>() is { } telemetry)
        {
            if (isSuccess) telemetry.IncrementCurrentCompletedActivitiesAmount();
            telemetry.AddCurrentEarnedShimmerAmount(closed.Reward);
        }
        EventTelemetry.CloseActivity(activityName, activityType, closed.Character, closed.Duration, closed.ExitPoint, closed.Reward, closed.Stage);
        return closed;
    }
}
