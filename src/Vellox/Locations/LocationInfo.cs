using Kestry.Flow;

namespace Kestry.Vellox.Locations;

/// <summary>
/// Describes a location, such as the beach. The original locations are defined in this class. All others need no code,
/// only the scene of a stage.
/// </summary>
/// <param name="FlowAction">The flow action that opens the location.</param>
/// <param name="EventName">The name of the location in analytics events.</param>
/// <param name="CounterName">
/// Part of the names of the counters for this location. Null if visits are not counted.
/// </param>
public sealed record LocationInfo(
    ELocationID ID, string FlowAction, string? EventName = null, string? CounterName = null)
{
    public const string LivingRoomEventName = "crystallumenhall_livingroom";
    /// <summary>When the player leaves the room, this flow action opens the town.</summary>
    /// <remarks>It has the same effect as the <see cref="FlowAction"/> of the town.</remarks>
    public const string HomeFlowAction = "GO_TO_SALTMERE_BAY";
    private const string SceneSuffix = "_Stage", CharacterCollection = "Character";

    private static IReadOnlyList<LocationInfo>? s_all;

    static LocationInfo() => Statics.Resetting += static () => s_all = null;

    /// <summary>The collections of the items that the player earns for this location.</summary>
    public IReadOnlyList<string> ItemCollections { get; init; } = [];
    /// <summary>Whether the map button has a badge while there is something new at this location.</summary>
    public bool HasMapBadge { get; init; }

    public static IReadOnlyList<LocationInfo> All => s_all ??= FindAll();

    private static List<LocationInfo> FindAll()
    {
        // The player furnishes the room with items from trays. Each tray shows the item collection with the same name.
        // Three trays are named here. All others were added to the game later and are found by their files.
        string[] namedCollections = ["Decoration", "Furniture", "Texture"];
        var collections = namedCollections.Union(NamesIn("Interface/Trays"));
        string[] roomCollections = [.. collections.Where(static collection => collection != CharacterCollection)];
        List<LocationInfo> locations =
        [
            new(ELocationID.SaltmereBay, "GO_TO_SALTMEREBAY_STAGE", "saltmere_bay", "SLM"),
            new(ELocationID.Beach, "GO_TO_SLMBEACH_STAGE", "beach", "BEACH"),
            new(ELocationID.Garden, "GO_TO_SLMGARDEN_STAGE", "gardens", "GARDENS"),
            new(ELocationID.NimbrelHeights, "GO_TO_NIMBRELHEIGHTS_STAGE", "nimbrel_heights", "NH"),
            new(ELocationID.CrystalLumenhall, "GO_TO_CRYSTALLUMENHALL_STAGE", LivingRoomEventName, "CLH") { ItemCollections = roomCollections, HasMapBadge = true },
            new(ELocationID.FlightShow, "GO_TO_FLIGHT_SHOW") { ItemCollections = ["Move"] }
        ];
        var listedNames = locations.ConvertAll(static location => location.ID.Value);
        foreach (var name in NamesIn("Scenes", SceneSuffix).Except(listedNames).ToArray())
            locations.Add(new(name, $"GO_TO_{name.ToUpperInvariant()}", name.ToLowerInvariant()) { HasMapBadge = true });
        return locations;
    }

    private static IEnumerable<string> NamesIn(string folder, string suffix = "") => Files.Below(folder)
        .Select(static file => Path.GetFileName(file.Path))
        .Where(name => name.EndsWith(suffix, StringComparison.Ordinal))
        .Select(name => name[..^suffix.Length]);

    /// <summary>Returns the path of the scene of a location, such as the beach.</summary>
    /// <remarks>A location exists if this scene exists.</remarks>
    public static string ScenePathOf(string name) => $"Scenes/{name}{SceneSuffix}";

    public static LocationInfo? Of(ELocationID id) => All.FirstOrDefault(location => location.ID == id);
    public static LocationInfo? ByName(string? name) =>
        All.FirstOrDefault(location => string.Equals(location.ID.Value, name, StringComparison.OrdinalIgnoreCase));
    /// <summary>Returns the name of a location in the letter case that its files use.</summary>
    /// <remarks>Accepts any letter case.</remarks>
    public static string GetCanonicalName(string name) => ByName(name)?.ID.Value ?? name;

    public static LocationInfo? ByFlowAction(string? flowAction)
    {
        bool isHome = string.Equals(flowAction, HomeFlowAction, StringComparison.OrdinalIgnoreCase);
        return isHome ? Of(ELocationID.SaltmereBay) : All.FirstOrDefault(HasFlowAction);

        bool HasFlowAction(LocationInfo location) =>
            string.Equals(location.FlowAction, flowAction, StringComparison.OrdinalIgnoreCase);
    }
}

/// <summary>
/// Finds the flow action that opens a location, and checks whether the player can travel to the location.
/// </summary>
public static class LocationFlowActions
{
    /// <summary>Returns an empty string for a location to which the player cannot travel.</summary>
    public static string GetFlowAction(ELocationID location) => LocationInfo.Of(location)?.FlowAction ?? "";

    /// <summary>
    /// Returns whether a flow action leads to the location. If not, the location has not been built yet: it is shown as
    /// closed, and the log says what is missing.
    /// </summary>
    public static bool IsOpen(ELocationID location)
    {
        if (FlowManager.IsInstanceNull) return true;
        if (LocationInfo.Of(location) is not { } info)
            Log.WarnOnce($"{location.Value} is closed: there is no {LocationInfo.ScenePathOf(location.Value)}");
        else if (!FlowManager.Instance.FlowActions.ContainsKey(info.FlowAction))
            Log.WarnOnce($"{location.Value} is closed: no Flow.xml has an action {info.FlowAction}");
        else
            return true;
        return false;
    }
}
