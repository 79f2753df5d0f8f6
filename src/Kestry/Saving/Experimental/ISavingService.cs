namespace Kestry.Saving.Experimental;

/// <summary>A storage to which the saving service writes values, such as the preferences.</summary>
public interface IKeyValueStorage
{
    /// <summary>From now on, the saving service writes the value of this key to this storage.</summary>
    void AddKey(string key);
    void Clear();
    /// <summary>In some storages, this is also true for a key that was added but has no value yet.</summary>
    bool ContainsKey(string key);
    void Load();
    T? Get<T>(string key);
    void Remove(string key);
    void Save();
    void Set<T>(string key, T value);
}

/// <summary>An alternative to <see cref="SaveManager"/> that can also save objects.</summary>
/// <remarks>Both use the same preferences and the same save file.</remarks>
public interface ISavingService
{
    List<IKeyValueStorage?> Stores { get; }
    void AddStorage(IKeyValueStorage storage);
    bool ContainsKey(string key);
    void DeleteAll();
    void DeleteKey(string key);
    T? GetStorage<T>() where T : class;
    bool HasOverride(string key);
    T? Load<T>(string key, T? defaultValue);
    void RemoveOverride(string key);
    void Save<T>(string key, T value);
    void Save();
    /// <summary>Sets a value that is loaded instead of the saved one, until it is removed or the app quits.</summary>
    void SetOverride<T>(string key, T value);
}
