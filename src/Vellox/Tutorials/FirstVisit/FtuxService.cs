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

/// <summary>The tutorial for the player's first visit to the town.</summary>
/// <remarks>
/// <para>
/// The tutorial consists of a cutscene, the first walk, the first shimmer, the first trail and the first gift.
/// </para>
/// <para>
/// Everything else in the town is hidden until the tutorial is complete. If the player leaves before that, the next
/// visit starts the tutorial from the beginning.
/// </para>
/// </remarks>
public sealed partial class FtuxService : IFtuxService, IDisposable
{
    private const string FtuxDataPath = "Ftux/FirstVisit";
    private const string IdleState = "IdleState";
    private const string CinematicStep = "CinematicStep";
    private const string TansyStep = "TansyStep";
    private const string ShimmerStep = "ShimmerStep";
    private const string PathStep = "PathStep";
    private const string PayoffState = "PayoffState";
    private const string RestoreStep = "RestoreStep";

    private readonly EventWrapper _idleEndTrigger = new();
    private readonly EventWrapper _cinematicStepEndTrigger = new();
    private readonly EventWrapper _tansyStepEndTrigger = new();
    private readonly EventWrapper _shimmerStepEndTrigger = new();
    private readonly EventWrapper _pathStepEndTrigger = new();
    private readonly EventWrapper _payoffStepEndTrigger = new();
    private readonly EventWrapper _restoreStepEndTrigger = new();
    private readonly StateMachine _stateMachine = new() { Name = nameof(FtuxService) };
    private readonly FtuxSaveData _saveData = LoadData(SaveManager.Instance);
    private readonly FtuxTelemetry _telemetry = new(EventTelemetry.EventPropertyValue.onboarding);
    private readonly FtuxVoiceoverPlayer _voiceoverPlayer = new();
    private readonly StageTimer _voiceoverTimer, _shimmerHintTimer, _trailTimer, _payoffTimer;
    private readonly ReminderTimer _idleTimer;
    private readonly Handle<FtuxData> _ftuxDataHandle;
    private Handle<SceneObject>? _containerHandle, _cinematicHandle;
    private VoiceoverResource? _dueVoiceover, _idleVoiceover;
    private bool _isStageLoaded, _isFtuxInProgress;

    public FtuxService()
    {
        // The tutorial also counts as completed if other save data shows this. That data may be lost later, so save the
        // tutorial's own flag as well.
        if (IsAdventureFtuxCompleted && !SaveManager.Instance.ContainsKey(FtuxSaveKeys.AdventureFtuxCompleted))
            SetAdventureFtuxCompleted(true);
        _voiceoverTimer = new(this, 0);
        _voiceoverTimer.Completed += _ => _voiceoverPlayer.Play(_dueVoiceover!);
        _idleTimer = new(this, 0);
        _idleTimer.Completed += _ =>
        {
            // No reminder to go to the NPC while the player is already on its mission.
            if (Activities is not { IsMissionActive: true }) Say(_idleVoiceover);
        };
        _shimmerHintTimer = new(this, 0);
        _shimmerHintTimer.Completed += OnShimmerTimerExpired;
        _trailTimer = new(this, TrailTimeout);
        _trailTimer.Completed += OnTrailTimerExpired;
        _payoffTimer = new(this, GiftCheckDelay);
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

    public event Action<IFtuxService>? AdventureFtuxCompleted;

    public void Dispose()
    {
        CoreServices.Get<ICloudSaving>()?.ReadComplete -= OnCloudRead;
        _stateMachine.SetAutoUpdateEnabled(false);
        if (Characters is { } characters) characters.CharacterActivated -= OnCharacterActivated;
        _voiceoverTimer.Dispose();
        _idleTimer.Dispose();
        _shimmerHintTimer.Dispose();
        _trailTimer.Dispose();
        _payoffTimer.Dispose();
        CleanUpSteps();
        SetBackButtonExitEnabled(false);
        CharacterUtilities.SetCharacterControlsLocked(false, this, stopCharacter: true);
        _cinematicHandle?.Release();
        _containerHandle?.Release();
        _ftuxDataHandle.Release();
    }

    private static ICharactersService? Characters => CoreServices.Get<ICharactersService>();
    private FtuxData? Data => _ftuxDataHandle.Result;

    // ---- Progress ----

    public bool IsAdventureFtuxCompleted => _saveData.IsAdventureFtuxCompleted;
    public bool IsDollhouseFtuxCompleted => _saveData.IsDollhouseFtuxCompleted;

    public void SetAdventureFtuxCompleted(bool completed)
    {
        _saveData.IsAdventureFtuxCompleted = completed;
        _isFtuxInProgress = false;
        SaveData(SaveManager.Instance, _saveData);
    }

    public void SetDollhouseFtuxCompleted(bool completed)
    {
        _saveData.IsDollhouseFtuxCompleted = completed;
        SaveData(SaveManager.Instance, _saveData);
    }

    public static FtuxSaveData LoadData(SaveManager saveManager)
    {
        ArgumentNullException.ThrowIfNull(saveManager);
        return new FtuxSaveDataReader(saveManager).Read();
    }

    public static void SaveData(SaveManager saveManager, FtuxSaveData data)
    {
        ArgumentNullException.ThrowIfNull(saveManager);
        new FtuxSaveDataWriter(saveManager).Write(data);
    }

    /// <summary>
    /// Marks tutorials as completed if the player has completed them on another device. A first-visit tutorial that is
    /// already running continues to its end.
    /// </summary>
    private void OnCloudRead()
    {
        var read = LoadData(SaveManager.Instance);
        _saveData.IsDollhouseFtuxCompleted |= read.IsDollhouseFtuxCompleted;
        if (AdventureFtuxCompleted is null) _saveData.IsAdventureFtuxCompleted |= read.IsAdventureFtuxCompleted;
    }

    // ---- Start: when everything has loaded, in any order ----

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
        if (_areDraggablePropsActive is { } isActive) SetDraggablePropsActive(isActive);
        LoadCinematic();
    }

