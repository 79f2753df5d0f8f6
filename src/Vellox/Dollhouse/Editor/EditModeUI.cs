using Kestry.Core;
using Kestry.Flow;
using Kestry.Inventory;
using Kestry.UI;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Dollhouse.Painting;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;
using Kestry.Voiceovers;
using static Kestry.Vellox.Ftux.IFtuxDollhouseService;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>
/// The UI for furnishing a room: a bar with trays, a brush for patterns, and a chest that returns props to their trays.
/// </summary>
/// <remarks>
/// While something is being carried, the bar with the trays is hidden, unless another hand uses it. The chest is then
/// visible, except during the tutorial.
/// </remarks>
public sealed class EditModeUI : Component
{
    public const string CharacterTabInventoryId = "Character", FurnitureTabInventoryId = "Furniture";
    public const string DecorationTabInventoryId = "Decoration", TextureTabInventoryId = "Texture";

    [Authored] private EditModeUIAnimator? _animator = null;
    [Authored] private KUIButton? _editButton = null, _closeButton = null;
    /// <summary>Buttons that leave the room.</summary>
    [Authored] private KUIButton[] _exitButtons = [];
    [Authored] private EditModePropDragHandler? _editModePropDragHandler = null;
    [Authored] private EditModeBrushDragHandler? _editModeBrushDragHandler = null;
    [Authored] private DollhouseKUIDropZone? _propDropZone = null;
    [Authored] private AudioClip? _refusedSFX = null;
    /// <summary>If true, the edit bar opens as soon as the player enters the room.</summary>
    [Authored] private bool _isInEditModeFromStart = true;

    private readonly EditStatistics _period = new();
    private IDollhouseService? _dollhouseService;
    private KUICarouselItem? _lastPaint;                     // the tile of the paint that is still on the brush
    private bool _editBarOpen;
    private TrayUse? _trayUse;
    private Tween? _shake;

    private static IFtuxDollhouseService? Tutorial => CoreServices.Get<IFtuxDollhouseService>();
    private static bool IsFtuxComplete => Tutorial?.IsFtuxCompleted ?? true;
    /// <summary>True if the tutorial is at this step, or has been completed.</summary>
    private static bool Allows(FtuxStep step) => IsFtuxComplete || Tutorial?.ActiveFtuxStep == step;

