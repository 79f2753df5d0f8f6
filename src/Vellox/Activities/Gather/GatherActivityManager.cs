using Kestry.Characters;
using Kestry.Core;
using Kestry.Timing;
using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Trotlings.Proxies;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Activities.Gather;

/// <summary>A mission in which an NPC wants many items of one kind.</summary>
/// <remarks>
/// Without a time limit, the player has to find a certain number of items.
/// With a time limit, a single item is enough to complete the mission, but the reward depends on the number of items.
/// </remarks>
public sealed class GatherActivityManager : QuestMission<GatherNpcSpotHandler>
{
    private const string ClockLoopSFXId = "GatherClockLoop";
    private const float FlightDuration = 0.33f, SecondsToVanish = 0.9f;
    /// <summary>Seconds until the first reminder to pick up items, or to bring them back.</summary>
    /// <remarks>
    /// Reminders to pick up items are given only while the player character is idle. See
    /// <see cref="IdleReminderTimer"/>.
    /// </remarks>
    private const float ReminderTime = 10;
    /// <summary>Seconds left at which the narrator says "We're nearly done!".</summary>
    private const float NearlyDoneTime = 4;
    /// <summary>Seconds left from which on the player isn't reminded to pick up items.</summary>
    /// <remarks>The reminder takes up to 4 seconds, and would drown out "We're nearly done!".</remarks>
    private const float LastReminderTime = NearlyDoneTime + 4;

    private static readonly Vector3 s_clockOffset = new(0, 1, 0), s_hotspotLocation = new(0, 0, -12);

    private readonly IGatherService _gatherService;
    private readonly GatherItemController _item;
    private readonly Texture? _icon;
    private readonly GatherSpawnData _spawnData;
    private readonly GatherThemeData _themeData;
    private readonly List<Vector3> _itemSpawnPositions;
    private readonly List<GatherItemController> _spawnedItems = [];
    /// <summary>Items that appeared where the player character was already standing.</summary>
    /// <remarks>They are picked up as soon as the mission has started.</remarks>
    private readonly List<GatherItemController> _itemsTouchedEarly = [];
    private readonly GatherPayoff _payoff;
    private readonly StageTimer? _activityTimer;
    private readonly ReminderTimer _returnTimer;
    private readonly IdleReminderTimer _pickUpTimer;
    private bool _isGathering, _playedFourSecondVO, _playedThreeSecondClockSFX;
    /// <summary>
    /// Seconds until the player had reached the <see cref="Goal"/>. 0 if the time was up before that.
    /// </summary>
    private double _completionDuration;

    public GatherActivityManager(
        GatherItemDataLoader itemData,
        TrotlingProxy trotling,
        GatherSpawnData spawnData,
        GatherThemeData themeData)
        : base(
            nameof(GatherActivityManager),
            nameof(EventTelemetry.EventPropertyValue.gather_activity),
            trotling,
            CoreServices.Get<IGatherService>()?.Container)
    {
        var service = _gatherService = CoreServices.Get<IGatherService>()!;
        (_item, _icon, _spawnData, _themeData) = (itemData.Item!, itemData.Icon, spawnData, themeData);
        var positions = spawnData.ItemSpawnPositions;
        var chosen = service.GetRandomListIndices(themeData.NumberOfSpawnedItems, positions.Count);
        _itemSpawnPositions = [.. chosen.Select(i => positions[i])];
        if (themeData.IsTimed)
        {
            _activityTimer = new(this, themeData.TimeDuration);
            _activityTimer.Updated += OnActivityTimerUpdated;
            _activityTimer.Completed += OnActivityTimerCompleted;
        }
        _returnTimer = new(this, ReminderTime);
        _returnTimer.Completed += RemindToReturn;
        _pickUpTimer = new(this, ReminderTime);
        _pickUpTimer.Completed += _ => SayWhatToDo();
        _payoff = new(this, service.ShimmerEarned, service.RewardMinRadius, service.RewardMaxRadius);
        Begin(_payoff, cooldown: null);
    }

