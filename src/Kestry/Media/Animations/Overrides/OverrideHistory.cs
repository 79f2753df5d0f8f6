using Kestry.Commands;

namespace Kestry.Animations;

/// <summary>
/// The history of an animator's overrides. Reverting an override keeps those that were applied after it.
/// </summary>
/// <remarks>
/// Not used by this app. An override is applied when its asset has been loaded. So a later override can be applied
/// first.
/// </remarks>
internal sealed class OverrideHistory<TAsset>(Func<TAsset, ICommand?> bind) : IDisposable where TAsset : class
{
    private readonly CommandInvoker _loads = new(), _bindings = new();
    private readonly List<LoadAssetReferenceCommand<TAsset>> _bound = [];

    public void Push(AssetReference reference)
    {
        var load = new LoadAssetReferenceCommand<TAsset>(reference);
        load.Executed += OnLoaded;
        load.Reverted += OnUnloaded;
        _loads.Execute(load);
    }

    /// <summary>
    /// Reverts the last override of the animator, and returns the asset that was loaded for this override. Returns null
    /// if the animator has no overrides.
    /// </summary>
    public AssetReference? Pop() => (_loads.RevertPrevious() as LoadAssetReferenceCommand<TAsset>)?.AssetReference;

    public void Clear()
    {
        while (_loads.HasPrevious) Pop();
    }

    /// <summary>Releases the loaded assets, but leaves the animator as it is.</summary>
    public void Dispose()
    {
        _loads.Clear();
        _bindings.Clear();
    }

    private void OnLoaded(IAsyncCommand command)
    {
        var load = (LoadAssetReferenceCommand<TAsset>)command;
        if (Bind(load)) _bound.Add(load);
    }

    private bool Bind(LoadAssetReferenceCommand<TAsset> load)
    {
        if (load.Asset is not { } asset || bind(asset) is not { } binding) return false;
        _bindings.Execute(binding);
        return true;
    }

    private void OnUnloaded(IAsyncCommand command)
    {
        int index = _bound.IndexOf((LoadAssetReferenceCommand<TAsset>)command);
        // The asset was not loaded yet, so its override was never applied.
        if (index < 0) return;
        for (int i = index; i < _bound.Count; i++) _bindings.RevertPrevious();
        _bound.RemoveAt(index);
        for (int i = index; i < _bound.Count; i++) Bind(_bound[i]);
    }
}
