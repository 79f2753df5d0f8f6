using Kestry.Saving;
using Kestry.Vellox.Telemetry;
using Sent = Kestry.Vellox.Telemetry.EventTelemetry.EventPropertyValue;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>Counts what the child does while the bar is open, and reports it at the end; each thing that is placed for the first time ever by its name.</summary>
internal sealed class EditPeriod
{
    private const string ItemPlacementExtension = "_WAS_PLACED";

    private readonly Dictionary<Sent, int> _placed = [], _removed = [];
    private readonly Dictionary<string, Sent> _newPlacedItems = [];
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
        EventTelemetry.CloseRoomEdit(nameof(Sent.livingroom), (int)(Clock.Time - _startTime), Placed(Sent.furniture), Placed(Sent.decoration), Placed(Sent.texture), Placed(Sent.character),
            Removed(Sent.character), Removed(Sent.furniture), Removed(Sent.decoration), room.GetFurnitureCount(), room.GetDecorCount(), room.GetPaintedCount());
        foreach (var (id, kind) in _newPlacedItems)
        {
            SaveManager.Instance.Save(KeyOf(id), kind.ToString());
            EventTelemetry.PlaceNewItem(nameof(Sent.livingroom), id, kind.ToString());
        }
        _newPlacedItems.Clear();
    }

    private int Placed(Sent kind) => _placed.GetValueOrDefault(kind);
    private int Removed(Sent kind) => _removed.GetValueOrDefault(kind);
    private static void Count(Dictionary<Sent, int> into, Sent kind) => into[kind] = into.GetValueOrDefault(kind) + 1;
    private static string KeyOf(string id) => id.ToUpperInvariant() + ItemPlacementExtension;

    private static Sent? KindOf(string id) =>
        id.StartsWith("Character", StringComparison.Ordinal) ? Sent.character : id.StartsWith("Furniture", StringComparison.Ordinal) ? Sent.furniture
        : id.StartsWith("Decor", StringComparison.Ordinal) ? Sent.decoration : id.StartsWith("Colour", StringComparison.Ordinal) || id.StartsWith("T_Pattern", StringComparison.Ordinal) ? Sent.texture : null;
}
