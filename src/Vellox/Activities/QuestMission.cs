using Kestry.Characters;
using Kestry.Core;
using Kestry.States;
using Kestry.Timing;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Events;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Activities;

/// <summary>
/// A mission that somebody gives who stands about: the child comes by, hears what is wanted, gets it, and comes back. It is over for the place
/// when the thanks are said; then it pays, and rests.
/// </summary>
public abstract class QuestMission<TSpot> : IActivityMission where TSpot : ActivityMissionNPCSpotHandler
{
    private readonly StateMachine _stateMachine = new();
    private readonly EventWrapper _activityCompleted = new(), _startPointActivated = new();
    private readonly TrotlingProxy _trotling;
    private ActivityPayoff _payoff = null!;
    private bool _stateMachineStartupCompleted;

    /// <param name="name">Of its life, for the log.</param>
    /// <param name="container">Keeps all that belongs to it.</param>
    protected QuestMission(string name, string activityType, TrotlingProxy trotling, SceneObject? container)
    {
        _stateMachine.Name = name;
        Report = new(activityType, activityType);
        (_trotling, Container) = (trotling, container);
        trotling.Transform.SetParent(container?.Transform);
        if (Activities is not { } activities) return;
        activities.MissionStarted += OnMissionStart;
        activities.MissionEnded += OnMissionEnd;
    }

    public bool IsActive { get; set; }
    public bool IsEnabled { get; private set; } = true;
    public bool IsVisible { get; private set; } = true;

    protected static IActivitiesService? Activities => CoreServices.Get<IActivitiesService>();
    protected static ICharactersService? Characters => CoreServices.Get<ICharactersService>();
    protected static IShimmerService? Shimmer => CoreServices.Get<IShimmerService>();
    protected static IAudioService? Audio => CoreServices.Get<IAudioService>();

    protected MissionReport Report { get; }
    protected SceneObject? Container { get; }
    /// <summary>From the first word until the mission has paid.</summary>
    protected TSpot? Spot { get; private set; }
    /// <summary>Leads to what is wanted, and back.</summary>
    protected MarkerTarget? Pointer { get; private set; }

    private bool IsAnotherRunning => Activities is { IsMissionActive: true, ActiveMission: { } running } && !ReferenceEquals(running, this);

    // ---- What kinds of quests do ----

    protected abstract MarkerTarget? CreatePointer();
    /// <summary>Somebody stands somewhere and has something to ask.</summary>
    protected abstract TSpot CreateSpot(TrotlingProxy trotling);
    /// <summary>The first words are said.</summary>
    protected abstract void OnStarted();
    public abstract void StartActivity();
    /// <summary>The thanks are said, or it is called off: nothing of it may be left.</summary>
    protected abstract void PutAway();
    protected virtual void OnCharacterActivated(ICharactersService characters, ICharacter character) { }

    /// <summary>The last thing when it is made.</summary>
    /// <param name="rest">Between two of them; without one there is no second.</param>
    protected void Begin(ActivityPayoff payoff, ITimer? rest)
    {
        _payoff = payoff;
        _stateMachine.Add(new WaitingState(nameof(WaitingState), this, rest));
        _stateMachine.Add(new IdleState(nameof(IdleState), this, _startPointActivated));
        _stateMachine.Add(new ActiveState(nameof(ActiveState), this, static () => -1, _activityCompleted));
        _stateMachine.Add(new AbandonedState(nameof(AbandonedState), this));
        _stateMachine.Add(new PayoffState(nameof(PayoffState), this, _payoff));
        _stateMachine.SetState(nameof(IdleState));
        _stateMachine.SetAutoUpdateEnabled(true);
        _stateMachineStartupCompleted = true;
    }

    // ---- It waits for the child ----

    public virtual void EnterIdle()
    {
        if (_stateMachineStartupCompleted && !IsAnotherRunning)
        {
            Shimmer?.RevealGroundShimmer(true);
            Shimmer?.SetShimmerBarVisibility(true);
        }
        if (Spot is null) PrepareSpot();
        Spot!.ResetToNpcMode();
        Spot.EnableHotspot(IsEnabled && IsVisible);
        WatchFriends(false);
    }

    private void PrepareSpot()
    {
        Spot = CreateSpot(_trotling);
        Spot.IntroStarted += OnIntroStarted;
        Spot.CollidedToStart.Invoked += OnSpotStarted;
        Spot.CollidedToComplete.Invoked += OnCompleted;
        if (Pointer == null)
        {
            Pointer = CreatePointer();
            Pointer?.Transform.SetParent(Container?.Transform);
            StopPointing();
        }
        if (Spot.NPCSpot is { } spot) Shimmer?.HandleIntersectingShimmers(spot.Object);
    }

    private void LeaveSpot()
    {
        if (Spot is not { } left) return;
        Spot = null;
        left.IntroStarted -= OnIntroStarted;
        left.CollidedToStart.Invoked -= OnSpotStarted;
        left.CollidedToComplete.Invoked -= OnCompleted;
        left.Cleanup();
        _trotling.Transform.SetParent(Container?.Transform);
        Objects.Destroy(left.Object);
    }

