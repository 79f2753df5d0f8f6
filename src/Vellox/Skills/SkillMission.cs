using Kestry.Characters;
using Kestry.Configurations;
using Kestry.States;
using Kestry.Tagging;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Events;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.TrotlingSkills;
using IdleState = Kestry.Vellox.Activities.IdleState;
using PayoffState = Kestry.Vellox.Activities.PayoffState;

namespace Kestry.Vellox.Skills;

/// <summary>A mission for one particular character, which follows a trail from an NPC to a reward.</summary>
/// <remarks>
/// If the player walks away from the trail or switches characters, the mission is aborted. It can then be started
/// again, on the same trail. After a completed mission, some time passes before the next one can be started.
/// </remarks>
public abstract class SkillMission : StageMission, ITrotlingSkill, IGuidedMission
{
    /// <summary>
    /// Seconds that the character has to be idle before a reminder is played, when the end of the trail is visible.
    /// </summary>
    public const float EndReminderTime = 10;

    private readonly string _name;
    private readonly string _characterId;
    private readonly Tag _containerTag;
    private readonly ISkillAssets _assets;
    private readonly SkillConfiguration _configuration;
    private readonly MissionReport _report;
    private readonly TaggedGameObjectLocator _locator = new();
    private readonly EventWrapper _startPointActivated = new();
    private readonly UnseenTimer _cooldownWaitTimer;
    /// <summary>
    /// These timers play reminders while the character is idle: the first one until the end of the trail is visible,
    /// the second one from then on.
    /// </summary>
    private readonly IdleReminderTimer _revealIdleTimer, _endIdleTimer;
    private readonly NavigatorSettingsOverride _settingsOverride = new();
    private StateMachine? _stateMachine;
    private AbandoningState? _abandoningState;
    private ActivityPayoff? _payoff;
    private SceneObject? _pathActivator;
    private string _exitPoint = "";                          // reason for the end of the mission, for telemetry
    private bool _isConfigurationUpdated, _hasFollowPathLoaded;

    /// <param name="name">Name of the state machine, for the log.</param>
    /// <param name="characterId">ID of the only character that can do this mission.</param>
    /// <param name="reportedName">Name of the mission in telemetry.</param>
    /// <param name="revealReminderTime">
    /// Seconds that the character has to be idle on the trail before a reminder is played.
    /// </param>
    protected SkillMission(
        string name,
        string characterId,
        string reportedName,
        Tag containerTag,
        ISkillAssets assets,
        SkillConfiguration configuration,
        float revealReminderTime)
    {
        _name = name;
        _characterId = characterId;
        _containerTag = containerTag;
        _assets = assets;
        _configuration = configuration;
        _report = new(
            reportedName,
            nameof(EventTelemetry.EventPropertyValue.character_skill),
            characterId.ToLowerInvariant());
        _cooldownWaitTimer = new(this, () => FollowPath?.CurrentPathStartingIndicator2 ?? Vector3.Zero);
        _revealIdleTimer = new(this, revealReminderTime);
        _revealIdleTimer.Completed += _ => _assets.PlayVoiceOver(RevealReminder);
        _endIdleTimer = new(this, EndReminderTime);
        _endIdleTimer.Completed += _ => _assets.PlayVoiceOver(EndReminder);
        assets.AssetsLoaded += OnAssetsLoaded;
    }

    /// <summary>
    /// True for the first mission of a first-time player, which is not aborted if the character walks away.
    /// </summary>
    public bool IsFtux { get; protected set; }
    public SkillStartPoint? CurrentStartPoint { get; private set; }
    public FollowPath? FollowPath { get; private set; }
    public Transform? PathFollowingTargetTransform => _assets.PathTarget?.Transform;
    public Transform? Goal => IsActive && !IsGoalReached && FollowPath is { IsActive: true } ? VisibleGoal : null;
    /// <summary>
    /// Seconds until the mission is aborted because the character is walking away. 0 if the character is not walking
    /// away.
    /// </summary>
    public float AbandoningTimeLeft => _abandoningState?.AbandonTimeRemaining ?? 0;
    /// <summary>The parent of all objects that belong to this mission.</summary>
    public SceneObject? Container =>
        field != null ? field : field = _locator.GetNearest(_containerTag, Vector3.Zero, Scene.Active);

