using System.Globalization;
using Kestry.Analytics;
using Kestry.Core;
using Kestry.Debugging;
using Kestry.Hardware;
using Kestry.UserData;

namespace Kestry.Downloads;

/// <summary>
/// Downloads images and videos one after another, and keeps them on this device. Used to promote other apps of the
/// publisher.
/// </summary>
/// <remarks>
/// If a file is already on this device, the events are raised before <see cref="Download"/> returns. While
/// <see cref="DataSharing.IsOnHold"/> returns true, all requests wait.
/// </remarks>
public sealed class ContentProvider
{
    /// <summary>Names a file to keep when the app quits.</summary>
    /// <remarks>Other files in the same folder are then deleted, unless they are needed as well.</remarks>
    /// <param name="baseUri">
    /// The web address of the folder on the server. Files are only deleted in the local copy of this folder.
    /// </param>
    public sealed class CleanupCacheRequestInfo(string baseUri)
    {
        public string BaseUri { get; } = baseUri;
        /// <summary>The web address of the file to keep.</summary>
        public string Uri { get; set; } = "";
    }

    private sealed record RequestInfo(string Uri, Action? Completed);

    private const long MinFreeSpace = 1_000_000;

    // All providers save their files in the same folder. When a clean-up deletes unused files, this list shows which
    // files other providers still need.
    private static readonly List<ContentProvider> s_providers = [];

    private readonly Queue<RequestInfo> _requests = new();
    private readonly Dictionary<string, string> _files = [];           // the local path of each file by its web address
    // Local paths of all files that were requested in this session.
    private readonly HashSet<string> _requestedFiles = [];
    private readonly List<CleanupCacheRequestInfo> _filesToKeep = [];
    private RequestInfo? _current;
    private bool _isStarting;
    private int _announcedFilesToKeep;

    static ContentProvider() => Statics.Resetting += s_providers.Clear;

    public ContentProvider()
    {
        // Cleans up when the app quits, because any file may still be requested until then.
        if (s_providers.Count == 0) App.Quitting += CleanUp;
        s_providers.Add(this);
    }

    public event Action<CachedDownloadRequest>? DownloadCompleted, DownloadFailed;

    /// <summary>The folder for downloaded media.</summary>
    /// <remarks>Only contains files that a <see cref="ContentProvider"/> has written.</remarks>
    public static string Folder => Path.Combine(App.PersistentFolder, "Media");

    // ---- Downloads ----

    /// <param name="callback">
    /// Called when the download has succeeded or failed, before the events of this class are raised.
    /// </param>
    public void Download(string uri, Action? callback = null, CleanupCacheRequestInfo? cleanupCacheRequestInfo = null)
    {
        ArgumentNullException.ThrowIfNull(uri);
        if (cleanupCacheRequestInfo is not null)
        {
            cleanupCacheRequestInfo.Uri = uri;
            QueueCachedAssetsCleanup(cleanupCacheRequestInfo);
        }
        _requests.Enqueue(new RequestInfo(uri, callback));
        DataSharing.WhenAllowed(StartNext);
    }

    private void StartNext()
    {
        // If a file is already on this device, Send() below calls StartNext() again before it returns. Ignore that
        // call, because the loop continues with the next file anyway.
        if (_isStarting) return;
        _isStarting = true;
        while (_current is null && _requests.TryDequeue(out _current))
        {
            var request = new CachedDownloadRequest(AddressOf(_current.Uri));
            _requestedFiles.Add(request.LocalUri.LocalPath);
            request.Completed += Save;
            request.Failed += OnFailed;
            request.Send();
        }
        _isStarting = false;
    }

    private void Save(CachedDownloadRequest request)
    {
        if (request.DownloadedBytes is not { } bytes) OnSaved(request);
        else if (IsDiskFull) OnSaveFailed(request, "DiskFull");
        else
            // Don't report e.Message: it contains the path of the player's folder, which must not be sent.
            FrameLoop.Work(() =>
            {
                SafeFile.Write(request.LocalUri.LocalPath, bytes);
                return true;
            }, _ => OnSaved(request), e => OnSaveFailed(request, e.GetType().Name));
    }

    private static bool IsDiskFull =>
        (CoreServices.Get<IHardwareService>()?.GetDevice<IStorage>(0)?.AvailableFreeSpace ?? 0) <= MinFreeSpace;

    private void OnSaved(CachedDownloadRequest request)
    {
        _files[request.RemoteUri.AbsoluteUri] = request.LocalUri.LocalPath;
        End(request, DownloadCompleted);
    }

    private void OnSaveFailed(CachedDownloadRequest request, string error)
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

    private void End(CachedDownloadRequest request, Action<CachedDownloadRequest>? handlers)
    {
        if (request.Error.Length > 0)
            Log.WarnOnce($"{request.RemoteUri.OriginalString.Split('?')[0]} could not be downloaded: {request.Error}");
        var callback = _current!.Completed;
        _current = null;
        // Catches and logs exceptions: even if the callback belongs to a destroyed view, the other downloads must
        // continue.
        Guard.Raise(callback);
        Guard.Raise(handlers, request);
        StartNext();
    }

    // ---- Files ----

    /// <summary>Number of images and videos that were requested in this session and are on this device.</summary>
    public int TextureCount => _files.Count;

