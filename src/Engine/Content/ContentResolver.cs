namespace Engine;

/// <summary>
/// Finds the files to which a content file refers by path: first in the bundle that contains the content file, then in
/// the content of the app.
/// </summary>
/// <remarks>
/// A component that was created from a content file also uses the resolver of this file when it loads more files later.
/// </remarks>
public sealed class ContentResolver
{
    private readonly Bundle? _bundle;
    /// <summary>
    /// Missing paths that were already compared with all existing paths, to log the most similar one. The comparison is
    /// slow, and some missing paths are requested repeatedly.
    /// </summary>
    private readonly HashSet<string> _missing = [];

    internal ContentResolver(Bundle? bundle) => _bundle = bundle;

    /// <summary>Searches only the content of the app, not the bundles.</summary>
    public static ContentResolver App { get; } = new(null);

    internal void Forget() => _missing.Clear();

    // ---- Load ----

    /// <summary>Loads an asset, or returns null if it is missing.</summary>
    /// <remarks>If the type is a component, loads a template that has such a component.</remarks>
    public T? Load<T>(string path) where T : class
    {
        if (Load(path, typeof(T)) is T found) return found;
        // Some assets are missing on purpose. They are only logged if a similar name exists.
        if (FailsSilently(typeof(T)) && _missing.Add(path)) WarnIfMisspelt(path, typeof(T));
        WarnAboutMisnamed(At(path), typeof(T));
        return null;
    }

    public object? Load(string path, Type type) => Resources.Load(Nearest(path, type), type);

    /// <summary>Reads the file on another thread.</summary>
    /// <remarks>The request completes in a later frame, or immediately if the asset is already loaded.</remarks>
    public ResourceRequest LoadAsync(string path, Type type) => Resources.LoadAsync(Nearest(path, type), type);

    /// <summary>
    /// Returns whether a missing asset of this type causes no visible error. For example, a component without its image
    /// or its voiceover settings just does nothing.
    /// </summary>
    private static bool FailsSilently(Type type) =>
        type == typeof(Sprite) || type == typeof(Texture) || type.IsSubclassOf(typeof(SettingsAsset));

    // ---- Find ----

    /// <summary>
    /// Returns all files with this path, whatever their type: first those in the bundle, then those of the app. Can be
    /// called on any thread.
    /// </summary>
    public IReadOnlyList<ContentFile> At(string path) =>
        _bundle is null ? Files.At(path) : [.. _bundle.At(path), .. Files.At(path)];

    /// <summary>Returns the files in a folder and its subfolders, ordered by path.</summary>
    /// <remarks>Can be called on any thread.</remarks>
    public IEnumerable<ContentFile> Below(string folder)
    {
        if (_bundle is null) return Files.Below(folder);
        var all = _bundle.Below(folder).Concat(Files.Below(folder));
        return all.OrderBy(static file => file.Path, StringComparer.Ordinal);
    }

    /// <summary>
    /// Returns the bundle's files with this path if one of them can be loaded as the type. Otherwise, returns the app's
    /// files with this path. Can be called on any thread.
    /// </summary>
    private IReadOnlyList<ContentFile> Nearest(string path, Type type)
    {
        var neighbours = _bundle?.At(path);
        return neighbours?.Any(CanBeLoaded) == true ? neighbours : Files.At(path);

        bool CanBeLoaded(ContentFile file) =>
            Resources.Fits(file, type)
            || DerivedAsset.For(type) is { } derived && Resources.Fits(file, derived.Source);
    }

    /// <summary>Returns the paths of the files in a folder that can be loaded as this type.</summary>
    internal string[] PathsIn(string folder, Type type)
    {
        WarnAboutMisnamed(Below(folder), type);
        var fitting = Below(folder).Where(file => Resources.Fits(file, type));
        string[] found = [.. fitting.Select(static file => file.Path).Distinct()];
        return found.Length == 0 && DerivedAsset.For(type) is { } derived ? PathsIn(folder, derived.Source) : found;
    }

    /// <summary>Converts a key from a file in this bundle to a key that <see cref="Content"/> can find.</summary>
    /// <remarks>
    /// If the key is that of an asset in the bundle, returns the GUID of this asset, because only the app's own assets
    /// can be found by their path. Returns any other key unchanged.
    /// </remarks>
    public string KeyOf(string key) => _bundle?.GuidOf(key) ?? key;

    // ---- Hints for error messages ----

    /// <summary>
    /// Warns of templates and settings whose names lack ".template" or ".asset" before the ".json", so that they are
    /// loaded as plain text.
    /// </summary>
    internal void WarnAboutMisnamed(IEnumerable<ContentFile> files, Type type)
    {
        bool isObject = type == typeof(SceneObject) || type.IsSubclassOf(typeof(Component));
        if (!isObject && !type.IsSubclassOf(typeof(SettingsAsset))) return;
        foreach (var file in files)
        {
            if (file.Kind != ".json" || At(file.Path).Any(other => Resources.Fits(other, type))) continue;
            Log.WarnOnce($"there is no {type.Name} \"{file.Path}\"{Hint(file.Path)}");
        }
    }

    /// <summary>Logs a missing path if a similar one exists.</summary>
    /// <remarks>Thousands of paths are compared, so this runs on another thread.</remarks>
    private void WarnIfMisspelt(string path, Type type) => FrameLoop.Work(() => Hint(path), hint =>
    {
        if (hint.Length > 0) Log.WarnOnce($"there is no {type.Name} \"{path}\"{hint}");
    }, priority: -1);

    /// <summary>Returns a hint for an error message about a path that cannot be loaded.</summary>
    /// <param name="folder">Searches for similar names only in this folder; empty for all.</param>
    public string Hint(string path, string folder = "") => At(path) switch
    {
        [{ Kind: ".json" } text, ..] =>
            $" ({text} exists, but needs \".template\", \".asset\" or \".scene\" before its \".json\")",
        [var other, ..] => $" ({other} exists, but cannot be used)",
        // The path must not contain the file extension.
        _ when At(Files.Split(path).Path) is [var whole, ..] => $" (is \"{whole.Path}\" meant?)",
        _ => Spelling.Hint(path.Trim('/'), Below(folder).Select(static file => file.Path))
    };

    /// <summary>
    /// Returns a hint for an error message about an empty folder: another folder with a similar name.
    /// </summary>
    /// <remarks>
    /// Returns an empty string if no other folder has a similar name. The folder may then be empty on purpose, until
    /// files are added.
    /// </remarks>
    internal string HintOfFolder(string folder)
    {
        int slash = folder.LastIndexOf('/');
        var above = slash < 0 ? "" : folder[..(slash + 1)];
        var paths = Below(above).Select(file => file.Path[above.Length..]).Where(static path => path.Contains('/'));
        var neighbours = paths.Select(static path => path[..path.IndexOf('/')]).Distinct().ToArray();
        if (neighbours.Length == 0 && slash > 0) return HintOfFolder(folder[..slash]);
        return Spelling.Hint(folder[(slash + 1)..], neighbours);
    }
}
