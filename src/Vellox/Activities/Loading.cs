namespace Kestry.Vellox.Activities;

internal static class Loading
{
    /// <summary>Hands over a component of what was loaded; none, and a line in the log, when something is missing.</summary>
    public static void WhenDone<T>(this Handle<SceneObject> handle, Action<T?> use) where T : class => handle.Completed += done =>
    {
        var found = done.Result?.Get<T>();
        if (done.Error is { } error) Log.Exception(error);
        else if (found is null && done.Result is { } made) Log.Error(new MissingComponentException(made, typeof(T)).Message);
        use(found);
    };
}

/// <summary>What all quests of one kind share at a place, such as templates, marks and sounds.</summary>
public abstract class QuestAssets<TData> : IDisposable where TData : SettingsAsset
{
    private readonly Handle<TData> _assetDataHandle;
    private readonly List<Handle<SceneObject>> _handles = [];

    /// <summary>Once, when the last one comes that nobody can do without.</summary>
    public event Action? AssetsLoaded;

    protected QuestAssets(string path)
    {
        _assetDataHandle = Content.Load<TData>(path);
        _assetDataHandle.Completed += done =>
        {
            if (done.Result is not { } data)
            {
                Log.Error($"Failed to load the {typeof(TData).Name}.");
                return;
            }
            AssetData = data;
            Load(data);
        };
    }

    public abstract bool IsDoneLoading { get; }
    protected TData? AssetData { get; private set; }

    protected abstract void Load(TData data);

    protected void WhenLoaded<T>(Handle<SceneObject>? handle, Action<T?> use) where T : class
    {
        if (handle is null)
        {
            use(null);                                      // who counts what is still to come would wait for ever
            return;
        }
        _handles.Add(handle);
        handle.WhenDone<T>(found =>
        {
            bool wasDone = IsDoneLoading;
            use(found);
            if (IsDoneLoading && !wasDone) Guard.Raise(AssetsLoaded);
        });
    }

    public virtual void Dispose()
    {
        foreach (var handle in _handles) handle.Release();
        _assetDataHandle.Release();
        AssetData = null;
        GC.SuppressFinalize(this);
    }
}

/// <summary>Loads something that is wanted, and its picture.</summary>
public abstract class QuestItemLoader<T> where T : Component
{
    private readonly Handle<SceneObject> _itemHandle;
    private readonly Handle<Texture>? _itemIconHandle;
    private bool _isItemLoaded, _isIconLoaded;

    /// <summary>Also when one of them cannot be had.</summary>
    public event Action? AssetsLoaded;

    protected QuestItemLoader(Handle<SceneObject> item, AssetReference? icon)
    {
        _isIconLoaded = icon is not { KeyIsValid: true };
        if (!_isIconLoaded)
        {
            _itemIconHandle = Content.Load<Texture>(icon!);
            _itemIconHandle.Completed += OnIconLoaded;
        }
        _itemHandle = item;
        _itemHandle.WhenDone<T>(found =>
        {
            Item = found;
            _isItemLoaded = true;
            Tell();
        });
    }

    public bool IsLoaded => _isItemLoaded && _isIconLoaded;
    public T? Item { get; private set; }
    public Texture? Icon { get; private set; }

    private void OnIconLoaded(Handle<Texture> handle)
    {
        if (handle.Error is { } error) Log.Exception(error);
        Icon = handle.Result;
        _isIconLoaded = true;
        Tell();
    }

    private void Tell()
    {
        if (IsLoaded) Guard.Raise(AssetsLoaded);
    }

    public void Cleanup()
    {
        _itemHandle.Release();
        _itemIconHandle?.Release();
    }
}
