namespace Kestry.Utilities;

public interface IInstanceCache<T>
{
    IEnumerable<T> Instances { get; }
    T? GetAsset(T instance);
    T GetInstance(T asset);
}

/// <summary>Stores one copy of each asset, which is created on first access.</summary>
/// <remarks>Disposing the cache destroys all copies.</remarks>
public sealed class InstanceCache<T> : IInstanceCache<T>, IDisposable where T : EngineObject
{
    private readonly Dictionary<T, T> _assetsByInstance = [];
    private readonly Dictionary<T, T> _instancesByAsset = [];
    private bool _isDisposed;

    public IEnumerable<T> Instances => _instancesByAsset.Values;

    public T GetInstance(T asset)
    {
        ArgumentNullException.ThrowIfNull(asset);
        if (_instancesByAsset.TryGetValue(asset, out var known) && !EngineObject.IsMissing(known)) return known;
        var instance = Objects.Copy(asset);
        _instancesByAsset[asset] = instance;
        _assetsByInstance[instance] = asset;
        return instance;
    }

    public T? GetAsset(T instance)
    {
        ArgumentNullException.ThrowIfNull(instance);
        return _assetsByInstance.GetValueOrDefault(instance);
    }

    public void Dispose()
    {
        if (_isDisposed) throw new ObjectDisposedException("InstanceCache");
        _isDisposed = true;
        foreach (var instance in _instancesByAsset.Values) Objects.Destroy(instance);
        _instancesByAsset.Clear();
        _assetsByInstance.Clear();
    }
}
