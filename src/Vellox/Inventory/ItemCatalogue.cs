using Kestry.Inventory;

namespace Kestry.Vellox.Rewards.Items;

/// <summary>
/// Defines items that exist only in content files, without a class of their own. Their assets are found by name: each
/// file is named after its item.
/// </summary>
public sealed class ItemCatalogue : IItemCatalogue
{
    public IItemDefinition? Define(string id)
    {
        var (asset, model) = (Find("Room/Items", "Room/Paint"), Find("Models/Room", "FlightShow/Flown"));
        if (asset is null && model is null) return null;
        return new VelloxItemDefinition<OrderedItem>(id, asset)
        {
            PreviewMeshGuid = model,
            IconGuid = Find("Room/Icons", "Textures/FlightShow/Tokens")
        };

        string? Find(params string[] folders)
        {
            var path = folders.Select(folder => $"{folder}/{id}").FirstOrDefault(Resources.Exists);
            return path is null ? null : AssetReference.To(path).AssetGUID;
        }
    }
}
