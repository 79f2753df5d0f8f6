using System.Text;
using Kestry.Debugging;
using Kestry.Serialization.Json;

namespace Kestry.Downloads;

/// <summary>The entry of a file in a manifest.</summary>
public class ManifestData
{
    /// <summary>MD5 hash of the file, in lower-case hexadecimal digits.</summary>
    public string? Hash { get; set; }
    public string? Date { get; set; }

    /// <summary>Whether both entries describe the same content.</summary>
    public bool IsSame(ManifestData? other) => other is not null && Hash == other.Hash;

    public override string ToString()
    {
        var members = Write().Cast<DictionaryEntry>().Select(static member => $"  {member.Key} = {member.Value}\n");
        return $"[ManifestData\n{string.Concat(members)}]";
    }

    internal virtual Hashtable Write()
    {
        var members = new Hashtable();
        if (!string.IsNullOrEmpty(Hash)) members["hash"] = Hash;
        if (!string.IsNullOrEmpty(Date)) members["date"] = Date;
        return members;
    }

    /// <summary>Reads the entry from JSON. Returns false if a member has the wrong type.</summary>
    internal virtual bool TryRead(Hashtable members)
    {
        (Hash, Date) = (members["hash"] as string, members["date"] as string);
        return members["hash"] is null or string && members["date"] is null or string;
    }
}

/// <summary>The entry of a downloaded file in the local manifest.</summary>
public sealed class LocalManifestData : ManifestData
{
    public LocalManifestData() { }
    public LocalManifestData(ManifestData other) => Update(other);

    /// <summary>True while the latest version is being downloaded.</summary>
    public bool Downloading { get; set; }
    /// <summary>False if the file still has to be downloaded for the first time.</summary>
    public bool Exists { get; set; }

    /// <summary>Copies the values of another entry.</summary>
    /// <remarks>If the other entry has no hash or no date, the current one is kept.</remarks>
    public void Update(ManifestData data)
    {
        if (!string.IsNullOrEmpty(data.Hash)) Hash = data.Hash;
        if (!string.IsNullOrEmpty(data.Date)) Date = data.Date;
        // Entries from the server don't have these values.
        if (data is LocalManifestData local) (Downloading, Exists) = (local.Downloading, local.Exists);
    }

    internal override Hashtable Write()
    {
        var members = base.Write();
        (members["downloading"], members["exists"]) = (Downloading.ToString(), Exists.ToString());
        return members;
    }

    internal override bool TryRead(Hashtable members)
    {
        if (!base.TryRead(members)) return false;
        if (!TryRead(members["downloading"], out bool isDownloading)) return false;
        if (!TryRead(members["exists"], out bool exists)) return false;
        (Downloading, Exists) = (isDownloading, exists);
        return true;
    }

    private static bool TryRead(object? value, out bool result)
    {
        result = value is true;
        return value is null or bool || bool.TryParse(value as string, out result);
    }
}

/// <summary>A list of files, sorted by path and saved as JSON.</summary>
public abstract class Manifest : IEnumerable<string>
{
    public abstract string LocalFileName { get; }
    public string FilePath => Path.Combine(ManifestManager.PersistentDataPath, LocalFileName);

    public abstract bool Contains(string path);
    /// <summary>Empty if the file is not listed.</summary>
    public abstract string GetHash(string path);
    public abstract IEnumerator<string> GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    public abstract string ToJson();
    public abstract void ParseJSON(string text);

    public static T Create<T>() where T : Manifest, new() => new();

    public static T FromJSON<T>(string text) where T : Manifest, new()
    {
        var manifest = Create<T>();
        manifest.ParseJSON(text);
        return manifest;
    }

    /// <summary>Loads the manifest from its file. Empty if the file does not exist or can't be read.</summary>
    public static T CreateOrLoad<T>() where T : Manifest, new()
    {
        var manifest = Create<T>();
        try
        {
            if (!SafeFile.Exists(manifest.FilePath)) return manifest;
            var text = SafeFile.RetryIfLocked(() => Encoding.UTF8.GetString(SafeFile.Read(manifest.FilePath)));
            manifest.ParseJSON(text);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Warning($"{manifest.FilePath} cannot be read: {e.Message}");
        }
        return manifest;
    }
}

