using System.Text;
using Kestry.Core;
using Kestry.Debugging;
using Kestry.Hardware;

namespace Kestry.Configurations;

/// <summary>
/// Keeps the signed documents of the data server for the next session: one file for each app version, key, country and
/// region.
/// </summary>
public sealed class DataServerClientCache
{
    public const string CacheFileExtension = ".json";
    private const long MinRequiredDiskSpace = 5, Megabyte = 1 << 20;

    private readonly DataServerClientLocale _locale;
    private readonly string _path;
    private readonly Dictionary<string, string> _cachedConfigurations = [];

    public DataServerClientCache(string path, DataServerClientLocale locale)
    {
        if (string.IsNullOrEmpty(path)) throw new ArgumentException("Path cannot be null/empty.");
        ArgumentNullException.ThrowIfNull(locale);
        (_path, _locale) = (Path.GetFullPath(path), locale);
        try
        {
            Directory.CreateDirectory(_path);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            const string problem = "Could not create new directory.";
            long free = GetAvailableFreeSpace(CoreServices.Get<IHardwareService>()) / Megabyte;
            bool hasSpace = free > MinRequiredDiskSpace;
            Tracewell.LogException(nameof(DataServerClientCache), hasSpace ? problem : $"{problem} Available disk space: {free} MB.");
        }
    }

    /// <summary>Returns the saved remote configuration with this key.</summary>
    /// <remarks>Empty if there is none, or if it can't be read.</remarks>
    public string Read(string key)
    {
        if (_cachedConfigurations.TryGetValue(key, out var known)) return known;
        var file = GetFilePath(key);
        if (!SafeFile.Exists(file)) return "";
        try
        {
            return _cachedConfigurations[key] = Encoding.UTF8.GetString(SafeFile.Read(file));
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Tracewell.LogExceptionFormat(nameof(DataServerClientCache), "Unable to read config from disk: {0}", e.Message);
            return "";
        }
    }

    /// <summary>Keeps the document in memory, and writes it to disk.</summary>
    /// <remarks>If the disk is full or can't be written, only the next session is affected.</remarks>
    public void Write(string key, string content)
    {
        _cachedConfigurations[key] = content;
        var bytes = Encoding.UTF8.GetBytes(content);
        if (bytes.Length >= GetAvailableFreeSpace(CoreServices.Get<IHardwareService>())) return;
        Scribe.Delete(GetLegacyFilePath(key));
        Scribe.Write(GetFilePath(key), bytes, SafeFile.Write);
    }

    /// <summary>Changes the player's location. Returns false if the location is the same.</summary>
    public bool Move(string country, string region)
    {
        if ((country, region) == (_locale.CountryCode, _locale.RegionCode)) return false;
        // The documents are saved separately for each country and region, so copy all of them from the old location to
        // the new one.
        if (Directory.Exists(Folder))
            foreach (var key in Directory.GetDirectories(Folder)) Read(Path.GetFileName(key));
        (_locale.CountryCode, _locale.RegionCode) = (country, region);
        foreach (var (key, content) in _cachedConfigurations.ToArray()) Write(key, content);
        return true;
    }

    /// <summary>Deletes the files of a document. If it has already been read, it stays in memory.</summary>
    public void Delete(string key)
    {
        if (string.IsNullOrEmpty(key))
        {
            Log.Error($"Unable to delete config from disk. Key: {key}");
            return;
        }
        Scribe.Delete(GetLegacyFilePath(key));
        Scribe.Delete(GetFilePath(key));
    }

    public void Delete()
    {
        try
        {
            if (Directory.Exists(_path)) Directory.Delete(_path, recursive: true);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Exception(e);
        }
    }

    // ---- Paths ----

    public string GetFilePath(string key)
    {
        var file = Path.ChangeExtension(NameOf(key), CacheFileExtension);
        return Path.Combine(FolderOf(key), NameOf(_locale.CountryCode), NameOf(_locale.RegionCode), file);
    }

    /// <summary>The path that earlier versions of the app have used.</summary>
    public string GetLegacyFilePath(string key) => Path.Combine(_path, NameOf(key));

    /// <summary>The countries in which this device has received the document.</summary>
    public IReadOnlyList<string> GetUsedCountryCodes(string key)
    {
        var folder = FolderOf(key);
        if (!Directory.Exists(folder)) return [];
        return [.. Directory.GetDirectories(folder).Select(static country => Path.GetFileName(country))];
    }

    /// <summary>In bytes. -1 if it is unknown.</summary>
    public static long GetAvailableFreeSpace(IHardwareService? service) =>
        service?.GetDevice<IStorage>(0)?.AvailableFreeSpace ?? -1;

    private string Folder => Path.Combine(_path, App.Version);
    private string FolderOf(string key) => Path.Combine(Folder, NameOf(key));

    // The server's signature does not include the country and region, so they can't be trusted: whatever they contain,
    // the result must be the name of a single folder.
    private static string NameOf(string element)
    {
        var name = string.Concat(element.Select(static c => char.IsControl(c) || "/\\:*?\"<>|".Contains(c) ? '_' : c));
        return name.All(static c => c is '.' or ' ') ? "_" : name;
    }
}
