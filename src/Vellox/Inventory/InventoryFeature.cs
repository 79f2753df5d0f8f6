using Kestry.Serialization.MessagePack.AOT;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Inventory;

public sealed class InventoryFeature : Feature
{
    public override void AddFormatters() =>
        AotResolverGetFormatterHelper.Register<OrderedItemData, OrderedItemDataFormatter2637683115>();
}
