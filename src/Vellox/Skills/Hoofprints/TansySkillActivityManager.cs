using Kestry.Characters;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Events;
using Kestry.Vellox.Locations;
using Kestry.Vellox.TansySkill;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Skills;

/// <summary>
/// A mission in which Tansy follows hoofprints to the missing half of a broken vase. Only she can read them.
/// </summary>
/// <remarks>
/// The mission starts at an NPC that still has one half of the vase.
/// In the first-visit tutorial, the trail is short, and the mission is not aborted if the player walks away.
/// </remarks>
public sealed class TansySkillActivityManager : SkillMission
{
    public const string ActivityID = nameof(TansySkillActivityManager);
    /// <summary>Seconds that the character has to be idle on the trail before a reminder is played.</summary>
    public const float ReminderVOTime = 10;
    /// <summary>
    /// When only this many hoofprints are left, a voiceover announces the end of the trail, where half a vase appears.
    /// </summary>
    /// <remarks>
    /// Large enough for the voiceover to end before the half of the vase appears, even if Tansy runs.
    /// </remarks>
    public const int PrintsToEnd = 12;
    /// <summary>
    /// A voiceover only announces the end of trails with at least this many hoofprints. On shorter trails, such as the
    /// very first one, the end is always near.
    /// </summary>
    public const int PrintsOfLongTrail = 18;
    public const string TrotlingId = "Tansy";

    private const string CharacterChangeWarning = "VO_TROTLINGSKILL_TANSY_CHARACTERCHANGEWARNING";
    private const string Hoofsteps1 = "VO_TROTLINGSKILL_TANSY_HOOFSTEPS01";
    private const string Hoofsteps2 = "VO_TROTLINGSKILL_TANSY_HOOFSTEPS02";
    private const string PickUpEndIdle = "VO_TROTLINGSKILL_TANSY_PICKUPENDIDLE";
    private const string StartHoofsteps = "VO_TROTLINGSKILL_TANSY_STARTHOOFSTEPS";

    private readonly TansySkillAssetHelper _assetHelper;
    private readonly string _originalLocation;
    private TansySkillPayoff? _payoff;
    private TrotlingProxy? _trotling;
    private bool _playedEndOfPathVO;

    /// <param name="initializeFtux">True if the first mission takes place in the first-visit tutorial.</param>
    public TansySkillActivityManager(string location, bool initializeFtux) : this(location, initializeFtux, new()) { }

    private TansySkillActivityManager(string location, bool initializeFtux, TansySkillAssetHelper assets)
        : base(
            ActivityID,
            TrotlingId,
            nameof(EventTelemetry.EventPropertyValue.trotlingskill_tansy),
            TansySkillTags.TansySkillContainer,
            assets,
            DynamicConfiguration.Create<TansySkillConfiguration>(),
            ReminderVOTime)
    {
        (_originalLocation, IsFtux, _assetHelper) = (location, initializeFtux, assets);
        Begin(FindTrail());
    }

    protected override string DistanceWarning => "VO_TROTLINGSKILL_TANSY_DISTANCEWARNING";
    protected override string StartHint => "VO_HINT_TROTLINGSKILL_TANSY_OWNED";
    protected override string RevealReminder => Hoofsteps1;
    protected override string EndReminder => PickUpEndIdle;
    protected override string GoalLine => "VO_TROTLINGSKILL_TANSY_ENDOFPATH";
    protected override EventWrapper Completion => FollowPath!.PathCompleted;
    protected override float SqrDistanceFrom(SceneObject character) =>
        FollowPath!.SqrMagnitudeToClosestShowingCheckpoint(character.Transform.Position);
    protected override Vector3? ReturnPosition => FollowPath!.FirstShowingCheckpoint?.Transform.Position;

    private string FindTrail() =>
        "Skills/Hoofprints/" + (IsFtux ? "FirstVisit" : LocationInfo.GetCanonicalName(_originalLocation));

    // ---- Start point ----