    /// <summary>True while any hand is carrying a prop or a brush.</summary>
    private bool IsCarrying =>
        _editBarOpen && (_dollhouseService!.HeldProps > 0 || _editModeBrushDragHandler!.BrushActive);
    private EditBarTabButton ActiveTab => _animator!.ActiveTab;
    private static ItemCollection? CollectionOf(EditBarTabButton tab) =>
        CoreServices.Get<IInventoryService>()?.GetCollection(tab.TabInventoryId);

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        DollhouseTags.DollhouseUIManager.Add(this);
        _animator!.Initialize();
        _trayUse = new(_animator.EditBar, () => IsCarrying);
        _trayUse.Start();
        foreach (var tab in _animator.TabBarButtons)
        {
            tab.ButtonPressed += OnTabButtonPressed;
            tab.Carousel.OnItemDraggedOut.Add((tile, e) => TakeOut(tab, tile, e));
            tab.Carousel.OnItemTapped.Add(tile => TakeOut(tab, tile, null));
        }
        _editButton!.Released += _ =>
        {
            if (Allows(FtuxStep.FurnitureTab)) Open();
            else Refuse(_editButton.Transform);
        };
        _closeButton!.Released += _ => OnCloseButtonPressed();
        foreach (var button in _exitButtons) button.Released += _ => Close();
        _editModePropDragHandler!.OnPropLoaded += OnPropLoaded;
        _editModeBrushDragHandler!.TargetPainted += OnTargetPainted;
        _propDropZone!.PropDropped += prop => _period.Remove(prop.Id);
    }

    /// <summary>Connects the UI to the room. Call it after the stage has loaded.</summary>
    public void Initialize()
    {
        _dollhouseService = CoreServices.Get<IDollhouseService>()!;
        _dollhouseService.IsTrayInteractable = true;
        (_dollhouseService.Trays, _dollhouseService.EditButton) = (_animator!.EditBar, _animator.EditButton);
        _dollhouseService.PropDragged += OnDragStarted;
        _dollhouseService.PropReleased += OnItemReleased;
        _dollhouseService.BrushReleased += OnItemReleased;
        _dollhouseService.Refused += () => CoreServices.Get<IAudioService>()?.PlaySFX(_refusedSFX, isStageSFX: false);
        _dollhouseService.RoomTapped += Paint;
        _dollhouseService.EditModeRequested += () =>
        {
            if (Allows(FtuxStep.FurnitureTab)) Open();
        };
        if (!IsFtuxComplete) BeginTutorial();
        else if (_isInEditModeFromStart) Open();
        else BeginClosed();
    }

    protected override void Update()
    {
        if (IsCarrying && _animator!.EditBar.IsShown != _trayUse!.KeepsTraysOpen) UpdatePanels();
    }

    protected override void OnPaused(bool paused)
    {
        if (paused && _editBarOpen) SaveCollections();
    }

    protected override void OnQuit() => Close();

    protected override void OnDestroyed()
    {
        DollhouseTags.DollhouseUIManager.Remove(this);
        _trayUse?.Stop();
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.BackButtonReleased -= OnCloseButtonPressed;
        if (Tutorial is { } tutorial) tutorial.FtuxComplete -= OnFtuxComplete;
        if (_editBarOpen) SaveCollections();                 // the room itself has already been saved by the stage
    }

    // ---- Tutorial ----

    private void BeginTutorial()
    {
        SimulateTabChange(FurnitureTabInventoryId);
        if (Tutorial is { } tutorial)
        {
            tutorial.DefineTrayPositions(
                _animator!.TrayCentreTarget,
                _animator.TrayDragOutTarget,
                _animator.EditButtonCentreTarget,
                _animator.TextureTabCentreTarget);
            tutorial.FtuxComplete += OnFtuxComplete;
        }
        BeginClosed();
    }

    private void BeginClosed()
    {
        _dollhouseService!.SetStatus(false);
        UpdatePanels();
    }

    /// <summary>Unlocks the whole UI.</summary>
    private void OnFtuxComplete()
    {
        Tutorial!.FtuxComplete -= OnFtuxComplete;
        SaveCollections();
        SimulateTabChange(CharacterTabInventoryId);
        UpdatePanels();
    }

    private void OnTargetPainted(string id, PaintableTarget target)
    {
        _period.Place(id);
        Tutorial?.OnTexturePainted();
    }

    // ---- Edit bar ----

    private void Open()
    {
        if (_editBarOpen) return;
        _editBarOpen = true;
        _period.Start();
        _dollhouseService!.SetStatus(true);
        SetCharacterNavigationActive(false);
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.BackButtonReleased += OnCloseButtonPressed;
        _animator!.PlaySlideTabsSFX(isTabsIn: true);
        UpdatePanels();
    }

    private void OnCloseButtonPressed()
    {
        if (IsFtuxComplete) Close();
    }

    private void Close()
    {
        if (!_editBarOpen) return;
        _editBarOpen = false;
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.BackButtonReleased -= OnCloseButtonPressed;
        _editModePropDragHandler!.Cancel();
        _editModeBrushDragHandler!.Cancel();
        _dollhouseService!.SetStatus(false);                 // also puts down the prop that is being dragged
        SetCharacterNavigationActive(true);
        CoreServices.Get<IDollhousePropService>()?.SaveProxiesAndData();
        SaveCollections();
        _period.Report(_dollhouseService);
        _animator!.PlaySlideTabsSFX(isTabsIn: false);
        UpdatePanels();
    }

    /// <summary>
    /// Disables navigation while the player furnishes the room, so that touches don't move the player character. Seated
    /// characters are not affected.
    /// </summary>
    private static void SetCharacterNavigationActive(bool isActive)
    {
        if (CharacterUtilities.ActiveNavigator is { IsOnAnchor: false } navigator) navigator.SetEnabled(isActive);
    }

    private void SaveCollections()
    {
        foreach (var tab in _animator!.TabBarButtons)
            if (CollectionOf(tab) is { } collection) SaveCollection(collection);
    }

    /// <summary>Does nothing at the beginning of the tutorial, until its first step has been completed.</summary>
    private static void SaveCollection(ItemCollection collection)
    {
        if (CoreServices.Get<IDollhousePropService>() is { CanSaveData: true }) ItemCollection.Save(collection);
    }

    private void OnTabButtonPressed(EditBarTabButton pressed)
    {
        if (IsFtuxComplete) Open();                          // the bar may be closing, so open it again
        if (pressed == ActiveTab) return;
        if (!IsAvailable(pressed))
        {
            Refuse(pressed.Transform);
            return;
        }
        _animator!.ChangeTab(pressed, playAudio: true);
        if (pressed.TabInventoryId == TextureTabInventoryId) Tutorial?.OnTextureTabOpened();
        else if (pressed.TabInventoryId == FurnitureTabInventoryId) Tutorial?.OnFurnitureTabOpened();
    }

    /// <summary>
    /// During the tutorial, only the furniture is available, and the paints as soon as the tutorial asks for them.
    /// </summary>
    private static bool IsAvailable(EditBarTabButton tab) => tab.TabInventoryId switch
    {
        FurnitureTabInventoryId => true,
        TextureTabInventoryId => Allows(FtuxStep.TextureTab),
        _ => IsFtuxComplete
    };

    private void SimulateTabChange(string inventoryId) =>
        _animator!.ChangeTab(_animator.TabBarButtons.First(tab => tab.TabInventoryId == inventoryId), playAudio: false);

    /// <summary>Slides in the panels that are needed in the current state, and slides out all others.</summary>
    private void UpdatePanels()
    {
        bool isCarrying = IsCarrying, needsTrays = !isCarrying || _trayUse!.KeepsTraysOpen;
        _animator!.PerformSlide(
            editBarIn: _editBarOpen && needsTrays,
            editButtonIn: !_editBarOpen,
            cancelIn: isCarrying && IsFtuxComplete,
            isInstant: false);
        _animator.ToggleWorldMapButtonVisibility(!isCarrying && IsFtuxComplete);
        // Hidden during the tutorial, because the button has no effect then.
        _closeButton!.Object.SetActive(IsFtuxComplete);
    }

    /// <summary>Shakes a control that is not available now.</summary>
    private void Refuse(Transform touched)
    {
        _shake?.Kill(complete: true);
        _shake = touched.PunchRotation(new(0, 0, 10), 0.6f, vibrato: 6);
        _dollhouseService!.Refuse();
    }

    // ---- Taking items out and placing them ----

    /// <summary>Paints the wall or the floor that the player has tapped, with the paint that was used last.</summary>
    private void Paint(Vector2 tapped)
    {
        if (ActiveTab.TabInventoryId == TextureTabInventoryId && _lastPaint != null)
            TakeOut(ActiveTab, _lastPaint, null, tapped);
    }

    /// <param name="e">The event that dragged the item out, or null after a tap.</param>
    /// <param name="target">The point of the screen to paint, if the player has tapped the room.</param>
    private void TakeOut(EditBarTabButton tab, KUICarouselItem tile, PointerEvent? e, Vector2? target = null)
    {
        if (!_editBarOpen) return;
        if (e is not null) _trayUse!.OnTakenOut(e);
        var reference = new AssetReference(tile.ItemGuid);
        if (!reference.KeyIsValid) Log.Warning($"Item \"{tile.Id}\" has no valid asset reference and can't be placed");
        else if (tab.TabInventoryId != TextureTabInventoryId) TakeOutProp(tab, tile, reference, e);
        else
        {
            _lastPaint = tile;
            _editModeBrushDragHandler!.Carry(tile.Id, reference, e, target);
            OnDragStarted();
        }
    }

    private void TakeOutProp(EditBarTabButton tab, KUICarouselItem tile, AssetReference reference, PointerEvent? e)
    {
        if (CoreServices.Get<IDollhousePropService>() is not { } room || CollectionOf(tab) is not { } tray) return;
        if (tray.Get(tile.Id) is not { } item) return;
        // Characters stay in their tray while they are in the room.
        bool isCharacter = tab.TabInventoryId == CharacterTabInventoryId;
        if (isCharacter && IsHeld(room.GetProxy(reference, bypassActive: true)))
        {
            Refuse(tile.Transform);                          // another finger can't take over the character
            return;
        }
        if (!isCharacter && !tray.Remove(item)) return;
        if (e is not null && !VoiceoverManager.IsInstanceNull) VoiceoverManager.Instance.Stop();
        var proxy = room.Bring(tile.Id, reference, isUnique: isCharacter);
        // Save the room before the tray. If the app is killed in between, the player has the item twice instead of
        // losing it. When the item returns to its tray, the order is reversed.
        room.SaveList();
        SaveCollection(tray);
        _editModePropDragHandler!.Carry(proxy, e, returnToTray: () =>
        {
            if (!isCharacter) tray.Add(item);
            SaveCollection(tray);
            if (proxy != null) room.RemoveProxy(proxy);
            RefreshTrays();
        });
        tab.Carousel.RefreshContent();
    }

    private bool IsHeld(EditModePropProxy? proxy) =>
        proxy != null && (proxy.Prop is { IsHeld: true } || _editModePropDragHandler!.IsCarrying(proxy));

    private void OnPropLoaded(EditModeProp prop)
    {
        _period.Place(prop.Id);
        if (!IsFtuxComplete) Tutorial?.AddSpawnedFurniture(prop);
    }

    private void OnDragStarted()
    {
        Tutorial?.OnDragStarted();
        UpdatePanels();
    }

    private void OnItemReleased(bool success)
    {
        RefreshTrays();
        UpdatePanels();
    }

    /// <summary>Only refreshes the open tray. The others are refreshed when they are opened.</summary>
    private void RefreshTrays()
    {
        if (!_editBarOpen) return;
        ActiveTab.Carousel.RefreshContent();
        _animator!.SetupCurrentBar();
    }
}
