using System.Collections.Concurrent;
using System.Text.Json;

namespace Engine;

/// <summary>The text of a file that the engine does not interpret.</summary>
public sealed class TextAsset : Asset
{
    public string Text { get; init; } = "";
    public byte[] Bytes => System.Text.Encoding.UTF8.GetBytes(Text);
}

/// <summary>
/// Loads assets from the app's content by their paths. All callers share one instance. Returns null for a missing
/// asset, and logs a warning if a similar name exists.
/// </summary>
public static class Resources
{
    private sealed record Kind(
        Type Makes, Func<ContentFile, object> Read, Func<object, ContentFile, EngineObject?> Make);
    private sealed record PreloadedScene(ContentFile File, Lazy<Blueprint?> Scene);

    private static readonly Dictionary<string, Kind> s_kinds = [];
    private static readonly Dictionary<string, Kind> s_builders = [];
    private static readonly ConcurrentDictionary<ContentFile, Loaded> s_loaded = [];
    private static readonly ConcurrentDictionary<ContentFile, Reading> s_readings = [];
    /// <summary>The data of the files from which assets are being created. It was read on another thread.</summary>
    private static readonly Dictionary<ContentFile, object> s_read = [];
    /// <summary>The assets that are being created. A value is null until other assets can refer to it.</summary>
    private static readonly Dictionary<ContentFile, EngineObject?> s_underConstruction = [];
    private static readonly Dictionary<ContentFile, Operation> s_pending = [];
    private static PreloadedScene? s_preloadedScene;
    /// <summary>Stands for the data of a file that could not be read. The error has already been logged.</summary>
    internal static readonly object Unreadable = new();

    static Resources()
    {
        foreach (var extension in (string[])[".txt", ".xml", ".json", ".csv", ".md"])
            Register(extension, file => file.ReadText(), MakeText);
        Register(".template.json", Blueprint.Read, (blueprint, _) => blueprint.MakeTemplate());
        Register(".ttf", Font.Read, Font.Make);
        Register(".otf", Font.Read, Font.Make);
        Register(".asset.json", Blueprint.Read, (blueprint, _) => blueprint.MakeAsset());
        Register(".ogg", SoundFile.Read, (file, _) => new AudioClip(file));
        Register(".avi", VideoClip.Read, (clip, _) => clip);
        Register(".glb", ModelReader.Read, ModelReader.Make);
        foreach (var extension in (string[])[".png", ".jpg", ".webp"])
            Register(extension, TextureFile.Read, TextureFile.Make);
        Statics.Resetting += () =>
        {
            s_builders.Clear();
            s_underConstruction.Clear();
            Forget();
        };
    }

    /// <summary>
    /// Adds a type of file. The first function runs on any thread. The second one runs on the main thread, and may
    /// return null after logging an error.
    /// </summary>
    public static void Register<TRead, TMade>(
        string extension, Func<ContentFile, TRead> read, Func<TRead, ContentFile, TMade?> make)
        where TRead : notnull where TMade : EngineObject =>
        s_kinds[extension] = new Kind(typeof(TMade), file => read(file), (data, file) => make((TRead)data, file));

    /// <summary>
    /// Adds an asset or template (see <see cref="Objects.NewTemplate"/>) that code creates when its path is loaded for
    /// the first time.
    /// </summary>
    public static void Build<T>(string path, Func<T> build) where T : EngineObject
    {
        s_builders[path] = new Kind(typeof(T), static file => file, (_, _) => build());
        Files.Add(new ContentFile(path, "", $"(built)/{path}"));
    }

    public static bool Exists(string path) => Files.At(path).Count > 0;

    // ---- Load ----

    /// <summary>
    /// Loads an asset. If the type is a component, loads a template that contains this component, and returns the
    /// component.
    /// </summary>
    public static T? Load<T>(string path) where T : class => ContentResolver.App.Load<T>(path);
    public static object? Load(string path, Type type) => ContentResolver.App.Load(path, type);

