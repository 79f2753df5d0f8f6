using System.Globalization;
using System.Threading;

namespace Kestry.Downloads;

/// <summary>
/// Writes a download to a temporary file. If the update of a file is interrupted, the next request only downloads the
/// missing part.
/// </summary>
/// <remarks>
/// The version of the file is saved next to the temporary file, so that parts of different versions are never combined.
/// </remarks>
public sealed class AssetDownloadHandler : DownloadHandler
{
    private const string VersionSuffix = ".version";

    private readonly Lock _lock = new();                     // data is written on another thread
    private readonly string _relativePath;
    private readonly long _maxLength;
    private WebRequest? _request;
    private FileStream? _file;
    private double _startTime;
    private long _contentLength, _previousBytesReceived, _bytesReceived;
    private bool _isComplete, _isClosed;

    /// <param name="maxLength">
    /// In bytes. If the server sends more, the rest is not written, and the request ends.
    /// </param>
    public AssetDownloadHandler(string persistentDirectory, string relativePath, long maxLength)
    {
        (_relativePath, _maxLength) = (relativePath, maxLength);
        CompletedPath = Path.Combine(persistentDirectory, relativePath);
        WorkingPath = Path.Combine(persistentDirectory, AssetDirectory.WorkingFolder, relativePath);
    }

    public string CompletedPath { get; }
    public string WorkingPath { get; }
    private string VersionPath => WorkingPath + VersionSuffix;

    public bool HasResumed { get; private set; }
    public bool CouldNotWrite { get; private set; }
    public bool IsTooLong { get; private set; }
    /// <summary>
    /// True if the response contains the file or its missing part, or if no part is missing (status 416).
    /// </summary>
    /// <remarks>Status 416 only proves that the file is long enough. The caller still has to check its hash.</remarks>
    public bool IsExpected => IsContent || HasResumed && _request?.Status == 416;
    /// <summary>True if all data has arrived.</summary>
    /// <remarks>False if the end of the response can't be told from a broken connection.</remarks>
    public bool IsWhole => _isComplete && IsContent && HasKnownEnd;
    /// <summary>The file's hash according to the response.</summary>
    /// <remarks>Empty if the entity tag is missing, or is not a hash.</remarks>
    public string Hash => Tag is { Length: 32 } tag && tag.All(char.IsAsciiHexDigitLower) ? tag : "";

    /// <summary>In kilobytes per second.</summary>
    public double EstimatedSpeed => _bytesReceived / ((Clock.UnscaledTime - _startTime) * 1024);

    protected override float? Progress
    {
        get
        {
            if (_isComplete) return 1;
            if (_contentLength == 0) return 0;
            double received = _bytesReceived + _previousBytesReceived;
            return (float)(received / (_contentLength + _previousBytesReceived));
        }
    }

    private bool IsContent => _request?.Status is 200 or 206;
    private bool HasKnownEnd =>
        _request!.ResponseHeaders.ContainsKey("Content-Length")
        || _request.ResponseHeaders.ContainsKey("Transfer-Encoding");
    // Weak tags, which begin with "W/", are ignored: they do not guarantee identical bytes.
    private string Tag => _request!.ResponseHeaders.GetValueOrDefault("ETag", "") is ['"', .. var tag, '"'] ? tag : "";

    /// <summary>
    /// If a part of the file is already on this device, requests only the rest, and returns true. Has to be called
    /// before the request is sent.
    /// </summary>
    public bool PopulateRequestHeader(WebRequest webRequest)
    {
        ArgumentNullException.ThrowIfNull(webRequest);
        _request = webRequest;
        if (!CanResume(out var version))
        {
            Discard();
            return false;
        }
        _previousBytesReceived = new FileInfo(WorkingPath).Length;
        webRequest.SetHeader("Range", string.Create(CultureInfo.InvariantCulture, $"bytes={_previousBytesReceived}-"));
        webRequest.SetHeader("If-Range", $"\"{version}\"");
        return HasResumed = true;
    }

    // A download can only be resumed if the local manifest already lists the file. The first download of a file always
    // starts from the beginning.
    private bool CanResume(out string version)
    {
        version = ReadVersion();
        if (version.Length == 0 || !File.Exists(WorkingPath)) return false;
        return ManifestManager.LocalManifest?.Contains(_relativePath) == true;
    }

    /// <summary>Deletes partial downloads that can't be resumed.</summary>
    /// <remarks>They would otherwise stay until the same file is requested again.</remarks>
    internal static void DiscardLeftovers(AssetDirectory content)
    {
        var folder = Path.Combine(content.Path, AssetDirectory.WorkingFolder);
        foreach (var file in content.GetFileListing(AssetDirectory.WorkingFolder, "*", recursive: true))
        {
            var path = Path.GetRelativePath(folder, file).Replace('\\', '/');
            if (path.EndsWith(VersionSuffix, StringComparison.Ordinal)) path = path[..^VersionSuffix.Length];
            var part = new AssetDownloadHandler(content.Path, path, 0);
            if (AssetDownloader.Instance.GetRequest(path) is null && !part.CanResume(out _)) part.Discard();
        }
    }

    protected override void ReceiveContentLength(ulong length)
    {
        (_contentLength, _startTime) = ((long)length, Clock.UnscaledTime);
        // The server has a newer version, and sends the whole file.
        if (_request!.Status == 200) (HasResumed, _previousBytesReceived) = (false, 0);
    }

    protected override void Store(byte[] chunk, int length)
    {
        lock (_lock)
            if (IsContent) Write(chunk.AsSpan(0, length));
    }

    protected override bool ReceiveData(byte[] chunk, int length)
    {
        _bytesReceived += length;
        return !CouldNotWrite && !IsTooLong;
    }

    protected override void CompleteContent()
    {
        lock (_lock)
        {
            if (IsContent) Write([]);                        // if the server has sent an empty file, this creates it
            Close();
        }
        _isComplete = true;
    }

    public override void Dispose()
    {
        lock (_lock) Close();
        base.Dispose();
    }

    /// <summary>Deletes the temporary files. Must not be called while the request is running.</summary>
    public void Discard()
    {
        try
        {
            foreach (var file in (string[])[WorkingPath, VersionPath])
                if (File.Exists(file)) File.Delete(file);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Warning($"{WorkingPath} cannot be deleted: {e.Message}");
        }
    }

    private void Write(ReadOnlySpan<byte> bytes)
    {
        if (_isClosed || CouldNotWrite || IsTooLong) return;
        try
        {
            _file ??= Open();
            IsTooLong = _file.Position + bytes.Length > _maxLength;
            if (!IsTooLong) _file.Write(bytes);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            CouldNotWrite = true;
            Log.Warning($"{WorkingPath} cannot be written: {e.Message}");
        }
    }

    private FileStream Open()
    {
        Directory.CreateDirectory(Path.GetDirectoryName(WorkingPath)!);
        if (!HasResumed)
        {
            File.Delete(WorkingPath);
            File.WriteAllText(VersionPath, Tag);
        }
        return new FileStream(
            WorkingPath, FileMode.Append, FileAccess.Write, FileShare.ReadWrite | FileShare.Delete, bufferSize: 0);
    }

    private void Close()
    {
        _isClosed = true;
        _file?.Dispose();
        _file = null;
    }

    private string ReadVersion()
    {
        try
        {
            return File.Exists(VersionPath) ? File.ReadAllText(VersionPath) : "";
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // Without a version, the download can't be resumed and starts from the beginning.
            return "";
        }
    }
}
