using System.Globalization;
using System.Net;
using System.Net.Http;
using System.Net.Http.Headers;
using System.Net.Security;
using System.Threading;
using System.Threading.Tasks;

namespace Engine;

/// <summary>
/// ProtocolError: the HTTP status is 300 or higher, except 304. DataError: the <see cref="WebRequest.Handler"/> refused
/// the data or threw an exception.
/// </summary>
/// <remarks>
/// Status 303 confirms that the server has received the body of a request. This is a success, even if the result page
/// can't be loaded afterwards.
/// </remarks>
public enum WebResult { InProgress, Success, ConnectionError, ProtocolError, DataError }

/// <summary>
/// A request to a web server, or to one that <see cref="WebHosts"/> simulates. Even the fastest response arrives in a
/// later frame, and always on the main thread.
/// </summary>
public sealed class WebRequest : IWait, IDisposable
{
    private const int ChunkLength = 1 << 20, MaxRedirects = 5;
    private static readonly TimeSpan s_readInterval = TimeSpan.FromMilliseconds(8);
    private static readonly HttpClient s_compressedClient = CreateClient(null, DecompressionMethods.All);
    private static readonly HttpClient s_uncompressedClient = CreateClient(null, DecompressionMethods.None);

    private readonly Dictionary<string, string> _headers = new(StringComparer.OrdinalIgnoreCase);
    private readonly byte[]? _body;
    private readonly CancellationTokenSource _abort = new();
    private HttpClient? _ownClient;
    private HttpResponseMessage? _response;
    private volatile bool _isDelivered;                     // after status 303; set on another thread
    private Operation? _operation;
    private ulong _expectedLength;
    private Exception? _connectionError;
    private byte[] _chunk = [];                             // reused for the whole response
    private double _lastDataTime;

    private WebRequest(string method, Uri address, byte[]? body = null, string? contentType = null)
    {
        (Method, Address, _body) = (method, address, body);
        if (contentType is not null) _headers["Content-Type"] = contentType;
    }

    public static WebRequest Get(Uri address) => new("GET", address);
    public static WebRequest Head(Uri address) => new("HEAD", address);
    public static WebRequest Put(Uri address, byte[] body, string contentType) =>
        new("PUT", address, body, contentType);

    public static WebRequest Post(Uri address, byte[] body, string contentType) =>
        new("POST", address, body, contentType);

    public string Method { get; }
    public Uri Address { get; }

    /// <summary>Receives the body of the response.</summary>
    /// <remarks>The default handler keeps it in memory; another one can be set before sending.</remarks>
    public DownloadHandler Handler { get; set; } = new DownloadBuffer();

    /// <summary>Validates the certificate of the server, in place of the default check.</summary>
    public CertificateHandler? Certificates { get; set; }

    /// <summary>
    /// Asks the server not to compress the response. Otherwise its length and byte ranges would be those of the
    /// compressed data, not of the file.
    /// </summary>
    public bool DisablesCompression { get; set; }

    /// <summary>
    /// Maximum time in seconds until the headers arrive. Without this limit, a request would never end if the
    /// connection breaks silently.
    /// </summary>
    /// <remarks>
    /// After the headers, the server may pause for twice as long, for example while it calculates a report.
    /// </remarks>
    public float IdleTimeout { get; set; } = 60;

    public void SetHeader(string name, string value) => _headers[name] = value;

    // ---- Response ----

    public WebResult Result { get; private set; }
    public bool IsDone => Result != WebResult.InProgress;
    bool IWait.KeepsWaiting => !IsDone;
    /// <summary>The HTTP status code; -1 before the response, 0 if there was none.</summary>
    public long Status { get; private set; } = -1;
    /// <summary>Empty if the request succeeded.</summary>
    public string Error { get; private set; } = "";
    /// <summary>Length of the body that has arrived so far, in bytes.</summary>
    /// <remarks>If the response was compressed, this is the length of the decompressed data.</remarks>
    public ulong Downloaded { get; private set; }
    public float Progress
    {
        get
        {
            if (Handler.Progress is { } progress) return progress;
            if (Result == WebResult.Success) return 1;
            return _expectedLength == 0 ? 0 : Math.Min(1, (float)((double)Downloaded / _expectedLength));
        }
    }
    public IReadOnlyDictionary<string, string> ResponseHeaders { get; private set; } = new Dictionary<string, string>();

    public event Action<WebRequest>? Completed;

