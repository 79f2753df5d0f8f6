using Kestry.Collections;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Rewards.Items;
using Kestry.Vellox.Trays;

namespace Kestry.Vellox.UI.Carousel;

public interface ICarouselItem
{
    /// <summary>Of the item.</summary>
    string Id { get; }
    /// <summary>It is still to be earned.</summary>
    bool IsUnearned { get; }
    /// <param name="earnedItems">What the child has of it; none has nothing.</param>
    /// <param name="alwaysShowItem">It counts as owned, and is never news.</param>
    void Initialize(IItem inventoryItem, ItemCollection? earnedItems, bool alwaysShowItem);
    void LoadVisual();
    void UnloadVisual();
    void SetSelected();
    void SetUnselected();
}

/// <summary>A card in a tray. How it looks is up to those who come after it.</summary>
public abstract class KUICarouselItem : Component, ICarouselItem
{
    /// <summary>Seconds from which on a press is no tap any more.</summary>
    [Authored] private float _holdTime = 0.15f;
    [Authored] private KUIDragOut? _dragOut = null;

    private string _collectionID = "";
    private double _pressedAt;
    private bool _isDragging;

    public event Action<KUICarouselItem>? OnItemTapped;
    public event Action? OnItemPressed;

    public new string Id { get; private set; } = "";
    /// <summary>What comes out: the template of a thing, the texture of a paint.</summary>
    public string? ItemGuid { get; private set; }
    public string? IconGuid { get; private set; }
    public int Quantity { get; private set; }
    public bool IsNew { get; set; }
    public bool IsUnearned { get; private set; }
    public bool IsTouched { get; private set; }
    /// <summary>Nothing is left of it, and only its place is still there.</summary>
    public bool IsGap { get; private set; }
    public KUIDragOut? KUIDragOut => _dragOut == null ? null : _dragOut;
    /// <summary>It was new when the tray was opened, and stands behind the others until all trays are put away.</summary>
    internal bool CameAsNew { get; set; }
    /// <summary>The list of the tray order in which it stands, and where.</summary>
    internal (string Tray, int Index) TrayPosition { get; private set; } = ("", -1);

    // ---- What it shows ----

    public virtual void Initialize(IItem inventoryItem, ItemCollection? earnedItems, bool alwaysShowItem)
    {
        (Id, Object.Name) = (inventoryItem.ID!, inventoryItem.ID!);
        _collectionID = earnedItems?.ID ?? "";
        if (CoreServices.Get<IInventoryService>()?.GetDefinition(Id) is VelloxItemDefinition<OrderedItem> definition) (ItemGuid, IconGuid) = (definition.Guid, definition.IconGuid);
        if (CoreServices.Get<ITrayIconOrderService>() is { } order) TrayPosition = (order.GetIndexOfItem(Id, out var tray), tray) is var (index, key) ? (key, index) : default;
        IsUnearned = !alwaysShowItem && earnedItems?.Get(Id) is null;
        if (alwaysShowItem) inventoryItem.IsNew = false;
        (IsNew, Quantity) = (inventoryItem.IsNew, inventoryItem.Quantity);
        SetNewItem();
    }

    /// <summary>The child has more or less of it.</summary>
    public virtual void Refresh(IItem inventoryItem)
    {
        (IsNew, Quantity, IsGap) = (inventoryItem.IsNew, inventoryItem.Quantity, false);
        if (Quantity > 0) IsUnearned = false;
        SetNewItem();
    }

    internal virtual KUICarouselItem LeaveGap()
    {
        (Quantity, IsGap) = (0, true);
        return this;
    }

    /// <summary>For the inventory, too. It may shine on.</summary>
    public void ItemIsSeen()
    {
        if (!IsNew) return;
        IsNew = false;
        if (CoreServices.Get<IInventoryService>() is { } inventory && _collectionID.Length > 0 && inventory.GetCollection(_collectionID).Get(Id) is { } seen) seen.IsNew = false;
    }

    public abstract void SetNewItem();
    public abstract void SetSelected();
    public abstract void SetUnselected();
    public abstract void LoadVisual();
    public abstract void UnloadVisual();
    public abstract void SetupRotationVisuals(Vector3 rotationAngle);
    public abstract void SetupVisuals(Vector2 baseSize, Vector2 itemSize, Vector3 itemImagePosition);

    // ---- A finger on it: for the events of its template ----

    public virtual void SetPressedDown()
    {
        (IsTouched, _pressedAt) = (true, Clock.UnscaledTime);
        Guard.Raise(OnItemPressed);
    }

    public void OnBeginDrag() => _isDragging = true;

    public bool IsTouchHeld() => _isDragging || IsTouched && Clock.UnscaledTime - _pressedAt >= _holdTime;

    public virtual void SetPressedUp()
    {
        bool isTap = !IsTouchHeld();
        EndPress();
        if (isTap) TapDebounce.Once(this, () => Guard.Raise(OnItemTapped, this));
    }

    /// <summary>Without a tap.</summary>
    internal virtual void EndPress() => IsTouched = _isDragging = false;
}

/// <summary>By the order of their tray: first what was seen before, then what is new, then what is wrapped.</summary>
public sealed class KUICarouselItemComparer : IComparer<KUICarouselItem>
{
    private const string Friend = "Character";

    private readonly PredicateComparer<KUICarouselItem> _comparer = new(IsEarned, IsNew, IsGift);

    public int Compare(KUICarouselItem? x, KUICarouselItem? y)
    {
        if (ReferenceEquals(x, y) || x is null || y is null) return _comparer.Compare(x, y);
        int order = string.Compare(x.TrayPosition.Tray, y.TrayPosition.Tray, StringComparison.OrdinalIgnoreCase);
        if (order == 0) order = _comparer.Compare(x, y);
        if (order == 0) order = x.TrayPosition.Index.CompareTo(y.TrayPosition.Index);
        return order == 0 ? string.Compare(x.Id, y.Id, StringComparison.OrdinalIgnoreCase) : order;
    }

    public static bool IsEarned(KUICarouselItem item)
    {
        ArgumentNullException.ThrowIfNull(item);
        return !item.IsUnearned && (!item.CameAsNew || item.Id.Contains(Friend, StringComparison.Ordinal));
    }

    public static bool IsNew(KUICarouselItem item)
    {
        ArgumentNullException.ThrowIfNull(item);
        return !item.IsUnearned && (item.CameAsNew || item.Id.Contains(Friend, StringComparison.Ordinal));
    }

    public static bool IsGift(KUICarouselItem item)
    {
        ArgumentNullException.ThrowIfNull(item);
        return item.IsUnearned;
    }
}
