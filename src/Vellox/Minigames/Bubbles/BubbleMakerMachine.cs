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
/// Blows bubbles for whoever comes to see it. Each few that are popped drop shimmer. Afterwards it sleeps for a while, and hiccups when it is touched.
/// </summary>
public sealed class BubbleMakerMachine : Component, IActivityPassive, IApproachTarget
{
    public const string SFXKey = "BubbleMachine";
    private const float SecondsToReopen = 3;

    [Authored] private BubbleMakerProximityHotspot? _machineHotspot = null;
    /// <summary>One bubble.</summary>
    [Authored] private SceneObject? _bubbleDisk = null;
    /// <summary>The bubbles hang below it, and come from a line through it.</summary>
    [Authored] private Transform? _bubbleCollection = null;
    /// <summary>As high as this they come.</summary>
    [Authored] private Transform? _bubbleSpinner = null;
    /// <summary>All that can be touched.</summary>
    [Authored] private TouchableProp? _toy = null;
    /// <summary>Seen while nobody can play with it.</summary>
    [Authored] private SceneObject? _sleep = null;
    [Authored] private AudioClip? _bubbleMachineSFXStart = null, _bubbleMachineSFXLoop = null, _bubbleMachineSFXEnd = null;
    [Authored] private AudioClip?[] _bubblePopSFX = [];
    [Authored] private bool _hasSFXLimit = false;
    [Authored] private int _bubblePopSFXLimit = 0;
    [Authored] private VoiceoverResource? _bubbleStartVoiceover = null, _bubbleBarkVoiceover = null, _bubbleEndVoiceover = null;
    [Authored] private VirtualCamera? _virtualCamera = null;
    /// <summary>The only button that lies in the picture meanwhile.</summary>
    [Authored] private AssetReference? _quitHandlerReference = null;

    private IBubbleMakerService? _bubbleService;
    private BubbleMakerControls _controls = null!;
    private AutoTimer _activityTimer = null!, _bubbleBarkTimer = null!, _bubbleSpawningTimer = null!, _restTimer = null!;
    private VirtualCamera? _previousVirtualCamera;
    private Handle<SceneObject>? _quitHandler;
    private double _startTime;
    private int _bubblesUntilShimmer, _tokensCollected;
    private bool _wasPlayed, _hasEndedItself, _isOpen;
    private bool _isTouchAnswered;                           // by a bubble, or by the machine itself

    /// <summary>Also when it was cancelled.</summary>
    public event Action? ActivityCompleted;

    /// <summary>Before it wakes.</summary>
    public int BubbleMakerID { get; set; }
    public bool IsActive { get; set; }
    public bool IsEnabled => _bubbleService is { IsEnabled: true };
    public bool IsVisible { get; private set; } = true;
    public CharacterSelector? CharacterSelectorReference => CharacterSelector.Current;

    /// <summary>Whoever touches it is led to the spot before it.</summary>
    public Transform? Goal => _isOpen ? _machineHotspot!.Transform : null;
    public void BeginApproach() => _machineHotspot!.RecheckCharacters();

    private static IActivitiesService? Activities => CoreServices.Get<IActivitiesService>();
    private bool IsAnotherRunning => Activities is { IsMissionActive: true, ActiveMission: { } running } && !ReferenceEquals(running, this);

    // ---- Life ----

    protected override void OnWake()
    {
        _controls = Get<BubbleMakerControls>() ?? Object.Add<BubbleMakerControls>();
        _activityTimer = NewTimer(_ => EndActivity(wasCancelled: false));
        _bubbleBarkTimer = NewTimer(_ => Say(_bubbleBarkVoiceover));
        _bubbleSpawningTimer = NewTimer(_ => LaunchBubbles());
        _restTimer = NewTimer(_ => OpenOrClose());
        // However the machine is turned, its picture looks where all others of the place do: that is where the houses have their faces.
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

    /// <summary>Once the place has one.</summary>
    public void SetupWithService()
    {
        if (_bubbleService is not null || CoreServices.Get<IBubbleMakerService>() is not { } service) return;
        _bubbleService = service;
        _bubblesUntilShimmer = service.BubblesPerShimmerDrop;
    }

    /// <summary>It may have been out of view for long.</summary>
    protected override void OnEnabled()
    {
        _hasEndedItself = false;
        if (Activities is { } activities)
        {
            activities.MissionStarted += Close;
            activities.MissionEnded += OnMissionEnded;
            activities.MissionCancelled += CancelActivity;
        }
        if (_bubbleService is { SaveManagerAvailable: true } service) Rest((float)(service.LoadReactivationTime(BubbleMakerID) - Clock.UtcNow).TotalSeconds);
        else OpenOrClose();
    }

    protected override void OnDisabled()
    {
        CancelActivity();
        CleanupActivity();
    }

    public void CleanupActivity()
    {
        CharacterUtilities.SetCharacterControlsLocked(false, this, false);
        if (Activities is not { } activities) return;
        activities.MissionStarted -= Close;
        activities.MissionEnded -= OnMissionEnded;
        activities.MissionCancelled -= CancelActivity;
    }

    // ---- Open and closed ----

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
        if (isEnabled) _restTimer.Stop();
        else StopDemoBubbling();
        OpenOrClose();
    }

