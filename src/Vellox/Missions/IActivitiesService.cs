namespace Kestry.Vellox.Activities;

/// <summary>The activities of a place, and the one mission that runs.</summary>
public interface IActivitiesService
{
    event Action? MissionCancelled;
    event Action? MissionEnded;
    event Action? MissionStarted;

    bool IsMissionActive { get; }
    IActivity? ActiveMission { get; }

    /// <summary>The place is left.</summary>
    void CancelMission();
    void EndMission(IActivity activity);
    void StartMission(IActivity activity);

    /// <summary>Of one id the first activity stays, as long as it exists.</summary>
    void AddActivity(string id, IActivity? activity);
    IActivity? GetActivity(string id);
    /// <summary>All whose id contains the text.</summary>
    ICollection<IActivity> GetActivities(string id);

    /// <summary>Those that run.</summary>
    void PauseActivities();
    void ResumeActivities();
}
