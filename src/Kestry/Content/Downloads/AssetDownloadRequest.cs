using System.Globalization;
using Kestry.Core;
using Kestry.Debugging;
using Kestry.Hardware;
using Kestry.Types.Coroutines;

namespace Kestry.Downloads;

public enum FailReason { None = 0, Cancelled = 1, CannotConnectToInternet = 2, DiskFull = 3, InvalidResponse = 4, InvalidRequest = 5, ManifestOfflineRequiresDownload = 6, TimeOut = 7 }

/// <summary>
/// Brings one file of the content to this device, unless the right one is here. Only a whole and checked file takes the place of an old one. Each run
/// ends once, well or not, and then lets its listeners go: who subscribes from then on waits for another try. A task can wait for it.
/// </summary>
[Known]
public abstract class AssetDownloadRequest(string relativePath) : IAssetRequest, IWait, IDisposable
{
    private sealed class Listeners
    {
        public Action<AssetDownloadRequest>? Completed, Failed, ProgressUpdated, Succeeded;
    }

    private const double PoorConnectivityThresholdKbps = 5;
    /// <summary>Five times the largest file there is, for a server that does not tell.</summary>
    private const long LongestUntold = 100 << 20;
    private const long LongestManifest = 8 << 20;
    private const long RoomForSavedGames = 10_000_000;

    private readonly List<AssetDownloadRequest> _joined = [];
    private Listeners _listeners = new();
    private string _serverHash = "";

    /// <summary>Below the content's folder, here and on the server. It may change between two runs only.</summary>
    public virtual string RelativePath { get; set; } = relativePath;
    public string RemoteUri => GetRemoteUri();
    public string PersistentUri => GetPersistentUri();

    /// <summary>Where it is on the server, where a downloaded copy lies, and where one that came with the program would.</summary>
    public virtual string GetRemoteUri() => AssetLocator.GetRemoteUri(RelativePath);
    public virtual string GetPersistentUri() => Files.PersistentAssets.RelativeToAbsolutePath(RelativePath);
    public virtual string GetStreamingUri() => Files.StreamingAssets.RelativeToAbsolutePath(RelativePath);

    /// <summary>Of the kind that fits to the file.</summary>
    public static AssetDownloadRequest CreateRequest(string relativePath) => RequestFactory.CreateRequest(relativePath);

    /// <summary>A new one of the same kind, which nobody listens to yet.</summary>
    public AssetDownloadRequest Clone() => Clone(RelativePath);
    public abstract AssetDownloadRequest Clone(string relativePath);

    // ---- What it is doing ----

    public bool HasStarted { get; private set; }
    public bool IsDownloading { get; private set; }
    public bool IsCancelled { get; private set; }
    /// <summary>Of the last run.</summary>
    public FailReason FailReason { get; private set; }
    public bool Failed => FailReason != FailReason.None;
    public bool IsComplete => HasStarted && !IsDownloading && !Failed;
    /// <summary>Itself, when it has failed.</summary>
    public virtual AssetDownloadRequest? GetFailingRequest() => Failed ? this : null;
    /// <summary>From 0 to 1.</summary>
    public float Progress { get; private set; }
    /// <summary>Seconds without any progress, or of very slow one, after which it fails.</summary>
    public float TimeoutDuration { get; set; } = 120;

    /// <summary>Somebody who was asked for more has begun it, and holds a slot for both.</summary>
    public bool IsChild { get; internal set; }
    internal TaskHandle? Routine { get; set; }
    /// <summary>The downloader has it, but does not run it yet.</summary>
    internal bool IsPending { get; set; }
    internal bool IsInProgress => IsPending || IsDownloading;

    /// <summary>Also after it was cancelled: it may be started again.</summary>
    public bool KeepsWaiting => IsPending || !HasStarted || IsDownloading;

    /// <summary>Last, and in any case.</summary>
    public event Action<AssetDownloadRequest> OnCompleted { add => _listeners.Completed += value; remove => _listeners.Completed -= value; }
    public event Action<AssetDownloadRequest> OnFailed { add => _listeners.Failed += value; remove => _listeners.Failed -= value; }
    /// <summary><see cref="Progress"/> is still what it was before.</summary>
    public event Action<AssetDownloadRequest> OnProgressUpdated { add => _listeners.ProgressUpdated += value; remove => _listeners.ProgressUpdated -= value; }
    public event Action<AssetDownloadRequest> OnSucceeded { add => _listeners.Succeeded += value; remove => _listeners.Succeeded -= value; }

