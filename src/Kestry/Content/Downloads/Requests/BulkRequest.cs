using Kestry.Types.Coroutines;

namespace Kestry.Downloads;

/// <summary>Downloads several files, one after another. Succeeds if all of these downloads do.</summary>
/// <remarks>
/// If a file is already being downloaded for another request, the bulk request waits for that download instead of
/// starting a second one.
/// </remarks>
public sealed class BulkRequest : AssetDownloadRequest, IEnumerable<string>
{
    private readonly List<string> _paths, _queue = [];
    private readonly int _hash;
    private AssetDownloadRequest? _failingRequest;
    private int _completedCount;

    public BulkRequest(string tag, IEnumerable<string> paths) : base("")
    {
        Tag = tag;
        _paths = [.. paths.Where(static path => !string.IsNullOrEmpty(path))];
        _hash = CalculateAssetHash(tag, _paths);
        foreach (var path in _paths) Enqueue(path);
    }

    /// <summary>Identifies the request while it is in progress.</summary>
    public string Tag { get; }
    public int Count => _paths.Count;
    public int ChildRequestCount => Count;
    /// <summary>Whether the request ends when the first file fails.</summary>
    public bool AbortOnChildRequestFailed { get; set; } = true;
    public AssetDownloadRequest? ActiveRequest { get; private set; }
    /// <summary>The request of the first file that has failed.</summary>
    public override AssetDownloadRequest? GetFailingRequest() => _failingRequest;

    /// <summary>Always empty, because this request downloads several files, each with its own path.</summary>
    public override string RelativePath
    {
        get => "";
        set => throw new InvalidOperationException("You can't set the relative path of a bulk request. The path is controlled by the download process. To assign paths use the Constructor");
    }

    public event Action<AssetDownloadRequest>? OnChildRequestSucceeded, OnFileStartDownload;

    /// <summary>Returns the request in progress with the same tag and files, or creates a new one.</summary>
    public static BulkRequest CreateOrGetRequest(string tag, IReadOnlyCollection<string> paths)
    {
        var known = AssetDownloader.Instance.GetBulkDownloadRequest(tag);
        if (known is { IsInProgress: true } && known._hash == CalculateAssetHash(tag, paths)) return known;
        return new BulkRequest(tag, paths);
    }

    /// <summary>Whether two requests have the same tag and files. Also true if both are null.</summary>
    /// <remarks>
    /// <see cref="object.Equals(object)"/> and collections compare references instead, so that two requests for the
    /// same files can be in progress.
    /// </remarks>
    public static bool Equals(BulkRequest? first, BulkRequest? second)
    {
        if (first is null || second is null) return first == second;
        return first.Tag == second.Tag && first.Count == second.Count && first._hash == second._hash;
    }

    /// <summary>Returns the <see cref="CalculateAssetHash"/> of the tag and the files.</summary>
    public override int GetHashCode() => _hash;

    /// <summary>The hash does not depend on the order of the files.</summary>
    public static int CalculateAssetHash(string tag, IEnumerable<string> paths)
    {
        int hash = tag.GetHashCode(StringComparison.Ordinal);
        foreach (var path in paths)
            if (!string.IsNullOrEmpty(path)) hash = unchecked(hash + path.GetHashCode(StringComparison.Ordinal));
        return hash;
    }

    public void Enqueue(string path)
    {
        if (string.IsNullOrEmpty(path) || _queue.Contains(path)) return;
        if (IsComplete)
            throw new InvalidOperationException("You are trying to enqueue a request to a bulk download request that has already finished.");
        _queue.Add(path);
    }

    public override AssetDownloadRequest Clone(string relativePath) =>
        throw new NotImplementedException("You can clone an instance of BulkRequest just a relative path");

    public IReadOnlyList<string> GetRelativeBundlePaths() => _paths;
    public IEnumerator<string> GetEnumerator() => _paths.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    public override string ToString()
    {
        var current = ActiveRequest?.RelativePath ?? "No Active Request";
        return $"{nameof(BulkRequest)}, IsChild:{IsChild} Count:{ChildRequestCount} Current: {current}";
    }

    public override void Dispose()
    {
        base.Dispose();
        OnChildRequestSucceeded = OnFileStartDownload = null;
    }

    protected override IEnumerator Send()
    {
        (ActiveRequest, _failingRequest, _completedCount) = (null, null, 0);
        var reason = FailReason.None;
        // Wait a frame, so that AssetDownloader can set Routine first. Until Routine is set, event handlers can't
        // cancel this request.
        yield return null;
        for (int i = 0; i < _queue.Count && (reason == FailReason.None || !AbortOnChildRequestFailed); i++)
        {
            yield return new WaitIfPaused(waitForEndOfFrame: true);
            var childReason = FailReason.InvalidRequest;
            if (TryGetChild(_queue[i], out var child))
                yield return DownloadChild(child, result => childReason = result);
            _completedCount++;
            if (reason == FailReason.None && childReason != FailReason.None)
                (reason, _failingRequest) = (childReason, child);
        }
        OnChildRequestSucceeded = OnFileStartDownload = null;
        if (reason == FailReason.None) OnSuccess();
        else OnFail(reason);
    }

    private IEnumerator DownloadChild(AssetDownloadRequest child, Action<FailReason> completed)
    {
        var routine = Routine;
        ActiveRequest = child;
        Guard.Raise(OnFileStartDownload, child);
        if (Routine != routine) yield break;                 // cancelled by an event handler
        child.OnProgressUpdated += OnChildProgress;
        // The child request may join another request for the same file. The child then has no coroutine of its own, so
        // wait until it is no longer in progress.
        child.IsChild = true;
        child.StartDownload();
        yield return Wait.While(() => child.IsInProgress);
        child.OnProgressUpdated -= OnChildProgress;
        completed(child.FailReason);
        if (!child.Failed) Guard.Raise(OnChildRequestSucceeded, child);
    }

    private static bool TryGetChild(string path, out AssetDownloadRequest child)
    {
        child = null!;
        try
        {
            var known = AssetDownloader.Instance.GetRequest(path);
            child = known is { IsInProgress: true } ? known : RequestFactory.CreateRequest(path);
            return true;
        }
        catch (Exception e) when (e is InvalidOperationException or NotSupportedException)
        {
            Log.Warning(e.Message);
            return false;
        }
    }

    private void OnChildProgress(AssetDownloadRequest child) =>
        ShowProgress((_completedCount + child.Progress) / _queue.Count);

    internal override void OnRequestAborted()
    {
        if (ActiveRequest is { IsInProgress: true } child) AssetDownloader.Instance.AbortRequest(child);
        OnChildRequestSucceeded = OnFileStartDownload = null;
        base.OnRequestAborted();
    }
}
