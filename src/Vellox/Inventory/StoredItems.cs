using Kestry.Vellox.Rewards.Items;

namespace Kestry.Serialization.MessagePack.AOT;

// The order of the members is part of the save format, so it must never change.
public sealed class OrderedItemDataFormatter2637683115() : ItemDataFormatter<OrderedItemData>(
    new Member<string?>("CollectionID", r => r.CollectionID, (r, v) => r.CollectionID = v),
    new Member<int>("UnlockOrder", r => r.UnlockOrder, (r, v) => r.UnlockOrder = v),
    new Member<string?>("IconGuid", r => r.IconGuid, (r, v) => r.IconGuid = v),
    new Member<string?>("PreviewMeshGuid", r => r.PreviewMeshGuid, (r, v) => r.PreviewMeshGuid = v));