    /// <summary>True when the character has reached the goal.</summary>
    /// <remarks>Only the final cutscene remains, and the player can no longer lose the reward.</remarks>
    protected bool IsGoalReached
    {
        get;
        set
        {
            field = value;
            if (value) StopReminders();
            // A hint about the goal may still be waiting, and is no longer needed.
            _assets.CancelVoiceOver(GoalLine);
        }
    }

    /// <summary>The object that activates the checkpoints of the trail by touching them.</summary>
    public SceneObject? PathActivatorGameObject
    {
        set
        {
            if (_pathActivator is { } previous) PathTags.FollowPathActivator.Remove(previous);
            _pathActivator = value;
            if (value is not null) PathTags.FollowPathActivator.Add(value);
        }
    }

    // ---- Defined by each skill ----

    /// <summary>
    /// Passes the NPC at the start of the trail to the callback, immediately or as soon as it has been loaded.
    /// </summary>
    protected abstract void GetNpc(Action<SceneObject> callback);
    protected abstract SkillStartPoint? CreateStartPoint();
    /// <summary>Moves the start point and the NPC to these world positions.</summary>
    /// <remarks>The rotation of the NPC is in degrees.</remarks>
    protected abstract void SetUp(
        SkillStartPoint startPoint,
        SceneObject npc,
        Vector3 startPosition,
        Vector3 npcPosition,
        float npcRotation);
    protected abstract ActivityPayoff CreatePayoff(int shimmer, float minRadius, float maxRadius);
    /// <summary>Called when the trail has been created. Adds the goal, and plays the first voiceover.</summary>
    protected abstract void OnTrailStarted(FollowPath trail);
    /// <summary>Called when a checkpoint has appeared, except for the one at the end of the trail.</summary>
    protected virtual void OnRevealed(int index, int count) { }
    protected virtual void OnEndRevealed() { }
    /// <summary>Name of the voiceover that reminds an idle player to follow the trail.</summary>
    protected abstract string RevealReminder { get; }
    /// <summary>Name of the voiceover that reminds an idle player of the goal, once the goal is visible.</summary>
    protected abstract string EndReminder { get; }
    protected virtual void OnCheckpointCollided() { }
    /// <summary>
    /// Where the player character should go now: to the guide or the goal, or to the end of the visible part of the
    /// trail.
    /// </summary>
    protected virtual Transform? VisibleGoal => FollowPath?.LastShowingCheckpoint?.Transform;
    /// <summary>Invoked when the player has completed the mission. The reward sequence starts then.</summary>
    protected abstract EventWrapper Completion { get; }
    /// <summary>
    /// Returns the squared distance between the character and the trail or guide that it should follow.
    /// </summary>
    protected abstract float SqrDistanceFrom(SceneObject character);
    /// <summary>Where a character that is walking away can return to the trail.</summary>
    /// <remarks>A marker shows this position to the player.</remarks>
    protected abstract Vector3? ReturnPosition { get; }
    protected abstract string DistanceWarning { get; }
    protected abstract string StartHint { get; }
    /// <summary>Name of the voiceover that is played when the end of the trail becomes visible.</summary>
    protected abstract string GoalLine { get; }
    /// <summary>Name of the voiceover that is played when the mission has been completed.</summary>
    protected virtual string SuccessLine => "VO_WELL_DONE";
    /// <summary>
    /// Called when the mission has been completed, before the NPC at the start of the trail is removed.
    /// </summary>
    protected virtual void OnGiverLeaving() { }
    /// <summary>Removes the NPC that stands at the start of the trail, and starts the reward sequence.</summary>
    protected abstract void ActivatePayoff();
    /// <summary>Called when the mission has been completed or aborted, and when the stage is unloaded.</summary>
    protected virtual void OnTrailLeft() { }

    // ---- Initialization ----

