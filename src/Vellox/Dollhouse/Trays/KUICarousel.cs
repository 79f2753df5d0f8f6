using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Dollhouse;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>
/// A tray with a card for each thing that the child has of one kind, and, wrapped, for each that is still to be earned. Only cards that are seen, or
/// soon will be, hold a picture.
/// </summary>
public sealed class KUICarousel : Component, ICarousel
{
    /// <summary>Friends are always there, however many of them are in the room.</summary>
    private const string FriendsCollection = "Character";

    private const float ScrollSpeed = 3000;                  // units a second
    /// <summary>Units beyond the edge of the tray.</summary>
    private const float LoadingThreshold = 100, UnloadingThreshold = 200;

    [Authored] private KUICarouselRect? _carouselRect = null;
    [Authored] private KUICarouselItem? _itemTemplate = null;
    /// <summary>Degrees, one card after the other.</summary>
    [Authored] private float[] _itemAngles = [0];

    private readonly List<KUICarouselItem> _items = [];      // in their order, wherever the tray has turned
    private bool _hasSwept;

    public event Action<KUICarouselItem, PointerEvent>? OnItemDraggedOut;
    public event Action<KUICarouselItem>? OnItemTapped;

    /// <summary>What the child has of it lies here.</summary>
    [Authored] public string CollectionId { get; set; } = "";
    /// <summary>All that can be earned for it.</summary>
    [Authored] public string PackId { get; set; } = "";
    public new string Id => CollectionId;
    public KUICarouselRect CarouselRect => _carouselRect!;
    public IReadOnlyList<KUICarouselItem> Items => _items;
    public bool IsShown { get; private set; }

    private LayoutRect Content => _carouselRect!.Content!;

    // ---- It comes and goes ----

    protected override void OnWake()
    {
        CoreServices.Get<ICarouselService>()?.RegisterCarousel(this);
        _carouselRect!.Changed.Add(_ => UpdateVisualLoading());
        _carouselRect.Object.SetActive(false);
    }

    protected override void OnDestroyed() => CoreServices.Get<ICarouselService>()?.UnregisterCarousel(this);

    /// <summary>It has no way of its own to slide: that is the business of what it lies in.</summary>
    public void Show(bool snap)
    {
        IsShown = true;
        _carouselRect!.Object.SetActive(true);
        RefreshContent();
        if (!_hasSwept) Sweep();
        SetItemsToSeen();
    }

    public void Hide(bool snap)
    {
        if (!IsShown) return;
        IsShown = false;
        _carouselRect!.Object.SetActive(false);
        foreach (var item in _items) item.UnloadVisual();
    }

    /// <summary>The first time a tray with more in it than can be seen runs along once, to what came last.</summary>
    private void Sweep()
    {
        _hasSwept = true;
        int earned = _items.Count(static item => !item.IsUnearned), seen = _carouselRect!.SeenTiles;
        if (earned > seen) _carouselRect.StartAutoScroll((LayoutRect)_items[earned - 1 - seen / 2].Transform, ScrollSpeed);
    }

    /// <summary>Nothing in it is news any more. Whoever closes the editor saves the collections.</summary>
    private void SetItemsToSeen()
    {
        var collection = CoreServices.Get<IInventoryService>()?.GetCollection(CollectionId);
        foreach (var item in _items)
        {
            if (item.IsNew && collection?.Get(item.Id) is { } seen) seen.IsNew = false;
            item.SetSeen();
        }
    }

    // ---- What lies in it ----

    /// <summary>Again after each change of the collection.</summary>
    public void RefreshContent()
    {
        if (CoreServices.Get<IInventoryService>() is not { } inventory) return;
        var collection = inventory.GetCollection(CollectionId);
        var turned = TurnedTo();
        var spare = _items.ToDictionary(static item => item.Id);
        _items.Clear();
        foreach (var item in collection)
            if (item.Quantity > 0 || CollectionId == FriendsCollection) Place(item.ID!, item);
        if (inventory.GetPack(PackId) is { } pack)
            foreach (var id in pack.Items?.Keys ?? [])
                if (collection.Get(id) is null) Place(id, null);
        foreach (var gone in spare.Values) Remove(gone);
        _items.Sort(Compare);
        Arrange(turned);

        void Place(string id, IItem? item)
        {
            if (!spare.Remove(id, out var tile))
            {
                tile = Objects.Copy(_itemTemplate!, Content);
                tile.Initialize(this, id);
            }
            tile.Refresh(item);
            _items.Add(tile);
        }
    }

    /// <summary>It may be in the middle of a press.</summary>
    private void Remove(KUICarouselItem gone)
    {
        gone.Object.SetActive(false);
        gone.Transform.SetParent(Transform);
        Objects.Destroy(gone.Object);
    }

    /// <summary>What was seen before comes first, then what is new, then what is wrapped; each by the order of its tray.</summary>
    private static int Compare(KUICarouselItem a, KUICarouselItem b)
    {
        int order = string.Compare(a.Place.Tray, b.Place.Tray, StringComparison.OrdinalIgnoreCase);
        if (order == 0) order = Rank(a).CompareTo(Rank(b));
        if (order == 0) order = a.Place.Index.CompareTo(b.Place.Index);
        return order == 0 ? string.Compare(a.Id, b.Id, StringComparison.OrdinalIgnoreCase) : order;

        static int Rank(KUICarouselItem item) => item.IsUnearned ? 2 : item.IsNew ? 1 : 0;
    }

    /// <summary>The card at the left end of a tray that has turned meanwhile.</summary>
    private KUICarouselItem? TurnedTo() => _items.Count > 0 && Content.Child(0) != _items[0].Transform ? Content.Child(0).Object.Get<KUICarouselItem>() : null;

    /// <summary>A tray that has turned stays so, or all cards would jump under the finger.</summary>
    private void Arrange(KUICarouselItem? first)
    {
        int turn = first is null ? 0 : Math.Max(0, _items.IndexOf(first));
        for (int i = 0; i < _items.Count; i++)
        {
            _items[i].Lie(_itemAngles[i % _itemAngles.Length]);
            _items[(turn + i) % _items.Count].Transform.SiblingIndex = i;
        }
        Layout.RebuildNow(Content);
        UpdateVisualLoading();
    }

    private void UpdateVisualLoading()
    {
        if (!IsShown) return;
        foreach (var item in _items)
            switch (_carouselRect!.GetViewportDistance((LayoutRect)item.Transform))
            {
                case <= LoadingThreshold: item.LoadVisual(); break;
                case >= UnloadingThreshold: item.UnloadVisual(); break;
            }
    }

    // ---- Fingers ----

    /// <summary>One at a time. While the tray shows what is in it, the first press only stops that.</summary>
    internal bool TakePress()
    {
        if (Room is { IsDragging: true } or { IsTrayInteractable: false } || _carouselRect!.KillAutoScroll()) return false;
        Room?.IsDragging = true;
        return true;
    }

    internal static void EndPress() => Room?.IsDragging = false;

    private static IDollhouseService? Room => CoreServices.Get<IDollhouseService>();

    internal void Tap(KUICarouselItem item)
    {
        Select(item);
        OnItemTapped?.Invoke(item);
    }

    internal void PullOut(KUICarouselItem item, PointerEvent e)
    {
        Select(item);
        OnItemDraggedOut?.Invoke(item, e);
    }

    private void Select(KUICarouselItem selected)
    {
        foreach (var item in _items) item.IsSelected = item == selected;
    }
}
