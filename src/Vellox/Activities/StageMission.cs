using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Activities;

/// <summary>Somebody waits in a place for the child to come by and begin: not while another mission runs, and not while this one is hidden.</summary>
public abstract class StageMission : IActivityMission
{
    protected StageMission()
    {
        if (Activities is not { } activities) return;
        activities.MissionStarted += OnMissionStart;
        activities.MissionEnded += OnMissionEnd;
    }

    /// <summary>What was asked for is done.</summary>
    public event Action? ActivityCompleted;
    /// <summary>The first words are said.</summary>
    public event Action<IActivityMission>? StartPointActivated;

    public bool IsActive { get; set; }
    public bool IsEnabled { get; private set; } = true;
    public bool IsVisible { get; private set; } = true;

    protected static IActivitiesService? Activities => CoreServices.Get<IActivitiesService>();
    protected static ICharactersService? Characters => CoreServices.Get<ICharactersService>();
    protected static IShimmerService? Shimmer => CoreServices.Get<IShimmerService>();

    protected bool IsAnotherRunning => Activities is { IsMissionActive: true, ActiveMission: { } running } && !ReferenceEquals(running, this);

    public abstract void EnterIdle();
    public abstract void StartActivity();
    public abstract void AbortActivity();
    public abstract void PlayPayoff();
    public abstract void EnterWaiting();
    public abstract void SetExitPoint(string exitPoint);
    public abstract void SetBeingAbandoned(bool abandoning);
    public virtual void SayWhatToDo() { }
    // Its clocks and scenes wait by themselves.
    public void PauseActivity() { }
    public void ResumeActivity() { }

    /// <summary>Where the child comes by, with all that can be seen of it.</summary>
    protected abstract void EnableSpot(bool isOpen);
    /// <summary>Whoever waits there.</summary>
    protected abstract void ShowGiver(bool isShown);

    protected static void Show(TrotlingProxy somebody, bool isShown)
    {
        if (isShown)
        {
            somebody.LoadAssets();
            somebody.Activate();
        }
        else
        {
            somebody.Deactivate();
            somebody.UnloadAssets();
        }
    }

    /// <summary>Plans say where things stand, but not how high the ground is there.</summary>
    protected static Vector3 SnapToGround(Vector3 place) => Navigation.Nearest(place, 10, Navigation.AllAreas, out var hit) ? place with { Y = hit.Point.Y } : place;

    protected void RaiseCompleted() => Guard.Raise(ActivityCompleted);
    protected void RaiseStarted() => Guard.Raise(StartPointActivated, this);

    // ---- Others run, or nothing is to be seen ----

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

    /// <remarks>One that runs ends first, and hears that it may come back.</remarks>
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

    // ---- The child takes another friend ----

    protected void SetCharacterSubscription(bool on)
    {
        if (Characters is not { } characters) return;
        characters.CharacterActivated -= OnCharacterActivated;
        if (on) characters.CharacterActivated += OnCharacterActivated;
    }

    public virtual void OnCharacterActivated(ICharactersService characters, ICharacter character) { }

    /// <summary>The place is going, and its objects with it.</summary>
    public virtual void CleanupActivity()
    {
        SetCharacterSubscription(false);
        if (Activities is not { } activities) return;
        activities.MissionStarted -= OnMissionStart;
        activities.MissionEnded -= OnMissionEnd;
    }
}
