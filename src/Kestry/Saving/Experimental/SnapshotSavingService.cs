using System.Globalization;
using System.IO.Compression;
using Kestry.Saving.Android;
using Kestry.Serialization.Json;

namespace Kestry.Saving.Experimental;

/// <summary>
/// A saving service that also writes each value to a separate file. Snapshots of these files can be loaded later, to
/// test the app in the same state again.
/// </summary>
public sealed class SnapshotSavingService : SavingService
{
    private readonly SnapshotKeyValueStorage _snapshotValueStore = new();

    public SnapshotSavingService() { }
    /// <summary>Uses the same stores as another service.</summary>
    public SnapshotSavingService(ISavingService other) => Stores = other.Stores;

    public override T? Load<T>(string key, T? defaultValue) where T : default
    {
        if (!_snapshotValueStore.IsLoaded || !_snapshotValueStore.ContainsKey(key)) return base.Load(key, defaultValue);
        return SavingHelper.ReadIfPossible(key, () => _snapshotValueStore.Get<T>(key), defaultValue);
    }

    public override void Save<T>(string key, T value)
    {
        base.Save(key, value);
        _snapshotValueStore.Set(key, value);
    }

    /// <summary>Archives all values.</summary>
    /// <remarks><see cref="SaveSnapshotRecording"/> only archives those that were saved during the recording.</remarks>
    public void Snapshot() => _snapshotValueStore.Save();
    public void LoadSnapshots() => _snapshotValueStore.Load();
    public void StartSnapshotRecording() => _snapshotValueStore.StartRecording();
    public void SaveSnapshotRecording() => _snapshotValueStore.SaveRecording();
}

/// <summary>Saves each key in a JSON file of its own, and archives these files.</summary>
public sealed class SnapshotKeyValueStorage : IKeyValueStorage
{
    private const string RecordingPrefix = "Recording ", ZipExtension = ".zip";

    private readonly string _directory = Path.Combine(AndroidFileStorage.GetInternalFilesPath(), "Snapshot");
    private readonly JsonSerializer _serializer = new();
    private readonly List<string> _recordedKeys = [];
    private bool _isRecording;

    public SnapshotKeyValueStorage()
    {
        Directory.CreateDirectory(Saves);
        Directory.CreateDirectory(Zips);
    }

    public bool IsLoaded { get; private set; }

    private string Saves => Path.Combine(_directory, "Saves");
    private string Zips => Path.Combine(_directory, "Zips");

    public bool ContainsKey(string key) => File.Exists(PathOf(key));

    public T? Get<T>(string key)
    {
        ArgumentNullException.ThrowIfNull(key);
        return _serializer.ReadObject<T>(File.OpenRead(PathOf(key)));
    }

    public void Set<T>(string key, T value)
    {
        ArgumentNullException.ThrowIfNull(key);
        File.WriteAllBytes(PathOf(key), _serializer.ToBytes(value));
        if (_isRecording) _recordedKeys.Add(key);
    }

    public void AddKey(string key) => Set(key, "");
    public void Remove(string key) => File.Delete(PathOf(key));
    public void Clear() => Recreate(Saves);

    public void Save() => ZipFile.CreateFromDirectory(Saves, Path.Combine(Zips, Timestamp() + ZipExtension));

    /// <summary>
    /// Loads the values from all archives in the order of their names. The names contain the date, so newer values
    /// replace older ones.
    /// </summary>
    /// <remarks>
    /// Archives that were created by <see cref="SaveRecording"/> are loaded last, so their values replace all others.
    /// </remarks>
    public void Load()
    {
        foreach (var folder in Directory.GetDirectories(Saves)) Directory.Delete(folder, true);
        var temp = Path.Combine(Zips, "Temp");
        Recreate(temp);
        foreach (var archive in Directory.GetFiles(Zips, "*" + ZipExtension).Order(StringComparer.InvariantCulture))
        {
            ZipFile.ExtractToDirectory(archive, temp);       // throws if a path in the archive leads out of this folder
            foreach (var file in Directory.GetFiles(temp, "*", SearchOption.AllDirectories))
            {
                var target = Path.Combine(Saves, Path.GetRelativePath(temp, file));
                Directory.CreateDirectory(Path.GetDirectoryName(target)!);
                File.Move(file, target, overwrite: true);
            }
        }
        IsLoaded = true;
    }

    public void StartRecording()
    {
        _recordedKeys.Clear();
        _isRecording = true;
    }

    public void SaveRecording()
    {
        if (_isRecording && _recordedKeys.Count > 0)
        {
            var folder = Path.Combine(_directory, "Recording");
            Recreate(folder);
            foreach (var key in _recordedKeys.Distinct().Where(ContainsKey))
                File.Copy(PathOf(key), Path.Combine(folder, key));
            ZipFile.CreateFromDirectory(folder, Path.Combine(Zips, RecordingPrefix + Timestamp() + ZipExtension));
        }
        _isRecording = false;
    }

    // The key is used as the file name without changes, but must not lead out of the folder.
    private string PathOf(string key)
    {
        var path = Path.GetFullPath(Path.Combine(Saves, key));
        if (path.StartsWith(Saves + Path.DirectorySeparatorChar, StringComparison.Ordinal)) return path;
        throw new ArgumentException($"The key \"{key}\" leads out of the snapshot folder.", nameof(key));
    }

    private static void Recreate(string folder)
    {
        if (Directory.Exists(folder)) Directory.Delete(folder, true);
        Directory.CreateDirectory(folder);
    }

    private static string Timestamp() =>
        Clock.UtcNow.ToLocalTime().ToString("yyyy-MM-ddTHH-mm-ss", CultureInfo.InvariantCulture);
}
