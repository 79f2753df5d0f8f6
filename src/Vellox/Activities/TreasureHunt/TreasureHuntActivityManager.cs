using Kestry.Characters;
using Kestry.Core;
using Kestry.Timing;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Activities.TreasureHunt;

/// <summary>A mission in which an NPC has lost an item. The player searches for it and brings it back.</summary>
/// <remarks>
/// While the player searches, voiceovers give encouragement and, after a while, a hint. After the cooldown, the NPC
/// loses an item again, usually another one and at another position.
/// </remarks>
public sealed class TreasureHuntActivityManager : QuestMission<TreasureHuntNpcSpotHandler>
{
    /// <summary>
    /// Seconds for which the player character has to be idle before the first reminder, once a marker points to the
    /// item or to the NPC.
    /// </summary>
    /// <remarks>Before that, <see cref="_encouragementTimer"/> plays the reminders.</remarks>
    private const float ReminderTime = 10;

    // s_hotspotLocation could be any position, because everything visible there is moved to the NPC.
    private static readonly Vector3 s_searchMarkerOffset = new(0, 1.2f, 0), s_hotspotLocation = new(0, 0, -12);

    private readonly ITreasureHuntService _treasureHuntService;
    private readonly TreasureHuntPayoff _payoff;
    private readonly StageTimer _markerHintRevealTimer;
    private readonly ReminderTimer _encouragementTimer;
    /// <summary>
    /// Tells an idle player again what to do, while a marker points to the lost item or back to the NPC.
    /// </summary>
    private readonly IdleReminderTimer _markerReminderTimer;
    private readonly UnseenTimer _cooldownWaitTimer;
    private TreasureHuntItemSpawnData _itemSpawnData = null!;

    public TreasureHuntActivityManager(TrotlingProxy trotling)
        : base(
            nameof(TreasureHuntActivityManager),
            nameof(EventTelemetry.EventPropertyValue.treasure_hunt),
            trotling,
            CoreServices.Get<ITreasureHuntService>()?.Container)
    {
        var service = _treasureHuntService = CoreServices.Get<ITreasureHuntService>()!;
        _markerHintRevealTimer = new(this, 0);
        _markerHintRevealTimer.Completed += ShowHint;
        _encouragementTimer = new(this, 0);
        _encouragementTimer.Completed += _ => SayWhatToDo();    // restarts the timer, so the interval never changes
        _markerReminderTimer = new(this, ReminderTime);
        _markerReminderTimer.Completed += OnMarkerReminderTimerCompleted;
        _cooldownWaitTimer = new(this, () => trotling.Transform.Position);
        _payoff = new(this, service.ShimmerEarned, service.RewardMinRadius, service.RewardMaxRadius);
        Begin(_payoff, _cooldownWaitTimer);
    }

    /// <summary>Current position of the NPC.</summary>
    public TreasureHuntSpawnData? SpawnData { get; private set; }
    /// <summary>The item that the NPC has lost. Between two hunts, the item of the previous hunt.</summary>
    public TreasureHuntDataLoader LostItem { get; private set; } = null!;

    private TreasureItemController Item => LostItem.Item!;
    private bool IsMarkerShown => Pointer is { IsMarkersActive: true };
    private MarkerTarget? SearchMarker => _treasureHuntService.AssetHelper.MarkerTargetSearch;

    // ---- Quest giver ----

    protected override MarkerTarget? CreatePointer() => _treasureHuntService.AssetHelper.CreateMarkerTarget();

    protected override TreasureHuntNpcSpotHandler CreateSpot(TrotlingProxy trotling)
    {
        // Release the current position first. It then counts as free, and may be chosen again.
        SpawnData = null;
        SpawnData = _treasureHuntService.GetAvailableSpawnData();
        _itemSpawnData = _treasureHuntService.GetItemSpawnData(SpawnData);
        LostItem = _treasureHuntService.GetAvailableItem() ?? LostItem;
        var spot = _treasureHuntService.AssetHelper.CreateNPCSpot()
            ?? throw new ArgumentException("The Starting point Reference does not have TreasureHuntStartPoint script attached to the object.");
        spot.Transform.SetParent(Container?.Transform);
        var position = SnapToGround(SpawnData.TrotlingSpawnPosition);
        spot.SetupHotspot(trotling.Object, s_hotspotLocation, position, SpawnData.TrotlingSpawnRotation);
        spot.ItemIcon = LostItem.Icon;
        spot.ItemIntroVoiceover = LostItem.IntroVoiceover == null ? "" : LostItem.IntroVoiceover.ResourceName;
        spot.AssociatedItem = Item;
        PlaceItem();
        return spot;
    }

    /// <summary>Puts the item at its hiding place.</summary>
    /// <remarks>It is visible there before the hunt starts, but cannot be picked up yet.</remarks>
    private void PlaceItem()
    {
        var position = SnapToGround(_itemSpawnData.ItemSpawnPosition);
        Item.PutDown(Container?.Transform, position, _itemSpawnData.ItemSpawnRotation);
        Item.SetEnable(IsVisible);
    }

    // ---- Search ----

