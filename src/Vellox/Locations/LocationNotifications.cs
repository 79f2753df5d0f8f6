using Kestry.Core;
using Kestry.Inventory;
using Kestry.Saving.Experimental;

namespace Kestry.Vellox.Locations;

/// <summary>
/// Tells whether there is something new for the player at a location: it was never visited, or there are new items for
/// it.
/// </summary>
public static class LocationNotifications
{
    public static string GetMapNotificationKey(ELocationID id) => $"MapNotification_{id.Value}";

    public static bool IsVisited(ELocationID id) =>
        CoreServices.Get<ISavingService>()?.Load(GetMapNotificationKey(id), false) ?? false;
    public static void SetVisited(ELocationID id, bool isVisited) =>
        CoreServices.Get<ISavingService>()?.Save(GetMapNotificationKey(id), isVisited);

    public static bool HasNewItems(ELocationID id) =>
        CoreServices.Get<IInventoryService>() is { } inventory && LocationInfo.Of(id) is { } location
        && location.ItemCollections.Any(collection => inventory.GetCollection(collection).GetNewItems().Count > 0);

    public static bool HasNotifications(ELocationID id) => !IsVisited(id) || HasNewItems(id);
}
