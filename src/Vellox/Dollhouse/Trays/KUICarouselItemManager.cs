using Kestry.Core;
using Kestry.Inventory;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>The cards of a tray, in their order, wherever the tray has turned.</summary>
public sealed class KUICarouselItemManager(KUICarousel carousel)
{
    /// <summary>Friends are always there, however many of them are in the room.</summary>
    private const string FriendsCollection = "Character";
    /// <summary>Seconds after a tap in which a hand may be on its way to another card.</summary>
    private const double ReachingTime = 1;

    private readonly List<KUICarouselItem> _carouselItems = [];
    private readonly KUICarouselItemComparer _itemButtonComparer = new();
    /// <summary>By their ids: some go out of the tray and come back.</summary>
    private readonly HashSet<string> _cameAsNew = [];
    private double _closesUpAt;

    public IReadOnlyList<KUICarouselItem> Items => _carouselItems;
    public int NumItems => _carouselItems.Count(static tile => !tile.IsGap);
    /// <summary>There are gaps, and no hand reaches for the cards beside them any more, or drums on where one was.</summary>
    internal bool ShouldCloseGaps => Clock.UnscaledTime >= _closesUpAt && !Input.IsTouched && _carouselItems.Exists(static tile => tile.IsGap);
    public bool IsDynamicLoading => carousel.Settings is { DynamicLoading: true };

    private LayoutRect Content => carousel.CarouselRect.Content!;

    // ---- What lies there ----

    /// <summary>Cards stay, as far as there is still something to show for them.</summary>
    public void PopulateCarousel()
    {
        var settings = carousel.Settings ?? throw new ArgumentNullException(nameof(carousel.Settings));
        var inventory = CoreServices.Get<IInventoryService>() ?? throw new ArgumentNullException(nameof(IInventoryService));
        var unearned = settings.ShowUnearnedItems ? Unpack(inventory, settings.PackId) : null;
        if (settings.CollectionId.Length == 0 && unearned is null) throw new ArgumentException("Missing Collection Id");
        var earned = settings.CollectionId.Length > 0 ? inventory.GetCollection(settings.CollectionId) : null;
        bool alwaysShowItem = settings.CollectionId == FriendsCollection;
        var first = TurnedTo();
        var spare = _carouselItems.ToDictionary(static tile => tile.Id);
        var made = new List<KUICarouselItem>();
        _carouselItems.Clear();
        foreach (var item in (IEnumerable<IItem>?)earned ?? [])
        {
            unearned?.Remove(item, purge: true);
            if (item.Quantity <= 0 && !alwaysShowItem) continue;
            if (spare.Remove(item.ID!, out var tile)) tile.Refresh(item);
            else tile = Make(item);
            _carouselItems.Add(tile);
        }
        foreach (var item in (IEnumerable<IItem>?)unearned ?? [])
            _carouselItems.Add(spare.TryGetValue(item.ID!, out var tile) && tile.IsUnearned && spare.Remove(item.ID!) ? tile : Make(item));
        foreach (var gone in spare.Values)
            if (!gone.IsUnearned && Clock.UnscaledTime < _closesUpAt) _carouselItems.Add(gone.LeaveGap());
            else Remove(gone);
        SortItems();
        SetupItems();
        if (made.Count > 0) Mark(_carouselItems.Find(tile => !tile.IsUnearned && !tile.IsNew && made.Contains(tile)) ?? _carouselItems[0]);
        Arrange(first);

        KUICarouselItem Make(IItem item)
        {
            var tile = Objects.Copy(settings.ItemTemplate!, Content);
            tile.Initialize(item, earned, alwaysShowItem);
            SetupKUICarouselItem(tile);
            made.Add(tile);
            return tile;
        }
    }

