using Kestry.Core;
using Kestry.Inventory;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>
/// Manages the tiles of a tray. <see cref="Items"/> keeps the sorted order, even if a looping tray moves tiles from one
/// end to the other.
/// </summary>
public sealed class KUICarouselItemManager(KUICarousel carousel)
{
    /// <summary>
    /// ID of the collection of characters. The tray always shows a tile for each character, even while the character
    /// itself is in the room.
    /// </summary>
    private const string CharacterCollection = "Character";
    /// <summary>
    /// Seconds after a tap during which the tray keeps the empty tile (a gap) of an item that has run out.
    /// </summary>
    private const double GapDuration = 1;

    private readonly List<KUICarouselItem> _carouselItems = [];
    private readonly KUICarouselItemComparer _itemButtonComparer = new();
    /// <summary>IDs of all items that were new at some time since the trays were opened.</summary>
    /// <remarks>
    /// IDs are stored instead of tiles, because a tile is destroyed when its item is taken out of the tray.
    /// </remarks>
    private readonly HashSet<string> _newSinceOpening = [];
    private double _gapEndTime;

    public IReadOnlyList<KUICarouselItem> Items => _carouselItems;
    public int NumItems => _carouselItems.Count(static tile => !tile.IsGap);
    /// <summary>True if there are gaps, and none of them has to be kept.</summary>
    internal bool ShouldCloseGaps => !KeepsGaps && _carouselItems.Exists(static tile => tile.IsGap);
    /// <summary>True while something touches the screen, and for a moment after a tap.</summary>
    /// <remarks>
    /// Removing the empty tile moves the other tiles, and a player may be about to touch one of them.
    /// </remarks>
    private bool KeepsGaps => Input.IsTouched || Clock.UnscaledTime < _gapEndTime;
    public bool IsDynamicLoading => carousel.Settings is { DynamicLoading: true };

    private LayoutRect Content => carousel.CarouselRect.Content!;

    // ---- Content ----

    /// <summary>Shows a tile for each item in the inventory collection of this tray.</summary>
    /// <remarks>Existing tiles are reused.</remarks>
    public void PopulateCarousel()
    {
        var settings = carousel.Settings ?? throw new ArgumentNullException(nameof(carousel.Settings));
        var inventory = CoreServices.Get<IInventoryService>()
            ?? throw new ArgumentNullException(nameof(IInventoryService));
        var unearned = settings.ShowUnearnedItems ? Unpack(inventory, settings.PackId) : null;
        if (settings.CollectionId.Length == 0 && unearned is null) throw new ArgumentException("Missing Collection Id");
        var earned = settings.CollectionId.Length > 0 ? inventory.GetCollection(settings.CollectionId) : null;
        bool alwaysShowItem = settings.CollectionId == CharacterCollection;
        var loopStart = FindLoopStart();
        var oldTiles = _carouselItems.ToDictionary(static tile => tile.Id);
        var newTiles = new List<KUICarouselItem>();
        _carouselItems.Clear();
        foreach (var item in (IEnumerable<IItem>?)earned ?? [])
        {
            unearned?.Remove(item, purge: true);
            if (item.Quantity <= 0 && !alwaysShowItem) continue;
            if (oldTiles.Remove(item.ID!, out var tile)) tile.Refresh(item);
            else tile = Make(item);
            _carouselItems.Add(tile);
        }
        foreach (var item in (IEnumerable<IItem>?)unearned ?? [])
        {
            bool hasTile = oldTiles.TryGetValue(item.ID!, out var tile) && tile.IsUnearned;
            if (hasTile) oldTiles.Remove(item.ID!);
            _carouselItems.Add(hasTile ? tile! : Make(item));
        }
        foreach (var oldTile in oldTiles.Values)
            if (!oldTile.IsUnearned && KeepsGaps) _carouselItems.Add(oldTile.LeaveGap());
            else Remove(oldTile);
        SortItems();
        ShowOneGift();
        SetupItems();
        if (newTiles.Count > 0)
        {
            var earnedTile = _carouselItems.Find(tile => !tile.IsUnearned && !tile.IsNew && newTiles.Contains(tile));
            MarkAsSelected(earnedTile ?? _carouselItems[0]);
        }
        Arrange(loopStart);

        KUICarouselItem Make(IItem item)
        {
            var tile = Objects.Copy(settings.ItemTemplate!, Content);
            tile.Initialize(item, earned, alwaysShowItem);
            SetupKUICarouselItem(tile);
            newTiles.Add(tile);
            return tile;
        }
    }

    /// <summary>Returns all items of a pack, in a temporary collection.</summary>
    private static ItemCollection Unpack(IInventoryService inventory, string packId)
    {
        if (packId.Length == 0) throw new ArgumentException("Missing Pack Id");
        var pack = inventory.GetPack(packId) ?? throw new ArgumentException("Invalid Pack Id");
        var all = new ItemCollection("TEMP" + packId);
        inventory.Redeem(all, pack);
        return all;
    }

    /// <summary>Keeps empty tiles for a moment.</summary>
    /// <remarks>
    /// If they were removed immediately, the other tiles would move between two quick taps, and the second tap would
    /// hit the wrong tile.
    /// </remarks>
    internal void FreezePositions() => _gapEndTime = Clock.UnscaledTime + GapDuration;

    /// <summary>Disables the tile before destroying it. Disabling it ends a press that is still in progress.</summary>
    private void Remove(KUICarouselItem tile)
    {
        tile.Object.SetActive(false);
        tile.Transform.SetParent(carousel.Transform);
        Objects.Destroy(tile.Object);
    }

