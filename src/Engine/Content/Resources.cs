namespace Engine;

/// <summary>A text file of the content, as it stands.</summary>
public sealed class TextAsset : Asset
{
    public string Text { get; init; } = "";
    public byte[] Bytes => System.Text.Encoding.UTF8.GetBytes(Text);
}

/// <summary>
/// Loads content by its path. The same path gives the same shared instance; what isn't there is null, quietly.
/// </summary>
public static class Resources
{
    private sealed record Kind(Type Makes, Func<ContentFile, object> Read, Func<object, ContentFile, EngineObject?> Make);

    private static readonly Dictionary<string, Kind> kinds = [];
    private static readonly Dictionary<ContentFile, EngineObject> loaded = [];

    static Resources()
    {
        foreach (var ending in (string[])[".txt", ".xml", ".json", ".csv", ".md"])
            Register(ending, file => file.ReadText(), (text, file) => new TextAsset { Name = NameOf(file), Text = text });
        Register(".template.json", Blueprint.Read, (blueprint, _) => blueprint.MakeTemplate());
        Register(".ttf", Font.Read, Font.Make);
        Register(".otf", Font.Read, Font.Make);
        Register(".asset.json", Blueprint.Read, (blueprint, _) => blueprint.MakeAsset());
        Register(".ogg", SoundFile.Read, (file, _) => new AudioClip(file));
        Register(".avi", VideoClip.Read, (clip, _) => clip);
        Statics.Resetting += Forget;
    }

    /// <summary>
    /// Teaches a kind of file. Reading may happen on any thread; making happens on the main one and may give null after a log line.
    /// </summary>
    public static void Register<TRead, TMade>(string ending, Func<ContentFile, TRead> read, Func<TRead, ContentFile, TMade?> make)
        where TRead : notnull where TMade : EngineObject =>
        kinds[ending] = new Kind(typeof(TMade), file => read(file), (data, file) => make((TRead)data, file));

    public static bool Exists(string path) => Files.At(path).Count > 0;

    /// <summary>A component's type asks for a template that carries it.</summary>
    public static T? Load<T>(string path) where T : class => Load(path, typeof(T)) as T;

    public static object? Load(string path, Type type) => Find(path, type) is { } file ? Fitting(Load(file), type) : null;

    /// <summary>Reads on another thread; done in a later frame, or at once if it is there already.</summary>
    public static ResourceRequest LoadAsync(string path, Type type)
    {
        var request = new ResourceRequest();
        var file = Find(path, type);
        if (file is null || loaded.ContainsKey(file)) request.Finish(file is null ? null : Fitting(Load(file), type));
        else
        {
            var kind = kinds[file.Kind];
            FrameLoop.Work(() => kind.Read(file), read => request.Finish(Fitting(Keep(file, kind, read), type)), error =>
            {
                Log.Error($"{file}: {error.Message}; it is left out");
                request.Finish(null);
            });
        }
        return request;
    }

    /// <summary>All of that type in a folder, or the one file of that path, in the order of their paths.</summary>
    public static T[] LoadAll<T>(string path) where T : class =>
        [.. Files.At(path).Concat(Files.Below(path)).Where(file => Fits(file, typeof(T))).Select(file => Fitting(Load(file), typeof(T)) as T).OfType<T>()];

    /// <summary>The files of one path in all rooms: parts of a table that many rooms add to.</summary>
    public static T[] LoadParts<T>(string path) where T : class =>
        [.. Files.At(path).Where(file => Fits(file, typeof(T))).Select(file => Fitting(Load(file), typeof(T)) as T).OfType<T>()];

    public static EngineObject? Load(ContentFile file)
    {
        if (loaded.TryGetValue(file, out var known) && !known.IsGone) return known;
        if (Make(file) is not { } made) return null;
        // It may have loaded itself in a circle.
        return loaded.TryGetValue(file, out known) && !known.IsGone ? known : loaded[file] = made;
    }

    /// <summary>Reads and makes it anew, whoever else has it.</summary>
    internal static EngineObject? Make(ContentFile file)
    {
        if (!kinds.TryGetValue(file.Kind, out var kind)) return null;
        try
        {
            return Make(kind, kind.Read(file), file);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException or InvalidDataException or FormatException or System.Text.Json.JsonException)
        {
            Log.Error($"{file}: {e.Message}; it is left out");
            return null;
        }
    }

    /// <summary>The next load reads it anew. What still uses it may go on doing so.</summary>
    public static void Unload(object asset)
    {
        foreach (var (file, known) in loaded)
            if (ReferenceEquals(known, asset)) loaded.Remove(file);
    }

    /// <summary>The runtime collects what nobody uses; this only answers those who wait for it.</summary>
    public static Operation UnloadUnused()
    {
        var operation = new Operation();
        FrameLoop.Post(operation.Finish);
        return operation;
    }

    /// <summary>Settings that no file holds; its steps have run when the call returns.</summary>
    public static T Create<T>() where T : SettingsAsset
    {
        var made = (T)KnownTypes.Create(typeof(T));
        made.Name = typeof(T).Name;
        made.Begin();
        return made;
    }

    internal static void Forget()
    {
        loaded.Clear();
        Catalogue.Forget();
    }

    private static ContentFile? Find(string path, Type type)
    {
        ContentFile? found = null;
        foreach (var file in Files.At(path))
        {
            if (!Fits(file, type)) continue;
            if (found is null) found = file;
            else Log.WarnOnce($"{found} and {file} have the same path: the first one counts");
        }
        return found;
    }

    private static bool Fits(ContentFile file, Type type) =>
        kinds.TryGetValue(file.Kind, out var kind) &&
        (type.IsAssignableFrom(kind.Makes) || kind.Makes.IsAssignableFrom(type) || kind.Makes == typeof(SceneObject) && (type.IsInterface || typeof(Component).IsAssignableFrom(type)));

    internal static object? Fitting(EngineObject? made, Type type) => type.IsInstanceOfType(made) ? made : (made as SceneObject)?.Get(type);

    private static EngineObject? Keep(ContentFile file, Kind kind, object read)
    {
        if (loaded.TryGetValue(file, out var known) && !known.IsGone) return known;
        return Make(kind, read, file) is { } made ? loaded[file] = made : null;
    }

    private static EngineObject? Make(Kind kind, object read, ContentFile file)
    {
        var made = kind.Make(read, file);
        if (made is { Name.Length: 0 }) made.Name = NameOf(file);
        return made;
    }

    private static string NameOf(ContentFile file) => Path.GetFileName(file.Path);
}

/// <summary>A file being loaded. A listener that comes late is called at once.</summary>
public sealed class ResourceRequest : Operation
{
    public object? Asset { get; private set; }

    internal void Finish(object? asset)
    {
        Asset = asset;
        Finish();
    }
}
