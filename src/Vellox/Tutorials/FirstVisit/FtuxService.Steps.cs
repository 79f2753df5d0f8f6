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

/// <summary>From the film to the first gift. A step that lacks what it needs ends itself, and the lesson goes on.</summary>
public sealed partial class FtuxService
{
    /// <summary>All of the trail has been on its way since the town was entered.</summary>
    private const float SecondsToTrail = 10;
    private const float SecondsToFirstGift = 4, RiseHeight = 0.5f, PathDamping = 2;

    private readonly List<IToken> _loadedTokens = [];
    private FtuxNavigatableProp? _navigatableProp;
    private HintVisuals? _shimmerHint;
    private ShimmerStepCameraTarget? _shimmerStepCameraTarget;
    private TansySkillActivityManager? _tansySkill;
    private SequenceHandler? _pathIntro;
    private AutoTimer? _dampenTimer;
    private int _shimmerToLoad;

    private static void EndForLackOf(string thing, EventWrapper trigger)
    {
        Log.Error($"the first visit has no {thing}; it goes on without");
        trigger.Invoke();
    }

    // ---- A film ----

    private void EnterCinematicStep()
    {
        if (_cinematicHandle?.Result is not { } film || film.InChildren<Director>(inactive: true) is not { } director)
        {
            EndForLackOf("film", _cinematicStepEndTrigger);
            return;
        }
        film.SetActive(true);
        if (film.InChildren<VirtualCamera>(inactive: true) is { } camera && CoreServices.Get<ICameraService>() is { IsBrainNull: false } cameras)
        {
            if (GetActiveCharacter() is { } friend) cameras.InstantJumpCameraForCharacter(friend);         // or the picture would still go to her
            cameras.SetZonesCanGrabControl(false);
            cameras.SwitchTo(camera);
            cameras.CancelCameraBlends();
        }
        director.Stopped += OnCinematicCompleted;
        // Under a loading screen its first seconds would be lost.
        if (CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true } screens) screens.LoadingScreenHidden += OnTownSeen;
        else director.Play();
    }

    private void OnTownSeen(ILoadingScreensService screens, ILoadingScreen? screen)
    {
        screens.LoadingScreenHidden -= OnTownSeen;
        _cinematicHandle?.Result?.InChildren<Director>()?.Play();
    }

    private void OnCinematicCompleted(Director director)
    {
        director.Stopped -= OnCinematicCompleted;
        if (GetActiveCharacter() is { } friend) AttachProbes(friend.SceneObject!.Transform);
        RestoreCamera();
        _cinematicHandle?.Release();
        _cinematicStepEndTrigger.Invoke();
    }

    // ---- The first step ----

    private void EnterTansyStep()
    {
        _navigatableProp = Find(Data?.NavigationHintTag)?.Get<FtuxNavigatableProp>();
        if (_navigatableProp == null)
        {
            CharacterUtilities.SetCharacterControlsLocked(false, this, stopCharacter: true);
            EndForLackOf("mat to walk to", _tansyStepEndTrigger);
            return;
        }
        Say(Data!.LearnTap);
        Remind(Data.LearnTap, Data.LearnTapFrequency);
        _navigatableProp.ActivateVisuals();
        ShowWithFriend(_navigatableProp.Transform);
        _navigatableProp.PropHotspotEntered += OnNavigatablePropReached;
        _navigatableProp.TouchBegan += OnNavigatablePropTapped;
    }

    /// <summary>In the middle, and no bandstand before it.</summary>
    private void ShowWithFriend(Transform goal)
    {
        if (GetActiveCharacter() is not { } friend || Find(FtuxTags.FtuxPathStepGroupTarget) is not { } both || both.Get<TargetGroup>() is not { } group) return;
        group.Members = [(friend.SceneObject!.Transform, 1, 0.5f), (goal, 2, 1)];
        SwitchCameraTarget(both, FtuxTags.FtuxShimmerStepTag);
    }

    private void OnNavigatablePropTapped(Prop prop)
    {
        prop.TouchBegan -= OnNavigatablePropTapped;
        _idleTimer.Stop();
    }

    private void OnNavigatablePropReached(NavigatableHotspotProp prop)
    {
        prop.PropHotspotEntered -= OnNavigatablePropReached;
        prop.Enabled = false;                               // from now on a tap there is one on the ground
        CharacterUtilities.SetCharacterControlsLocked(false, this, stopCharacter: true);
        _tansyStepEndTrigger.Invoke();
        _telemetry.OnFtuxStepCompleted(EventTelemetry.EventPropertyValue.move_tansy);
    }

    // ---- The first shimmer ----

    private void EnterShimmerStep()
    {
        if (Data is not { NumShimmer: > 0, ShimmerPath: { } path } data || CoreServices.Get<ITokensService>() is not { } tokens)
        {
            RestoreCamera();
            EndForLackOf("shimmer", _shimmerStepEndTrigger);
            return;
        }
        _shimmerToLoad = data.NumShimmer;
        var container = Find(data.ShimmerContainerTag)?.Transform;
        for (int i = 0; i < data.NumShimmer; i++)
            tokens.GetTokenAsync("Shimmer", path.GetPoint(i / (float)data.NumShimmer).Position, Quaternion.Identity, container, OnShimmerLoaded, skipPlaceOnNavMesh: false, OnShimmerMissed);

        if (GetActiveCharacter() is { } friend && data.ShimmerStepCameraTargetPrefab != null)
        {
            _shimmerStepCameraTarget = Objects.Copy(data.ShimmerStepCameraTargetPrefab, friend.SceneObject!.Transform.Position, Quaternion.Identity);
            SwitchCameraTarget(_shimmerStepCameraTarget.Object, FtuxTags.FtuxShimmerStepTag);
        }
        _shimmerMeter?.Show();
        Say(data.LearnShimmer);
        Remind(data.LearnShimmerReminder, data.LearnShimmerReminderFrequency);
        _shimmerHint = Find(data.ShimmerHintTag)?.Get<HintVisuals>();
        _shimmerHintTimer.Duration = data.ShimmerHintRevealDelay;
        _shimmerHintTimer.Start();
    }

    private void OnShimmerLoaded(IToken token)
    {
        token.CollectionStarted += OnShimmerCollected;
        _loadedTokens.Add(token);
        if (--_shimmerToLoad == 0) LetShimmerRise();
    }

    private void OnShimmerMissed()
    {
        if (--_shimmerToLoad > 0) return;
        if (_loadedTokens.Count > 0) LetShimmerRise();
        else EndShimmerStep();
    }

    private void LetShimmerRise()
    {
        _loadedTokens[^1].CollectionEnded += OnShimmerStepEndTriggered;
        var rise = new Sequence();
        float seconds = Data!.ShimmerRiseDuration;
        for (int i = 0; i < _loadedTokens.Count; i++)
        {
            if (_loadedTokens[i].SceneObject?.Transform is not { } place) continue;
            place.Position -= new Vector3(0, RiseHeight, 0);
            rise.Insert(i * seconds, place.MoveBy(new(0, RiseHeight, 0), seconds));
        }
    }

    private void OnShimmerCollected(IToken token)
    {
        token.CollectionStarted -= OnShimmerCollected;
        _loadedTokens.Remove(token);
        _idleTimer.Start();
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

    /// <summary>Whoever has the last one has them all: those that were passed by count, too.</summary>
    private void OnShimmerStepEndTriggered(IToken token)
    {
        token.CollectionEnded -= OnShimmerStepEndTriggered;
        if (_loadedTokens.Count > 0 && CoreServices.Get<IRewardsService>()?.GetCounter(Shimmer.CounterID) is { } counter) counter.Value += _loadedTokens.Count;
        EndShimmerStep();
        _telemetry.OnFtuxStepCompleted(EventTelemetry.EventPropertyValue.pickup_shimmer);
    }

    private void EndShimmerStep()
    {
        foreach (var left in _loadedTokens)
            if (left.SceneObject is { } there) Objects.Destroy(there);
        _loadedTokens.Clear();
        _idleTimer.Stop();
        _shimmerHintTimer.Stop();
        Objects.Destroy(_shimmerHint?.Object);
        RestoreCamera();                                    // with the target it follows
        Objects.Destroy(_shimmerStepCameraTarget?.Object);
        _shimmerStepEndTrigger.Invoke();
    }

    // ---- The first trail ----

    private void EnterPathStep()
    {
        if (IsAdventureFtuxCompleted) return;
        _shimmerMeter?.Hide();
        _tansySkill = Activities?.GetActivity(TansySkillActivityManager.ActivityID) as TansySkillActivityManager;
        if (_tansySkill is null)
        {
            EndForLackOf("trail", _pathStepEndTrigger);
            return;
        }
        _tansySkill.ActivityCompleted += OnTansySkillCompleted;
        _tansySkill.StartPointActivated += OnTansySkillStartPointActivated;
        _trailTimer.Start();
        Say(Data?.HotspotReminder);
        Remind(Data?.HotspotReminder, Data?.HotspotReminderFrequency ?? 0);
        _tansySkill.EnableActivity();                       // the last shimmer may have led to whoever waits: then nobody has to be sent there
    }

    /// <summary>Or the child would look for somebody who does not come.</summary>
    private void OnTrailTimerExpired(ITimer timer)
    {
        if (_tansySkill!.CurrentStartPoint is not null) return;
        ForgetTrail();
        _idleTimer.Stop();
        EndForLackOf("trail", _pathStepEndTrigger);
    }

    /// <summary>Somebody tells a story; then the camera follows the trail.</summary>
    private void OnTansySkillStartPointActivated(IActivityMission mission)
    {
        _tansySkill!.StartPointActivated -= OnTansySkillStartPointActivated;
        _trailTimer.Stop();
        _idleTimer.Stop();
        _telemetry.OnFtuxStepCompleted(EventTelemetry.EventPropertyValue.start_trotlingskill);
        _pathIntro = _tansySkill.CurrentStartPoint?.Sequence;
        if (_pathIntro is { Sequence.IsRunning: true }) _pathIntro.SequenceCompleted += OnPathIntroSequenceCompleted;
        else FollowTrail();                                 // the story is mostly shorter than the pause after which the trail shows
    }

    private void OnPathIntroSequenceCompleted()
    {
        _pathIntro!.SequenceCompleted -= OnPathIntroSequenceCompleted;
        FollowTrail();
    }

    private void FollowTrail()
    {
        if (IsAdventureFtuxCompleted || Find(FtuxTags.FtuxPathStepGroupTarget) is not { } target) return;
        if (GetActiveCharacter() is { } friend && Find(TansySkillTags.TansySkillPathFollowingObject) is { } ahead && target.Get<TargetGroup>() is { } group)
        {
            target.Transform.Position = ahead.Transform.Position;
            group.Members = [(friend.SceneObject!.Transform, 1, 0.5f), (ahead.Transform, 3, 3)];
        }
        var camera = SwitchCameraTarget(target, FtuxTags.FtuxPathStepTag);
        _dampenTimer = new(this, 1);
        _dampenTimer.Completed += _ =>
        {
            if (camera is { Framing: { } framing }) framing.DampingX = framing.DampingY = framing.DampingZ = PathDamping;
        };
        _dampenTimer.Start();
    }

    private void OnTansySkillCompleted()
    {
        _tansySkill!.ActivityCompleted -= OnTansySkillCompleted;
        _tansySkill.SetActivityVisibility(false);           // the town's own trail comes with the town
        _componentLocator.GetNearest<VirtualCamera>(FtuxTags.FtuxPathStepTag, Vector3.Zero)?.Follow = null;
        CharacterUtilities.SetCharacterControlsLocked(true, this, stopCharacter: true);
        _pathStepEndTrigger.Invoke();
    }

    // ---- The first gift ----

    private void EnterPayoffStep()
    {
        if (IsAdventureFtuxCompleted) return;
        if (CoreServices.Get<IShimmerPayoffService>() is not { } payoffs)
        {
            EndForLackOf("gift", _payoffStepEndTrigger);
            return;
        }
        if (_shimmerMeter is { } meter)
        {
            SetUIRegistration(true, [meter]);               // the gift comes out of it
            meter.Show();
            meter.Hidden += OnMeterHiddenForShimmerPayoff;
        }
        payoffs.PayoffStarted += OnPayoffStarted;
        payoffs.PayoffCompleted += OnPayoffCompleted;
        _payoffTimer.Start();
    }

    /// <summary>Once all shimmer is in the bar, it has to be enough: nobody could get more.</summary>
    private void OnPayoffTimerExpired(ITimer timer)
    {
        if (CoreServices.Get<IRewardsService>() is not { HasEarnedRewards: false } rewards || rewards.GetCounter(Shimmer.CounterID) is not { Threshold: > 0 } counter) return;
        var flying = new List<SceneObject>();
        ShimmerTags.Shimmer.GetElements(flying, static shimmer => shimmer.ActiveInHierarchy && shimmer.Get<TokenAutoCollector>() is { Enabled: true });
        if (flying.Count > 0) timer.Start();
        else counter.Value = Math.Max(counter.Value, counter.Threshold);
    }

    private void OnPayoffStarted(IShimmerPayoffService payoffs)
    {
        payoffs.PayoffStarted -= OnPayoffStarted;
        _payoffTimer.Stop();
        Say(Data?.FirstGift);
    }

    /// <summary>It is in the child's hands, and nobody shall bring the bar back yet.</summary>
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

    private void ForgetTrail()
    {
        if (_tansySkill is not { } trail) return;
        trail.ActivityCompleted -= OnTansySkillCompleted;
        trail.StartPointActivated -= OnTansySkillStartPointActivated;
    }

    private void ForgetSteps()
    {
        CoreServices.Get<ILoadingScreensService>()?.LoadingScreenHidden -= OnTownSeen;
        _dampenTimer?.Dispose();
        ForgetTrail();
        if (CoreServices.Get<IShimmerPayoffService>() is not { } payoffs) return;
        payoffs.PayoffStarted -= OnPayoffStarted;
        payoffs.PayoffCompleted -= OnPayoffCompleted;
    }
}
