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
/// The screen with which the child furnishes: a bar with trays, a brush for what is painted, and a chest that takes things back. While something is
/// carried the bar makes room for it, and the chest comes.
/// </summary>
public sealed class EditModeUI : Component
{
    public const string CharacterTabInventoryId = "Character", FurnitureTabInventoryId = "Furniture", TextureTabInventoryId = "Texture";

    [Authored] private EditModeUIAnimator? _animator = null;
    [Authored] private KUIButton? _editButton = null, _closeButton = null;
    /// <summary>They lead away from the room.</summary>
    [Authored] private KUIButton[] _exitButtons = [];
    [Authored] private EditModePropDragHandler? _editModePropDragHandler = null;
    [Authored] private EditModeBrushDragHandler? _editModeBrushDragHandler = null;
    [Authored] private DollhouseKUIDropZone? _propDropZone = null;
    [Authored] private AudioClip? _refusedSFX = null;
    /// <summary>The bar is open as soon as the child comes in.</summary>
    [Authored] private bool _isInEditModeFromStart = true;

    private readonly EditPeriod _period = new();
    private IDollhouseService? _dollhouseService;
    private (ItemCollection Tray, IItem? Item)? _taken;      // on its way into the room; of friends there are always more
    private bool _editBarOpen;
    private Tween? _headShake;

    private static IFtuxDollhouseService? Lesson => CoreServices.Get<IFtuxDollhouseService>();
    private static bool IsFtuxComplete => Lesson?.IsFtuxCompleted ?? true;
    /// <summary>The lesson offers one thing at a time.</summary>
    private static bool Allows(FtuxStep step) => IsFtuxComplete || Lesson?.ActiveFtuxStep == step;

    private EditBarTabButton ActiveTab => _animator!.ActiveTab;
    private static ItemCollection? CollectionOf(EditBarTabButton tab) => CoreServices.Get<IInventoryService>()?.GetCollection(tab.TabInventoryId);

    // ---- Life ----

    protected override void OnWake()
    {
        DollhouseTags.DollhouseUIManager.Add(this);
        _animator!.Initialize();
        foreach (var tab in _animator.TabBarButtons)
        {
            tab.ButtonPressed += OnTabButtonPressed;
            tab.Carousel.OnItemDraggedOut += TakeOut;
            tab.Carousel.OnItemTapped += item => TakeOut(item, null);
        }
        _editButton!.Released += _ =>
        {
            if (Allows(FtuxStep.FurnitureTab)) Open();
            else Refuse(_editButton.Transform);
        };
        _closeButton!.Released += _ => OnCloseButtonPressed();
        foreach (var button in _exitButtons) button.Released += _ => Close();
        _editModePropDragHandler!.OnPropLoaded += OnPropLoaded;
        _editModePropDragHandler.PropFailed += GiveBack;
        _editModeBrushDragHandler!.TargetPainted += OnTargetPainted;
        _propDropZone!.PropDropped += prop => _period.Remove(prop.Id);
    }

    /// <summary>Once the room is there.</summary>
    public void Initialize()
    {
        _dollhouseService = CoreServices.Get<IDollhouseService>()!;
        _dollhouseService.IsTrayInteractable = true;
        _dollhouseService.Trays = _animator!.EditBar;
        _dollhouseService.PropDragged += OnDragStarted;
        _dollhouseService.PropReleased += OnItemReleased;
        _dollhouseService.BrushReleased += OnItemReleased;
        _dollhouseService.Refused += () => CoreServices.Get<IAudioService>()?.PlaySFX(_refusedSFX, isStageSFX: false);
        _dollhouseService.EditModeWanted += () =>
        {
            if (Allows(FtuxStep.FurnitureTab)) Open();
        };
        if (!IsFtuxComplete) BeginLesson();
        else if (_isInEditModeFromStart) Open();
        else BeginClosed();
    }

    protected override void OnPaused(bool paused)
    {
        if (paused && _editBarOpen) SaveCollections();
    }

    protected override void OnQuit() => Close();

    protected override void OnDestroyed()
    {
        DollhouseTags.DollhouseUIManager.Remove(this);
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.BackButtonReleased -= OnCloseButtonPressed;
        if (Lesson is { } lesson) lesson.FtuxComplete -= OnFtuxComplete;
        if (_editBarOpen) SaveCollections();                 // the room has stored itself when it was left
    }

    // ---- The lesson ----

    private void BeginLesson()
    {
        SimulateTabChange(FurnitureTabInventoryId);
        if (Lesson is { } lesson)
        {
            lesson.DefineTrayPositions(_animator!.TrayCentreTarget, _animator.TrayDragOutTarget, _animator.EditButtonCentreTarget, _animator.TextureTabCentreTarget);
            lesson.FtuxComplete += OnFtuxComplete;
        }
        BeginClosed();
    }

    private void BeginClosed()
    {
        _dollhouseService!.SetStatus(false);
        Arrange();
    }

    /// <summary>From now on all of it is the child's.</summary>
    private void OnFtuxComplete()
    {
        Lesson!.FtuxComplete -= OnFtuxComplete;
        SaveCollections();
        SimulateTabChange(CharacterTabInventoryId);
        Arrange();
    }

    private void OnTargetPainted(string id, PaintableTarget target)
    {
        _period.Place(id);
        Lesson?.OnTexturePainted();
    }

    // ---- The bar ----