    /// <summary>Starts to load the trail and the configuration.</summary>
    /// <remarks>Has to be called at the end of the constructor.</remarks>
    /// <param name="trail">Asset path of the trail data, which exists only in some stages.</param>
    protected void Begin(string trail)
    {
        SetTrail(trail);
        _configuration.Updated += OnConfigurationUpdated;
        _configuration.Load();
    }

    /// <summary>Loads another trail. If its data does not exist, the mission is not available in this stage.</summary>
    protected void SetTrail(string trail)
    {
        ClearTrail();
        if (!Content.Has(trail)) return;
        FollowPath = new(trail);
        FollowPath.CheckpointCollided += OnCheckpointCollided;
        FollowPath.CheckpointsRevealed += OnCheckpointRevealed;
        FollowPath.DataLoaded += OnFollowPathLoaded;
    }

    private void ClearTrail()
    {
        _stateMachine?.SetAutoUpdateEnabled(false);
        _abandoningState?.Dispose();
        FollowPath?.Dispose();
        (_stateMachine, _abandoningState, FollowPath, _hasFollowPathLoaded) = (null, null, null, false);
    }

    private void OnConfigurationUpdated(DynamicConfiguration configuration)
    {
        _isConfigurationUpdated = true;
        TrySetUp();
    }

    private void OnFollowPathLoaded(FollowPath trail)
    {
        _hasFollowPathLoaded = true;
        TrySetUp();
    }

    protected virtual void OnAssetsLoaded()
    {
        _assets.AbandoningMarkerTarget?.Transform.SetParent(Container?.Transform);
        _assets.AbandoningMarkerTarget?.Object.SetActive(false);
        _assets.PathTarget?.Transform.SetParent(Container?.Transform);
        TrySetUp();
    }

    private void TrySetUp()
    {
        if (_stateMachine is not null) return;
        if (!_isConfigurationUpdated || !_hasFollowPathLoaded || !_assets.IsDoneLoading) return;
        _payoff ??= CreatePayoff(
            _configuration.RewardsToDrop, _configuration.RewardMinRadius, _configuration.RewardMaxRadius);
        _stateMachine = new() { Name = _name };
        _abandoningState = new(nameof(AbandoningState), this, IsAbandoning, _configuration.AbandonStateDuration);
        _stateMachine.Add(new WaitingState(nameof(WaitingState), this, _cooldownWaitTimer));
        _stateMachine.Add(new IdleState(nameof(IdleState), this, _startPointActivated));
        _stateMachine.Add(new ActiveState(nameof(ActiveState), this, IsAbandoning, Completion));
        _stateMachine.Add(_abandoningState);
        _stateMachine.Add(new AbandonedState(nameof(AbandonedState), this));
        _stateMachine.Add(new PayoffState(nameof(PayoffState), this, _payoff));
        _stateMachine.SetState(nameof(IdleState));
        _stateMachine.SetAutoUpdateEnabled(true);
    }

    // ---- Start point ----

    public override void EnterIdle()
    {
        StopReminders();
        GetNpc(SetUpStartPoint);
    }

    private void SetUpStartPoint(SceneObject npc)
    {
        if (FollowPath is not { } trail) return;
        if (CurrentStartPoint is null)
        {
            if (CreateStartPoint() is not { } created) return;
            CurrentStartPoint = created;
            created.Transform.SetParent(Container?.Transform);
            created.NPCActivated += OnNPCActivated;
            created.StartTimerCompleted += OnStartTimerCompleted;
        }
        var startPoint = CurrentStartPoint;
        npc.Transform.SetParent(startPoint.Transform);
        SetUp(
            startPoint,
            npc,
            SnapToGround(trail.CurrentPathStartingIndicator1),
            SnapToGround(trail.CurrentPathStartingIndicator2),
            trail.CurrentPathStartingFloat1);
        startPoint.Object.SetActive(true);
        startPoint.ResetToNPCMode();
        startPoint.SetHotspotActive(IsEnabled && IsVisible);
        _assets.PathTarget?.PutAt(startPoint.HotspotPosition);
        if (!IsVisible) ShowGiver(false);
        if (startPoint.Spot is { } spot) Shimmer?.HandleIntersectingShimmers(spot.Object);
    }