    public override string ToString() => $"{GetType().Name}, IsChild:{IsChild} Current: {RelativePath}";

    // ---- Begin ----

    /// <summary>Again only after a failure.</summary>
    public AssetDownloadRequest StartDownload()
    {
        if ((!HasStarted || Failed) && !IsDownloading) AssetDownloader.Instance.Download(this);
        return this;
    }

    /// <summary>Loads nothing: it only makes sure that everything is here to be loaded.</summary>
    public void LoadAll()
    {
        if (IsDownloading) throw new InvalidOperationException("The bundle requests have not completed downloading so we are unable to load all");
        if (!HasStarted) throw new InvalidOperationException("The bundle requests have not started so there is no bundles to load");
    }

    internal IEnumerator ProcessRequest()
    {
        (HasStarted, IsDownloading, IsCancelled, FailReason, Progress) = (true, true, false, FailReason.None, 0);
        return Send();
    }

    /// <summary>Ends in <see cref="OnSuccess"/> or <see cref="OnFail"/>.</summary>
    protected virtual IEnumerator Send()
    {
        var reason = FailReason.None;
        yield return Fetch(ended => reason = ended);
        if (reason == FailReason.None) OnSuccess();
        else OnFail(reason);
    }

    // ---- End ----

    protected virtual void OnSuccess() => End(FailReason.None);

    protected virtual void OnFail(FailReason reason)
    {
        // Of many at once each file has told of itself.
        if (RelativePath.Length > 0 && reason != FailReason.Cancelled)
            Log.WarnOnce(AssetLocator.RemoteHost is { Length: > 0 } host ? $"\"{RelativePath}\" could not be downloaded from \"{host}\": {reason}" : $"there is no server to download \"{RelativePath}\" from");
        End(reason);
    }

