using Kestry.Cameras;
using Kestry.Core;
using Kestry.LoadingScreens;
using Kestry.Rewards;
using Kestry.Timing;
using Kestry.UI;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Events;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Ftux;

/// <summary>The steps from the cutscene to the first gift.</summary>
/// <remarks>If something that a step needs is missing, the step is skipped.</remarks>
public sealed partial class FtuxService
{
    /// <summary>
    /// Seconds until the trail is skipped if its NPC has not appeared. The trail has been loading since the player
    /// entered the town, so it is normally ready by then.
    /// </summary>
    private const float TrailTimeout = 10;
    private const float GiftCheckDelay = 4, RiseHeight = 0.5f, PathDamping = 2;

    private readonly List<IToken> _loadedTokens = [];
    private FtuxNavigatableProp? _navigatableProp;
    private HintVisuals? _shimmerHint;
    private ShimmerStepCameraTarget? _shimmerStepCameraTarget;
    private TansySkillActivityManager? _tansySkill;
    private SequenceHandler? _pathIntro;
    private AutoTimer? _dampenTimer;
    private int _shimmerToLoad;

    private static void SkipStep(string missing, EventWrapper trigger)
    {
        Log.Error($"First-visit tutorial: step skipped because there is no {missing}");
        trigger.Invoke();
    }

    // ---- Cutscene ----

