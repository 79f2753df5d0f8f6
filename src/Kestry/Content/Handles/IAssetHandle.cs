namespace Kestry.Assets;

/// <summary>Loads and unloads an asset. Has to be disposed by the code that has requested it.</summary>
public interface IAssetHandle : IDisposable
{
    event Action<IAssetHandle>? Disposed;
    event Action<IAssetHandle>? Loaded;
    event Action<IAssetHandle>? Unloaded;
    EngineObject? Asset { get; }
    bool IsLoaded { get; }
    string Key { get; }
    void Load();
    void Unload();
}

public interface IAssetHandle<T> : IAssetHandle where T : EngineObject
{
    new event Action<IAssetHandle<T>>? Loaded;
    new event Action<IAssetHandle<T>>? Unloaded;
    new T? Asset { get; }
    /// <summary>Creates a copy of the asset. The copy is destroyed when the asset is unloaded.</summary>
    T? Instantiate();
}

/// <summary>Creates asset handles by key. Each call returns a new one.</summary>
public interface IAssetResources
{
    IAssetHandle<T>? GetHandle<T>(string key) where T : EngineObject;
    IAssetHandle? GetHandle(string key, Type? type);
}

/// <summary>Receives an asset handle each time its asset has been loaded or unloaded.</summary>
public interface IAssetHandler
{
    void Handle(IAssetHandle handle);
}
