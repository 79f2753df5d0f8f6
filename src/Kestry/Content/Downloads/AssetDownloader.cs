using Kestry.Core;
using Kestry.Localization;
using Kestry.Patterns.Singleton;

namespace Kestry.Downloads;

[Flags]
public enum AssetDownloadState { NoState = 0, NotStarted = 2, Cached = 4, Queued = 8, Yielded = 16, Downloading = 32 }

/// <summary>
/// Brings files of the content from the server. All requests pass through here: it says how many run at a time, lets the others wait in their order,
/// and joins those for the same file. A pause of the program ends all; who still wants a file then asks again, and it goes on where it was broken off.
/// </summary>
[UnscaledTime]
public sealed class AssetDownloader : SingletonComponent<AssetDownloader>
{
    private readonly Dictionary<AssetDownloadRequest, object> _activeDownloadRequests = [];    // each with the run that it is in
    private readonly List<AssetDownloadRequest> _yieldedRequests = [], _pendingRequestQueue = [];
    private int _allocatedRequestSlots, _maxConcurrentRequests = -1;

    public int MaxConcurrentRequests => _maxConcurrentRequests;
    /// <summary>Those that others have begun on their own behalf do not count.</summary>
    public bool IsDownloading => _allocatedRequestSlots > 0;
    public bool IsYieldingRequests { get; private set; }
    public IReadOnlyCollection<AssetDownloadRequest> ActiveDownloadRequests => _activeDownloadRequests.Keys;

    private bool HasFreeSlot => _maxConcurrentRequests < 1 || _allocatedRequestSlots < _maxConcurrentRequests;

    /// <param name="maxConcurrentRequests">-1 for as many as there are.</param>
    public void SetMaxConcurrentRequests(int maxConcurrentRequests)
    {
        if (maxConcurrentRequests == 0)
            throw new ArgumentException("The value for maxConcurrentRequests MUST be bigger then 0 or -1 for unlimited requests.", nameof(maxConcurrentRequests));
        _maxConcurrentRequests = maxConcurrentRequests;
        StartQueued();
    }

    // ---- The way of a request ----

