namespace Kestry.Assets;

/// <summary>Some handles that are loaded, let go and disposed together.</summary>
public sealed class AssetHandleCollection : ICollection<IAssetHandle>, IDisposable
{
    private readonly HashSet<IAssetHandle> _handles = [];

    public int Count => _handles.Count;
    public bool IsReadOnly => false;

    public void Add(IAssetHandle handle) => _handles.Add(handle);
    public bool Remove(IAssetHandle handle) => _handles.Remove(handle);
    public void Clear() => _handles.Clear();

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
        _handles.Clear();
    }

    public bool Contains(IAssetHandle handle) => _handles.Contains(handle);
    public void CopyTo(IAssetHandle[] array, int arrayIndex) => _handles.CopyTo(array, arrayIndex);
    public IEnumerator<IAssetHandle> GetEnumerator() => _handles.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