    private void OnCharacterActivated(ICharactersService characters, ICharacter character) => TryBeginFtux();

    private void LoadCinematic()
    {
        if (_containerHandle is null || !_ftuxDataHandle.IsDone || _cinematicHandle is not null) return;
        if (Data?.CinematicPrefabReference is { KeyIsValid: true } cutscene)
        {
            _cinematicHandle = cutscene.Instantiate();
            _cinematicHandle.Completed += _ => TryBeginFtux();
        }
        TryBeginFtux();
    }

    private void TryBeginFtux()
    {
        if (_isFtuxInProgress || !_isStageLoaded || GetActiveCharacter() is null) return;
        bool isLoaded = _ftuxDataHandle.IsDone
            && _containerHandle is { IsDone: true }
            && _cinematicHandle is not { IsDone: false };
        if (!isLoaded) return;
        if (Characters is { } characters) characters.CharacterActivated -= OnCharacterActivated;
        BeginFtux();
    }

    /// <summary>Starts the tutorial. Don't call this while the tutorial is running.</summary>
    /// <remarks>
    /// A second call would mark the running tutorial as not running, and a third call would start it again from the
    /// beginning.
    /// </remarks>
    public void BeginFtux()
    {
        _isFtuxInProgress = !IsAdventureFtuxCompleted && !_isFtuxInProgress;
        if (!_isFtuxInProgress) return;
        // Removes the shimmers that the player has collected on an earlier, unfinished visit.
        CoreServices.Get<IRewardsService>()?.Reset();
        _telemetry.OnFtuxStarted();
        CompleteStageSetup();
        _idleEndTrigger.Invoke();
    }

    // ---- Voiceovers ----

    public void PlayFlybyVO() => Say(Data?.Flyby);
    public void PlayLookTansyVO() => Say(Data?.LookTansy);

    /// <summary>Plays a voiceover as soon as the stage is visible.</summary>
    /// <remarks>If several become due while another view covers the stage, only the last one is played.</remarks>
    private void Say(VoiceoverResource? voiceover)
    {
        if (voiceover == null) return;
        _dueVoiceover = voiceover;
        _voiceoverTimer.Start();
        // Plays it immediately if the stage is visible, so that a mission that starts in this frame can replace it.
        _voiceoverTimer.UpdateTime();
    }

    /// <summary>Repeats a voiceover until the player makes progress.</summary>
    private void Remind(VoiceoverResource? reminder, float interval)
    {
        _idleVoiceover = reminder;
        _idleTimer.Duration = interval;
        _idleTimer.Start();
    }

    // ---- End ----

    private void EnterRestoreStep()
    {
        if (IsAdventureFtuxCompleted) return;
        _idleTimer.Stop();
        RestoreStage();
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
