using Kestry.Configurations;
using Kestry.Debugging;
using Kestry.Serialization.Json;

namespace Kestry.Downloads;

/// <summary>
/// A remote configuration that maps keys to strings. A new version of the configuration replaces all strings.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public abstract class BaseConfiguration : FilterableConfiguration, IEnumerable<string>
{
    protected Dictionary<string, string> ConfigurationContent { get; } = [];

    /// <summary>Empty if the key does not exist.</summary>
    public string this[string path] => ConfigurationContent.GetValueOrDefault(path, "");
    public bool ContainsKey(string key) => ConfigurationContent.ContainsKey(key);

    /// <summary>Enumerates the keys in alphabetical order.</summary>
    public IEnumerator<string> GetEnumerator() =>
        ConfigurationContent.Keys.Order(StringComparer.Ordinal).ToList().GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}

/// <summary>Maps short keys to the paths of downloadable files.</summary>
public sealed class PathsConfiguration : BaseConfiguration
{
    public override string Key => "DLCPaths";

    protected override void LoadFromJsonFile(JsonFile document)
    {
        ConfigurationContent.Clear();
        foreach (var key in document.GetAllKeys())
            if (document.GetObjectValue(key, null) is string { Length: > 0 } path) ConfigurationContent[key] = path;
    }
}

/// <summary>
/// Maps the names of downloadable files, such as "Hats.Summer.Straw", to their keys in
/// <see cref="PathsConfiguration"/>.
/// </summary>
public sealed class StructureConfiguration : BaseConfiguration
{
    private const string Separator = ".";

    public override string Key => "DLCStructure";

    protected override void LoadFromJsonFile(JsonFile document)
    {
        ConfigurationContent.Clear();
        foreach (var key in document.GetAllKeys())
            if (document.GetObjectValue(key, null) is Hashtable table) Flatten(key, table);
    }

    private void Flatten(string name, Hashtable table)
    {
        foreach (DictionaryEntry entry in table)
            if (entry.Value is Hashtable child) Flatten(name + Separator + entry.Key, child);
            else if (entry.Value is string pathKey) ConfigurationContent[name + Separator + entry.Key] = pathKey;
    }
}

/// <summary>Finds the path of a downloadable file by the name of the file, such as "Hats.Summer.Straw".</summary>
public static class FileManager
{
    private const string LogTag = "AssetManager_DLC";

    private static PathsConfiguration? s_paths;
    private static StructureConfiguration? s_structure;

    static FileManager() => Statics.Resetting += static () => (s_paths, s_structure) = (null, null);

    public static void Load()
    {
        s_paths = DynamicConfiguration.Create<PathsConfiguration>();
        s_paths.Load();
        s_structure = DynamicConfiguration.Create<StructureConfiguration>();
        s_structure.Load();
    }

    /// <summary>Returns the path of the file with this name. Empty if it is unknown.</summary>
    public static string GetPath(string key)
    {
        var pathKey = s_structure?[key] ?? "";
        if (s_structure?.ContainsKey(key) != true)
            Tracewell.LogWarningFormat(LogTag, "Key {0} not found in DLC Structure!", key);
        if (pathKey.Length == 0) return "";
        if (s_paths!.ContainsKey(pathKey)) return s_paths[pathKey];
        Tracewell.LogWarningFormat(LogTag, "Path Key {0} not found in DLC Paths!", pathKey);
        Tracewell.Log(LogTag, $"Path Key {pathKey} Not found in DLC Paths!");
        return "";
    }
}
