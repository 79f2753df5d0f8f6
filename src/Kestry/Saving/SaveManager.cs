using System.Collections.Concurrent;
using System.Globalization;
using Kestry.Core;
using Kestry.Debugging;
using Kestry.Extensions;
using Kestry.Patterns.Singleton;
using Kestry.Saving.Analytics;
using Kestry.Saving.Cloud;
using Kestry.Saving.Experimental.Security;
using Kestry.Saving.FileStorage;

namespace Kestry.Saving;

/// <summary>
/// Keeps what the child has reached, and everything else that outlives a run, under text keys. Secure keys live in the signed save file, the
/// others among the preferences. All of it is written soon after a change.
/// </summary>
[UnscaledTime]
public sealed partial class SaveManager : SingletonComponent<SaveManager>
{
    public const string SaveFileDirectoryName = "SaveManager", EncryptedSaveFileName = "appSaveFile", EncryptedSaveFileExtension = EncryptedSaveFile.FileExtension,
        SignedSaveFileExtension = ".ssf", SignedSaveFileBackupExtension = ".ssfbackup";

    private readonly Dictionary<string, object?> _overrides = [];
    private readonly ConcurrentQueue<(string? Key, object? Value)> _saveQueue = new();
    private SecureStorage _secure = new();
    private bool _isLoading, _isSaving;
    private Action? _onLoad;

    static SaveManager() => Statics.Resetting += static () => Loaded = false;

    public static bool Loaded { get; private set; }
    public static bool UseUniqueIdentifierInEncryption => true;

    /// <summary>At the end of every loading. A handler is held once.</summary>
    public event Action OnLoad
    {
        add => _onLoad = _onLoad - value + value;
        remove => _onLoad -= value;
    }
    public event Action? LoadImpl;
    public event Action? SaveImpl;

    /// <summary>Values that somebody set from afar; they come before the saved ones.</summary>
    public Dictionary<string, object?> Overrides => _overrides;
    public bool IsFirstLaunch => Load("FirstLaunch", 1) > 0;
    public bool IsCloudEnabled => SaveManagerTelemetry.CloudEnabled;

    // ---- Saving and loading values ----

    public void Save(string key, bool val) => Save(key, val ? 1 : 0);

    public void Save(string key, int val, bool allowICloud = true)
    {
        bool isEncrypted = Keep(key, val);
        CoreServices.Get<ICloudSaving>()?.Save(key, val, isEncrypted);
    }

    /// <summary>Such as a moment in time. It is kept as a text, which has room for all its digits.</summary>
    public void Save(string key, long val, bool allowICloud = true) => Save(key, val.ToString(CultureInfo.InvariantCulture), allowICloud);

    public void Save(string key, float val, bool allowICloud = true)
    {
        bool isEncrypted = Keep(key, val);
        CoreServices.Get<ICloudSaving>()?.Save(key, val, isEncrypted);
    }

    /// <summary>As a float, whose seven digits do for a time or an average, but not for a date.</summary>
    public void Save(string key, double val, bool allowICloud = true)
    {
        if (Math.Abs((float)val - val) >= 0.5) Log.WarnOnce($"\"{key}\" is kept with seven digits, which are too few for it; a long keeps all");
        Save(key, (float)val, allowICloud);
    }

    public void Save(string key, string val, bool allowICloud = true)
    {
        ArgumentNullException.ThrowIfNull(val);
        bool isEncrypted = Keep(key, val);
        CoreServices.Get<ICloudSaving>()?.Save(key, val, isEncrypted);
    }

    public bool Load(string key, bool defaultValue) => Load(key, defaultValue ? 1 : 0) > 0;

    public int Load(string key, int defaultValue)
    {
        if (TryOverride<int>(key, out int given)) return given;
        if (IsSecure(key)) return _secure.SaveFile.Load(key, defaultValue);
        return FindNumber(key) switch { int whole => whole, float number => (int)number, _ => defaultValue };
    }

    /// <summary>Also what was saved as another number.</summary>
    public long Load(string key, long defaultValue) =>
        long.TryParse(Load(key, null), CultureInfo.InvariantCulture, out long kept) ? kept : Preferences.Get(key) switch { int whole => whole, float number => (long)number, _ => defaultValue };

    public float Load(string key, float defaultValue)
    {
        if (TryOverride<float>(key, out float given)) return given;
        if (IsSecure(key)) return _secure.SaveFile.Load(key, defaultValue);
        return FindNumber(key) switch { float number => number, int whole => whole, _ => defaultValue };     // who saves 1 may save 1.5 later
    }

    /// <summary>By its digits: what was 0.1 does not come back as 0.10000000149.</summary>
    public double Load(string key, double defaultValue) => Load(key, float.NaN) is not float.NaN and var kept ? double.Parse($"{kept}") : defaultValue;

