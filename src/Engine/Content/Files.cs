namespace Engine;

/// <summary>
/// A file of the game's content. Its path is what code and other files call it by: without the room that it lies in and without its ending.
/// </summary>
/// <param name="Kind">Its ending, such as ".png" or ".scene.json": tells what it makes.</param>
public sealed record ContentFile(string Path, string Kind, string FullName)
{
    /// <summary>For messages: with its room, wherever that lies.</summary>
    public override string ToString() => System.IO.Path.GetRelativePath(SharedRoom is { } room ? System.IO.Path.GetDirectoryName(room)! : Files.Root, FullName);

    /// <summary>It came with the framework, not with the app.</summary>
    public bool IsShared => SharedRoom is not null || FullName.StartsWith(System.IO.Path.Combine(Files.Root, Files.PackedFolderPrefix), StringComparison.Ordinal);

    private string? SharedRoom => Files.SharedFolders.FirstOrDefault(room => FullName.StartsWith(room + System.IO.Path.DirectorySeparatorChar, StringComparison.Ordinal));

    /// <summary>How to read it when it is no file of its own, but lies in a bundle.</summary>
    internal Func<byte[]>? Packed { get; init; }
    internal Bundle? Bundle { get; init; }
    /// <summary>Where the paths lead that it writes.</summary>
    public ContentHome Home => Bundle?.Home ?? ContentHome.App;

    public bool Equals(ContentFile? other) => other is not null && FullName == other.FullName && Bundle == other.Bundle;
    public override int GetHashCode() => FullName.GetHashCode(StringComparison.Ordinal);

    public byte[] ReadBytes() => Packed?.Invoke() ?? SafeFile.RetryIfLocked(() => File.ReadAllBytes(FullName));

    public string ReadText()
    {
        using var reader = new StreamReader(new MemoryStream(ReadBytes()));
        return reader.ReadToEnd();
    }
}

/// <summary>
/// All files below "content", and in the rooms that an app shares with others. Each folder at its top is a room; the rooms' trees lie over each other, so "content/beach/Models/Hut.glb" is
/// "Models/Hut". Only what was found there can be loaded, so no path from data leads anywhere else.
/// </summary>
public static class Files
{
    /// <summary>How the name of a shared room begins in a packed program, which has them among its own. The build calls them so.</summary>
    internal const string PackedFolderPrefix = "+framework.";

    private static readonly string[] doubleEndings = [".scene.json", ".template.json", ".asset.json"];
    private static readonly ContentFile[] none = [];
    private static readonly List<ContentFile> added = [];
    private static readonly System.Threading.Lock listing = new();
    private static Dictionary<string, ContentFile[]>? byPath;
    private static ContentFile[] all = none;

    /// <summary>The content folder. Setting it has the files looked up anew.</summary>
    public static string Root
    {
        get => field ??= FindRoot();
        set
        {
            lock (listing) (field, byPath) = (Path.GetFullPath(value), null);
            Resources.Forget();
        }
    }

    /// <summary>Rooms that lie elsewhere, where the program is built: those of the framework. A packed one has them among its own.</summary>
    public static IReadOnlyList<string> SharedFolders
    {
        get;
        set
        {
            lock (listing) (field, byPath) = (value, null);
            Resources.Forget();
        }
    } = (AppContext.GetData(nameof(SharedFolders)) as string)?.Split(Path.PathSeparator) ?? [];

    /// <summary>How many files were packed with the program, to be given to a family. Null where it is built.</summary>
    private static int? Packed => AppContext.GetData("PackedFiles") is string count ? int.Parse(count) : null;

    /// <summary>A family plays: whoever could mend the content is not there.</summary>
    internal static bool ArePacked => Packed is not null;

    /// <summary>False when only a part was unpacked, or the program alone.</summary>
    public static bool AreWhole => All.Count - added.Count >= (Packed ?? 1);

    static Files() => Statics.Resetting += () =>
    {
        if (added.Count > 0) byPath = null;
        added.Clear();
    };

