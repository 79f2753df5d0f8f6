namespace Engine;

/// <summary>
/// A content file. Code and other files refer to it by its path, without the content folder and without the file
/// extension.
/// </summary>
/// <param name="Kind">
/// The file extension, such as ".png" or ".scene.json", which decides what is created from the file. Empty for an asset
/// that code creates.
/// </param>
public sealed record ContentFile(string Path, string Kind, string FullName)
{
    /// <summary>Returns the path including the content folder, for log messages.</summary>
    public override string ToString()
    {
        var parent = SharedFolder is { } folder ? System.IO.Path.GetDirectoryName(folder)! : Files.Root;
        return System.IO.Path.GetRelativePath(parent, FullName);
    }

    /// <summary>True if the file belongs to the framework and not to the app.</summary>
    public bool IsShared
    {
        get
        {
            if (SharedFolder is not null) return true;
            var packed = System.IO.Path.Combine(Files.Root, Files.PackedFolderPrefix);
            return FullName.StartsWith(packed, StringComparison.Ordinal);
        }
    }

    private string? SharedFolder => Files.SharedFolders.FirstOrDefault(IsIn);

    private bool IsIn(string folder) =>
        FullName.StartsWith(folder + System.IO.Path.DirectorySeparatorChar, StringComparison.Ordinal);

    /// <summary>Reads a file that is in a bundle. Null for a file on the disk.</summary>
    internal Func<byte[]>? Packed { get; init; }
    internal Bundle? Bundle { get; init; }
    /// <summary>Finds the other content files to which this content file refers.</summary>
    public ContentResolver Home => Bundle?.Home ?? ContentResolver.App;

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
/// All files in the content folders: the subfolders of "content", and the folders that the app shares with other apps.
/// </summary>
/// <remarks>
/// The content folders are merged, so the path of "content/beach/Models/Hut.glb" is "Models/Hut". Files outside of
/// these folders can't be loaded, whatever path is requested.
/// </remarks>
public static class Files
{
    /// <summary>
    /// The build adds this prefix to the names of shared content folders when it copies them into a packaged program.
    /// </summary>
    internal const string PackedFolderPrefix = "+framework.";

    private static readonly string[] s_doubleExtensions = [".scene.json", ".template.json", ".asset.json"];
    private static readonly ContentFile[] s_none = [];
    private static readonly List<ContentFile> s_added = [];
    private static readonly System.Threading.Lock s_listing = new();
    private static Dictionary<string, ContentFile[]>? s_byPath;
    private static ContentFile[] s_all = s_none;

    static Files() => Statics.Resetting += () =>
    {
        if (s_added.Count > 0) s_byPath = null;
        s_added.Clear();
    };

    /// <summary>The folder that contains the content folders. Setting it discards the list of files.</summary>
    public static string Root
    {
        get => field ??= FindRoot();
        set
        {
            lock (s_listing) (field, s_byPath) = (Path.GetFullPath(value), null);
            Resources.Forget();
        }
    }

    /// <summary>Content folders of the framework.</summary>
    /// <remarks>Empty in a packaged program, which has copies of these folders among its own content folders.</remarks>
    public static IReadOnlyList<string> SharedFolders
    {
        get;
        set
        {
            lock (s_listing) (field, s_byPath) = (value, null);
            Resources.Forget();
        }
    } = (AppContext.GetData(nameof(SharedFolders)) as string)?.Split(Path.PathSeparator) ?? [];

    /// <summary>
    /// The number of content files in the packaged program that players install. Null if the program was not packaged,
    /// but is running where it was built.
    /// </summary>
    private static int? Packed => AppContext.GetData("PackedFiles") is string count ? int.Parse(count) : null;

    /// <summary>True in a packaged program.</summary>
    /// <remarks>Its log contains no hints on how to correct the content, since players cannot do that.</remarks>
    internal static bool ArePacked => Packed is not null;

    /// <summary>
    /// False if content files are missing or incomplete, because only a part of the package was unpacked or copied.
    /// </summary>
    public static bool AreWhole => All.Count - s_added.Count >= (Packed ?? 1);

    /// <summary>Returns the paths of the content files that are missing or incomplete in a packaged program.</summary>
    /// <remarks>Empty if the list of these files is missing, too.</remarks>
    public static IEnumerable<string> FindMissing() =>
        (ReadPackingList() ?? []).Keys.Except(All.Select(static file => PathInRoot(file.FullName)));

    /// <summary>Adds a path for which there is no file on the disk, because code creates the asset.</summary>
    internal static void Add(ContentFile file)
    {
        s_added.Remove(file);
        s_added.Add(file);
        s_byPath = null;
    }

    public static IReadOnlyList<ContentFile> All
    {
        get
        {
            Index();
            return s_all;
        }
    }

    /// <summary>Returns all files with this path, whatever their type and their content folder.</summary>
    public static IReadOnlyList<ContentFile> At(string path) => Index().GetValueOrDefault(Clean(path)) ?? s_none;

    /// <summary>Returns the files in a folder and its subfolders, ordered by path.</summary>
    public static IEnumerable<ContentFile> Below(string folder) => Below(folder, All);

    /// <param name="folder">An empty string stands for all folders.</param>
    internal static IEnumerable<ContentFile> Below(string folder, IEnumerable<ContentFile> files)
    {
        var start = Clean(folder) + "/";
        return files.Where(file => start == "/" || file.Path.StartsWith(start, StringComparison.Ordinal));
    }

