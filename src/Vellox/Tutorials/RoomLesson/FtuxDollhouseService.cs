using Kestry.Core;
using Kestry.Inventory;
using Kestry.LoadingScreens;
using Kestry.Saving;
using Kestry.States;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Dollhouse.UI;
using Kestry.Vellox.Events;
using Kestry.Vellox.Props;
using Kestry.Vellox.Telemetry;
using Kestry.Voiceovers;
using static Kestry.Vellox.Ftux.FtuxDollhouseHintsManager;
using static Kestry.Vellox.Ftux.IFtuxDollhouseService;
using Step = Kestry.Vellox.Ftux.FtuxDollhouseState.States;

namespace Kestry.Vellox.Ftux;

/// <summary>
/// Shows first-time players how to furnish a room: seat Tansy, take a piece of furniture out of its tray, and paint a
/// wall.
/// </summary>
/// <remarks>
/// The room and the player's progress are saved during the tutorial. If the player leaves early, the next visit
/// continues with the same step.
/// </remarks>
public sealed class FtuxDollhouseService : IFtuxDollhouseService, IDisposable
{
    private const string FtuxDollhouseDataPath = "Ftux/RoomLesson";
    /// <summary>Seconds from the end of a voiceover to the next action or hint.</summary>
    /// <remarks>If negative, the hint appears before the end.</remarks>
    private const float GenericDelayOffset = 0.5f, HintDelayOffset = 1, HintDelayTextureTabOffset = -1.2f;
    private const float FirstHandHintStartTime = 3;
    /// <summary>Number of touches after which Tansy sits down without being dragged there.</summary>
    /// <remarks>Some small children can tap, but not drag yet.</remarks>
    private const int TouchesUntilSeated = 3;

    private readonly EventWrapper _stepEndTrigger = new();
    private readonly StateMachine _stateMachine = new() { Name = nameof(FtuxDollhouseService) };
    private readonly FtuxTelemetry _telemetry = new(EventTelemetry.EventPropertyValue.cllr_onboarding);
    private readonly FtuxVoiceoverPlayer _voiceoverPlayer = new();
    private readonly Handle<FtuxDollhouseData> _ftuxDollhouseDataHandle;
    private readonly StageTimer _nextActionDelayTimer;
    private Action? _nextAction;
    private FtuxDollhouseHintsManager? _hintsManager;
    private Transform? _trayCentreTransform, _trayDragTransform, _editButtonTransform, _textureTabTransform;
    private EditModeProp? _seatProp;
    private FurniturePlacementAnimatedProp? _tansyProp;
    private bool _isRoomReady;
    private int _touchesOnTansy;

    public FtuxDollhouseService()
    {
        _nextActionDelayTimer = new(this, 0);
        _nextActionDelayTimer.Completed += _ => _nextAction!();
        AddState(Step.Welcome, Step.EditButton, EnterWelcomeStep);
        AddState(Step.EditButton, Step.FurnitureDrag, EnterEditButtonStep);
        AddState(Step.FurnitureDrag, Step.TextureTab, EnterFurnitureDragStep);
        AddState(Step.TextureTab, Step.TextureDrag, EnterTextureTabStep);
        AddState(Step.TextureDrag, Step.Restore, EnterTextureDragStep);
        AddState(Step.Restore, Step.None, EnterRestoreStep);
        _ftuxDollhouseDataHandle = Content.Load<FtuxDollhouseData>(FtuxDollhouseDataPath);
        _ftuxDollhouseDataHandle.Completed += _ => TryStartFtux();

        void AddState(Step step, Step next, Action enter) =>
            _stateMachine.Add(new FtuxDollhouseState(step, next, enter, _stepEndTrigger));
    }

    public event Action? FtuxComplete;

    public void Dispose()
    {
        CoreServices.Get<ILoadingScreensService>()?.LoadingScreenHidden -= OnLoadingScreenHidden;
        _stateMachine.SetAutoUpdateEnabled(false);
        _nextActionDelayTimer.Dispose();
        _hintsManager?.Dispose();
        CoreServices.Get<IAudioService>()?.StopVoiceovers();
        _ftuxDollhouseDataHandle.Release();
    }

    public FtuxStep ActiveFtuxStep { get; private set; }
    /// <remarks>
    /// Also true if the tutorial could not be loaded. In this case, the tutorial starts on the next visit.
    /// </remarks>
    public bool IsFtuxCompleted => ActiveFtuxStep == FtuxStep.Complete;