    public string? Load(string key, string? defaultValue)
    {
        if (TryOverride<string>(key, out string? given)) return given;
        return IsSecure(key) ? _secure.SaveFile.Load(key, defaultValue) : Preferences.GetText(key, defaultValue!);
    }

    /// <summary>From any thread; one pair is written each frame.</summary>
    public void SaveThreadSafe(string? key, object? val) => _saveQueue.Enqueue((key, val));

    /// <summary>Who asks for one where a text is kept gets the default, which may look like one that was saved.</summary>
    private static object? FindNumber(string key)
    {
        var kept = Preferences.Get(key);
        if (kept is string { Length: > 0 }) Log.WarnOnce($"\"{key}\" is kept as a text, and not as a number; a long is asked for by 0L");
        return kept;
    }

    /// <summary>Whether the key is secure.</summary>
    private bool Keep(string key, object val)
    {
        bool isEncrypted = IsSecure(key);
        if (isEncrypted) _secure.SaveFile.Save(key, val);
        else Preferences.Set(key, val);
        return isEncrypted;
    }

    private bool TryOverride<T>(string? key, out T? value)
    {
        value = default;
        if (string.IsNullOrEmpty(key) || !_overrides.TryGetValue(key, out var given)) return false;
        if (IDictionaryExtensions.TryConvert(given, out value)) return true;
        Tracewell.LogWarningFormat("SaveManager", "Override {0} is invalid!", key);
        return false;
    }

    // ---- Keys ----

    /// <summary>From now on the key is secure; a value that it has already moves into the save file.</summary>
    public void AddEncryptedKey(string key)
    {
        _secure.AddKey(key);
        if (Preferences.Get(key) is not { } value) return;
        Keep(key, value);
        Preferences.Delete(key);
    }

    /// <summary>The maker's own cloud save hears of all keys: this only decides whether it is secure.</summary>
    public void AddCloudKey(string key, bool useEncryption)
    {
        if (useEncryption) AddEncryptedKey(key);
    }

    /// <summary>Also true for a secure key without a value.</summary>
    public bool ContainsKey(string keyName) => IsSecure(keyName) || Preferences.Has(keyName);
    public bool ContainsEncryptedKey(string key) => _secure.SaveFile is SignedSaveFile file && file.ContainsKey(key);

    /// <summary>The key is no longer secure afterwards, until somebody registers it again.</summary>
    public void Remove(string key)
    {
        _secure.Remove(key);
        Preferences.Delete(key);
    }

    /// <summary>What somebody has saved in the open since then is newer.</summary>
    private bool IsSecure(string key) => _secure.IsRegistered(key) || !Preferences.Has(key) && _secure.HasValue(key);

    // ---- The whole ----

    public override void Initialize()
    {
        base.Initialize();
        Load();
    }

    public override void Clear()
    {
        Save();                                             // what others saved in their last steps
        base.Clear();
        _secure = new();
    }

    public void Load()
    {
        if (_isLoading || _isSaving) return;
        _isLoading = true;
        try
        {
            SaveManagerTelemetry.CloudEnabled = false;
            _secure.Load();
            Guard.Raise(LoadImpl);
            Loaded = true;
            Guard.Raise(_onLoad);
        }
        finally
        {
            _isLoading = false;
        }
    }

    /// <summary>Has the save file and its backup written. What goes wrong is told to the telemetry and tried again.</summary>
    public void Save()
    {
        if (_isLoading || _isSaving) return;
        _isSaving = true;
        try
        {
            _secure.Load();
            Guard.Raise(SaveImpl);
            SharedSaveFile.Write(_secure.SaveFile as SignedSaveFile);
        }
        finally
        {
            _isSaving = false;
        }
    }

    public void Reset()
    {
        ClearPlayerPrefs();
        Load();
    }

    public void ClearPlayerPrefs() => Preferences.DeleteAll();

    protected override void Update()
    {
        WaitForSaves();
    }

    protected override void OnPaused(bool paused)
    {
        if (paused) SaveAll();
    }

    // A desk rarely pauses: leaving the window is the moment to save there.
    protected override void OnFocused(bool focused)
    {
        if (!focused) SaveAll();
    }

    protected override void OnQuit() => SaveAll();

    private void SaveAll()
    {
        while (!_saveQueue.IsEmpty) WaitForSaves();         // there may be no further frame
        Save();
    }

    private void WaitForSaves()
    {
        if (!_saveQueue.TryDequeue(out var pair) || pair.Key is not { } key) return;
        switch (pair.Value)
        {
            case int whole: Save(key, whole); break;
            case float number: Save(key, number); break;
            case bool truth: Save(key, truth); break;
            case string text: Save(key, text); break;
            case { } other: Log.Error($"\"{key}\" is not kept: a value is an int, a float, a bool or a text, not a {other.GetType().Name}"); break;
        }
    }

    // ---- The platform's cloud, of which there is none ----

    public void PushCloudValues() { }
    public void SyncCloudService() { }
    public void DebugClearCloudStorage() { }
}
