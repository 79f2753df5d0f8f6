using Kestry.Core;
using Kestry.Timing;
using Kestry.TouchInput;
using Kestry.UI;
using Kestry.Utilities;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Tokens;
using Kestry.Vellox.UI;
using Kestry.Voiceovers;
using static Kestry.Vellox.Telemetry.EventTelemetry;

namespace Kestry.Vellox.Minigames.Bubbles;

/// <summary>
/// Blows bubbles when the player character steps in front of it. Each time the player has popped a few bubbles,
/// shimmers fall out.
/// </summary>
/// <remarks>
/// When it has finished, the machine sleeps for a while. If it is touched during this time, it only releases a single
/// bubble.
/// </remarks>
public sealed class BubbleMakerMachine : Component, IActivityPassive, IApproachTarget
{
    public const string SFXKey = "BubbleMachine";
    /// <summary>Seconds until the machine can be started again after the player has left early.</summary>
    private const float CancelledCooldown = 3;
    /// <summary>Seconds until the player notices that all bubbles have burst.</summary>
    /// <remarks>Until then, taps are meant for bubbles, and must not lead the character away.</remarks>
    private const float ReactionTime = 1;

    [Authored] private BubbleMakerProximityHotspot? _machineHotspot = null;
    /// <summary>Template of a bubble. It must have a <see cref="BubbleDisk"/> component.</summary>
    [Authored] private SceneObject? _bubbleDisk = null;
    /// <summary>Parent of the bubbles.</summary>
    /// <remarks>New bubbles start at random distances to the left and right of this object.</remarks>
    [Authored] private Transform? _bubbleCollection = null;
    /// <summary>No bubble starts lower than the position of this object.</summary>
    [Authored] private Transform? _bubbleSpinner = null;
    /// <summary>The touchable part of the machine.</summary>
    [Authored] private TouchableProp? _toy = null;
    /// <summary>Visible while the machine is resting after the activity.</summary>
    [Authored] private SceneObject? _sleep = null;
    [Authored] private AudioClip? _bubbleMachineSFXStart = null;
    [Authored] private AudioClip? _bubbleMachineSFXLoop = null;
    [Authored] private AudioClip? _bubbleMachineSFXEnd = null;
    [Authored] private AudioClip?[] _bubblePopSFX = [];
    [Authored] private bool _hasSFXLimit = false;
    /// <summary>
    /// If <see cref="_hasSFXLimit"/> is true, no pop sound starts while more than this number of them are playing.
    /// </summary>
    [Authored] private int _bubblePopSFXLimit = 0;
    [Authored] private VoiceoverResource? _bubbleStartVoiceover = null;
    /// <summary>Played halfway through the activity.</summary>
    [Authored] private VoiceoverResource? _bubbleBarkVoiceover = null;
    /// <summary>Played if the player has popped a bubble.</summary>
    [Authored] private VoiceoverResource? _bubbleEndVoiceover = null;
    [Authored] private VirtualCamera? _virtualCamera = null;
    /// <summary>Template of the quit button, the only button on the screen while the activity runs.</summary>
    [Authored] private AssetReference? _quitHandlerReference = null;

    private IBubbleMakerService? _bubbleService;
    private BubbleMakerControls _controls = null!;
    private AutoTimer _activityTimer = null!, _bubbleBarkTimer = null!;
    private AutoTimer _bubbleSpawningTimer = null!, _cooldownTimer = null!;
    private VirtualCamera? _previousVirtualCamera;
    private Handle<SceneObject>? _quitHandler;
    private double _startTime;
    private int _bubblesUntilShimmer, _tokensCollected;
    private bool _wasPlayed, _isOwnMissionEnd, _isOpen;
    private bool _isTouchHandled;                           // true if the current touch has hit a bubble or the machine

    /// <summary>Also raised when the activity is cancelled.</summary>
    public event Action? ActivityCompleted;