    /// <summary>The search ends when this number of items has been found.</summary>
    /// <remarks>Never more than the number of items in the stage.</remarks>
    public int Goal =>
        Math.Min(_themeData.IsTimed ? int.MaxValue : _themeData.MinimumCollectedItems, _itemSpawnPositions.Count);
    public int CollectedCount { get; private set; }
    public GatherThemeData ThemeData => _themeData;

    public GatherUI? GatherUI => Assets.GatherUI;
    /// <summary>The clock above the player character.</summary>
    public MarkerTarget? PlayerTimerMarkerTarget => _themeData.IsTimed ? Assets.PlayerTimerMarkerTarget : null;
    public GatherTimerOnScreenMarker? PlayerTimerMarker =>
        PlayerTimerMarkerTarget?.OnMarker as GatherTimerOnScreenMarker;

    private GatherAssetHelper Assets => _gatherService.AssetHelper;

    // ---- Quest giver ----

    protected override MarkerTarget? CreatePointer() => Assets.CreateMarkerTarget();

    protected override GatherNpcSpotHandler CreateSpot(TrotlingProxy trotling)
    {
        var spot = Assets.CreateNPCSpot()
            ?? throw new ArgumentException("The Starting point Reference does not have GatherNpcSpotHandler script attached to the object.");
        spot.Transform.SetParent(Container?.Transform);
        var position = SnapToGround(_spawnData.TrotlingSpawnPosition);
        spot.SetupHotspot(trotling.Object, s_hotspotLocation, position, _spawnData.TrotlingSpawnRotation);
        spot.ItemIcon = _icon;
        spot.AssociatedItem = _item;
        spot.ThemeData = _themeData;
        spot.ActivityManager = this;
        spot.OnIntroPrepared += SetupGatherUI;
        return spot;
    }

    private void SetupGatherUI()
    {
        CollectedCount = 0;
        if (GatherUI is not { } counter) return;
        counter.CanShowUI = true;
        if (_themeData.IsTimed) counter.SetupTimedUI();
        else counter.SetToDefaultUI(Goal);
        counter.ChangeIcon(_icon);
    }

    // ---- Start ----

    protected override void OnStarted()
    {
        Pointer?.ChangeIcon(_icon, changeOffscreen: true, changeOnscreen: true);
        foreach (var position in _itemSpawnPositions)
        {
            var item = Objects.Copy(_item, SnapToGround(position), Quaternion.Identity, Container?.Transform);
            item.OnItemPickedUp += OnItemPickedUp;
            _spawnedItems.Add(item);
        }
        AttachClockTo(Characters?.ActiveCharacter);
        SetCharacterSubscription(true);
    }

    private void AttachClockTo(ICharacter? character)
    {
        if (PlayerTimerMarkerTarget is not { } clock || character?.SceneObject is not { } sceneObject) return;
        clock.Transform.SetParent(sceneObject.Transform);
        clock.Transform.LocalPosition = s_clockOffset;
    }

    public override void StartActivity()
    {
        Shimmer?.RevealGroundShimmer(false);
        Audio?.PlayMusic(Assets.GatheringMusicLoop, crossFade: true);
        Report.Begin();
        _completionDuration = 0;
        _isGathering = true;
        if (_activityTimer is { } timer)
        {
            (_playedFourSecondVO, _playedThreeSecondClockSFX) = (false, false);
            Audio?.PlaySFX(Assets.ClockAppearsSFX, isStageSFX: false);
            Audio?.PlayLoopingSFX(ClockLoopSFXId, null, Assets.ClockLoopSFX, null, 1, fadeIn: true);
            VoiceoverManager.Instance.Play(Assets.GatherStartVoiceover);
            PlayerTimerMarkerTarget?.IsMarkersActive = true;
            PlayerTimerMarker?.UpdateTimer(_themeData.TimeDuration);
            PlayerTimerMarker?.PlayPoofOnEnabled();
            timer.Start();
        }
        PointAtNearest();
        _pickUpTimer.Start();
        foreach (var item in _itemsTouchedEarly.ToArray()) OnItemPickedUp(item);
        _itemsTouchedEarly.Clear();
        if (_itemSpawnPositions.Count == 0) Finish();       // no items, so there is nothing to search for
    }

