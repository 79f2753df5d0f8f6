using Kestry.Characters;
using Kestry.Core;
using Kestry.Timing;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Activities.TreasureHunt;

/// <summary>
/// Somebody has lost something. The child hears what, finds it, with a kind word now and then and a hint after a while, and carries it back. Then
/// that one stands elsewhere, and has lost something else.
/// </summary>
public sealed class TreasureHuntActivityManager : QuestMission<TreasureHuntNpcSpotHandler>
{
    private const float ReminderTime = 10;

    private static readonly Vector3 _searchMarkerOffset = new(0, 1.2f, 0), _hotspotLocation = new(0, 0, -12);

    private readonly ITreasureHuntService _treasureHuntService;
    private readonly TreasureHuntPayoff _payoff;
    private readonly StageTimer _markerHintRevealTimer;
    private readonly RepeatingStageTimer _voIdleTimer;
    /// <summary>While a picture shows the way, there or back.</summary>
    private readonly IdleReminderTimer _wayTimer;
    private readonly UnseenTimer _cooldownWaitTimer;
    private TreasureHuntItemSpawnData _hidingPlace = null!;

    public TreasureHuntActivityManager(TrotlingProxy trotling)
        : base(nameof(TreasureHuntActivityManager), nameof(EventTelemetry.EventPropertyValue.treasure_hunt), trotling, CoreServices.Get<ITreasureHuntService>()?.Container)
    {
        var service = _treasureHuntService = CoreServices.Get<ITreasureHuntService>()!;
        _markerHintRevealTimer = new(this, 0);
        _markerHintRevealTimer.Completed += ShowHint;
        _voIdleTimer = new(this, 0);
        _voIdleTimer.Completed += SayAgain;
        _wayTimer = new(this, ReminderTime);
        _wayTimer.Completed += SayAgain;
        _cooldownWaitTimer = new(this, () => trotling.Transform.Position);
        _payoff = new(this, service.ShimmerEarned, service.RewardMinRadius, service.RewardMaxRadius);
        Begin(_payoff, _cooldownWaitTimer);
    }

    /// <summary>Where somebody stands now who has lost something.</summary>
    public TreasureHuntSpawnData? SpawnData { get; private set; }
    /// <summary>What they have lost, or had lost the last time.</summary>
    public TreasureHuntDataLoader Lost { get; private set; } = null!;

    private TreasureItemController Item => Lost.Item!;
    private MarkerTarget? SearchMarker => _treasureHuntService.AssetHelper.MarkerTargetSearch;

    // ---- Somebody has lost something ----

    protected override MarkerTarget? CreatePointer() => _treasureHuntService.AssetHelper.CreateMarkerTarget();

    protected override TreasureHuntNpcSpotHandler CreateSpot(TrotlingProxy trotling)
    {
        SpawnData = null;
        SpawnData = _treasureHuntService.GetAvailableSpawnData();
        _hidingPlace = _treasureHuntService.GetItemSpawnData(SpawnData);
        Lost = _treasureHuntService.GetAvailableItem() ?? Lost;
        var spot = _treasureHuntService.AssetHelper.CreateNPCSpot()
            ?? throw new ArgumentException("The Starting point Reference does not have TreasureHuntStartPoint script attached to the object.");
        spot.Transform.SetParent(Container?.Transform);
        spot.SetupHotspot(trotling.Object, _hotspotLocation, SnapToGround(SpawnData.TrotlingSpawnPosition), SpawnData.TrotlingSpawnRotation);
        (spot.ItemIcon, spot.ItemIntroVoiceover, spot.AssociatedItem) = (Lost.Icon, Lost.IntroVoiceover == null ? "" : Lost.IntroVoiceover.ResourceName, Item);
        Hide();
        return spot;
    }

    /// <summary>It can be seen before anybody asks for it, but not be taken.</summary>
    private void Hide()
    {
        Item.PutDown(Container?.Transform, SnapToGround(_hidingPlace.ItemSpawnPosition), _hidingPlace.ItemSpawnRotation);
        Item.SetEnable(IsVisible);
    }

    // ---- The search ----

    protected override void OnStarted()
    {
        Item.OnItemPickedUp += OnItemPickup;
        Item.MakeActivate(true);
        Pointer?.ChangeIcon(Lost.Icon, changeOffscreen: true, changeOnscreen: true);
        SetCharacterSubscription(true);
        if (SearchMarker is not { } marker) return;
        marker.Object.SetActive(true);
        if (Characters?.ActiveCharacter?.SceneObject is { } friend)
        {
            marker.Transform.SetParent(friend.Transform);
            marker.Transform.LocalPosition = _searchMarkerOffset;
        }
        marker.IsMarkersActive = true;
    }

