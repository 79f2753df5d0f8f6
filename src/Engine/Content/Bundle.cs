using System.Buffers.Binary;
using System.IO.Compression;
using System.Text;

namespace Engine;

/// <summary>A package of content files, which are downloaded, opened and closed together.</summary>
/// <remarks>
/// Assets are found by their path or by their file name alone. The file extension can be left out, and upper and lower
/// case make no difference.
/// </remarks>
public sealed class Bundle
{
    // A bundle file begins with a header: signature, format number, two constant version strings, and the length of the
    // whole file. A zip archive follows.
    private const int HeaderLength = 34, Format = 6;
    private const int MaxFileLength = 256 << 20;
    private static readonly List<Bundle> s_loaded = [];

    private readonly string _path;
    private readonly ulong _offset;
    private readonly ZipArchive _archive;
    private readonly Dictionary<string, string> _pathsByGuid = [], _guidsByAppGuid = [];
    private ILookup<string, ContentFile> _files;
    private int _userCount = 1;
    private bool _keepsObjects;

    static Bundle() => Statics.Resetting += static () =>
    {
        s_loaded.Clear();
        LoadedChanged = null;
    };

    private Bundle(string path, ulong offset, ZipArchive archive)
    {
        (_path, _offset, _archive) = (path, offset, archive);
        Home = new(this);
        _files = ByName(archive.Entries.Select(entry =>
        {
            var (name, kind) = Files.Split(entry.FullName);
            var guid = Catalogue.MakeGuid($"{Name}/{name}");
            _pathsByGuid[guid] = name;
            _guidsByAppGuid[Catalogue.MakeGuid(name)] = guid;
            return new ContentFile(name, kind, $"{path}/{entry.FullName}")
            {
                Packed = () => Read(entry),
                Bundle = this
            };
        }));
    }

    public static IEnumerable<Bundle> Loaded => s_loaded;
    public static event Action? LoadedChanged;

    public string Name => Path.GetFileNameWithoutExtension(_path);
    internal ContentResolver Home { get; }
    public bool Contains(string asset) => FindFiles(asset).Any();
    internal bool IsOpen => s_loaded.Contains(this);

    /// <summary>The first eight bytes of a bundle.</summary>
    public static ReadOnlySpan<byte> Signature => "Satchel\0"u8;

    // ---- Open ----

    /// <summary>Opens a bundle, or shares the one that is already open.</summary>
    /// <remarks>If there is no valid bundle, an error is logged and null returned.</remarks>
    /// <param name="offset">
    /// Position in the file where the bundle begins, in bytes. Not 0 if the bundle is embedded in another file.
    /// </param>
    public static Bundle? Load(string file, ulong offset = 0)
    {
        try
        {
            return Known(file, offset) ?? Enter(Open(file, offset));
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException or InvalidDataException)
        {
            LogFailure(file, e);
            return null;
        }
    }

    /// <summary>Opens a bundle on another thread. The request completes in a later frame.</summary>
    public static BundleRequest LoadAsync(string file, ulong offset = 0)
    {
        var request = new BundleRequest();
        if (Known(file, offset) is { } open) FrameLoop.Post(() => request.Finish(open));
        else FrameLoop.Work(() => Open(file, offset), Accept, Fail);
        return request;

        // The same bundle may have been opened in the meantime.
        void Accept(Bundle opened) => request.Finish(Known(file, offset) ?? Enter(opened));

        void Fail(Exception e)
        {
            LogFailure(file, e);
            request.Finish(null);
        }
    }

    /// <summary>Registers another use of the bundle.</summary>
    /// <remarks>The bundle stays open until <see cref="Unload"/> has been called once for each use.</remarks>
    public Bundle Share()
    {
        _userCount++;
        return this;
    }

    private static Bundle? Known(string file, ulong offset) =>
        s_loaded.Find(bundle => bundle._path == Path.GetFullPath(file) && bundle._offset == offset)?.Share();

