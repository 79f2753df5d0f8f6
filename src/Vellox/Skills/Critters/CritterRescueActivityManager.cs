using Kestry.Configurations;
using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Events;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Skills;

/// <summary>A mission in which a gull leads Garrow to a haystack where another critter is stuck.</summary>
/// <remarks>
/// Only Garrow can do this mission, because only he understands the gull. The gull runs ahead, and waits when Garrow
/// falls behind.
/// </remarks>
public sealed class CritterRescueActivityManager : SkillMission
{
    /// <summary>ID of the only character that can do this mission.</summary>
    public const string TrotlingId = "Garrow";
    /// <summary>Seconds that the character has to be idle on the trail before a reminder is played.</summary>
    public const float ReminderVOTime = 5;
    /// <summary>Fraction of the trail after which a voiceover says that the end is near.</summary>
    public const float EndOfPathVORatio = 0.8f;
    /// <summary>Makes the guide larger than other gulls, so that the player can see it from far away.</summary>
    public const float NpcScaleFactor = 1.5f;

    private const string
        DistanceWarningLine = "VO_TROTLINGSKILL_GARROW_DISTANCEWARNING", StartHintLine = "VO_HINT_TROTLINGSKILL_GARROW_OWNED", IntroLine = "VO_TROTLINGSKILL_GARROW_FOLLOW_INTRO",
        AlmostLine = "VO_TROTLINGSKILL_GARROW_FOLLOW_ALMOST", ReminderLine = "VO_TROTLINGSKILL_GARROW_FOLLOW_REMINDER", HayFoundLine = "VO_TROTLINGSKILL_GARROW_HAYFIND",
        RescuedLine = "VO_TROTLINGSKILL_GARROW_RESCUED";

    private readonly CritterRescueAssetHelper _assetHelper;
    private readonly EventWrapper _activityCompleted = new();
    private CritterRescuePayoff? _payoff;
    private HaystackCheckpoint? _haystack;
    private bool _playedEndOfPathVO, _isLastCheckpointJustShown;

    public CritterRescueActivityManager(string location) : this(location, new()) { }

    private CritterRescueActivityManager(string location, CritterRescueAssetHelper assets)
        : base(
            nameof(CritterRescueActivityManager),
            TrotlingId,
            nameof(EventTelemetry.EventPropertyValue.trotlingskill_garrow),
            CritterRescueTags.CritterRescueContainer,
            assets,
            DynamicConfiguration.Create<CritterRescueConfiguration>(),
            ReminderVOTime)
    {
        _assetHelper = assets;
        Begin("Critters/Trails/" + LocationInfo.GetCanonicalName(location));
    }

    /// <summary>
    /// Raised when the critters should dance. Passes the number of dances, or -1 for an endless dance, and whether to
    /// play the sounds of the animation.
    /// </summary>
    public event Action<int, bool>? CritterDanceIntroActivated, CritterDanceOutroActivated;

    /// <summary>The critter that guides the player character along the trail.</summary>
    public SceneObject? NPC => _assetHelper.Npc;
    public SceneObject? StuckCritter { get => field.OrNull(); set; }
    public bool CanCritterMove { get; private set; }
    public Vector3 CameraFollowPosition => StartPoint?.CameraPosition ?? Vector3.Zero;

    protected override EventWrapper Completion => _activityCompleted;
    protected override Vector3? ReturnPosition => NPC?.Transform.Position;
    protected override Transform? VisibleGoal => _isLastCheckpointJustShown ? _haystack?.Goal : NPC?.Transform;
    protected override string DistanceWarning => DistanceWarningLine;
    protected override string StartHint => StartHintLine;
    protected override string RevealReminder => ReminderLine;
    protected override string EndReminder => HayFoundLine;
    protected override string GoalLine => HayFoundLine;
    /// <summary>Says why both critters have disappeared.</summary>
    protected override string SuccessLine => RescuedLine;

    private CritterRescueStartPoint? StartPoint => CurrentStartPoint as CritterRescueStartPoint;

    protected override void OnAssetsLoaded()
    {
        if (_assetHelper.PathTarget is { } target)
            CritterRescueTags.CritterRescuePathFollowingObject.Add(target.Object);
        foreach (var part in NPC!.Transform.Children) part.LocalScale = new(NpcScaleFactor);
        base.OnAssetsLoaded();
    }

    // ---- Start point ----

    protected override void GetNpc(Action<SceneObject> callback) => _assetHelper.GetNpc(callback);

