namespace Kestry.AssetDelivery;

public enum AssetPackError { NoError = 0, PackUnavailable = -2 }

/// <summary>The store's delivery of packs. Here they came with the program: each is a folder beside the packaged files.</summary>
public static class AssetPacks
{
    public static bool IsDownloaded(string pack) => Directory.Exists(FolderOf(pack));
    public static AssetPackRequest Retrieve(string pack) => new(FolderOf(pack));

    private static string FolderOf(string pack) => Path.Combine(App.PackagedFolder, pack);
}

/// <summary>A pack that was asked for, and the way to its files.</summary>
public sealed class AssetPackRequest
{
    private readonly string folder;

    internal AssetPackRequest(string folder)
    {
        this.folder = folder;
        Error = Directory.Exists(folder) ? AssetPackError.NoError : AssetPackError.PackUnavailable;
    }

    public AssetPackError Error { get; }

    /// <summary>A file, and where in it the asked one begins; null when the pack has no such file.</summary>
    public (string Path, ulong Offset)? GetAssetLocation(string asset) => PathOf(asset) is { } path ? (path, 0ul) : null;
    public BundleRequest? LoadAssetBundleAsync(string path) => PathOf(path) is { } file ? Bundle.LoadAsync(file) : null;

    private string? PathOf(string asset)
    {
        var path = Path.GetFullPath(Path.Combine(folder, asset.Replace('\\', '/')));
        return path.StartsWith(folder + Path.DirectorySeparatorChar, StringComparison.Ordinal) && File.Exists(path) ? path : null;
    }
}
