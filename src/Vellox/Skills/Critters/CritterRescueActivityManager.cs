using Kestry.Configurations;
using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Events;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Skills;

/// <summary>
/// A gull asks for help, and only Garrow understands it. It runs ahead of him and waits where he falls behind, up to some hay in which another critter
/// is stuck.
/// </summary>
public sealed class CritterRescueActivityManager : SkillMission
{
    /// <summary>Who can do it.</summary>
    public const string TrotlingId = "Garrow";
    public const float ReminderVOTime = 5;
    /// <summary>The part of a trail from which on the end is near.</summary>
    public const float EndOfPathVORatio = 0.8f;
    /// <summary>The guide is larger than its kind: it must be seen from afar.</summary>
    public const float NpcScaleFactor = 1.5f;

    private const string
        DistanceWarningLine = "VO_TROTLINGSKILL_GARROW_DISTANCEWARNING", StartHintLine = "VO_HINT_TROTLINGSKILL_GARROW_OWNED", IntroLine = "VO_TROTLINGSKILL_GARROW_FOLLOW_INTRO",
        AlmostLine = "VO_TROTLINGSKILL_GARROW_FOLLOW_ALMOST", ReminderLine = "VO_TROTLINGSKILL_GARROW_FOLLOW_REMINDER", HayFoundLine = "VO_TROTLINGSKILL_GARROW_HAYFIND";

    private readonly CritterRescueAssetHelper _assetHelper;
    private readonly EventWrapper _activityCompleted = new();
    private CritterRescuePayoff? _payoff;
    private HaystackCheckpoint? _haystack;
    private bool _playedEndOfPathVO, _isLastCheckpointJustShown;

    /// <summary>How often, and whether with sounds.</summary>
    public event Action<int, bool>? CritterDanceIntroActivated, CritterDanceOutroActivated;

    public CritterRescueActivityManager(string location) : this(location, new()) { }

    private CritterRescueActivityManager(string location, CritterRescueAssetHelper assets)
        : base(nameof(CritterRescueActivityManager), TrotlingId, nameof(EventTelemetry.EventPropertyValue.trotlingskill_garrow), CritterRescueTags.CritterRescueContainer, assets,
            DynamicConfiguration.Create<CritterRescueConfiguration>(), ReminderVOTime)
    {
        _assetHelper = assets;
        Begin("Critters/Trails/" + LocationInfo.GetCanonicalName(location));
    }

    /// <summary>The guide.</summary>
    public SceneObject? NPC => _assetHelper.Npc;
    public SceneObject? StuckCritter { get => field == null ? null : field; set; }
    public bool CanCritterMove { get; private set; }
    public Vector3 CameraFollowPosition => StartPoint?.CameraPosition ?? Vector3.Zero;

    protected override EventWrapper Completion => _activityCompleted;
    protected override Vector3? ReturnPosition => NPC?.Transform.Position;
    protected override string DistanceWarning => DistanceWarningLine;
    protected override string StartHint => StartHintLine;
    protected override string RevealReminder => ReminderLine;
    protected override string EndReminder => HayFoundLine;
    protected override string GoalLine => HayFoundLine;

    private CritterRescueStartPoint? StartPoint => CurrentStartPoint as CritterRescueStartPoint;

    protected override void OnAssetsLoaded()
    {
        if (_assetHelper.PathTarget is { } target) CritterRescueTags.CritterRescuePathFollowingObject.Add(target.Object);
        foreach (var part in NPC!.Transform.Children) part.LocalScale = new(NpcScaleFactor);
        base.OnAssetsLoaded();
    }

    // ---- The gull waits ----

    protected override void GetNpc(Action<SceneObject> use) => _assetHelper.GetNpc(use);

    protected override SkillStartPoint? CreateStartPoint()
    {
        var made = _assetHelper.GetStartPoint();
        made?.CritterIntroDanceActivated += OnIntroDance;
        return made;
    }

    protected override void SetUp(SkillStartPoint startPoint, SceneObject npc, Vector3 startSpot, Vector3 npcPosition, float npcRotation) =>
        ((CritterRescueStartPoint)startPoint).Setup(npc, startSpot, npcPosition, npcRotation);

    protected override void ShowGiver(bool isShown) => NPC?.SetActive(isShown);

