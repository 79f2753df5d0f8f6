using Kestry.Inventory;

namespace Kestry.Vellox.Rewards.Items;

/// <summary>An item with a position in the order in which items are earned.</summary>
[Known]
public sealed class OrderedItem : Item<OrderedItemData>, IComparable<OrderedItem>
{
    /// <summary>The collection that the item is added to when the player gets it.</summary>
    public string? CollectionID { get => Data.CollectionID; set => Data.CollectionID = value; }
    public int UnlockOrder { get => Data.UnlockOrder; set => Data.UnlockOrder = value; }
    public string? IconGuid { get => Data.IconGuid; set => Data.IconGuid = value; }
    public string? PreviewMeshGuid { get => Data.PreviewMeshGuid; set => Data.PreviewMeshGuid = value; }

    /// <remarks>
    /// Does not copy the collection and the preview. This has no effect, because the game never clones items.
    /// </remarks>
    public override IItem Clone()
    {
        var clone = (OrderedItem)base.Clone();
        (clone.UnlockOrder, clone.IconGuid) = (UnlockOrder, IconGuid);
        return clone;
    }

    public int CompareTo(OrderedItem? other) => other is null ? 1 : UnlockOrder.CompareTo(other.UnlockOrder);
}

[Known]
public sealed class OrderedItemData : ItemData
{
    public string? CollectionID { get; set; }
    /// <summary>0 for items that the player has from the start.</summary>
    public int UnlockOrder { get; set; }
    public string? IconGuid { get; set; }
    public string? PreviewMeshGuid { get; set; }
}