    /// <summary>Loads the first file that has the right type.</summary>
    /// <remarks>If there is none, derives the asset from a file of another type.</remarks>
    internal static object? Load(IEnumerable<ContentFile> files, Type type)
    {
        var found = Find(files, type) is { } file ? ConvertTo(Load(file), type) : null;
        return found is null && DerivedAsset.For(type) is { } derived ? derived.Of(Load(files, derived.Source)) : found;
    }

    /// <summary>Loads all assets of a type in a folder, ordered by path.</summary>
    /// <remarks>The path can also be that of a single asset.</remarks>
    public static T[] LoadAll<T>(string path) where T : class =>
        [.. LoadAll([.. Files.At(path), .. Files.Below(path)], typeof(T)).Cast<T>()];

    private static object[] LoadAll(ContentFile[] files, Type type)
    {
        ContentResolver.App.WarnAboutMisnamed(files, type);
        var fitting = files.Where(file => Fits(file, type));
        object[] found = [.. fitting.Select(file => ConvertTo(Load(file), type)).OfType<object>()];
        if (found.Length > 0 || DerivedAsset.For(type) is not { } derived) return found;
        return [.. LoadAll(files, derived.Source).Select(derived.Of).OfType<object>()];
    }

    public static EngineObject? Load(ContentFile file)
    {
        if (Known(file) is { } known) return known;
        if (file.Bundle is { IsOpen: false } closed)         // the bundle was closed while the file was being read
        {
            Forget(closed, objects: false);
            return null;
        }
        if (Make(file) is not { } made) return null;
        s_loaded[file] = new Loaded(made);
        return made;
    }

    /// <summary>Reads the file on another thread.</summary>
    /// <remarks>The request completes in a later frame, or immediately if the asset is already loaded.</remarks>
    public static ResourceRequest LoadAsync(string path, Type type) => ContentResolver.App.LoadAsync(path, type);

    internal static ResourceRequest LoadAsync(IEnumerable<ContentFile> files, Type type)
    {
        var request = new ResourceRequest();
        if (Find(files, type) is not { } file) Finish(null);
        else if (Known(file) is { } known) Finish(known);
        else
        {
            // If another request is already reading the file, this request waits for the same operation.
            if (!s_pending.TryGetValue(file, out var reading)) reading = Read(file);
            reading.Completed += () => Finish(Known(file));
        }
        return request;

        void Finish(EngineObject? made)
        {
            var found = ConvertTo(made, type);
            if (found is not null || DerivedAsset.For(type) is not { } derived)
            {
                request.Finish(found);
                return;
            }
            var other = LoadAsync(files, derived.Source);
            other.Completed += () => request.Finish(derived.Of(other.Asset));
        }
    }

    private static Operation Read(ContentFile file)
    {
        var reading = s_pending[file] = new Operation();
        FrameLoop.Work(() => ReadWithDependencies(file), data =>
        {
            s_read.TryAdd(file, data);
            Load(file);
            s_read.Remove(file);
            s_pending.Remove(file);
            reading.Finish();
        });
        return reading;
    }

    // ---- Unload ----

    /// <summary>
    /// Removes an asset from the cache, so that the next load reads its file again. Existing references to the asset
    /// stay valid.
    /// </summary>
    /// <remarks>Assets from a bundle stay loaded until the bundle is closed.</remarks>
    public static void Unload(object asset)
    {
        foreach (var (file, entry) in s_loaded)
            if (file.Bundle is null && ReferenceEquals(entry.Asset, asset)) s_loaded.TryRemove(file, out _);
    }

    /// <summary>
    /// Allows all unused assets to be garbage-collected, except for settings, which keep their state during the whole
    /// session.
    /// </summary>
    public static Operation UnloadUnused()
    {
        s_preloadedScene = null;                             // was read in advance, but has not been opened
        foreach (var (file, entry) in s_loaded)
            if (entry.Asset is null) s_loaded.TryRemove(file, out _);
            else if (entry.Asset is not SettingsAsset) entry.HoldWeakly();
        var operation = new Operation();
        FrameLoop.Post(operation.Finish);
        return operation;
    }