    // ---- The child comes by ----

    /// <remarks>It counts from here, should the child be called away before the first word is over.</remarks>
    private void OnIntroStarted()
    {
        Report.Begin();
        Activities?.StartMission(this);
    }

    private void OnSpotStarted()
    {
        _startPointActivated.Invoke();
        OnStarted();
    }

    /// <summary>Plans say where things stand, but not how high the ground is there.</summary>
    protected static Vector3 OnGround(Vector3 place) => Navigation.Nearest(place, 10, Navigation.AllAreas, out var hit) ? place with { Y = hit.Point.Y } : place;

    /// <summary>Back to who has asked, over whose head there is a picture already.</summary>
    protected void PointHome()
    {
        if (Spot is not { } spot) return;
        PointAt(spot.MarkerPosition);
        Pointer?.IsMarkedOnScreen = false;
    }

    protected void PointAt(Vector3 place)
    {
        if (Pointer == null) return;
        Pointer.IsMarkedOnScreen = true;
        Pointer.Object.SetActive(true);
        Pointer.Transform.Position = place;
        Pointer.IsMarkersActive = true;
    }

    protected void StopPointing()
    {
        if (Pointer == null) return;
        Pointer.IsMarkersActive = false;
        Pointer.Object.SetActive(false);
    }

    /// <summary>Whoever plays may take another friend meanwhile.</summary>
    protected void WatchFriends(bool on)
    {
        if (Characters is not { } characters) return;
        characters.CharacterActivated -= OnCharacterActivated;
        if (on) characters.CharacterActivated += OnCharacterActivated;
    }

    // ---- It ends ----

    protected virtual ClosedMission? Close(string exitPoint) => Report.Close(exitPoint, _payoff.ShimmerDropCount);

    private void OnCompleted()
    {
        Close(nameof(EventTelemetry.EventPropertyValue.success));
        _activityCompleted.Invoke();
        LeaveSpot();
        End();
    }

    public virtual void PlayPayoff() => _payoff.MissionEndPayoff();

    public virtual void EnterWaiting()
    {
        if (!IsAnotherRunning) Shimmer?.RevealGroundShimmer(true);
    }

    /// <summary>First its life takes notice, and then it is called off from there.</summary>
    public void AbortActivity()
    {
        if (_stateMachine.State is not AbandonedState)
        {
            _stateMachine.SetState(nameof(AbandonedState));
            return;
        }
        Close(nameof(EventTelemetry.EventPropertyValue.leave_stage));
        Reset();
    }

    /// <summary>It can be asked for again, as if nothing had been.</summary>
    protected void Reset()
    {
        Spot?.ResetSpot();
        End();
        if (_stateMachine.State is ActiveState) _stateMachine.SetState(nameof(IdleState));
    }

    /// <summary>Back to the rest: the child is free, and others may ask again.</summary>
    private void End()
    {
        StopPointing();
        PutAway();
        WatchFriends(false);
        Audio?.PlayInGameMusic();
        if (!IsAnotherRunning) Shimmer?.SetShimmerBarVisibility(true);
        Activities?.EndMission(this);
    }

    public void SetExitPoint(string exitPoint) { }
    public void SetBeingAbandoned(bool abandoning) { }

    // ---- Others run, or nothing is to be seen ----

    private void OnMissionStart()
    {
        if (!IsActive) DisableActivity();
    }

    private void OnMissionEnd()
    {
        if (!IsActive) EnableActivity();
    }

    /// <summary>Not beside another one, and not while it is hidden.</summary>
    public void EnableActivity()
    {
        IsEnabled = !IsAnotherRunning;
        Spot?.EnableHotspot(IsEnabled && IsVisible);
    }

    /// <remarks>One that runs ends first, and hears that it may come back.</remarks>
    public void DisableActivity()
    {
        if (IsActive) AbortActivity();
        IsEnabled = false;
        Spot?.EnableHotspot(false);
    }

    public virtual void SetActivityVisibility(bool shown)
    {
        IsVisible = shown;
        if (shown)
        {
            EnableActivity();
            _trotling.LoadAssets();
            _trotling.Activate();
        }
        else
        {
            DisableActivity();
            _trotling.Deactivate();
            _trotling.UnloadAssets();
        }
    }

    public virtual void PauseActivity() => Spot?.Pause();
    public virtual void ResumeActivity() => Spot?.Resume();

    /// <summary>The place is going, and its objects with it.</summary>
    public virtual void CleanupActivity()
    {
        _stateMachine.SetAutoUpdateEnabled(false);
        _payoff.Dispose();
        WatchFriends(false);
        if (Activities is not { } activities) return;
        activities.MissionStarted -= OnMissionStart;
        activities.MissionEnded -= OnMissionEnd;
    }
}
