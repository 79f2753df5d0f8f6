using Kestry.Characters;
using Kestry.Core;
using Kestry.Rewards;
using Kestry.Saving;
using Kestry.Saving.Cloud;
using Kestry.States;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Events;
using Kestry.Vellox.Telemetry;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Ftux;

/// <summary>
/// Leads somebody new through the first visit to the town: a film, the first step, the first shimmer, the first trail, the first gift. Meanwhile
/// everything else is put away; at the end the child gets the whole town. Who stops in the middle begins anew next time.
/// </summary>
public sealed partial class FtuxService : IFtuxService, IDisposable
{
    private const string FtuxDataPath = "Ftux/FirstVisit";
    private const string IdleState = "IdleState", CinematicStep = "CinematicStep", TansyStep = "TansyStep", ShimmerStep = "ShimmerStep", PathStep = "PathStep", PayoffState = "PayoffState", RestoreStep = "RestoreStep";

    private readonly EventWrapper _idleEndTrigger = new(), _cinematicStepEndTrigger = new(), _tansyStepEndTrigger = new(), _shimmerStepEndTrigger = new();
    private readonly EventWrapper _pathStepEndTrigger = new(), _payoffStepEndTrigger = new(), _restoreStepEndTrigger = new();
    private readonly StateMachine _stateMachine = new() { Name = nameof(FtuxService) };
    private readonly FtuxSaveData _saveData = new FtuxSaveDataReader().Read();
    private readonly FtuxTelemetry _telemetry = new(EventTelemetry.EventPropertyValue.onboarding);
    private readonly FtuxVoiceoverPlayer _voiceoverPlayer = new();
    private readonly StageTimer _shimmerHintTimer, _trailTimer, _payoffTimer;
    private readonly RepeatingStageTimer _idleTimer;
    private readonly Handle<FtuxData> _ftuxDataHandle;
    private Handle<SceneObject>? _containerHandle, _cinematicHandle;
    private VoiceoverResource? _idleVoiceover;
    private bool _isStageLoaded, _isFtuxInProgress;

    public event Action<IFtuxService>? AdventureFtuxCompleted;

    public FtuxService()
    {
        if (IsAdventureFtuxCompleted && !SaveManager.Instance.ContainsKey(FtuxSaveKeys.AdventureFtuxCompleted)) SetAdventureFtuxCompleted(true);     // what told it may be gone next time
        _idleTimer = new(this, 0);
        _idleTimer.Completed += _ =>
        {
            if (Activities is not { IsMissionActive: true }) Say(_idleVoiceover);         // who waits was found, and is telling a story
        };
        _shimmerHintTimer = new(this, 0);
        _shimmerHintTimer.Completed += OnShimmerTimerExpired;
        _trailTimer = new(this, SecondsToTrail);
        _trailTimer.Completed += OnTrailTimerExpired;
        _payoffTimer = new(this, SecondsToFirstGift);
        _payoffTimer.Completed += OnPayoffTimerExpired;

        _stateMachine.Add(new FtuxState(IdleState, CinematicStep, null, _idleEndTrigger));
        _stateMachine.Add(new FtuxState(CinematicStep, TansyStep, EnterCinematicStep, _cinematicStepEndTrigger));
        _stateMachine.Add(new FtuxState(TansyStep, ShimmerStep, EnterTansyStep, _tansyStepEndTrigger));
        _stateMachine.Add(new FtuxState(ShimmerStep, PathStep, EnterShimmerStep, _shimmerStepEndTrigger));
        _stateMachine.Add(new FtuxState(PathStep, PayoffState, EnterPathStep, _pathStepEndTrigger));
        _stateMachine.Add(new FtuxState(PayoffState, RestoreStep, EnterPayoffStep, _payoffStepEndTrigger));
        _stateMachine.Add(new FtuxState(RestoreStep, IdleState, EnterRestoreStep, _restoreStepEndTrigger));
        _stateMachine.SetState(IdleState);
        _stateMachine.SetAutoUpdateEnabled(true);

        _ftuxDataHandle = Content.Load<FtuxData>(FtuxDataPath);
        _ftuxDataHandle.Completed += OnFtuxDataLoaded;
        CoreServices.Get<ICloudSaving>()?.ReadComplete += OnCloudRead;
    }

    public void Dispose()
    {
        CoreServices.Get<ICloudSaving>()?.ReadComplete -= OnCloudRead;
        _stateMachine.SetAutoUpdateEnabled(false);
        if (Characters is { } characters) characters.CharacterActivated -= OnCharacterActivated;
        _idleTimer.Dispose();
        _shimmerHintTimer.Dispose();
        _trailTimer.Dispose();
        _payoffTimer.Dispose();
        ForgetSteps();
        SetBackButtonExitEnabled(false);
        CharacterUtilities.SetCharacterControlsLocked(false, this, stopCharacter: true);
        _cinematicHandle?.Release();
        _containerHandle?.Release();
        _ftuxDataHandle.Release();
    }