    /// <summary>
    /// Returns the files in a folder that does not have to be a content folder of this app, for example to pack them
    /// into a <see cref="Bundle"/>.
    /// </summary>
    public static IEnumerable<ContentFile> In(string folder) =>
        In(folder, Directory.GetFiles(folder, "*", SearchOption.AllDirectories));

    private static IEnumerable<ContentFile> In(string folder, string[] files)
    {
        Array.Sort(files, StringComparer.Ordinal);
        int begin = Path.EndsInDirectorySeparator(folder) ? folder.Length : folder.Length + 1;
        foreach (var file in files)
        {
            var (path, kind) = Split(file[begin..].Replace('\\', '/'));
            yield return new ContentFile(path, kind, file);
        }
    }

    /// <summary>
    /// Returns "Marks" for the text "Marks/*", which stands for all files in the folder "Marks". Returns null for a
    /// text that does not end in "/*".
    /// </summary>
    internal static string? FolderOf(string? text) => text is [.. var folder, '/', '*'] ? folder : null;

    /// <summary>Returns a hint for an error message about a path that cannot be loaded.</summary>
    /// <param name="folder">Searches for similar names only in this folder; empty for all.</param>
    public static string Hint(string path, string folder = "") => ContentResolver.App.Hint(path, folder);

    /// <summary>
    /// Splits a file name into its path and its extension, which is converted to lower case. ".scene.json" counts as
    /// one extension.
    /// </summary>
    internal static (string Path, string Kind) Split(string file)
    {
        var extension = Path.GetExtension(file);
        foreach (var doubleExtension in s_doubleExtensions)
            if (file.EndsWith(doubleExtension, StringComparison.Ordinal)) extension = doubleExtension;
        return (file[..^extension.Length], extension.ToLowerInvariant());
    }

    private static string Clean(string path) => path.Trim('/');

    private static Dictionary<string, ContentFile[]> Index()
    {
        if (s_byPath is { } known) return known;
        lock (s_listing) return s_byPath ??= List();        // other threads may need the list at the same time
    }

    /// <summary>Lists all files by their path.</summary>
    /// <remarks>Files with the same path are in the order of their content folders.</remarks>
    private static Dictionary<string, ContentFile[]> List()
    {
        var found = new List<ContentFile>(s_added);
        var packingList = ReadPackingList();
        // The shared folders come first, because localized texts are read in this order: those of the app must replace
        // those of the framework.
        string[] ownFolders = Directory.Exists(Root) ? Directory.GetDirectories(Root) : [];
        foreach (var folder in SharedFolders.Concat(ownFolders.Order(StringComparer.Ordinal)))
            found.AddRange(packingList is null ? In(folder) : In(folder, FindPacked(folder, packingList)));
        s_all = [.. found.OrderBy(static file => file.Path, StringComparer.Ordinal)];
        var paths = new Dictionary<string, ContentFile[]>(s_all.Length);
        for (int i = 0, next; i < s_all.Length; i = next)
        {
            for (next = i + 1; next < s_all.Length && s_all[next].Path == s_all[i].Path;) next++;
            paths.Add(s_all[i].Path, s_all[i..next]);
        }
        return paths;
    }

    /// <summary>
    /// Returns the files in a folder that are complete and belong to this version of a packaged program.
    /// </summary>
    /// <remarks>Windows returns the sizes together with the names, so this doesn't access each file.</remarks>
    private static string[] FindPacked(string folder, Dictionary<string, long> packingList)
    {
        var files = new DirectoryInfo(folder).EnumerateFiles("*", SearchOption.AllDirectories);
        return [.. files.Where(IsPacked).Select(static file => file.FullName)];

        bool IsPacked(FileInfo file) =>
            packingList.TryGetValue(PathInRoot(file.FullName), out long size) && HasSize(file, size);
    }

    /// <summary>
    /// A Windows library can be larger than listed, because the publisher may sign it after packaging, which adds the
    /// signature at its end.
    /// </summary>
    private static bool HasSize(FileInfo file, long size) =>
        file.Length == size || file.Length > size && file.Extension == ".dll";

    /// <summary>
    /// Returns the paths and sizes of the files that belong to this version of a packaged program, or null if the
    /// program was not packaged. If players unpack a new version over an old one, the content folders still contain
    /// files of the old version, which must not be used.
    /// </summary>
    private static Dictionary<string, long>? ReadPackingList()
    {
        var list = Path.Combine(Root, "Files.txt");
        if (!ArePacked || !File.Exists(list)) return null;
        var sizes = new Dictionary<string, long>();
        foreach (var line in SafeFile.RetryIfLocked(() => File.ReadAllLines(list)))
            // The last line may be incomplete, too.
            if (line.Split(' ', 2) is [var number, var path] && long.TryParse(number, out long size))
                sizes[path.Replace('\\', '/')] = size;
        return sizes;
    }

    private static string PathInRoot(string fullName) => Path.GetRelativePath(Root, fullName).Replace('\\', '/');

    /// <summary>A packaged program has the content next to it.</summary>
    /// <remarks>A program that is started where it was built searches the folders above it.</remarks>
    private static string FindRoot()
    {
        var program = AppContext.BaseDirectory;
        if (ArePacked) return Path.GetFullPath(Path.Combine(program, OperatingSystem.IsMacOS() ? "../Resources/content" : "content"));
        var folder = program;
        while (folder is not null && !Directory.Exists(Path.Combine(folder, "content")))
            folder = Path.GetDirectoryName(folder);
        return Path.Combine(folder ?? program, "content");
    }
}