    protected override void OnAssetsLoaded()
    {
        _assetHelper.SelectNewArtifact();
        var visuals = _assetHelper.PayoffVisuals!.Transform;
        visuals.SetParent(Container?.Transform);
        visuals.Position = new(0, 0, -500);                 // in front of the UI camera
        _assetHelper.PathTarget!.Object.Get<GameObjectTags>()?.Add(TansySkillTags.TansySkillPathFollowingObject);
        base.OnAssetsLoaded();
    }

    protected override void GetNpc(Action<SceneObject> callback) => _assetHelper.GetNpc(trotling =>
    {
        _trotling = trotling;
        callback(trotling.Object);
    });

    protected override SkillStartPoint? CreateStartPoint() => _assetHelper.GetArtifactForStartPoint();

    protected override void SetUp(
        SkillStartPoint startPoint,
        SceneObject npc,
        Vector3 startPosition,
        Vector3 npcPosition,
        float npcRotation)
    {
        var start = (TansySkillStartPoint)startPoint;
        start.Setup(_trotling!, startPosition, npcPosition, npcRotation);
        if (IsFtux) start.PointToNpc();
    }

    protected override void ShowGiver(bool isShown)
    {
        if (_trotling != null) Show(_trotling, isShown);
    }

    // ---- Trail ----

    protected override void OnTrailStarted(FollowPath trail)
    {
        _playedEndOfPathVO = false;
        if (_assetHelper.GetArtifactForEndPoint() is { } vase)
        {
            trail.ReplaceFinalCheckpoint(vase);
            // Reset is raised when the vase appears, a few hoofprints ahead of the character.
            vase.Reset += _ => _assetHelper.PlayVoiceOver(GoalLine);
            (vase as VaseCheckpoint)?.Touched += OnVaseFound;
        }
        CharacterSelectorReference?.Expanded += OnCharacterSelectorExpanded;
        _assetHelper.PlayVoiceOver(StartHoofsteps);
    }

    private void OnVaseFound()
    {
        IsGoalReached = true;
        _trotling?.SetSad(false);
    }

    protected override void OnTrailLeft() => CharacterSelectorReference?.Expanded -= OnCharacterSelectorExpanded;

    private void OnCharacterSelectorExpanded() => _assetHelper.PlayVoiceOver(CharacterChangeWarning);

    protected override void OnCheckpointCollided()
    {
        var audio = CoreServices.Get<IAudioService>();
        audio?.PlayRandomSFX(_assetHelper.TansyPathSFX, _assetHelper.TansyPathSFXMaxCount, isStageSFX: false);
    }

    protected override void OnRevealed(int index, int count)
    {
        if (_playedEndOfPathVO || count < PrintsOfLongTrail || count - index > PrintsToEnd) return;
        _playedEndOfPathVO = true;
        _assetHelper.PlayVoiceOver(Hoofsteps2);
    }

    // ---- Reward ----

    protected override ActivityPayoff CreatePayoff(int shimmer, float minRadius, float maxRadius) =>
        _payoff = new(
            this, _assetHelper.PayoffVisuals!, _assetHelper.GetArtifactTexture, shimmer, minRadius, maxRadius);

    protected override void OnGiverLeaving()
    {
        if (_trotling == null) return;
        var helper = CharacterUtilities.ActiveCharacter?.GetCachedComponent<ICharacterAnimator>()?.MainAnimator?.Object;
        var giver = (_trotling.AssetInstance as SceneObject)?.InChildren<Animator>()?.Object;
        _assetHelper.PayoffVisuals!.SetBodies(giver, _trotling.IsStallion, helper);
    }

    protected override void ActivatePayoff()
    {
        _assetHelper.SelectNewNpcSettings();
        _payoff!.Activate();
    }

    /// <summary>Immediately ends the animation that joins the two halves of the broken vase.</summary>
    /// <remarks>Called when the map opens.</remarks>
    public void CompletePayoffVisuals() => _payoff?.CompleteVisuals();

    protected override void OnRewardGranted()
    {
        _assetHelper.SelectNewArtifact();
        if (!IsFtux)
        {
            base.OnRewardGranted();
            return;
        }
        IsFtux = false;
        // Replaces the trail that was used in the first-visit tutorial.
        SetTrail(FindTrail());
    }
}