    /// <summary>Has to be set before the machine wakes. The end of its cooldown is saved under this ID.</summary>
    public int BubbleMakerID { get; set; }
    public bool IsActive { get; set; }
    public bool IsEnabled => _bubbleService is { IsEnabled: true };
    public bool IsVisible { get; private set; } = true;
    public CharacterSelector? CharacterSelectorReference => CharacterSelector.Current;

    /// <summary>
    /// Where the player character walks when the machine is touched: the spot in front of it. Null while the machine
    /// can't be started.
    /// </summary>
    public Transform? Goal => _isOpen ? _machineHotspot!.Transform : null;

    private static IActivitiesService? Activities => CoreServices.Get<IActivitiesService>();
    private bool IsOtherMissionActive =>
        Activities is { IsMissionActive: true, ActiveMission: { } running } && !ReferenceEquals(running, this);

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        _controls = Get<BubbleMakerControls>() ?? Object.Add<BubbleMakerControls>();
        _activityTimer = NewTimer(_ => EndActivity(wasCancelled: false));
        _bubbleBarkTimer = NewTimer(_ => PlayVoiceover(_bubbleBarkVoiceover));
        _bubbleSpawningTimer = NewTimer(_ => LaunchBubbles());
        _cooldownTimer = NewTimer(_ => UpdateHotspot());
        // Ignore the rotation of the machine, so that the camera looks in the same direction as in the rest of the
        // stage. Otherwise, it might not show the fronts of the houses.
        if (_virtualCamera != null) _virtualCamera.Transform.Euler = _virtualCamera.Transform.Euler.WithY(0);
        if (_toy != null) _toy.TouchBegan += Hiccup;
        Activities?.AddActivity($"{nameof(BubbleMakerMachine)}{BubbleMakerID}", this);
        SetupWithService();
    }

    private AutoTimer NewTimer(Action<ITimer> completed)
    {
        var timer = new AutoTimer(this, 0);
        timer.Completed += completed;
        return timer;
    }

    /// <summary>Does nothing until the stage has registered its <see cref="IBubbleMakerService"/>.</summary>
    public void SetupWithService()
    {
        if (_bubbleService is not null || CoreServices.Get<IBubbleMakerService>() is not { } service) return;
        _bubbleService = service;
        _bubblesUntilShimmer = service.BubblesPerShimmerDrop;
    }

    /// <summary>Starts or continues the cooldown of the bubble machine.</summary>
    /// <remarks>
    /// The end of the cooldown is read from the save data, because the machine may have been unloaded in the meantime.
    /// </remarks>
    protected override void OnEnabled()
    {
        _isOwnMissionEnd = false;
        if (Activities is { } activities)
        {
            activities.MissionStarted += Close;
            activities.MissionEnded += OnMissionEnded;
            activities.MissionCancelled += CancelActivity;
        }
        if (_bubbleService is { SaveManagerAvailable: true } service)
            StartCooldown((float)(service.LoadReactivationTime(BubbleMakerID) - Clock.UtcNow).TotalSeconds);
        else
            UpdateHotspot();
    }

    protected override void OnDisabled()
    {
        CancelActivity();
        CleanupActivity();
    }

    public void CleanupActivity()
    {
        UnlockControls();
        if (Activities is not { } activities) return;
        activities.MissionStarted -= Close;
        activities.MissionEnded -= OnMissionEnded;
        activities.MissionCancelled -= CancelActivity;
    }

    private void UnlockControls() => CharacterUtilities.SetCharacterControlsLocked(false, this, stopCharacter: false);

    // ---- Availability ----

    public void EnableActivity() => SetEnabled(true);
    public void DisableActivity() => SetEnabled(false);

    public void SetActivityVisibility(bool shown)
    {
        IsVisible = shown;
        SetEnabled(shown);
        Object.SetActive(shown);
    }

    private void SetEnabled(bool isEnabled)
    {
        if (IsActive) return;
        _bubbleService?.IsEnabled = isEnabled;
        if (isEnabled) _cooldownTimer.Stop();
        else StopDemoBubbling();
        UpdateHotspot();
    }

    /// <summary>
    /// Ends the cooldown of this bubble machine early when a mission has ended. A player who has done something else in
    /// the meantime does not have to wait any longer.
    /// </summary>
    private void OnMissionEnded()
    {
        if (_isOwnMissionEnd) _isOwnMissionEnd = false;
        else _cooldownTimer.Stop();
        UpdateHotspot();
    }

    private void StartCooldown(float seconds)
    {
        _cooldownTimer.Stop();
        _cooldownTimer.Duration = seconds;
        if (seconds > 0) _cooldownTimer.Start();
        UpdateHotspot();
    }

    private void UpdateHotspot()
    {
        bool isFree = !IsActive && !_cooldownTimer.IsStarted && !IsOtherMissionActive;
        SetOpen(IsEnabled && IsVisible && isFree);
    }
    private void Close() => SetOpen(false);

    private void SetOpen(bool isOpen)
    {
        if (_machineHotspot == null) return;
        _isOpen = isOpen;
        if (isOpen) _machineHotspot.EnableHotspot();
        else _machineHotspot.DisableHotspot();
        _sleep?.SetActive(!IsActive && _cooldownTimer.IsStarted);
    }

    // ---- Activity ----

    public void StartActivity()
    {
        if (IsActive || _bubbleService is not { } service) return;
        (_wasPlayed, _tokensCollected, _startTime) = (false, 0, Clock.Time);
        IsActive = true;
        Activities?.StartMission(this);
        if (!IsActive) return;                              // cancelled by a handler of MissionStarted
        StartDemoBubbling();
        CoreServices.Get<IAudioService>()?.PlayLoopingSFX(
            SFXKey,
            _bubbleMachineSFXStart,
            _bubbleMachineSFXLoop,
            _bubbleMachineSFXEnd,
            1,
            fadeIn: false);
        SwitchToOwnCamera();
        var telemetry = CoreServices.Get<TelemetryService>();
        telemetry?.IncrementIntValue(TelemetryService.TOTAL_NB_SIMPLE_CHARACTER_INTERACTIONS);
        CharacterUtilities.SetCharacterControlsLocked(true, this, stopCharacter: true);
        HideButtons();
        ShowQuitButton();
        SetTouchSubscription(true);
        UpdateHotspot();
        Start(_bubbleBarkTimer, service.ActivityLength / 2);
        Start(_activityTimer, service.ActivityLength);
        PlayVoiceover(_bubbleStartVoiceover);
    }

    private static void Start(AutoTimer timer, float seconds)
    {
        timer.Duration = seconds;
        timer.Start();
    }

    private static void PlayVoiceover(VoiceoverResource? voiceover)
    {
        if (voiceover != null) VoiceoverManager.Instance.Play(voiceover);
    }

    private void SwitchToOwnCamera()
    {
        if (_virtualCamera == null || CoreServices.Get<ICameraService>() is not { IsBrainNull: false } cameras) return;
        _previousVirtualCamera = cameras.GetActiveVirtualCamera();
        _virtualCamera.Object.SetActive(true);
        cameras.SwitchTo(_virtualCamera);
    }

    private void SwitchToPreviousCamera()
    {
        if (_previousVirtualCamera == null) return;
        CoreServices.Get<ICameraService>()?.SwitchTo(_previousVirtualCamera);
        _previousVirtualCamera = null;
        _virtualCamera!.Object.SetActive(false);
    }

    /// <summary>
    /// Hides all buttons, so that a tap that misses a bubble does not open another view. The shimmer meter stays, since
    /// bubbles contain shimmer.
    /// </summary>
    private static void HideButtons()
    {
        if (CoreServices.Get<IUIService>() is not { } ui) return;
        var meters = ui.GetAllRegisteredElements().Where(static element => element.ID == ShimmerMeter.ElementID);
        ui.HideAllExcept([.. meters]);
    }

    private void ShowQuitButton()
    {
        _quitHandler = _quitHandlerReference?.Instantiate(Transform);
        _quitHandler?.Completed += created =>
        {
            if (created.Result?.Get<QuitHandler>() is not { } quitHandler) return;
            quitHandler.Pause += _ => PauseActivity();
            quitHandler.Resume += _ => ResumeActivity();
            quitHandler.Quit += _ => CancelActivity();
            quitHandler.Show();
        };
    }

    /// <summary>Called when the player quits the activity or leaves the stage.</summary>
    public void CancelActivity()
    {
        if (IsActive) EndActivity(wasCancelled: true);
    }

    private void EndActivity(bool wasCancelled)
    {
        SetTouchSubscription(false);
        _activityTimer.Stop();
        _bubbleBarkTimer.Stop();
        _isOwnMissionEnd = true;
        IsActive = false;
        Activities?.EndMission(this);
        StopDemoBubbling();
        CoreServices.Get<IAudioService>()?.StopLoopingSFX(SFXKey, fadeOut: false);
        if (wasCancelled) UnlockControls();
        else DelayCall.BySeconds(ReactionTime, UnlockControls);
        SwitchToPreviousCamera();
        _quitHandler?.Release();
        _quitHandler = null;
        CoreServices.Get<IUIService>()?.ShowAll();
        if (wasCancelled) StartCooldown(CancelledCooldown);
        else
        {
            if (_wasPlayed) PlayVoiceover(_bubbleEndVoiceover);
            float cooldown = _bubbleService!.ActivityCooldown + _bubbleService.ActivityLength;
            _bubbleService.SaveReactivationTime(BubbleMakerID, Clock.UtcNow.AddSeconds(cooldown));
            StartCooldown(cooldown);
        }
        SetBubblesEnabled(true);
        foreach (var bubble in Bubbles) bubble.TriggerExpiry();
        InteractionReport.Close(
            EventPropertyValue.bubble_maker,
            EventPropertyValue.simple_character_interaction,
            (int)(Clock.Time - _startTime),
            wasCancelled ? EventPropertyValue.leave_stage : EventPropertyValue.success,
            _tokensCollected);
        Guard.Raise(ActivityCompleted);
    }

    public void PauseActivity()
    {
        SetTouchSubscription(false);
        SetBubblesEnabled(false);
        foreach (var timer in (AutoTimer[])[_activityTimer, _bubbleBarkTimer, _bubbleSpawningTimer]) timer.Pause();
    }

    public void ResumeActivity()
    {
        SetTouchSubscription(IsActive);
        SetBubblesEnabled(true);
        foreach (var timer in (AutoTimer[])[_activityTimer, _bubbleBarkTimer, _bubbleSpawningTimer])
            if (timer.IsStarted) timer.Resume();
        // If the player has just closed the map, all buttons of the UI become visible again after this call. So hide
        // them one frame later.
        DelayCall.ByOneFrame(() =>
        {
            if (IsActive) HideButtons();
        });
    }

    // ---- Bubbles ----

    private BubbleDisk[] Bubbles =>
        _bubbleCollection == null ? [] : _bubbleCollection.Object.AllInChildren<BubbleDisk>();

    /// <summary>If false, the bubbles stop in the air.</summary>
    /// <remarks>They also ignore touches, because another view is open in front of them.</remarks>
    private void SetBubblesEnabled(bool isEnabled)
    {
        foreach (var bubble in Bubbles) bubble.Enabled = isEnabled;
    }

    /// <summary>
    /// Starts to blow bubbles. Without <see cref="StartActivity"/> this is only a demo: the controls are not locked,
    /// and it does not end by itself.
    /// </summary>
    public void StartDemoBubbling()
    {
        Start(_bubbleSpawningTimer, _controls.BubbleSpawnRate);
        if (_machineHotspot != null) _machineHotspot.PlayAnimation();
    }

    public void StopDemoBubbling()
    {
        _bubbleSpawningTimer.Stop();
        if (_machineHotspot != null) _machineHotspot.StopAnimation();
    }

    private void LaunchBubbles()
    {
        Start(_bubbleSpawningTimer, _controls.BubbleSpawnRate);
        if (LaunchBubble() is { } bubble) bubble.Tapped += () => OnBubbleTap(bubble.Transform);
    }

    private void SetTouchSubscription(bool isSubscribed)
    {
        if (TouchManager.IsInstanceNull) return;
        TouchManager.Instance.OnTouchBegan -= OnTouchBegan;
        TouchManager.Instance.OnTouchEnded -= OnTouchEnded;
        if (!isSubscribed) return;
        TouchManager.Instance.OnTouchBegan += OnTouchBegan;
        TouchManager.Instance.OnTouchEnded += OnTouchEnded;
    }

    private void OnTouchBegan(TouchEvent touch) => _isTouchHandled = false;

    /// <summary>
    /// During the activity, a touch that has hit neither a bubble nor the machine counts as a tap on the machine.
    /// </summary>
    private void OnTouchEnded(TouchEvent touch)
    {
        if (_isTouchHandled || _toy == null) return;
        _toy.OnTouchBegan(default);
        _toy.OnTouchEnded(default);
    }

    /// <summary>
    /// Releases a single bubble. It contains no shimmers that the player could collect.
    /// During a mission, the player also hears what to do, because the machine does not start.
    /// </summary>
    private void Hiccup(Prop toy)
    {
        _isTouchHandled = true;
        if (IsActive) return;
        if (LaunchBubble() is { } bubble) bubble.Tapped += PlayPop;
        if (Activities?.ActiveMission is IActivityMission mission) mission.SayWhatToDo();
    }

    private BubbleDisk? LaunchBubble()
    {
        if (_bubbleDisk == null || _bubbleCollection == null || _bubbleSpinner == null) return null;
        var center = _bubbleCollection.Position;
        var forward = center - Transform.Position;
        var side = new Vector3(-forward.Z, 0, forward.X).Normalized();
        var position = center + side * ((Dice.Value - 0.5f) * _controls.LaunchZoneWidth);
        position.Y = _bubbleSpinner.Position.Y + Dice.Value * _controls.LaunchZoneHeight;
        var bubble = Objects.Copy(_bubbleDisk, position, Quaternion.Identity, _bubbleCollection).Need<BubbleDisk>();
        float angle = _controls.LaunchAngle + (Dice.Value - 0.5f) * _controls.LaunchRange;
        var (sin, cos) = MathF.SinCos(angle * Maths.ToRadians);
        float scale = Dice.Range(_controls.BubbleMinScale, _controls.BubbleMaxScale);
        bubble.DefineLaunchParameters(_controls, new(-cos, sin, 0), scale);
        return bubble;
    }

    private void PlayPop()
    {
        int limit = _hasSFXLimit ? _bubblePopSFXLimit : -1;
        CoreServices.Get<IAudioService>()?.PlayRandomSFX(_bubblePopSFX, limit, isStageSFX: false);
    }

    private void OnBubbleTap(Transform bubble)
    {
        PlayPop();
        _wasPlayed = _isTouchHandled = true;
        if (--_bubblesUntilShimmer > 0 || _bubbleService is not { SaveManagerAvailable: true } service) return;
        _bubblesUntilShimmer = service.BubblesPerShimmerDrop;
        _tokensCollected += service.ShimmerPerBubble;
        int count = service.ShimmerPerBubble;
        var telemetry = CoreServices.Get<TelemetryService>();
        telemetry?.IncrementIntValue(TelemetryService.TOTAL_TOKENS_SIMPLE_CHARACTER_INTERACTIONS, count);
        telemetry?.IncrementIntValue(TelemetryService.SESSION_NB_TOKENS_ACTIVITY, count);
        for (int i = 0; i < count; i++)
            CoreServices.Get<ITokensService>()?.GetTokenAsync(
                "Shimmer",
                bubble.Position,
                Quaternion.Identity,
                Transform,
                static token => token.Collect(false),
                skipPlaceOnNavMesh: true);
    }
}
