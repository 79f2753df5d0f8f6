using System.Globalization;
using Kestry.Core;
using Kestry.Debugging;
using Kestry.Hardware;
using Kestry.Types.Coroutines;

namespace Kestry.Downloads;

public enum FailReason
{
    None = 0,
    Cancelled = 1,
    CannotConnectToInternet = 2,
    DiskFull = 3,
    InvalidResponse = 4,
    InvalidRequest = 5,
    /// <summary>A <see cref="ManifestRequest"/> received no valid manifest entry for its content file.</summary>
    ManifestOfflineRequiresDownload = 6,
    TimeOut = 7
}

/// <summary>Downloads a content file, unless its current version is already on the device.</summary>
/// <remarks>
/// An old file is only replaced by a complete and verified one. At the end of each attempt, all event handlers are
/// removed.
/// </remarks>
[Known]
public abstract class AssetDownloadRequest(string relativePath) : IAssetRequest, IWait, IDisposable
{
    private sealed class EventHandlers
    {
        public Action<AssetDownloadRequest>? Completed, Failed, ProgressUpdated, Succeeded;
    }

    private const double PoorConnectivityThresholdKbps = 5;
    /// <summary>Maximum length of a file in bytes if the server does not send its length.</summary>
    /// <remarks>Five times the size of the largest content file.</remarks>
    private const long DefaultMaxLength = 100 << 20;
    private const long MaxManifestLength = 8 << 20;
    private const long SpaceForSaveData = 10_000_000;

    private readonly List<AssetDownloadRequest> _joined = [];
    private EventHandlers _handlers = new();
    private string _serverHash = "";

    /// <summary>The path below the content folder, on the device and on the server.</summary>
    /// <remarks>Must not change while the request is running.</remarks>
    public virtual string RelativePath { get; set; } = relativePath;
    public string RemoteUri => GetRemoteUri();
    public string PersistentUri => GetPersistentUri();

    /// <summary>Empty if no content server is configured.</summary>
    public virtual string GetRemoteUri() => AssetLocator.GetRemoteUri(RelativePath);
    /// <summary>The path of the downloaded copy.</summary>
    public virtual string GetPersistentUri() => Files.PersistentAssets.RelativeToAbsolutePath(RelativePath);
    /// <summary>The path of the requested file if it was installed with the app.</summary>
    public virtual string GetStreamingUri() => Files.StreamingAssets.RelativeToAbsolutePath(RelativePath);

    /// <summary>Creates a request whose type depends on the file's extension.</summary>
    public static AssetDownloadRequest CreateRequest(string relativePath) => RequestFactory.CreateRequest(relativePath);

    /// <summary>Creates another request of the same type, without event handlers.</summary>
    public AssetDownloadRequest Clone() => Clone(RelativePath);
    /// <summary>Creates a request of the same type for another file. Copies nothing else from this request.</summary>
    public abstract AssetDownloadRequest Clone(string relativePath);

    // ---- State ----

    public bool HasStarted { get; private set; }
    public bool IsDownloading { get; private set; }
    public bool IsCancelled { get; private set; }
    /// <summary>Reset to "None" when the request is started again.</summary>
    public FailReason FailReason { get; private set; }
    public bool Failed => FailReason != FailReason.None;
    public bool IsComplete => HasStarted && !IsDownloading && !Failed;
    /// <summary>This request if it has failed, otherwise null.</summary>
    public virtual AssetDownloadRequest? GetFailingRequest() => Failed ? this : null;
    /// <summary>From 0 to 1.</summary>
    public float Progress { get; private set; }
    /// <summary>
    /// The download fails if there is no progress for this many seconds, or if the connection has been very slow for
    /// this many seconds in total.
    /// </summary>
    public float TimeoutDuration { get; set; } = 120;

