using Kestry.Saving;
using Kestry.Vellox.Props;
using Kestry.Vellox.Telemetry;
using EventValue = Kestry.Vellox.Telemetry.EventTelemetry.EventPropertyValue;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>
/// Counts what the player places and removes while the edit bar is open, and reports the totals when it is closed.
/// </summary>
/// <remarks>Reports the ID of an item only when the player places it for the first time ever.</remarks>
internal sealed class EditStatistics
{
    private const string ItemPlacementExtension = "_WAS_PLACED";

    private readonly Dictionary<EventValue, int> _placed = [], _removed = [];
    private readonly Dictionary<string, EventValue> _newPlacedItems = [];
    private double _startTime;

    public void Start()
    {
        _startTime = Clock.Time;
        _placed.Clear();
        _removed.Clear();
    }

    public void Place(string id)
    {
        if (KindOf(id) is not { } kind) return;
        Count(_placed, kind);
        if (!SaveManager.Instance.ContainsKey(KeyOf(id))) _newPlacedItems.TryAdd(id, kind);
    }

    public void Remove(string id)
    {
        if (KindOf(id) is { } kind) Count(_removed, kind);
    }

    public void Report(IDollhouseService room)
    {
        EventTelemetry.CloseRoomEdit(
            nameof(EventValue.livingroom),
            (int)(Clock.Time - _startTime),
            Placed(EventValue.furniture),
            Placed(EventValue.decoration),
            Placed(EventValue.texture),
            Placed(EventValue.character),
            Removed(EventValue.character),
            Removed(EventValue.furniture),
            Removed(EventValue.decoration),
            room.GetFurnitureCount(),
            room.GetDecorCount(),
            room.GetPaintedCount());
        foreach (var (id, kind) in _newPlacedItems)
        {
            SaveManager.Instance.Save(KeyOf(id), kind.ToString());
            EventTelemetry.PlaceNewItem(nameof(EventValue.livingroom), id, kind.ToString());
        }
        _newPlacedItems.Clear();
    }

    private int Placed(EventValue kind) => _placed.GetValueOrDefault(kind);
    private int Removed(EventValue kind) => _removed.GetValueOrDefault(kind);
    private static void Count(Dictionary<EventValue, int> into, EventValue kind) =>
        into[kind] = into.GetValueOrDefault(kind) + 1;
    private static string KeyOf(string id) => id.ToUpperInvariant() + ItemPlacementExtension;

    /// <summary>Returns null if the item belongs to none of the four original trays.</summary>
    private static EventValue? KindOf(string id) => EditModeProp.FindCollectionID(id) switch
    {
        EditModeUI.CharacterTabInventoryId => EventValue.character,
        EditModeUI.FurnitureTabInventoryId => EventValue.furniture,
        EditModeUI.DecorationTabInventoryId => EventValue.decoration,
        EditModeUI.TextureTabInventoryId => EventValue.texture,
        _ => null
    };
}