    /// <summary>In a collection that nobody keeps.</summary>
    private static ItemCollection Unpack(IInventoryService inventory, string packId)
    {
        if (packId.Length == 0) throw new ArgumentException("Missing Pack Id");
        var pack = inventory.GetPack(packId) ?? throw new ArgumentException("Invalid Pack Id");
        var all = new ItemCollection("TEMP" + packId);
        inventory.Redeem(all, pack);
        return all;
    }

    /// <summary>For a moment: who taps on two cards, one after the other, means those that were seen.</summary>
    internal void FreezePositions() => _closesUpAt = Clock.UnscaledTime + ReachingTime;

    /// <summary>It may be in the middle of a press.</summary>
    private void Remove(KUICarouselItem gone)
    {
        gone.Object.SetActive(false);
        gone.Transform.SetParent(carousel.Transform);
        Objects.Destroy(gone.Object);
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
        if (carousel.AspectRatioSettings is { } shape) tile.SetupVisuals(shape.BaseVisualSize, shape.ItemVisualSize, shape.ItemImagePosition);
    }

    // ---- In which order ----

    /// <summary>What is seen is no longer new, but nothing changes its place while the child reaches for it.</summary>
    public void SortItems()
    {
        foreach (var tile in _carouselItems)
        {
            if (tile.IsNew) _cameAsNew.Add(tile.Id);
            tile.CameAsNew = _cameAsNew.Contains(tile.Id);
        }
        _carouselItems.Sort(_itemButtonComparer);
    }

    /// <summary>What has been seen has its own place when the tray opens next.</summary>
    public void ForgetOrder() => _cameAsNew.Clear();

    /// <summary>By their places in the tray.</summary>
    public void SetupItems()
    {
        if (carousel.Settings is not { HasRotationAngles: true } settings) return;
        for (int i = 0; i < _carouselItems.Count; i++) _carouselItems[i].SetupRotationVisuals(settings.GetRotationAngle(i));
    }

    /// <summary>The card at the left end of a tray that has turned meanwhile.</summary>
    private KUICarouselItem? TurnedTo() => _carouselItems.Count > 0 && Content.Child(0) != _carouselItems[0].Transform ? Content.Child(0).Object.Get<KUICarouselItem>() : null;

    /// <summary>A tray that has turned stays so, or all cards would jump under the finger.</summary>
    private void Arrange(KUICarouselItem? first)
    {
        int turn = first is null ? 0 : Math.Max(0, _carouselItems.IndexOf(first));
        for (int i = 0; i < _carouselItems.Count; i++) _carouselItems[(turn + i) % _carouselItems.Count].Transform.SiblingIndex = i;
        Layout.RebuildNow(Content);
    }

    // ---- Which ones have pictures ----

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
            if (carousel.CarouselRect.GetViewportDistance((LayoutRect)tile.Transform) is var away && away <= carousel.Settings!.LoadingThreshold) tile.LoadVisual();
            else if (away >= carousel.Settings.UnloadingThreshold) tile.UnloadVisual();
    }

    public void UnloadAllVisuals()
    {
        carousel.CarouselRect.Changed.Remove(OnScrollValueChanged);
        foreach (var tile in _carouselItems) tile.UnloadVisual();
    }

    // ---- What the child does with them ----

    /// <summary>Nothing is news any more. Whoever closes the editor saves the collections.</summary>
    public void SetItemsToSeen()
    {
        foreach (var tile in _carouselItems) tile.ItemIsSeen();
    }

    /// <summary>Whoever has had it in the hand has seen it.</summary>
    internal void Select(KUICarouselItem taken)
    {
        Mark(taken);
        taken.ItemIsSeen();
        taken.SetNewItem();
    }

    private void Mark(KUICarouselItem selected)
    {
        foreach (var tile in _carouselItems)
            if (tile != selected) tile.SetUnselected();
        selected.SetSelected();
    }

    /// <summary>The one under the finger.</summary>
    public KUICarouselItem? GetDraggedItem(KUIDragOut dragOut) => _carouselItems.Find(tile => tile.IsTouched && tile.KUIDragOut == dragOut);
}
