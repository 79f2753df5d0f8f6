using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Vellox.Trays;

public interface ITrayIconOrderService
{
    /// <summary>Returns the index of an item in its tray, or -1 if it is in no tray.</summary>
    /// <param name="tray">The name of the tray, or an empty string if the item is in none.</param>
    int GetIndexOfItem(string itemId, out string tray);
}

/// <summary>Provides the tray and the position of each item, as set by the remote configuration.</summary>
public sealed class TrayIconOrderService : ITrayIconOrderService
{
    private readonly TrayOrderConfiguration _configuration = DynamicConfiguration.Create<TrayOrderConfiguration>();

    public TrayIconOrderService() => _configuration.Load();

    public int GetIndexOfItem(string itemId, out string tray) => _configuration.GetIndexOfItem(itemId, out tray);
}

public sealed class TrayOrderConfiguration : FilterableConfiguration
{
    /// <summary>The IDs of the items in each tray, in order. The keys are the names of the trays.</summary>
    private readonly Dictionary<string, List<string?>> _trayOrders = [];

    public override string Key => "ItemTrayIconsOrder";

    public int GetIndexOfItem(string itemId, out string key)
    {
        foreach (var tray in _trayOrders.Keys)
            if (GetIndexOfItemFromKey(itemId, tray) is >= 0 and var index)
            {
                key = tray;
                return index;
            }
        key = "";
        return -1;
    }

    public int GetIndexOfItemFromKey(string itemId, string key) =>
        _trayOrders.GetValueOrDefault(key)?.IndexOf(itemId) ?? -1;

    protected override void LoadFromJsonFile(JsonFile document)
    {
        _trayOrders.Clear();
        foreach (var tray in document.GetAllKeys())
            if (document.GetObjectValue(tray, null) is ArrayList items)
                _trayOrders[tray] = [.. items.Cast<object?>().Select(item => item?.ToString())];
    }
}