    /// <summary>Who was busy with something else meanwhile need not wait.</summary>
    private void OnMissionEnded()
    {
        if (_hasEndedItself) _hasEndedItself = false;
        else _restTimer.Stop();
        OpenOrClose();
    }

    private void Rest(float seconds)
    {
        _restTimer.Stop();
        _restTimer.Duration = seconds;
        if (seconds > 0) _restTimer.Start();
        OpenOrClose();
    }

    private void OpenOrClose() => Open(IsEnabled && IsVisible && !IsActive && !_restTimer.IsStarted && !IsAnotherRunning);
    private void Close() => Open(false);

    private void Open(bool isOpen)
    {
        if (_machineHotspot == null) return;
        _isOpen = isOpen;
        if (isOpen) _machineHotspot.EnableHotspot();
        else _machineHotspot.DisableHotspot();
        _sleep?.SetActive(!isOpen && !IsActive);
    }

    // ---- Bubbles for somebody ----

    public void StartActivity()
    {
        if (IsActive || _bubbleService is not { } service) return;
        (_wasPlayed, _tokensCollected, _startTime) = (false, 0, Clock.Time);
        IsActive = true;
        Activities?.StartMission(this);
        if (!IsActive) return;                              // somebody has called it off at once
        StartDemoBubbling();
        CoreServices.Get<IAudioService>()?.PlayLoopingSFX(SFXKey, _bubbleMachineSFXStart, _bubbleMachineSFXLoop, _bubbleMachineSFXEnd, 1, fadeIn: false);
        ShowThroughOwnCamera();
        CoreServices.Get<TelemetryService>()?.IncrementIntValue(TelemetryService.TOTAL_NB_SIMPLE_CHARACTER_INTERACTIONS);
        CharacterUtilities.SetCharacterControlsLocked(true, this, stopCharacter: true);
        HideControls();
        ShowWayOut();
        HearFingers(true);
        OpenOrClose();
        Start(_bubbleBarkTimer, service.ActivityLength / 2);
        Start(_activityTimer, service.ActivityLength);
        Say(_bubbleStartVoiceover);
    }

    private static void Start(AutoTimer timer, float seconds)
    {
        timer.Duration = seconds;
        timer.Start();
    }

    private static void Say(VoiceoverResource? line)
    {
        if (line != null) VoiceoverManager.Instance.Play(line);
    }

    private void ShowThroughOwnCamera()
    {
        if (_virtualCamera == null || CoreServices.Get<ICameraService>() is not { IsBrainNull: false } cameras) return;
        _previousVirtualCamera = cameras.GetActiveVirtualCamera();
        _virtualCamera.Object.SetActive(true);
        cameras.SwitchTo(_virtualCamera);
    }

    private void ShowAsBefore()
    {
        if (_previousVirtualCamera == null) return;
        CoreServices.Get<ICameraService>()?.SwitchTo(_previousVirtualCamera);
        _previousVirtualCamera = null;
        _virtualCamera!.Object.SetActive(false);
    }

    /// <summary>A wild tap must not lead away. The meter counts what the bubbles hold.</summary>
    private static void HideControls()
    {
        if (CoreServices.Get<IUIService>() is { } controls) controls.HideAllExcept([.. controls.GetAllRegisteredElements().Where(static control => control.ID == ShimmerMeter.ElementID)]);
    }

    private void ShowWayOut()
    {
        _quitHandler = _quitHandlerReference?.Instantiate(Transform);
        _quitHandler?.Completed += made =>
        {
            if (made.Result?.Get<QuitHandler>() is not { } way) return;
            way.Pause += _ => PauseActivity();
            way.Resume += _ => ResumeActivity();
            way.Quit += _ => CancelActivity();
            way.Show();
        };
    }

    /// <summary>The child wants to go on, or the place is being left.</summary>
    public void CancelActivity()
    {
        if (IsActive) EndActivity(wasCancelled: true);
    }

    private void EndActivity(bool wasCancelled)
    {
        HearFingers(false);
        _activityTimer.Stop();
        _bubbleBarkTimer.Stop();
        _hasEndedItself = true;
        IsActive = false;
        Activities?.EndMission(this);
        StopDemoBubbling();
        CoreServices.Get<IAudioService>()?.StopLoopingSFX(SFXKey, fadeOut: false);
        CharacterUtilities.SetCharacterControlsLocked(false, this, stopCharacter: false);
        ShowAsBefore();
        _quitHandler?.Release();
        _quitHandler = null;
        CoreServices.Get<IUIService>()?.ShowAll();
        if (wasCancelled) Rest(SecondsToReopen);
        else
        {
            if (_wasPlayed) Say(_bubbleEndVoiceover);
            float rest = _bubbleService!.ActivityCooldown + _bubbleService.ActivityLength;
            _bubbleService.SaveReactivationTime(BubbleMakerID, Clock.UtcNow.AddSeconds(rest));
            Rest(rest);
        }
        LetFly(true);
        foreach (var bubble in Bubbles) bubble.TriggerExpiry();
        InteractionReport.Close(EventPropertyValue.bubble_maker, EventPropertyValue.simple_character_interaction, (int)(Clock.Time - _startTime),
            wasCancelled ? EventPropertyValue.leave_stage : EventPropertyValue.success, _tokensCollected);
        Guard.Raise(ActivityCompleted);
    }

