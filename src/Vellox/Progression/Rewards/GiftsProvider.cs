using Kestry.Core;
using Kestry.Inventory;
using Kestry.Rewards;
using Kestry.Saving;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Rewards;

/// <summary>Chooses the contents of gifts. Each gift is filled from one item pack, and the packs take turns.</summary>
/// <remarks>
/// A gift contains those remaining items of its pack that have the lowest unlock order. A pack is skipped if the player
/// already has all of its items. When no items are left in any pack, gifts contain a cupcake.
/// <para>Items with the unlock order 0 are free, and are added to the inventory at the start.</para>
/// </remarks>
public sealed class GiftsProvider : IRewardsProvider
{
    /// <summary>The item packs that gifts are filled from.</summary>
    public enum RewardPack { CLLRDecor = 0, FlightShow = 1, LanternMaker = 2, ManeStylist = 3 }

    private const string LastPackKey = "LastUsedPackIndex", CupcakeId = "Cupcake", GiftPackSuffix = "Rewards";

    /// <summary>IDs of the item packs that gifts are filled from. The packs take turns in this order.</summary>
    /// <remarks>The constructor appends the gift packs that are defined only in the inventory configuration.</remarks>
    private readonly List<string> _rewardPacks =
    [
        IdOf(RewardPack.CLLRDecor),
        IdOf(RewardPack.LanternMaker),
        IdOf(RewardPack.ManeStylist),
        IdOf(RewardPack.FlightShow)
    ];
    /// <summary>
    /// The collections that the items of each pack are added to. In the IDs, "CLLR" stands for the player's room.
    /// </summary>
    /// <remarks>
    /// Packs that are not in <see cref="_rewardPacks"/> do not fill gifts, but may contain free items.
    /// </remarks>
    private readonly OrderedDictionary<string, string[]> _packToItemCollections = new()
    {
        ["CLLRRoomEditorRewards"] = ["Decoration", "Furniture", "Texture"],
        ["CLLRPaintTray"] = ["Texture"],
        ["CLLRDecorTray"] = ["Decoration"],
        ["CLLRFurnitureTray"] = ["Furniture"],
        ["FlightShowRewards"] = ["Move"],
        ["CharacterTray"] = ["Character"],
        // This pack and the next one belong to features that do not exist yet.
        ["LanternMakerRewards"] = [],
        ["ManeStylistRewards"] = []
    };
    private int _lastPackIndexUsed;

    public GiftsProvider()
    {
        foreach (var pack in Inventory.Packs)
        {
            if (!pack.ID!.EndsWith(GiftPackSuffix, StringComparison.Ordinal)) continue;
            if (_packToItemCollections.ContainsKey(pack.ID)) continue;
            var collectionIds = ItemsOf(pack, []).Select(static item => DefinitionOf(item.Id)?.CollectionID);
            _packToItemCollections.Add(pack.ID, [.. collectionIds.OfType<string>().Distinct()]);
            _rewardPacks.Add(pack.ID);
        }
        _lastPackIndexUsed = SaveManager.Instance.Load(LastPackKey, _rewardPacks.Count - 1);
        GiveFreeItems();
    }

    private static IInventoryService Inventory => CoreServices.Get<IInventoryService>()
        ?? throw new InvalidOperationException("GiftsProvider needs an IInventoryService, and none is registered.");

    // ---- Free items ----

    private void GiveFreeItems()
    {
        foreach (var (packId, collections) in PacksWithCollections())
        {
            var changed = new HashSet<ItemCollection>();
            foreach (var (id, count) in Inventory.GetPack(packId)!.Items ?? new Dictionary<string, int>())
            {
                if (DefinitionOf(id) is not { } definition) continue;
                if (!collections.Exists(collection => collection.ID == definition.CollectionID))
                    Log.WarnOnce($"Item \"{id}\" can't be earned: it belongs to the collection \"{definition.CollectionID}\", which the pack \"{packId}\" does not fill");
                if (definition.UnlockOrder != 0) continue;
                var target = collections.Find(collection =>
                    collection.ID == definition.CollectionID && collection.Get(id) is null);
                if (target is null) continue;
                var item = definition.Create()!;
                item.Quantity = count;
                target.Add(item);
                changed.Add(target);
            }
            foreach (var collection in changed) ItemCollection.Save(collection);
        }
    }

    // ---- Contents of a gift ----

    public List<IItem> GetItems(IReward reward, IReadOnlySet<string> excludedItemIDs)
    {
        if (reward is CupcakeReward || FindNextPack(excludedItemIDs) is not { } pack)
            return Inventory.CreateItem(CupcakeId, 1) is { } cupcake ? [cupcake] : [];
        var items = UnearnedItems(pack, excludedItemIDs)
            .Select(static item => (OrderedItem)Inventory.CreateItem(item.Id, item.Count)!)
            .Order()
            .ToList();
        return [.. items.TakeWhile(item => item.UnlockOrder == items[0].UnlockOrder)];
    }

