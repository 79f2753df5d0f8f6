using Kestry.Proxies;

namespace Kestry.Theatre;

/// <summary>Reads and writes what is stored of a stage. What is asked while it reads is done when it has read.</summary>
public sealed class StageDataSerializer
{
    private StageData? _waiting;                             // to be written after the reading
    private bool _isLocked;

    /// <summary>There was something stored, and it is in <see cref="Data"/> now.</summary>
    public event Action? ReadObjectComplete;

    public StageData? Data { get; set; }
    public bool IsReading { get; private set; }

    public static string GetFilePath(string id) => Path.Combine(App.PersistentFolder, "StageData", id + ".object");

    public void Load(string id) => LoadData(GetFilePath(id));

    public void Save(StageData data, string id)
    {
        if (IsReading) _waiting = data;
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
        RecordFiles.Read<StageData>(path, read => End(path, read, isLocked: false), isLocked => End(path, null, isLocked));
    }

    public void SaveData(string path)
    {
        ArgumentNullException.ThrowIfNull(path);
        if (!_isLocked) RecordFiles.Write(path, Data);
    }

    private void End(string path, StageData? read, bool isLocked)
    {
        (IsReading, _isLocked) = (false, isLocked);
        var waiting = _waiting;
        _waiting = null;
        Data = read ?? waiting;
        if (read is not null) Guard.Raise(ReadObjectComplete);  // whoever has added something meanwhile puts it in
        if (waiting is not null) SaveData(path);
    }
}
