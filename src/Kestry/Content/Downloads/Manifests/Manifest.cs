using System.Text;
using Kestry.Debugging;
using Kestry.Serialization.Json;

namespace Kestry.Downloads;

/// <summary>What a manifest says of a file.</summary>
public class ManifestData
{
    /// <summary>Of its content.</summary>
    public string? Hash { get; set; }
    public string? Date { get; set; }

    /// <summary>Whether both are of the same content.</summary>
    public bool IsSame(ManifestData? other) => other is not null && Hash == other.Hash;

    public override string ToString() => $"[ManifestData\n{string.Concat(Write().Cast<DictionaryEntry>().Select(static member => $"  {member.Key} = {member.Value}\n"))}]";

    internal virtual Hashtable Write()
    {
        var members = new Hashtable();
        if (!string.IsNullOrEmpty(Hash)) members["hash"] = Hash;
        if (!string.IsNullOrEmpty(Date)) members["date"] = Date;
        return members;
    }

    /// <summary>False when a member is of another kind.</summary>
    internal virtual bool TryRead(Hashtable members)
    {
        (Hash, Date) = (members["hash"] as string, members["date"] as string);
        return members["hash"] is null or string && members["date"] is null or string;
    }
}

/// <summary>Of a file that was downloaded.</summary>
public sealed class LocalManifestData : ManifestData
{
    public LocalManifestData() { }
    public LocalManifestData(ManifestData other) => Update(other);

    /// <summary>It is asked for just now, to have the newest version.</summary>
    public bool Downloading { get; set; }
    public bool Exists { get; set; }

    /// <summary>Takes over what the other one tells. What the server says leaves alone how things stand here.</summary>
    public void Update(ManifestData data)
    {
        (Hash, Date) = (string.IsNullOrEmpty(data.Hash) ? Hash : data.Hash, string.IsNullOrEmpty(data.Date) ? Date : data.Date);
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
        if (!base.TryRead(members) || !TryRead(members["downloading"], out bool isDownloading) || !TryRead(members["exists"], out bool exists)) return false;
        (Downloading, Exists) = (isDownloading, exists);
        return true;
    }

    private static bool TryRead(object? value, out bool isSo)
    {
        isSo = value is true;
        return value is null or bool || bool.TryParse(value as string, out isSo);
    }
}

/// <summary>A list of files by their paths, in their order. Kept as JSON.</summary>
public abstract class Manifest : IEnumerable<string>
{
    public abstract string LocalFileName { get; }
    public string FilePath => Path.Combine(ManifestManager.PersistentDataPath, LocalFileName);

    public abstract bool Contains(string path);
    /// <summary>Empty for a file that is not listed.</summary>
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

    /// <summary>Empty when there is no file.</summary>
    public static T CreateOrLoad<T>() where T : Manifest, new()
    {
        var manifest = Create<T>();
        try
        {
            if (SafeFile.Exists(manifest.FilePath)) manifest.ParseJSON(SafeFile.RetryIfLocked(() => Encoding.UTF8.GetString(SafeFile.Read(manifest.FilePath))));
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

    /// <summary>Null for a file that is not listed.</summary>
    public T? this[string path] => Records.GetValueOrDefault(path);
    public override bool Contains(string path) => Records.ContainsKey(path);
    public override string GetHash(string path) => this[path]?.Hash ?? "";
    public override IEnumerator<string> GetEnumerator() => Records.Keys.ToList().GetEnumerator();

    public override string ToJson() => Encode(Records);

    protected static string Encode(IDictionary<string, T> records) =>
        KestryJson.JSONEncode(new Hashtable(records.ToDictionary(static entry => entry.Key, static entry => entry.Value.Write())), humanReadable: true, sortKeysAlphabetically: true)!;

    /// <summary>What is no record, or names no file of the content, is left out; the others count.</summary>
    public override void ParseJSON(string text)
    {
        Records.Clear();
        foreach (DictionaryEntry entry in text.HashtableFromJson(LocalFileName))
        {
            var (path, record) = ((string)entry.Key, new T());
            if (AssetDirectory.IsContent(path) && entry.Value is Hashtable members && record.TryRead(members)) Records[path] = record;
            else Log.Warning($"{LocalFileName}: \"{path}\" is left out");
        }
    }
}

/// <summary>Each file that the server has.</summary>
public sealed class ServerManifest : Manifest<ManifestData>
{
    public override string LocalFileName => AssetDirectory.ManifestName;
}

/// <summary>Each file that was ever downloaded.</summary>
public sealed class LocalManifest : Manifest<LocalManifestData>
{
    private const string LogTag = nameof(LocalManifest);

    private bool _isChanged;

    public override string LocalFileName => AssetDirectory.LocalManifestName;

    public int ActiveDownloadCount => GetActiveDownloads().Count;
    public List<LocalManifestData> GetActiveDownloads() => [.. Records.Values.Where(static record => record.Downloading)];

    /// <exception cref="ArgumentException">It is listed already.</exception>
    public void Add(string path, ManifestData data, bool saveImmediate)
    {
        Records.Add(path, new LocalManifestData(data));
        _isChanged = true;
        if (saveImmediate) Save();
    }

    /// <summary>As the server lists it, if it does.</summary>
    public void AddFromServerManifest(string path, bool saveImmediate)
    {
        if (ManifestManager.ServerManifest?[path] is { } served) Add(path, served, saveImmediate);
    }

    /// <summary>It has come.</summary>
    public void Update(string path, LocalManifestData? data, bool saveImmediate)
    {
        if (data is null) return;
        Tracewell.Log(LogTag, "Adding " + path);
        (Records[path], data.Exists, _isChanged) = (data, true, true);
        if (saveImmediate) Save();
    }

    /// <summary>The file goes, too.</summary>
    public void Remove(string path, bool saveImmediate)
    {
        Records.Remove(path);
        Tracewell.Log(LogTag, "Removing " + path);
        Files.PersistentAssets.Delete(path);
        _isChanged = true;
        if (saveImmediate) Save();
    }

    /// <summary>When something has changed. A long list is spelled out where it is written, not in this frame.</summary>
    public void Save()
    {
        if (!_isChanged) return;
        _isChanged = false;
        Tracewell.Log(LogTag, "Saving");
        var records = Records.ToDictionary(static entry => entry.Key, static entry => new LocalManifestData(entry.Value));
        Scribe.Write(FilePath, () => Encoding.UTF8.GetBytes(Encode(records)), SafeFile.Write);
    }
}