    private static ICharactersService? Characters => CoreServices.Get<ICharactersService>();
    private FtuxData? Data => _ftuxDataHandle.Result;

    // ---- Who has had it ----

    public bool IsAdventureFtuxCompleted => _saveData.IsAdventureFtuxCompleted;
    public bool IsDollhouseFtuxCompleted => _saveData.IsDollhouseFtuxCompleted;

    public void SetAdventureFtuxCompleted(bool completed)
    {
        _saveData.IsAdventureFtuxCompleted = completed;
        _isFtuxInProgress = false;
        new FtuxSaveDataWriter().Write(_saveData);
    }

    public void SetDollhouseFtuxCompleted(bool completed)
    {
        _saveData.IsDollhouseFtuxCompleted = completed;
        new FtuxSaveDataWriter().Write(_saveData);
    }

    /// <summary>There may have been a lesson on another device. Whoever is being led is led to the end.</summary>
    private void OnCloudRead()
    {
        var read = new FtuxSaveDataReader().Read();
        _saveData.IsDollhouseFtuxCompleted |= read.IsDollhouseFtuxCompleted;
        if (AdventureFtuxCompleted is null) _saveData.IsAdventureFtuxCompleted |= read.IsAdventureFtuxCompleted;
    }

    // ---- It begins once everything is there, which comes in any order ----

    public void OnContainerInstantiated(Handle<SceneObject> handle)
    {
        ArgumentNullException.ThrowIfNull(handle);
        if (handle.Error is { } error) Log.Exception(error);
        _containerHandle = handle;
        if (Characters is { } characters)
        {
            characters.CharacterActivated -= OnCharacterActivated;
            characters.CharacterActivated += OnCharacterActivated;
        }
        LoadCinematic();
    }

    public void OnFtuxStageLoaded()
    {
        _isStageLoaded = true;
        TryBeginFtux();
    }

    private void OnFtuxDataLoaded(Handle<FtuxData> handle)
    {
        if (handle.Error is { } error) Log.Exception(error);
        if (_areDraggablePropsActive is { } wanted) SetDraggablePropsActive(wanted);
        LoadCinematic();
    }

    private void OnCharacterActivated(ICharactersService characters, ICharacter character) => TryBeginFtux();

    private void LoadCinematic()
    {
        if (_containerHandle is null || !_ftuxDataHandle.IsDone || _cinematicHandle is not null) return;
        if (Data?.CinematicPrefabReference is { KeyIsValid: true } film)
        {
            _cinematicHandle = film.Instantiate();
            _cinematicHandle.Completed += _ => TryBeginFtux();
        }
        TryBeginFtux();
    }

    private void TryBeginFtux()
    {
        if (_isFtuxInProgress || !_isStageLoaded || !_ftuxDataHandle.IsDone || _containerHandle is not { IsDone: true } || _cinematicHandle is { IsDone: false } || GetActiveCharacter() is null) return;
        if (Characters is { } characters) characters.CharacterActivated -= OnCharacterActivated;
        BeginFtux();
    }

    /// <summary>Called while it runs, it takes its beginning back: the next call begins anew.</summary>
    public void BeginFtux()
    {
        _isFtuxInProgress = !IsAdventureFtuxCompleted && !_isFtuxInProgress;
        if (!_isFtuxInProgress) return;
        CoreServices.Get<IRewardsService>()?.Reset();       // a visit that was broken off may have left some shimmer
        _telemetry.OnFtuxStarted();
        CompleteStageSetup();
        _idleEndTrigger.Invoke();
    }

    // ---- What is said ----

    public void PlayFlybyVO() => Say(Data?.Flyby);
    public void PlayLookTansyVO() => Say(Data?.LookTansy);

    private void Say(VoiceoverResource? line)
    {
        if (line != null && StageVisibility.IsStageVisible) _voiceoverPlayer.Play(line);
    }

    /// <summary>Again and again, as long as nothing happens.</summary>
    private void Remind(VoiceoverResource? reminder, float seconds)
    {
        _idleVoiceover = reminder;
        _idleTimer.Duration = seconds;
        _idleTimer.Start();
    }

    // ---- The whole town ----

    private void EnterRestoreStep()
    {
        if (IsAdventureFtuxCompleted) return;
        _idleTimer.Stop();
        GiveStageBack();
        SetAdventureFtuxCompleted(true);
        _telemetry.OnFtuxEnded();
        Say(Data?.CllrHint);
        RestoreCamera();
        CharacterUtilities.SetCharacterControlsLocked(false, this, stopCharacter: true);
        _containerHandle?.Release();
        _containerHandle = null;
        Guard.Raise(AdventureFtuxCompleted, this);
    }
}
