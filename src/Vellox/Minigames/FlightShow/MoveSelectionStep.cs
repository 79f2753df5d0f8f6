using Kestry.Core;
using Kestry.Inventory;
using Kestry.UI;
using Kestry.UI.Components;
using Kestry.Vellox.Audio;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>
/// The player chooses the aerobatic figures of the show, such as a loop, and starts the show with the checkmark button.
/// </summary>
public sealed class MoveSelectionStep : FlightShowMinigameStep
{
    private const string OwnedMoves = "Move";

    private MoveSelectionController? _moveSelectionController;
    private Panel? _checkmarkPanel;
    private UIButton? _checkmarkButton;
    private MovesTray? _movesTray;
    // The second narration replaces the first one when all figures are chosen.
    private Narration? _trayNarration, _checkmarkNarration;

    public AssetReference? CheckmarkPrefabReference { get; set; }
    public AssetReference? ThreeMovesPrefabReference { get; set; }
    // For shows with four or five aerobatic figures. Not used yet.
    public AssetReference? FourMovesPrefabReference { get; set; }
    public AssetReference? FiveMovesPrefabReference { get; set; }
    public AssetReference? MovesTrayPrefabReference { get; set; }
    public MoveCollection? MoveCollection { get; set; }

    public override bool IsLoaded =>
        QuitHandler is not null
        && Character is not null
        && _moveSelectionController is { IsLoaded: true }
        && _checkmarkPanel is not null
        && _movesTray is not null;

    public override void Load()
    {
        LoadQuitHandler();
        LoadCharacter();
        _moveSelectionController = new(FlightShowConfig.MoveCount, ThreeMovesPrefabReference, RootTransform);
        var selection = _moveSelectionController;
        selection.SlotsFilled += OnSelectionSlotsFilled;
        WhenLoaded(selection.Slots, _ =>
        {
            if (!selection.IsLoaded)
                throw new InvalidOperationException("The slots for the chosen figures could not be loaded.");
        });
        Create(CheckmarkPrefabReference, instance =>
        {
            _checkmarkPanel = instance.InChildren<Panel>(inactive: true);
            _checkmarkButton = instance.InChildren<UIButton>(inactive: true);
            _checkmarkNarration = instance.Need<Narration>();
        });
        Create(MovesTrayPrefabReference, instance =>
        {
            _movesTray = instance.Need<MovesTray>();
            _trayNarration = instance.Need<Narration>();
        });
        base.Load();
    }

    public override void StartStep()
    {
        base.StartStep();
        QuitHandler!.Show();
        _moveSelectionController!.Show();
        var owned = GetOwnedMoves();
        MoveDefinition[] locked = MoveCollection == null ? [] : [.. MoveCollection.Moves.Except(owned)];
        _movesTray!.SetupTrayItems(owned, Choose, locked);
        _movesTray.Show();
    }

    private void Choose(MoveDefinition move)
    {
        _trayNarration!.ReportProgress();
        Onlooker?.Laugh();
        _moveSelectionController!.AddMove(move);
    }

    /// <summary>Returns the aerobatic figures that the player owns, and marks new ones as seen.</summary>
    private List<MoveDefinition> GetOwnedMoves()
    {
        var moves = MoveCollection == null ? [] : MoveCollection.Moves.ToList();
        if (CoreServices.Get<IInventoryService>() is not { } inventory) return moves;
        var owned = inventory.GetCollection(OwnedMoves);
        if (owned.GetNewItems() is { Count: > 0 } newItems)
        {
            foreach (var item in newItems) item.IsNew = false;
            ItemCollection.Save(owned);
        }
        return moves.FindAll(move => owned.Get(move.ID) is not null);
    }

    // ---- Start of the show ----

    private void OnSelectionSlotsFilled()
    {
        _checkmarkButton!.ButtonFiredResponse += OnCheckmarkButtonFired;
        _movesTray!.StopInactivity();
        _trayNarration!.Finish();
        _checkmarkPanel!.Show();
        _checkmarkNarration!.Enabled = true;
    }

    private void OnCheckmarkButtonFired()
    {
        _checkmarkButton!.ButtonFiredResponse -= OnCheckmarkButtonFired;
        _checkmarkPanel!.Hide();
        _checkmarkNarration!.Enabled = false;
        _moveSelectionController!.Hidden += OnSelectionPanelHidden;
        _movesTray!.Hide();
        _moveSelectionController.Hide();
    }

    private void OnSelectionPanelHidden(IHideable panel)
    {
        panel.Hidden -= OnSelectionPanelHidden;
        EndStep();
    }

    public override void EndStep()
    {
        Data?.Set([.. _moveSelectionController!.MoveDefinitions.Select(static move => move!)]);
        base.EndStep();
    }

    protected override void Release()
    {
        _moveSelectionController?.Dispose();
        _moveSelectionController = null;
        _checkmarkPanel = null;
        _checkmarkButton = null;
        _movesTray = null;
        _trayNarration = null;
        _checkmarkNarration = null;
        base.Release();
    }
}

public sealed class MoveSelectionStepAsset : MinigameStepAsset
{
    [Authored] private AssetReference? _characterPrefabReference = null;
    [Authored] private Vector3 _characterStartPosition = default;
    [Authored] private AssetReference? _quitHandlerPrefabReference = null;
    [Authored] private AssetReference? _checkmarkPrefabReference = null;
    [Authored] private AssetReference? _threeMovesHandlerPrefabReference = null;
    [Authored] private AssetReference? _fourMovesHandlerPrefabReference = null;
    [Authored] private AssetReference? _fiveMovesHandlerPrefabReference = null;
    [Authored] private AssetReference? _movesTrayPrefabReference = null;
    [Authored] private MoveCollection? _moveCollection = null;

    public override IMinigameStep Instantiate() => new MoveSelectionStep
    {
        CharacterPrefabReference = _characterPrefabReference,
        CharacterStartPosition = _characterStartPosition,
        QuitHandlerPrefabReference = _quitHandlerPrefabReference,
        CheckmarkPrefabReference = _checkmarkPrefabReference,
        ThreeMovesPrefabReference = _threeMovesHandlerPrefabReference,
        FourMovesPrefabReference = _fourMovesHandlerPrefabReference,
        FiveMovesPrefabReference = _fiveMovesHandlerPrefabReference,
        MovesTrayPrefabReference = _movesTrayPrefabReference,
        MoveCollection = _moveCollection
    };
}
