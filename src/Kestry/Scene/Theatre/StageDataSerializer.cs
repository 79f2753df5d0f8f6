using Kestry.Proxies;

namespace Kestry.Theatre;

/// <summary>
/// Reads and writes the saved data of a stage. If <see cref="Save"/> is called while the file is still being read, the
/// data is written afterwards.
/// </summary>
public sealed class StageDataSerializer
{
    // Data to write to the file as soon as the file has been read.
    private StageData? _pendingData;
    /// <summary>True if the file could not be read and is still there. It must not be overwritten then.</summary>
    private bool _isLocked;

    /// <summary>Raised when saved data has been read into <see cref="Data"/>. Not raised if there is no file.</summary>
    public event Action? ReadObjectComplete;

    public StageData? Data { get; set; }
    public bool IsReading { get; private set; }

    public static string GetFilePath(string id) => Path.Combine(App.PersistentFolder, "StageData", id + ".object");

    public void Load(string id) => LoadData(GetFilePath(id));

    public void Save(StageData data, string id)
    {
        if (IsReading) _pendingData = data;
        else
        {
            Data = data;
            SaveData(GetFilePath(id));
        }
    }

    public void LoadData(string path)
    {
        ArgumentNullException.ThrowIfNull(path);
        if (IsReading || !SafeFile.Exists(path)) return;
        IsReading = true;
        RecordFiles.Read<StageData>(
            path,
            read => OnRead(path, read, isLocked: false),
            isLocked => OnRead(path, null, isLocked));
    }

    public void SaveData(string path)
    {
        ArgumentNullException.ThrowIfNull(path);
        if (!_isLocked) RecordFiles.Write(path, Data);
    }

    private void OnRead(string path, StageData? read, bool isLocked)
    {
        (IsReading, _isLocked) = (false, isLocked);
        var pending = _pendingData;
        _pendingData = null;
        Data = read ?? pending;
        // The stage then adds to Data any objects that were created while the file was being read.
        if (read is not null) Guard.Raise(ReadObjectComplete);
        if (pending is not null) SaveData(path);
    }
}
