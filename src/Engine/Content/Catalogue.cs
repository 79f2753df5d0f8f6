using System.Security.Cryptography;
using System.Text;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Where a key leads: to a path of the content, or to an asset in a bundle, which a provider fetches.
/// </summary>
/// <param name="PrimaryKey">The key that it was found by; of a bundle its file name.</param>
/// <param name="InternalId">The path; in a bundle the asset's name; of a bundle the place of its file.</param>
/// <param name="Provider">Of a bundle: who fetches it.</param>
public sealed record Location(string PrimaryKey, string InternalId, Location? Bundle = null, string Provider = "")
{
    /// <summary>Where the path lies.</summary>
    internal ContentHome Home { get; init; } = ContentHome.App;
}

/// <summary>
/// What keys mean, merged from a file "Catalogue.json" in each room:
/// <c>{"Audio/VO/Hello": "Sounds/Hello", "9f0c...": "Models/Moved", "Hats": ["Models/Cap", "Models/Crown"], "Far": {"bundle": "far_assets_all.bundle", "asset": "Hut"}}</c>.
/// A list is a label, to which every room may add. Files need no entry to be found: their path is a key, and so is the GUID made from it.
/// </summary>
internal static class Catalogue
{
    private static Dictionary<string, List<Location>>? entries;
    private static Dictionary<string, string>? pathsByGuid;

    static Catalogue() => Statics.Resetting += Forget;

    public static void Forget() => (entries, pathsByGuid) = (null, null);

    public static IReadOnlyList<Location> Find(string key)
    {
        if (Entries.TryGetValue(key, out var known)) return known;
        if (Guid.TryParseExact(key, "N", out _)) return PathsByGuid.TryGetValue(key, out var path) ? [new Location(key, path)] : Bundle.Find(key);
        if (Files.At(key).Count > 0) return [new Location(key, key.Trim('/'))];
        var ending = Path.GetExtension(key);
        return ending.Length > 0 && Files.At(key[..^ending.Length]).Any(file => file.Kind.Equals(ending, StringComparison.OrdinalIgnoreCase)) ? [new Location(key, key[..^ending.Length].Trim('/'))] : [];
    }

    /// <summary>The GUID that leads to a path: the one that the catalogue gives it, else the one made from it.</summary>
    public static string GuidOf(string path)
    {
        foreach (var (key, locations) in Entries)
            if (locations is [{ Bundle: null } only] && only.InternalId == path && Guid.TryParseExact(key, "N", out _)) return key;
        return MakeGuid(path);
    }

    internal static string MakeGuid(string path) => Convert.ToHexStringLower(MD5.HashData(Encoding.UTF8.GetBytes(path)));

    private static Dictionary<string, List<Location>> Entries
    {
        get
        {
            Read();
            return entries!;
        }
    }

    private static Dictionary<string, string> PathsByGuid
    {
        get
        {
            if (pathsByGuid is not null) return pathsByGuid;
            pathsByGuid = [];
            foreach (var file in Files.All) pathsByGuid[MakeGuid(file.Path)] = file.Path;
            return pathsByGuid;
        }
    }

    public static void Read()
    {
        if (entries is not null) return;
        var read = new Dictionary<string, List<Location>>();
        var labels = new List<(ContentFile File, string Label, string Item)>();
        var givenBy = new Dictionary<string, (ContentFile File, bool IsLabel)>();
        foreach (var file in Files.At("Catalogue"))
            try
            {
                using var document = JsonDocument.Parse(file.ReadBytes(), Blueprint.Options);
                foreach (var entry in document.RootElement.EnumerateObject())
                {
                    bool isLabel = entry.Value.ValueKind == JsonValueKind.Array;
                    if (givenBy.TryGetValue(entry.Name, out var other) && !(isLabel && other.IsLabel))
                    {
                        Log.Error($"{file}: \"{entry.Name}\" is already in {other.File}, which counts");
                        continue;
                    }
                    givenBy[entry.Name] = (file, isLabel);
                    if (isLabel) labels.AddRange(entry.Value.EnumerateArray().Select(item => (file, entry.Name, item.GetString() ?? "")));
                    else if (Locate(entry.Name, entry.Value) is var location && location.Bundle is null && Files.At(location.InternalId).Count == 0)
                        Log.Error($"{file}: {entry.Name}: there is no \"{location.InternalId}\"");
                    else read[entry.Name] = [location];
                }
            }
            catch (Exception e) when (e is JsonException or IOException or InvalidOperationException or KeyNotFoundException)
            {
                Log.Error($"{file}: {Resources.Reason(e)}; the rest of it is left out");
            }

        entries = read;                                     // labels may name keys
        foreach (var (file, label, item) in labels)
        {
            if (Find(item) is not { Count: > 0 } found) Log.Error($"{file}: {label}: there is no \"{item}\"");
            else if (read.TryGetValue(label, out var items)) items.AddRange(found);
            else read[label] = [.. found];
        }
    }

    private static Location Locate(string key, JsonElement value)
    {
        if (value.ValueKind == JsonValueKind.String) return new Location(key, value.GetString()!);
        var file = value.GetProperty("bundle").GetString()!;
        var provider = value.TryGetProperty("provider", out var named) ? named.GetString()! : "";
        return new Location(key, value.GetProperty("asset").GetString()!, new Location(Path.GetFileName(file), Path.Combine(App.PackagedFolder, file), null, provider));
    }
}
