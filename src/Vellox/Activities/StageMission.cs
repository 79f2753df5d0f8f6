using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Activities;

/// <summary>A mission that starts when the player approaches an NPC.</summary>
/// <remarks>Not available while another mission is running or while this one is hidden.</remarks>
public abstract class StageMission : IActivityMission
{
    protected StageMission()
    {
        if (Activities is not { } activities) return;
        activities.MissionStarted += OnMissionStart;
        activities.MissionEnded += OnMissionEnd;
    }

    /// <summary>Raised when the player has completed the task.</summary>
    public event Action? ActivityCompleted;
    /// <summary>Raised when the NPC has finished the introduction.</summary>
    public event Action<IActivityMission>? StartPointActivated;

    public bool IsActive { get; set; }
    public bool IsEnabled { get; private set; } = true;
    public bool IsVisible { get; private set; } = true;

    protected static IActivitiesService? Activities => CoreServices.Get<IActivitiesService>();
    protected static ICharactersService? Characters => CoreServices.Get<ICharactersService>();
    protected static IShimmerService? Shimmer => CoreServices.Get<IShimmerService>();

    protected bool IsAnotherRunning =>
        Activities is { IsMissionActive: true, ActiveMission: { } running } && !ReferenceEquals(running, this);

    public abstract void EnterIdle();
    public abstract void StartActivity();
    public abstract void AbortActivity();
    public abstract void PlayPayoff();
    public abstract void EnterWaiting();
    public abstract void SetExitPoint(string exitPoint);
    public abstract void SetBeingAbandoned(bool abandoning);
    public virtual void SayWhatToDo() { }
    // Nothing to do here: the timers and cutscenes of a mission pause by themselves.
    public void PauseActivity() { }
    public void ResumeActivity() { }

    /// <summary>
    /// Enables or disables the spot where the player can start the mission, including everything visible there.
    /// </summary>
    protected abstract void EnableSpot(bool isOpen);
    protected abstract void ShowGiver(bool isShown);

    protected static void Show(TrotlingProxy giver, bool isShown)
    {
        if (isShown)
        {
            giver.LoadAssets();
            giver.Activate();
        }
        else
        {
            giver.Deactivate();
            giver.UnloadAssets();
        }
    }

    /// <summary>Moves a position to ground level. Spawn positions in content do not contain the height.</summary>
    protected static Vector3 SnapToGround(Vector3 position)
    {
        bool hasGround = Navigation.Nearest(position, 10, Navigation.AllAreas, out var hit);
        return hasGround ? position with { Y = hit.Point.Y } : position;
    }

    protected void RaiseCompleted() => Guard.Raise(ActivityCompleted);
    protected void RaiseStarted() => Guard.Raise(StartPointActivated, this);

    // ---- Availability ----

    private void OnMissionStart()
    {
        if (!IsActive) DisableActivity();
    }

    private void OnMissionEnd()
    {
        if (!IsActive) EnableActivity();
    }

    public void EnableActivity()
    {
        IsEnabled = !IsAnotherRunning;
        EnableSpot(IsEnabled && IsVisible);
    }

    /// <remarks>
    /// Aborting a mission enables all missions again, including this one. The mission is therefore aborted first, and
    /// disabled after that.
    /// </remarks>
    public void DisableActivity()
    {
        if (IsActive) AbortActivity();
        IsEnabled = false;
        EnableSpot(false);
    }

    public virtual void SetActivityVisibility(bool shown)
    {
        IsVisible = shown;
        if (shown) EnableActivity();
        else DisableActivity();
        ShowGiver(shown);
    }

    // ---- Character change ----

    protected void SetCharacterSubscription(bool on)
    {
        if (Characters is not { } characters) return;
        characters.CharacterActivated -= OnCharacterActivated;
        if (on) characters.CharacterActivated += OnCharacterActivated;
    }

    public virtual void OnCharacterActivated(ICharactersService characters, ICharacter character) { }

    /// <summary>Called when the stage is being unloaded, together with all objects of this mission.</summary>
    public virtual void CleanupActivity()
    {
        SetCharacterSubscription(false);
        if (Activities is not { } activities) return;
        activities.MissionStarted -= OnMissionStart;
        activities.MissionEnded -= OnMissionEnd;
    }
}