    /// <summary>One that lies nowhere: code makes what it stands for.</summary>
    internal static void Add(ContentFile file)
    {
        added.Remove(file);
        added.Add(file);
        byPath = null;
    }

    public static IReadOnlyList<ContentFile> All
    {
        get
        {
            Index();
            return all;
        }
    }

    /// <summary>The files of that path, of all kinds and rooms.</summary>
    public static IReadOnlyList<ContentFile> At(string path) => Index().GetValueOrDefault(Clean(path)) ?? none;

    /// <summary>The files of a folder and of the folders in it, in the order of their paths.</summary>
    public static IEnumerable<ContentFile> Below(string folder) => Below(folder, All);

    /// <param name="folder">Empty for all.</param>
    internal static IEnumerable<ContentFile> Below(string folder, IEnumerable<ContentFile> of)
    {
        var start = Clean(folder) + "/";
        return of.Where(file => start == "/" || file.Path.StartsWith(start, StringComparison.Ordinal));
    }

    /// <summary>Those of a room that lies anywhere on this machine, such as one to be packed into a <see cref="Bundle"/>.</summary>
    public static IEnumerable<ContentFile> In(string room)
    {
        var files = Directory.GetFiles(room, "*", SearchOption.AllDirectories);
        Array.Sort(files, StringComparer.Ordinal);
        int begin = Path.EndsInDirectorySeparator(room) ? room.Length : room.Length + 1;
        foreach (var file in files)
        {
            var (path, kind) = Split(file[begin..].Replace('\\', '/'));
            yield return new ContentFile(path, kind, file);
        }
    }

    /// <summary>Content writes "Marks/*" for all that lies in a folder, whichever rooms bring it. Null for any other text.</summary>
    internal static string? FolderOf(string? text) => text is [.. var folder, '/', '*'] ? folder : null;

    /// <summary>For a message about a path that leads to nothing of use.</summary>
    /// <param name="folder">Where something else may be meant; empty for everywhere.</param>
    public static string Hint(string path, string folder = "") => ContentHome.App.Hint(path, folder);

    /// <summary>A file's path and its kind.</summary>
    internal static (string Path, string Kind) Split(string file)
    {
        var ending = Path.GetExtension(file);
        foreach (var longer in doubleEndings)
            if (file.EndsWith(longer, StringComparison.Ordinal)) ending = longer;
        return (file[..^ending.Length], ending.ToLowerInvariant());
    }

    private static string Clean(string path) => path.Trim('/');

    private static Dictionary<string, ContentFile[]> Index()
    {
        if (byPath is { } known) return known;
        lock (listing) return byPath ??= List();            // other threads may look something up meanwhile
    }

    /// <summary>Those of one path in the order of their rooms. Shared ones come first, wherever they lie: an app's own texts replace theirs.</summary>
    private static Dictionary<string, ContentFile[]> List()
    {
        var found = new List<ContentFile>(added);
        foreach (var room in SharedFolders.Concat(Directory.Exists(Root) ? Directory.GetDirectories(Root).Order(StringComparer.Ordinal) : []))
            found.AddRange(In(room));
        all = [.. found.OrderBy(static file => file.Path, StringComparer.Ordinal)];
        var paths = new Dictionary<string, ContentFile[]>(all.Length);
        for (int i = 0, next; i < all.Length; i = next)
        {
            for (next = i + 1; next < all.Length && all[next].Path == all[i].Path;) next++;
            paths.Add(all[i].Path, all[i..next]);
        }
        return paths;
    }

    /// <summary>A packed program has it at its side, and nowhere else. Where it is built, it lies some folders above.</summary>
    private static string FindRoot()
    {
        var program = AppContext.BaseDirectory;
        if (ArePacked) return Path.GetFullPath(Path.Combine(program, OperatingSystem.IsMacOS() ? "../Resources/content" : "content"));
        var folder = program;
        while (folder is not null && !Directory.Exists(Path.Combine(folder, "content"))) folder = Path.GetDirectoryName(folder);
        return Path.Combine(folder ?? program, "content");
    }
}
