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

/// <summary>
/// A mission that only one of the friends can do: somebody waits where a trail begins, the friend follows it to its end, and is paid. Who walks off
/// or takes another friend finds the same trail again; after one that was followed to its end there is a rest, and then another one.
/// </summary>
public abstract class SkillMission : StageMission, ITrotlingSkill
{
    /// <summary>Seconds until whoever stands before the end is told again what is there.</summary>
    public const float EndReminderTime = 10;

    private const string WellDone = "VO_WELL_DONE";

    private readonly string _name;
    private readonly string _friendId;
    private readonly Tag _containerTag;
    private readonly ISkillAssets _assets;
    private readonly SkillConfiguration _configuration;
    private readonly MissionReport _report;
    private readonly TaggedGameObjectLocator _locator = new();
    private readonly EventWrapper _startPointActivated = new();
    private readonly UnseenTimer _cooldownWaitTimer;
    /// <summary>While the friend stands on the trail; at its end the other one runs.</summary>
    private readonly IdleReminderTimer _revealIdleTimer, _endIdleTimer;
    private readonly NavigatorSettingsOverride _manners = new();
    private StateMachine? _stateMachine;
    private AbandoningState? _abandoningState;
    private ActivityPayoff? _payoff;
    private SceneObject? _pathActivator;
    private string _exitPoint = "";
    private bool _isConfigurationUpdated, _hasFollowPathLoaded;

    /// <param name="name">Of its life, for the log.</param>
    /// <param name="friendId">Who can do it.</param>
    /// <param name="reportedName">Under which it is counted.</param>
    /// <param name="revealReminderTime">Seconds for which the child stands on the way, until it is reminded.</param>
    protected SkillMission(string name, string friendId, string reportedName, Tag containerTag, ISkillAssets assets, SkillConfiguration configuration, float revealReminderTime)
    {
        (_name, _friendId, _containerTag, _assets, _configuration) = (name, friendId, containerTag, assets, configuration);
        _report = new(reportedName, nameof(EventTelemetry.EventPropertyValue.character_skill), friendId.ToLowerInvariant());
        _cooldownWaitTimer = new(this, () => FollowPath?.CurrentPathStartingIndicator2 ?? Vector3.Zero);
        _revealIdleTimer = new(this, revealReminderTime);
        _revealIdleTimer.Completed += _ => _assets.PlayVoiceOver(RevealReminder);
        _endIdleTimer = new(this, EndReminderTime);
        _endIdleTimer.Completed += _ => _assets.PlayVoiceOver(EndReminder);
        assets.AssetsLoaded += OnAssetsLoaded;
    }

    /// <summary>A new child's first one: nobody can lose it.</summary>
    public bool IsFtux { get; protected set; }
    public SkillStartPoint? CurrentStartPoint { get; private set; }
    public FollowPath? FollowPath { get; private set; }
    public Transform? PathFollowingTargetTransform => _assets.PathTarget?.Transform;
    /// <summary>Seconds for a child that walks away; 0 while nobody counts.</summary>
    public float AbandoningTimeLeft => _abandoningState?.AbandonTimeRemaining ?? 0;
    /// <summary>Below it stands all that belongs to this.</summary>
    public SceneObject? Container => field != null ? field : field = _locator.GetNearest(_containerTag, Vector3.Zero, Scene.Active);

    /// <summary>All is done but the end of the scene: nobody loses the reward any more.</summary>
    protected bool IsGoalReached
    {
        get;
        set
        {
            field = value;
            if (value) StopReminders();
            _assets.CancelVoiceOver(GoalLine);                // nobody has to be told any more
        }
    }

    /// <summary>Whose touch counts on the trail.</summary>
    public SceneObject? PathActivatorGameObject
    {
        set
        {
            if (_pathActivator is { } before) PathTags.FollowPathActivator.Remove(before);
            _pathActivator = value;
            if (value is not null) PathTags.FollowPathActivator.Add(value);
        }
    }

    // ---- What the skills differ in ----