    private static Bundle Enter(Bundle bundle)
    {
        s_loaded.Add(bundle);
        Guard.Raise(LoadedChanged);
        return bundle;
    }

    private static void LogFailure(string file, Exception e) =>
        Log.Error($"bundle {file}: {e.Message}; it is not loaded");

    private static Bundle Open(string file, ulong offset)
    {
        using var stream = File.OpenRead(file);
        stream.Position = (long)offset;
        var header = new byte[HeaderLength];
        stream.ReadExactly(header);
        long length = BinaryPrimitives.ReadInt64BigEndian(header.AsSpan(26));
        bool isComplete = length >= HeaderLength && length <= stream.Length - (long)offset;
        if (!header.AsSpan(0, 8).SequenceEqual(Signature) || !isComplete)
            throw new InvalidDataException("the file is not a complete bundle");
        var content = new byte[length - HeaderLength];
        stream.ReadExactly(content);
        return new Bundle(Path.GetFullPath(file), offset, new ZipArchive(new MemoryStream(content)));
    }

    // ---- Assets ----

    public T? Load<T>(string asset) where T : class => Load(asset, typeof(T)) as T;

    public object? Load(string asset, Type type) => Resources.Load(FindFiles(asset), type);

    /// <summary>Loads an asset in a later frame.</summary>
    /// <remarks>Its parts, such as the clips of a model, are always included.</remarks>
    public AssetRequest LoadWithSubAssets(string asset, Type type)
    {
        var request = new AssetRequest();
        FrameLoop.Post(() => request.Finish(Load(asset, type)));
        return request;
    }

    /// <summary>Returns the files with the name of the asset, whatever folder they are in.</summary>
    /// <remarks>A file with exactly the requested path is the first one.</remarks>
    private IEnumerable<ContentFile> FindFiles(string asset)
    {
        var path = asset.Trim('/');
        // Ignore the file extension, unless it turns out to be a part of the name, as in "Icons@0.5x".
        if (!_files.Contains(Path.GetFileName(path))) path = Files.Split(path).Path;
        return _files[Path.GetFileName(path)].OrderByDescending(file => file.Path == path);
    }

    /// <summary>Returns the files with exactly this path.</summary>
    /// <remarks>Can be called on any thread, like <see cref="Below"/>.</remarks>
    internal IReadOnlyList<ContentFile> At(string path) =>
        [.. _files[Path.GetFileName(path)].Where(file => file.Path == path.Trim('/'))];

    internal IEnumerable<ContentFile> Below(string folder) =>
        Files.Below(folder, _files.SelectMany(static files => files));

    /// <summary>
    /// Searches all open bundles for files with this path. If the path is also that of a folder, returns all files in
    /// the folder and its subfolders, too.
    /// </summary>
    public static IEnumerable<ContentFile> InAll(string path) =>
        s_loaded.SelectMany(bundle => bundle.At(path).Concat(bundle.Below(path)));

    /// <summary>
    /// Returns the GUID of an asset in this bundle, or null if the bundle does not contain the asset. The GUID is the
    /// same in each session.
    /// </summary>
    /// <remarks>
    /// An asset with the same path in the app's own content has a different GUID from the asset in this bundle.
    /// </remarks>
    /// <param name="key">
    /// The path of the asset in this bundle, or the GUID that an asset with this path would have in the app's own
    /// content.
    /// </param>
    internal string? GuidOf(string key)
    {
        bool isGuid = Guid.TryParseExact(key, "N", out _);
        return _guidsByAppGuid.GetValueOrDefault(isGuid ? key : Catalogue.MakeGuid(key.Trim('/')));
    }