    /// <summary>Whether the file was requested in this session and is on this device.</summary>
    /// <remarks>Does not load it, so this can be called in each frame.</remarks>
    public bool IsAssetAvailable(string assetUri) => File.Exists(LocalPath(assetUri));

    /// <summary>Empty if the file has not been requested in this session, or not been downloaded yet.</summary>
    public string LocalPath(string assetUri) =>
        string.IsNullOrEmpty(assetUri) ? "" : _files.GetValueOrDefault(KeyOf(assetUri), "");

    /// <summary>Creates a new texture at each call, which the caller has to destroy.</summary>
    /// <remarks>Null if the file is missing or damaged.</remarks>
    public Texture? GetTextureForUri(string uri)
    {
        if (string.IsNullOrEmpty(uri)) throw new ArgumentNullException(nameof(uri));
        return LocalPath(uri) is { Length: > 0 } file ? LoadTexture(file) : null;
    }

    /// <summary>Like <see cref="GetTextureForUri"/>, but also accepts an empty address.</summary>
    public Texture? GetTextureForRemoteUri(string? assetUri)
    {
        if (string.IsNullOrEmpty(assetUri)) return null;
        var texture = GetTextureForUri(assetUri);
        if (texture is null) Tracewell.LogWarning(assetUri);
        return texture;
    }

    /// <summary>Loads a texture from a PNG or JPEG file. Returns null if the file is missing or damaged.</summary>
    public static Texture? LoadTexture(string filePath)
    {
        ArgumentNullException.ThrowIfNull(filePath);
        // Remove the path of the folder before searching for "mask" below: this path contains the player's name, which
        // could include the word.
        var name = filePath.StartsWith(Folder, StringComparison.Ordinal) ? filePath[Folder.Length..] : filePath;
        try
        {
            if (!File.Exists(filePath)) return null;
            var bytes = File.ReadAllBytes(filePath);
            bool isMask = name.Contains("mask", StringComparison.OrdinalIgnoreCase);
            var format = isMask ? TextureFormat.Alpha8 : TextureFormat.Rgb565;
            var texture = new Texture(1, 1, format) { Wrap = TextureWrap.Clamp };
            if (bytes is [0x89, 0x50, 0x4E, 0x47, ..] or [0xFF, 0xD8, 0xFF, ..] && texture.Decode(bytes))
                return texture;
            Log.Warning($"{name} is not a PNG or JPEG image and was deleted");
            File.Delete(filePath);                           // in the next session, the file will be downloaded again
            return null;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Warning($"{filePath} cannot be read: {e.Message}");
            return null;
        }
    }

    // ---- Clean-up ----

    /// <summary>Announces one more call of <see cref="QueueCachedAssetsCleanup"/>.</summary>
    /// <remarks>If that call is missing when the app quits, no files are deleted.</remarks>
    public void RequiresCachedAssetCleanup() => _announcedFilesToKeep++;

    /// <summary>
    /// When the app quits, keeps this file, and deletes all files in its folder that are no longer needed.
    /// </summary>
    public void QueueCachedAssetsCleanup(CleanupCacheRequestInfo cleanupCacheRequestInfo)
    {
        ArgumentNullException.ThrowIfNull(cleanupCacheRequestInfo);
        _filesToKeep.Add(cleanupCacheRequestInfo);
    }

    private static void CleanUp()
    {
        // Each announced call of QueueCachedAssetsCleanup() names a file to keep. If a call is missing, delete nothing,
        // because its file may still be needed.
        if (s_providers.Exists(static provider => provider._filesToKeep.Count < provider._announcedFilesToKeep)) return;
        var filesToKeep = s_providers.SelectMany(static provider => provider._filesToKeep).ToArray();
        var kept = filesToKeep.Select(static info => LocalFile(AddressOf(info.Uri), Folder)).ToHashSet();
        kept.UnionWith(s_providers.SelectMany(static provider => provider._requestedFiles));
        foreach (var folder in filesToKeep.Select(static info => FolderOf(info.BaseUri)).Distinct())
            if (Directory.Exists(folder))
                foreach (var file in Directory.GetFiles(folder))
                    if (!kept.Contains(file)) SafeFile.TryDelete(file);
    }

    // ---- Addresses ----

    /// <summary>Returns the local path at which the file with this web address is saved.</summary>
    /// <remarks>Null if the address does not name a file.</remarks>
    internal static string? LocalFile(Uri uri, string folder)
    {
        if (!uri.IsAbsoluteUri || uri.Scheme is not ("http" or "https")) return null;
        var path = Uri.UnescapeDataString(uri.AbsolutePath).TrimStart('/');
        return AssetDirectory.IsInside(path) ? Path.Combine(folder, path) : null;
    }

    /// <summary>Returns the local folder for the common beginning of several file addresses.</summary>
    /// <param name="baseUri">May end with the beginning of a file name, which is ignored.</param>
    private static string? FolderOf(string baseUri) =>
        Path.GetDirectoryName(LocalFile(AddressOf(baseUri.EndsWith('/') ? baseUri + "anyfile" : baseUri), Folder));

    private static Uri AddressOf(string text) =>
        Uri.TryCreate(text, UriKind.RelativeOrAbsolute, out var uri) ? uri : new Uri("", UriKind.Relative);
    private static string KeyOf(string text) =>
        Uri.TryCreate(text, UriKind.Absolute, out var uri) ? uri.AbsoluteUri : text;
}
