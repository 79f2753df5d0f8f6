using Kestry.Types.Coroutines;

namespace Kestry.Downloads;

/// <summary>
/// Brings several files, one after the other, as one request. It succeeds when all have come. Each file is a request of its own; one that somebody else
/// has begun is waited for.
/// </summary>
public sealed class BulkRequest : AssetDownloadRequest, IEnumerable<string>
{
    private readonly List<string> _paths, _queue = [];
    private readonly int _identity;
    private AssetDownloadRequest? _failingRequest;
    private int _completedCount;

    public BulkRequest(string tag, IEnumerable<string> paths) : base("")
    {
        Tag = tag;
        _paths = [.. paths.Where(static path => !string.IsNullOrEmpty(path))];
        _identity = CalculateAssetHash(tag, _paths);
        foreach (var path in _paths) Enqueue(path);
    }

    /// <summary>By it others find the request while it is under way.</summary>
    public string Tag { get; }
    public int Count => _paths.Count;
    public int ChildRequestCount => Count;
    /// <summary>The first one that fails ends all.</summary>
    public bool AbortOnChildRequestFailed { get; set; } = true;
    public AssetDownloadRequest? ActiveRequest { get; private set; }
    /// <summary>The first one that has failed.</summary>
    public override AssetDownloadRequest? GetFailingRequest() => _failingRequest;

    /// <summary>It has none: each of its files has.</summary>
    public override string RelativePath
    {
        get => "";
        set => throw new InvalidOperationException("You can't set the relative path of a bulk request. The path is controlled by the download process. To assign paths use the Constructor");
    }

    public event Action<AssetDownloadRequest>? OnChildRequestSucceeded, OnFileStartDownload;

    /// <summary>The one that is under way with the same name for the same files, or a new one.</summary>
    public static BulkRequest CreateOrGetRequest(string tag, IReadOnlyCollection<string> paths) =>
        AssetDownloader.Instance.GetBulkDownloadRequest(tag) is { IsInProgress: true } known && known._identity == CalculateAssetHash(tag, paths) ? known : new BulkRequest(tag, paths);

    /// <summary>The same for the same files in any order.</summary>
    public static int CalculateAssetHash(string tag, IEnumerable<string> paths) =>
        paths.Where(static path => !string.IsNullOrEmpty(path)).Aggregate(tag.GetHashCode(StringComparison.Ordinal), static (sum, path) => unchecked(sum + path.GetHashCode(StringComparison.Ordinal)));

    public void Enqueue(string path)
    {
        if (string.IsNullOrEmpty(path) || _queue.Contains(path)) return;
        if (IsComplete) throw new InvalidOperationException("You are trying to enqueue a request to a bulk download request that has already finished.");
        _queue.Add(path);
    }

    public override AssetDownloadRequest Clone(string relativePath) => throw new NotImplementedException("You can clone an instance of BulkRequest just a relative path");

    public IReadOnlyList<string> GetRelativeBundlePaths() => _paths;
    public IEnumerator<string> GetEnumerator() => _paths.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    public override string ToString() => $"{nameof(BulkRequest)}, IsChild:{IsChild} Count:{ChildRequestCount} Current: {ActiveRequest?.RelativePath ?? "No Active Request"}";

    public override void Dispose()
    {
        base.Dispose();
        OnChildRequestSucceeded = OnFileStartDownload = null;
    }

    protected override IEnumerator Send()
    {
        (ActiveRequest, _failingRequest, _completedCount) = (null, null, 0);
        var reason = FailReason.None;
        yield return null;                                   // from here on a listener can stop it
        for (int i = 0; i < _queue.Count && (reason == FailReason.None || !AbortOnChildRequestFailed); i++)
        {
            yield return new WaitIfPaused(waitForEndOfFrame: true);
            var file = FailReason.InvalidRequest;
            if (TryFind(_queue[i], out var child)) yield return Bring(child, ended => file = ended);
            _completedCount++;
            if (reason == FailReason.None && file != FailReason.None) (reason, _failingRequest) = (file, child);
        }
        OnChildRequestSucceeded = OnFileStartDownload = null;
        if (reason == FailReason.None) OnSuccess();
        else OnFail(reason);
    }

    private IEnumerator Bring(AssetDownloadRequest child, Action<FailReason> ended)
    {
        var routine = Routine;
        ActiveRequest = child;
        Guard.Raise(OnFileStartDownload, child);
        if (Routine != routine) yield break;                 // a listener has stopped it
        child.OnProgressUpdated += OnChildProgress;
        // Of several for one file the later ones join the first, and end as it does: so it need not be this one that runs.
        child.IsChild = true;
        child.StartDownload();
        yield return Wait.While(() => child.IsInProgress);
        child.OnProgressUpdated -= OnChildProgress;
        ended(child.FailReason);
        if (!child.Failed) Guard.Raise(OnChildRequestSucceeded, child);
    }

    private static bool TryFind(string path, out AssetDownloadRequest child)
    {
        child = null!;
        try
        {
            child = AssetDownloader.Instance.GetRequest(path) is { IsInProgress: true } known ? known : RequestFactory.CreateRequest(path);
            return true;
        }
        catch (Exception e) when (e is InvalidOperationException or NotSupportedException)
        {
            Log.Warning(e.Message);
            return false;
        }
    }

    private void OnChildProgress(AssetDownloadRequest child) => ShowProgress((_completedCount + child.Progress) / _queue.Count);

    internal override void OnRequestAborted()
    {
        if (ActiveRequest is { IsInProgress: true } child) AssetDownloader.Instance.AbortRequest(child);
        OnChildRequestSucceeded = OnFileStartDownload = null;
        base.OnRequestAborted();
    }
}