public abstract class Manifest<T> : Manifest where T : ManifestData, new()
{
    protected SortedDictionary<string, T> Records { get; } = new(StringComparer.Ordinal);

    /// <summary>Null if the file is not listed.</summary>
    public T? this[string path] => Records.GetValueOrDefault(path);
    public override bool Contains(string path) => Records.ContainsKey(path);
    public override string GetHash(string path) => this[path]?.Hash ?? "";
    public override IEnumerator<string> GetEnumerator() => Records.Keys.ToList().GetEnumerator();

    public override string ToJson() => Encode(Records);

    protected static string Encode(IDictionary<string, T> records)
    {
        var members = records.ToDictionary(static entry => entry.Key, static entry => entry.Value.Write());
        return KestryJson.JSONEncode(new Hashtable(members), humanReadable: true, sortKeysAlphabetically: true)!;
    }

    /// <summary>Reads the entries, but skips invalid ones and those that do not name a content file.</summary>
    public override void ParseJSON(string text)
    {
        Records.Clear();
        foreach (DictionaryEntry entry in text.HashtableFromJson(LocalFileName))
        {
            var (path, record) = ((string)entry.Key, new T());
            if (AssetDirectory.IsContent(path) && entry.Value is Hashtable members && record.TryRead(members))
                Records[path] = record;
            else
                Log.Warning($"{LocalFileName}: invalid entry \"{path}\" skipped");
        }
    }
}

/// <summary>Lists all files on the server.</summary>
public sealed class ServerManifest : Manifest<ManifestData>
{
    public override string LocalFileName => AssetDirectory.ManifestName;
}

/// <summary>Lists all files that were downloaded.</summary>
public sealed class LocalManifest : Manifest<LocalManifestData>
{
    private const string LogTag = nameof(LocalManifest);

    private bool _isChanged;

    public override string LocalFileName => AssetDirectory.LocalManifestName;

    public int ActiveDownloadCount => GetActiveDownloads().Count;
    public List<LocalManifestData> GetActiveDownloads() =>
        [.. Records.Values.Where(static record => record.Downloading)];

    /// <exception cref="ArgumentException">Thrown if the manifest already contains the file.</exception>
    public void Add(string path, ManifestData data, bool saveImmediate)
    {
        Records.Add(path, new LocalManifestData(data));
        Tracewell.Log(LogTag, "Adding " + path);
        _isChanged = true;
        if (saveImmediate) Save();
    }

    /// <summary>Adds a file with the hash and date from the server's manifest.</summary>
    /// <remarks>Does nothing if that manifest does not list the file.</remarks>
    public void AddFromServerManifest(string path, bool saveImmediate)
    {
        if (ManifestManager.ServerManifest?[path] is { } served) Add(path, served, saveImmediate);
    }

    /// <summary>Adds an entry or replaces the existing one, and marks the file as downloaded.</summary>
    /// <remarks>Does nothing if <paramref name="data"/> is null.</remarks>
    public void Update(string path, LocalManifestData? data, bool saveImmediate)
    {
        if (data is null) return;
        Tracewell.Log(LogTag, "Adding " + path);
        (Records[path], data.Exists, _isChanged) = (data, true, true);
        if (saveImmediate) Save();
    }

    /// <summary>Removes the entry, and deletes the file.</summary>
    public void Remove(string path, bool saveImmediate)
    {
        Records.Remove(path);
        Tracewell.Log(LogTag, "Removing " + path);
        Files.PersistentAssets.Delete(path);
        _isChanged = true;
        if (saveImmediate) Save();
    }

    /// <summary>Saves the manifest if it has changed.</summary>
    /// <remarks>A long list is converted to JSON on the writing thread, so that it doesn't delay the frame.</remarks>
    public void Save()
    {
        if (!_isChanged) return;
        _isChanged = false;
        Tracewell.Log(LogTag, "Saving");
        var records = Records.ToDictionary(
            static entry => entry.Key, static entry => new LocalManifestData(entry.Value));
        Scribe.Write(FilePath, () => Encoding.UTF8.GetBytes(Encode(records)), SafeFile.Write);
    }
}