    /// <summary>Brings who waits at the start, now or when it has come.</summary>
    protected abstract void GetNpc(Action<SceneObject> use);
    protected abstract SkillStartPoint? CreateStartPoint();
    /// <summary>Puts the start point and who waits there into their places.</summary>
    protected abstract void SetUp(SkillStartPoint startPoint, SceneObject npc, Vector3 startSpot, Vector3 npcPosition, float npcRotation);
    protected abstract ActivityPayoff CreatePayoff(int shimmer, float minRadius, float maxRadius);
    /// <summary>The trail is laid: its goal comes, and the first words.</summary>
    protected abstract void OnTrailStarted(FollowPath trail);
    /// <summary>Another mark shows, which is not the last.</summary>
    protected virtual void OnRevealed(int index, int count) { }
    protected virtual void OnEndRevealed() { }
    /// <summary>Said again and again while no new mark shows.</summary>
    protected abstract string RevealReminder { get; }
    /// <summary>Said again and again while the end of the trail is in reach.</summary>
    protected abstract string EndReminder { get; }
    protected virtual void OnCheckpointCollided() { }
    /// <summary>What completes the mission.</summary>
    protected abstract EventWrapper Completion { get; }
    /// <summary>How far the friend is from where it should be, squared.</summary>
    protected abstract float SqrDistanceFrom(SceneObject friend);
    /// <summary>Where a child that walks away is led back to.</summary>
    protected abstract Vector3? ReturnPosition { get; }
    protected abstract string DistanceWarning { get; }
    protected abstract string StartHint { get; }
    /// <summary>Said once the end of the trail can be seen.</summary>
    protected abstract string GoalLine { get; }
    /// <summary>Who waited at the start is there for a last moment.</summary>
    protected virtual void OnGiverLeaving() { }
    /// <summary>Who waited at the start goes; the reward begins.</summary>
    protected abstract void ActivatePayoff();
    /// <summary>The friend has stopped following the trail, for whatever reason.</summary>
    protected virtual void OnTrailLeft() { }

    // ---- It comes ----

    /// <summary>The last thing when it is made.</summary>
    /// <param name="trail">Where its data lies, if the place has any.</param>
    protected void Begin(string trail)
    {
        SetTrail(trail);
        _configuration.Updated += OnConfigurationUpdated;
        _configuration.Load();
    }

    /// <summary>A place without one never offers this.</summary>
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
        if (_stateMachine is not null || !_isConfigurationUpdated || !_hasFollowPathLoaded || !_assets.IsDoneLoading) return;
        _payoff ??= CreatePayoff(_configuration.RewardsToDrop, _configuration.RewardMinRadius, _configuration.RewardMaxRadius);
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

    // ---- Somebody waits ----

    public override void EnterIdle()
    {
        StopReminders();
        GetNpc(WaitAtStart);
    }

    private void WaitAtStart(SceneObject npc)
    {
        if (FollowPath is not { } trail) return;
        if (CurrentStartPoint is null)
        {
            if (CreateStartPoint() is not { } made) return;
            CurrentStartPoint = made;
            made.Transform.SetParent(Container?.Transform);
            made.NPCActivated += OnNPCActivated;
            made.StartTimerCompleted += OnStartTimerCompleted;
        }
        var start = CurrentStartPoint;
        npc.Transform.SetParent(start.Transform);
        SetUp(start, npc, SnapToGround(trail.CurrentPathStartingIndicator1), SnapToGround(trail.CurrentPathStartingIndicator2), trail.CurrentPathStartingFloat1);
        start.Object.SetActive(true);
        start.ResetToNPCMode();
        start.SetHotspotActive(IsEnabled && IsVisible);
        _assets.PathTarget?.PutAt(start.HotspotPosition);
        if (!IsVisible) ShowGiver(false);
        if (start.Spot is { } spot) Shimmer?.HandleIntersectingShimmers(spot.Object);
    }

    private void PurgeStartPoint()
    {
        if (CurrentStartPoint is not { } left) return;
        CurrentStartPoint = null;
        left.NPCActivated -= OnNPCActivated;
        left.StartTimerCompleted -= OnStartTimerCompleted;
        if (left == null) return;
        left.Cleanup();
        Objects.Destroy(left.Object);
    }

    /// <summary>Somebody else has come.</summary>
    public void PlayStartHintVoiceover()
    {
        _assets.PlayVoiceOver(StartHint);
        CharacterSelectorReference?.ExpandHighlightingCharacter(_friendId);
    }

    public CharacterSelector? CharacterSelectorReference => CharacterSelector.Current;

    // ---- The friend comes ----

