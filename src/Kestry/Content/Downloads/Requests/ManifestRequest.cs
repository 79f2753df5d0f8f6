namespace Kestry.Downloads;

/// <summary>
/// Downloads a <see cref="ManifestEntry"/>, and then the content file that the entry names. The new entry only replaces the old one when that file has been
/// downloaded. The event handlers of this request are then called by the request for the content file.
/// </summary>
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
        if (Files.PersistentAssets.Exists(NewPath)) Files.PersistentAssets.Delete(NewPath);     // exists if an earlier attempt has downloaded the entry, but not its file
        var reason = FailReason.None;
        yield return Fetch(ended => reason = ended);
        var current = ManifestEntry.LoadFromDisk(RelativePath);
        NewManifest = ManifestEntry.LoadFromDisk(NewPath) ?? current;
        if (reason != FailReason.None)
        {
            // If the new entry can't be downloaded, the current one is sufficient, as long as its file is up to date.
            if (current?.RequiresContentDownload() == false) OnSuccess();
            else OnFail(reason == FailReason.CannotConnectToInternet ? FailReason.ManifestOfflineRequiresDownload : reason);
            yield break;
        }
        _child = NewManifest is null ? null : CreateChild(NewManifest);
        if (_child is null)
        {
            OnFail(FailReason.ManifestOfflineRequiresDownload);
            yield break;
        }
        _child.OnSucceeded += _ => SaveEntry(NewManifest!);       // added first, so that the entry is saved before the other event handlers are called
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
            if (Files.PersistentAssets.Exists(NewPath)) File.Move(Files.PersistentAssets.RelativeToAbsolutePath(NewPath), PersistentUri, overwrite: true);
            Record();
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Warning($"{RelativePath} was downloaded, but its version can't be saved: {e.Message}");
        }
    }
}
