namespace Kestry.Downloads;

/// <summary>What others see of a download, of one file or of many.</summary>
public interface IAssetRequest
{
    string RelativePath { get; }
    /// <summary>Somebody who was asked for more has begun it.</summary>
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
