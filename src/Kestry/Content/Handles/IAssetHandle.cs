namespace Kestry.Assets;

/// <summary>One asset that somebody wants to use for a while. Whoever asked for it disposes it.</summary>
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
    /// <summary>A copy that lives no longer than the asset is held.</summary>
    T? Instantiate();
}

/// <summary>Gives handles of assets by key, a new one for each who asks.</summary>
public interface IAssetResources
{
    IAssetHandle<T>? GetHandle<T>(string key) where T : EngineObject;
    IAssetHandle? GetHandle(string key, Type? type);
}

/// <summary>Is told when a handle changes.</summary>
public interface IAssetHandler
{
    void Handle(IAssetHandle handle);
}