    private static IDollhouseService? Room => CoreServices.Get<IDollhouseService>();
    /// <summary>The saved step with which the tutorial continues on this visit.</summary>
    private static Step ReachedStep =>
        (Step)SaveManager.Instance.Load(FtuxSaveKeys.DollhouseFtuxReached, (int)Step.Welcome);
    private FtuxDollhouseData Data => _ftuxDollhouseDataHandle.Result!;

    // ---- Start: when everything has loaded, in any order ----

    public void DefineTrayPositions(
        Transform trayCenterTransform,
        Transform trayDragTransform,
        Transform editButtonTransform,
        Transform textureTabTransform)
    {
        _trayCentreTransform = trayCenterTransform;
        _trayDragTransform = trayDragTransform;
        _editButtonTransform = editButtonTransform;
        _textureTabTransform = textureTabTransform;
    }

    public void RegisterProp(string tag, EditModeProp prop)
    {
        if (IsFtuxCompleted) return;
        if (tag == FtuxDollhouseTags.FtuxDollhouseTansy.Value && prop is FurniturePlacementAnimatedProp tansy)
        {
            _tansyProp = tansy;
            tansy.BlockNonAnchorPlacement = true;
            tansy.Anchored += OnTansyAnchored;
            tansy.OnEditModeTap += OnTansyReleased;
            tansy.DragEnded += _ => OnTansyReleased();      // also after a slow tap, which picks her up for a moment
        }
        else if (tag == FtuxDollhouseTags.FtuxDollhouseChair.Value)
        {
            _seatProp = prop;
            prop.SetDraggableTouchBlocked(true);
        }
    }

