using Kestry.Core;
using Kestry.Localization;
using Kestry.Patterns.Singleton;

namespace Kestry.Downloads;

[Flags]
public enum AssetDownloadState { NoState = 0, NotStarted = 2, Cached = 4, Queued = 8, Yielded = 16, Downloading = 32 }

/// <summary>
/// Downloads content files. A limited number of requests runs at the same time, the others wait in a queue.
/// </summary>
/// <remarks>
/// Pausing the app cancels all downloads. If a file was being updated, a new request continues where the cancelled one
/// stopped. The first download of a file starts again from the beginning.
/// </remarks>
[UnscaledTime]
public sealed class AssetDownloader : SingletonComponent<AssetDownloader>
{
    // Each value identifies the current download attempt.
    private readonly Dictionary<AssetDownloadRequest, object> _activeDownloadRequests = [];
    private readonly List<AssetDownloadRequest> _yieldedRequests = [], _pendingRequestQueue = [];
    private int _allocatedRequestSlots, _maxConcurrentRequests = -1;

    public int MaxConcurrentRequests => _maxConcurrentRequests;
    /// <summary>True while at least one request is running.</summary>
    /// <remarks>Requests that were started by another request are not taken into account.</remarks>
    public bool IsDownloading => _allocatedRequestSlots > 0;
    public bool IsYieldingRequests { get; private set; }
    public IReadOnlyCollection<AssetDownloadRequest> ActiveDownloadRequests => _activeDownloadRequests.Keys;

    private bool HasFreeSlot => _maxConcurrentRequests < 1 || _allocatedRequestSlots < _maxConcurrentRequests;

    /// <param name="maxConcurrentRequests">-1 for no limit.</param>
    public void SetMaxConcurrentRequests(int maxConcurrentRequests)
    {
        if (maxConcurrentRequests == 0)
        {
            const string message =
                "The value for maxConcurrentRequests MUST be bigger then 0 or -1 for unlimited requests.";
            throw new ArgumentException(message, nameof(maxConcurrentRequests));
        }
        _maxConcurrentRequests = maxConcurrentRequests;
        StartQueued();
    }

    // ---- Requests ----

    /// <summary>
    /// Starts or queues a request. If there is already one for the same file, the new one joins it, and ends with the
    /// same result.
    /// </summary>
    public void Download(AssetDownloadRequest request)
    {
        ArgumentNullException.ThrowIfNull(request);
        if (request is not BulkRequest && string.IsNullOrEmpty(request.RelativePath))
            throw new ArgumentNullException(nameof(request), "You can't start a request without defining it's FilePath.");
        if (request.IsDownloading) return;
        if (request is not BulkRequest && FindSameInProgress(request) is { } known)
        {
            if (!request.IsPending) known.Join(request);
            if (request.IsChild) RunWithoutSlot(known);
        }
        // The request was started again by one of its own event handlers. Run() restarts it when the current attempt
        // has ended.
        else if (_activeDownloadRequests.ContainsKey(request)) request.IsPending = true;
        else if (!request.IsPending) Begin(request);
        else if (request.IsChild) RunWithoutSlot(request);
    }

    private void Begin(AssetDownloadRequest request)
    {
        request.IsPending = true;
        if (IsYieldingRequests) _yieldedRequests.Add(request);
        else if (!request.IsChild && !HasFreeSlot) _pendingRequestQueue.Add(request);
        else StartTask(Run(request));
    }

    private IEnumerator Run(AssetDownloadRequest request)
    {
        bool holdsSlot = !request.IsChild;
        if (holdsSlot) _allocatedRequestSlots++;
        var attempt = new object();
        _activeDownloadRequests[request] = attempt;
        request.IsPending = false;
        var routine = request.Routine = StartTask(request.ProcessRequest());
        yield return routine;                                // the wait also ends if the routine is stopped

        // False if the request was cancelled during this attempt. It may even have been started again since then.
        bool isCurrentAttempt = _activeDownloadRequests.GetValueOrDefault(request) == attempt;
        if (isCurrentAttempt) _activeDownloadRequests.Remove(request);
        if (holdsSlot) _allocatedRequestSlots--;
        StartQueued();
        if (!isCurrentAttempt) yield break;
        if (request.IsDownloading) request.OnBroken();
        else if (request.IsPending)
        {
            request.IsPending = false;
            Download(request);                               // checks again for a request for the same file
        }
    }

    private void StartQueued()
    {
        while (_pendingRequestQueue.Count > 0 && HasFreeSlot)
        {
            var next = _pendingRequestQueue[0];
            _pendingRequestQueue.RemoveAt(0);
            Begin(next);
        }
    }

    /// <summary>
    /// Starts a queued request immediately, without a download slot of its own. Used if another request waits for this
    /// one: that other request already occupies a slot.
    /// </summary>
    private void RunWithoutSlot(AssetDownloadRequest request)
    {
        if (!request.IsPending) return;
        request.IsChild = true;
        if (_pendingRequestQueue.Remove(request)) StartTask(Run(request));
    }

    // ---- Holding requests back ----

    /// <summary>
    /// Holds back all requests that would start from now on, until <see cref="ResumeYieldedRequests"/> is called.
    /// Running downloads continue.
    /// </summary>
    public void YieldNewRequests() => IsYieldingRequests = true;

    public void ResumeYieldedRequests()
    {
        IsYieldingRequests = false;
        foreach (var request in TakeAll(_yieldedRequests)) Begin(request);
    }