    public override void StartActivity()
    {
        Shimmer?.RevealGroundShimmer(false);
        // What the documents say now; they may have come only lately.
        _payoff.ShimmerDropCount = _treasureHuntService.ShimmerEarned;
        _markerHintRevealTimer.Duration = _treasureHuntService.TimeBeforeMarkerHint;
        _markerHintRevealTimer.Start();
        _voIdleTimer.Duration = _treasureHuntService.IdleVoiceoverInterval;
        _voIdleTimer.Start();
        Audio?.PlayMusic(_treasureHuntService.AssetHelper.TreasureHuntMusicLoop, crossFade: true);
        Report.Begin();
    }

    public override void OnCharacterActivated(ICharactersService characters, ICharacter character)
    {
        if (SearchMarker is { } marker && character.SceneObject is { } friend) marker.Transform.SetParent(friend.Transform, keepWorld: false);
    }

    private void ShowHint(ITimer timer)
    {
        _treasureHuntService.AssetHelper.PlayVoiceOver(TreasureHuntVoiceOverConstants.VoiceOverHint);
        _voIdleTimer.Stop();
        PointAt(Item.Transform.Position);
        _wayTimer.Start();
    }

    private void SayAgain(ITimer timer)
    {
        if (Spot is { IsThanking: false }) SayWhatToDo();
    }

    /// <summary>A kind word, as long as no picture shows the way. The next one takes its time from here.</summary>
    public override void SayWhatToDo()
    {
        bool isShown = Pointer is { IsMarkersActive: true };
        _treasureHuntService.AssetHelper.PlayVoiceOver(isShown ? TreasureHuntVoiceOverConstants.VoiceOverHint : TreasureHuntVoiceOverConstants.VoiceOverIdle);
        (isShown ? _wayTimer : _voIdleTimer).Start();
    }

    private void OnItemPickup()
    {
        StopSearch();
        _treasureHuntService.AssetHelper.PlayVoiceOver(TreasureHuntVoiceOverConstants.VoiceOverPickup);
        Audio?.PlaySFX(_treasureHuntService.AssetHelper.ItemFoundSFX, isStageSFX: false);
        if (Spot is not { } spot) return;
        PointToQuestGiver();
        _wayTimer.Start();
        spot.SetVisuals(true, true);
        spot.IsActivityStarted = true;
    }

    private void StopSearch()
    {
        Item.OnItemPickedUp -= OnItemPickup;
        _markerHintRevealTimer.Stop();
        _voIdleTimer.Stop();
        _wayTimer.Stop();
        if (SearchMarker is not { } marker) return;
        marker.IsMarkersActive = false;
        marker.Transform.SetParent(Container?.Transform);                         // friends may outlive the place
        marker.Object.SetActive(false);
    }

    // ---- It is over ----

    /// <remarks>The thing may hang on a friend, or on the spot that goes.</remarks>
    protected override void RemoveQuestObjects()
    {
        StopSearch();
        Hide();
        if (Spot is null) Item.SetEnable(false);            // found: until it is lost again
    }

    public override void PlayPayoff() => _payoff.Activate();

    public override void EnterWaiting()
    {
        base.EnterWaiting();
        _cooldownWaitTimer.Duration = _treasureHuntService.CooldownDuration;
        _cooldownWaitTimer.Start();
    }

    public override void SetActivityVisibility(bool shown)
    {
        base.SetActivityVisibility(shown);
        Item.SetEnable(shown && Spot is not null);
    }

    public override void CleanupActivity()
    {
        base.CleanupActivity();
        _markerHintRevealTimer.Dispose();
        _voIdleTimer.Dispose();
        _wayTimer.Dispose();
        _cooldownWaitTimer.Dispose();
    }
}

public sealed class TreasureHuntPayoff(IActivityMission owner, int shimmerDropCount, float shimmerMinRadius, float shimmerMaxRadius)
    : ActivityPayoff(owner, shimmerDropCount, shimmerMinRadius, shimmerMaxRadius)
{
    public void Activate() => MissionEndPayoff();

    protected override void ActivityCompleteTelemetry() => Count(TelemetryService.TOTAL_TOKENS_TREASUREHUNT, TelemetryService.TOTAL_NB_TREASUREHUNT_COMPLETE);
}
