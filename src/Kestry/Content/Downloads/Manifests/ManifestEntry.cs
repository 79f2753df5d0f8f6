using Kestry.Serialization.Json;

namespace Kestry.Downloads;

/// <summary>Names a file of the content, and the version of it that belongs here. A copy beside the file tells which version that is.</summary>
public sealed class ManifestEntry
{
    public const string RequestExtension = ".manifest", AssetExtension = ".asset_manifest";

    private ManifestEntry(string filePath) => FilePath = filePath;

    public string RelativePath { get; private init; } = "";
    public string AssetFileHash { get; private init; } = "";
    /// <summary>Of the engine that built it; may be empty.</summary>
    public string EngineVersion { get; private init; } = "";
    /// <summary>Where this was read from.</summary>
    public string FilePath { get; }

    /// <summary>Null when there is none, or it names no file of the content.</summary>
    public static ManifestEntry? LoadFromDisk(string relativePath)
    {
        if (Files.PersistentAssets.ReadAllText(relativePath)?.HashtableFromJson() is not { } members || members[nameof(RelativePath)] is not string path || !AssetDirectory.IsContent(path)) return null;
        return new ManifestEntry(Files.PersistentAssets.RelativeToAbsolutePath(relativePath))
        {
            RelativePath = path, AssetFileHash = members[nameof(AssetFileHash)] as string ?? "", EngineVersion = members[nameof(EngineVersion)] as string ?? ""
        };
    }

    public ManifestEntry? GetAssetManifest() => LoadFromDisk(AssetManifestPath);

    /// <summary>The file here is of another version, or of none that is known.</summary>
    public bool RequiresContentDownload() => GetAssetManifest() is not { } here || !IsSame(here);

    public void OverwriteAssetManifest() => SafeFile.Write(Files.PersistentAssets.RelativeToAbsolutePath(AssetManifestPath), File.ReadAllBytes(FilePath));

    /// <summary>An engine's version that either does not tell makes no difference.</summary>
    public bool IsSame(ManifestEntry other) =>
        RelativePath == other.RelativePath && AssetFileHash == other.AssetFileHash && (EngineVersion.Length == 0 || other.EngineVersion.Length == 0 || EngineVersion == other.EngineVersion);

    private string AssetManifestPath => Path.ChangeExtension(RelativePath, AssetExtension);
}