    // ---- Transfer ----

    private bool IsRunning => !IsDone && !_abort.IsCancellationRequested;

    public Operation Send()
    {
        if (_operation is not null)
            throw new InvalidOperationException($"The request to {Address} was already sent. Create a new one.");
        _operation = new Operation();
        _lastDataTime = Clock.UnscaledTime;
        if (WebHosts.Find(Address) is { } host) FrameLoop.Post(() => RespondFrom(host));
        else FrameLoop.Await(SendMessage(), Accept, Fail);
        TaskRunner.Start(EnforceIdleTimeout());
        return _operation;
    }

    private IEnumerator EnforceIdleTimeout()
    {
        yield return Wait.While(() => IsRunning && !IsIdle());
        if (!IsRunning) yield break;
        double idleTime = Clock.UnscaledTime - _lastDataTime;
        Fail(new TimeoutException($"No data from the server for {idleTime:0} seconds"));

        bool IsIdle()
        {
            var timeout = Status < 0 ? IdleTimeout : 2 * IdleTimeout;
            return Clock.UnscaledTime >= _lastDataTime + timeout;
        }
    }

    /// <summary>Ends the request at the start of the next frame, with the same result as a broken connection.</summary>
    public void Abort()
    {
        if (_operation is null || !IsRunning) return;
        _abort.Cancel();
        FrameLoop.Post(() => Fail(new IOException("Request aborted")));
    }

    public void Dispose()
    {
        _abort.Cancel();
        _response?.Dispose();
        _ownClient?.Dispose();
        Handler.Dispose();
    }

    private void RespondFrom(Func<HostRequest, HostResponse?> host)
    {
        if (!IsRunning) return;
        HostResponse? simulated;
        try
        {
            simulated = host(new HostRequest(Method, Address, _headers, _body ?? []));
        }
        catch (Exception e)
        {
            Fail(e);
            return;
        }
        if (simulated is null) return;                      // simulates a server that never responds
        if (simulated.Status == 0)
        {
            Fail(new IOException("Cannot connect to destination host"));
            return;
        }
        _isDelivered = simulated.Status == 303 && _body is not null;
        var simulatedHeaders = simulated.Headers ?? new Dictionary<string, string>();
        var responseHeaders = new Dictionary<string, string>(simulatedHeaders, StringComparer.OrdinalIgnoreCase);
        responseHeaders.TryAdd("Content-Length", simulated.Body.Length.ToString(CultureInfo.InvariantCulture));
        ulong length = ulong.Parse(responseHeaders["Content-Length"], CultureInfo.InvariantCulture);
        Begin(simulated.Status, responseHeaders, length);
        if (Method != "HEAD" && simulated.Body.Length > 0)
        {
            CallHandler(() => Handler.Store(simulated.Body, simulated.Body.Length));
            if (IsDone || !Receive(simulated.Body, simulated.Body.Length)) return;
        }
        bool isIncomplete = Method != "HEAD" && (ulong)simulated.Body.Length < length;
        if (isIncomplete) Fail(new IOException("The response ended prematurely"));
        else End();
    }

    /// <summary>Sends the request, and follows redirects.</summary>
    /// <remarks>
    /// <see cref="HttpClient"/> could follow redirects by itself, but would not send the body of a POST request to a
    /// server that has moved.
    /// </remarks>
    private async Task<HttpResponseMessage> SendMessage()
    {
        var client = DisablesCompression ? s_uncompressedClient : s_compressedClient;
        if (Certificates is not null)
        {
            var compression = DisablesCompression ? DecompressionMethods.None : DecompressionMethods.All;
            client = _ownClient = CreateClient(Certificates, compression);
        }
        var (method, address, content) = (Method, Address, _body);
        for (int redirects = 0; ; redirects++)
        {
            using var message = new HttpRequestMessage(new HttpMethod(method), address);
            if (content is not null) message.Content = new ByteArrayContent(content);
            foreach (var (name, value) in _headers)
            {
                if (!message.Headers.TryAddWithoutValidation(name, value))
                    message.Content?.Headers.TryAddWithoutValidation(name, value);
            }
            // The credentials are only meant for the first server.
            if (address.Authority != Address.Authority) message.Headers.Authorization = null;
            const HttpCompletionOption headersOnly = HttpCompletionOption.ResponseHeadersRead;
            var received = await client.SendAsync(message, headersOnly, _abort.Token).ConfigureAwait(false);
            int status = (int)received.StatusCode;
            _isDelivered |= status == 303 && content is not null;
            if (redirects == MaxRedirects || FindNewAddress(address, received) is not { } newAddress) return received;
            received.Dispose();
            // After a POST request, many servers redirect to a result page with status 302. But the same path on
            // another server means that the server has moved.
            bool hasMoved = newAddress != address && newAddress.PathAndQuery == address.PathAndQuery;
            if (_isDelivered || status == 302 && method == "POST" && !hasMoved) (method, content) = ("GET", null);
            address = newAddress;
        }
    }

