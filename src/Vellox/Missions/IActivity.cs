namespace Kestry.Vellox.Activities;

/// <summary>Something that the child can take part in at a place.</summary>
public interface IActivity
{
    bool IsActive { get; set; }
    /// <summary>Lets go of everything; the place is left.</summary>
    void CleanupActivity();
    /// <summary>Nobody can begin it any more, until it is enabled.</summary>
    void DisableActivity();
    void EnableActivity();
    void SetActivityVisibility(bool shown);
    /// <summary>Something covers the place. Scenes wait by themselves, and so do clocks that are a <see cref="StageTimer"/>.</summary>
    void PauseActivity();
    void ResumeActivity();
}

/// <summary>One with a beginning, a task and a reward, of which one runs at a time.</summary>
public interface IActivityMission : IActivity
{
    /// <summary>Stops it where it stands; it reports that it has ended.</summary>
    void AbortActivity();
    void StartActivity();
    /// <summary>It waits to be started.</summary>
    void EnterIdle();
    /// <summary>It has paid and rests for a while.</summary>
    void EnterWaiting();
    void PlayPayoff();
    /// <summary>Why it is left, such as "walked_away".</summary>
    void SetExitPoint(string exitPoint);
    /// <summary>The child walks away, or is back.</summary>
    void SetBeingAbandoned(bool abandoning);
    /// <summary>Now: the child looks for it where it isn't.</summary>
    void SayWhatToDo();
}

/// <summary>Runs without the states of a mission.</summary>
public interface IActivityPassive : IActivity;

/// <summary>What a place has for one kind of activity.</summary>
public interface IActivityService : IDisposable;