    /// <remarks>It counts from here, should the child be called away before the first word is over.</remarks>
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
        if (FollowPath is not { IsActive: false } trail) return;        // it was only left for a moment
        Shimmer?.RevealGroundShimmer(false);
        Remind(_revealIdleTimer);
        _report.Begin();
        trail.StartPath();
        PathActivatorGameObject = CharacterUtilities.ActiveCharacter?.SceneObject;
        OnTrailStarted(trail);
        _manners.Apply(CharacterUtilities.ActiveCharacter, _assets.GetNavigatorSettings());
        CharacterUtilities.SetCharacterControlsLocked(false, this, true);
    }

    // ---- The friend follows the trail ----

    private void OnCheckpointRevealed(int checkpointIndex, int checkpointCount)
    {
        if (checkpointIndex >= 2 && checkpointIndex == FollowPath!.LastRevealedCheckpointIndex) _assets.PathTarget?.GoTo(FollowPath.GetCheckpointPosition(checkpointIndex - 1));
        if (checkpointIndex + 1 == checkpointCount) OnEndRevealed();
        else OnRevealed(checkpointIndex, checkpointCount);
        Remind();
    }

    protected void Remind() => Remind(FollowPath is { IsGoalShown: true } ? _endIdleTimer : _revealIdleTimer);

    private void Remind(IdleReminderTimer timer)
    {
        StopReminders();
        if (!IsGoalReached) timer.Start();
    }

    public override void SayWhatToDo()
    {
        if (IsGoalReached || FollowPath is not { IsActive: true } trail) return;
        _assets.PlayVoiceOver(trail.IsGoalShown ? EndReminder : RevealReminder);
        Remind();
    }

    private void StopReminders()
    {
        _revealIdleTimer.Stop();
        _endIdleTimer.Stop();
    }

    // ---- It walks away ----

    /// <summary>Negative while it is close enough, 0 from where it may change its mind, positive when it has gone.</summary>
    private int IsAbandoning()
    {
        if (_stateMachine?.State is not (ActiveState or AbandoningState) || IsFtux || IsGoalReached) return -1;
        float distance = CharacterUtilities.ActiveCharacter?.SceneObject is { } friend ? SqrDistanceFrom(friend) : float.MaxValue;
        float start = _configuration.AbandonStartDistance, max = _configuration.AbandonMaxDistance;
        return !(distance >= start * start) ? -1 : distance > max * max ? 1 : 0;
    }

    public override void SetExitPoint(string exitPoint) => _exitPoint = exitPoint;

    public override void SetBeingAbandoned(bool abandoning)
    {
        if (_assets.AbandoningMarkerTarget is { } marker)
        {
            if (abandoning && ReturnPosition is { } back) marker.Transform.Position = back;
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
        if (character.ID == _friendId || IsGoalReached) return;
        _exitPoint = nameof(EventTelemetry.EventPropertyValue.change_character);
        AbortActivity();
    }

    /// <summary>First its life takes notice, and then it is called off from there, once.</summary>
    public override void AbortActivity()
    {
        if (_stateMachine is not { } life) return;
        if (IsGoalReached && life.State is ActiveState) life.SetState(nameof(PayoffState));
        if (life.State is PayoffState)
        {
            _payoff!.CompleteImmediately();
            return;
        }
        if (life.State is not AbandonedState)
        {
            life.SetState(nameof(AbandonedState));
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
        _manners.Restore();
        PathActivatorGameObject = null;
        OnTrailLeft();
    }

    // ---- It has reached the goal ----

    public override void PlayPayoff()
    {
        _payoff!.Completed += OnPayoffCompleted;
        LeaveTrail();
        OnGiverLeaving();
        PurgeStartPoint();
        ActivatePayoff();
        FollowPath?.EndPath();
    }

    private void OnPayoffCompleted(IActivityMission mission)
    {
        _payoff!.Completed -= OnPayoffCompleted;
        _assets.PlayVoiceOver(WellDone);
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

    // ---- It is hidden, or the map is open ----

    protected override void EnableSpot(bool isOpen) => CurrentStartPoint?.SetHotspotActive(isOpen);

    public override void CleanupActivity()
    {
        CharacterUtilities.SetCharacterControlsLocked(false, this, true);
        base.CleanupActivity();
        LeaveTrail();
        ClearTrail();
        PurgeStartPoint();
        _cooldownWaitTimer.Dispose();
        _revealIdleTimer.Dispose();
        _endIdleTimer.Dispose();
        _configuration.Updated -= OnConfigurationUpdated;
        Objects.Destroy(_configuration);
        _payoff?.Dispose();
        _assets.Dispose();
    }
}
