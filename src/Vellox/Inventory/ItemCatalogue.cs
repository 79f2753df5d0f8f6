using Kestry.Inventory;

namespace Kestry.Vellox.Rewards.Items;

/// <summary>Things that came later have no class: what they are made of lies in files that are called as they are.</summary>
public sealed class ItemCatalogue : IItemCatalogue
{
    public IItemDefinition? Define(string id)
    {
        var (asset, figure) = (Find("Room/Items", "Room/Paint"), Find("Models/Room", "FlightShow/Flown"));
        return asset is null && figure is null ? null : new VelloxItemDefinition<OrderedItem>(id, asset) { PreviewMeshGuid = figure, IconGuid = Find("Room/Icons", "Textures/FlightShow/Tokens") };

        string? Find(params string[] folders) =>
            folders.Select(folder => $"{folder}/{id}").FirstOrDefault(Resources.Exists) is { } path ? AssetReference.To(path).AssetGUID : null;
    }
}