    /// <summary>True if another request has started this one.</summary>
    /// <remarks>
    /// Only the other request then counts towards the limit of simultaneous downloads. Has to be set before the start.
    /// Otherwise, both could wait for each other forever: this one for a free slot, the other one for this file.
    /// </remarks>
    public bool IsChild { get; set; }
    internal TaskHandle? Routine { get; set; }
    /// <summary>True if the downloader has accepted the request, but not started it yet.</summary>
    internal bool IsPending { get; set; }
    internal bool IsInProgress => IsPending || IsDownloading;

    /// <summary>True while coroutines have to wait for this request.</summary>
    /// <remarks>A cancelled request keeps them waiting, too, because it may be started again.</remarks>
    public bool KeepsWaiting => IsPending || !HasStarted || IsDownloading;

    /// <summary>Raised at the end of each attempt, after <see cref="OnSucceeded"/> or <see cref="OnFailed"/>.</summary>
    public event Action<AssetDownloadRequest> OnCompleted
    {
        add => _handlers.Completed += value;
        remove => _handlers.Completed -= value;
    }

    public event Action<AssetDownloadRequest> OnFailed
    {
        add => _handlers.Failed += value;
        remove => _handlers.Failed -= value;
    }

    /// <summary>Raised when data has arrived.</summary>
    /// <remarks>If the request downloads a single file, <see cref="Progress"/> is updated after this event.</remarks>
    public event Action<AssetDownloadRequest> OnProgressUpdated
    {
        add => _handlers.ProgressUpdated += value;
        remove => _handlers.ProgressUpdated -= value;
    }

    public event Action<AssetDownloadRequest> OnSucceeded
    {
        add => _handlers.Succeeded += value;
        remove => _handlers.Succeeded -= value;
    }

    public override string ToString() => $"{GetType().Name}, IsChild:{IsChild} Current: {RelativePath}";

    // ---- Start ----

    /// <summary>Starts the download. Does nothing if it is already running or has succeeded.</summary>
    public AssetDownloadRequest StartDownload()
    {
        if ((!HasStarted || Failed) && !IsDownloading) AssetDownloader.Instance.Download(this);
        return this;
    }

    /// <summary>Does not load anything, despite its name.</summary>
    /// <remarks>Only throws an exception if the request has not started or is still running.</remarks>
    public void LoadAll()
    {
        if (IsDownloading)
            throw new InvalidOperationException(
                "The bundle requests have not completed downloading so we are unable to load all");
        if (!HasStarted)
            throw new InvalidOperationException(
                "The bundle requests have not started so there is no bundles to load");
    }

    internal IEnumerator ProcessRequest()
    {
        HasStarted = true;
        IsDownloading = true;
        IsCancelled = false;
        FailReason = FailReason.None;
        Progress = 0;
        return Send();
    }

    /// <summary>Performs the download.</summary>
    /// <remarks>Overrides have to call <see cref="OnSuccess"/> or <see cref="OnFail"/> at the end.</remarks>
    protected virtual IEnumerator Send()
    {
        var reason = FailReason.None;
        yield return Fetch(result => reason = result);
        if (reason == FailReason.None) OnSuccess();
        else OnFail(reason);
    }

    // ---- End ----

    protected virtual void OnSuccess() => End(FailReason.None);

    protected virtual void OnFail(FailReason reason)
    {
        // Don't log the failure of a BulkRequest, which has no path: the failure of each of its files has already been
        // logged.
        if (RelativePath.Length > 0 && reason != FailReason.Cancelled) LogFailure(reason);
        End(reason);
    }

    private void LogFailure(FailReason reason)
    {
        if (AssetLocator.RemoteHost is { Length: > 0 } host)
            Log.WarnOnce($"\"{RelativePath}\" could not be downloaded from \"{host}\": {reason}");
        else
            Log.WarnOnce($"\"{RelativePath}\" can't be downloaded: no content server is configured");
    }

    /// <summary>Cancels the request. Returns whether it was running.</summary>
    public bool AbortRequest(AssetDownloader owner)
    {
        ArgumentNullException.ThrowIfNull(owner);
        bool wasDownloading = IsDownloading;
        owner.AbortRequest(this);
        return wasDownloading;
    }