    private void OnIntroDance()
    {
        Shimmer?.RevealGroundShimmer(false);
        Guard.Raise(CritterDanceIntroActivated, 1, true);
    }

    // ---- It runs ahead ----

    protected override void OnTrailStarted(FollowPath trail)
    {
        _playedEndOfPathVO = _isLastCheckpointJustShown = false;
        _haystack = _assetHelper.GetEndPoint();
        _haystack!.Setup(_assetHelper.GetStuckCritterPrefab(), this);
        trail.ReplaceFinalCheckpoint(_haystack);
        trail.SetCheckpointsActive(0, trail.LastActiveCheckpointIndex - 1, true);
        PathActivatorGameObject = NPC;
        CanCritterMove = true;
        _assetHelper.PlayVoiceOver(IntroLine);
    }

    /// <summary>It has lost sight of the child, or sees it again.</summary>
    public void SetExclamationVisibility(bool isVisible)
    {
        if (StartPoint is not { } start) return;
        if (isVisible) CoreServices.Get<IAudioService>()?.PlaySFX(_assetHelper.ReminderSFX, isStageSFX: true);
        start.SetExclamationVisibility(isVisible);
    }

    protected override void OnRevealed(int index, int count)
    {
        if (_playedEndOfPathVO || index < EndOfPathVORatio * count) return;
        _playedEndOfPathVO = true;
        _assetHelper.PlayVoiceOver(AlmostLine);
    }

    // ---- There is the hay ----

    protected override void OnEndRevealed() => RevealEndPoint();

    /// <summary>Said as often as anybody likes: from now on the child's friend counts, and no longer the guide.</summary>
    public void RevealEndPoint()
    {
        if (FollowPath is not { IsActive: true } trail || _isLastCheckpointJustShown) return;
        _isLastCheckpointJustShown = true;
        if (CharacterUtilities.ActiveCharacter?.SceneObject is { } friend) PathActivatorGameObject = friend;
        trail.SetCheckpointsActive(trail.LastActiveCheckpointIndex, 1, true);
        Remind();
    }

    /// <summary>Somebody is free: what is left is a scene, in which the guide no longer goes its own ways.</summary>
    public void ReachGoal()
    {
        IsGoalReached = true;
        CanCritterMove = false;
        SetExclamationVisibility(false);
    }

    public void PlayPayoffSFX(StuckCritterData.OutroPayoffState state) => CoreServices.Get<IAudioService>()?.PlaySFX(_assetHelper.GetPayoffSFX(state), isStageSFX: true);
    /// <summary>Without an end, and without a sound of its own.</summary>
    public void DoCritterDanceEnd() => Guard.Raise(CritterDanceOutroActivated, -1, false);
    public void CompleteActivity() => _activityCompleted.Invoke();

    // ---- It is over ----

    protected override float SqrDistanceFrom(SceneObject friend) => NPC is { } guide ? Vector3.DistanceSquared(friend.Transform.Position, guide.Transform.Position) : float.MaxValue;

    protected override void OnTrailLeft()
    {
        CanCritterMove = false;
        SetExclamationVisibility(false);
        NPC?.Transform.SetParent(Container?.Transform);     // the start point may go
    }

    protected override ActivityPayoff CreatePayoff(int shimmer, float minRadius, float maxRadius) => _payoff = new(this, shimmer, minRadius, maxRadius);

    protected override void ActivatePayoff()
    {
        ShowGiver(false);
        _payoff!.Activate();
    }
}

public sealed class CritterRescuePayoff : ActivityPayoff
{
    private const float SecondsToShimmer = 0.1f;

    public CritterRescuePayoff(IActivityMission owner, int shimmerDropCount, float shimmerMinRadius, float shimmerMaxRadius) : base(owner, shimmerDropCount, shimmerMinRadius, shimmerMaxRadius) =>
        ShimmerCircleTimer.Duration = SecondsToShimmer;

    public void Activate() => MissionEndPayoff();

    protected override void ActivityCompleteTelemetry() => Count(TelemetryService.TOTAL_TOKENS_CHARACTER_SKILLS, TelemetryService.TOTAL_NB_CHARACTER_SKILLS_COMPLETE);
}