    public void Initialize()
    {
        if (CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true } screens)
            screens.LoadingScreenHidden += OnLoadingScreenHidden;
        else
            OnLoadingScreenHidden(null, null);
    }

    private void OnLoadingScreenHidden(ILoadingScreensService? screens, ILoadingScreen? screen)
    {
        screens?.LoadingScreenHidden -= OnLoadingScreenHidden;
        _isRoomReady = true;
        TryStartFtux();
    }

    private void TryStartFtux()
    {
        if (!_isRoomReady || !_ftuxDollhouseDataHandle.IsDone) return;
        if (_ftuxDollhouseDataHandle.Error is { } error)
        {
            Log.Exception(error);
            Log.Error("Could not connect to a vital service! Dollhouse FTUX will not run properly.");
            // Without a saved step, the tutorial would count as complete on the next visit.
            SaveProgress(ReachedStep);
            End();
            return;
        }
        _hintsManager = new(Data);
        CoreServices.Get<IDollhouseCameraService>()?.LockCamera();
        Room!.PropReleased += OnItemReleased;
        Room.BrushReleased += OnItemReleased;
        _telemetry.OnFtuxStarted();
        _stateMachine.SetState(FtuxDollhouseState.GetName(Step.Welcome));
        _stateMachine.SetAutoUpdateEnabled(true);
    }

    // ---- Voiceovers and hints ----

    private float Say(VoiceoverResource? voiceover)
    {
        if (voiceover == null) return 0;
        _voiceoverPlayer.Play(voiceover);
        return GetDuration(voiceover);
    }

    /// <summary>
    /// Returns the duration in seconds, in the player's current language. Reads <c>AudioClip</c> first: this loads the
    /// clip for the current language and updates <c>PlaybackDuration</c>.
    /// </summary>
    private static float GetDuration(VoiceoverResource? voiceover) =>
        voiceover == null || voiceover.AudioClip is null ? 0 : voiceover.PlaybackDuration;

    /// <summary>Plays a voiceover immediately, and stops all others.</summary>
    private float PlayNow(VoiceoverResource? voiceover)
    {
        VoiceoverManager.Instance.Stop();
        return Say(voiceover);
    }

    private void RunAfter(float seconds, Action nextAction)
    {
        _nextAction = nextAction;
        _nextActionDelayTimer.Duration = seconds;
        _nextActionDelayTimer.Start();
    }

    private void ShowTrayHint(PointerType type, float delay, VoiceoverResource? voice) =>
        _hintsManager!.ShowDragPointerHint(type, delay, delay, _trayCentreTransform!, _trayDragTransform!, voice);

    public void OnDragStarted() => _hintsManager?.PausePointerHint();

    private void OnItemReleased(bool success) => _hintsManager!.ResumePointerHint(HintDelayOffset);

    private static bool IsEmpty(string tray) =>
        CoreServices.Get<IInventoryService>()?.GetCollection(tray).Any(static item => item.Quantity > 0) != true;

    /// <summary>Saves the reached step first, and then the room.</summary>
    /// <remarks>A saved room without a saved step would mean that the tutorial is complete.</remarks>
    private void SaveProgress(Step reached)
    {
        SaveManager.Instance.Save(FtuxSaveKeys.DollhouseFtuxReached, Math.Max((int)reached, (int)ReachedStep));
        SaveRoom();
    }

    /// <summary>Saves the room. From now on, every further change to the room is saved automatically.</summary>
    private void SaveRoom()
    {
        if (CoreServices.Get<IDollhousePropService>() is not { } room) return;
        room.CanSaveData = true;
        room.SaveProxiesAndData();
        _seatProp?.CharacterPropFurniture?.SaveSlotData();
    }

    // ---- Seating Tansy ----

    private void EnterWelcomeStep()
    {
        ActiveFtuxStep = FtuxStep.Welcome;
        if (ReachedStep > Step.Welcome && _tansyProp is { IsSeated: true } tansy)
        {
            tansy.SetDraggableTouchBlocked(true);
            tansy.BlockNonAnchorPlacement = false;
            _stepEndTrigger.Invoke();
            return;
        }
        float duration = Say(Data.VOFirstWelcome);
        if (_tansyProp == null || _seatProp == null)
        {
            Log.Error("Room tutorial: Tansy or her seat not found, step skipped");
            RunAfter(duration + GenericDelayOffset, _stepEndTrigger.Invoke);
            return;
        }
        // The player has seated Tansy before the end of the welcome.
        if (_tansyProp.IsSeated)
        {
            _tansyProp.SetDraggableTouchBlocked(true);
            RunAfter(duration + GenericDelayOffset, OnTansyAnchored);
            return;
        }
        _hintsManager!.ShowDragPointerHint(
            PointerType.Hand,
            FirstHandHintStartTime,
            duration,
            _tansyProp.Transform,
            _seatProp.Transform,
            Data.VODragTansyPrompt);
    }

    private void OnTansyReleased()
    {
        if (ActiveFtuxStep != FtuxStep.Welcome || _tansyProp is not { IsSeated: false } tansy) return;
        _touchesOnTansy++;
        if (_touchesOnTansy < TouchesUntilSeated) return;
        if (_seatProp?.CharacterPropFurniture is not { } seat) return;
        var position = tansy.Transform.Position;
        if (!seat.CharacterDroppedOnFurniture(seat.Transform.Position, tansy, automaticDrop: false)) return;
        // Unlike after a drag, Tansy is not at the seat yet, and not sitting down.
        tansy.GlideFrom(position);
        seat.TriggerAnimation(tansy);
        OnTansyAnchored();
    }

    private void OnTansyAnchored()
    {
        if (ActiveFtuxStep != FtuxStep.Welcome) return;
        _tansyProp!.Anchored -= OnTansyAnchored;
        _tansyProp.SetDraggableTouchBlocked(true);
        _tansyProp.BlockNonAnchorPlacement = false;
        _hintsManager!.HidePointerHint(PointerType.Hand);
        SaveProgress(Step.EditButton);
        RunAfter(PlayNow(Data.VOTansyComfy) + GenericDelayOffset, _stepEndTrigger.Invoke);
        _telemetry.OnFtuxStepCompleted(EventTelemetry.EventPropertyValue.place_tansy);
    }

    // ---- Opening the trays ----

    private void EnterEditButtonStep()
    {
        ActiveFtuxStep = FtuxStep.FurnitureTab;              // the edit button opens the trays
        float delay = (ReachedStep > Step.FurnitureDrag ? 0 : Say(Data.VORoomEmpty)) + HintDelayOffset;
        _hintsManager!.ShowTapPointerHint(PointerType.Hand, delay, delay, _editButtonTransform!, Data.VORoomEdit);
        Room!.EditModeEntered += OnEditButtonPressed;
    }

    private void OnEditButtonPressed(bool editModeEnabled)
    {
        if (!editModeEnabled) return;
        Room!.EditModeEntered -= OnEditButtonPressed;
        VoiceoverManager.Instance.Stop();
        _hintsManager!.HidePointerHint(PointerType.Hand);
        _stepEndTrigger.Invoke();
    }

    // ---- Taking furniture out of its tray ----

    private void EnterFurnitureDragStep()
    {
        ActiveFtuxStep = FtuxStep.FurnitureDrag;
        if (ReachedStep > Step.FurnitureDrag || IsEmpty(EditModeUI.FurnitureTabInventoryId)) _stepEndTrigger.Invoke();
        else ShowTrayHint(PointerType.Hand, Say(Data.VOLastItemWon) + HintDelayOffset, Data.VODragProp);
    }

    public void AddSpawnedFurniture(EditModeProp prop) => prop.DragEnded += OnFurnitureReleased;

    /// <summary>
    /// Praises the player even if there was no space and the furniture has returned to its tray: the player has
    /// followed the instructions.
    /// </summary>
    private void OnFurnitureReleased(bool success)
    {
        if (ActiveFtuxStep != FtuxStep.FurnitureDrag) return;                  // the player goes on furnishing
        ActiveFtuxStep = FtuxStep.PostFurnitureDrag;
        _hintsManager!.HidePointerHint(PointerType.Hand);
        SaveProgress(Step.TextureTab);
        RunAfter(PlayNow(Data.VODragPropCongrats) + GenericDelayOffset, _stepEndTrigger.Invoke);
    }

    // ---- Painting a wall ----

    private void EnterTextureTabStep()
    {
        ActiveFtuxStep = FtuxStep.TextureTab;
        if (IsEmpty(EditModeUI.TextureTabInventoryId))
        {
            _stepEndTrigger.Invoke();
            return;
        }
        float hintDelay = GetDuration(Data.VOSelectTextureTab) + HintDelayTextureTabOffset;
        _hintsManager!.ShowTapPointerHint(
            PointerType.Hand, hintDelay, 0, _textureTabTransform!, Data.VOSelectTextureTab);
    }

    public void OnTextureTabOpened()
    {
        if (ActiveFtuxStep != FtuxStep.TextureTab) return;
        VoiceoverManager.Instance.Stop();
        _hintsManager!.HidePointerHint(PointerType.Hand);
        _stepEndTrigger.Invoke();
    }

    /// <summary>Points at the paints again. Until then, the player can go on furnishing.</summary>
    public void OnFurnitureTabOpened()
    {
        if (ActiveFtuxStep != FtuxStep.TextureDrag) return;
        _hintsManager!.HidePointerHint(PointerType.Brush);
        _stateMachine.SetState(FtuxDollhouseState.GetName(Step.TextureTab));
    }

    private void EnterTextureDragStep()
    {
        ActiveFtuxStep = FtuxStep.TextureDrag;
        if (IsEmpty(EditModeUI.TextureTabInventoryId)) _stepEndTrigger.Invoke();
        else ShowTrayHint(PointerType.Brush, Say(Data.VODescribeTextureTab) + HintDelayOffset, Data.VODragTexture);
    }

    public void OnTexturePainted()
    {
        if (ActiveFtuxStep != FtuxStep.TextureDrag) return;
        _hintsManager!.HidePointerHint(PointerType.Brush);
        PlayNow(Data.VODragTextureCongrats);
        _stepEndTrigger.Invoke();
    }

    // ---- End ----

    private void EnterRestoreStep()
    {
        ActiveFtuxStep = FtuxStep.Restore;
        CoreServices.Get<IDollhouseCameraService>()?.UnlockCamera();
        CoreServices.Get<IFtuxService>()?.SetDollhouseFtuxCompleted(true);
        SaveManager.Instance.Remove(FtuxSaveKeys.DollhouseFtuxReached);
        SaveRoom();
        End();
        _telemetry.OnFtuxEnded();
        RunAfter(GetDuration(Data.VODragTextureCongrats) + HintDelayOffset, () => Say(Data.VOCharacterPrompt));
    }

    private void End()
    {
        ActiveFtuxStep = FtuxStep.Complete;
        _tansyProp?.BlockNonAnchorPlacement = false;
        foreach (var prop in (EditModeProp?[])[_seatProp, _tansyProp])
            if (prop != null) prop.SetDraggableTouchBlocked(false);
        Guard.Raise(FtuxComplete);
    }
}
