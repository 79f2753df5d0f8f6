namespace Kestry.Saving.Cloud;

/// <summary>The publisher's cloud save.</summary>
/// <remarks>Receives every int, float and string that <see cref="SaveManager"/> saves.</remarks>
public interface ICloudSaving
{
    /// <summary>
    /// Raised when a new installation has downloaded the player's data. If that has already happened, new handlers are
    /// called immediately.
    /// </summary>
    event Action? ReadComplete;
    void Save(string key, int value, bool isEncrypted);
    void Save(string key, float value, bool isEncrypted);
    void Save(string key, string value, bool isEncrypted);
    void ValidateUser(Action<bool> onComplete);
}

/// <summary>The platform's own cloud storage, in contrast to the publisher's <see cref="ICloudSaving"/>.</summary>
public interface ICloudStorageService
{
    void Init();
    bool Sync();
    bool ContainsKey(string key);
    void Save(string key, bool value);
    void Save(string key, int value);
    void Save(string key, float value);
    void Save(string key, string value);
    bool Load(string key, bool defaultValue);
    int Load(string key, int defaultValue);
    float Load(string key, float defaultValue);
    string Load(string key, string defaultValue);
    void ClearCloudAccount();
}

/// <summary>Used on platforms without cloud storage. Always available, and always empty.</summary>
public sealed class DefaultCloudStorageService : ICloudStorageService
{
    public void Init() { }
    public bool Sync() => true;
    public bool IsCloudAvailable() => true;
    public bool ContainsKey(string key) => false;
    public void Save(string key, bool value) { }
    public void Save(string key, int value) { }
    public void Save(string key, float value) { }
    public void Save(string key, string value) { }
    public bool Load(string key, bool defaultValue) => defaultValue;
    public int Load(string key, int defaultValue) => defaultValue;
    public float Load(string key, float defaultValue) => defaultValue;
    public string Load(string key, string defaultValue) => defaultValue;
    public void ClearCloudAccount() { }
}

/// <remarks>Not used by this app.</remarks>
public sealed class CloudStorage
{
    private readonly DefaultCloudStorageService _cloudStorage = new();

    public void Init() => _cloudStorage.Init();
    public bool Sync() => _cloudStorage.Sync();
    public bool IsCloudAvailable() => _cloudStorage.IsCloudAvailable();
    public bool ContainsKey(string key) => _cloudStorage.ContainsKey(key);
    public void Save(string key, bool value) => _cloudStorage.Save(key, value);
    public void Save(string key, int value) => _cloudStorage.Save(key, value);
    public void Save(string key, float value) => _cloudStorage.Save(key, value);
    public void Save(string key, string value) => _cloudStorage.Save(key, value);
    public bool Load(string key, bool defaultValue) => _cloudStorage.Load(key, defaultValue);
    public int Load(string key, int defaultValue) => _cloudStorage.Load(key, defaultValue);
    public float Load(string key, float defaultValue) => _cloudStorage.Load(key, defaultValue);
    public string Load(string key, string defaultValue) => _cloudStorage.Load(key, defaultValue);
    public void ClearCloudAccount() => _cloudStorage.ClearCloudAccount();
}
