namespace Kestry.Assets;

/// <summary>Opens bundles by their files' names: one that was downloaded and one that came with the program are the same.</summary>
public static class AssetBundleUtility
{
    public static Bundle? GetLoadedByName(string? name) => Check(name, nameof(name)) ? Bundle.Loaded.FirstOrDefault(bundle => bundle.Name == name) : null;

    /// <summary>By the file's name, with or without its ending.</summary>
    public static Bundle? GetLoadedByPath(string? path) =>
        Check(path, nameof(path)) ? GetLoadedByName(Path.GetFileNameWithoutExtension(path)) ?? GetLoadedByName(Path.GetFileName(path)) : null;

    /// <summary>Shares the one that is open, if any. Whoever opens it lets it go by its <see cref="Bundle.Unload"/>.</summary>
    public static Bundle? LoadFromFile(string path) => GetLoadedByPath(path)?.Share() ?? Bundle.Load(path);

    public static BundleRequest? LoadFromFileAsync(string? path) => Check(path, nameof(path)) ? Bundle.LoadAsync(path!) : null;

    /// <remarks>Nobody in this program uses it.</remarks>
    public static void UnloadByPath(string path, bool unloadAllLoadedObjects) => GetLoadedByPath(path)?.Unload(unloadAllLoadedObjects);

    private static bool Check(string? text, string name)
    {
        if (!string.IsNullOrEmpty(text)) return true;
        AssetExceptions.Handle(new ArgumentException($"{name} is empty/null."));
        return false;
    }
}
