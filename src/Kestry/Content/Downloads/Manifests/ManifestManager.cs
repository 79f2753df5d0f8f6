using Kestry.Debugging;
using Kestry.Networking;

namespace Kestry.Downloads;

/// <summary>Problems with the content, which are reported as analytics events of the same name.</summary>
public enum ManifestErrors
{
    InternetNotAvailable = 0,
    ServerManifestMissing = 1,
    ServerMissingFile = 2,
    ServerNotAvailable = 3
}

/// <summary>Compares the downloaded files with the server's manifest, and updates those that have changed.</summary>
/// <remarks>
/// Does not download files that are new on the server. These are downloaded when they are requested for the first time.
/// </remarks>
public static class ManifestManager
{
    private const string LogTag = nameof(ManifestManager), BulkRequestTag = "ManifestManagerBulkRequest";

    private static BulkRequest? s_bulkRequest;
    private static Action? s_onInitialized;

    static ManifestManager() => Statics.Resetting += static () =>
    {
        s_bulkRequest = null;
        s_onInitialized = DownloadComplete = null;
        IsInitialized = IsInitializing = false;
        ServerManifest = null;
        LocalManifest = null;
    };

    public static string PersistentDataPath => Files.PersistentAssets.Path;

    // ---- Initialization ----

    /// <summary>True once <see cref="ServerManifest"/> and <see cref="LocalManifest"/> have been read.</summary>
    /// <remarks>Stays true while they are being read again.</remarks>
    public static bool IsInitialized { get; private set; }
    public static bool IsInitializing { get; private set; }
    public static ServerManifest? ServerManifest { get; private set; }
    public static LocalManifest? LocalManifest { get; private set; }

    /// <summary>
    /// Raised each time the server's manifest and the local manifest have been read, before <see cref="IsInitialized"/>
    /// is set. Subscribing twice has no effect.
    /// </summary>
    public static event Action OnInitialized
    {
        add => s_onInitialized = s_onInitialized - value + value;
        remove => s_onInitialized -= value;
    }

    public static IWait WaitForInitialization { get; } = Wait.While(static () => IsInitializing && !IsInitialized);

    /// <summary>Downloads the server's manifest if the server can be reached.</summary>
    /// <remarks>Otherwise, the copy from the last download is used.</remarks>
    public static void InitializeManifest()
    {
        if (IsInitializing) return;
        IsInitializing = true;
        if (LocalManifest is null)
        {
            LocalManifest = Manifest.CreateOrLoad<LocalManifest>();
            AssetDownloadHandler.DiscardLeftovers(Files.PersistentAssets);
        }
        if (!KestryInternetReachability.IsInternetReachable)
        {
            Report(ManifestErrors.InternetNotAvailable);
            LoadServerManifest();
            return;
        }
        var request = RequestFactory.CreateRequest<TextDownloadRequest>(AssetDirectory.ManifestName);
        // Skips the download queue, because all other downloads wait for the manifest.
        request.IsChild = true;
        AssetDownloader.Instance.ValidateServer(request, isAvailable =>
        {
            if (isAvailable)
            {
                AssetDownloader.Instance.ValidateUpToDate(request, isOutdated => Update(request, isOutdated));
                return;
            }
            Log.WarnOnce($"{request.RemoteUri} is not available, using the last downloaded manifest");
            Report(ManifestErrors.ServerNotAvailable, new() { ["RemoteHost"] = AssetLocator.RemoteHost, ["RemoteUri"] = request.RemoteUri });
            LoadServerManifest();
        });
    }

    private static void Update(TextDownloadRequest request, bool isOutdated)
    {
        if (!isOutdated)
        {
            Tracewell.Log(LogTag, "Manifest Up To Date");
            LoadServerManifest();
            return;
        }
        Tracewell.Log(LogTag, "Manifest Out of Date. Attempting to Update...");
        // Some servers send no entity tag, so the request can't tell by itself.
        request.IsKnownOutdated = true;
        request.OnSucceeded += static _ => Tracewell.Log(LogTag, "Manifest Download Succeeded");
        request.OnFailed += static _ => Tracewell.Log(LogTag, "Manifest Download Failed, Files will be out of date");
        request.OnCompleted += static _ => LoadServerManifest();
        request.StartDownload();
    }

