namespace Kestry.Assets;

/// <summary>Opens each bundle's file once, whoever asks for it.</summary>
public static class AssetBundleUtility
{
    private static readonly Dictionary<string, BundleRequest> s_createOperations = [];

    static AssetBundleUtility() => Statics.Resetting += s_createOperations.Clear;

    public static Bundle? GetLoadedByName(string? name) => Check(name, nameof(name)) ? Bundle.Loaded.FirstOrDefault(bundle => bundle.Name == name) : null;

    /// <summary>By the file's name, with or without its ending.</summary>
    public static Bundle? GetLoadedByPath(string? path) =>
        Check(path, nameof(path)) ? GetLoadedByName(Path.GetFileNameWithoutExtension(path)) ?? GetLoadedByName(Path.GetFileName(path)) : null;

    public static BundleRequest? LoadFromFileAsync(string? path)
    {
        if (!Check(path, nameof(path))) return null;
        if (!s_createOperations.TryGetValue(path!, out var request)) s_createOperations[path!] = request = Bundle.LoadAsync(path!);
        return request;
    }

    public static void UnloadByPath(string path, bool unloadAllLoadedObjects)
    {
        GetLoadedByPath(path)?.Unload(unloadAllLoadedObjects);
        Forget(path);
    }

    internal static void Forget(string path) => s_createOperations.Remove(path);

    private static bool Check(string? text, string name)
    {
        if (!string.IsNullOrEmpty(text)) return true;
        AssetExceptions.Handle(new ArgumentException($"{name} is empty/null."));
        return false;
    }
}
