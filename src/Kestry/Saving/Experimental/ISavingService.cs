namespace Kestry.Saving.Experimental;

/// <summary>A store of the saving service, such as the preferences. Depending on the store, it can also contain keys that have no value yet.</summary>
public interface IKeyValueStorage
{
    void AddKey(string key);
    void Clear();
    bool ContainsKey(string key);
    void Load();
    T? Get<T>(string key);
    void Remove(string key);
    void Save();
    void Set<T>(string key, T value);
}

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
    void SetOverride<T>(string key, T value);
}
