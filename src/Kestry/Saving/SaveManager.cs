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

/// <summary>Saves the player's progress, and everything else that outlasts a session, under string keys.</summary>
/// <remarks>
/// The values of keys that were registered with <see cref="AddEncryptedKey"/> are stored in the signed save file, all
/// others in the preferences. Changes are written to disk shortly afterwards. Registered keys are called "encrypted" or
/// "secure", but the save file is only signed. The parameter <c>allowICloud</c> has no effect.
/// </remarks>
[UnscaledTime]
public sealed partial class SaveManager : SingletonComponent<SaveManager>
{
    public const string SaveFileDirectoryName = "SaveManager", EncryptedSaveFileName = "appSaveFile";
    public const string EncryptedSaveFileExtension = EncryptedSaveFile.FileExtension;
    public const string SignedSaveFileExtension = ".ssf", SignedSaveFileBackupExtension = ".ssfbackup";

    private readonly Dictionary<string, object?> _overrides = [];
    private readonly ConcurrentQueue<(string? Key, object? Value)> _saveQueue = new();
    private SecureStorage _secure = new();
    private bool _isLoading, _isSaving;
    private Action? _onLoad;

    static SaveManager() => Statics.Resetting += static () => Loaded = false;

    public static bool Loaded { get; private set; }
    public static bool UseUniqueIdentifierInEncryption => true;

    /// <summary>Raised after each <see cref="Load()"/>. Subscribing a handler twice has no effect.</summary>
    public event Action OnLoad
    {
        add => _onLoad = _onLoad - value + value;
        remove => _onLoad -= value;
    }
    // Raised by Load() and Save(), so that other code can load and save its own data. Not used by this app.
    public event Action? LoadImpl;
    public event Action? SaveImpl;

    /// <summary>Values that take precedence over the saved ones, for example from the remote configuration.</summary>
    public Dictionary<string, object?> Overrides => _overrides;
    public bool IsFirstLaunch => Load("FirstLaunch", 1) > 0;
    public bool IsCloudEnabled => SaveManagerTelemetry.CloudEnabled;

    // ---- Saving and loading values ----

    public void Save(string key, bool val) => Save(key, val ? 1 : 0);

    public void Save(string key, int val, bool allowICloud = true)
    {
        bool isEncrypted = Store(key, val);
        CoreServices.Get<ICloudSaving>()?.Save(key, val, isEncrypted);
    }

    /// <summary>Saves a long number, such as a timestamp. It is stored as a string, which keeps all digits.</summary>
    public void Save(string key, long val, bool allowICloud = true) =>
        Save(key, val.ToString(CultureInfo.InvariantCulture), allowICloud);

    public void Save(string key, float val, bool allowICloud = true)
    {
        bool isEncrypted = Store(key, val);
        CoreServices.Get<ICloudSaving>()?.Save(key, val, isEncrypted);
    }

    /// <summary>Saves the value as a float, which only has seven digits.</summary>
    /// <remarks>This is enough for a duration or an average, but not for a date.</remarks>
    public void Save(string key, double val, bool allowICloud = true)
    {
        if (Math.Abs((float)val - val) >= 0.5)
            Log.WarnOnce($"\"{key}\": a double is saved as a float and loses precision here; save a long instead");
        Save(key, (float)val, allowICloud);
    }

    public void Save(string key, string val, bool allowICloud = true)
    {
        ArgumentNullException.ThrowIfNull(val);
        bool isEncrypted = Store(key, val);
        CoreServices.Get<ICloudSaving>()?.Save(key, val, isEncrypted);
    }

    public bool Load(string key, bool defaultValue) => Load(key, defaultValue ? 1 : 0) > 0;

    public int Load(string key, int defaultValue)
    {
        if (TryGetOverride<int>(key, out int overridden)) return overridden;
        if (IsSecure(key)) return _secure.SaveFile.Load(key, defaultValue);
        return GetNumber(key) switch { int whole => whole, float number => (int)number, _ => defaultValue };
    }

    /// <summary>Also loads values that were saved as an int or a float.</summary>
    public long Load(string key, long defaultValue)
    {
        if (long.TryParse(Load(key, null), CultureInfo.InvariantCulture, out long saved)) return saved;
        return Preferences.Get(key) switch { int whole => whole, float number => (long)number, _ => defaultValue };
    }

    public float Load(string key, float defaultValue)
    {
        if (TryGetOverride<float>(key, out float overridden)) return overridden;
        if (IsSecure(key)) return _secure.SaveFile.Load(key, defaultValue);
        // The saved value is an int after a call such as Save(key, 1).
        return GetNumber(key) switch { float number => number, int whole => whole, _ => defaultValue };
    }

    /// <summary>The value was saved as a float.</summary>
    /// <remarks>Converts the digits of that float to a double: 0.1 is loaded as 0.1, not as 0.10000000149.</remarks>
    public double Load(string key, double defaultValue) =>
        Load(key, float.NaN) is not float.NaN and var saved ? double.Parse($"{saved}") : defaultValue;

