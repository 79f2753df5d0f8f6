using Kestry.Inventory;

namespace Kestry.Vellox.Rewards.Items;

/// <summary>An item that has its place among those to be earned.</summary>
[Known]
public sealed class OrderedItemData : ItemData
{
    public string? CollectionID { get; set; }
    /// <summary>0 for what is there from the start.</summary>
    public int UnlockOrder { get; set; }
    public string? IconGuid { get; set; }
    public string? PreviewMeshGuid { get; set; }
}