    internal virtual void OnRequestAborted()
    {
        Routine?.Stop();
        Routine = null;
        HasStarted = false;
        IsCancelled = true;
        OnFail(FailReason.Cancelled);
    }

    /// <summary>Called when an exception, which has been logged, has stopped the coroutine of this request.</summary>
    internal void OnBroken() => OnFail(FailReason.InvalidResponse);

    protected void End(FailReason reason)
    {
        IsPending = false;
        IsDownloading = false;
        FailReason = reason;
        if (reason == FailReason.None) Progress = 1;
        foreach (var other in _joined)
            if (other.IsPending) other.CopyResult(this);
        _joined.Clear();
        var handlers = _handlers;
        _handlers = new();
        Guard.Raise(reason == FailReason.None ? handlers.Succeeded : handlers.Failed, this);
        Guard.Raise(handlers.Completed, this);
    }

    private protected virtual void CopyResult(AssetDownloadRequest other)
    {
        IsPending = false;
        IsDownloading = false;
        HasStarted = other.HasStarted;
        IsCancelled = other.IsCancelled;
        FailReason = other.FailReason;
        Progress = other.Progress;
    }

    /// <summary>Sets <see cref="Progress"/> and raises <see cref="OnProgressUpdated"/>.</summary>
    protected void ShowProgress(float progress)
    {
        Progress = progress;
        Guard.Raise(_handlers.ProgressUpdated, this);
    }

    /// <summary>Attaches another request for the same file, so that the file is only downloaded once.</summary>
    /// <remarks>
    /// When the download ends, <paramref name="other"/> receives the same result, and its event handlers are called,
    /// too.
    /// </remarks>
    internal void Join(AssetDownloadRequest other)
    {
        CombineCallbacks(this, other);
        other.Dispose();
        other.IsPending = true;
        _joined.AddRange([other, .. other._joined]);
        other._joined.Clear();
    }

    /// <summary>Called when the request was removed from the downloader's queue.</summary>
    /// <remarks>Raises no events, and the request can be started again.</remarks>
    internal void OnDropped()
    {
        IsPending = false;
        foreach (var other in _joined) other.IsPending = false;
        _joined.Clear();
    }

    public static void CombineCallbacks(AssetDownloadRequest combineInto, AssetDownloadRequest combineFrom)
    {
        if (combineInto is null)
            throw new ArgumentNullException(
                nameof(combineInto),
                "You can't combine Asset Download Request delegates if combineInto target is null");
        if (combineFrom is null)
            throw new ArgumentNullException(
                nameof(combineFrom),
                "You can't combine Asset Download Request delegates if combineFrom target is null");
        EventHandlers into = combineInto._handlers, from = combineFrom._handlers;
        into.Failed += from.Failed;
        into.Succeeded += from.Succeeded;
        into.Completed += from.Completed;
        into.ProgressUpdated += from.ProgressUpdated;
    }

    /// <summary>Removes all event handlers. The request can still be used.</summary>
    public virtual void Dispose()
    {
        _handlers = new();
        GC.SuppressFinalize(this);
    }

    // ---- Server queries ----

    /// <summary>
    /// Requests the headers of the file. The callback receives the finished request, the unfinished request after a
    /// timeout, or null if there is no server.
    /// </summary>
    internal IEnumerator Ask(Action<WebRequest?> completed)
    {
        if (!Uri.TryCreate(RemoteUri, UriKind.Absolute, out var address))
        {
            completed(null);
            yield break;
        }
        using var request = Prepare(WebRequest.Head(address));
        request.Send();
        double end = Clock.UnscaledTime + TimeoutDuration;
        while (!request.IsDone && Clock.UnscaledTime < end) yield return null;
        completed(request);
    }

    /// <summary>Requests the headers of the file. The callback is only called if the server has the file.</summary>
    public IEnumerator RequestHeaders(Action<IReadOnlyDictionary<string, string>> callback) => Ask(response =>
    {
        if (response is { Status: 200 }) callback(response.ResponseHeaders);
    });