    /// <summary>Of two requests for the same file the later one joins the earlier one, and ends as that does.</summary>
    public void Download(AssetDownloadRequest request)
    {
        ArgumentNullException.ThrowIfNull(request);
        if (request is not BulkRequest && string.IsNullOrEmpty(request.RelativePath)) throw new ArgumentNullException(nameof(request), "You can't start a request without defining it's FilePath.");
        if (request.IsDownloading) return;
        // Not one that has just ended: a new try for the same file may run beside it already.
        if (request is not BulkRequest && Known.FirstOrDefault(other => other != request && other.IsInProgress && other is not BulkRequest && other.RelativePath == request.RelativePath) is { } known)
        {
            if (!request.IsPending) known.Join(request);
            if (request.IsChild) RunWithoutSlot(known);
        }
        else if (_activeDownloadRequests.ContainsKey(request)) request.IsPending = true;       // its listeners hear of a failure just now, and one wants another try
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
        var run = new object();
        _activeDownloadRequests[request] = run;
        request.IsPending = false;
        var routine = request.Routine = StartTask(request.ProcessRequest());
        yield return routine;                                // it also ends when somebody stops it

        bool isStillIts = _activeDownloadRequests.GetValueOrDefault(request) == run;            // or it was stopped, and perhaps begun anew
        if (isStillIts) _activeDownloadRequests.Remove(request);
        if (holdsSlot) _allocatedRequestSlots--;
        StartQueued();
        if (!isStillIts) yield break;
        if (request.IsDownloading) request.OnBroken();
        else if (request.IsPending)
        {
            request.IsPending = false;
            Download(request);                               // somebody else may have been quicker to try again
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

    /// <summary>Somebody who holds a slot waits for it, so it must not wait for one.</summary>
    private void RunWithoutSlot(AssetDownloadRequest request)
    {
        if (!request.IsPending) return;
        request.IsChild = true;
        if (_pendingRequestQueue.Remove(request)) StartTask(Run(request));
    }

    // ---- Holding back ----

    public void YieldNewRequests() => IsYieldingRequests = true;

    public void ResumeYieldedRequests()
    {
        IsYieldingRequests = false;
        foreach (var request in TakeAll(_yieldedRequests)) Begin(request);
    }

    /// <summary>Nobody is told; who was in it can be started again.</summary>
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

    // ---- Ending early ----

    public void AbortRequest(AssetDownloadRequest request)
    {
        ArgumentNullException.ThrowIfNull(request);
        // First, since those who hear of it may start it again.
        _activeDownloadRequests.Remove(request);
        _pendingRequestQueue.Remove(request);
        _yieldedRequests.Remove(request);
        if (request.IsInProgress) request.OnRequestAborted();
    }

    public void AbortAllRequests()
    {
        foreach (var request in (AssetDownloadRequest[])[.. _activeDownloadRequests.Keys, .. TakeAll(_pendingRequestQueue), .. TakeAll(_yieldedRequests)]) AbortRequest(request);
    }

    protected override void OnPaused(bool isPaused)
    {
        base.OnPaused(isPaused);
        if (isPaused) AbortAllRequests();
    }

    public override void Clear()
    {
        base.Clear();
        foreach (var request in (AssetDownloadRequest[])[.. _activeDownloadRequests.Keys, .. TakeAll(_pendingRequestQueue), .. TakeAll(_yieldedRequests)]) request.Dispose();
        _activeDownloadRequests.Clear();
    }

    private static AssetDownloadRequest[] TakeAll(List<AssetDownloadRequest> requests)
    {
        AssetDownloadRequest[] all = [.. requests];
        requests.Clear();
        return all;
    }

    // ---- Who is here ----

    public AssetDownloadRequest? GetRequest(string relativeBundlePath) => Known.FirstOrDefault(request => request is not BulkRequest && request.RelativePath == relativeBundlePath);
    public BulkRequest? GetBulkDownloadRequest(string tag) => Known.OfType<BulkRequest>().FirstOrDefault(request => request.Tag == tag);

    public AssetDownloadState GetRequestState(string assetPath) => GetRequest(assetPath) switch
    {
        null => AssetDownloadState.NotStarted,
        var request when _yieldedRequests.Contains(request) => AssetDownloadState.Yielded,
        _ => AssetDownloadState.Downloading
    };

    private IEnumerable<AssetDownloadRequest> Known => _activeDownloadRequests.Keys.Concat(_pendingRequestQueue).Concat(_yieldedRequests);

    // ---- Questions to the server ----

    /// <summary>Its entity tag; empty when nobody answers.</summary>
    public TaskHandle RequestServerHash(AssetDownloadRequest request, Action<string> callback) => StartTask(request.RequestServerHashAsync(callback));

    /// <summary>Whether it answers, and knows the file.</summary>
    public TaskHandle ValidateServer(AssetDownloadRequest request, Action<bool> callback) => StartTask(ValidateServerAsync(request, callback));
    public static IEnumerator ValidateServerAsync(AssetDownloadRequest request, Action<bool> callback) => request.Ask(answer => callback(answer is { Result: WebResult.Success }));

    /// <summary>True: this device has none, or another one.</summary>
    public TaskHandle ValidateUpToDate(AssetDownloadRequest request, Action<bool> callback) => StartTask(request.ValidateUpToDateAsync(callback));

    /// <inheritdoc cref="ErrorMessages.GetDownloadFailureErrorMessage"/>
    public static string GetDownloadFailureErrorMessage(FailReason failReason) => ErrorMessages.GetDownloadFailureErrorMessage(failReason);

    // ---- Files ----

    public static bool FileExists(string filePath) => Files.Exists(filePath);
    public static void DeleteBundle(string bundleName) => Files.PersistentAssets.Delete(AssetLocator.GetBundlePath(bundleName));

    /// <summary>What a bundle is called that speaks the player's language.</summary>
    public static string GetLocalizedBundleName(string bundleName) =>
        CoreServices.Get<ILocalizationService>()?.Locale is { } locale ? GetLocalizedBundleName(bundleName, locale.ID) : bundleName;

    public static string GetLocalizedBundleName(string bundleName, string locale)
    {
        var (extension, ending) = (Path.GetExtension(bundleName), "_" + locale.ToLowerInvariant());
        return extension.Length == 0 ? bundleName + ending : bundleName.Replace(extension, ending, StringComparison.Ordinal) + extension;
    }
}
