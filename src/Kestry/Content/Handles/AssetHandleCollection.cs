namespace Kestry.Assets;

/// <summary>Some handles that are loaded, let go and disposed together.</summary>
public sealed class AssetHandleCollection : ICollection<IAssetHandle>, IDisposable
{
    private readonly HashSet<IAssetHandle> _handles = [];
    private readonly List<IAssetHandle> _loadedAssets = [];

    /// <summary>Those that are loaded, in the order in which they came.</summary>
    public int Count => _handles.Count;
    public bool IsReadOnly => false;

    public void Add(IAssetHandle handle)
    {
        if (!_handles.Add(handle)) return;
        handle.Loaded += OnLoaded;
        handle.Unloaded += OnUnloaded;
    }

    public bool Remove(IAssetHandle handle)
    {
        if (!_handles.Remove(handle)) return false;
        Leave(handle);
        return true;
    }

    public void Clear()
    {
        foreach (var handle in _handles) Leave(handle);
        _handles.Clear();
    }

    public void Load()
    {
        foreach (var handle in _handles.ToArray()) handle.Load();
    }

    public void Unload()
    {
        foreach (var handle in _handles.ToArray()) handle.Unload();
    }

    public void Dispose()
    {
        foreach (var handle in _handles.ToArray()) handle.Dispose();
        _loadedAssets.Clear();
        _handles.Clear();
    }

    public bool Contains(IAssetHandle handle) => _handles.Contains(handle);
    public void CopyTo(IAssetHandle[] array, int arrayIndex) => _handles.CopyTo(array, arrayIndex);
    public IEnumerator<IAssetHandle> GetEnumerator() => _handles.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    private void Leave(IAssetHandle handle)
    {
        handle.Loaded -= OnLoaded;
        handle.Unloaded -= OnUnloaded;
        _loadedAssets.Remove(handle);
    }

    private void OnLoaded(IAssetHandle handle)
    {
        if (!_loadedAssets.Contains(handle)) _loadedAssets.Add(handle);
    }

    private void OnUnloaded(IAssetHandle handle) => _loadedAssets.Remove(handle);
}
