using Kestry.Serialization.Json;

namespace Kestry.Downloads;

/// <summary>
/// Names a content file and its latest version on the server. Each entry is a file of its own, and not part of a
/// <see cref="Manifest"/>.
/// </summary>
/// <remarks>
/// When the content file has been downloaded, a copy of this entry is saved beside it. The copy shows which version is
/// on the device.
/// </remarks>
public sealed class ManifestEntry
{
    public const string RequestExtension = ".manifest", AssetExtension = ".asset_manifest";

    private ManifestEntry(string filePath) => FilePath = filePath;

    public string RelativePath { get; private init; } = "";
    public string AssetFileHash { get; private init; } = "";
    /// <summary>Version of the engine that built the file. May be empty.</summary>
    public string EngineVersion { get; private init; } = "";
    /// <summary>The file that contains this entry.</summary>
    public string FilePath { get; }

    /// <summary>Null if the entry does not exist, or does not name a content file.</summary>
    public static ManifestEntry? LoadFromDisk(string relativePath)
    {
        var members = Files.PersistentAssets.ReadAllText(relativePath)?.HashtableFromJson();
        if (members?[nameof(RelativePath)] is not string path || !AssetDirectory.IsContent(path)) return null;
        return new ManifestEntry(Files.PersistentAssets.RelativeToAbsolutePath(relativePath))
        {
            RelativePath = path, AssetFileHash = members[nameof(AssetFileHash)] as string ?? "", EngineVersion = members[nameof(EngineVersion)] as string ?? ""
        };
    }

    public ManifestEntry? GetAssetManifest() => LoadFromDisk(AssetManifestPath);

    /// <summary>
    /// True if the version of the file on this device is unknown, or differs from the latest version on the server.
    /// </summary>
    public bool RequiresContentDownload() => GetAssetManifest() is not { } current || !IsSame(current);

    public void OverwriteAssetManifest() =>
        SafeFile.Write(Files.PersistentAssets.RelativeToAbsolutePath(AssetManifestPath), File.ReadAllBytes(FilePath));

    /// <summary>Compares path, hash and engine version. An empty engine version matches all others.</summary>
    public bool IsSame(ManifestEntry other)
    {
        if (RelativePath != other.RelativePath || AssetFileHash != other.AssetFileHash) return false;
        return EngineVersion.Length == 0 || other.EngineVersion.Length == 0 || EngineVersion == other.EngineVersion;
    }

    private string AssetManifestPath => Path.ChangeExtension(RelativePath, AssetExtension);
}
