using System.Buffers.Binary;
using System.IO.Compression;
using System.Text;

namespace Engine;

/// <summary>
/// A file that holds content of its own: it is fetched, opened and let go as one. Assets are found by their path, or by their file's name alone, without
/// folder, ending and difference between capitals and small letters. What they name by its path is looked for in their <see cref="ContentHome"/>.
/// </summary>
/// <remarks>A header of 34 bytes (signature, format, two versions, length of the whole file), then a zip archive.</remarks>
public sealed class Bundle
{
    private const int HeaderLength = 34, Format = 6;
    private const int LongestFile = 256 << 20;
    private static readonly List<Bundle> loaded = [];

    private readonly string path;
    private readonly ulong offset;
    private readonly ZipArchive archive;
    private readonly Dictionary<string, string> pathsByGuid = [], guidsByAppGuid = [];
    private ILookup<string, ContentFile> files;
    private int users = 1;
    private bool keepsObjects;

    static Bundle() => Statics.Resetting += static () =>
    {
        loaded.Clear();
        LoadedChanged = null;
    };

    private Bundle(string path, ulong offset, ZipArchive archive)
    {
        (this.path, this.offset, this.archive) = (path, offset, archive);
        Home = new(this);
        files = ByName(archive.Entries.Select(entry =>
        {
            var (name, kind) = Files.Split(entry.FullName);
            var guid = Catalogue.MakeGuid($"{Name}/{name}");
            pathsByGuid[guid] = name;
            guidsByAppGuid[Catalogue.MakeGuid(name)] = guid;
            return new ContentFile(name, kind, $"{path}/{entry.FullName}") { Packed = () => Read(entry), Bundle = this };
        }));
    }

    /// <summary>Those open now.</summary>
    public static IEnumerable<Bundle> Loaded => loaded;
    /// <summary>One was opened or closed.</summary>
    public static event Action? LoadedChanged;

    public string Name => Path.GetFileNameWithoutExtension(path);
    internal ContentHome Home { get; }
    public bool Contains(string asset) => Named(asset).Any();
    internal bool IsOpen => loaded.Contains(this);

    /// <summary>The first eight bytes of each.</summary>
    public static ReadOnlySpan<byte> Signature => "Satchel\0"u8;

    // ---- Open ----

    /// <summary>Whoever opens one that is open already shares it. None, with a line in the log, when there is no such bundle.</summary>
    /// <param name="offset">Where it begins, when it lies in a larger file.</param>
    public static Bundle? Load(string file, ulong offset = 0)
    {
        try
        {
            return Known(file, offset) ?? Enter(Open(file, offset));
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException or InvalidDataException)
        {
            TellFailure(file, e);
            return null;
        }
    }

    /// <summary>The same in a later frame.</summary>
    public static BundleRequest LoadAsync(string file, ulong offset = 0)
    {
        var request = new BundleRequest();
        if (Known(file, offset) is { } open) FrameLoop.Post(() => request.Finish(open));
        else FrameLoop.Work(() => Open(file, offset), opened => request.Finish(Known(file, offset) ?? Enter(opened)), e =>
        {
            TellFailure(file, e);
            request.Finish(null);
        });
        return request;
    }

    /// <summary>One more has it open from now on, and lets it go by <see cref="Unload"/>.</summary>
    public Bundle Share()
    {
        users++;
        return this;
    }

    private static Bundle? Known(string file, ulong offset) => loaded.Find(bundle => bundle.path == Path.GetFullPath(file) && bundle.offset == offset)?.Share();

    private static Bundle Enter(Bundle bundle)
    {
        loaded.Add(bundle);
        Guard.Raise(LoadedChanged);
        return bundle;
    }

    private static void TellFailure(string file, Exception e) => Log.Error($"bundle {file}: {e.Message}; it is not loaded");

    private static Bundle Open(string file, ulong offset)
    {
        using var stream = File.OpenRead(file);
        stream.Position = (long)offset;
        var header = new byte[HeaderLength];
        stream.ReadExactly(header);
        long length = BinaryPrimitives.ReadInt64BigEndian(header.AsSpan(26));
        if (!header.AsSpan(0, 8).SequenceEqual(Signature) || length < HeaderLength || length > stream.Length - (long)offset) throw new InvalidDataException("this is no whole bundle");
        var content = new byte[length - HeaderLength];
        stream.ReadExactly(content);
        return new Bundle(Path.GetFullPath(file), offset, new ZipArchive(new MemoryStream(content)));
    }

