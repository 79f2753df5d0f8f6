namespace Kestry.Downloads;

/// <summary>A folder of content. Its files are known by their paths in it, with slashes.</summary>
public abstract class AssetDirectory
{
    /// <summary>What the downloads keep for themselves beside the content.</summary>
    internal const string ManifestName = "Manifest.json", LocalManifestName = "Local.json", WorkingFolder = "Temp";

    /// <summary>The folder that this one lies in.</summary>
    public abstract string PathDirectory { get; }
    public string Path => System.IO.Path.Combine(PathDirectory, AssetDownloaderConfiguration.Instance?.ContentDirectory ?? AssetDownloaderConfiguration.DefaultDirectory);

    // ---- What may be named ----

    /// <summary>
    /// Paths come from manifests and addresses, and those from anywhere: this one names a file below the folder that it is joined to, on every
    /// system, and nothing else.
    /// </summary>
    public static bool IsInside(string? relativePath) => !string.IsNullOrEmpty(relativePath) && Array.TrueForAll(relativePath.Split('/'), IsName);

    /// <summary>Also none of those that the downloads keep for themselves.</summary>
    public static bool IsContent(string? relativePath)
    {
        if (!IsInside(relativePath)) return false;
        var first = relativePath!.Split('/')[0];
        return !Is(LocalManifestName) && !Is(WorkingFolder) && (!Is(ManifestName) || relativePath == ManifestName);

        bool Is(string own) => first.Equals(own, StringComparison.OrdinalIgnoreCase);
    }

    // Some systems leave out dots and spaces at the end.
    private static bool IsName(string name) => name.Length > 0 && name[^1] is not ('.' or ' ') && !name.Any(static c => char.IsControl(c) || "\\:*?\"<>|".Contains(c));

    // ---- Its files ----

    public bool Exists(string relativePath) => IsInside(relativePath) && File.Exists(RelativeToAbsolutePath(relativePath));

    /// <summary>Null when it cannot be read.</summary>
    public byte[]? ReadAllBytes(string relativePath) => Read(relativePath, File.ReadAllBytes);
    public string? ReadAllText(string relativePath) => Read(relativePath, File.ReadAllText);

    /// <param name="relativePath">Of a folder; empty for this one.</param>
    /// <param name="extension">A pattern such as "*.png".</param>
    public string[] GetFileListing(string relativePath, string extension, bool recursive)
    {
        var folder = relativePath.TrimEnd('/') is { Length: > 0 } named ? RelativeToAbsolutePath(named) : Path;
        return Directory.Exists(folder) ? Directory.GetFiles(folder, extension, recursive ? SearchOption.AllDirectories : SearchOption.TopDirectoryOnly) : [];
    }

    /// <exception cref="ArgumentException">It would lead out of the folder.</exception>
    public string RelativeToAbsolutePath(string path) =>
        IsInside(path) ? System.IO.Path.Combine(Path, path) : throw new ArgumentException($"\"{path}\" names no file below the content", nameof(path));

    /// <summary>With the slash that follows the folder; a path elsewhere as it is.</summary>
    public string AbsoluteToRelativePath(string? absolutePath) =>
        string.IsNullOrEmpty(absolutePath) ? "" : absolutePath.StartsWith(Path, StringComparison.Ordinal) ? absolutePath[Path.Length..] : absolutePath;

    private T? Read<T>(string relativePath, Func<string, T> read) where T : class
    {
        if (!Exists(relativePath)) return null;
        try
        {
            return read(RelativeToAbsolutePath(relativePath));
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Warning($"{relativePath} cannot be read: {e.Message}");
            return null;
        }
    }
}
