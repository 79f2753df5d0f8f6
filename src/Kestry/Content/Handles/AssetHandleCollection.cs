namespace Kestry.Assets;

/// <summary>Asset handles that are loaded, unloaded and disposed together.</summary>
public sealed class AssetHandleCollection : ICollection<IAssetHandle>, IDisposable
{
    private readonly HashSet<IAssetHandle> _handles = [];

    public int Count => _handles.Count;
    public bool IsReadOnly => false;

    /// <summary>
    /// Adds a handle. When the handle is disposed, it is removed from the collection. A handle is also disposed if its
    /// asset is missing.
    /// </summary>
    public void Add(IAssetHandle handle)
    {
        if (_handles.Add(handle)) handle.Disposed += disposed => _handles.Remove(disposed);
    }

    public bool Remove(IAssetHandle handle) => _handles.Remove(handle);
    public void Clear() => _handles.Clear();

    /// <summary>Loads all assets. Exceptions are logged.</summary>
    public void Load() => Guard.CallEach(_handles, static handle => handle.Load());

    public void Unload()
    {
        foreach (var handle in _handles.ToArray()) handle.Unload();
    }

    public void Dispose()
    {
        foreach (var handle in _handles.ToArray()) handle.Dispose();
        _handles.Clear();
    }

    public bool Contains(IAssetHandle handle) => _handles.Contains(handle);
    public void CopyTo(IAssetHandle[] array, int arrayIndex) => _handles.CopyTo(array, arrayIndex);
    public IEnumerator<IAssetHandle> GetEnumerator() => _handles.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