    private static void LoadServerManifest()
    {
        Tracewell.Log(LogTag, "Loading Server Manifest from File");
        ServerManifest = Manifest.CreateOrLoad<ServerManifest>();
        Guard.Raise(s_onInitialized);
        (IsInitialized, IsInitializing) = (true, false);
        if (File.Exists(ServerManifest.FilePath)) return;
        Report(ManifestErrors.ServerManifestMissing);
        Tracewell.Log(LogTag, "Server Manifest Missing!");
    }

    // ---- Outdated files ----

    /// <summary>Downloaded files that have changed on the server.</summary>
    /// <remarks>Excludes bundles for other platforms, and files that the server no longer lists.</remarks>
    public static List<string> OutdatedFiles => [.. KnownFiles.Where(IsOutdated)];

    public static List<string> GetActiveDownloads() =>
        [.. KnownFiles.Where(static path => LocalManifest![path] is { Downloading: true, Exists: false })];

    private static IEnumerable<string> KnownFiles =>
        (LocalManifest ?? Enumerable.Empty<string>()).Where(IsForCurrentPlatform);

    private static bool IsForCurrentPlatform(string path) =>
        !AssetLocator.IsBundle(path) || AssetLocator.BundleIsForCurrentPlatform(path);

    private static bool IsOutdated(string path)
    {
        if (ServerManifest?[path] is not { } served || LocalManifest![path] is not { } local) return false;
        if (!local.Exists && !local.Downloading) return true;
        return !local.IsSame(served);
    }

    // ---- Updates ----

    public static bool IsUpdating => s_bulkRequest is { IsInProgress: true };
    public static float UpdateProgress =>
        s_bulkRequest is { IsDownloading: true } or { IsComplete: true } ? s_bulkRequest.Progress : 0;

    /// <summary>Raised when all updates have ended, including failed ones.</summary>
    public static event Action? DownloadComplete;

    public static IWait WaitForFileSynchronization { get; } = Wait.While(static () => !IsInitialized || IsUpdating);

    public static void UpdateAllOutdated()
    {
        Tracewell.Log(LogTag, "Looking for changes between Local and Server Manifest");
        LocalManifest?.Save();                               // other code may have changed it without saving
        UpdateFiles(OutdatedFiles);
    }

    /// <param name="onFileStartDownload">Called for each file when its download starts.</param>
    public static void UpdateFile(string path, Action<AssetDownloadRequest>? onFileStartDownload = null) =>
        UpdateFiles([path], onFileStartDownload);

    public static void UpdateFiles(
        IReadOnlyCollection<string> paths, Action<AssetDownloadRequest>? onFileStartDownload = null)
    {
        if (paths.Count == 0)
        {
            Guard.Raise(DownloadComplete);
            return;
        }
        SetDownloading(paths, isDownloading: true);
        Tracewell.LogFormat(LogTag, "Downloading {0} File{1}.", paths.Count, paths.Count > 1 ? "s" : "");
        var request = BulkRequest.CreateOrGetRequest(BulkRequestTag, paths);
        request.OnFileStartDownload += onFileStartDownload;
        if (request.IsInProgress) return;
        s_bulkRequest = request;
        request.AbortOnChildRequestFailed = false;
        request.OnFailed += OnFailed;
        request.OnCompleted += _ =>
        {
            SetDownloading(paths, isDownloading: false);
            Guard.Raise(DownloadComplete);
            LocalManifest?.Save();
        };
        request.StartDownload();
    }

    private static void SetDownloading(IEnumerable<string> paths, bool isDownloading)
    {
        foreach (var path in paths)
            if (LocalManifest?[path] is { } record) record.Downloading = isDownloading;
    }

    private static void OnFailed(AssetDownloadRequest request)
    {
        if (((BulkRequest)request).GetFailingRequest() is { } failing)
            Report(ManifestErrors.ServerMissingFile, new() { ["RemoteUri"] = failing.RemoteUri });
    }

    private static void Report(ManifestErrors error, Dictionary<string, string>? parameters = null) =>
        AssetDownloaderTelemetry.LogEvent(error.ToString(), parameters);
}
