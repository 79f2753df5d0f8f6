namespace Kestry.Assets;

/// <summary>Loads assets by key synchronously, and keeps them loaded until their key is released.</summary>
public static class SyncAddressables
{
    private static readonly Dictionary<object, Handle> s_handles = [];
    private static bool s_initialized;

    static SyncAddressables() => Statics.Resetting += static () =>
    {
        s_handles.Clear();
        s_initialized = false;
    };

    /// <summary>Call this after the first scene has loaded.</summary>
    public static void Init() => Engine.Content.Initialize().Completed += static () => s_initialized = true;

    public static T LoadAsset<T>(object key) where T : class
    {
        if (!s_initialized) throw new InvalidOperationException("SyncAddressables not Initialized!");
        if (s_handles.TryGetValue(key, out var held) && held is Handle<T> { Result: { } known }) return known;
        var handle = Engine.Content.Load<T>(key);
        try
        {
            handle.WaitForCompletion();
        }
        catch (InvalidOperationException e)
        {
            // An asset pack takes several frames to load, and calls fail until then. Don't release this handle, because
            // it keeps the pack loaded. Otherwise, releasing an asset could unload the pack, and the next call would
            // fail.
            throw new InvalidOperationException($"Sync LoadAsset failed to load in a sync way! {key}", e);
        }
        if (handle.Result is not { } loaded)
        {
            var error = handle.Error;
            handle.Release();
            throw new InvalidOperationException($"Sync LoadAsset has null result {key}{(error is null ? "" : $" Exception: {error}")}", error);
        }
        // An earlier call has loaded this asset as another type, so replace its handle.
        held?.Release();
        s_handles[key] = handle;
        return loaded;
    }

    /// <summary>Releases the asset, no matter how often it has been loaded.</summary>
    public static void Release(object key)
    {
        if (s_handles.Remove(key, out var handle)) handle.Release();
        else Log.Error($"No Handle found for key {key}, nothing will be released.");
    }
}
