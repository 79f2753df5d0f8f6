namespace Kestry.Vellox.Activities;

internal static class Loading
{
    /// <summary>Calls back with a component of the loaded object.</summary>
    /// <remarks>If loading fails or the component is missing, logs an error and passes null.</remarks>
    public static void WhenDone<T>(this Handle<SceneObject> handle, Action<T?> onLoaded)
        where T : class =>
        handle.Completed += done =>
    {
        var component = done.Result?.Get<T>();
        if (done.Error is { } error)
            Log.Exception(error);
        else if (component is null && done.Result is { } instance)
            Log.Error(new MissingComponentException(instance, typeof(T)).Message);
        onLoaded(component);
    };
}

/// <summary>Loads the assets that all quests of one kind share, such as templates, markers and sounds.</summary>
public abstract class QuestAssets<TData> : IDisposable where TData : SettingsAsset
{
    private readonly Handle<TData> _assetDataHandle;
    private readonly List<Handle<SceneObject>> _handles = [];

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

    /// <summary>Raised once, when the last required asset has been loaded.</summary>
    public event Action? AssetsLoaded;

    public abstract bool IsDoneLoading { get; }
    protected TData? AssetData { get; private set; }

    protected abstract void Load(TData data);

    protected void WhenLoaded<T>(Handle<SceneObject>? handle, Action<T?> onLoaded) where T : class
    {
        if (handle is null)
        {
            // Callers count these calls, and would otherwise wait forever for the last one.
            onLoaded(null);
            return;
        }
        _handles.Add(handle);
        handle.WhenDone<T>(component =>
        {
            bool wasDone = IsDoneLoading;
            onLoaded(component);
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

/// <summary>Loads an item that a quest giver asks for, and its icon.</summary>
public abstract class QuestItemLoader<T> where T : Component
{
    private readonly Handle<SceneObject> _itemHandle;
    private readonly Handle<Texture>? _itemIconHandle;
    private bool _isItemLoaded, _isIconLoaded;

    protected QuestItemLoader(Handle<SceneObject> item, AssetReference? icon)
    {
        _isIconLoaded = icon is not { KeyIsValid: true };
        if (!_isIconLoaded)
        {
            _itemIconHandle = Content.Load<Texture>(icon!);
            _itemIconHandle.Completed += OnIconLoaded;
        }
        _itemHandle = item;
        _itemHandle.WhenDone<T>(component =>
        {
            Item = component;
            _isItemLoaded = true;
            RaiseIfLoaded();
        });
    }

    /// <summary>Raised when the item and the icon have been loaded or have failed to load.</summary>
    public event Action? AssetsLoaded;

    public bool IsLoaded => _isItemLoaded && _isIconLoaded;
    public T? Item { get; private set; }
    public Texture? Icon { get; private set; }

    private void OnIconLoaded(Handle<Texture> handle)
    {
        if (handle.Error is { } error) Log.Exception(error);
        Icon = handle.Result;
        _isIconLoaded = true;
        RaiseIfLoaded();
    }

    private void RaiseIfLoaded()
    {
        if (IsLoaded) Guard.Raise(AssetsLoaded);
    }

    public void Cleanup()
    {
        _itemHandle.Release();
        _itemIconHandle?.Release();
    }
}