    /// <summary>The callback receives the value of the header.</summary>
    /// <remarks>It is empty if the server does not respond, or does not send this header.</remarks>
    public IEnumerator RequestHeader(RequestHeader header, Action<string> callback) =>
        RequestHeader(RequestHeaderHelper.EnumToString(header), callback);

    public IEnumerator RequestHeader(string header, Action<string> callback)
    {
        var value = "";
        yield return RequestHeaders(all => value = all.GetValueOrDefault(header, ""));
        callback(value);
    }

    public IEnumerator RequestContentLength(Action<bool, long> callback) =>
        RequestHeader(Downloads.RequestHeader.ContentLength, text =>
        {
            bool isKnown = long.TryParse(text, CultureInfo.InvariantCulture, out long length);
            callback(isKnown, length);
        });

    /// <summary>The callback receives the file's hash, which the server sends as its entity tag.</summary>
    public TaskHandle RequestServerHash(Action<string> callback) =>
        AssetDownloader.Instance.RequestServerHash(this, callback);

    public IEnumerator RequestServerHashAsync(Action<string> callback) =>
        RequestHeader(Downloads.RequestHeader.ETag, tag => callback(tag.Trim('"')));

    /// <summary>
    /// The callback receives true if the file is missing on this device, if it differs from the one on the server, or
    /// if the server does not respond.
    /// </summary>
    public TaskHandle ValidateUpToDate(Action<bool> callback) =>
        AssetDownloader.Instance.ValidateUpToDate(this, callback);

    public IEnumerator ValidateUpToDateAsync(Action<bool> callback)
    {
        string local = "", server = "";
        if (Files.GetLocalPath(RelativePath) is { Length: > 0 } file)
        {
            yield return HashOf(file, hash => local = hash);
            yield return RequestServerHashAsync(hash => server = hash);
        }
        callback(local.Length == 0 || local != server);
    }

    private static WebRequest Prepare(WebRequest request)
    {
        request.DisablesCompression = true;
        request.IdleTimeout = float.PositiveInfinity;       // TimeoutDuration applies instead
        foreach (var (name, value) in new AssetDownloadRequestHeaders().GetHeaders()) request.SetHeader(name, value);
        return request;
    }

    // ---- Download ----

    /// <summary>True if the copy on this device is known to be outdated.</summary>
    /// <remarks>It is then downloaded again even if the server's manifest does not list the file.</remarks>
    internal bool IsKnownOutdated { get; set; }

    private protected IEnumerator Fetch(Action<FailReason> completed)
    {
        if (!AssetDirectory.IsContent(RelativePath))
        {
            completed(FailReason.InvalidRequest);
            yield break;
        }
        long maxLength = DefaultMaxLength;
        string tag = "";
        bool hasTimedOut = false;
        yield return Ask(response =>
        {
            hasTimedOut = response is { IsDone: false };
            if (response is not { Status: 200 }) return;
            tag = response.ResponseHeaders.GetValueOrDefault("ETag", "").Trim('"');
            string? length = response.ResponseHeaders.GetValueOrDefault("Content-Length");
            // Some servers don't know the length before they send the file, and report 0.
            if (long.TryParse(length, CultureInfo.InvariantCulture, out long value) && value > 0) maxLength = value;
        });

        bool isManifest = RelativePath == AssetDirectory.ManifestName;
        if (!isManifest) yield return ManifestManager.WaitForInitialization;
        _serverHash = isManifest ? tag : ManifestManager.ServerManifest?.GetHash(RelativePath) ?? "";
        bool isUpToDate = false;
        yield return CompareToServerHash(isEqual => isUpToDate = isEqual);
        // If the app was killed right after an earlier download, the file may be missing in the local manifest. So add
        // it now.
        if (isUpToDate) Record();
        else if (RemoteUri.Length == 0) completed(FailReason.InvalidRequest);
        else if (hasTimedOut) completed(FailReason.TimeOut);
        else if (maxLength >= GetFreeSpace()) completed(FailReason.DiskFull);
        else if (isManifest) yield return Download("", Math.Min(maxLength, MaxManifestLength), completed);
        else yield return Download(_serverHash, maxLength, completed);
    }

