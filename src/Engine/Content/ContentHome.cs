namespace Engine;

/// <summary>
/// Where the paths lead that a file writes, and those by which anything that came in it asks for more: to its neighbours in the same bundle, then to the app's own content.
/// </summary>
public sealed class ContentHome
{
    private readonly Bundle? bundle;
    /// <summary>Some are asked for again and again: what else may be meant is looked for once.</summary>
    private readonly HashSet<string> missed = [];

    internal ContentHome(Bundle? bundle) => this.bundle = bundle;

    /// <summary>That of all which came in no bundle.</summary>
    public static ContentHome App { get; } = new(null);

    internal void Forget() => missed.Clear();

    // ---- Load ----

    /// <summary>A component's type asks for a template that carries it. What isn't there is null, quietly but for what is nearly called so.</summary>
    public T? Load<T>(string path) where T : class
    {
        if (Load(path, typeof(T)) is T found) return found;
        if (IsMissedInSilence(typeof(T)) && missed.Add(path)) TellMissing(path, typeof(T));
        WarnAboutMisnamed(At(path), typeof(T));
        return null;
    }

    public object? Load(string path, Type type) => Resources.Load(Nearest(path, type), type);

    /// <summary>Reads on another thread; done in a later frame, or at once if it is there already.</summary>
    public ResourceRequest LoadAsync(string path, Type type) => Resources.LoadAsync(Nearest(path, type), type);

    /// <summary>Whoever has no picture to show, or no line to say, goes on without it, and nobody would know why.</summary>
    private static bool IsMissedInSilence(Type type) => type == typeof(Sprite) || type == typeof(Texture) || type.IsSubclassOf(typeof(SettingsAsset));

    // ---- Find ----

    /// <summary>The files of that path, of all kinds, the nearest first. On any thread, as the next two.</summary>
    public IReadOnlyList<ContentFile> At(string path) => bundle is null ? Files.At(path) : [.. bundle.At(path), .. Files.At(path)];

    /// <summary>The files of a folder and of the folders in it, in the order of their paths.</summary>
    public IEnumerable<ContentFile> Below(string folder) =>
        bundle is null ? Files.Below(folder) : bundle.Below(folder).Concat(Files.Below(folder)).OrderBy(static file => file.Path, StringComparer.Ordinal);

    /// <summary>Those that may hold what is wanted: all of the bundle, or all of the app.</summary>
    private IReadOnlyList<ContentFile> Nearest(string path, Type type) =>
        bundle?.At(path) is { } neighbours && neighbours.Any(file => Resources.Fits(file, type) || DerivedAsset.For(type) is { } standIn && Resources.Fits(file, standIn.Source)) ? neighbours : Files.At(path);

    /// <summary>In a folder, of what can be loaded as that type.</summary>
    internal string[] PathsIn(string folder, Type type)
    {
        WarnAboutMisnamed(Below(folder), type);
        string[] found = [.. Below(folder).Where(file => Resources.Fits(file, type)).Select(static file => file.Path).Distinct()];
        return found.Length == 0 && DerivedAsset.For(type) is { } standIn ? PathsIn(folder, standIn.Source) : found;
    }

    /// <summary>For <see cref="Content"/>, which knows the app's paths only: the GUID of what lies in the bundle. A key that leads elsewhere stays as it is.</summary>
    public string KeyOf(string key) => bundle?.GuidOf(key) ?? key;

    // ---- What may be meant ----

    /// <summary>What was to be a template or settings, but is called as a mere text is, would be missing without a word.</summary>
    internal void WarnAboutMisnamed(IEnumerable<ContentFile> files, Type type)
    {
        if (type != typeof(SceneObject) && !type.IsSubclassOf(typeof(Component)) && !type.IsSubclassOf(typeof(SettingsAsset))) return;
        foreach (var file in files)
            if (file.Kind == ".json" && !At(file.Path).Any(other => Resources.Fits(other, type))) Log.WarnOnce($"there is no {type.Name} \"{file.Path}\"{Hint(file.Path)}");
    }

    /// <summary>When something is nearly called so. That is looked for among thousands of paths, and nobody waits for it.</summary>
    private void TellMissing(string path, Type type) => FrameLoop.Work(() => Hint(path), hint =>
    {
        if (hint.Length > 0) Log.WarnOnce($"there is no {type.Name} \"{path}\"{hint}");
    }, priority: -1);

    /// <summary>For a message about a path that leads to nothing of use.</summary>
    /// <param name="folder">Where something else may be meant; empty for everywhere.</param>
    public string Hint(string path, string folder = "") => At(path) switch
    {
        [{ Kind: ".json" } text, ..] => $" ({text} is there, but no \".template\", \".asset\" or \".scene\" stands before its \".json\")",
        [var other, ..] => $" ({other} is there, but cannot be used)",
        _ when At(Files.Split(path).Path) is [var whole, ..] => $" (is \"{whole.Path}\" meant?)",             // it was written with its ending
        _ => Spelling.Hint(path.Trim('/'), Below(folder).Select(static file => file.Path))
    };

    /// <summary>For a message about a folder that holds nothing. That may be meant, as more may come there one day: only one that is called nearly as its neighbour is misspelt.</summary>
    internal string HintOfFolder(string folder)
    {
        int slash = folder.LastIndexOf('/');
        var above = slash < 0 ? "" : folder[..(slash + 1)];
        var neighbours = Below(above).Select(file => file.Path[above.Length..]).Where(static path => path.Contains('/')).Select(static path => path[..path.IndexOf('/')]).Distinct().ToArray();
        return neighbours.Length == 0 && slash > 0 ? HintOfFolder(folder[..slash]) : Spelling.Hint(folder[(slash + 1)..], neighbours);
    }
}
