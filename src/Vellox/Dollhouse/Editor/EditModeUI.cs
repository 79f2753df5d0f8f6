using Kestry.Core;
using Kestry.Flow;
using Kestry.Inventory;
using Kestry.UI;
using Kestry.Vellox.Audio;
using Kestry.Vellox.CrystalLumenhall;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;
using Kestry.Vellox.WorldMap;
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

    [Authored] private EditBarTabButton[] _tabs = [];
    [Authored] private KUIPanel? _editBarPanel = null, _editButtonPanel = null, _cancelPanel = null;
    [Authored] private KUIButton? _editButton = null, _closeButton = null;
    /// <summary>They lead away from the room.</summary>
    [Authored] private KUIButton[] _exitButtons = [];
    [Authored] private WorldMapPanel? _mainMenuPanel = null;
    [Authored] private EditButtonBadge? _editButtonBadge = null;
    [Authored] private EditModePropDragHandler? _editModePropDragHandler = null;
    [Authored] private EditModeBrushDragHandler? _editModeBrushDragHandler = null;
    [Authored] private DollhouseKUIDropZone? _propDropZone = null;
    /// <summary>For the lesson's pointers.</summary>
    [Authored] private Transform? _trayCentreTarget = null, _trayDragOutTarget = null, _editButtonCentreTarget = null, _textureTabCentreTarget = null;
    [Authored] private AudioClip? _sfxUITabsIn = null, _sfxUITabsOut = null, _sfxUITabSelect = null;

    private readonly EditPeriod _period = new();
    private IDollhouseService? _dollhouseService;
    private EditBarTabButton _activeTab = null!;
    private (ItemCollection Tray, IItem? Item)? _taken;      // on its way into the room; of friends there are always more
    private bool _editBarOpen, _isMenuHidden;

    private static IFtuxDollhouseService? Lesson => CoreServices.Get<IFtuxDollhouseService>();
    private static bool IsFtuxComplete => Lesson?.IsFtuxCompleted ?? !CrystalLumenhallStage.IsFtuxIncomplete;
    /// <summary>The lesson offers one thing at a time.</summary>
    private static bool Allows(FtuxStep step) => IsFtuxComplete || Lesson?.ActiveFtuxStep == step;

    private static ItemCollection? CollectionOf(EditBarTabButton tab) => CoreServices.Get<IInventoryService>()?.GetCollection(tab.TabInventoryId);

    // ---- Life ----

    protected override void OnWake()
    {
        DollhouseTags.DollhouseUIManager.Add(this);
        foreach (var panel in (KUIPanel[])[_editBarPanel!, _editButtonPanel!, _cancelPanel!]) panel.Hide(null, snap: true);
        foreach (var tab in _tabs)
        {
            tab.ButtonPressed += OnTabButtonPressed;
            tab.Carousel.OnItemDraggedOut += TakeOut;
            tab.Carousel.OnItemTapped += item => TakeOut(item, null);
        }
        _editButton!.Released += _ =>
        {
            if (Allows(FtuxStep.FurnitureTab)) Open();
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
        _dollhouseService.PropDragged += OnDragStarted;
        _dollhouseService.PropReleased += OnItemReleased;
        _dollhouseService.BrushReleased += OnItemReleased;
        _activeTab = _tabs[0];
        if (IsFtuxComplete) Open();
        else BeginLesson();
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
        _activeTab = Array.Find(_tabs, static tab => tab.TabInventoryId == FurnitureTabInventoryId)!;
        if (Lesson is { } lesson)
        {
            lesson.DefineTrayPositions(_trayCentreTarget!, _trayDragOutTarget!, _editButtonCentreTarget!, _textureTabCentreTarget!);
            lesson.FtuxComplete += OnFtuxComplete;
        }
        _dollhouseService!.SetStatus(false);
        Arrange();
    }

    /// <summary>From now on all of it is the child's.</summary>
    private void OnFtuxComplete()
    {
        Lesson!.FtuxComplete -= OnFtuxComplete;
        if (CoreServices.Get<IDollhousePropService>() is { } room)
        {
            room.CanSaveData = true;
            room.SaveProxiesAndData();
        }
        SaveCollections();
        SwitchTo(_tabs[0]);
        Arrange();
    }

    private void OnTargetPainted(string id)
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
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.BackButtonReleased += OnCloseButtonPressed;
        _activeTab.SetTabActive(true);
        PlayUISFX(_sfxUITabsIn);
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
        CoreServices.Get<IDollhousePropService>()?.SaveProxiesAndData();
        SaveCollections();
        _period.Report(_dollhouseService);
        PlayUISFX(_sfxUITabsOut);
        Arrange();
    }

    private void SaveCollections()
    {
        if (!IsFtuxComplete) return;
        foreach (var tab in _tabs)
            if (CollectionOf(tab) is { } collection) ItemCollection.Save(collection);
    }

    private void OnTabButtonPressed(EditBarTabButton pressed)
    {
        bool isTexture = pressed.TabInventoryId == TextureTabInventoryId;
        if (pressed == _activeTab || !IsFtuxComplete && !(isTexture && Allows(FtuxStep.TextureTab))) return;
        SwitchTo(pressed);
        PlayUISFX(_sfxUITabSelect);
        if (isTexture) Lesson?.OnTextureTabOpened();
    }

    private void SwitchTo(EditBarTabButton tab)
    {
        _activeTab.SetTabActive(false);
        _activeTab = tab;
        tab.SetTabActive(_editBarOpen);
    }

    /// <summary>Whatever has happened, what belongs on the screen now slides in, and all else out.</summary>
    private void Arrange()
    {
        bool isCarrying = _editBarOpen && (_dollhouseService!.HeldProps > 0 || _dollhouseService.PaintingActive);
        if (_editBarOpen && !isCarrying) _editBarPanel!.Show(null, snap: false);
        else _editBarPanel!.Hide(PutTrayAway, snap: false);
        Slide(_cancelPanel!, isCarrying && IsFtuxComplete);
        if (!_editBarOpen) _editButtonBadge!.Refresh();
        Slide(_editButtonPanel!, !_editBarOpen);
        bool isMenuHidden = isCarrying || !IsFtuxComplete;
        if (isMenuHidden == _isMenuHidden) return;
        _isMenuHidden = isMenuHidden;
        if (isMenuHidden) _mainMenuPanel!.Hide();
        else _mainMenuPanel!.Show();

        static void Slide(KUIPanel panel, bool isIn)
        {
            if (isIn) panel.Show(null, snap: false);
            else panel.Hide(null, snap: false);
        }
    }

    /// <summary>While something is carried it keeps its pictures.</summary>
    private void PutTrayAway()
    {
        if (!_editBarOpen) _activeTab.SetTabActive(false);
    }

    // ---- Things come out, and are put down ----

    /// <param name="e">Of the finger that has pulled it out; a tap has none.</param>
    private void TakeOut(KUICarouselItem tile, PointerEvent? e)
    {
        if (!_editBarOpen || !_dollhouseService!.IsTrayInteractable || _editModeBrushDragHandler!.BrushActive) return;
        var reference = new AssetReference(tile.ItemGuid);
        if (!reference.KeyIsValid) Log.Warning($"nobody knows what {tile.Id} looks like; it stays in its tray");
        else if (_activeTab.TabInventoryId != TextureTabInventoryId) BringProp(tile.Id, reference, e);
        else if (e is not null)
        {
            _editModeBrushDragHandler.Carry(tile.Id, reference, e);
            OnDragStarted();
        }
    }

    private void BringProp(string id, AssetReference reference, PointerEvent? e)
    {
        if (!Allows(FtuxStep.FurnitureDrag)) return;
        bool isFriend = _activeTab.TabInventoryId == CharacterTabInventoryId;
        if (CoreServices.Get<IDollhousePropService>() is not { } room || CollectionOf(_activeTab) is not { } collection || collection.Get(id) is not { } item) return;
        if (!isFriend && !collection.Remove(item)) return;
        _taken = (collection, isFriend ? null : item);
        if (!VoiceoverManager.IsInstanceNull) VoiceoverManager.Instance.Stop();
        var proxy = room.Bring(id, reference, isUnique: isFriend);
        _editModePropDragHandler!.Carry(proxy, e);
        _activeTab.Carousel.RefreshContent();
    }

    private void OnPropLoaded(EditModeProp prop)
    {
        _period.Place(prop.Id);
        if (!IsFtuxComplete) Lesson?.AddSpawnedFurniture(prop);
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
        if (_editBarOpen) _activeTab.Carousel.RefreshContent();
    }

    /// <summary>The room is stored first, then the tray: whoever ends the program in between has the thing twice rather than not at all.</summary>
    private void OnItemReleased(bool success)
    {
        if (_taken is var (tray, _) && !_editModePropDragHandler!.IsBusy)
        {
            _taken = null;
            CoreServices.Get<IDollhousePropService>()?.SaveList();
            if (IsFtuxComplete) ItemCollection.Save(tray);
        }
        if (_editBarOpen) _activeTab.Carousel.RefreshContent();
        Arrange();
    }

    private static void PlayUISFX(AudioClip? clip) => CoreServices.Get<IAudioService>()?.PlaySFX(clip, isStageSFX: false);
}