    private static long GetFreeSpace()
    {
        var storage = CoreServices.Get<IHardwareService>()?.GetDevice<IStorage>(0);
        return storage?.AvailableFreeSpace - SpaceForSaveData ?? long.MaxValue;
    }

    /// <summary>Passes true to the callback if the local file is up to date.</summary>
    private IEnumerator CompareToServerHash(Action<bool> compared)
    {
        var file = Files.GetLocalPath(RelativePath);
        if (file.Length == 0) yield break;
        // Files that were installed with the app are always up to date.
        if (Files.StreamingAssets.Exists(RelativePath)) compared(true);
        else if (_serverHash.Length == 0) compared(!IsKnownOutdated); // the server's manifest does not list the file
        else yield return HashOf(file, hash => compared(hash == _serverHash));
    }

    /// <param name="hash">
    /// The expected hash. If it is empty, the hash in the response is used. If the response contains none, only the
    /// length is checked.
    /// </param>
    /// <param name="maxLength">
    /// In bytes. The length that the server has reported for the file, or a general limit if the length is unknown.
    /// </param>
    private IEnumerator Download(string hash, long maxLength, Action<FailReason> completed)
    {
        for (bool shouldRetry = true; shouldRetry;)
        {
            var handler = new AssetDownloadHandler(Files.PersistentAssets.Path, RelativePath, maxLength);
            var reason = FailReason.None;
            yield return Transfer(handler, failed => reason = failed);
            if (reason != FailReason.None)
            {
                // Without the partial file, there is more space for save data.
                if (reason == FailReason.DiskFull || handler.IsTooLong) handler.Discard();
                completed(reason);
                yield break;
            }
            string actualHash = "";
            yield return HashOf(handler.WorkingPath, value => actualHash = value, flushesFirst: true);
            if (IsValid(handler, hash, actualHash))
            {
                if (!TryMove(handler)) completed(FailReason.InvalidResponse);
                yield break;
            }
            handler.Discard();
            // The first part of a resumed download may belong to another version of the file. In this case, download
            // the whole file again.
            shouldRetry = handler.HasResumed;
        }
        completed(FailReason.InvalidResponse);
    }

    /// <param name="actualHash">Empty if the file can't be read.</param>
    private bool IsValid(AssetDownloadHandler handler, string expectedHash, string actualHash)
    {
        if (actualHash.Length == 0) return false;
        if (expectedHash.Length > 0) return actualHash == expectedHash;
        bool isIntact = handler.Hash.Length > 0 ? actualHash == handler.Hash : handler.IsWhole;
        return isIntact && HasExpectedStart(handler.WorkingPath);
    }

    /// <summary>False if the server has sent a web page in place of the file.</summary>
    /// <remarks>
    /// Some servers do so if a file is missing, and report status 200. Without a valid manifest, no other file could be
    /// verified. Images are checked when they are loaded. Files with a hash in the manifest don't need this check, and
    /// an encrypted video could fail it.
    /// </remarks>
    private bool HasExpectedStart(string file)
    {
        using var stream = File.OpenRead(file);
        int first = stream.ReadByte();
        while (char.IsWhiteSpace((char)first)) first = stream.ReadByte();
        if (RelativePath == AssetDirectory.ManifestName) return first == '{';
        return first != '<' || Path.GetExtension(RelativePath) is not (".mp3" or ".mp4");
    }