    public string? Load(string key, string? defaultValue)
    {
        if (TryGetOverride<string>(key, out string? overridden)) return overridden;
        return IsSecure(key) ? _secure.SaveFile.Load(key, defaultValue) : Preferences.GetText(key, defaultValue!);
    }

    /// <summary>Queues a value. Can be called from any thread. One queued value is saved in each frame.</summary>
    public void SaveThreadSafe(string? key, object? val) => _saveQueue.Enqueue((key, val));

    /// <summary>
    /// Returns the saved value, which should be a number. Logs a warning if it is a string, because callers then ignore
    /// it and return their default.
    /// </summary>
    private static object? GetNumber(string key)
    {
        var saved = Preferences.Get(key);
        if (saved is string { Length: > 0 })
            Log.WarnOnce($"\"{key}\" holds a string, not a number, so the default is returned; to load a long, pass 0L as the default");
        return saved;
    }

    /// <summary>Saves the value in the save file if the key is secure, otherwise in the preferences.</summary>
    /// <remarks>Returns true if the key is secure.</remarks>
    private bool Store(string key, object val)
    {
        bool isEncrypted = IsSecure(key);
        if (isEncrypted) _secure.SaveFile.Save(key, val);
        else Preferences.Set(key, val);
        return isEncrypted;
    }

    private bool TryGetOverride<T>(string? key, out T? value)
    {
        value = default;
        if (string.IsNullOrEmpty(key) || !_overrides.TryGetValue(key, out var overridden)) return false;
        if (IDictionaryExtensions.TryConvert(overridden, out value)) return true;
        Tracewell.LogWarningFormat("SaveManager", "Override {0} is invalid!", key);
        return false;
    }

    // ---- Keys ----

    /// <summary>Registers a key whose value is stored in the save file from now on.</summary>
    /// <remarks>A value in the preferences is moved to the file.</remarks>
    public void AddEncryptedKey(string key)
    {
        _secure.AddKey(key);
        if (Preferences.Get(key) is not { } value) return;
        Store(key, value);
        Preferences.Delete(key);
    }

    /// <summary>
    /// If <paramref name="useEncryption"/> is true, the value is kept in the save file, not the preferences. The cloud
    /// gets it either way.
    /// </summary>
    public void AddCloudKey(string key, bool useEncryption)
    {
        if (useEncryption) AddEncryptedKey(key);
    }

    /// <summary>Also true for a secure key without a value.</summary>
    public bool ContainsKey(string keyName) => IsSecure(keyName) || Preferences.Has(keyName);
    public bool ContainsEncryptedKey(string key) => _secure.SaveFile is SignedSaveFile file && file.ContainsKey(key);

    /// <summary>
    /// Deletes the value, and the registration of the key as a secure one. Values that are saved later are not
    /// encrypted unless the key is registered again.
    /// </summary>
    public void Remove(string key)
    {
        _secure.Remove(key);
        Preferences.Delete(key);
    }

    /// <summary>
    /// Returns whether to read the value of this key from the save file, and not from the preferences.
    /// </summary>
    /// <remarks>
    /// If the key is not registered, a value in the preferences takes precedence, because it is newer than the value in
    /// the file.
    /// </remarks>
    private bool IsSecure(string key) => _secure.IsRegistered(key) || !Preferences.Has(key) && _secure.HasValue(key);

    // ---- Loading and saving all values ----

    public override void Initialize()
    {
        base.Initialize();
        Load();
    }

    public override void Clear()
    {
        // Other objects may have changed values in OnDestroyed: write these to disk.
        Save();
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

    /// <summary>Writes the save file and its backup on another thread.</summary>
    /// <remarks>Errors are reported to telemetry, and writing is retried.</remarks>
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
        SaveNextQueued();
    }

    protected override void OnPaused(bool paused)
    {
        if (paused) SaveAll();
    }

    // Desktop apps are rarely paused, so save when the window loses focus.
    protected override void OnFocused(bool focused)
    {
        if (!focused) SaveAll();
    }

    protected override void OnQuit() => SaveAll();

    private void SaveAll()
    {
        // Save all values now, because there may be no further frame.
        while (!_saveQueue.IsEmpty) SaveNextQueued();
        Save();
    }

    private void SaveNextQueued()
    {
        if (!_saveQueue.TryDequeue(out var pair) || pair.Key is not { } key) return;
        switch (pair.Value)
        {
            case int whole: Save(key, whole); break;
            case float number: Save(key, number); break;
            case bool flag: Save(key, flag); break;
            case string text: Save(key, text); break;
            case { } other: Log.Error($"\"{key}\" is not saved: its value must be an int, a float, a bool or a string, not a {other.GetType().Name}"); break;
        }
    }

    // ---- Cloud storage of the platform (not available) ----

    public void PushCloudValues() { }
    public void SyncCloudService() { }
    public void DebugClearCloudStorage() { }
}
