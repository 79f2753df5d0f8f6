using Kestry.Debugging;
using Kestry.Networking;

namespace Kestry.Downloads;

/// <summary>Names of events that tell the maker what is wrong with the content.</summary>
public enum ManifestErrors { InternetNotAvailable = 0, ServerManifestMissing = 1, ServerMissingFile = 2, ServerNotAvailable = 3 }

/// <summary>
/// Compares what this device has downloaded with the server's list, and fetches what has changed there. A file that is only new there is fetched once
/// somebody asks for it.
/// </summary>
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

    // ---- Start ----

    /// <summary>Both lists were read. It stays so while they are read anew.</summary>
    public static bool IsInitialized { get; private set; }
    public static bool IsInitializing { get; private set; }
    public static ServerManifest? ServerManifest { get; private set; }
    public static LocalManifest? LocalManifest { get; private set; }

    /// <summary>Each time that both were read; <see cref="IsInitialized"/> follows right after the first. Who subscribes twice is still called once.</summary>
    public static event Action OnInitialized
    {
        add => s_onInitialized = s_onInitialized - value + value;
        remove => s_onInitialized -= value;
    }

    public static IWait WaitForInitialization { get; } = Wait.While(static () => IsInitializing && !IsInitialized);

    /// <summary>Asks the server for a newer list, if there is a way to it. Else that of the last time has to do.</summary>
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
        request.IsChild = true;                              // all others wait for it
        AssetDownloader.Instance.ValidateServer(request, isThere =>
        {
            if (isThere)
            {
                AssetDownloader.Instance.ValidateUpToDate(request, isOutdated => Update(request, isOutdated));
                return;
            }
            Log.WarnOnce($"{request.RemoteUri} cannot be had: the list of the last time has to do");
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

    // ---- What has changed ----

    /// <summary>Of what was downloaded. Bundles for other devices and files that the server no longer lists stay as they are.</summary>
    public static List<string> OutdatedFiles => [.. KnownFiles.Where(static path =>
        ServerManifest?[path] is { } served && LocalManifest![path] is { } local && !(local.IsSame(served) && (local.Exists || local.Downloading)))];

    public static List<string> GetActiveDownloads() => [.. KnownFiles.Where(static path => LocalManifest![path] is { Downloading: true, Exists: false })];

    private static IEnumerable<string> KnownFiles => (LocalManifest ?? Enumerable.Empty<string>()).Where(static path => !AssetLocator.IsBundle(path) || AssetLocator.BundleIsForCurrentPlatform(path));

    // ---- Fetching ----

    public static bool IsUpdating => s_bulkRequest is { IsInProgress: true };
    public static float UpdateProgress => s_bulkRequest is { IsDownloading: true } or { IsComplete: true } ? s_bulkRequest.Progress : 0;

    /// <summary>All that was to be fetched has come, or has failed.</summary>
    public static event Action? DownloadComplete;

    public static IWait WaitForFileSynchronization { get; } = Wait.While(static () => !IsInitialized || IsUpdating);

    public static void UpdateAllOutdated()
    {
        Tracewell.Log(LogTag, "Looking for changes between Local and Server Manifest");
        UpdateFiles(OutdatedFiles);
    }

    /// <param name="onFileStartDownload">Told of each file's request when its turn has come.</param>
    public static void UpdateFile(string path, Action<AssetDownloadRequest>? onFileStartDownload = null) => UpdateFiles([path], onFileStartDownload);

    public static void UpdateFiles(IReadOnlyCollection<string> paths, Action<AssetDownloadRequest>? onFileStartDownload = null)
    {
        if (paths.Count == 0)
        {
            Guard.Raise(DownloadComplete);
            return;
        }
        Mark(paths, isDownloading: true);
        Tracewell.LogFormat(LogTag, "Downloading {0} File{1}.", paths.Count, paths.Count > 1 ? "s" : "");
        var request = BulkRequest.CreateOrGetRequest(BulkRequestTag, paths);
        request.OnFileStartDownload += onFileStartDownload;
        if (request.IsInProgress) return;
        s_bulkRequest = request;
        request.AbortOnChildRequestFailed = false;
        request.OnFailed += OnFailed;
        request.OnCompleted += _ =>
        {
            Mark(paths, isDownloading: false);
            Guard.Raise(DownloadComplete);
        };
        request.StartDownload();
    }

    private static void Mark(IEnumerable<string> paths, bool isDownloading)
    {
        foreach (var path in paths)
            if (LocalManifest?[path] is { } record) record.Downloading = isDownloading;
    }

    private static void OnFailed(AssetDownloadRequest request)
    {
        if (((BulkRequest)request).GetFailingRequest() is { } failing) Report(ManifestErrors.ServerMissingFile, new() { ["RemoteUri"] = failing.RemoteUri });
    }

    private static void Report(ManifestErrors error, Dictionary<string, string>? parameters = null) => AssetDownloaderTelemetry.LogEvent(error.ToString(), parameters);
}
