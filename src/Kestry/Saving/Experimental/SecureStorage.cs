using Kestry.Saving.FileStorage;

namespace Kestry.Saving.Experimental.Security;

/// <summary>
/// Stores the values of registered keys in the signed save file, or encrypted in the preferences while that file cannot
/// be used.
/// </summary>
/// <remarks>
/// Values can also be loaded if their keys are not registered, so that no progress is lost if an update no longer
/// registers a key.
/// </remarks>
public sealed class SecureStorage : IKeyValueStorage
{
    private readonly HashSet<string> _secureKeys = new(StringComparer.Ordinal);
    private ISaveFile? _secureSaveFile;

    internal ISaveFile SaveFile
    {
        get
        {
            if (_secureSaveFile is null) Load();
            return _secureSaveFile!;
        }
    }

    public void AddKey(string key)
    {
        if (_secureKeys.Add(key) && _secureSaveFile is SignedSaveFile file) SaveFileFallback.MoveToFile(file, key);
    }

    public bool ContainsKey(string key)
    {
        SavingService.CheckKey(key);
        return IsRegistered(key) || HasValue(key);
    }

    internal bool IsRegistered(string key) => _secureKeys.Contains(key);
    public bool HasValue(string key) => SaveFile.ContainsKey(key);

    /// <summary>Opens the save file if it is not open yet. If this fails, the next call tries again.</summary>
    public void Load()
    {
        if (_secureSaveFile is SignedSaveFile) return;
        _secureSaveFile = SharedSaveFile.Open();
        if (_secureSaveFile is SignedSaveFile file)
            foreach (var key in _secureKeys) SaveFileFallback.MoveToFile(file, key);
        _secureSaveFile ??= new SaveFileFallback();
    }

    public T? Get<T>(string key)
    {
        SavingService.CheckKey(key);
        return SavingHelper.ParseStored<T>(SaveFile.Load(key, "") ?? "");
    }

    public void Set<T>(string key, T value)
    {
        SavingService.CheckKey(key);
        ArgumentNullException.ThrowIfNull(value);
        AddKey(key);
        SaveFile.Save(key, SavingHelper.ToStored(value, ReadsBackAsWritten));
    }

    /// <summary>
    /// True if a value is still the same after it was written as JSON and read again. Any difference would invalidate
    /// the signature of the file.
    /// </summary>
    private static bool ReadsBackAsWritten(object value) => value switch
    {
        string or bool or int or uint or short or ushort or byte or sbyte => true,
        float number => float.IsFinite(number),
        double number => double.IsFinite(number),
        _ => false
    };

    public void Remove(string key)
    {
        SavingService.CheckKey(key);
        _secureKeys.Remove(key);
        SaveFile.Remove(key);
    }

    /// <summary>Deletes the values of all registered keys. The keys stay registered.</summary>
    public void Clear()
    {
        if (IsRegistered(SavingService.Wildcard) && SaveFile is SignedSaveFile file) file.Clear();
        foreach (var key in _secureKeys) SaveFile.Remove(key);
    }

    public void Save()
    {
        Load();
        if (_secureSaveFile is SignedSaveFile file) SharedSaveFile.Write(file);
        else SaveFile.Save();
    }
}

/// <remarks>Not used by this app.</remarks>
public static class ISavingServiceExtensions
{
    /// <summary>
    /// Registers a secure key and moves its value from other stores to the secure store. Can be called at each launch:
    /// the default is only saved if there is no value.
    /// </summary>
    public static void AddSecureKey<T>(this ISavingService self, string key, T defaultValue)
    {
        ArgumentNullException.ThrowIfNull(self);
        ArgumentNullException.ThrowIfNull(key);
        if (self.GetStorage<SecureStorage>() is not { } secure) return;
        foreach (var store in self.Stores)
        {
            if (store is null || store == secure || !store.ContainsKey(key)) continue;
            // Moves the value as text, which also preserves values that this version of the app cannot read.
            secure.Set(key, store.Get<string>(key) ?? "");
            store.Remove(key);
        }
        if (secure.HasValue(key)) secure.AddKey(key);
        else secure.Set(key, defaultValue);
    }
}
