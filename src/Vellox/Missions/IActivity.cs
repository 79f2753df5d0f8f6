namespace Kestry.Vellox.Activities;

/// <summary>Something that the player can do in a stage, such as a quest or a minigame.</summary>
public interface IActivity
{
    /// <summary>True from the start of the activity until its end.</summary>
    bool IsActive { get; set; }
    /// <summary>Releases everything that the activity uses. Called when the player leaves the stage.</summary>
    void CleanupActivity();
    /// <summary>Prevents the player from starting the activity until <see cref="EnableActivity"/> is called.</summary>
    void DisableActivity();
    void EnableActivity();
    void SetActivityVisibility(bool shown);
    /// <summary>
    /// Called when another view covers the stage. Has to pause everything except cutscenes and each
    /// <see cref="StageTimer"/>, which pause by themselves.
    /// </summary>
    void PauseActivity();
    void ResumeActivity();
}

/// <summary>An activity with a start, a task and a reward. Only one mission can run at a time.</summary>
public interface IActivityMission : IActivity
{
    /// <summary>Stops the mission immediately.</summary>
    /// <remarks>The mission still reports its end to <see cref="IActivitiesService"/>.</remarks>
    void AbortActivity();
    void StartActivity();
    /// <summary>Called when the mission becomes available and waits for the player to start it.</summary>
    void EnterIdle();
    /// <summary>Called after the reward, when the cooldown begins.</summary>
    void EnterWaiting();
    void PlayPayoff();
    /// <summary>Sets the reason for the end of the mission, such as "walked_away", for telemetry.</summary>
    void SetExitPoint(string exitPoint);
    /// <summary>
    /// Called with true when the player walks away from the mission, and with false when the player has returned or the
    /// mission is aborted.
    /// </summary>
    void SetBeingAbandoned(bool abandoning);
    /// <summary>
    /// Repeats the current instruction immediately, because the player is searching in the wrong place.
    /// </summary>
    void SayWhatToDo();
}

/// <summary>A mission in which the player character follows a guide or a trail.</summary>
public interface IGuidedMission : IActivityMission
{
    /// <summary>Where the player character should go now.</summary>
    /// <remarks>Null if there is no such place, for example during a cutscene.</remarks>
    Transform? Goal { get; }
}

/// <summary>
/// An activity without the start, task and reward of an <see cref="IActivityMission"/>, such as a machine that the
/// player can try out.
/// </summary>
public interface IActivityPassive : IActivity;

/// <summary>Manages all activities of one kind in a stage.</summary>
public interface IActivityService : IDisposable;