    /// <summary>
    /// Returns the next pack that still has unearned items, beginning after the one that filled the last gift. Null if
    /// there is none.
    /// </summary>
    private string? FindNextPack(IReadOnlySet<string> excluded)
    {
        int count = _rewardPacks.Count, first = ((_lastPackIndexUsed + 1) % count + count) % count;
        for (int i = 0; i < count; i++)
        {
            int index = (first + i) % count;
            var pack = _rewardPacks[index];
            if (!UnearnedItems(pack, excluded).Any()) continue;
            SaveManager.Instance.Save(LastPackKey, _lastPackIndexUsed = index);
            return pack;
        }
        return null;
    }

    /// <summary>
    /// Returns how many more gifts the player needs in order to earn all remaining items. A gift contains all items of
    /// a pack that have the same unlock order.
    /// </summary>
    public int CountGiftsLeft() => _rewardPacks.Sum(pack =>
    {
        var unearned = UnearnedItems(pack, new HashSet<string>());
        return unearned.Select(static item => DefinitionOf(item.Id)!.UnlockOrder).Distinct().Count();
    });

    private static string IdOf(RewardPack pack) => pack switch
    {
        RewardPack.CLLRDecor => "CLLRRoomEditorRewards",
        RewardPack.FlightShow => "FlightShowRewards",
        RewardPack.LanternMaker => "LanternMakerRewards",
        _ => "ManeStylistRewards"
    };

    private IEnumerable<(string Id, int Count)> UnearnedItems(string packId, IReadOnlySet<string> excluded)
    {
        if (!_packToItemCollections.TryGetValue(packId, out var ids) || Inventory.GetPack(packId) is not { } pack)
            return [];
        var collections = Array.ConvertAll(ids, Inventory.GetCollection);
        return ItemsOf(pack, []).Where(item => IsUnearned(item.Id));

        bool IsUnearned(string id)
        {
            if (excluded.Contains(id) || DefinitionOf(id) is not { } definition) return false;
            if (!Array.Exists(collections, collection => collection.ID == definition.CollectionID)) return false;
            return !Array.Exists(collections, collection => collection.Get(id) is not null);
        }
    }

    /// <summary>Returns the items of a pack, including those of nested packs.</summary>
    /// <remarks>Each pack is visited only once, in case they contain each other.</remarks>
    private static IEnumerable<(string Id, int Count)> ItemsOf(IItemPack pack, HashSet<IItemPack> opened)
    {
        if (!opened.Add(pack)) yield break;
        foreach (var (id, count) in pack.Items ?? new Dictionary<string, int>())
            if (Inventory.GetPack(id) is not { } inner) yield return (id, count);
            else
                foreach (var item in ItemsOf(inner, opened)) yield return item;
    }

    // ---- Claiming ----

    public void ClaimItems(List<IItem> items)
    {
        var changed = new List<ItemCollection>();
        foreach (var item in items)
        {
            if (item is not OrderedItem { CollectionID: { Length: > 0 } collectionId and not CupcakeId }) continue;
            item.IsNew = true;
            var collection = Inventory.GetCollection(collectionId);
            collection.Add(item);
            if (!changed.Contains(collection)) changed.Add(collection);
        }
        changed.ForEach(ItemCollection.Save);
    }

    /// <summary>True if the player already has this item.</summary>
    /// <remarks>Always false for cupcakes, which are not kept in the inventory.</remarks>
    public static bool IsOwned(IItem item)
    {
        if (item is not OrderedItem { ID: { } id, CollectionID: { Length: > 0 } collectionId }) return false;
        return collectionId != CupcakeId && Inventory.GetCollection(collectionId).Get(id) is not null;
    }

    public void Reset()
    {
        foreach (var (packId, collections) in PacksWithCollections())
        {
            foreach (var id in (Inventory.GetPack(packId)!.Items ?? new Dictionary<string, int>()).Keys)
            {
                if (DefinitionOf(id) is not { } definition) continue;
                foreach (var collection in collections)
                {
                    if (collection.ID != definition.CollectionID) continue;
                    if (collection.Get(id) is OrderedItem { UnlockOrder: >= 1 } earned)
                        collection.Remove(earned, purge: true);
                }
            }
            collections.ForEach(ItemCollection.Save);
        }
    }

    /// <summary>
    /// Returns the packs that exist in the inventory configuration, with the collections that they fill.
    /// </summary>
    private IEnumerable<(string PackId, List<ItemCollection> Collections)> PacksWithCollections()
    {
        foreach (var (packId, collectionIds) in _packToItemCollections)
            if (Inventory.GetPack(packId) is not null)
                yield return (packId, collectionIds.Select(Inventory.GetCollection).ToList());
    }

    private static VelloxItemDefinition<OrderedItem>? DefinitionOf(string id) =>
        Inventory.GetDefinition(id) as VelloxItemDefinition<OrderedItem>;
}