    public void PauseActivity()
    {
        HearFingers(false);
        LetFly(false);
        foreach (var timer in (AutoTimer[])[_activityTimer, _bubbleBarkTimer, _bubbleSpawningTimer]) timer.Pause();
    }

    public void ResumeActivity()
    {
        HearFingers(IsActive);
        LetFly(true);
        foreach (var timer in (AutoTimer[])[_activityTimer, _bubbleBarkTimer, _bubbleSpawningTimer])
            if (timer.IsStarted) timer.Resume();
        // The map, from which the child comes back, is about to show all controls again.
        DelayCall.ByOneFrame(() =>
        {
            if (IsActive) HideControls();
        });
    }

    // ---- Bubbles ----

    private BubbleDisk[] Bubbles => _bubbleCollection == null ? [] : _bubbleCollection.Object.AllInChildren<BubbleDisk>();

    /// <summary>Or have them stand still in the air, and feel no finger: it belongs to what lies over them.</summary>
    private void LetFly(bool isOn)
    {
        foreach (var bubble in Bubbles) bubble.Enabled = isOn;
    }

    /// <summary>Just to look at: nobody is held, and nothing ends by itself.</summary>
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

    // Whoever has touched neither a bubble nor the machine hears it hiccup all the same.

    private void HearFingers(bool isOn)
    {
        if (TouchManager.IsInstanceNull) return;
        TouchManager.Instance.OnTouchBegan -= OnFingerCame;
        TouchManager.Instance.OnTouchEnded -= OnFingerWent;
        if (!isOn) return;
        TouchManager.Instance.OnTouchBegan += OnFingerCame;
        TouchManager.Instance.OnTouchEnded += OnFingerWent;
    }

    private void OnFingerCame(TouchEvent touch) => _isTouchAnswered = false;

    private void OnFingerWent(TouchEvent touch)
    {
        if (_isTouchAnswered || _toy == null) return;
        _toy.OnTouchBegan(default);
        _toy.OnTouchEnded(default);
    }

    /// <summary>One bubble comes out, just for fun.</summary>
    private void Hiccup(Prop toy)
    {
        _isTouchAnswered = true;
        if (!IsActive && LaunchBubble() is { } bubble) bubble.Tapped += PlayPop;
    }

    private BubbleDisk? LaunchBubble()
    {
        if (_bubbleDisk == null || _bubbleCollection == null || _bubbleSpinner == null) return null;
        var middle = _bubbleCollection.Position;
        var ahead = middle - Transform.Position;
        var place = (middle + new Vector3(-ahead.Z, 0, ahead.X).Normalized() * ((Dice.Value - 0.5f) * _controls.LaunchZoneWidth)).WithY(_bubbleSpinner.Position.Y + Dice.Value * _controls.LaunchZoneHeight);
        var bubble = Objects.Copy(_bubbleDisk, place, Quaternion.Identity, _bubbleCollection).Need<BubbleDisk>();
        var (sin, cos) = MathF.SinCos((_controls.LaunchAngle + (Dice.Value - 0.5f) * _controls.LaunchRange) * Maths.ToRadians);
        bubble.DefineLaunchParameters(_controls, new(-cos, sin, 0), Dice.Range(_controls.BubbleMinScale, _controls.BubbleMaxScale));
        return bubble;
    }

    private void PlayPop() => CoreServices.Get<IAudioService>()?.PlayRandomSFX(_bubblePopSFX, _hasSFXLimit ? _bubblePopSFXLimit : -1, isStageSFX: false);

    private void OnBubbleTap(Transform bubble)
    {
        PlayPop();
        _wasPlayed = _isTouchAnswered = true;
        if (--_bubblesUntilShimmer > 0 || _bubbleService is not { SaveManagerAvailable: true } service) return;
        _bubblesUntilShimmer = service.BubblesPerShimmerDrop;
        _tokensCollected += service.ShimmerPerBubble;
        if (CoreServices.Get<TelemetryService>() is { } telemetry)
        {
            telemetry.IncrementIntValue(TelemetryService.TOTAL_TOKENS_SIMPLE_CHARACTER_INTERACTIONS, service.ShimmerPerBubble);
            telemetry.IncrementIntValue(TelemetryService.SESSION_NB_TOKENS_ACTIVITY, service.ShimmerPerBubble);
        }
        for (int i = 0; i < service.ShimmerPerBubble; i++)
            CoreServices.Get<ITokensService>()?.GetTokenAsync("Shimmer", bubble.Position, Quaternion.Identity, Transform, static token => token.Collect(false), skipPlaceOnNavMesh: true);
    }
}