    private void DestroyStartPoint()
    {
        if (CurrentStartPoint is not { } startPoint) return;
        CurrentStartPoint = null;
        startPoint.NPCActivated -= OnNPCActivated;
        startPoint.StartTimerCompleted -= OnStartTimerCompleted;
        if (startPoint == null) return;
        startPoint.Cleanup();
        Objects.Destroy(startPoint.Object);
    }

    /// <summary>Tells the player which character can do this mission.</summary>
    /// <remarks>Called when another character approaches the NPC.</remarks>
    public void PlayStartHintVoiceover()
    {
        _assets.PlayVoiceOver(StartHint);
        CharacterSelectorReference?.ExpandHighlightingCharacter(_characterId);
    }

    public CharacterSelector? CharacterSelectorReference => CharacterSelector.Current;

    // ---- Start ----

    /// <remarks>
    /// From this moment, telemetry counts the mission as started, so that it also includes players who leave during the
    /// introduction.
    /// </remarks>
    private void OnNPCActivated()
    {
        _report.Begin();
        _exitPoint = nameof(EventTelemetry.EventPropertyValue.leave_stage);
        SetCharacterSubscription(true);
        CharacterUtilities.SetCharacterControlsLocked(true, this, true);
        Activities?.StartMission(this);
    }

    private void OnStartTimerCompleted()
    {
        RaiseStarted();
        _startPointActivated.Invoke();
    }

    public override void StartActivity()
    {
        // The trail is already active if the character had started to walk away from it, and has returned.
        if (FollowPath is not { IsActive: false } trail) return;
        Shimmer?.RevealGroundShimmer(false);
        Remind(_revealIdleTimer);
        _report.Begin();
        trail.StartPath();
        PathActivatorGameObject = CharacterUtilities.ActiveCharacter?.SceneObject;
        OnTrailStarted(trail);
        _settingsOverride.Apply(CharacterUtilities.ActiveCharacter, _assets.GetNavigatorSettings());
        CharacterUtilities.SetCharacterControlsLocked(false, this, true);
    }

    // ---- Trail ----

    private void OnCheckpointRevealed(int checkpointIndex, int checkpointCount)
    {
        if (checkpointIndex >= 2 && checkpointIndex == FollowPath!.LastRevealedCheckpointIndex)
            _assets.PathTarget?.GoTo(FollowPath.GetCheckpointPosition(checkpointIndex - 1));
        if (checkpointIndex + 1 == checkpointCount) OnEndRevealed();
        else OnRevealed(checkpointIndex, checkpointCount);
        Remind();
    }

    protected void Remind() => Remind(FollowPath is { IsGoalShown: true } ? _endIdleTimer : _revealIdleTimer);

    private void Remind(IdleReminderTimer timer)
    {
        // On the same part of the trail, the reminders don't become more frequent again: the player knows what to do.
        if (timer.IsStarted)
        {
            timer.Delay();
            return;
        }
        StopReminders();
        if (!IsGoalReached) timer.Start();
    }

    public override void SayWhatToDo()
    {
        if (IsGoalReached || FollowPath is not { IsActive: true } trail) return;
        _assets.PlayVoiceOver(trail.IsGoalShown ? EndReminder : RevealReminder);
        StopReminders();
        Remind();
    }

    private void StopReminders()
    {
        _revealIdleTimer.Stop();
        _endIdleTimer.Stop();
    }

    // ---- Walking away ----

    /// <summary>Tells whether the character has walked away from the trail or guide.</summary>
    /// <returns>
    /// Negative: the character is close enough, or the mission can't be aborted by walking away.
    /// 0: it is far away, but still has time to return.
    /// Positive: the mission has to be aborted immediately.
    /// </returns>
    private int IsAbandoning()
    {
        if (_stateMachine?.State is not (ActiveState or AbandoningState) || IsFtux || IsGoalReached) return -1;
        var character = CharacterUtilities.ActiveCharacter?.SceneObject;
        float distance = character is null ? float.MaxValue : SqrDistanceFrom(character);
        float start = _configuration.AbandonStartDistance, max = _configuration.AbandonMaxDistance;
        if (!(distance >= start * start)) return -1;
        return distance > max * max ? 1 : 0;
    }

