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
/// Shows somebody new how to furnish a room: Tansy is seated, a thing comes out of its tray, a wall is painted. Each of it is the child's at that moment:
/// who leaves in the middle goes on from there, and who has painted has learnt it.
/// </summary>
public sealed class FtuxDollhouseService : IFtuxDollhouseService, IDisposable
{
    private const string FtuxDollhouseDataPath = "Ftux/RoomLesson";
    /// <summary>Seconds between the end of a line and what follows.</summary>
    private const float GenericDelayOffset = 0.5f, HintDelayOffset = 1, HintDelayTextureTabOffset = -1.2f;
    private const float FirstHandHintStartTime = 3;
    private const string FtuxSpawnedPropTagName = "FtuxSpawnedProp";

    private readonly EventWrapper _stepEndTrigger = new();
    private readonly StateMachine _stateMachine = new() { Name = nameof(FtuxDollhouseService) };
    private readonly FtuxTelemetry _telemetry = new(EventTelemetry.EventPropertyValue.cllr_onboarding);
    private readonly FtuxVoiceoverPlayer _voiceoverPlayer = new();
    private readonly Handle<FtuxDollhouseData> _ftuxDollhouseDataHandle;
    private readonly StageTimer _nextActionDelayTimer;
    private Action? _nextAction;
    private FtuxDollhouseHintsManager? _hintsManager;
    private Transform? _trayCentreTransform, _trayDragTransform, _editButtonTransform, _textureTabTransform;
    private EditModeProp? _seatProp, _spawnedProp;
    private FurniturePlacementAnimatedProp? _tansyProp;
    private bool _isRoomReady;

    public event Action? FtuxComplete;

    public FtuxDollhouseService()
    {
        _nextActionDelayTimer = new(this, 0);
        _nextActionDelayTimer.Completed += _ => _nextAction!();
        _stateMachine.Add(new FtuxDollhouseState(Step.Welcome, Step.EditButton, EnterWelcomeStep, _stepEndTrigger));
        _stateMachine.Add(new FtuxDollhouseState(Step.EditButton, Step.FurnitureDrag, EnterEditButtonStep, _stepEndTrigger));
        _stateMachine.Add(new FtuxDollhouseState(Step.FurnitureDrag, Step.TextureTab, EnterFurnitureDragStep, _stepEndTrigger));
        _stateMachine.Add(new FtuxDollhouseState(Step.TextureTab, Step.TextureDrag, EnterTextureTabStep, _stepEndTrigger));
        _stateMachine.Add(new FtuxDollhouseState(Step.TextureDrag, Step.Restore, EnterTextureDragStep, _stepEndTrigger));
        _stateMachine.Add(new FtuxDollhouseState(Step.Restore, Step.None, EnterRestoreStep, _stepEndTrigger));
        _ftuxDollhouseDataHandle = Content.Load<FtuxDollhouseData>(FtuxDollhouseDataPath);
        _ftuxDollhouseDataHandle.Completed += _ => TryStartFtux();
    }

    public void Dispose()
    {
        CoreServices.Get<ILoadingScreensService>()?.LoadingScreenHidden -= OnRoomSeen;
        _stateMachine.SetAutoUpdateEnabled(false);
        _nextActionDelayTimer.Dispose();
        _hintsManager?.Dispose();
        CoreServices.Get<IAudioService>()?.StopVoiceovers();
        _ftuxDollhouseDataHandle.Release();
    }

    public FtuxStep ActiveFtuxStep { get; private set; }
    /// <remarks>Also for this visit alone, when there is nothing to teach with.</remarks>
    public bool IsFtuxCompleted => ActiveFtuxStep == FtuxStep.Complete;

    private static IDollhouseService? Room => CoreServices.Get<IDollhouseService>();
    /// <summary>The step at which somebody who comes back goes on.</summary>
    private static Step Reached => (Step)SaveManager.Instance.Load(FtuxSaveKeys.DollhouseFtuxReached, (int)Step.Welcome);
    private FtuxDollhouseData Data => _ftuxDollhouseDataHandle.Result!;

    // ---- It begins once everything is there, which comes in any order ----

    public void DefineTrayPositions(Transform trayCenterTransform, Transform trayDragTransform, Transform editButtonTransform, Transform textureTabTransform) =>
        (_trayCentreTransform, _trayDragTransform, _editButtonTransform, _textureTabTransform) = (trayCenterTransform, trayDragTransform, editButtonTransform, textureTabTransform);