    private void SetupKUICarouselItem(KUICarouselItem tile)
    {
        tile.OnItemTapped += carousel.OnTapped;
        tile.OnItemPressed += carousel.OnPressed;
        if (tile.KUIDragOut is { } drag)
        {
            drag.OnBeginDragPassThrough.Add(carousel.CarouselRect.OnBeginDrag);
            drag.OnDragPassThrough.Add(carousel.CarouselRect.OnDrag);
            drag.OnEndDragPassThrough.Add(carousel.CarouselRect.OnEndDrag);
            drag.OnDraggedOut.Add(carousel.OnDraggedOut);
        }
        if (carousel.AspectRatioSettings is { } layout)
            tile.SetupVisuals(layout.BaseVisualSize, layout.ItemVisualSize, layout.ItemImagePosition);
    }

    // ---- Order ----

    /// <summary>Sorts the tiles, with new items after the known ones.</summary>
    /// <remarks>
    /// An item that the player sees still counts as new until the trays are closed. Otherwise, its tile would move
    /// while the player reaches for it.
    /// </remarks>
    public void SortItems()
    {
        foreach (var tile in _carouselItems)
        {
            if (tile.IsNew) _newSinceOpening.Add(tile.Id);
            tile.WasNewOnOpening = _newSinceOpening.Contains(tile.Id);
        }
        _carouselItems.Sort(_itemButtonComparer);
    }

    /// <summary>
    /// Hides all gift-wrapped tiles except the first. One present shows that there is more to earn; a long row of them
    /// would hide the player's own items.
    /// </summary>
    private void ShowOneGift()
    {
        var shownGift = _carouselItems.Find(static tile => tile.IsUnearned);
        foreach (var tile in _carouselItems) tile.Object.SetActive(!tile.IsUnearned || tile == shownGift);
    }

    /// <summary>Called when the trays are closed.</summary>
    /// <remarks>Items that the player has seen since the trays were opened no longer count as new.</remarks>
    public void ResetNewItems() => _newSinceOpening.Clear();

    /// <summary>Rotates each tile slightly, depending on its position in the tray.</summary>
    public void SetupItems()
    {
        if (carousel.Settings is not { HasRotationAngles: true } settings) return;
        for (int i = 0; i < _carouselItems.Count; i++)
            _carouselItems[i].SetupRotationVisuals(settings.GetRotationAngle(i));
    }

    /// <summary>
    /// Returns the tile at the left end of a looping tray, or null if it is also the first tile in the sorted order.
    /// </summary>
    private KUICarouselItem? FindLoopStart()
    {
        bool isRotated = _carouselItems.Count > 0 && Content.Child(0) != _carouselItems[0].Transform;
        return isRotated ? Content.Child(0).Object.Get<KUICarouselItem>() : null;
    }

    /// <summary>Applies the sorted order to the layout.</summary>
    /// <remarks>A looping tray keeps its scroll position, so that the tiles do not jump under the finger.</remarks>
    private void Arrange(KUICarouselItem? loopStart)
    {
        int startIndex = loopStart is null ? 0 : Math.Max(0, _carouselItems.IndexOf(loopStart));
        for (int i = 0; i < _carouselItems.Count; i++)
            _carouselItems[(startIndex + i) % _carouselItems.Count].Transform.SiblingIndex = i;
        Layout.RebuildNow(Content);
    }

    // ---- Icons ----

    public void LoadVisuals()
    {
        carousel.CarouselRect.Changed.Remove(OnScrollValueChanged);
        if (IsDynamicLoading)
        {
            carousel.CarouselRect.Changed.Add(OnScrollValueChanged);
            UpdateVisualLoading();
        }
        else
            foreach (var tile in _carouselItems) tile.LoadVisual();
    }

    public void OnScrollValueChanged(Vector2 position) => UpdateVisualLoading();

    public void UpdateVisualLoading()
    {
        foreach (var tile in _carouselItems)
        {
            float distance = carousel.CarouselRect.GetViewportDistance((LayoutRect)tile.Transform);
            if (distance <= carousel.Settings!.LoadingThreshold) tile.LoadVisual();
            else if (distance >= carousel.Settings.UnloadingThreshold) tile.UnloadVisual();
        }
    }

    public void UnloadAllVisuals()
    {
        carousel.CarouselRect.Changed.Remove(OnScrollValueChanged);
        foreach (var tile in _carouselItems) tile.UnloadVisual();
    }

    // ---- Selection ----

    /// <summary>Marks all items in the tray as seen. This is saved when the trays are closed.</summary>
    public void SetItemsToSeen()
    {
        foreach (var tile in _carouselItems) tile.ItemIsSeen();
    }

    /// <summary>Selects a tile that was tapped or dragged out. Its item no longer counts as new.</summary>
    internal void Select(KUICarouselItem taken)
    {
        MarkAsSelected(taken);
        taken.ItemIsSeen();
        taken.SetNewItem();
    }

    private void MarkAsSelected(KUICarouselItem selected)
    {
        foreach (var tile in _carouselItems)
            if (tile != selected) tile.SetUnselected();
        selected.SetSelected();
    }

    /// <summary>
    /// Returns the tile that <paramref name="dragOut"/> belongs to, or null if it is no longer in the tray.
    /// </summary>
    public KUICarouselItem? GetDraggedItem(KUIDragOut dragOut) =>
        _carouselItems.Find(tile => tile.KUIDragOut == dragOut);
}
