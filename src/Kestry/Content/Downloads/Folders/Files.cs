using Kestry.Debugging;

namespace Kestry.Downloads;

public enum DownloadAssetLocation { None = 0, PersistentData = 1, StreamingAssets = 2 }

/// <summary>What was downloaded.</summary>
public sealed class PersistentAssets : AssetDirectory
{
    private const string LogTag = "FileIO_PersistentAssets";

    public override string PathDirectory => App.PersistentFolder;

    /// <summary>One that isn't there is no error.</summary>
    public void Delete(string relativePath)
    {
        var file = RelativeToAbsolutePath(relativePath);
        try
        {
            if (File.Exists(file)) File.Delete(file);
            else Tracewell.LogWarningFormat(LogTag, "Trying to delete File which doesn't exist! ({0})", file);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Tracewell.LogError(LogTag, e.Message);
        }
    }
}

/// <summary>What came with the program.</summary>
public sealed class StreamingAssets : AssetDirectory
{
    public override string PathDirectory => App.PackagedFolder;
}

/// <summary>Both folders of content as one: what was downloaded counts before what came with the program.</summary>
public static class Files
{
    public static StreamingAssets StreamingAssets { get; } = new();
    public static PersistentAssets PersistentAssets { get; } = new();

    public static bool Exists(string relativePath) => GetAssetLocationOnDisk(relativePath) != DownloadAssetLocation.None;

    /// <summary>Empty when it lies nowhere.</summary>
    public static string GetLocalPath(string relativePath) => GetAssetLocationOnDisk(relativePath) switch
    {
        DownloadAssetLocation.PersistentData => PersistentAssets.RelativeToAbsolutePath(relativePath),
        DownloadAssetLocation.StreamingAssets => StreamingAssets.RelativeToAbsolutePath(relativePath),
        _ => ""
    };

    public static DownloadAssetLocation GetAssetLocationOnDisk(string relativePath) =>
        PersistentAssets.Exists(relativePath) ? DownloadAssetLocation.PersistentData : StreamingAssets.Exists(relativePath) ? DownloadAssetLocation.StreamingAssets : DownloadAssetLocation.None;
}