    /// <summary>Returns the address to which the server redirects the request.</summary>
    /// <remarks>Null if this response is the final one.</remarks>
    private static Uri? FindNewAddress(Uri address, HttpResponseMessage received)
    {
        if ((int)received.StatusCode is not (301 or 302 or 303 or 307 or 308)) return null;
        if (received.Headers.Location is not { } location) return null;
        var newAddress = new Uri(address, location);
        // A redirect must not lead from HTTPS to HTTP.
        bool isAllowed = newAddress.Scheme == Uri.UriSchemeHttps || newAddress.Scheme == address.Scheme;
        return isAllowed ? newAddress : null;
    }

    private void Accept(HttpResponseMessage received)
    {
        if (IsDone)
        {
            received.Dispose();
            return;
        }
        _response = received;
        var responseHeaders = new Dictionary<string, string>(StringComparer.OrdinalIgnoreCase);
        foreach (var (name, values) in received.Headers) responseHeaders[name] = string.Join(", ", values);
        foreach (var (name, values) in received.Content.Headers) responseHeaders[name] = string.Join(", ", values);
        Begin((int)received.StatusCode, responseHeaders, (ulong)(received.Content.Headers.ContentLength ?? 0));
        if (Method == "HEAD") End();
        else FrameLoop.Await(received.Content.ReadAsStreamAsync(_abort.Token), ReadNext, Fail);
    }

    /// <summary>Reads the next part of the body: everything that arrives within a few milliseconds.</summary>
    /// <remarks>
    /// On a slow connection, these parts are small, so that progress is visible. On a fast one, they are large, so that
    /// a few frames are enough.
    /// </remarks>
    private void ReadNext(Stream stream)
    {
        if (IsDone) return;
        FrameLoop.Await(ReadChunk(stream), length =>
        {
            if (IsDone) return;
            if (length == 0) End();
            else if (Receive(_chunk, length)) ReadNext(stream);
        }, Fail);
    }

    private async Task<int> ReadChunk(Stream stream)
    {
        if (_connectionError is not null) throw _connectionError;
        if (_chunk.Length == 0)
        {
            bool isShort = _expectedLength is > 0 and < ChunkLength;
            _chunk = new byte[isShort ? _expectedLength : ChunkLength];
        }
        int length = 0;
        double end = Clock.RealTime + s_readInterval.TotalSeconds;
        while (length < _chunk.Length && (length == 0 || Clock.RealTime < end))
        {
            try
            {
                int read = await stream.ReadAsync(_chunk.AsMemory(length), _abort.Token).ConfigureAwait(false);
                if (read == 0) break;
                length += read;
            }
            catch (Exception e) when (length > 0 && !_abort.IsCancellationRequested)
            {
                // Return the data that arrived before the error. The next call throws the exception.
                _connectionError = e;
                break;
            }
        }
        if (length > 0) Handler.Store(_chunk, length);
        return length;
    }

    private void Begin(int status, IReadOnlyDictionary<string, string> responseHeaders, ulong length)
    {
        Status = status;
        ResponseHeaders = responseHeaders;
        _expectedLength = length;
        _lastDataTime = Clock.UnscaledTime;
        CallHandler(() => Handler.ReceiveContentLength(length));
    }

    private bool Receive(byte[] data, int length)
    {
        _lastDataTime = Clock.UnscaledTime;
        bool isAccepted = false;
        CallHandler(() => isAccepted = Handler.ReceiveData(data, length));
        if (IsDone) return false;
        if (isAccepted) Downloaded += (ulong)length;
        else Finish(WebResult.DataError, "The handler refused the data");
        return isAccepted;
    }

    private void End()
    {
        CallHandler(Handler.CompleteContent);
        if (IsDone) return;
        if (Status is < 300 or 304) Finish(WebResult.Success, "");
        else Finish(WebResult.ProtocolError, $"HTTP/1.1 {Status} {(HttpStatusCode)Status}");
    }