    /// <summary>Creates settings without a file. Their lifecycle methods have run when the call returns.</summary>
    public static T Create<T>() where T : SettingsAsset
    {
        var made = (T)KnownTypes.Create(typeof(T));
        made.Name = typeof(T).Name;
        made.Begin();
        return made;
    }

    internal static void Forget()
    {
        s_preloadedScene = null;
        ContentResolver.App.Forget();
        s_loaded.Clear();
        s_readings.Clear();
        s_pending.Clear();
        Catalogue.Forget();
    }

    /// <summary>Removes all content of a closed bundle from memory.</summary>
    /// <param name="objects">Also destroys the assets that were loaded from the bundle.</param>
    internal static void Forget(Bundle closed, bool objects)
    {
        foreach (var file in s_readings.Keys)
            if (file.Bundle == closed) s_readings.TryRemove(file, out _);
        foreach (var (file, entry) in s_loaded)
        {
            if (file.Bundle != closed || !s_loaded.TryRemove(file, out _)) continue;
            if (objects && entry.Asset is { } asset) Objects.DestroyNow(asset);
        }
    }

    // ---- Make ----

    /// <summary>Creates the asset of a file, without checking whether it is already loaded.</summary>
    private static EngineObject? Make(ContentFile file)
    {
        if (KindOf(file) is not { } kind) return null;
        if (s_underConstruction.TryGetValue(file, out var early))
        {
            if (early is null) Log.Error($"{file} contains itself; the inner copy is left out");
            return early;
        }
        s_underConstruction.Add(file, null);
        try
        {
            var data = s_read.TryGetValue(file, out var given) ? given : ReadWithDependencies(file);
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
            s_underConstruction.Remove(file);
            s_readings.TryRemove(file, out _);
        }
    }

    /// <summary>Allows other assets to refer to this one, although its fields are still being set.</summary>
    internal static void RegisterEarly(ContentFile file, EngineObject made)
    {
        if (s_underConstruction.ContainsKey(file)) s_underConstruction[file] = made;
    }

    internal static bool IsUnderConstruction(EngineObject asset) => s_underConstruction.ContainsValue(asset);

    /// <summary>
    /// Adds file data that was read on another thread. Assets that are created from these files use it, until
    /// <see cref="RemovePreloaded"/> is called.
    /// </summary>
    internal static void AddPreloaded(IReadOnlyDictionary<ContentFile, object> data)
    {
        foreach (var (file, given) in data) s_read.TryAdd(file, given);
    }

    internal static void RemovePreloaded(IReadOnlyDictionary<ContentFile, object> data)
    {
        foreach (var (file, given) in data)
            if (s_read.TryGetValue(file, out var there) && there == given) s_read.Remove(file);
    }

    /// <summary>Returns whether a file still has to be read. Can be called on any thread.</summary>
    internal static bool IsUnread(ContentFile file) => !s_loaded.ContainsKey(file) && s_kinds.ContainsKey(file.Kind);

    /// <summary>Reads a file and all files that it refers to. Can be called on any thread.</summary>
    private static object ReadWithDependencies(ContentFile file)
    {
        var data = ReadOnce(file);
        (data as Blueprint)?.ReadDependencies();
        return data;
    }

    /// <summary>
    /// Returns the data of a file. All callers share the same data until the asset has been created, so the file is
    /// read only once. Can be called on any thread.
    /// </summary>
    internal static object ReadOnce(ContentFile file) =>
        s_readings.GetOrAdd(file, static file => new Reading(file)).Take();

    /// <summary>Can be called on any thread.</summary>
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

    /// <summary>Starts to read a scene that will be loaded soon.</summary>
    internal static void ReadAhead(ContentFile file)
    {
        var scene = new Lazy<Blueprint?>(() => ReadSceneNow(file));
        s_preloadedScene = new(file, scene);
        FrameLoop.Work(() => scene.Value, static _ => { });
    }