    public bool AddProp(string tag, EditModePropProxy proxy, EditModeProp prop)
    {
        UpdateProp(tag, proxy, prop);
        return true;
    }

    /// <remarks>What has come anew is bound as the one before it was.</remarks>
    public bool UpdateProp(string tag, EditModePropProxy proxy, EditModeProp prop)
    {
        if (IsFtuxCompleted) return false;
        if (tag == FtuxDollhouseTags.FtuxDollhouseTansy.Value && prop is FurniturePlacementAnimatedProp tansy)
        {
            _tansyProp = tansy;
            tansy.BlockNonAnchorPlacement = true;
            tansy.Anchored += OnTansyAnchored;
        }
        else if (tag == FtuxDollhouseTags.FtuxDollhouseChair.Value)
        {
            _seatProp = prop;
            prop.SetDraggableTouchBlocked(true);
        }
        else if (tag == FtuxSpawnedPropTagName)
        {
            _spawnedProp = prop;
            prop.DragEnded += OnSpawnedFtuxPropTouchEnded;
        }
        else return false;
        return true;
    }

    public void Initialize()
    {
        if (CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true } screens) screens.LoadingScreenHidden += OnRoomSeen;
        else OnRoomSeen(null, null);
    }

    private void OnRoomSeen(ILoadingScreensService? screens, ILoadingScreen? screen)
    {
        screens?.LoadingScreenHidden -= OnRoomSeen;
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
            Keep(Reached);                                   // it is still to come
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

    // ---- What is said, and shown ----

    private float Say(VoiceoverResource? line)
    {
        if (line == null) return 0;
        _voiceoverPlayer.Play(line);
        return LengthOf(line);
    }

    /// <summary>In the player's language, which may have changed since somebody asked.</summary>
    private static float LengthOf(VoiceoverResource? line) => line == null || line.AudioClip is null ? 0 : line.PlaybackDuration;

    /// <summary>At once, whatever was being said.</summary>
    private float Exclaim(VoiceoverResource? line)
    {
        VoiceoverManager.Instance.Stop();
        return Say(line);
    }

    private void After(float seconds, Action nextAction)
    {
        _nextAction = nextAction;
        _nextActionDelayTimer.Duration = seconds;
        _nextActionDelayTimer.Start();
    }

    private void ShowTrayHint(PointerType type, float delay, VoiceoverResource? voice) => _hintsManager!.ShowDragPointerHint(type, delay, delay, _trayCentreTransform!, _trayDragTransform!, voice);

    public void OnDragStarted() => _hintsManager?.PausePointerHint();

    private void OnItemReleased(bool success) => _hintsManager!.ResumePointerHint(HintDelayOffset);

    private static bool IsEmpty(string tray) => CoreServices.Get<IInventoryService>()?.GetCollection(tray).Any(static item => item.Quantity > 0) != true;

    /// <summary>First how far the lesson is: a stored room alone would mean that there is nothing to learn.</summary>
    private void Keep(Step reached)
    {
        SaveManager.Instance.Save(FtuxSaveKeys.DollhouseFtuxReached, Math.Max((int)reached, (int)Reached));
        StoreRoom();
    }

    /// <summary>From now on it is stored as it stands.</summary>
    private void StoreRoom()
    {
        if (CoreServices.Get<IDollhousePropService>() is not { } room) return;
        room.CanSaveData = true;
        room.SaveProxiesAndData();
        _seatProp?.CharacterPropFurniture?.SaveSlotData();
    }

    // ---- Tansy sits down ----

    private void EnterWelcomeStep()
    {
        ActiveFtuxStep = FtuxStep.Welcome;
        if (Reached > Step.Welcome && _tansyProp is { IsSeated: true } settled)
        {
            settled.SetDraggableTouchBlocked(true);
            settled.BlockNonAnchorPlacement = false;
            _stepEndTrigger.Invoke();
            return;
        }
        float length = Say(Data.VOFirstWelcome);
        if (_tansyProp == null || _seatProp == null)
        {
            Log.Error("nobody wants to sit down; the lesson goes on without");
            After(length + GenericDelayOffset, _stepEndTrigger.Invoke);
            return;
        }
        if (_tansyProp.IsSeated)                             // the child was quicker than the welcome
        {
            _tansyProp.SetDraggableTouchBlocked(true);
            After(length + GenericDelayOffset, OnTansyAnchored);
            return;
        }
        _hintsManager!.ShowDragPointerHint(PointerType.Hand, FirstHandHintStartTime, length, _tansyProp.Transform, _seatProp.Transform, Data.VODragTansyPrompt);
    }

    private void OnTansyAnchored()
    {
        if (ActiveFtuxStep != FtuxStep.Welcome) return;
        _tansyProp!.Anchored -= OnTansyAnchored;
        _tansyProp.SetDraggableTouchBlocked(true);
        _tansyProp.BlockNonAnchorPlacement = false;
        _hintsManager!.HidePointerHint(PointerType.Hand);
        Keep(Step.EditButton);
        After(Exclaim(Data.VOTansyComfy) + GenericDelayOffset, _stepEndTrigger.Invoke);
        _telemetry.OnFtuxStepCompleted(EventTelemetry.EventPropertyValue.place_tansy);
    }

    // ---- The bar opens ----

    private void EnterEditButtonStep()
    {
        ActiveFtuxStep = FtuxStep.FurnitureTab;
        float delay = (Reached > Step.FurnitureDrag ? 0 : Say(Data.VORoomEmpty)) + HintDelayOffset;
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

    // ---- Something comes out of its tray ----

    private void EnterFurnitureDragStep()
    {
        ActiveFtuxStep = FtuxStep.FurnitureDrag;
        if (Reached > Step.FurnitureDrag || IsEmpty(EditModeUI.FurnitureTabInventoryId)) _stepEndTrigger.Invoke();
        else ShowTrayHint(PointerType.Hand, Say(Data.VOLastItemWon) + HintDelayOffset, Data.VODragProp);
    }

    public void AddSpawnedFurniture(EditModePropProxy proxy)
    {
        var monitor = proxy.Object.Add<FtuxDollhousePropLoadingMonitor>();
        monitor.Tag = FtuxSpawnedPropTagName;
        monitor.TryReportToFtux();
    }

    /// <summary>It is praised also when there was no room for it and it has gone back: the child has done what it was shown.</summary>
    private void OnSpawnedFtuxPropTouchEnded(bool success)
    {
        ActiveFtuxStep = FtuxStep.PostFurnitureDrag;
        _spawnedProp!.DragEnded -= OnSpawnedFtuxPropTouchEnded;
        _spawnedProp.SetDraggableTouchBlocked(true);
        _hintsManager!.HidePointerHint(PointerType.Hand);
        Keep(Step.TextureTab);
        After(Exclaim(Data.VODragPropCongrats) + GenericDelayOffset, _stepEndTrigger.Invoke);
    }

    // ---- A wall is painted ----

    private void EnterTextureTabStep()
    {
        ActiveFtuxStep = FtuxStep.TextureTab;
        if (IsEmpty(EditModeUI.TextureTabInventoryId)) _stepEndTrigger.Invoke();
        else _hintsManager!.ShowTapPointerHint(PointerType.Hand, LengthOf(Data.VOSelectTextureTab) + HintDelayTextureTabOffset, 0, _textureTabTransform!, Data.VOSelectTextureTab);
    }

    public void OnTextureTabOpened()
    {
        if (ActiveFtuxStep != FtuxStep.TextureTab) return;
        VoiceoverManager.Instance.Stop();
        _hintsManager!.HidePointerHint(PointerType.Hand);
        _stepEndTrigger.Invoke();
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
        Exclaim(Data.VODragTextureCongrats);
        _stepEndTrigger.Invoke();
    }

    // ---- All of it is the child's ----

    private void EnterRestoreStep()
    {
        ActiveFtuxStep = FtuxStep.Restore;
        CoreServices.Get<IDollhouseCameraService>()?.UnlockCamera();
        CoreServices.Get<IFtuxService>()?.SetDollhouseFtuxCompleted(true);
        SaveManager.Instance.Remove(FtuxSaveKeys.DollhouseFtuxReached);
        StoreRoom();
        End();
        _telemetry.OnFtuxEnded();
        After(LengthOf(Data.VODragTextureCongrats) + HintDelayOffset, () => Say(Data.VOCharacterPrompt));
    }

    private void End()
    {
        ActiveFtuxStep = FtuxStep.Complete;
        _tansyProp?.BlockNonAnchorPlacement = false;
        foreach (var prop in (EditModeProp?[])[_seatProp, _tansyProp, _spawnedProp])
            if (prop != null) prop.SetDraggableTouchBlocked(false);
        Guard.Raise(FtuxComplete);
    }
}