    private void EnterCinematicStep()
    {
        var cutscene = _cinematicHandle?.Result;
        if (cutscene?.InChildren<Director>(inactive: true) is not { } director)
        {
            SkipStep("cutscene", _cinematicStepEndTrigger);
            return;
        }
        cutscene.SetActive(true);
        var camera = cutscene.InChildren<VirtualCamera>(inactive: true);
        if (camera is not null && CoreServices.Get<ICameraService>() is { IsBrainNull: false } cameras)
        {
            // Without this jump, the camera could still be moving to the character.
            if (GetActiveCharacter() is { } character) cameras.InstantJumpCameraForCharacter(character);
            cameras.SetZonesCanGrabControl(false);
            cameras.SwitchTo(camera);
            cameras.CancelCameraBlends();
        }
        director.Stopped += OnCinematicCompleted;
        // Wait until the loading screen is hidden. Otherwise, it would cover the first seconds of the cutscene.
        if (CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true } screens)
            screens.LoadingScreenHidden += OnLoadingScreenHidden;
        else
            director.Play();
    }

    private void OnLoadingScreenHidden(ILoadingScreensService screens, ILoadingScreen? screen)
    {
        screens.LoadingScreenHidden -= OnLoadingScreenHidden;
        _cinematicHandle?.Result?.InChildren<Director>()?.Play();
    }

    private void OnCinematicCompleted(Director director)
    {
        director.Stopped -= OnCinematicCompleted;
        if (GetActiveCharacter() is { } character) AttachProbes(character.SceneObject!.Transform);
        RestoreCamera();
        _cinematicHandle?.Release();
        _cinematicStepEndTrigger.Invoke();
    }

    // ---- Walking to the mat ----

    private void EnterTansyStep()
    {
        _navigatableProp = Find(Data?.NavigationHintTag)?.Get<FtuxNavigatableProp>();
        if (_navigatableProp == null)
        {
            CharacterUtilities.SetCharacterControlsLocked(false, this, stopCharacter: true);
            SkipStep("mat to walk to", _tansyStepEndTrigger);
            return;
        }
        Say(Data!.LearnTap);
        Remind(Data.LearnTap, Data.LearnTapFrequency);
        _navigatableProp.ActivateVisuals();
        ShowWithCharacter(_navigatableProp.Transform);
        _navigatableProp.PropHotspotEntered += OnNavigatablePropReached;
        _navigatableProp.TouchBegan += OnNavigatablePropTapped;
    }

    /// <summary>Shows the goal and the character together in the middle of the screen.</summary>
    /// <remarks>In the usual view, the bandstand would hide them.</remarks>
    private void ShowWithCharacter(Transform goal)
    {
        if (GetActiveCharacter() is not { } character) return;
        if (Find(FtuxTags.FtuxPathStepGroupTarget) is not { } target) return;
        if (target.Get<TargetGroup>() is not { } group) return;
        group.Members = [(character.SceneObject!.Transform, 1, 0.5f), (goal, 1, 1)];
        SwitchCameraTarget(target, goal.Object.InChildren<VirtualCamera>());
    }

    private void OnNavigatablePropTapped(Prop prop)
    {
        prop.TouchBegan -= OnNavigatablePropTapped;
        _idleTimer.Stop();
    }

    private void OnNavigatablePropReached(NavigatableHotspotProp prop)
    {
        prop.PropHotspotEntered -= OnNavigatablePropReached;
        // The prop is a mat on the ground; taps on it now hit the ground below.
        prop.Enabled = false;
        CharacterUtilities.SetCharacterControlsLocked(false, this, stopCharacter: true);
        _tansyStepEndTrigger.Invoke();
        _telemetry.OnFtuxStepCompleted(EventTelemetry.EventPropertyValue.move_tansy);
    }

    // ---- Collecting shimmer ----

    private void EnterShimmerStep()
    {
        if (Data is not { NumShimmer: > 0, ShimmerPath: { } path } data
            || CoreServices.Get<ITokensService>() is not { } tokens)
        {
            RestoreCamera();
            SkipStep("shimmer", _shimmerStepEndTrigger);
            return;
        }
        _shimmerToLoad = data.NumShimmer;
        var container = Find(data.ShimmerContainerTag)?.Transform;
        for (int i = 0; i < data.NumShimmer; i++)
            tokens.GetTokenAsync(
                "Shimmer",
                path.GetPoint(i / (float)data.NumShimmer).Position,
                Quaternion.Identity,
                container,
                OnShimmerLoaded,
                skipPlaceOnNavMesh: false,
                OnShimmerFailed);

        if (GetActiveCharacter() is { } character && data.ShimmerStepCameraTargetPrefab != null)
        {
            var position = character.SceneObject!.Transform.Position;
            _shimmerStepCameraTarget = Objects.Copy(data.ShimmerStepCameraTargetPrefab, position, Quaternion.Identity);
            SwitchCameraTarget(_shimmerStepCameraTarget.Object, FtuxTags.FtuxShimmerStepTag);
        }
        _shimmerMeter?.Show();
        Say(data.LearnShimmer);
        Remind(data.LearnShimmer, data.LearnShimmerReminderFrequency);
        _shimmerHint = Find(data.ShimmerHintTag)?.Get<HintVisuals>();
        _shimmerHintTimer.Duration = data.ShimmerHintRevealDelay;
        _shimmerHintTimer.Start();
    }

    private void OnShimmerLoaded(IToken token)
    {
        token.CollectionStarted += OnShimmerCollected;
        _loadedTokens.Add(token);
        if (--_shimmerToLoad == 0) PlayRiseAnimation();
    }

    private void OnShimmerFailed()
    {
        if (--_shimmerToLoad > 0) return;
        if (_loadedTokens.Count > 0) PlayRiseAnimation();
        else EndShimmerStep();
    }

    private void PlayRiseAnimation()
    {
        _loadedTokens[^1].CollectionEnded += OnShimmerStepEndTriggered;
        var rise = new Sequence();
        float seconds = Data!.ShimmerRiseDuration;
        for (int i = 0; i < _loadedTokens.Count; i++)
        {
            if (_loadedTokens[i].SceneObject?.Transform is not { } transform) continue;
            transform.Position -= new Vector3(0, RiseHeight, 0);
            rise.Insert(i * seconds, transform.MoveBy(new(0, RiseHeight, 0), seconds));
        }
    }

    private void OnShimmerCollected(IToken token)
    {
        token.CollectionStarted -= OnShimmerCollected;
        _loadedTokens.Remove(token);
        Remind(Data?.LearnShimmerReminder, Data?.LearnShimmerReminderFrequency ?? 0);    // says "Keep going!"
        if (_shimmerHintTimer.IsCompleted && _shimmerHint != null)
        {
            _shimmerHint.FadeOutArrow();
            _shimmerHint.FadeOutHalo();
        }
        _shimmerHintTimer.Start();
    }

    private void OnShimmerTimerExpired(ITimer timer)
    {
        if (_shimmerHint == null) return;
        _navigatableProp?.Object.SetActive(false);
        _shimmerHint.Activate();
    }

    /// <summary>
    /// Called when the player has collected the last shimmer of the row. Shimmers that the player has missed on the way
    /// count as collected, and are removed.
    /// </summary>
    private void OnShimmerStepEndTriggered(IToken token)
    {
        token.CollectionEnded -= OnShimmerStepEndTriggered;
        var counter = CoreServices.Get<IRewardsService>()?.GetCounter(Shimmer.CounterID);
        if (_loadedTokens.Count > 0 && counter is not null) counter.Value += _loadedTokens.Count;
        EndShimmerStep();
        _telemetry.OnFtuxStepCompleted(EventTelemetry.EventPropertyValue.pickup_shimmer);
    }

    private void EndShimmerStep()
    {
        foreach (var token in _loadedTokens)
            if (token.SceneObject is { } remaining) Objects.Destroy(remaining);
        _loadedTokens.Clear();
        _idleTimer.Stop();
        _shimmerHintTimer.Stop();
        Objects.Destroy(_shimmerHint?.Object);
        // Has to run before the object that the camera follows is destroyed.
        RestoreCamera();
        Objects.Destroy(_shimmerStepCameraTarget?.Object);
        _shimmerStepEndTrigger.Invoke();
    }

    // ---- Following the trail ----

    private void EnterPathStep()
    {
        if (IsAdventureFtuxCompleted) return;
        _shimmerMeter?.Hide();
        _tansySkill = Activities?.GetActivity(TansySkillActivityManager.ActivityID) as TansySkillActivityManager;
        if (_tansySkill is null)
        {
            SkipStep("trail", _pathStepEndTrigger);
            return;
        }
        _tansySkill.ActivityCompleted += OnTansySkillCompleted;
        _tansySkill.StartPointActivated += OnTansySkillStartPointActivated;
        _trailTimer.Start();
        Say(Data?.HotspotReminder);
        Remind(Data?.HotspotReminder, Data?.HotspotReminderFrequency ?? 0);
        // Enable the trail last. If the character is already near the NPC, the mission starts immediately,
        // and has to stop the reminder that was started above.
        _tansySkill.EnableActivity();
    }

    /// <summary>Skips the trail if its NPC has not appeared in time.</summary>
    /// <remarks>Otherwise the player would search in vain.</remarks>
    private void OnTrailTimerExpired(ITimer timer)
    {
        if (_tansySkill!.CurrentStartPoint is not null) return;
        UnsubscribeFromTrail();
        _idleTimer.Stop();
        SkipStep("trail", _pathStepEndTrigger);
    }

    /// <summary>
    /// Called when the trail appears. If the NPC is still speaking, the camera only follows the trail after the
    /// introduction has ended.
    /// </summary>
    private void OnTansySkillStartPointActivated(IActivityMission mission)
    {
        _tansySkill!.StartPointActivated -= OnTansySkillStartPointActivated;
        _trailTimer.Stop();
        _idleTimer.Stop();
        _telemetry.OnFtuxStepCompleted(EventTelemetry.EventPropertyValue.start_trotlingskill);
        _pathIntro = _tansySkill.CurrentStartPoint?.Sequence;
        if (_pathIntro is { Sequence.IsRunning: true }) _pathIntro.SequenceCompleted += OnPathIntroSequenceCompleted;
        else FollowTrail();
    }

    private void OnPathIntroSequenceCompleted()
    {
        _pathIntro!.SequenceCompleted -= OnPathIntroSequenceCompleted;
        FollowTrail();
    }

    private void FollowTrail()
    {
        if (IsAdventureFtuxCompleted || Find(FtuxTags.FtuxPathStepGroupTarget) is not { } target) return;
        var ahead = Find(TansySkillTags.TansySkillPathFollowingObject);
        if (GetActiveCharacter() is { } character && ahead is not null && target.Get<TargetGroup>() is { } group)
        {
            target.Transform.Position = ahead.Transform.Position;
            group.Members = [(character.SceneObject!.Transform, 1, 0.5f), (ahead.Transform, 3, 3)];
        }
        var camera = SwitchCameraTarget(target, FtuxTags.FtuxPathStepTag);
        _dampenTimer = new(this, 1);
        _dampenTimer.Completed += _ => camera?.Framing?.SetDamping(PathDamping);
        _dampenTimer.Start();
    }

    private void OnTansySkillCompleted()
    {
        _tansySkill!.ActivityCompleted -= OnTansySkillCompleted;
        // Tansy's trail, a mission, stays hidden until the tutorial is complete. After that, the mission is available
        // in the town as usual.
        _tansySkill.SetActivityVisibility(false);
        _componentLocator.GetNearest<VirtualCamera>(FtuxTags.FtuxPathStepTag, Vector3.Zero)?.Follow = null;
        CharacterUtilities.SetCharacterControlsLocked(true, this, stopCharacter: true);
        _pathStepEndTrigger.Invoke();
    }

    // ---- First gift ----

    private void EnterPayoffStep()
    {
        if (IsAdventureFtuxCompleted) return;
        if (CoreServices.Get<IShimmerPayoffService>() is not { } payoffs)
        {
            SkipStep("gift", _payoffStepEndTrigger);
            return;
        }
        if (_shimmerMeter is { } meter)
        {
            // The shimmer bar has to be visible, because the gift comes out of it.
            SetUIRegistration(true, [meter]);
            meter.Show();
            meter.Hidden += OnMeterHiddenForShimmerPayoff;
        }
        payoffs.PayoffStarted += OnPayoffStarted;
        payoffs.PayoffCompleted += OnPayoffCompleted;
        _payoffTimer.Start();
    }

    /// <summary>
    /// Fills the shimmer bar if the player has collected all shimmer and the bar is still not full.
    /// Otherwise, the player would never get the first gift, because no more shimmer appears during the tutorial.
    /// </summary>
    private void OnPayoffTimerExpired(ITimer timer)
    {
        if (CoreServices.Get<IRewardsService>() is not { HasEarnedRewards: false } rewards) return;
        if (rewards.GetCounter(Shimmer.CounterID) is not { Threshold: > 0 } counter) return;
        var uncollected = new List<SceneObject>();
        ShimmerTags.Shimmer.GetElements(
            uncollected,
            static shimmer => shimmer.ActiveInHierarchy && shimmer.Get<TokenAutoCollector>() is { Enabled: true });
        if (uncollected.Count > 0) timer.Start();
        else counter.Value = Math.Max(counter.Value, counter.Threshold);
    }

    private void OnPayoffStarted(IShimmerPayoffService payoffs)
    {
        payoffs.PayoffStarted -= OnPayoffStarted;
        _payoffTimer.Stop();
        Say(Data?.FirstGift);
    }

    /// <summary>
    /// Called when the shimmer bar has been hidden to show the first gift. Unregisters the bar, so that other code does
    /// not show it again too early.
    /// </summary>
    private void OnMeterHiddenForShimmerPayoff(IHideable meter)
    {
        meter.Hidden -= OnMeterHiddenForShimmerPayoff;
        SetUIRegistration(false, [_shimmerMeter!]);
    }

    private void OnPayoffCompleted()
    {
        if (CoreServices.Get<IShimmerPayoffService>() is { } payoffs) payoffs.PayoffCompleted -= OnPayoffCompleted;
        _payoffStepEndTrigger.Invoke();
    }

    private void UnsubscribeFromTrail()
    {
        if (_tansySkill is not { } trail) return;
        trail.ActivityCompleted -= OnTansySkillCompleted;
        trail.StartPointActivated -= OnTansySkillStartPointActivated;
    }

    private void CleanUpSteps()
    {
        CoreServices.Get<ILoadingScreensService>()?.LoadingScreenHidden -= OnLoadingScreenHidden;
        _dampenTimer?.Dispose();
        UnsubscribeFromTrail();
        if (CoreServices.Get<IShimmerPayoffService>() is not { } payoffs) return;
        payoffs.PayoffStarted -= OnPayoffStarted;
        payoffs.PayoffCompleted -= OnPayoffCompleted;
    }
}