    /// <summary>
    /// Finds an asset in the open bundles by the GUID that <see cref="GuidOf"/> has returned for it. Returns an empty
    /// list if the bundle of the asset is not open.
    /// </summary>
    internal static IReadOnlyList<Location> Find(string guid)
    {
        var owner = s_loaded.Find(bundle => bundle._pathsByGuid.ContainsKey(guid));
        return owner is null ? [] : [new Location(guid, owner._pathsByGuid[guid]) { Home = owner.Home }];
    }

    // ---- Close ----

    /// <summary>Ends one use of the bundle, and closes the bundle if this was the last one.</summary>
    /// <param name="objects">
    /// If true, closing the bundle also destroys the assets that were loaded from it. If any user of the bundle passes
    /// false, these assets are kept.
    /// </param>
    public void Unload(bool objects)
    {
        _keepsObjects |= !objects;
        if (--_userCount > 0 || !s_loaded.Remove(this)) return;
        _files = ByName([]);                                 // waiting requests find no file and return null
        _guidsByAppGuid.Clear();
        // The archive stays open, because large textures that are still visible may have to be read again.
        Resources.Forget(this, !_keepsObjects);
        Guard.Raise(LoadedChanged);
    }

    public Operation UnloadAsync(bool objects)
    {
        var operation = new Operation();
        FrameLoop.Post(() =>
        {
            Unload(objects);
            operation.Finish();
        });
        return operation;
    }

    // ---- Make ----

    /// <summary>Packs content files into a bundle.</summary>
    public static void Write(string file, IEnumerable<ContentFile> content)
    {
        using var packed = new MemoryStream();
        using (var archive = new ZipArchive(packed, ZipArchiveMode.Create, leaveOpen: true))
            foreach (var item in content)
            {
                using var entry = archive.CreateEntry(item.Path + item.Kind).Open();
                entry.Write(item.ReadBytes());
            }
        var header = new byte[HeaderLength];
        Signature.CopyTo(header);
        BinaryPrimitives.WriteInt32BigEndian(header.AsSpan(8), Format);
        Encoding.ASCII.GetBytes("1.x.x\0" + "1.0.0\0\0\0", header.AsSpan(12));
        BinaryPrimitives.WriteInt64BigEndian(header.AsSpan(26), HeaderLength + packed.Length);
        Directory.CreateDirectory(Path.GetDirectoryName(Path.GetFullPath(file))!);
        using var stream = File.Create(file);
        stream.Write(header);
        packed.WriteTo(stream);
    }

    private byte[] Read(ZipArchiveEntry entry)
    {
        lock (_archive)
        {
            if (entry.Length > MaxFileLength)
                throw new InvalidDataException($"{entry.FullName} is too large: {entry.Length} bytes");
            var bytes = new byte[entry.Length];
            using var stream = entry.Open();
            stream.ReadExactly(bytes);
            return bytes;
        }
    }

    private static ILookup<string, ContentFile> ByName(IEnumerable<ContentFile> files) =>
        files.ToLookup(static file => Path.GetFileName(file.Path), StringComparer.OrdinalIgnoreCase);
}

/// <summary>A component that loads assets from the bundle that contains it.</summary>
public interface IFromBundle
{
    /// <summary>
    /// The bundle that contains the component, or null. Set when the component is created. Mark the property as
    /// [Authored] where you implement it, because otherwise copies of the component lose this value.
    /// </summary>
    Bundle? SourceBundle { set; }
}

/// <summary>A request to open a bundle. A handler that is added after completion is called immediately.</summary>
public sealed class BundleRequest : Operation
{
    public Bundle? Bundle { get; private set; }

    internal void Finish(Bundle? bundle)
    {
        Bundle = bundle;
        Finish();
    }
}

/// <summary>A request to load an asset from a bundle.</summary>
/// <remarks>Also completes if there is no such asset: <see cref="Asset"/> is then null.</remarks>
public sealed class AssetRequest : Operation
{
    public object? Asset { get; private set; }

    internal void Finish(object? asset)
    {
        Asset = asset;
        Finish();
    }
}