    // ---- Assets ----

    public T? Load<T>(string asset) where T : class => Load(asset, typeof(T)) as T;

    public object? Load(string asset, Type type) => Resources.Load(Named(asset), type);

    /// <summary>In a later frame. Our assets carry their parts with them.</summary>
    public AssetRequest LoadWithSubAssets(string asset, Type type)
    {
        var request = new AssetRequest();
        FrameLoop.Post(() => request.Finish(Load(asset, type)));
        return request;
    }

    /// <summary>Two in different folders may have one name: that of the very path comes first. What looks like an ending may belong to it, as in "Icons@0.5x".</summary>
    private IEnumerable<ContentFile> Named(string asset)
    {
        var path = asset.Trim('/');
        if (!files.Contains(Path.GetFileName(path))) path = Files.Split(path).Path;
        return files[Path.GetFileName(path)].OrderByDescending(file => file.Path == path);
    }

    /// <summary>Those of exactly that path. On any thread, as the next one.</summary>
    internal IReadOnlyList<ContentFile> At(string path) => [.. files[Path.GetFileName(path)].Where(file => file.Path == path.Trim('/'))];

    internal IEnumerable<ContentFile> Below(string folder) => Files.Below(folder, files.SelectMany(static files => files));

    /// <summary>The files of that path, or of that folder and those in it, in all that are open now.</summary>
    public static IEnumerable<ContentFile> InAll(string path) => loaded.SelectMany(bundle => bundle.At(path).Concat(bundle.Below(path)));

    /// <summary>The GUID of what lies here, whatever the app has there: a file names it by its path, or by the GUID that this would have in the app. It is the same in each run.</summary>
    internal string? GuidOf(string key) => guidsByAppGuid.GetValueOrDefault(Guid.TryParseExact(key, "N", out _) ? key : Catalogue.MakeGuid(key.Trim('/')));

    /// <summary>Where such a reference leads as long as its bundle is open.</summary>
    internal static IReadOnlyList<Location> Find(string guid) =>
        loaded.Find(bundle => bundle.pathsByGuid.ContainsKey(guid)) is { } home ? [new Location(guid, home.pathsByGuid[guid]) { Home = home.Home }] : [];

    // ---- Close ----

    /// <summary>It closes when the last who has it open lets it go.</summary>
    /// <param name="objects">Ends what was loaded from it, too, unless one of the others still needs that.</param>
    public void Unload(bool objects)
    {
        keepsObjects |= !objects;
        if (--users > 0 || !loaded.Remove(this)) return;
        files = ByName([]);                                  // who still waits for one gets none
        guidsByAppGuid.Clear();
        Resources.Forget(this, !keepsObjects);               // not the archive: a large picture that is still seen may be read again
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

    /// <summary>Packs files of the content into a bundle.</summary>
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
        lock (archive)
        {
            if (entry.Length > LongestFile) throw new InvalidDataException($"{entry.FullName} claims {entry.Length} bytes");
            var bytes = new byte[entry.Length];
            using var stream = entry.Open();
            stream.ReadExactly(bytes);
            return bytes;
        }
    }

    private static ILookup<string, ContentFile> ByName(IEnumerable<ContentFile> files) => files.ToLookup(static file => Path.GetFileName(file.Path), StringComparer.OrdinalIgnoreCase);
}

/// <summary>A component that looks for things in ways of its own: it is told the bundle that it came in. Its copies know it when it is authored.</summary>
public interface IFromBundle
{
    Bundle? SourceBundle { set; }
}

/// <summary>A bundle being opened. A listener that comes late is called at once.</summary>
public sealed class BundleRequest : Operation
{
    public Bundle? Bundle { get; private set; }

    internal void Finish(Bundle? bundle)
    {
        Bundle = bundle;
        Finish();
    }
}

/// <summary>An asset being taken out of a bundle.</summary>
public sealed class AssetRequest : Operation
{
    public object? Asset { get; private set; }

    internal void Finish(object? asset)
    {
        Asset = asset;
        Finish();
    }
}
