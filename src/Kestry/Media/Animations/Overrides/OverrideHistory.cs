using Kestry.Commands;

namespace Kestry.Animations;

/// <summary>
/// What was laid over an animator, in the order in which it was asked for, and its effects, in the order in which it had been loaded. Taking one
/// back ends its own effect, whichever came first.
/// </summary>
/// <remarks>Nobody in this program uses it.</remarks>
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

    /// <summary>None when nothing is left.</summary>
    public AssetReference? Pop() => (_loads.RevertPrevious() as LoadAssetReferenceCommand<TAsset>)?.AssetReference;

    public void Clear()
    {
        while (_loads.HasPrevious) Pop();
    }

    /// <summary>Lets go of what was loaded, and leaves the animator as it is.</summary>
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
        int place = _bound.IndexOf((LoadAssetReferenceCommand<TAsset>)command);
        if (place < 0) return;                              // it had not come yet
        for (int i = place; i < _bound.Count; i++) _bindings.RevertPrevious();
        _bound.RemoveAt(place);
        for (int i = place; i < _bound.Count; i++) Bind(_bound[i]);
    }
}
