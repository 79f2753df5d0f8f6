namespace Kestry.Commands;

/// <summary>Loads what a reference leads to, and holds it until that is reverted.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class LoadAssetReferenceCommand<TAsset> : IAsyncCommand where TAsset : class
{
    private Handle<TAsset>? _handle;

    public LoadAssetReferenceCommand(AssetReference assetReference)
    {
        ArgumentNullException.ThrowIfNull(assetReference);
        AssetReference = assetReference;
    }

    public event Action<IAsyncCommand>? Executed;
    public event Action<IAsyncCommand>? Reverted;

    public AssetReference AssetReference { get; }
    public TAsset? Asset => _handle?.Result;

    // The hold is its own: others may load and release the same reference.
    public void Execute()
    {
        if (_handle is not null) return;
        _handle = Content.Load<TAsset>(AssetReference);
        _handle.Completed += OnLoaded;
    }

    public void Revert()
    {
        Release();
        Guard.Raise(Reverted, this);
    }

    public void Dispose()
    {
        Executed = Reverted = null;
        Release();
    }

    private void OnLoaded(Handle<TAsset> done)
    {
        if (done.Error is { } error) Log.Exception(error);
        Guard.Raise(Executed, this);
    }

    private void Release()
    {
        _handle?.Release();
        _handle = null;
    }
}
