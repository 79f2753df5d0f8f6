namespace Kestry.Downloads;

/// <summary>A folder with content. Files are identified by their relative paths, with forward slashes.</summary>
public abstract class AssetDirectory
{
    /// <summary>
    /// Names of the files and the folder that the downloader creates for itself, next to the content.
    /// </summary>
    internal const string ManifestName = "Manifest.json", LocalManifestName = "Local.json", WorkingFolder = "Temp";

    /// <summary>The parent of the content folder.</summary>
    public abstract string PathDirectory { get; }
    public string Path => Combine(PathDirectory, ContentDirectory);

    private static string ContentDirectory =>
        AssetDownloaderConfiguration.Instance?.ContentDirectory ?? AssetDownloaderConfiguration.DefaultDirectory;

    // ---- Path validation ----

    /// <summary>
    /// Whether a relative path stays inside the folder that it is combined with, on all operating systems.
    /// </summary>
    /// <remarks>
    /// Paths in manifests and addresses can't be trusted: they could lead to files outside this folder.
    /// </remarks>
    public static bool IsInside(string? relativePath) =>
        !string.IsNullOrEmpty(relativePath) && Array.TrueForAll(relativePath.Split('/'), IsName);

    /// <summary>
    /// Whether a path names a content file or the server's manifest, and not one of the downloader's own files.
    /// </summary>
    public static bool IsContent(string? relativePath)
    {
        if (!IsInside(relativePath)) return false;
        var first = relativePath!.Split('/')[0];
        if (IsNamed(LocalManifestName) || IsNamed(WorkingFolder)) return false;
        return !IsNamed(ManifestName) || relativePath == ManifestName;

        bool IsNamed(string name) => first.Equals(name, StringComparison.OrdinalIgnoreCase);
    }

    private static bool IsName(string name)
    {
        // A name must not end with a dot or a space, because some operating systems ignore them there.
        if (name.Length == 0 || name[^1] is '.' or ' ') return false;
        return !name.Any(static c => char.IsControl(c) || "\\:*?\"<>|".Contains(c));
    }

    // ---- Files ----

    public bool Exists(string relativePath) =>
        IsInside(relativePath) && FileExists(RelativeToAbsolutePath(relativePath));

    /// <summary>Null if the file does not exist or can't be read.</summary>
    public byte[]? ReadAllBytes(string relativePath) => Read(relativePath, FileReadAllBytes);
    public string? ReadAllText(string relativePath) => Read(relativePath, FileReadAllText);

    /// <param name="relativePath">
    /// Path of the subfolder to search. If it is empty, the content folder itself is searched.
    /// </param>
    /// <param name="extension">A pattern such as "*.png".</param>
    public string[] GetFileListing(string relativePath, string extension, bool recursive)
    {
        var folder = relativePath.TrimEnd('/') is { Length: > 0 } named ? RelativeToAbsolutePath(named) : Path;
        if (!Directory.Exists(folder)) return [];
        var depth = recursive ? SearchOption.AllDirectories : SearchOption.TopDirectoryOnly;
        return Directory.GetFiles(folder, extension, depth);
    }

    /// <exception cref="ArgumentException">
    /// Thrown if the path is empty or invalid, or if it leads out of this folder.
    /// </exception>
    public string RelativeToAbsolutePath(string path) =>
        IsInside(path) ? Combine(Path, path) : throw new ArgumentException($"\"{path}\" is not a valid path of a content file.", nameof(path));

    /// <summary>
    /// Converts an absolute path to a path that is relative to this folder and begins with a slash. Returns paths in
    /// other folders unchanged.
    /// </summary>
    public string AbsoluteToRelativePath(string? absolutePath)
    {
        if (string.IsNullOrEmpty(absolutePath)) return "";
        return absolutePath.StartsWith(Path, StringComparison.Ordinal) ? absolutePath[Path.Length..] : absolutePath;
    }

    public static string Combine(string path1, string path2) => System.IO.Path.Combine(path1, path2);

    /// <summary>
    /// Override this and the next two methods to read the files from elsewhere, for example from an archive.
    /// </summary>
    /// <param name="path">The absolute path: <see cref="Path"/> and the relative path of the file.</param>
    public virtual bool FileExists(string path) => File.Exists(path);
    public virtual byte[]? FileReadAllBytes(string path) => File.ReadAllBytes(path);
    public virtual string? FileReadAllText(string path) => File.ReadAllText(path);

    private T? Read<T>(string relativePath, Func<string, T?> read) where T : class
    {
        if (!Exists(relativePath)) return null;
        try
        {
            return read(RelativeToAbsolutePath(relativePath));
        }
        catch (Exception e) when (e is IOException or InvalidDataException or UnauthorizedAccessException)
        {
            Log.Warning($"{relativePath} cannot be read: {e.Message}");
            return null;
        }
    }
}
