namespace Kestry.Assets;

/// <summary>
/// Identifies bundles by file name: a downloaded bundle and one that was installed with the app count as the same one.
/// </summary>
public static class AssetBundleUtility
{
    public static Bundle? GetLoadedByName(string? name) =>
        Check(name, nameof(name)) ? Bundle.Loaded.FirstOrDefault(bundle => bundle.Name == name) : null;

    /// <summary>Finds an open bundle by its file name, with or without the extension.</summary>
    public static Bundle? GetLoadedByPath(string? path)
    {
        if (!Check(path, nameof(path))) return null;
        return GetLoadedByName(Path.GetFileNameWithoutExtension(path)) ?? GetLoadedByName(Path.GetFileName(path));
    }

    /// <summary>Opens a bundle, or shares it if it is already open.</summary>
    /// <remarks>Each caller has to release it with <see cref="Bundle.Unload"/>.</remarks>
    public static Bundle? LoadFromFile(string path) => GetLoadedByPath(path)?.Share() ?? Bundle.Load(path);

    public static BundleRequest? LoadFromFileAsync(string? path) =>
        Check(path, nameof(path)) ? Bundle.LoadAsync(path!) : null;

    /// <remarks>Not used by this app.</remarks>
    public static void UnloadByPath(string path, bool unloadAllLoadedObjects) =>
        GetLoadedByPath(path)?.Unload(unloadAllLoadedObjects);

    private static bool Check(string? text, string name)
    {
        if (!string.IsNullOrEmpty(text)) return true;
        AssetExceptions.Handle(new ArgumentException($"{name} is empty/null."));
        return false;
    }
}
