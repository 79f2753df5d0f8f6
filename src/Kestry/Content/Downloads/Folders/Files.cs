using Kestry.Debugging;

namespace Kestry.Downloads;

public enum DownloadAssetLocation { None = 0, PersistentData = 1, StreamingAssets = 2 }

/// <summary>The folder of downloaded files. They take precedence over files that were installed with the app.</summary>
public sealed class PersistentAssets : AssetDirectory
{
    private const string LogTag = "FileIO_PersistentAssets";

    public override string PathDirectory => App.PersistentFolder;

    /// <summary>Deletes a file. Logs a warning if it does not exist.</summary>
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

/// <summary>The folder of files that were installed with the app.</summary>
public sealed class StreamingAssets : AssetDirectory
{
    public override string PathDirectory => App.PackagedFolder;
}

/// <summary>Finds content files. A downloaded file takes precedence over one that was installed with the app.</summary>
public static class Files
{
    public static StreamingAssets StreamingAssets { get; } = new();
    public static PersistentAssets PersistentAssets { get; } = new();

    public static bool Exists(string relativePath) =>
        GetAssetLocationOnDisk(relativePath) != DownloadAssetLocation.None;

    /// <summary>Empty if the file does not exist.</summary>
    public static string GetLocalPath(string relativePath) => GetAssetLocationOnDisk(relativePath) switch
    {
        DownloadAssetLocation.PersistentData => PersistentAssets.RelativeToAbsolutePath(relativePath),
        DownloadAssetLocation.StreamingAssets => StreamingAssets.RelativeToAbsolutePath(relativePath),
        _ => ""
    };

    public static DownloadAssetLocation GetAssetLocationOnDisk(string relativePath)
    {
        if (PersistentAssets.Exists(relativePath)) return DownloadAssetLocation.PersistentData;
        if (StreamingAssets.Exists(relativePath)) return DownloadAssetLocation.StreamingAssets;
        return DownloadAssetLocation.None;
    }
}
