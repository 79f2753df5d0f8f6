namespace Kestry.Commands;

/// <summary>Loads the asset of a reference, and keeps it loaded until the command is reverted.</summary>
/// <remarks>Not used by this app.</remarks>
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

    // Each command loads the asset with its own handle, because other code may load and release the same asset.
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
