using System.Globalization;
using System.Security.Cryptography;
using System.Text;
using Kestry.Saving.Analytics;
using Kestry.Saving.Android;
using Kestry.Serialization.Json;

namespace Kestry.Saving.FileStorage;

/// <summary>
/// The save file of earlier versions. Now only needed to migrate its values to the <see cref="SignedSaveFile"/>.
/// </summary>
/// <remarks>
/// Despite its name, this file contains plain JSON. If a value is changed, the whole file is written immediately.
/// </remarks>
public class EncryptedSaveFile : ISaveFile
{
    public const string FileExtension = ".bsesf", HashExtension = ".sfh", LogType = "EncryptedSaveFile";

    private readonly string _folderName, _filename, _hashname;
    private readonly bool _useUniqueIdentifier = SaveManager.UseUniqueIdentifierInEncryption;
    private Hashtable _hashtable = [];
    private string _externalFolder = "";

    public EncryptedSaveFile(string filename) : this("AppSaveFile", filename) { }

    public EncryptedSaveFile(string folderName, string filename) =>
        (_folderName, _filename, _hashname) = (folderName + "/", filename + FileExtension, filename + HashExtension);

    public string FilePath => Path.Combine(Folder, _filename);
    private string HashPath => Path.Combine(Folder, _hashname);
    private string Folder => _externalFolder.Length > 0
        ? _externalFolder
        : Path.Combine(AndroidFileStorage.GetInternalFilesPath(), _folderName);

    // ---- Values ----

    public bool ContainsKey(string key) => _hashtable.ContainsKey(key);
    public int Load(string key, int defaultValue) =>
        int.TryParse(TextOf(key), CultureInfo.InvariantCulture, out int value) ? value : defaultValue;
    public float Load(string key, float defaultValue) =>
        float.TryParse(TextOf(key), CultureInfo.InvariantCulture, out float value) ? value : defaultValue;
    public string? Load(string key, string? defaultValue) => ContainsKey(key) ? TextOf(key) : defaultValue;

    public void Save(string key, object? value)
    {
        _hashtable[key] = value;
        Save();
    }

    public void Remove(string key)
    {
        _hashtable.Remove(key);
        Save();
    }

    public Hashtable CopyData() => new(_hashtable);

    private string? TextOf(string key) =>
        _hashtable[key] is { } value ? string.Create(CultureInfo.InvariantCulture, $"{value}") : null;

    // ---- The file ----

    public void Load() => _hashtable = ReadText().HashtableFromJson();

    /// <summary>Returns false if writing fails, or if there are no values: an empty table is not written.</summary>
    public bool Save()
    {
        if (_hashtable.Count == 0) return false;
        return Try(SavingTelemetryEventType.SaveFileWriteException, () =>
        {
            Directory.CreateDirectory(Folder);
            if (_hashtable.ToJson() is { } text) SafeFile.Write(FilePath, text);
        });
    }

    public void Delete()
    {
        foreach (var path in (string[])[FilePath, HashPath])
            if (File.Exists(path)) File.Delete(path);
        _hashtable = [];
    }

    // If there is no file in internal storage, uses the one in external storage, both for reading and for later
    // changes.
    private string ReadText()
    {
        var text = "";
        if (File.Exists(FilePath))
            Try(SavingTelemetryEventType.SaveFileReadException, () => text = File.ReadAllText(FilePath));
        if (text.Length > 0 || AndroidFileStorage.GetExternalFilesPath() is not { } external) return text;
        var folder = Path.Combine(external, SaveManager.SaveFileDirectoryName);
        var path = Path.Combine(folder, _filename);
        Try(SavingTelemetryEventType.SaveFileReadException, () => text = File.ReadAllText(path));
        if (text.Length > 0) _externalFolder = folder;
        return text;
    }

    // ---- Hash file (not used by this app) ----

    public bool WriteHashData(string text) =>
        Try(SavingTelemetryEventType.HashWriteException, () => SafeFile.Write(HashPath, HashOf(text)));

    public byte[]? ReadHashData()
    {
        byte[]? hash = null;
        if (File.Exists(HashPath))
            Try(SavingTelemetryEventType.HashReadException, () => hash = File.ReadAllBytes(HashPath));
        return hash;
    }

    /// <summary>Formats a hash for display, such as "0F A0".</summary>
    public static string BytesToString(byte[] bytes) => BitConverter.ToString(bytes).Replace('-', ' ');

    public static bool HashesAreEqual(byte[]? a, byte[]? b) =>
        a is null || b is null ? a == b : a.AsSpan().SequenceEqual(b);

    /// <summary>
    /// Always true: the save files of earlier versions contain nothing that could be used to verify them.
    /// </summary>
    public static bool SaveDataIsValid(string text) => true;

    protected virtual string GetDeviceUniqueIdentifier() => App.DeviceId;

    private byte[] HashOf(string text)
    {
        var device = _useUniqueIdentifier ? GetDeviceUniqueIdentifier() : "";
        return SHA256.HashData(Encoding.Unicode.GetBytes(SaltTokens.Prefix + device + text + SaltTokens.Suffix));
    }

    private static bool Try(SavingTelemetryEventType failure, Action action)
    {
        try
        {
            action();
            return true;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            SaveManagerTelemetry.LogException(LogType, failure, e);
            return false;
        }
    }
}
