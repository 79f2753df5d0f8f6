using Kestry.Collections;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Rewards.Items;
using Kestry.Vellox.Trays;

namespace Kestry.Vellox.UI.Carousel;

public interface ICarouselItem
{
    /// <summary>ID of the inventory item that the tile shows.</summary>
    string Id { get; }
    bool IsUnearned { get; }
    /// <param name="earnedItems">
    /// The collection with the items that the player has earned. Null if there is none.
    /// </param>
    /// <param name="alwaysShowItem">True if the item always counts as earned, and never as new.</param>
    void Initialize(IItem inventoryItem, ItemCollection? earnedItems, bool alwaysShowItem);
    void LoadVisual();
    void UnloadVisual();
    void SetSelected();
    void SetUnselected();
}

/// <summary>A tile in a tray. Derived classes define its look.</summary>
public abstract class KUICarouselItem : Component, ICarouselItem
{
    /// <summary>Seconds after which a press no longer counts as a tap.</summary>
    [Authored] private float _holdTime = 0.15f;
    [Authored] private KUIDragOut? _dragOut = null;

    private string _collectionID = "";
    private double _pressedAt;
    private bool _isDragging;

    public event Action<KUICarouselItem>? OnItemTapped;
    public event Action? OnItemPressed;

    public new string Id { get; private set; } = "";
    /// <summary>The asset that is taken out of the tray: the template of a prop, or the texture of a pattern.</summary>
    public string? ItemGuid { get; private set; }
    public string? IconGuid { get; private set; }
    public int Quantity { get; private set; }
    public bool IsNew { get; set; }
    public bool IsUnearned { get; private set; }
    public bool IsTouched { get; private set; }
    /// <summary>True if no item of this kind is left.</summary>
    /// <remarks>The empty tile stays for a moment, so that the other tiles do not move.</remarks>
    public bool IsGap { get; private set; }
    public KUIDragOut? KUIDragOut => _dragOut.OrNull();
    /// <summary>True if the player had not seen this item before the trays were opened.</summary>
    /// <remarks>
    /// New items are sorted after known ones. A new item keeps its position until the trays are closed, even if the
    /// player has seen it.
    /// </remarks>
    internal bool WasNewOnOpening { get; set; }
    /// <summary>The tray and the index that the remote configuration assigns to the item.</summary>
    /// <remarks>The index is -1 if the configuration omits the item.</remarks>
    internal (string Tray, int Index) TrayPosition { get; private set; } = ("", -1);

    // ---- Content ----

    public virtual void Initialize(IItem inventoryItem, ItemCollection? earnedItems, bool alwaysShowItem)
    {
        (Id, Object.Name) = (inventoryItem.ID!, inventoryItem.ID!);
        _collectionID = earnedItems?.ID ?? "";
        if (CoreServices.Get<IInventoryService>()?.GetDefinition(Id) is VelloxItemDefinition<OrderedItem> definition)
            (ItemGuid, IconGuid) = (definition.Guid, definition.IconGuid);
        if (CoreServices.Get<ITrayIconOrderService>() is { } order)
            TrayPosition = (order.GetIndexOfItem(Id, out var tray), tray) is var (index, key) ? (key, index) : default;
        IsUnearned = !alwaysShowItem && earnedItems?.Get(Id) is null;
        if (alwaysShowItem) inventoryItem.IsNew = false;
        (IsNew, Quantity) = (inventoryItem.IsNew, inventoryItem.Quantity);
        SetNewItem();
    }

    /// <summary>Updates the tile after the quantity of the item has changed.</summary>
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

    /// <summary>Marks the item as seen, also in the inventory.</summary>
    /// <remarks>The badge for new items stays until <see cref="SetNewItem"/> is called.</remarks>
    public void ItemIsSeen()
    {
        if (!IsNew) return;
        IsNew = false;
        if (_collectionID.Length == 0) return;
        var collection = CoreServices.Get<IInventoryService>()?.GetCollection(_collectionID);
        if (collection?.Get(Id) is { } item) item.IsNew = false;
    }

    /// <summary>Shows the badge for new items if <see cref="IsNew"/> is true. Otherwise, hides it.</summary>
    public abstract void SetNewItem();
    public abstract void SetSelected();
    public abstract void SetUnselected();
    public abstract void LoadVisual();
    public abstract void UnloadVisual();
    public abstract void SetupRotationVisuals(Vector3 rotationAngle);
    /// <summary>Sets the size of the tile, and the size and position of the icon in it.</summary>
    public abstract void SetupVisuals(Vector2 baseSize, Vector2 itemSize, Vector3 itemImagePosition);

    // ---- Input, called by events of the tile's template ----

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

    /// <summary>Ends the press without a tap.</summary>
    internal virtual void EndPress() => IsTouched = _isDragging = false;
}

/// <summary>
/// Sorts the tiles of a tray. Items without a configured position come first, then items that the player has already
/// seen, then new items, and finally gift-wrapped ones. Within each group, the configured order applies.
/// </summary>
public sealed class KUICarouselItemComparer : IComparer<KUICarouselItem>
{
    /// <summary>Part of the ID of each character.</summary>
    /// <remarks>
    /// Characters match both <see cref="IsEarned"/> and <see cref="IsNew"/>, so they come first in their tray, whether
    /// they are new or not.
    /// </remarks>
    private const string CharacterIdPart = "Character";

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
        return !item.IsUnearned && (!item.WasNewOnOpening || IsCharacter(item));
    }

    public static bool IsNew(KUICarouselItem item)
    {
        ArgumentNullException.ThrowIfNull(item);
        return !item.IsUnearned && (item.WasNewOnOpening || IsCharacter(item));
    }

    public static bool IsGift(KUICarouselItem item)
    {
        ArgumentNullException.ThrowIfNull(item);
        return item.IsUnearned;
    }

    private static bool IsCharacter(KUICarouselItem item) =>
        item.Id.Contains(CharacterIdPart, StringComparison.Ordinal);
}
