using Kestry.Saving.FileStorage;

namespace Kestry.Saving.Experimental.Security;

/// <summary>
/// Keeps the values of registered keys in the signed save file, or hidden among the preferences while that cannot be used. Also those that an earlier start
/// has left there: who asks before a key is registered, or after an update that no longer does so, would else begin anew.
/// </summary>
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
        if (_secureKeys.Add(key) && _secureSaveFile is SignedSaveFile file) SaveFileFallback.MoveInto(file, key);
    }

    public bool ContainsKey(string key)
    {
        SavingService.CheckKey(key);
        return IsRegistered(key) || HasValue(key);
    }

    internal bool IsRegistered(string key) => _secureKeys.Contains(key);
    public bool HasValue(string key) => SaveFile.ContainsKey(key);

    /// <summary>Each time tries anew to get at a file that could not be used.</summary>
    public void Load()
    {
        if (_secureSaveFile is SignedSaveFile) return;
        _secureSaveFile = SharedSaveFile.Open();
        if (_secureSaveFile is SignedSaveFile file)
            foreach (var key in _secureKeys) SaveFileFallback.MoveInto(file, key);
        _secureSaveFile ??= new SaveFileFallback();
    }

    public T? Get<T>(string key)
    {
        SavingService.CheckKey(key);
        return SavingHelper.FromText<T>(SaveFile.Load(key, "") ?? "");
    }

    public void Set<T>(string key, T value)
    {
        SavingService.CheckKey(key);
        ArgumentNullException.ThrowIfNull(value);
        AddKey(key);
        SaveFile.Save(key, SavingHelper.ToStored(value, ReadsBackAsWritten));
    }

    /// <summary>The signature is made over it.</summary>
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

    /// <summary>Its keys stay secure.</summary>
    public void Clear()
    {
        if (IsRegistered(SavingService.Wildcard) && SaveFile is SignedSaveFile all) all.Clear();
        foreach (var key in _secureKeys) SaveFile.Remove(key);
    }

    public void Save()
    {
        Load();
        if (_secureSaveFile is SignedSaveFile file) SharedSaveFile.Write(file);
        else SaveFile.Save();
    }
}

/// <remarks>Nobody in this program uses it.</remarks>
public static class ISavingServiceExtensions
{
    /// <summary>Takes a key with its value into the secure store. Said again at each start: what was saved there since then counts.</summary>
    public static void AddSecureKey<T>(this ISavingService self, string key, T defaultValue)
    {
        ArgumentNullException.ThrowIfNull(self);
        ArgumentNullException.ThrowIfNull(key);
        if (self.GetStorage<SecureStorage>() is not { } secure) return;
        foreach (var store in self.Stores)
        {
            if (store is null || store == secure || !store.ContainsKey(key)) continue;
            secure.Set(key, store.Get<string>(key) ?? "");   // as a text it is whatever it was, also what nobody can read today
            store.Remove(key);
        }
        if (secure.HasValue(key)) secure.AddKey(key);
        else secure.Set(key, defaultValue);
    }
}
