using Kestry.Core;
using Kestry.States;
using Kestry.Timing;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Events;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Activities;

/// <summary>
/// A mission that somebody gives who stands about: the child comes by, hears what is wanted, gets it, and comes back. It is over for the place
/// when the thanks are said; then it pays, and rests.
/// </summary>
public abstract class QuestMission<TSpot> : StageMission where TSpot : ActivityMissionNPCSpotHandler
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
    }

    protected static IAudioService? Audio => CoreServices.Get<IAudioService>();

    protected MissionReport Report { get; }
    protected SceneObject? Container { get; }
    /// <summary>From the first word until the mission has paid.</summary>
    protected TSpot? Spot { get; private set; }
    /// <summary>Leads to what is wanted, and back.</summary>
    protected MarkerTarget? Pointer { get; private set; }

    // ---- What kinds of quests do ----

    protected abstract MarkerTarget? CreatePointer();
    /// <summary>Somebody stands somewhere and has something to ask.</summary>
    protected abstract TSpot CreateSpot(TrotlingProxy trotling);
    /// <summary>The first words are said.</summary>
    protected abstract void OnStarted();
    /// <summary>The thanks are said, or it is called off: nothing of it may be left.</summary>
    protected abstract void RemoveQuestObjects();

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

    public override void EnterIdle()
    {
        if (_stateMachineStartupCompleted && !IsAnotherRunning)
        {
            Shimmer?.RevealGroundShimmer(true);
            Shimmer?.SetShimmerBarVisibility(true);
        }
        if (Spot is null) PrepareSpot();
        Spot!.ResetToNpcMode();
        Spot.EnableHotspot(IsEnabled && IsVisible);
        SetCharacterSubscription(false);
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
        RaiseStarted();
    }

    /// <summary>Back to who has asked, over whose head there is a picture already.</summary>
    protected void PointToQuestGiver()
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

    // ---- It ends ----

    protected virtual MissionResult? Close(string exitPoint) => Report.Close(exitPoint, _payoff.ShimmerDropCount);

    private void OnCompleted()
    {
        Close(nameof(EventTelemetry.EventPropertyValue.success));
        _activityCompleted.Invoke();
        LeaveSpot();
        End();
        RaiseCompleted();
    }

    public override void EnterWaiting()
    {
        if (!IsAnotherRunning) Shimmer?.RevealGroundShimmer(true);
    }

    /// <summary>First its life takes notice, and then it is called off from there. Whoever is being thanked misses nothing but the thanks.</summary>
    public override void AbortActivity()
    {
        if (Spot is { IsThanking: true })
        {
            OnCompleted();
            _stateMachine.SetState(nameof(PayoffState));
            _payoff.CompleteImmediately();
            return;
        }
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
        RemoveQuestObjects();
        SetCharacterSubscription(false);
        Audio?.PlayInGameMusic();
        if (!IsAnotherRunning) Shimmer?.SetShimmerBarVisibility(true);
        Activities?.EndMission(this);
    }

    public override void SetExitPoint(string exitPoint) { }
    public override void SetBeingAbandoned(bool abandoning) { }

    // ---- It is hidden, or the map is open ----

    protected override void EnableSpot(bool isOpen) => Spot?.EnableHotspot(isOpen);
    protected override void ShowGiver(bool isShown) => Show(_trotling, isShown);

    public override void CleanupActivity()
    {
        _stateMachine.SetAutoUpdateEnabled(false);
        _payoff.Dispose();
        base.CleanupActivity();
    }
}
