namespace Kestry.AssetDelivery;

public enum AssetPackError { NoError = 0, PackUnavailable = -2 }

/// <summary>
/// Replaces the asset delivery of the app store: each pack is a subfolder of <see cref="App.PackagedFolder"/>.
/// </summary>
public static class AssetPacks
{
    public static bool IsDownloaded(string pack) => Directory.Exists(FolderOf(pack));
    public static AssetPackRequest Retrieve(string pack) => new(FolderOf(pack));

    private static string FolderOf(string pack) => Path.Combine(App.PackagedFolder, pack);
}

/// <summary>Gives access to the files of an asset pack.</summary>
public sealed class AssetPackRequest
{
    private readonly string _folder;

    internal AssetPackRequest(string folder)
    {
        _folder = folder;
        Error = Directory.Exists(folder) ? AssetPackError.NoError : AssetPackError.PackUnavailable;
    }

    public AssetPackError Error { get; }

    /// <summary>The file that contains the asset, and the asset's offset in it.</summary>
    /// <remarks>Null if the pack does not contain the asset.</remarks>
    public (string Path, ulong Offset)? GetAssetLocation(string asset) =>
        PathOf(asset) is { } path ? (path, 0ul) : null;
    public BundleRequest? LoadAssetBundleAsync(string path) => PathOf(path) is { } file ? Bundle.LoadAsync(file) : null;

    private string? PathOf(string asset)
    {
        var path = Path.GetFullPath(Path.Combine(_folder, asset.Replace('\\', '/')));
        bool isInside = path.StartsWith(_folder + Path.DirectorySeparatorChar, StringComparison.Ordinal);
        return isInside && File.Exists(path) ? path : null;
    }
}
