using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Vellox.Trays;

public interface ITrayIconMappingService
{
    /// <summary>
    /// Returns the type of the icon that an item flies into when its gift has been opened, such as "CLLR". Empty if
    /// none is configured.
    /// </summary>
    string GetTrayIconForItem(string itemId);
}

public sealed class TrayIconMappingService : ITrayIconMappingService
{
    private readonly TrayIconMappingConfiguration _configuration =
        DynamicConfiguration.Create<TrayIconMappingConfiguration>();

    public TrayIconMappingService() => _configuration.Load();

    public string GetTrayIconForItem(string itemId) => _configuration.GetTrayIconForItem(itemId);
}

public sealed class TrayIconMappingConfiguration : FilterableConfiguration
{
    private readonly Dictionary<string, string> _itemToIconMap = [];

    public override string Key => "ItemPayoffTrayIcons";

    public string GetTrayIconForItem(string itemId) => _itemToIconMap.GetValueOrDefault(itemId, "");

    protected override void LoadFromJsonFile(JsonFile document)
    {
        _itemToIconMap.Clear();
        foreach (DictionaryEntry entry in document.Values)
            if (entry.Value is string icon) _itemToIconMap[(string)entry.Key] = icon;
    }
}
