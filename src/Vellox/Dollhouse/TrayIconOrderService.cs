using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Vellox.Trays;

public interface ITrayIconOrderService
{
    /// <summary>Where an item stands in its tray, from 0; -1 in none.</summary>
    /// <param name="tray">Empty in none.</param>
    int GetIndexOfItem(string itemId, out string tray);
}

/// <summary>In which tray each item lies, and in which order.</summary>
public sealed class TrayIconOrderService : ITrayIconOrderService
{
    private readonly TrayOrderConfiguration _configuration = DynamicConfiguration.Create<TrayOrderConfiguration>();

    public TrayIconOrderService() => _configuration.Load();

    public int GetIndexOfItem(string itemId, out string tray) => _configuration.GetIndexOfItem(itemId, out tray);
}

public sealed class TrayOrderConfiguration : FilterableConfiguration
{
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

    public int GetIndexOfItemFromKey(string itemId, string key) => _trayOrders.GetValueOrDefault(key)?.IndexOf(itemId) ?? -1;

    protected override void LoadFromJsonFile(JsonFile document)
    {
        _trayOrders.Clear();
        foreach (var tray in document.GetAllKeys())
            if (document.GetObjectValue(tray, null) is ArrayList items) _trayOrders[tray] = [.. items.Cast<object?>().Select(item => item?.ToString())];
    }
}