    public override void OnCharacterActivated(ICharactersService characters, ICharacter character)
    {
        PlayerTimerMarker?.PlayPoofOnEnabled();
        AttachClockTo(character);
    }

    /// <summary>Points at the nearest item, and keeps pointing at it until the next item is picked up.</summary>
    private void PointAtNearest()
    {
        var from = Characters?.ActiveCharacter?.SceneObject?.Transform.Position ?? Vector3.Zero;
        if (_spawnedItems.MinBy(item => Vector3.DistanceSquared(item.Transform.Position, from)) is { } nearest)
            PointAbove(nearest.Body);
        else
            StopPointing();
    }

    // ---- Pickups ----

    private void OnItemPickedUp(GatherItemController item)
    {
        if (!_isGathering)
        {
            _itemsTouchedEarly.Add(item);
            return;
        }
        CollectedCount++;
        _spawnedItems.Remove(item);
        FlyToCounter(item.Transform.Position, CollectedCount);
        Objects.Destroy(item.Object, SecondsToVanish);      // after its animation
        Audio?.PlaySFX(Assets.ItemFoundSFX, isStageSFX: false);
        if (CollectedCount < Goal) PointAtNearest();
        else Finish();
    }

    public override void SayWhatToDo() =>
        VoiceoverManager.Instance.Play(_isGathering ? Assets.GatherStartVoiceover : Assets.ReturnVoiceover);

    private void FlyToCounter(Vector3 from, int amount)
    {
        if (GatherUI is not { Icon: { } icon } counter) return;
        var flyingIcon = Objects.Copy(icon, icon.Transform.Parent);
        flyingIcon.Enabled = true;
        flyingIcon.Transform.LocalPosition = ScreenVisibility.ToUIPosition(from, icon.Transform.Parent!);
        flyingIcon.Transform.MoveLocalTo(counter.GetPicturePosition(amount), FlightDuration).OnComplete(() =>
        {
            Objects.Destroy(flyingIcon.Object);
            counter.SetCurrentAmount(amount, shouldAnimate: true);
        });
    }

    // ---- Enough items, or time is up ----

    private void Finish()
    {
        _isGathering = false;
        VoiceoverManager.Instance.Play(Assets.CompletionVoiceover);
        _completionDuration = Report.SecondsPassed;
        _activityTimer?.Stop();
        StopClockLoop();
        ClearAllItems();
        AwaitReturn();
        EndClock();
    }

    private void AwaitReturn()
    {
        PointToQuestGiver();
        _returnTimer.Start();
    }

    private void RemindToReturn(ITimer timer)
    {
        if (Spot is { IsThanking: false }) SayWhatToDo();
    }

    private void OnActivityTimerUpdated(ITimer timer)
    {
        if (timer.TimeRemaining <= LastReminderTime) _pickUpTimer.Stop();
        if (timer.TimeRemaining <= NearlyDoneTime && !_playedFourSecondVO)
        {
            _playedFourSecondVO = true;
            // It says that the player is nearly done, which is wrong as long as no item has been found.
            if (CollectedCount > 0) VoiceoverManager.Instance.Play(_themeData.FourSecondLeftVoiceover);
        }
        if (timer.TimeRemaining <= 3 && !_playedThreeSecondClockSFX)
        {
            _playedThreeSecondClockSFX = true;
            StopClockLoop();
            Audio?.PlaySFX(Assets.ThreeSecondLeftSFX, isStageSFX: false);
        }
        PlayerTimerMarker?.UpdateTimer(timer.TimeRemaining);
    }

    private void OnActivityTimerCompleted(ITimer timer)
    {
        _isGathering = false;
        ClearAllItems();
        Audio?.PlaySFX(Assets.OutofTimeSFX, isStageSFX: false);
        if (CollectedCount > 0)
        {
            VoiceoverManager.Instance.Play(Assets.ReturnVoiceover);
            AwaitReturn();
        }
        else
        {
            StopPointing();
            Close(nameof(EventTelemetry.EventPropertyValue.out_of_time));
            VoiceoverManager.Instance.Play(Assets.NotEnoughVoiceover);
        }
        EndClock();
    }

