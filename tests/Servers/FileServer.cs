using System.Security.Cryptography;

namespace Servers;

/// <summary>Serves the files of several folders, but nothing outside them.</summary>
/// <remarks>If several folders contain the same path, the first one is used.</remarks>
public sealed class FileServer
{
    private static readonly Dictionary<string, string> s_contentTypes = new()
    {
        [".html"] = "text/html; charset=utf-8", [".css"] = "text/css", [".txt"] = "text/plain; charset=utf-8", [".json"] = "application/json", [".png"] = "image/png", [".jpg"] = "image/jpeg", [".mp4"] = "video/mp4"
    };

    private readonly string[] _roots;
    private readonly Dictionary<string, (long Length, DateTime Changed, string Hash)> _cachedHashes = [];

    public FileServer(params IEnumerable<string> folders)
    {
        var paths = folders.Select(static folder => Directory.CreateDirectory(folder).FullName);
        _roots = [.. paths.Select(static path => path + Path.DirectorySeparatorChar)];
    }

    /// <param name="path">Relative to the folders, URL-encoded as in the request.</param>
    public HostResponse Answer(HostRequest request, string path)
    {
        path = Uri.UnescapeDataString(path);
        if (path.Contains('\0')) return HostResponse.NotFound;
        if (Find(path.TrimStart('/')) is not { } file) return HostResponse.NotFound;
        var contentType = s_contentTypes.GetValueOrDefault(file.Extension, "application/octet-stream");
        return new ServedFile(file.Length, HashOf(file), contentType, (begin, length) =>
        {
            using var stream = file.OpenRead();
            stream.Position = begin;
            var bytes = new byte[length];
            stream.ReadExactly(bytes);
            return bytes;
        }).Answer(request);
    }

    /// <summary>Returns all files, with relative paths that are separated by slashes.</summary>
    public IEnumerable<(string Path, string Hash, DateTime Changed)> List()
    {
        var files =
            from root in _roots
            from file in new DirectoryInfo(root).EnumerateFiles("*", SearchOption.AllDirectories)
            let path = Path.GetRelativePath(root, file.FullName).Replace('\\', '/')
            select (Path: path, HashOf(file), file.LastWriteTimeUtc);
        return files.DistinctBy(static file => file.Path);
    }

    private FileInfo? Find(string path)
    {
        foreach (var root in _roots)
        {
            var file = new FileInfo(Path.Combine(root, path));
            if (file.Exists && file.FullName.StartsWith(root, StringComparison.Ordinal)) return file;
        }
        return null;
    }

    private string HashOf(FileInfo file)
    {
        bool isCached = _cachedHashes.TryGetValue(file.FullName, out var cached);
        if (isCached && cached.Length == file.Length && cached.Changed == file.LastWriteTimeUtc) return cached.Hash;
        using var stream = file.OpenRead();
        var hash = Convert.ToHexStringLower(MD5.HashData(stream));
        _cachedHashes[file.FullName] = (file.Length, file.LastWriteTimeUtc, hash);
        return hash;
    }
}