    private void CallHandler(Action callback)
    {
        try
        {
            callback();
        }
        catch (Exception e)
        {
            Log.Exception(e);
            Finish(WebResult.DataError, e.Message);
        }
    }

    private void Fail(Exception e)
    {
        if (IsDone) return;
        if (Status < 0) Status = 0;
        Finish(WebResult.ConnectionError, (e.InnerException ?? e).Message);
    }

    private void Finish(WebResult result, string error)
    {
        if (IsDone) return;
        (Result, Error) = _isDelivered && result != WebResult.DataError ? (WebResult.Success, "") : (result, error);
        if (result is not WebResult.Success) _abort.Cancel();
        _response?.Dispose();
        Guard.Raise(Completed, this);
        _operation!.Finish();
    }

    private static HttpClient CreateClient(CertificateHandler? certificates, DecompressionMethods compression)
    {
        var handler = new SocketsHttpHandler
        {
            AutomaticDecompression = compression,
            PooledConnectionLifetime = TimeSpan.FromMinutes(5),
            UseCookies = false,
            AllowAutoRedirect = false,
            ConnectCallback = ServerConnection.Open
        };
        if (certificates is not null)
        {
            handler.SslOptions.RemoteCertificateValidationCallback = (_, certificate, _, errors) =>
                certificate is not null && certificates.Validate(certificate.GetRawCertData(), errors);
        }
        var client = new HttpClient(handler) { Timeout = Timeout.InfiniteTimeSpan };
        var product = new ProductInfoHeaderValue(Uri.EscapeDataString(App.ProductName), App.Version);
        client.DefaultRequestHeaders.UserAgent.Add(product);
        return client;
    }
}

/// <summary>Receives the body of a response in chunks, on the main thread.</summary>
public abstract class DownloadHandler : IDisposable
{
    /// <summary>The received data, if the handler keeps it.</summary>
    public virtual byte[] Data => [];
    public string Text => System.Text.Encoding.UTF8.GetString(Data);

    /// <summary>Progress from 0 to 1, or null to calculate it from the number of received bytes.</summary>
    protected internal virtual float? Progress => null;

    /// <summary>Receives the length of the body, or 0 if the server does not send it.</summary>
    protected internal virtual void ReceiveContentLength(ulong length) { }
    /// <summary>
    /// Receives each chunk before <see cref="ReceiveData"/> does, usually on another thread. For slow work such as
    /// writing to a file.
    /// </summary>
    /// <remarks>The main thread may end the request while this method runs.</remarks>
    protected internal virtual void Store(byte[] chunk, int length) { }
    /// <summary>Returns false to end the request. The array is reused for the next chunk.</summary>
    protected internal abstract bool ReceiveData(byte[] chunk, int length);
    protected internal virtual void CompleteContent() { }
    public virtual void Dispose() => GC.SuppressFinalize(this);
}

/// <summary>Keeps the body in memory.</summary>
/// <remarks>Refuses one that is longer than <see cref="MaxLength"/>, since a server may send anything.</remarks>
public sealed class DownloadBuffer : DownloadHandler
{
    private byte[] _received = [];
    private int _count;
    private ulong _expected;

    public int MaxLength { get; init; } = 16 << 20;

    public override byte[] Data
    {
        get
        {
            if (_received.Length != _count) Array.Resize(ref _received, _count);
            return _received;
        }
    }

    protected internal override void ReceiveContentLength(ulong length) => _expected = length;

    protected internal override bool ReceiveData(byte[] chunk, int length)
    {
        if (_expected > (ulong)MaxLength || length > MaxLength - _count) return false;
        if (_count + length > _received.Length)
        {
            int doubled = Math.Min(MaxLength, _received.Length * 2);
            Array.Resize(ref _received, Math.Max(_count + length, Math.Max((int)_expected, doubled)));
        }
        chunk.AsSpan(0, length).CopyTo(_received.AsSpan(_count));
        _count += length;
        return true;
    }
}

/// <summary>Accepts or refuses a server by its certificate. Called on another thread.</summary>
public abstract class CertificateHandler
{
    /// <param name="errors">
    /// The errors that the default check has found, for example that the certificate is for another host name.
    /// </param>
    protected internal abstract bool Validate(byte[] certificate, SslPolicyErrors errors);
}
