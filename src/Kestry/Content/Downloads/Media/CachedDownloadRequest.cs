using System.Globalization;
using System.Net.Security;
using Kestry.Timing;
using Kestry.Utilities;

namespace Kestry.Downloads;

/// <summary>Brings a picture or film from the net, unless it was brought before, and measures the way.</summary>
public sealed class CachedDownloadRequest
{
    private const int LongestFile = 64 << 20;
    private const double LongestSilence = 120;

    private readonly DurationTracker _wholeTime = new(), _timeToFirstByte = new();
    private WebRequest? _request;
    private ulong _downloaded;
    private double _lastHeard;

    /// <param name="cachePath">The folder that the file is kept in, below its path on the server.</param>
    public CachedDownloadRequest(Uri uri, string cachePath)
    {
        ArgumentNullException.ThrowIfNull(uri);
        ArgumentNullException.ThrowIfNull(cachePath);
        (RemoteUri, LocalUri) = (uri, new Uri(ContentProvider.LocalFile(uri, cachePath) ?? cachePath));
    }

    public event Action<CachedDownloadRequest>? Completed, Failed;

    public Uri RemoteUri { get; }
    public Uri LocalUri { get; }
    /// <summary>Null when it was there already.</summary>
    public byte[]? DownloadedBytes { get; private set; }
    public bool LoadedFromCache { get; private set; }

    /// <summary>Empty when all went well.</summary>
    public string Error { get; internal set; } = "";
    public bool IsIsHttpError { get; private set; }
    public bool IsNetworkError { get; private set; }
    /// <summary>-1 until there is an answer.</summary>
    public long ResponseCode { get; private set; } = -1;

    public ulong KBsDownloaded { get; private set; }
    /// <summary>In milliseconds, as is the time until the first bytes came.</summary>
    public double DownloadTime { get; private set; }
    public double ResponseTime { get; private set; }
    /// <summary>In kilobytes a second.</summary>
    public double DataTransferSpeed { get; private set; }
    public string SeverInfo { get; private set; } = "NA";

    /// <summary>What is there already is told before this returns.</summary>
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
            Error = "this is no address of a file";
            Guard.Raise(Failed, this);
            return;
        }
        _request = WebRequest.Get(RemoteUri);
        _request.Certificates = new KestryCertificateHandler();
        _request.Handler = new DownloadBuffer { MaxLength = LongestFile };
        _wholeTime.BeginInMilliseconds();
        _timeToFirstByte.BeginInMilliseconds();
        _request.Completed += OnCompleted;
        (_downloaded, _lastHeard) = (0, Clock.UnscaledTime);
        UpdateRunner.UpdateCallback += Listen;
        _request.Send();
    }

    private void Listen()
    {
        if (_request!.Downloaded > _downloaded)
        {
            if (_downloaded == 0) ResponseTime = _timeToFirstByte.EndInMilliseconds();
            (_downloaded, _lastHeard) = (_request.Downloaded, Clock.UnscaledTime);
        }
        // A server may take the question and never answer, and all other files wait for this one.
        else if (Clock.UnscaledTime - _lastHeard > LongestSilence) _request.Abort();
    }

    private void OnCompleted(WebRequest request)
    {
        UpdateRunner.UpdateCallback -= Listen;
        (Error, ResponseCode) = (request.Error, request.Status);
        (IsIsHttpError, IsNetworkError) = (request.Result == WebResult.ProtocolError, request.Result == WebResult.ConnectionError);
        if (request.Result == WebResult.Success && request.Handler.Data is { Length: > 0 } body)
        {
            KBsDownloaded = request.Downloaded / 1024;
            DownloadTime = Math.Max(1, _wholeTime.EndInMilliseconds());
            DataTransferSpeed = Math.Truncate(KBsDownloaded / (DownloadTime / 1000));
            SeverInfo = request.ResponseHeaders.GetValueOrDefault("Server", SeverInfo);
            DownloadedBytes = body;
        }
        else if (Error.Length == 0) Error = string.Create(CultureInfo.InvariantCulture, $"HTTP/1.1 {ResponseCode} without a body");
        _request = null;
        request.Dispose();
        Guard.Raise(DownloadedBytes is null ? Failed : Completed, this);
    }
}

/// <summary>Believes a server that the usual check believes, which also looks at the host's name.</summary>
public sealed class KestryCertificateHandler : CertificateHandler
{
    protected override bool Validate(byte[] certificate, SslPolicyErrors found) => found == SslPolicyErrors.None;
}
