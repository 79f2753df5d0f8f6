using System.Globalization;
using System.Net.Security;
using Kestry.Timing;
using Kestry.Utilities;

namespace Kestry.Downloads;

/// <summary>Downloads an image or a video, unless it is already on this device, and measures the transfer.</summary>
public sealed class CachedDownloadRequest
{
    private const int MaxFileSize = 64 << 20;

    private readonly DurationTracker _totalTime = new(), _timeToFirstByte = new();
    private WebRequest? _request;

    /// <param name="cachePath">
    /// The cache folder, by default that of <see cref="ContentProvider"/>. Files have the same relative paths there as
    /// on the server.
    /// </param>
    public CachedDownloadRequest(Uri uri, string? cachePath = null)
    {
        ArgumentNullException.ThrowIfNull(uri);
        cachePath ??= ContentProvider.Folder;
        (RemoteUri, LocalUri) = (uri, new Uri(ContentProvider.LocalFile(uri, cachePath) ?? cachePath));
    }

    public event Action<CachedDownloadRequest>? Completed, Failed;

    public Uri RemoteUri { get; }
    public Uri LocalUri { get; }
    /// <summary>Null if the file was already on this device.</summary>
    public byte[]? DownloadedBytes { get; private set; }
    public bool LoadedFromCache { get; private set; }

    /// <summary>Empty if there was no error. Also set if the file was downloaded, but could not be saved.</summary>
    public string Error { get; internal set; } = "";
    public bool IsIsHttpError { get; private set; }
    public bool IsNetworkError { get; private set; }
    /// <summary>The HTTP status. -1 until there is a response.</summary>
    public long ResponseCode { get; private set; } = -1;

    public ulong KBsDownloaded { get; private set; }
    /// <summary>Milliseconds until the download was complete.</summary>
    public double DownloadTime { get; private set; }
    /// <summary>Milliseconds until the first data arrived.</summary>
    public double ResponseTime { get; private set; }
    /// <summary>In kilobytes per second.</summary>
    public double DataTransferSpeed { get; private set; }
    /// <summary>The header "Server" of the response, or "NA" if there is none.</summary>
    public string SeverInfo { get; private set; } = "NA";

    /// <summary>
    /// Starts the download. If the file is already on this device, <see cref="Completed"/> is raised before this method
    /// returns.
    /// </summary>
    public void Send()
    {
        if (File.Exists(LocalUri.LocalPath))
        {
            LoadedFromCache = true;
            Guard.Raise(Completed, this);
            return;
        }
        if (ContentProvider.LocalFile(RemoteUri, "") is null)
        {
            Error = "the address does not name a file";
            Guard.Raise(Failed, this);
            return;
        }
        _request = WebRequest.Get(RemoteUri);
        _request.Certificates = new KestryCertificateHandler();
        _request.Handler = new DownloadBuffer { MaxLength = MaxFileSize };
        _totalTime.BeginInMilliseconds();
        _timeToFirstByte.BeginInMilliseconds();
        _request.Completed += OnCompleted;
        UpdateRunner.UpdateCallback += MeasureResponseTime;
        _request.Send();
    }

    private void MeasureResponseTime()
    {
        if (_request!.Downloaded == 0) return;
        ResponseTime = _timeToFirstByte.EndInMilliseconds();
        UpdateRunner.UpdateCallback -= MeasureResponseTime;
    }

    private void OnCompleted(WebRequest request)
    {
        UpdateRunner.UpdateCallback -= MeasureResponseTime;
        Error = request.Error;
        ResponseCode = request.Status;
        IsIsHttpError = request.Result == WebResult.ProtocolError;
        IsNetworkError = request.Result == WebResult.ConnectionError;
        // Some servers send a web page in place of a missing file, and report status 200.
        bool isWebPage = request.Handler.Data.AsSpan().TrimStart(" \t\r\n"u8) is [(byte)'<', ..];
        if (request.Result == WebResult.Success && request.Handler.Data is { Length: > 0 } body && !isWebPage)
        {
            KBsDownloaded = request.Downloaded / 1024;
            DownloadTime = Math.Max(1, _totalTime.EndInMilliseconds());
            DataTransferSpeed = Math.Truncate(KBsDownloaded / (DownloadTime / 1000));
            SeverInfo = request.ResponseHeaders.GetValueOrDefault("Server", SeverInfo);
            DownloadedBytes = body;
        }
        else if (Error.Length == 0) Error = string.Create(CultureInfo.InvariantCulture, $"HTTP/1.1 {ResponseCode} without an image or a video");
        _request = null;
        request.Dispose();
        Guard.Raise(DownloadedBytes is null ? Failed : Completed, this);
    }
}

/// <summary>Accepts certificates that pass the system's standard validation, which includes the host name.</summary>
public sealed class KestryCertificateHandler : CertificateHandler
{
    protected override bool Validate(byte[] certificate, SslPolicyErrors found) => found == SslPolicyErrors.None;
}
