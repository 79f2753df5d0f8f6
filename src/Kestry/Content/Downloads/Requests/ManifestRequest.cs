namespace Kestry.Downloads;

/// <summary>Downloads a <see cref="ManifestEntry"/>, and then the content file that this entry names.</summary>
/// <remarks>
/// The manifest entry of the previous version is kept until the new content file has been downloaded.
/// </remarks>
[AssetRequest(".manifest")]
public sealed class ManifestRequest(string relativePath) : AssetDownloadRequest(relativePath)
{
    private const string NewSuffix = "__NEW";

    private AssetDownloadRequest? _child;

    private string NewPath => RelativePath + NewSuffix;

    public ManifestEntry? NewManifest { get; private set; }

    public override AssetDownloadRequest Clone(string relativePath) => new ManifestRequest(relativePath);

    protected override void OnDownloadHandlerMoveAsset(string source, string destination)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(destination)!);
        File.Move(source, destination + NewSuffix, overwrite: true);
    }

    protected override IEnumerator Send()
    {
        // Left over from an earlier update that could not download the content file.
        if (Files.PersistentAssets.Exists(NewPath)) Files.PersistentAssets.Delete(NewPath);
        var reason = FailReason.None;
        yield return Fetch(ended => reason = ended);
        var current = ManifestEntry.LoadFromDisk(RelativePath);
        NewManifest = ManifestEntry.LoadFromDisk(NewPath) ?? current;
        if (reason != FailReason.None)
        {
            bool isOffline = reason == FailReason.CannotConnectToInternet;
            // The latest manifest entry can't be downloaded. The request still succeeds if the content file on this
            // device matches the entry that was downloaded earlier.
            if (current?.RequiresContentDownload() == false) OnSuccess();
            else OnFail(isOffline ? FailReason.ManifestOfflineRequiresDownload : reason);
            yield break;
        }
        _child = NewManifest is null ? null : CreateChild(NewManifest);
        if (_child is null)
        {
            OnFail(FailReason.ManifestOfflineRequiresDownload);
            yield break;
        }
        // Added first, so that the entry is saved before the other event handlers are called.
        _child.OnSucceeded += _ => SaveEntry(NewManifest!);
        // From now on, the child request raises the events of this request.
        CombineCallbacks(_child, this);
        Dispose();
        _child.StartDownload();
        yield return Wait.While(() => _child.IsInProgress);
        End(_child.FailReason);
    }

    internal override void OnRequestAborted()
    {
        if (_child is { IsInProgress: true }) AssetDownloader.Instance.AbortRequest(_child);
        base.OnRequestAborted();
    }

    private static AssetDownloadRequest? CreateChild(ManifestEntry entry)
    {
        try
        {
            var child = RequestFactory.CreateRequest(entry.RelativePath);
            (child.IsChild, child.IsKnownOutdated) = (true, entry.RequiresContentDownload());
            return child;
        }
        catch (Exception e) when (e is InvalidOperationException or NotSupportedException)
        {
            Log.Warning($"{entry.FilePath}: {e.Message}");
            return null;
        }
    }

    private void SaveEntry(ManifestEntry entry)
    {
        try
        {
            entry.OverwriteAssetManifest();
            if (Files.PersistentAssets.Exists(NewPath))
                File.Move(Files.PersistentAssets.RelativeToAbsolutePath(NewPath), PersistentUri, overwrite: true);
            Record();
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Warning($"{RelativePath} was downloaded, but its version can't be saved: {e.Message}");
        }
    }
}
