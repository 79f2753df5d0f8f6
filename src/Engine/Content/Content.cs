using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// Loads content by its key: a name in the catalogue, a path, a GUID or an <see cref="AssetReference"/>.
/// </summary>
/// <remarks>
/// Each load returns a handle, which keeps the result loaded. Releasing the handle unloads a scene, and destroys the
/// copy of a template.
/// </remarks>
public static class Content
{
    private static ConditionalWeakTable<SceneObject, Handle> s_instances = [];

    static Content() => Statics.Resetting += () =>
    {
        IsReady = false;
        s_instances = [];
    };

    /// <summary>True when the catalogue of the app's content has been read.</summary>
    public static bool IsReady { get; private set; }

    public static Operation Initialize()
    {
        var operation = new Operation();
        FrameLoop.Post(() =>
        {
            Catalogue.Read();
            IsReady = true;
            operation.Finish();
        });
        return operation;
    }

    /// <summary>
    /// Registers a provider that fetches bundles. The catalogue refers to the provider by the given name. Bundles
    /// without a provider are opened directly.
    /// </summary>
    public static void RegisterProvider(string name, IBundleProvider provider) => OpenBundle.Register(name, provider);

    // ---- Assets ----

    /// <summary>Returns whether there is content for a key, without loading it.</summary>
    public static bool Has(object key) => Find(key) is not null;

    public static Handle<T> Load<T>(object key) where T : class =>
        Find(key) is { } location ? Load<T>(location) : Unknown<T>(key);

    /// <summary>Returns the locations for a key or a label.</summary>
    /// <remarks>For an unknown key, the handle succeeds with null as its result.</remarks>
    public static Handle<List<Location>> Locations(object keyOrLabel)
    {
        var found = Catalogue.Find(TextOf(keyOrLabel));
        var handle = new Handle<List<Location>>();
        FrameLoop.Post(() => handle.Finish(found.Count > 0 ? [.. found] : null));
        return handle;
    }

    /// <summary>Loads all assets that can be loaded, and logs the others.</summary>
    public static Handle<List<T>> LoadAll<T>(IReadOnlyList<Location> locations) where T : class
    {
        var parts = locations.Select(Load<T>).ToArray();
        var all = new Handle<List<T>>();
        all.OnReleased(() =>
        {
            foreach (var part in parts) part.Release();
        });
        int left = parts.Length;
        if (left == 0) FrameLoop.Post(() => all.Finish([]));
        foreach (var part in parts)
            part.Completed += done =>
            {
                if (done.Error is { } error) Log.Exception(error);
                if (--left == 0) all.Finish([.. parts.Select(p => p.Result).OfType<T>()]);
            };
        return all;
    }

    private static Handle<T> Load<T>(Location location) where T : class
    {
        if (location.Bundle is not null) return OpenBundle.Load<T>(location);
        var handle = new Handle<T>(() =>
            location.Home.Load<T>(location.InternalId) ?? throw Missing(location.PrimaryKey, typeof(T)));
        var request = location.Home.LoadAsync(location.InternalId, typeof(T));
        // Already loaded: completes in the next frame, so that the caller can still add a handler.
        if (request.IsDone) FrameLoop.Post(Take);
        else request.Completed += Take;
        return handle;

        void Take()
        {
            if (request.Asset is T asset) handle.Finish(asset);
            else handle.Fail(Missing(location.PrimaryKey, typeof(T)));
        }
    }

    // ---- Copies ----

    /// <param name="inParentSpace">
    /// If true, the position of the template is relative to the parent, otherwise it is a world position.
    /// </param>
    public static Handle<SceneObject> Instantiate(object key, Transform? parent = null, bool inParentSpace = true) =>
        Instantiate(key, parent, template => Objects.Copy(template, parent, keepWorld: !inParentSpace));

    public static Handle<SceneObject> Instantiate(
        object key, Vector3 position, Quaternion rotation, Transform? parent = null) =>
        Instantiate(key, parent, template => Objects.Copy(template, position, rotation, parent));

