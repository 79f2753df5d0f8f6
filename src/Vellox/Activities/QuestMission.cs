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
/// A mission from an NPC in the stage. The player character hears what the NPC wants, gets it and returns.
/// </summary>
/// <remarks>
/// At the end, the NPC says thanks. Then other missions become available again, the reward appears, and the cooldown
/// begins.
/// </remarks>
public abstract class QuestMission<TSpot> : StageMission where TSpot : ActivityMissionNPCSpotHandler
{
    // Metres between an item, which hovers up and down, and the marker above it.
    private const float ItemMargin = 0.25f;

    private readonly StateMachine _stateMachine = new();
    private readonly EventWrapper _activityCompleted = new(), _startPointActivated = new();
    private readonly TrotlingProxy _trotling;
    private ActivityPayoff _payoff = null!;
    private bool _stateMachineStartupCompleted;

    /// <param name="name">Name of the state machine, for the log.</param>
    /// <param name="container">Parent of all objects of the mission.</param>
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
    /// <summary>Where the player character meets the NPC.</summary>
    /// <remarks>Exists from the time the mission becomes available until the NPC has said thanks.</remarks>
    protected TSpot? Spot { get; private set; }
    /// <summary>Guides the player to the wanted item, and back to the NPC.</summary>
    protected MarkerTarget? Pointer { get; private set; }

    // ---- Implemented by each kind of quest ----

    protected abstract MarkerTarget? CreatePointer();
    /// <summary>Places the NPC in the stage, and creates the spot where the player character meets it.</summary>
    protected abstract TSpot CreateSpot(TrotlingProxy trotling);
    /// <summary>Called when the NPC has said what it wants.</summary>
    protected abstract void OnStarted();
    /// <summary>Called when the NPC has said thanks, or when the mission is aborted.</summary>
    /// <remarks>Has to remove everything that belongs to the quest.</remarks>
    protected abstract void RemoveQuestObjects();

    /// <summary>Starts the state machine. Has to be the last call in the constructor.</summary>
    /// <param name="cooldown">
    /// Time before the mission is available again. Null if the player can do it only once.
    /// </param>
    protected void Begin(ActivityPayoff payoff, ITimer? cooldown)
    {
        _payoff = payoff;
        _stateMachine.Add(new WaitingState(nameof(WaitingState), this, cooldown));
        _stateMachine.Add(new IdleState(nameof(IdleState), this, _startPointActivated));
        // A quest has no AbandoningState: the condition always returns -1, because the player character may walk any
        // distance.
        _stateMachine.Add(new ActiveState(nameof(ActiveState), this, static () => -1, _activityCompleted));
        _stateMachine.Add(new AbandonedState(nameof(AbandonedState), this));
        _stateMachine.Add(new PayoffState(nameof(PayoffState), this, _payoff));
        _stateMachine.SetState(nameof(IdleState));
        _stateMachine.SetAutoUpdateEnabled(true);
        _stateMachineStartupCompleted = true;
    }

    // ---- Waiting for the player ----

    public override void EnterIdle()
    {
        if (_stateMachineStartupCompleted && !IsAnotherRunning)
        {
            Shimmer?.RevealGroundShimmer(true);
            Shimmer?.SetShimmerBarVisibility(true);
        }
        if (Spot is null) AddSpot();
        Spot!.ResetToNpcMode();
        Spot.EnableHotspot(IsEnabled && IsVisible);
        SetCharacterSubscription(false);
    }

    private void AddSpot()
    {
        Spot = CreateSpot(_trotling);
        _trotling.SetSad(Spot.HasLostSomething);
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

    private void RemoveSpot()
    {
        if (Spot is not { } spot) return;
        Spot = null;
        spot.IntroStarted -= OnIntroStarted;
        spot.CollidedToStart.Invoked -= OnSpotStarted;
        spot.CollidedToComplete.Invoked -= OnCompleted;
        spot.Cleanup();
        _trotling.Transform.SetParent(Container?.Transform);
        Objects.Destroy(spot.Object);
    }

    // ---- Start ----

    /// <remarks>
    /// The telemetry report begins while the NPC is still speaking, so that it includes players who leave the stage
    /// during the introduction.
    /// </remarks>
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

    /// <summary>
    /// Shows a marker at the screen edge that points back to the NPC. No such marker is needed while the NPC is on the
    /// screen, because there is already one above its head.
    /// </summary>
    protected void PointToQuestGiver()
    {
        if (Spot is not { } spot) return;
        PointAt(spot.MarkerPosition);
        Pointer?.IsMarkedOnScreen = false;
    }

    /// <summary>Shows the marker above an item, so that it does not cover the item.</summary>
    protected void PointAbove(Renderer? item)
    {
        if (item?.WorldBounds is { } bounds) PointAt(bounds.Center with { Y = bounds.Max.Y + ItemMargin });
    }

    protected void PointAt(Vector3 position)
    {
        if (Pointer == null) return;
        Pointer.IsMarkedOnScreen = true;
        Pointer.Object.SetActive(true);
        Pointer.Transform.Position = position;
        Pointer.IsMarkersActive = true;
    }

    protected void StopPointing()
    {
        if (Pointer == null) return;
        Pointer.IsMarkersActive = false;
        Pointer.Object.SetActive(false);
    }

    // ---- End ----

    protected virtual MissionResult? Close(string exitPoint) => Report.Close(exitPoint, _payoff.ShimmerDropCount);

    private void OnCompleted()
    {
        Close(nameof(EventTelemetry.EventPropertyValue.success));
        _activityCompleted.Invoke();
        RemoveSpot();
        End();
        RaiseCompleted();
    }

    public override void EnterWaiting()
    {
        if (!IsAnotherRunning) Shimmer?.RevealGroundShimmer(true);
    }

    /// <summary>
    /// Resets the mission. If the NPC is already saying thanks, completes it instead, so that the player still receives
    /// the reward.
    /// </summary>
    /// <remarks>
    /// The first call only enters the <see cref="AbandonedState"/>. That state calls this method again, and the second
    /// call resets the mission.
    /// </remarks>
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

    /// <summary>Makes the mission available again, as if it had never been started.</summary>
    protected void Reset()
    {
        Spot?.ResetSpot();
        End();
        if (_stateMachine.State is ActiveState) _stateMachine.SetState(nameof(IdleState));
    }

    /// <summary>
    /// Removes everything that belongs to the running quest, and makes other missions available again.
    /// </summary>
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

    // ---- Visibility ----

    protected override void EnableSpot(bool isOpen) => Spot?.EnableHotspot(isOpen);
    protected override void ShowGiver(bool isShown) => Show(_trotling, isShown);

    public override void CleanupActivity()
    {
        _stateMachine.SetAutoUpdateEnabled(false);
        _payoff.Dispose();
        base.CleanupActivity();
    }
}
