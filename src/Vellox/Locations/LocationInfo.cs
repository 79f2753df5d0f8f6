using Kestry.Flow;

namespace Kestry.Vellox.Locations;

/// <summary>Everything by which one place differs from another where others speak of it. The first ones have rows here; all others follow from their scenes.</summary>
/// <param name="FlowAction">Leads there.</param>
/// <param name="EventName">Names it in reports.</param>
/// <param name="CounterName">Its part of the names of counters; null for one whose visits nobody counts.</param>
public sealed record LocationInfo(ELocationID ID, string FlowAction, string? EventName = null, string? CounterName = null)
{
    public const string LivingRoomEventName = "crystallumenhall_livingroom";
    /// <summary>Also leads into the town, out of the room.</summary>
    public const string HomeFlowAction = "GO_TO_SALTMERE_BAY";
    private const string SceneEnding = "_Stage", Friends = "Character";

    private static IReadOnlyList<LocationInfo>? s_all;

    static LocationInfo() => Statics.Resetting += static () => s_all = null;

    /// <summary>What the child earns and finds there.</summary>
    public IReadOnlyList<string> ItemCollections { get; init; } = [];
    /// <summary>The button to the map tells when something new waits there.</summary>
    public bool HasMapBadge { get; init; }

    public static IReadOnlyList<LocationInfo> All => s_all ??= FindAll();

    private static List<LocationInfo> FindAll()
    {
        // Things of a tray that came later belong into the room, too: it is called as their collection is.
        string[] ofTheRoom = [.. ((string[])["Decoration", "Furniture", "Texture"]).Union(NamesIn("Interface/Trays")).Where(static collection => collection != Friends)];
        List<LocationInfo> places =
        [
            new(ELocationID.SaltmereBay, "GO_TO_SALTMEREBAY_STAGE", "saltmere_bay", "SLM"),
            new(ELocationID.Beach, "GO_TO_SLMBEACH_STAGE", "beach", "BEACH"),
            new(ELocationID.Garden, "GO_TO_SLMGARDEN_STAGE", "gardens", "GARDENS"),
            new(ELocationID.NimbrelHeights, "GO_TO_NIMBRELHEIGHTS_STAGE", "nimbrel_heights", "NH"),
            new(ELocationID.CrystalLumenhall, "GO_TO_CRYSTALLUMENHALL_STAGE", LivingRoomEventName, "CLH") { ItemCollections = ofTheRoom, HasMapBadge = true },
            new(ELocationID.FlightShow, "GO_TO_FLIGHT_SHOW") { ItemCollections = ["Move"] }
        ];
        foreach (var name in NamesIn("Scenes", SceneEnding).Except(places.ConvertAll(static place => place.ID.Value)).ToArray())
            places.Add(new(name, $"GO_TO_{name.ToUpperInvariant()}", name.ToLowerInvariant()) { HasMapBadge = true });
        return places;
    }

    private static IEnumerable<string> NamesIn(string folder, string ending = "") =>
        Files.Below(folder).Select(static file => Path.GetFileName(file.Path)).Where(name => name.EndsWith(ending, StringComparison.Ordinal)).Select(name => name[..^ending.Length]);

    /// <summary>That makes it a place.</summary>
    public static string ScenePathOf(string name) => $"Scenes/{name}{SceneEnding}";

    public static LocationInfo? Of(ELocationID id) => All.FirstOrDefault(place => place.ID == id);
    public static LocationInfo? ByName(string? name) => All.FirstOrDefault(place => string.Equals(place.ID.Value, name, StringComparison.OrdinalIgnoreCase));
    /// <summary>As the files of the place write its name, whatever the letter case in which somebody asks for it.</summary>
    public static string GetCanonicalName(string name) => ByName(name)?.ID.Value ?? name;

    public static LocationInfo? ByFlowAction(string? flowAction) =>
        string.Equals(flowAction, HomeFlowAction, StringComparison.OrdinalIgnoreCase) ? Of(ELocationID.SaltmereBay)
        : All.FirstOrDefault(place => string.Equals(place.FlowAction, flowAction, StringComparison.OrdinalIgnoreCase));
}

/// <summary>Which action of the flow leads to a place.</summary>
public static class LocationFlowActions
{
    /// <summary>Empty for a place that nobody travels to.</summary>
    public static string GetFlowAction(ELocationID location) => LocationInfo.Of(location)?.FlowAction ?? "";

    /// <summary>Some way of the flow leads there. A place that nobody has built yet has none, and is closed wherever it can be seen; the log tells what it lacks.</summary>
    public static bool IsOpen(ELocationID location)
    {
        if (FlowManager.IsInstanceNull) return true;
        if (LocationInfo.Of(location) is not { } place) Log.WarnOnce($"{location.Value} is closed: there is no {LocationInfo.ScenePathOf(location.Value)}");
        else if (!FlowManager.Instance.FlowActions.ContainsKey(place.FlowAction)) Log.WarnOnce($"{location.Value} is closed: no Flow.xml has an action {place.FlowAction}");
        else return true;
        return false;
    }
}
