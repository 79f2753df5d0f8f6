namespace Kestry.Downloads;

/// <summary>A download of one or more files.</summary>
public interface IAssetRequest
{
    string RelativePath { get; }
    /// <summary>True if the download was started by another one.</summary>
    bool IsChild { get; }
    bool IsComplete { get; }
    bool Failed { get; }
    FailReason FailReason { get; }

    event Action<AssetDownloadRequest> OnCompleted;
    event Action<AssetDownloadRequest> OnFailed;
    event Action<AssetDownloadRequest> OnProgressUpdated;

    AssetDownloadRequest StartDownload();
    bool AbortRequest(AssetDownloader owner);
}
