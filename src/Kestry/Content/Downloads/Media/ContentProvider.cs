using System.Globalization;
using Kestry.Analytics;
using Kestry.Core;
using Kestry.Debugging;
using Kestry.Hardware;

namespace Kestry.Downloads;

/// <summary>
/// Pictures and films from the net that are kept on this device. They come one after the other; one that is here already is told before
/// <see cref="Download"/> returns. Whatever goes wrong with one, the next one follows.
/// </summary>
public sealed class ContentProvider
{
    /// <summary>A file that must outlast the clean-up.</summary>
    /// <param name="baseUri">What the addresses of all files of its owner begin with.</param>
    public sealed class CleanupCacheRequestInfo(string baseUri)
    {
        public string BaseUri { get; } = baseUri;
        public string Uri { get; set; } = "";
    }

    private sealed record RequestInfo(string Uri, Action? Completed);

    private const long LeastFreeSpace = 1_000_000;

    // They share the folder, so one must not throw away what another one keeps.
    private static readonly List<ContentProvider> s_providers = [];

    private readonly Queue<RequestInfo> _requests = new();
    private readonly Dictionary<string, string> _files = [];           // by address
    private readonly HashSet<string> _asked = [];                       // files of this run
    private readonly List<CleanupCacheRequestInfo> _cleanups = [];
    private RequestInfo? _current;
    private bool _isStarting;
    private int _cleanupsRequired;

    static ContentProvider() => Statics.Resetting += s_providers.Clear;

    public ContentProvider()
    {
        if (s_providers.Count == 0) App.Quitting += CleanUp; // only then all have been asked for that are still in use
        s_providers.Add(this);
    }

    public event Action<CachedDownloadRequest>? DownloadCompleted, DownloadFailed;

    /// <summary>All of it was written by a provider, and nothing else lies there.</summary>
    public static string Folder => Path.Combine(App.PersistentFolder, "Media");

    // ---- Downloads ----

    /// <param name="callback">Told in any case, before the events.</param>
    public void Download(string uri, Action? callback = null, CleanupCacheRequestInfo? cleanupCacheRequestInfo = null)
    {
        ArgumentNullException.ThrowIfNull(uri);
        if (cleanupCacheRequestInfo is not null)
        {
            cleanupCacheRequestInfo.Uri = uri;
            QueueCachedAssetsCleanup(cleanupCacheRequestInfo);
        }
        _requests.Enqueue(new RequestInfo(uri, callback));
        StartNext();
    }

    private void StartNext()
    {
        if (_isStarting) return;                             // what is here already ends at once, and the loop goes on
        _isStarting = true;
        while (_current is null && _requests.TryDequeue(out _current))
        {
            var request = new CachedDownloadRequest(AddressOf(_current.Uri), Folder);
            _asked.Add(request.LocalUri.LocalPath);
            request.Completed += Keep;
            request.Failed += OnFailed;
            request.Send();
        }
        _isStarting = false;
    }

    private void Keep(CachedDownloadRequest request)
    {
        if (request.DownloadedBytes is not { } bytes) OnKept(request);
        else if ((CoreServices.Get<IHardwareService>()?.GetDevice<IStorage>(0)?.AvailableFreeSpace ?? 0) <= LeastFreeSpace) OnNotKept(request, "DiskFull");
        else
            FrameLoop.Work(() =>
            {
                SafeFile.Write(request.LocalUri.LocalPath, bytes);
                return true;
            }, _ => OnKept(request), e => OnNotKept(request, e.GetType().Name));   // its message names the player's folder
    }

    private void OnKept(CachedDownloadRequest request)
    {
        _files[request.RemoteUri.AbsoluteUri] = request.LocalUri.LocalPath;
        End(request, DownloadCompleted);
    }

    private void OnNotKept(CachedDownloadRequest request, string error)
    {
        request.Error = error;
        KestryTelemetry.LogDebug("KestryNetworkHubImageDiskWriteFail", new() { ["Error"] = error, ["Filename"] = request.RemoteUri.OriginalString });
        End(request, DownloadFailed);
    }

    private void OnFailed(CachedDownloadRequest request)
    {
        KestryTelemetry.LogDebug("KestryNetworkHubImageDownloadFailed", new()
        {
            ["Error"] = request.Error, ["ErrorCode"] = request.ResponseCode.ToString(CultureInfo.InvariantCulture), ["Filename"] = request.RemoteUri.OriginalString
        });
        End(request, DownloadFailed);
    }

    private void End(CachedDownloadRequest request, Action<CachedDownloadRequest>? listeners)
    {
        if (request.Error.Length > 0) Log.WarnOnce($"{request.RemoteUri.OriginalString.Split('?')[0]} could not be downloaded: {request.Error}");
        var callback = _current!.Completed;
        _current = null;
        Guard.Raise(callback);                                // a view that is gone must not hold up the others' pictures
        Guard.Raise(listeners, request);
        StartNext();
    }