    private static Handle<SceneObject> Instantiate(object key, Transform? parent, Func<SceneObject, SceneObject> copy)
    {
        var template = Load<SceneObject>(key);
        Handle<SceneObject> handle = null!;
        handle = new(() => template.WaitForCompletion() is { } loaded ? Copy(loaded) : throw template.Error!);
        handle.OnReleased(template.Release);
        template.Completed += done =>
        {
            if (handle.IsDone) return;
            if (done.Error is not null) handle.Fail(done.Error);
            else if (parent is { IsGone: true }) handle.Fail(new MissingObjectException(parent));
            else
                try
                {
                    handle.Finish(Copy(done.Result!));
                }
                catch (Exception e)
                {
                    handle.Fail(e);
                }
        };
        return handle;

        SceneObject Copy(SceneObject loaded)
        {
            var made = copy(loaded);
            s_instances.Add(made, handle);
            handle.OnReleased(() =>
            {
                if (made.IsGone) Log.Warning($"\"{made.Name}\" was destroyed before it was released");
                else Objects.Destroy(made);
            });
            return made;
        }
    }

    /// <summary>Destroys a copy that was created by <c>Instantiate</c>.</summary>
    /// <remarks>Does nothing for other objects, or if the copy was already released.</remarks>
    public static void ReleaseInstance(SceneObject? instance)
    {
        if (instance is not null && s_instances.TryGetValue(instance, out var handle)) handle.Release();
    }

    // ---- Scenes ----

    /// <param name="activate">
    /// If false, the scene is only read, and waits for <see cref="SceneInstance.Activate"/>.
    /// </param>
    /// <param name="priority">Waiting files with a higher priority are read first.</param>
    public static Handle<SceneInstance> LoadScene(
        object key, LoadMode mode = LoadMode.Additive, bool activate = true, int priority = 0)
    {
        // Bundles are only fetched for assets, not for scenes.
        if (Find(key) is not { Bundle: null } location) return Unknown<SceneInstance>(key);
        var handle = new Handle<SceneInstance>();
        var load = new SceneLoad(location.Home, location.InternalId, mode, activate, priority);
        var instance = new SceneInstance(load, handle);
        load.Ready += () =>
        {
            if (load.HasFailed) handle.Fail(Missing(location.PrimaryKey, typeof(Scene)));
            else handle.Finish(instance);
        };
        handle.OnReleased(() =>
        {
            if (load.Scene is { IsLoaded: true } scene) Scene.Unload(scene);
        });
        return handle;
    }

    /// <summary>
    /// Unloads a scene. The returned handle completes in a later frame. Immediately before that, the handle with which
    /// the scene was loaded is released.
    /// </summary>
    public static Handle<SceneInstance> UnloadScene(SceneInstance instance)
    {
        var handle = new Handle<SceneInstance>();
        var unloading = instance.Scene is { } scene ? Scene.Unload(scene) : new Operation();
        if (instance.Scene is null) unloading.Finish();
        unloading.Completed += () => FrameLoop.Post(() =>
        {
            instance.Handle.Release();
            handle.Finish(instance);
        });
        return handle;
    }

    // ---- Keys ----

    private static string TextOf(object key) =>
        (key is AssetReference reference ? reference.AssetGUID : key.ToString()) ?? "";

    private static Location? Find(object key) => Catalogue.Find(TextOf(key)) is [var first, ..] ? first : null;

    private static Handle<T> Unknown<T>(object key) where T : class
    {
        var error = Missing(TextOf(key), typeof(T));
        var handle = new Handle<T>(() => throw error);
        FrameLoop.Post(() => handle.Fail(error));
        return handle;
    }

    internal static Exception Missing(string key, Type type) =>
        new KeyNotFoundException($"the content has no {type.Name} \"{key}\"{Files.Hint(key)}");
}

/// <summary>A scene that was loaded by key.</summary>
public sealed class SceneInstance
{
    private readonly SceneLoad _load;

    internal SceneInstance(SceneLoad load, Handle<SceneInstance> handle) => (_load, Handle) = (load, handle);

    internal Handle<SceneInstance> Handle { get; }
    /// <summary>Null until the scene is activated.</summary>
    public Scene? Scene => _load.Scene;

    public Operation Activate()
    {
        _load.Activate();
        return _load;
    }
}
