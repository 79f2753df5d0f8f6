using System.Collections.Concurrent;
using System.Text.Json;

namespace Engine;

/// <summary>A text file of the content, as it stands.</summary>
public sealed class TextAsset : Asset
{
    public string Text { get; init; } = "";
    public byte[] Bytes => System.Text.Encoding.UTF8.GetBytes(Text);
}

/// <summary>
/// Loads the app's content by its path. The same path gives the same shared instance; what isn't there is null, quietly but for what is nearly called so.
/// </summary>
public static class Resources
{
    private sealed record Kind(Type Makes, Func<ContentFile, object> Read, Func<object, ContentFile, EngineObject?> Make);
    private sealed record SceneAhead(ContentFile File, Lazy<Blueprint?> Scene);

    private static readonly Dictionary<string, Kind> kinds = [];
    private static readonly Dictionary<string, Kind> builders = [];
    private static readonly ConcurrentDictionary<ContentFile, Loaded> loaded = [];
    private static readonly ConcurrentDictionary<ContentFile, Reading> readings = [];
    /// <summary>Read elsewhere on behalf of what is being made, and not made yet.</summary>
    private static readonly Dictionary<ContentFile, object> read = [];
    /// <summary>What is being made, as soon as others may refer to it.</summary>
    private static readonly Dictionary<ContentFile, EngineObject?> making = [];
    private static readonly Dictionary<ContentFile, Operation> underWay = [];
    private static SceneAhead? ahead;
    /// <summary>Stands for the data of a file that could not be read: the log has it already.</summary>
    internal static readonly object Unreadable = new();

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
        Register(".glb", ModelReader.Read, ModelReader.Make);
        foreach (var ending in (string[])[".png", ".jpg", ".webp"]) Register(ending, TextureFile.Read, TextureFile.Make);
        Statics.Resetting += () =>
        {
            builders.Clear();
            making.Clear();
            Forget();
        };
    }

    /// <summary>
    /// Teaches a kind of file. Reading may happen on any thread; making happens on the main one and may give null after a log line.
    /// </summary>
    public static void Register<TRead, TMade>(string ending, Func<ContentFile, TRead> read, Func<TRead, ContentFile, TMade?> make)
        where TRead : notnull where TMade : EngineObject =>
        kinds[ending] = new Kind(typeof(TMade), file => read(file), (data, file) => make((TRead)data, file));

    /// <summary>An asset or template (see <see cref="Objects.NewTemplate"/>) that code builds when somebody first loads its path.</summary>
    public static void Build<T>(string path, Func<T> build) where T : EngineObject
    {
        builders[path] = new Kind(typeof(T), static file => file, (_, _) => build());
        Files.Add(new ContentFile(path, "", $"(built)/{path}"));
    }

    public static bool Exists(string path) => Files.At(path).Count > 0;

    // ---- Load ----

    /// <summary>A component's type asks for a template that carries it.</summary>
    public static T? Load<T>(string path) where T : class => ContentHome.App.Load<T>(path);
    public static object? Load(string path, Type type) => ContentHome.App.Load(path, type);

    /// <summary>The first of these that fits.</summary>
    internal static object? Load(IEnumerable<ContentFile> files, Type type)
    {
        var found = Find(files, type) is { } file ? ConvertTo(Load(file), type) : null;
        return found is null && DerivedAsset.For(type) is { } standIn ? standIn.Of(Load(files, standIn.Source)) : found;
    }

    /// <summary>All of that type in a folder, or the one file of that path, in the order of their paths.</summary>
    public static T[] LoadAll<T>(string path) where T : class => [.. LoadAll([.. Files.At(path), .. Files.Below(path)], typeof(T)).Cast<T>()];

    private static object[] LoadAll(ContentFile[] files, Type type)
    {
        ContentHome.App.WarnAboutMisnamed(files, type);
        object[] found = [.. files.Where(file => Fits(file, type)).Select(file => ConvertTo(Load(file), type)).OfType<object>()];
        return found.Length == 0 && DerivedAsset.For(type) is { } standIn ? [.. LoadAll(files, standIn.Source).Select(standIn.Of).OfType<object>()] : found;
    }

    public static EngineObject? Load(ContentFile file)
    {
        if (Known(file) is { } known) return known;
        if (file.Bundle is { IsOpen: false } closed)         // while it was being read
        {
            Forget(closed, objects: false);
            return null;
        }
        if (Make(file) is not { } made) return null;
        loaded[file] = new Loaded(made);
        return made;
    }

    /// <summary>Reads on another thread; done in a later frame, or at once if it is there already.</summary>
    public static ResourceRequest LoadAsync(string path, Type type) => ContentHome.App.LoadAsync(path, type);

    internal static ResourceRequest LoadAsync(IEnumerable<ContentFile> files, Type type)
    {
        var request = new ResourceRequest();
        if (Find(files, type) is not { } file) Finish(null);
        else if (Known(file) is { } known) Finish(known);
        else
        {
            // Several who want the same file wait for one reading.
            if (!underWay.TryGetValue(file, out var reading)) reading = Read(file);
            reading.Completed += () => Finish(Known(file));
        }
        return request;

        void Finish(EngineObject? made)
        {
            var found = ConvertTo(made, type);
            if (found is not null || DerivedAsset.For(type) is not { } standIn)
            {
                request.Finish(found);
                return;
            }
            var other = LoadAsync(files, standIn.Source);
            other.Completed += () => request.Finish(standIn.Of(other.Asset));
        }
    }

    private static Operation Read(ContentFile file)
    {
        var reading = underWay[file] = new Operation();
        FrameLoop.Work(() => ReadWhole(file), data =>
        {
            read.TryAdd(file, data);
            Load(file);
            read.Remove(file);
            underWay.Remove(file);
            reading.Finish();
        });
        return reading;
    }

    // ---- Unload ----

    /// <summary>The next load reads it anew. What still uses it may go on doing so. A bundle keeps its own until it is closed.</summary>
    public static void Unload(object asset)
    {
        foreach (var (file, entry) in loaded)
            if (file.Bundle is null && ReferenceEquals(entry.Asset, asset)) loaded.TryRemove(file, out _);
    }

    /// <summary>Whatever nobody uses any more can go from now on, but for settings, which keep their state for the whole run.</summary>
    public static Operation UnloadUnused()
    {
        ahead = null;                                        // nobody came for it
        foreach (var (file, entry) in loaded)
            if (entry.Asset is null) loaded.TryRemove(file, out _);
            else if (entry.Asset is not SettingsAsset) entry.HoldWeakly();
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
        ahead = null;
        ContentHome.App.Forget();
        loaded.Clear();
        readings.Clear();
        underWay.Clear();
        Catalogue.Forget();
    }

    /// <summary>Nothing of a closed bundle stays.</summary>
    /// <param name="objects">Ends what was loaded from it, too.</param>
    internal static void Forget(Bundle closed, bool objects)
    {
        foreach (var file in readings.Keys)
            if (file.Bundle == closed) readings.TryRemove(file, out _);
        foreach (var (file, entry) in loaded)
            if (file.Bundle == closed && loaded.TryRemove(file, out _) && objects && entry.Asset is { } asset) Objects.DestroyNow(asset);
    }

    // ---- Make ----

    /// <summary>Makes it anew, whoever else has it.</summary>
    private static EngineObject? Make(ContentFile file)
    {
        if (KindOf(file) is not { } kind) return null;
        if (making.TryGetValue(file, out var early))
        {
            if (early is null) Log.Error($"{file} contains itself; the inner one is left out");
            return early;
        }
        making.Add(file, null);
        try
        {
            var data = read.TryGetValue(file, out var given) ? given : ReadWhole(file);
            if (data == Unreadable || kind.Make(data, file) is not { } made) return null;
            if (made.Name.Length == 0) made.Name = NameOf(file);
            return made;
        }
        catch (Exception e)
        {
            Report(file, e);
            return null;
        }
        finally
        {
            making.Remove(file);
            readings.TryRemove(file, out _);
        }
    }

    /// <summary>From now on others may refer to it, though its fields are still being filled.</summary>
    internal static void RegisterEarly(ContentFile file, EngineObject made)
    {
        if (making.ContainsKey(file)) making[file] = made;
    }

    internal static bool IsUnderConstruction(EngineObject asset) => making.ContainsValue(asset);

    /// <summary>Hands in what was read elsewhere, while something is made that needs it.</summary>
    internal static void AddPreloaded(IReadOnlyDictionary<ContentFile, object> data)
    {
        foreach (var (file, given) in data) read.TryAdd(file, given);
    }

    internal static void RemovePreloaded(IReadOnlyDictionary<ContentFile, object> data)
    {
        foreach (var (file, given) in data)
            if (read.TryGetValue(file, out var there) && there == given) read.Remove(file);
    }

    /// <summary>On any thread: whether something is still to be read for it.</summary>
    internal static bool IsUnread(ContentFile file) => !loaded.ContainsKey(file) && kinds.ContainsKey(file.Kind);

    /// <summary>On any thread, with all that the file names.</summary>
    private static object ReadWhole(ContentFile file)
    {
        var data = ReadOnce(file);
        (data as Blueprint)?.ReadDependencies();
        return data;
    }

    /// <summary>On any thread. Whoever wants the same file until it is made waits for one reading, and gets the same data.</summary>
    internal static object ReadOnce(ContentFile file) => readings.GetOrAdd(file, static file => new Reading(file)).Take();

    /// <summary>On any thread.</summary>
    internal static object ReadData(ContentFile file)
    {
        try
        {
            return KindOf(file)!.Read(file);
        }
        catch (Exception e)
        {
            Report(file, e);
            return Unreadable;
        }
    }

    /// <summary>Somebody will soon ask for that scene.</summary>
    internal static void ReadAhead(ContentFile file)
    {
        var scene = new Lazy<Blueprint?>(() => ReadSceneNow(file));
        ahead = new(file, scene);
        FrameLoop.Work(() => scene.Value, static _ => { });
    }

    /// <summary>On any thread. Null after a log line.</summary>
    internal static Blueprint? ReadScene(ContentFile file)
    {
        if (ahead is not { } begun || begun.File != file) return ReadSceneNow(file);
        ahead = null;
        return begun.Scene.Value;
    }

    private static Blueprint? ReadSceneNow(ContentFile file)
    {
        try
        {
            var scene = Blueprint.Read(file);
            scene.ReadDependencies();
            return scene;
        }
        catch (Exception e)
        {
            Report(file, e);
            return null;
        }
    }

    private static void Report(ContentFile file, Exception e)
    {
        if (e is IOException or UnauthorizedAccessException or InvalidDataException or FormatException or JsonException) Log.Error($"{file}: {Reason(e)}; it is left out");
        else Log.Exception(new InvalidDataException($"{file} cannot be read: {e.Message}; it is left out", e));
    }

    /// <summary>For a message: where a text is wrong, with its lines counted as editors do.</summary>
    internal static string Reason(Exception e) =>
        e is JsonException { LineNumber: { } line } ? $"line {line + 1}: {e.Message.Split([" Path: ", " LineNumber: "], StringSplitOptions.None)[0].TrimEnd('.')}" : e.Message;

    // ---- Find ----

    private static EngineObject? Known(ContentFile file) => loaded.TryGetValue(file, out var entry) && entry.Take() is { IsGone: false } known ? known : null;

    private static Kind? KindOf(ContentFile file) => file.Kind.Length == 0 ? builders.GetValueOrDefault(file.Path) : kinds.GetValueOrDefault(file.Kind);

    private static ContentFile? Find(IEnumerable<ContentFile> files, Type type)
    {
        ContentFile? found = null;
        foreach (var file in files)
        {
            if (!Fits(file, type)) continue;
            if (found is null) found = file;
            else if (file.Path == found.Path) Log.WarnOnce($"{found} and {file} have the same path: the first one counts");
        }
        return found;
    }

    internal static bool Fits(ContentFile file, Type type) =>
        KindOf(file) is { } kind &&
        (type.IsAssignableFrom(kind.Makes) || kind.Makes.IsAssignableFrom(type) || kind.Makes == typeof(SceneObject) && (type.IsInterface || typeof(Component).IsAssignableFrom(type)));

    internal static object? ConvertTo(EngineObject? made, Type type) => type.IsInstanceOfType(made) ? made : (made as SceneObject)?.Get(type);

    private static string NameOf(ContentFile file) => Path.GetFileName(file.Path);

    /// <summary>An asset that stays until a sweep, and from then on as long as somebody uses it.</summary>
    private sealed class Loaded(EngineObject asset)
    {
        private readonly WeakReference<EngineObject> weak = new(asset);
        private EngineObject? strong = asset;

        public EngineObject? Asset => weak.TryGetTarget(out var there) ? there : null;
        public EngineObject? Take() => strong ??= Asset;
        public void HoldWeakly() => strong = null;
    }

    /// <summary>What a file gave, for as long as somebody still wants to make something of it.</summary>
    private sealed class Reading(ContentFile file)
    {
        private readonly System.Threading.Lock turn = new();
        private readonly WeakReference<object?> data = new(null);

        public object Take()
        {
            lock (turn)
            {
                if (!data.TryGetTarget(out var there)) data.SetTarget(there = ReadData(file));
                return there;
            }
        }
    }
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