    protected override SkillStartPoint? CreateStartPoint()
    {
        var startPoint = _assetHelper.GetStartPoint();
        startPoint?.CritterIntroDanceActivated += OnIntroDance;
        return startPoint;
    }

    protected override void SetUp(
        SkillStartPoint startPoint,
        SceneObject npc,
        Vector3 startPosition,
        Vector3 npcPosition,
        float npcRotation) =>
        ((CritterRescueStartPoint)startPoint).Setup(npc, startPosition, npcPosition, npcRotation);

    protected override void ShowGiver(bool isShown) => NPC?.SetActive(isShown);

    private void OnIntroDance()
    {
        Shimmer?.RevealGroundShimmer(false);
        Guard.Raise(CritterDanceIntroActivated, 1, true);
    }

    // ---- Trail ----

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

    /// <summary>
    /// Shows or hides the exclamation mark above the guide, which means that the guide is waiting for the character.
    /// </summary>
    public void SetExclamationVisibility(bool isVisible)
    {
        if (StartPoint is not { } startPoint) return;
        if (isVisible) CoreServices.Get<IAudioService>()?.PlaySFX(_assetHelper.ReminderSFX, isStageSFX: true);
        startPoint.SetExclamationVisibility(isVisible);
    }

    protected override void OnRevealed(int index, int count)
    {
        if (_playedEndOfPathVO || index < EndOfPathVORatio * count) return;
        _playedEndOfPathVO = true;
        _assetHelper.PlayVoiceOver(AlmostLine);
    }

    // ---- Haystack ----

    protected override void OnEndRevealed() => RevealEndPoint();

    /// <summary>
    /// Shows the haystack. From now on, checkpoints are activated by the player character, and no longer by the guide.
    /// Further calls have no effect.
    /// </summary>
    public void RevealEndPoint()
    {
        if (FollowPath is not { IsActive: true } trail || _isLastCheckpointJustShown) return;
        _isLastCheckpointJustShown = true;
        if (CharacterUtilities.ActiveCharacter?.SceneObject is { } character) PathActivatorGameObject = character;
        trail.SetCheckpointsActive(trail.LastActiveCheckpointIndex, 1, true);
        Remind();
    }

    /// <summary>Called when the stuck critter is free.</summary>
    /// <remarks>Only a cutscene remains. The guide no longer moves by itself, because the cutscene moves it.</remarks>
    public void ReachGoal()
    {
        IsGoalReached = true;
        CanCritterMove = false;
        SetExclamationVisibility(false);
    }

    public void PlayPayoffSFX(StuckCritterData.OutroPayoffState state) =>
        CoreServices.Get<IAudioService>()?.PlaySFX(_assetHelper.GetPayoffSFX(state), isStageSFX: true);
    /// <summary>Makes the guide and the rescued critter dance without end.</summary>
    /// <remarks>The sounds of the dance animation are muted.</remarks>
    public void DoCritterDanceEnd() => Guard.Raise(CritterDanceOutroActivated, -1, false);
    public void CompleteActivity() => _activityCompleted.Invoke();

    // ---- Reward and cleanup ----

    protected override float SqrDistanceFrom(SceneObject character)
    {
        if (NPC is not { } guide) return float.MaxValue;
        return Vector3.DistanceSquared(character.Transform.Position, guide.Transform.Position);
    }

    protected override void OnTrailLeft()
    {
        CanCritterMove = false;
        SetExclamationVisibility(false);
        // Otherwise, the gull could be destroyed together with the start point.
        NPC?.Transform.SetParent(Container?.Transform);
    }

    protected override ActivityPayoff CreatePayoff(int shimmer, float minRadius, float maxRadius) =>
        _payoff = new(this, shimmer, minRadius, maxRadius);

    protected override void ActivatePayoff()
    {
        ShowGiver(false);
        _payoff!.Activate();
    }
}

public sealed class CritterRescuePayoff : ActivityPayoff
{
    private const float SecondsToShimmer = 0.1f;

    public CritterRescuePayoff(
        IActivityMission owner, int shimmerDropCount, float shimmerMinRadius, float shimmerMaxRadius)
        : base(owner, shimmerDropCount, shimmerMinRadius, shimmerMaxRadius) =>
        ShimmerCircleTimer.Duration = SecondsToShimmer;

    public void Activate() => MissionEndPayoff();

    protected override void ActivityCompleteTelemetry() =>
        Count(TelemetryService.TOTAL_TOKENS_CHARACTER_SKILLS, TelemetryService.TOTAL_NB_CHARACTER_SKILLS_COMPLETE);
}