    protected override void OnStarted()
    {
        _treasureHuntService.SaveRequest(LostItem);
        Item.OnItemPickedUp += OnItemPickup;
        Item.MakeActivate(true);
        Pointer?.ChangeIcon(LostItem.Icon, changeOffscreen: true, changeOnscreen: true);
        SetCharacterSubscription(true);
        if (SearchMarker is not { } marker) return;
        marker.Object.SetActive(true);
        if (Characters?.ActiveCharacter?.SceneObject is { } character)
        {
            marker.Transform.SetParent(character.Transform);
            marker.Transform.LocalPosition = s_searchMarkerOffset;
        }
        marker.IsMarkersActive = true;
    }

    public override void StartActivity()
    {
        Shimmer?.RevealGroundShimmer(false);
        // The remote configuration may have changed since the last hunt.
        _payoff.ShimmerDropCount = _treasureHuntService.ShimmerEarned;
        _markerHintRevealTimer.Duration = _treasureHuntService.TimeBeforeMarkerHint;
        _markerHintRevealTimer.Start();
        _encouragementTimer.Duration = _treasureHuntService.IdleVoiceoverInterval;
        _encouragementTimer.Start();
        Audio?.PlayMusic(_treasureHuntService.AssetHelper.TreasureHuntMusicLoop, crossFade: true);
        // Begin the report again, so that the duration does not include the introduction.
        Report.Begin();
    }

    public override void OnCharacterActivated(ICharactersService characters, ICharacter character)
    {
        if (SearchMarker is { } marker && character.SceneObject is { } sceneObject)
            marker.Transform.SetParent(sceneObject.Transform, keepWorld: false);
    }

    private void ShowHint(ITimer timer)
    {
        _treasureHuntService.AssetHelper.PlayVoiceOver(TreasureHuntVoiceOverConstants.VoiceOverHint);
        _encouragementTimer.Stop();
        // The marker above the NPC has the same picture, but does not lead to the item.
        Spot?.SetVisuals(false, false);
        PointAbove(Item.Body);
        _markerReminderTimer.Start();
    }

    private void OnMarkerReminderTimerCompleted(ITimer timer)
    {
        if (Spot is { IsThanking: false }) PlayInstruction();
    }

    /// <summary>Plays an encouragement, or a hint if a marker points the way.</summary>
    /// <remarks>Restarts the timer for the next reminder.</remarks>
    public override void SayWhatToDo()
    {
        PlayInstruction();
        (IsMarkerShown ? _markerReminderTimer : _encouragementTimer).Start();
    }

    private void PlayInstruction()
    {
        const string hint = TreasureHuntVoiceOverConstants.VoiceOverHint;
        const string encouragement = TreasureHuntVoiceOverConstants.VoiceOverIdle;
        _treasureHuntService.AssetHelper.PlayVoiceOver(IsMarkerShown ? hint : encouragement);
    }

    private void OnItemPickup()
    {
        StopSearch();
        _treasureHuntService.AssetHelper.PlayVoiceOver(TreasureHuntVoiceOverConstants.VoiceOverPickup);
        Audio?.PlaySFX(_treasureHuntService.AssetHelper.ItemFoundSFX, isStageSFX: false);
        if (Spot is not { } spot) return;
        PointToQuestGiver();
        _markerReminderTimer.Start();
        spot.SetVisuals(true, true);
        spot.IsActivityStarted = true;
    }

    private void StopSearch()
    {
        Item.OnItemPickedUp -= OnItemPickup;
        _markerHintRevealTimer.Stop();
        _encouragementTimer.Stop();
        _markerReminderTimer.Stop();
        if (SearchMarker is not { } marker) return;
        marker.IsMarkersActive = false;
        // Detaches the marker from the character, which can exist longer than the stage.
        marker.Transform.SetParent(Container?.Transform);
        marker.Object.SetActive(false);
    }

    // ---- End ----

    /// <remarks>
    /// Puts the item back at its hiding place. Otherwise, it would stay attached to the player character, or would be
    /// destroyed together with the spot.
    /// </remarks>
    protected override void RemoveQuestObjects()
    {
        StopSearch();
        PlaceItem();
        // The NPC has got the item back, so hide it until an NPC loses it again.
        if (Spot is null) Item.SetEnable(false);
    }

    public override void PlayPayoff()
    {
        _treasureHuntService.SaveReturn();
        _payoff.Activate();
    }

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
        _encouragementTimer.Dispose();
        _markerReminderTimer.Dispose();
        _cooldownWaitTimer.Dispose();
    }
}

public sealed class TreasureHuntPayoff(
    IActivityMission owner, int shimmerDropCount, float shimmerMinRadius, float shimmerMaxRadius)
    : ActivityPayoff(owner, shimmerDropCount, shimmerMinRadius, shimmerMaxRadius)
{
    public void Activate() => MissionEndPayoff();

    protected override void ActivityCompleteTelemetry() =>
        Count(TelemetryService.TOTAL_TOKENS_TREASUREHUNT, TelemetryService.TOTAL_NB_TREASUREHUNT_COMPLETE);
}