    private void Open()
    {
        if (_editBarOpen) return;
        _editBarOpen = true;
        _period.Start();
        _dollhouseService!.SetStatus(true);
        SetCharacterNavigationActive(false);
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.BackButtonReleased += OnCloseButtonPressed;
        _animator!.PlaySlideTabsSFX(isTabsIn: true);
        Arrange();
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
        _editModePropDragHandler!.GiveUp();
        _editModeBrushDragHandler!.GiveUp();
        _dollhouseService!.SetStatus(false);                 // puts down what is held
        SetCharacterNavigationActive(true);
        CoreServices.Get<IDollhousePropService>()?.SaveProxiesAndData();
        SaveCollections();
        _period.Report(_dollhouseService);
        _animator!.PlaySlideTabsSFX(isTabsIn: false);
        Arrange();
    }

    /// <summary>A finger that furnishes sends nobody for a walk. Who sits stays where she is.</summary>
    private static void SetCharacterNavigationActive(bool isActive)
    {
        if (CharacterUtilities.ActiveNavigator is { IsOnAnchor: false } navigator) navigator.SetEnabled(isActive);
    }

    private static bool IsRoomStored => CoreServices.Get<IDollhousePropService>() is { CanSaveData: true };

    private void SaveCollections()
    {
        if (!IsRoomStored) return;
        foreach (var tab in _animator!.TabBarButtons)
            if (CollectionOf(tab) is { } collection) ItemCollection.Save(collection);
    }

    private void OnTabButtonPressed(EditBarTabButton pressed)
    {
        if (IsFtuxComplete) Open();                          // it was on its way out
        bool isTexture = pressed.TabInventoryId == TextureTabInventoryId;
        if (pressed == ActiveTab) return;
        if (!IsFtuxComplete && !(isTexture && Allows(FtuxStep.TextureTab)))
        {
            Refuse(pressed.Transform);
            return;
        }
        _animator!.ChangeTab(pressed, playAudio: true);
        if (isTexture) Lesson?.OnTextureTabOpened();
    }

    private void SimulateTabChange(string inventoryId) => _animator!.ChangeTab(_animator.TabBarButtons.First(tab => tab.TabInventoryId == inventoryId), playAudio: false);

    /// <summary>Whatever has happened, what belongs on the screen now slides in, and all else out.</summary>
    private void Arrange()
    {
        bool isCarrying = _editBarOpen && (_dollhouseService!.HeldProps > 0 || _dollhouseService.PaintingActive);
        _animator!.PerformSlide(editBarIn: _editBarOpen && !isCarrying, editButtonIn: !_editBarOpen, cancelIn: isCarrying && IsFtuxComplete, isInstant: false);
        _animator.ToggleWorldMapButtonVisibility(!isCarrying && IsFtuxComplete);
        _closeButton!.Object.SetActive(IsFtuxComplete);      // a button that is seen has to answer
    }

    /// <summary>Not now: it shakes its head.</summary>
    private void Refuse(Transform touched)
    {
        _headShake?.Kill(complete: true);
        _headShake = touched.PunchRotation(new(0, 0, 10), 0.6f, vibrato: 6);
        _dollhouseService!.Refuse();
    }

    // ---- Things come out, and are put down ----

    /// <param name="e">Of the finger that has pulled it out; a tap has none.</param>
    private void TakeOut(KUICarouselItem tile, PointerEvent? e)
    {
        if (!_editBarOpen || !_dollhouseService!.IsTrayInteractable || _editModeBrushDragHandler!.BrushActive) return;
        var reference = new AssetReference(tile.ItemGuid);
        if (!reference.KeyIsValid) Log.Warning($"nobody knows what {tile.Id} looks like; it stays in its tray");
        else if (ActiveTab.TabInventoryId != TextureTabInventoryId && Allows(FtuxStep.FurnitureDrag)) BringProp(tile.Id, reference, e);
        else if (ActiveTab.TabInventoryId != TextureTabInventoryId || e is null) Refuse(tile.Transform);          // a paint wants to be pulled
        else
        {
            _editModeBrushDragHandler.Carry(tile.Id, reference, e);
            OnDragStarted();
        }
    }

    private void BringProp(string id, AssetReference reference, PointerEvent? e)
    {
        bool isFriend = ActiveTab.TabInventoryId == CharacterTabInventoryId;
        if (CoreServices.Get<IDollhousePropService>() is not { } room || CollectionOf(ActiveTab) is not { } collection || collection.Get(id) is not { } item) return;
        if (!isFriend && !collection.Remove(item)) return;
        _taken = (collection, isFriend ? null : item);
        if (e is not null && !VoiceoverManager.IsInstanceNull) VoiceoverManager.Instance.Stop();
        var proxy = room.Bring(id, reference, isUnique: isFriend);
        _editModePropDragHandler!.Carry(proxy, e);
        ActiveTab.Carousel.RefreshContent();
    }

    private void OnPropLoaded(EditModeProp prop)
    {
        _period.Place(prop.Id);
        if (!IsFtuxComplete) Lesson?.AddSpawnedFurniture(prop.Proxy!);
    }

    private void OnDragStarted()
    {
        Lesson?.OnDragStarted();
        Arrange();
    }

    private void GiveBack(EditModePropProxy failed)
    {
        if (_taken is not var (tray, item)) return;
        _taken = null;
        if (item is not null) tray.Add(item);
        if (failed != null) CoreServices.Get<IDollhousePropService>()?.RemoveProxy(failed);
        if (!_editBarOpen) return;
        ActiveTab.Carousel.RefreshContent();
        _animator!.SetupCurrentBar();
    }

    /// <summary>The room is stored first, then the tray: whoever ends the program in between has the thing twice rather than not at all.</summary>
    private void OnItemReleased(bool success)
    {
        if (_taken is var (tray, _) && !_editModePropDragHandler!.IsBusy)
        {
            _taken = null;
            CoreServices.Get<IDollhousePropService>()?.SaveList();
            if (IsRoomStored) ItemCollection.Save(tray);
        }
        if (_editBarOpen) ActiveTab.Carousel.RefreshContent();
        Arrange();
    }
}