    public override void SetExitPoint(string exitPoint) => _exitPoint = exitPoint;

    public override void SetBeingAbandoned(bool abandoning)
    {
        if (_assets.AbandoningMarkerTarget is { } marker)
        {
            if (abandoning && ReturnPosition is { } returnPosition) marker.Transform.Position = returnPosition;
            marker.Object.SetActive(abandoning);
            marker.IsMarkersActive = abandoning;
        }
        if (abandoning)
        {
            StopReminders();
            _assets.PlayVoiceOver(DistanceWarning);
        }
        else Remind();
    }

    public override void OnCharacterActivated(ICharactersService characters, ICharacter character)
    {
        if (character.ID == _characterId || IsGoalReached) return;
        _exitPoint = nameof(EventTelemetry.EventPropertyValue.change_character);
        AbortActivity();
    }

    /// <summary>
    /// Aborts the mission. If the character has already reached the goal, completes the reward sequence instead.
    /// </summary>
    /// <remarks>
    /// To abort the mission, the first call only changes to <see cref="AbandonedState"/>. This state then calls the
    /// method again to clean up.
    /// </remarks>
    public override void AbortActivity()
    {
        if (_stateMachine is not { } stateMachine) return;
        if (IsGoalReached && stateMachine.State is ActiveState) stateMachine.SetState(nameof(PayoffState));
        if (stateMachine.State is PayoffState)
        {
            _payoff!.CompleteImmediately();
            return;
        }
        if (stateMachine.State is not AbandonedState)
        {
            stateMachine.SetState(nameof(AbandonedState));
            return;
        }
        _report.Close(_exitPoint, 0);
        CurrentStartPoint?.Cancel();
        FollowPath?.AbortPath();
        LeaveTrail();
        CharacterUtilities.SetCharacterControlsLocked(false, this, true);
        Activities?.EndMission(this);
        if (!IsAnotherRunning) ShowShimmer();
    }

    private void LeaveTrail()
    {
        IsGoalReached = false;
        StopReminders();
        SetCharacterSubscription(false);
        _settingsOverride.Restore();
        PathActivatorGameObject = null;
        OnTrailLeft();
    }

    // ---- Reward ----

    public override void PlayPayoff()
    {
        _payoff!.Completed += OnPayoffCompleted;
        LeaveTrail();
        OnGiverLeaving();
        DestroyStartPoint();
        ActivatePayoff();
        FollowPath?.EndPath();
    }

    private void OnPayoffCompleted(IActivityMission mission)
    {
        _payoff!.Completed -= OnPayoffCompleted;
        _assets.PlayVoiceOver(SuccessLine);
        _report.Close(nameof(EventTelemetry.EventPropertyValue.success), _payoff.ShimmerDropCount);
        Activities?.EndMission(this);
        OnRewardGranted();
        RaiseCompleted();
    }

    protected virtual void OnRewardGranted() => ShowShimmer();

    private static void ShowShimmer()
    {
        Shimmer?.SetShimmerBarVisibility(true);
        Shimmer?.RevealGroundShimmer(true);
    }

    public override void EnterWaiting()
    {
        _cooldownWaitTimer.Duration = _configuration.CooldownInterval;
        _cooldownWaitTimer.Start();
    }

    // ---- Availability and cleanup ----

    protected override void EnableSpot(bool isOpen) => CurrentStartPoint?.SetHotspotActive(isOpen);

    public override void CleanupActivity()
    {
        CharacterUtilities.SetCharacterControlsLocked(false, this, true);
        base.CleanupActivity();
        LeaveTrail();
        ClearTrail();
        DestroyStartPoint();
        _cooldownWaitTimer.Dispose();
        _revealIdleTimer.Dispose();
        _endIdleTimer.Dispose();
        _configuration.Updated -= OnConfigurationUpdated;
        Objects.Destroy(_configuration);
        _payoff?.Dispose();
        _assets.Dispose();
    }
}