    /// <summary>Returns null if there is an error, which is logged. Can be called on any thread.</summary>
    internal static Blueprint? ReadScene(ContentFile file)
    {
        if (s_preloadedScene is not { } preloaded || preloaded.File != file) return ReadSceneNow(file);
        s_preloadedScene = null;
        return preloaded.Scene.Value;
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
        bool isExpected = e
            is IOException or UnauthorizedAccessException or InvalidDataException or FormatException or JsonException;
        if (isExpected) Log.Error($"{file}: {Reason(e)}; the file is ignored");
        else Log.Exception(new InvalidDataException($"{file} cannot be read: {e.Message}; the file is ignored", e));
    }

    /// <summary>Returns the text of an error for a log message.</summary>
    /// <remarks>For JSON, this includes the line number as editors count it.</remarks>
    internal static string Reason(Exception e)
    {
        if (e is not JsonException { LineNumber: { } line }) return e.Message;
        string message = e.Message.Split([" Path: ", " LineNumber: "], StringSplitOptions.None)[0];
        return $"line {line + 1}: {message.TrimEnd('.')}";
    }

    // ---- Find ----

    private static EngineObject? Known(ContentFile file) =>
        s_loaded.TryGetValue(file, out var entry) && entry.Take() is { IsGone: false } known ? known : null;

    private static Kind? KindOf(ContentFile file) =>
        file.Kind.Length == 0 ? s_builders.GetValueOrDefault(file.Path) : s_kinds.GetValueOrDefault(file.Kind);

    private static ContentFile? Find(IEnumerable<ContentFile> files, Type type)
    {
        ContentFile? found = null;
        foreach (var file in files)
        {
            if (!Fits(file, type)) continue;
            if (found is null)
                found = file;
            else if (file.Path == found.Path)
                Log.WarnOnce($"{found} and {file} have the same path: the first one is used");
        }
        return found;
    }

    internal static bool Fits(ContentFile file, Type type)
    {
        if (KindOf(file) is not { } kind) return false;
        if (type.IsAssignableFrom(kind.Makes) || kind.Makes.IsAssignableFrom(type)) return true;
        return kind.Makes == typeof(SceneObject) && (type.IsInterface || typeof(Component).IsAssignableFrom(type));
    }

    internal static object? ConvertTo(EngineObject? made, Type type) =>
        type.IsInstanceOfType(made) ? made : (made as SceneObject)?.Get(type);

    private static string NameOf(ContentFile file) => Path.GetFileName(file.Path);

    private static TextAsset MakeText(string text, ContentFile file) => new() { Name = NameOf(file), Text = text };

    /// <summary>
    /// Keeps a loaded asset in memory until <see cref="HoldWeakly"/> is called. After that, the asset stays in memory
    /// only while something else refers to it.
    /// </summary>
    private sealed class Loaded(EngineObject asset)
    {
        private readonly WeakReference<EngineObject> _weak = new(asset);
        private EngineObject? _strong = asset;

        public EngineObject? Asset => _weak.TryGetTarget(out var there) ? there : null;
        public EngineObject? Take() => _strong ??= Asset;
        public void HoldWeakly() => _strong = null;
    }

    /// <summary>The data of a file, which is kept only as long as an asset is still being created from it.</summary>
    private sealed class Reading(ContentFile file)
    {
        private readonly System.Threading.Lock _readLock = new();
        private readonly WeakReference<object?> _data = new(null);

        public object Take()
        {
            lock (_readLock)
            {
                if (!_data.TryGetTarget(out var there)) _data.SetTarget(there = ReadData(file));
                return there;
            }
        }
    }
}

/// <summary>A request to load an asset. A handler that is added after completion is called immediately.</summary>
public sealed class ResourceRequest : Operation
{
    public object? Asset { get; private set; }

    internal void Finish(object? asset)
    {
        Asset = asset;
        Finish();
    }
}
