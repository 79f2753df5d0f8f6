using Kestry.Serialization.MessagePack.AOT;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Inventory;

public sealed class InventoryRoom : Room
{
    public override void AddRecords() => AotResolverGetFormatterHelper.Register<OrderedItemData, OrderedItemDataFormatter2637683115>();
}
