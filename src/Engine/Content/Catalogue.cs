using System.Security.Cryptography;
using System.Text;
using System.Text.Json;

namespace Engine;

/// <summary>
/// The location of an asset: either a content path, or the name of an asset in a bundle that has to be fetched first.
/// </summary>
/// <param name="PrimaryKey">
/// The key by which the asset was found. For the location of a bundle, this is the bundle's file name.
/// </param>
/// <param name="InternalId">
/// For an asset in the app's content: its content path. For an asset in a <paramref name="Bundle"/>: its name in the
/// bundle. For a bundle itself: the path of its file.
/// </param>
/// <param name="Provider">For a bundle: the name of the provider that fetches it.</param>
public sealed record Location(string PrimaryKey, string InternalId, Location? Bundle = null, string Provider = "")
{
    /// <summary>
    /// Finds the file for <see cref="InternalId"/>, either in an open bundle or in the content of the app.
    /// </summary>
    internal ContentResolver Home { get; init; } = ContentResolver.App;
}

/// <summary>Maps keys to assets. Merged from the files "Catalogue.json" in all content folders.</summary>
/// <remarks>
/// A catalogue can also map a key to a list of assets. Such a key is called a label, and several content folders can
/// add assets to it. Assets without an entry are found by their path, or by the GUID that is made from the path.
/// </remarks>
/// <example><code>
/// {"Audio/VO/Hello": "Sounds/Hello", "9f0c...": "Models/Moved", "Hats": ["Models/Cap", "Models/Crown"],
///  "Far": {"bundle": "far_assets_all.bundle", "asset": "Hut"}}
/// </code></example>
internal static class Catalogue
{
    private static Dictionary<string, List<Location>>? s_entries;
    private static Dictionary<string, string>? s_pathsByGuid;

    static Catalogue() => Statics.Resetting += Forget;

    public static void Forget() => (s_entries, s_pathsByGuid) = (null, null);

    public static IReadOnlyList<Location> Find(string key)
    {
        if (Entries.TryGetValue(key, out var known)) return known;
        if (Guid.TryParseExact(key, "N", out _))
            return PathsByGuid.TryGetValue(key, out var path) ? [new Location(key, path)] : Bundle.Find(key);
        if (Files.At(key).Count > 0) return [new Location(key, key.Trim('/'))];
        var extension = Path.GetExtension(key);
        if (extension.Length == 0) return [];
        var assetPath = key[..^extension.Length];
        bool exists = Files.At(assetPath).Any(file => file.Kind.Equals(extension, StringComparison.OrdinalIgnoreCase));
        return exists ? [new Location(key, assetPath.Trim('/'))] : [];
    }

    /// <summary>
    /// Returns the GUID of a path: the one in the catalogue, or else the one that is made from the path.
    /// </summary>
    public static string GuidOf(string path)
    {
        foreach (var (key, locations) in Entries)
            if (locations is [{ Bundle: null } only] && only.InternalId == path && Guid.TryParseExact(key, "N", out _))
                return key;
        return MakeGuid(path);
    }

    internal static string MakeGuid(string path) =>
        Convert.ToHexStringLower(MD5.HashData(Encoding.UTF8.GetBytes(path)));

    private static Dictionary<string, List<Location>> Entries
    {
        get
        {
            Read();
            return s_entries!;
        }
    }

    private static Dictionary<string, string> PathsByGuid
    {
        get
        {
            if (s_pathsByGuid is not null) return s_pathsByGuid;
            s_pathsByGuid = [];
            foreach (var file in Files.All) s_pathsByGuid[MakeGuid(file.Path)] = file.Path;
            return s_pathsByGuid;
        }
    }

    public static void Read()
    {
        if (s_entries is not null) return;
        var read = new Dictionary<string, List<Location>>();
        var labels = new List<(ContentFile File, string Label, string Item)>();
        var definedIn = new Dictionary<string, (ContentFile File, bool IsLabel)>();
        foreach (var file in Files.At("Catalogue"))
            try
            {
                using var document = JsonDocument.Parse(file.ReadBytes(), Blueprint.Options);
                foreach (var entry in document.RootElement.EnumerateObject())
                {
                    bool isLabel = entry.Value.ValueKind == JsonValueKind.Array;
                    if (definedIn.TryGetValue(entry.Name, out var other) && !(isLabel && other.IsLabel))
                    {
                        Log.Error($"{file}: \"{entry.Name}\" is already defined in {other.File}; this entry is ignored");
                        continue;
                    }
                    definedIn[entry.Name] = (file, isLabel);
                    if (isLabel)
                    {
                        var items = entry.Value.EnumerateArray();
                        labels.AddRange(items.Select(item => (file, entry.Name, item.GetString() ?? "")));
                        continue;
                    }
                    var location = Locate(entry.Name, entry.Value);
                    if (location.Bundle is null && Files.At(location.InternalId).Count == 0)
                        Log.Error($"{file}: {entry.Name}: there is no \"{location.InternalId}\"");
                    else
                        read[entry.Name] = [location];
                }
            }
            catch (Exception e)
                when (e is JsonException or IOException or InvalidOperationException or KeyNotFoundException)
            {
                Log.Error($"{file}: {Resources.Reason(e)}; the rest of the file is ignored");
            }

        s_entries = read;                                   // the loop below calls Find, which reads this field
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
        var asset = value.GetProperty("asset").GetString()!;
        var bundle = new Location(Path.GetFileName(file), Path.Combine(App.PackagedFolder, file), null, provider);
        return new Location(key, asset, bundle);
    }
}