    private IEnumerator Transfer(AssetDownloadHandler handler, Action<FailReason> failed)
    {
        using var request = Prepare(WebRequest.Get(new Uri(RemoteUri)));
        request.Handler = handler;
        if (handler.PopulateRequestHeader(request))
            Tracewell.Log(nameof(AssetDownloader), "Resuming Request: " + RelativePath);
        request.Send();

        var routine = Routine;
        ulong received = 0;
        double lastProgress = Clock.UnscaledTime;
        double poorSeconds = 0;
        while (!request.IsDone)
        {
            if (!Utilities.Reachability.IsInternetReachable)
            {
                failed(FailReason.CannotConnectToInternet);
                yield break;
            }
            if (request.Status > 0 && !handler.IsExpected) break;
            yield return null;
            yield return new WaitIfPaused(waitForEndOfFrame: true);

            if (handler.EstimatedSpeed < PoorConnectivityThresholdKbps) poorSeconds += Clock.Delta;
            if (request.Downloaded > received)
            {
                received = request.Downloaded;
                lastProgress = Clock.UnscaledTime;
            }
            if (Clock.UnscaledTime - lastProgress > TimeoutDuration || poorSeconds > TimeoutDuration)
            {
                failed(FailReason.TimeOut);
                yield break;
            }
            if (request.Progress <= Progress) continue;
            Guard.Raise(_handlers.ProgressUpdated, this);
            if (Routine != routine) yield break;             // cancelled by an event handler
            Progress = request.Progress;
        }
        bool isBroken = request.Result is WebResult.ConnectionError or WebResult.DataError;
        if (handler.CouldNotWrite)
            failed(FailReason.DiskFull);
        else if (!request.IsDone || !handler.IsExpected || isBroken)
            failed(Utilities.Reachability.IsInternetReachable
                ? FailReason.InvalidResponse
                : FailReason.CannotConnectToInternet);
    }

    private bool TryMove(AssetDownloadHandler handler)
    {
        try
        {
            OnDownloadHandlerMoveAsset(handler.WorkingPath, handler.CompletedPath);
            handler.Discard();
            return true;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Warning($"{RelativePath} was downloaded, but can't be moved to its folder: {e.Message}");
            return false;
        }
    }

    protected virtual void OnDownloadHandlerMoveAsset(string source, string destination)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(destination)!);
        File.Move(source, destination, overwrite: true);
        Record();
    }

    /// <summary>Adds the file to the local manifest.</summary>
    /// <remarks>The files in this manifest are downloaded again when they have changed on the server.</remarks>
    private protected void Record()
    {
        if (ManifestManager.LocalManifest is not { } local) return;
        if (ManifestManager.ServerManifest?[RelativePath] is not { } served) return;
        if (!Files.PersistentAssets.Exists(RelativePath)) return;
        bool isRecorded = local[RelativePath] is { Exists: true, Downloading: false } known && known.IsSame(served);
        if (!isRecorded) local.Update(RelativePath, new LocalManifestData(served), saveImmediate: true);
    }

    /// <summary>Calculates the hash on another thread, since the file may be large.</summary>
    /// <param name="completed">Receives an empty string if the file can't be read.</param>
    /// <param name="flushesFirst">If true, makes sure that the whole file has been written to the disk.</param>
    private static IEnumerator HashOf(string file, Action<string> completed, bool flushesFirst = false)
    {
        string? hash = null;
        FrameLoop.Work(() =>
        {
            if (flushesFirst && File.Exists(file)) Flush(file);
            return CryptographyHelper.Md5(file);
        }, value => hash = value, e =>
        {
            Log.Warning($"{file} cannot be read: {e.Message}");
            hash = "";
        });
        while (hash is null) yield return null;
        completed(hash);
    }

    private static void Flush(string file)
    {
        const FileShare sharing = FileShare.ReadWrite | FileShare.Delete;
        using var stream = new FileStream(file, FileMode.Open, FileAccess.ReadWrite, sharing);
        stream.Flush(flushToDisk: true);
    }
}

/// <summary>A request whose file can be loaded as an object of type <typeparamref name="T"/>.</summary>
public abstract class AssetDownloadRequest<T>(string relativePath) : AssetDownloadRequest(relativePath)
{
    public abstract T? GetRequestContents();
}