    /// <summary>True when it was on its way.</summary>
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
        (HasStarted, IsCancelled) = (false, true);
        OnFail(FailReason.Cancelled);
    }

    /// <summary>An error in its steps has stopped it; the log tells which.</summary>
    internal void OnBroken() => OnFail(FailReason.InvalidResponse);

    protected void End(FailReason reason)
    {
        (IsPending, IsDownloading, FailReason) = (false, false, reason);
        if (reason == FailReason.None) Progress = 1;
        foreach (var other in _joined)
            if (other.IsPending) other.EndAs(this);
        _joined.Clear();
        var listeners = _listeners;
        _listeners = new();
        Guard.Raise(reason == FailReason.None ? listeners.Succeeded : listeners.Failed, this);
        Guard.Raise(listeners.Completed, this);
    }

    private protected virtual void EndAs(AssetDownloadRequest other) =>
        (IsPending, IsDownloading, HasStarted, IsCancelled, FailReason, Progress) = (false, false, other.HasStarted, other.IsCancelled, other.FailReason, other.Progress);

    private protected void ShowProgress(float progress)
    {
        Progress = progress;
        Guard.Raise(_listeners.ProgressUpdated, this);
    }

    /// <summary>Another one for the same file: whoever listens to it listens to this one, and it ends when this one does.</summary>
    internal void Join(AssetDownloadRequest other)
    {
        CombineCallbacks(this, other);
        other.Dispose();
        other.IsPending = true;
        _joined.AddRange([other, .. other._joined]);
        other._joined.Clear();
    }

    /// <summary>The downloader has forgotten it.</summary>
    internal void OnDropped()
    {
        IsPending = false;
        foreach (var other in _joined) other.IsPending = false;
        _joined.Clear();
    }

    public static void CombineCallbacks(AssetDownloadRequest combineInto, AssetDownloadRequest combineFrom)
    {
        if (combineInto is null) throw new ArgumentNullException(nameof(combineInto), "You can't combine Asset Download Request delegates if combineInto target is null");
        if (combineFrom is null) throw new ArgumentNullException(nameof(combineFrom), "You can't combine Asset Download Request delegates if combineFrom target is null");
        Listeners into = combineInto._listeners, from = combineFrom._listeners;
        into.Failed += from.Failed;
        into.Succeeded += from.Succeeded;
        into.Completed += from.Completed;
        into.ProgressUpdated += from.ProgressUpdated;
    }

    /// <summary>Lets all listeners go. It can still be used.</summary>
    public virtual void Dispose()
    {
        _listeners = new();
        GC.SuppressFinalize(this);
    }

    // ---- Questions to the server ----

    /// <summary>Asks about the file, not for it. Null where there is nobody to ask; one who is silent is given up in time.</summary>
    internal IEnumerator Ask(Action<WebRequest?> answered)
    {
        if (!Uri.TryCreate(RemoteUri, UriKind.Absolute, out var address))
        {
            answered(null);
            yield break;
        }
        using var question = Prepare(WebRequest.Head(address));
        question.Send();
        for (double end = Clock.UnscaledTime + TimeoutDuration; !question.IsDone && Clock.UnscaledTime < end;) yield return null;
        answered(question);
    }

    /// <summary>Not called unless there is an answer.</summary>
    public IEnumerator RequestHeaders(Action<IReadOnlyDictionary<string, string>> callback) => Ask(answer =>
    {
        if (answer is { Status: 200 }) callback(answer.ResponseHeaders);
    });

    /// <summary>Empty without an answer.</summary>
    public IEnumerator RequestHeader(RequestHeader header, Action<string> callback) => RequestHeader(RequestHeaderHelper.EnumToString(header), callback);

    public IEnumerator RequestHeader(string header, Action<string> callback)
    {
        var value = "";
        yield return RequestHeaders(all => value = all.GetValueOrDefault(header, ""));
        callback(value);
    }

    public IEnumerator RequestContentLength(Action<bool, long> callback) =>
        RequestHeader(Downloads.RequestHeader.ContentLength, text => callback(long.TryParse(text, CultureInfo.InvariantCulture, out long length), length));

    /// <summary>The server's tag of a file is its hash.</summary>
    public TaskHandle RequestServerHash(Action<string> callback) => AssetDownloader.Instance.RequestServerHash(this, callback);
    public IEnumerator RequestServerHashAsync(Action<string> callback) => RequestHeader(Downloads.RequestHeader.ETag, tag => callback(tag.Trim('"')));

    /// <summary>True: this device has none, or another one.</summary>
    public TaskHandle ValidateUpToDate(Action<bool> callback) => AssetDownloader.Instance.ValidateUpToDate(this, callback);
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
        request.HeaderTimeout = float.PositiveInfinity;     // this has a limit of its own
        foreach (var (name, value) in new AssetDownloadRequestHeaders().GetHeaders()) request.SetHeader(name, value);
        return request;
    }

    // ---- The way of a file ----

    /// <summary>The copy on this device is of an older version, also where the server's list does not tell.</summary>
    internal bool IsKnownOutdated { get; set; }

    private protected IEnumerator Fetch(Action<FailReason> ended)
    {
        if (!AssetDirectory.IsContent(RelativePath) || RemoteUri.Length == 0)
        {
            ended(FailReason.InvalidRequest);
            yield break;
        }
        var (length, tag, isSilent) = (LongestUntold, "", false);
        yield return Ask(answer =>
        {
            isSilent = answer is { IsDone: false };
            if (answer is not { Status: 200 }) return;
            if (long.TryParse(answer.ResponseHeaders.GetValueOrDefault("Content-Length"), CultureInfo.InvariantCulture, out long told)) length = told;
            tag = answer.ResponseHeaders.GetValueOrDefault("ETag", "").Trim('"');
        });

        bool isManifest = RelativePath == AssetDirectory.ManifestName;
        if (!isManifest) yield return ManifestManager.WaitForInitialization;
        _serverHash = isManifest ? tag : ManifestManager.ServerManifest?.GetHash(RelativePath) ?? "";
        bool isHere = false;
        yield return CompareToServerHash(isSame => isHere = isSame);
        if (isHere) Record();                                // it may have been moved here by a run that was ended before it could note that
        else if (isSilent) ended(FailReason.TimeOut);
        else if (length >= (CoreServices.Get<IHardwareService>()?.GetDevice<IStorage>(0)?.AvailableFreeSpace - RoomForSavedGames ?? long.MaxValue)) ended(FailReason.DiskFull);
        else yield return Download(isManifest ? "" : _serverHash, isManifest ? Math.Min(length, LongestManifest) : length, ended);
    }

    /// <summary>What came with the program is never replaced, nor what the server says nothing about.</summary>
    private IEnumerator CompareToServerHash(Action<bool> compared)
    {
        var file = Files.GetLocalPath(RelativePath);
        if (file.Length == 0) yield break;
        if (Files.StreamingAssets.Exists(RelativePath)) compared(true);
        else if (_serverHash.Length == 0) compared(!IsKnownOutdated);
        else yield return HashOf(file, hash => compared(hash == _serverHash));
    }

    /// <param name="hash">What the file must have. Empty: what the answer says of itself has to do.</param>
    /// <param name="longest">What the server told of its length, or what can be borne.</param>
    private IEnumerator Download(string hash, long longest, Action<FailReason> ended)
    {
        for (bool isPart = true; isPart;)
        {
            var handler = new AssetDownloadHandler(Files.PersistentAssets.Path, RelativePath, longest);
            var reason = FailReason.None;
            yield return Transfer(handler, failed => reason = failed);
            if (reason != FailReason.None)
            {
                if (reason == FailReason.DiskFull || handler.IsTooLong) handler.Discard();             // the saved game needs that room
                ended(reason);
                yield break;
            }
            var (wanted, found) = (hash.Length > 0 ? hash : handler.Hash, "");
            yield return HashOf(handler.WorkingPath, isOnDisk => found = isOnDisk, isFresh: true);
            if (found.Length > 0 && (wanted.Length == 0 ? handler.IsWhole : found == wanted))
            {
                if (!TryMove(handler)) ended(FailReason.InvalidResponse);
                yield break;
            }
            handler.Discard();
            isPart = handler.HasResumed;                     // its beginning was of something else: once more, from there
        }
        ended(FailReason.InvalidResponse);
    }

    private IEnumerator Transfer(AssetDownloadHandler handler, Action<FailReason> failed)
    {
        using var request = Prepare(WebRequest.Get(new Uri(RemoteUri)));
        request.Handler = handler;
        if (handler.PopulateRequestHeader(request)) Tracewell.Log(nameof(AssetDownloader), "Resuming Request: " + RelativePath);
        request.Send();

        var routine = Routine;
        ulong received = 0;
        double lastProgress = Clock.UnscaledTime, poorSeconds = 0;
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
            if (request.Downloaded > received) (received, lastProgress) = (request.Downloaded, Clock.UnscaledTime);
            if (Clock.UnscaledTime - lastProgress > TimeoutDuration || poorSeconds > TimeoutDuration)
            {
                failed(FailReason.TimeOut);
                yield break;
            }
            if (request.Progress <= Progress) continue;
            Guard.Raise(_listeners.ProgressUpdated, this);
            if (Routine != routine) yield break;             // a listener has stopped it
            Progress = request.Progress;
        }
        if (handler.CouldNotWrite) failed(FailReason.DiskFull);
        else if (!request.IsDone || !handler.IsExpected || request.Result is WebResult.ConnectionError or WebResult.DataError)
            failed(Utilities.Reachability.IsInternetReachable ? FailReason.InvalidResponse : FailReason.CannotConnectToInternet);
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
            Log.Warning($"{RelativePath} has come, but cannot be put in its place: {e.Message}");
            return false;
        }
    }

    protected virtual void OnDownloadHandlerMoveAsset(string source, string destination)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(destination)!);
        File.Move(source, destination, overwrite: true);
        Record();
    }

    /// <summary>From now on the file is among those that are kept up to date.</summary>
    private protected void Record()
    {
        if (ManifestManager.LocalManifest is not { } local || ManifestManager.ServerManifest?[RelativePath] is not { } served || !Files.PersistentAssets.Exists(RelativePath)) return;
        if (local[RelativePath] is not { Exists: true, Downloading: false } known || !known.IsSame(served)) local.Update(RelativePath, new LocalManifestData(served), saveImmediate: true);
    }

    /// <summary>Works elsewhere: it may be long. Empty when there is none, or it cannot be read.</summary>
    /// <param name="isFresh">The disk must really have it before it counts.</param>
    private static IEnumerator HashOf(string file, Action<string> found, bool isFresh = false)
    {
        string? hash = null;
        FrameLoop.Work(() =>
        {
            if (isFresh && File.Exists(file))
                using (var stream = new FileStream(file, FileMode.Open, FileAccess.ReadWrite, FileShare.ReadWrite | FileShare.Delete)) stream.Flush(flushToDisk: true);
            return CryptographyHelper.Md5(file);
        }, made => hash = made, e =>
        {
            Log.Warning($"{file} cannot be read: {e.Message}");
            hash = "";
        });
        while (hash is null) yield return null;
        found(hash);
    }
}

/// <summary>One whose file can be had as something of use.</summary>
public abstract class AssetDownloadRequest<T>(string relativePath) : AssetDownloadRequest(relativePath)
{
    public abstract T? GetRequestContents();
}