    // ---- What is here ----

    /// <summary>How many files this run has brought or found.</summary>
    public int TextureCount => _files.Count;

    /// <summary>Makes nothing, so it can be asked in every frame.</summary>
    public bool IsAssetAvailable(string assetUri) => File.Exists(LocalPath(assetUri));

    /// <summary>Empty for what was not asked for in this run, or has not come.</summary>
    public string LocalPath(string assetUri) => string.IsNullOrEmpty(assetUri) ? "" : _files.GetValueOrDefault(KeyOf(assetUri), "");

    /// <summary>A new one each time, which belongs to who asks; null when it isn't here.</summary>
    public Texture? GetTextureForUri(string uri)
    {
        if (string.IsNullOrEmpty(uri)) throw new ArgumentNullException(nameof(uri));
        return LocalPath(uri) is { Length: > 0 } file ? LoadTexture(file) : null;
    }

    /// <summary>Also takes no address for an answer, and tells what is missing.</summary>
    public Texture? GetTextureForRemoteUri(string? assetUri)
    {
        if (string.IsNullOrEmpty(assetUri)) return null;
        var texture = GetTextureForUri(assetUri);
        if (texture is null) Tracewell.LogWarning(assetUri);
        return texture;
    }

    /// <summary>
    /// From a PNG or JPEG file; null when it is gone or broken, and then it goes from this device, so that the next run brings it anew. What is called
    /// a mask has one channel.
    /// </summary>
    public static Texture? LoadTexture(string filePath)
    {
        ArgumentNullException.ThrowIfNull(filePath);
        // The folder above belongs to the player, who may be called anything.
        var name = filePath.StartsWith(Folder, StringComparison.Ordinal) ? filePath[Folder.Length..] : filePath;
        try
        {
            if (!File.Exists(filePath)) return null;
            var bytes = File.ReadAllBytes(filePath);
            var texture = new Texture(1, 1, name.Contains("mask", StringComparison.OrdinalIgnoreCase) ? TextureFormat.Alpha8 : TextureFormat.Rgb565) { Wrap = TextureWrap.Clamp };
            if (bytes is [0x89, 0x50, 0x4E, 0x47, ..] or [0xFF, 0xD8, 0xFF, ..] && texture.Decode(bytes)) return texture;
            Log.Warning($"{name} is no picture and is deleted");
            File.Delete(filePath);
            return null;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Warning($"{filePath} cannot be read: {e.Message}");
            return null;
        }
    }

    // ---- Clean-up ----

    /// <summary>Who keeps files here says so when it starts, and names them in time: nothing is deleted before everybody has.</summary>
    public void RequiresCachedAssetCleanup() => _cleanupsRequired++;

    public void QueueCachedAssetsCleanup(CleanupCacheRequestInfo cleanupCacheRequestInfo)
    {
        ArgumentNullException.ThrowIfNull(cleanupCacheRequestInfo);
        _cleanups.Add(cleanupCacheRequestInfo);
    }

    private static void CleanUp()
    {
        if (s_providers.Exists(static provider => provider._cleanups.Count < provider._cleanupsRequired)) return;
        var cleanups = s_providers.SelectMany(static provider => provider._cleanups).ToArray();
        var kept = cleanups.Select(static info => LocalFile(AddressOf(info.Uri), Folder)).Concat(s_providers.SelectMany(static provider => provider._asked)).ToHashSet();
        foreach (var folder in cleanups.Select(static info => FolderOf(info.BaseUri)).Distinct())
            if (Directory.Exists(folder))
                foreach (var file in Directory.GetFiles(folder))
                    if (!kept.Contains(file)) SafeFile.TryDelete(file);
    }

    // ---- Addresses ----

    /// <summary>Where a file of the net is kept below a folder. Null for an address that names no file.</summary>
    internal static string? LocalFile(Uri uri, string folder) =>
        uri.IsAbsoluteUri && uri.Scheme is "http" or "https" && Uri.UnescapeDataString(uri.AbsolutePath).TrimStart('/') is var path && AssetDirectory.IsInside(path) ? Path.Combine(folder, path) : null;

    /// <summary>Of an address that ends with a folder or with a pattern for its files.</summary>
    private static string? FolderOf(string baseUri) => Path.GetDirectoryName(LocalFile(AddressOf(baseUri.EndsWith('/') ? baseUri + "all" : baseUri), Folder));

    private static Uri AddressOf(string text) => Uri.TryCreate(text, UriKind.RelativeOrAbsolute, out var uri) ? uri : new Uri("", UriKind.Relative);
    private static string KeyOf(string text) => Uri.TryCreate(text, UriKind.Absolute, out var uri) ? uri.AbsoluteUri : text;
}