    /// <summary>Removes all requests from the queue without raising their events. They can be started again.</summary>
    public void ClearRequestQueue()
    {
        foreach (var request in TakeAll(_pendingRequestQueue)) request.OnDropped();
    }

    public bool RemoveQueuedRequest(AssetDownloadRequest request)
    {
        if (!_pendingRequestQueue.Remove(request)) return false;
        request.OnDropped();
        return true;
    }

    // ---- Cancellation ----

    public void AbortRequest(AssetDownloadRequest request)
    {
        ArgumentNullException.ThrowIfNull(request);
        // Remove the request first: its event handlers may start it again.
        _activeDownloadRequests.Remove(request);
        _pendingRequestQueue.Remove(request);
        _yieldedRequests.Remove(request);
        if (request.IsInProgress) request.OnRequestAborted();
    }

    public void AbortAllRequests()
    {
        foreach (var request in TakeAll()) AbortRequest(request);
    }

    protected override void OnPaused(bool isPaused)
    {
        base.OnPaused(isPaused);
        if (isPaused) AbortAllRequests();
    }

    public override void Clear()
    {
        base.Clear();
        foreach (var request in TakeAll()) request.Dispose();
        _activeDownloadRequests.Clear();
    }

    /// <summary>Returns all requests, and removes those that are not running.</summary>
    private AssetDownloadRequest[] TakeAll() =>
        [.. _activeDownloadRequests.Keys, .. TakeAll(_pendingRequestQueue), .. TakeAll(_yieldedRequests)];

    private static AssetDownloadRequest[] TakeAll(List<AssetDownloadRequest> requests)
    {
        AssetDownloadRequest[] all = [.. requests];
        requests.Clear();
        return all;
    }

    // ---- Known requests ----

    public AssetDownloadRequest? GetRequest(string relativeBundlePath) =>
        KnownFiles.FirstOrDefault(request => request.RelativePath == relativeBundlePath);

    public BulkRequest? GetBulkDownloadRequest(string tag) =>
        Known.OfType<BulkRequest>().FirstOrDefault(request => request.Tag == tag);

    /// <summary>
    /// Never returns "Queued" or "Cached": a request in the queue counts as "Downloading", and a finished one as
    /// "NotStarted".
    /// </summary>
    public AssetDownloadState GetRequestState(string assetPath) => GetRequest(assetPath) switch
    {
        null => AssetDownloadState.NotStarted,
        var request when _yieldedRequests.Contains(request) => AssetDownloadState.Yielded,
        _ => AssetDownloadState.Downloading
    };

    private IEnumerable<AssetDownloadRequest> Known =>
        _activeDownloadRequests.Keys.Concat(_pendingRequestQueue).Concat(_yieldedRequests);

    private IEnumerable<AssetDownloadRequest> KnownFiles => Known.Where(static request => request is not BulkRequest);

    /// <summary>Finds another request for the same file. Ignores requests that have just ended.</summary>
    private AssetDownloadRequest? FindSameInProgress(AssetDownloadRequest request) =>
        KnownFiles.FirstOrDefault(other =>
            other != request && other.IsInProgress && other.RelativePath == request.RelativePath);

    // ---- Server queries ----

    /// <summary>
    /// The callback receives the file's entity tag, or an empty string if the server does not respond.
    /// </summary>
    public TaskHandle RequestServerHash(AssetDownloadRequest request, Action<string> callback) =>
        StartTask(request.RequestServerHashAsync(callback));

    /// <summary>The callback receives true if the server responds and has the file.</summary>
    public TaskHandle ValidateServer(AssetDownloadRequest request, Action<bool> callback) =>
        StartTask(ValidateServerAsync(request, callback));

    public static IEnumerator ValidateServerAsync(AssetDownloadRequest request, Action<bool> callback) =>
        request.Ask(response => callback(response is { Result: WebResult.Success }));

    /// <summary>
    /// The callback receives true if the file is missing on this device, if it differs from the one on the server, or
    /// if the server does not respond.
    /// </summary>
    public TaskHandle ValidateUpToDate(AssetDownloadRequest request, Action<bool> callback) =>
        StartTask(request.ValidateUpToDateAsync(callback));

    /// <inheritdoc cref="ErrorMessages.GetDownloadFailureErrorMessage"/>
    public static string GetDownloadFailureErrorMessage(FailReason failReason) =>
        ErrorMessages.GetDownloadFailureErrorMessage(failReason);

    // ---- Files ----

    public static bool FileExists(string filePath) => Files.Exists(filePath);
    public static void DeleteBundle(string bundleName) =>
        Files.PersistentAssets.Delete(AssetLocator.GetBundlePath(bundleName));

    /// <summary>Adds the player's language to the name of a bundle: "hats.unity3d" becomes "hats_fr.unity3d".</summary>
    public static string GetLocalizedBundleName(string bundleName)
    {
        var locale = CoreServices.Get<ILocalizationService>()?.Locale;
        return locale is null ? bundleName : GetLocalizedBundleName(bundleName, locale.ID);
    }

    public static string GetLocalizedBundleName(string bundleName, string locale)
    {
        var extension = Path.GetExtension(bundleName);
        var suffix = "_" + locale.ToLowerInvariant();
        if (extension.Length == 0) return bundleName + suffix;
        return bundleName.Replace(extension, suffix, StringComparison.Ordinal) + extension;
    }
}
