namespace Kestry.Vellox.Activities;

/// <summary>Manages the activities of a stage. At most one of them is the active mission.</summary>
public interface IActivitiesService
{
    event Action? MissionCancelled;
    event Action? MissionEnded;
    event Action? MissionStarted;

    bool IsMissionActive { get; }
    IActivity? ActiveMission { get; }

    /// <summary>Aborts the active mission because the player is leaving the stage.</summary>
    void CancelMission();
    /// <summary>Called by each mission when it ends. Does not end the mission itself.</summary>
    void EndMission(IActivity activity);
    /// <summary>Called by each mission when it starts. Does not start the mission itself.</summary>
    void StartMission(IActivity activity);

    /// <summary>Registers an activity. Does nothing if the ID is taken by an activity that still exists.</summary>
    void AddActivity(string id, IActivity? activity);
    IActivity? GetActivity(string id);
    /// <summary>Returns all activities whose ID contains this text.</summary>
    /// <remarks>For example, the text can be the name of an activity's class.</remarks>
    ICollection<IActivity> GetActivities(string id);

    void PauseActivities();
    void ResumeActivities();
}