    /// <summary>
    /// Plays the last animation of the clock. After that, the player can take the items to the NPC or, without any
    /// items, start the mission again.
    /// </summary>
    private void EndClock()
    {
        var marker = PlayerTimerMarker;
        bool? isPlaying = marker?.EndTimer(CollectedCount, Goal, Assets.ClockOutSFX, OnTimerMarkerSequenceCompleted);
        if (isPlaying != true) OnTimerMarkerSequenceCompleted();
    }

    private void OnTimerMarkerSequenceCompleted()
    {
        if (!IsActive) return;                              // the mission was aborted during the animation
        HideClock();
        if (CollectedCount == 0 && _itemSpawnPositions.Count > 0)
        {
            Reset();
            return;
        }
        Spot?.SetVisuals(true, true);
        Spot?.IsActivityStarted = true;
    }

    private void HideClock()
    {
        if (PlayerTimerMarkerTarget is not { } clock) return;
        clock.IsMarkersActive = false;
        // Detaches the clock from the character, which can exist longer than the stage.
        clock.Transform.SetParent(Container?.Transform);
    }

    private void StopClockLoop()
    {
        if (_themeData.IsTimed) Audio?.StopLoopingSFX(ClockLoopSFXId, fadeOut: false);
    }

    private void ClearAllItems()
    {
        _pickUpTimer.Stop();
        foreach (var item in _spawnedItems) Objects.Destroy(item.Object);
        _spawnedItems.Clear();
        _itemsTouchedEarly.Clear();
    }

    protected override void RemoveQuestObjects()
    {
        _isGathering = false;
        _activityTimer?.Reset();
        _returnTimer.Stop();
        StopClockLoop();
        ClearAllItems();
        HideClock();
        if (GatherUI is not { } counter) return;
        counter.CanShowUI = false;
        counter.Hide();
    }

    // ---- Reward and telemetry ----

    public override void PlayPayoff() => _payoff.Activate(CalculateShimmerReward());

    /// <summary>
    /// Returns how many shimmers the mission grants. 0 stands for the default amount, which is used for all missions
    /// without a time limit.
    /// </summary>
    private int CalculateShimmerReward()
    {
        if (!_themeData.IsTimed) return 0;
        return _themeData.TierOf(CollectedCount) switch
        {
            1 => _gatherService.ShimmerTier1,
            2 => _gatherService.ShimmerTier2,
            _ => _gatherService.ShimmerTier3
        };
    }

    protected override MissionResult? Close(string exitPoint)
    {
        if (base.Close(exitPoint) is not { } result) return null;
        bool isTimed = _themeData.IsTimed;
        int timeGiven = isTimed ? (int)_themeData.TimeDuration : 0;
        bool isCompletedInTime = isTimed && _completionDuration > 0;
        int timeLeft = isCompletedInTime ? Math.Max(0, timeGiven - (int)_completionDuration) : 0;
        EventTelemetry.CloseGatherActivity(
            "gather_" + _themeData.ItemKey.ToLowerInvariant(),
            result.Character,
            result.Duration,
            result.ExitPoint,
            isTimed,
            timeGiven,
            timeLeft,
            isTimed ? _themeData.NumberOfSpawnedItems : _themeData.MinimumCollectedItems,
            CollectedCount,
            result.Reward,
            result.Stage);
        return result;
    }

    public override void CleanupActivity()
    {
        base.CleanupActivity();
        _activityTimer?.Dispose();
        _returnTimer.Dispose();
        _pickUpTimer.Dispose();
    }
}

public sealed class GatherPayoff(
    IActivityMission owner, int shimmerDropCount, float shimmerMinRadius, float shimmerMaxRadius)
    : ActivityPayoff(owner, shimmerDropCount, shimmerMinRadius, shimmerMaxRadius)
{
    /// <param name="shimmerDropCount">Amount of shimmer. 0 for the default amount.</param>
    public void Activate(int shimmerDropCount)
    {
        if (shimmerDropCount > 0) ShimmerDropCount = shimmerDropCount;
        MissionEndPayoff();
    }

    protected override void ActivityCompleteTelemetry() =>
        Count(TelemetryService.TOTAL_TOKENS_GATHER, TelemetryService.TOTAL_NB_GATHER_COMPLETE);
}
