using System.Globalization;
using System.Net;
using System.Net.Http;
using System.Net.Http.Headers;
using System.Net.Security;
using System.Threading;
using System.Threading.Tasks;

namespace Engine;

public enum WebResult { InProgress, Success, ConnectionError, ProtocolError, DataError }

/// <summary>
/// One exchange with a web server, or with a host that <see cref="WebHosts"/> plays. All answers, also the quickest, come on the main thread
/// in a later frame.
/// </summary>
public sealed class WebRequest : IWait, IDisposable
{
    private const int ChunkLength = 1 << 20;
    private static readonly TimeSpan gathering = TimeSpan.FromMilliseconds(8);
    private static readonly HttpClient shared = Client(null, DecompressionMethods.All), plain = Client(null, DecompressionMethods.None);

    private readonly Dictionary<string, string> headers = new(StringComparer.OrdinalIgnoreCase);
    private readonly byte[]? body;
    private readonly CancellationTokenSource abort = new();
    private HttpClient? own;
    private HttpResponseMessage? response;
    private Operation? operation;
    private ulong expected;
    private Exception? breach;
    private byte[] chunk = [];                              // one for the whole answer

    private WebRequest(string method, Uri address, byte[]? body = null, string? contentType = null)
    {
        (Method, Address, this.body) = (method, address, body);
        if (contentType is not null) headers["Content-Type"] = contentType;
    }

    public static WebRequest Get(Uri address) => new("GET", address);
    public static WebRequest Head(Uri address) => new("HEAD", address);
    public static WebRequest Put(Uri address, byte[] body, string contentType) => new("PUT", address, body, contentType);
    public static WebRequest Post(Uri address, byte[] body, string contentType) => new("POST", address, body, contentType);

    public string Method { get; }
    public Uri Address { get; }

    /// <summary>Takes the body; keeps it in memory unless another one is set before sending.</summary>
    public DownloadHandler Handler { get; set; } = new DownloadBuffer();

    /// <summary>Who decides about the server's certificate, in place of the usual check.</summary>
    public CertificateHandler? Certificates { get; set; }

    /// <summary>The server must not pack it for the way: only then its length, and a part of it, are those of the file.</summary>
    public bool DisablesCompression { get; set; }

    /// <summary>Seconds until the headers have come. Some lines break without a word, and whoever waits for the answer would wait until the next start.</summary>
    public float HeaderTimeout { get; set; } = 60;

    public void SetHeader(string name, string value) => headers[name] = value;

    // ---- The answer ----

    public WebResult Result { get; private set; }
    public bool IsDone => Result != WebResult.InProgress;
    bool IWait.KeepsWaiting => !IsDone;
    /// <summary>-1 until there is an answer, 0 when there never was one.</summary>
    public long Status { get; private set; } = -1;
    /// <summary>Empty when all went well.</summary>
    public string Error { get; private set; } = "";
    public ulong Downloaded { get; private set; }
    public float Progress => Handler.Progress ?? (Result == WebResult.Success ? 1 : expected == 0 ? 0 : Math.Min(1, (float)((double)Downloaded / expected)));
    public IReadOnlyDictionary<string, string> ResponseHeaders { get; private set; } = new Dictionary<string, string>();

    public event Action<WebRequest>? Completed;

    // ---- The exchange ----

    public Operation Send()
    {
        if (operation is not null) throw new InvalidOperationException($"{Address} was asked already: make a new request");
        operation = new Operation();
        if (WebHosts.Find(Address) is { } host) FrameLoop.Post(() => AnswerFrom(host));
        else FrameLoop.Await(Ask(), Take, Fail);
        TaskRunner.Start(LimitSilence());
        return operation;
    }

    private IEnumerator LimitSilence()
    {
        double end = Clock.UnscaledTime + HeaderTimeout;
        yield return Wait.While(() => Status < 0 && Clock.UnscaledTime < end);
        if (Status < 0 && !abort.IsCancellationRequested) Fail(new TimeoutException($"No answer within {HeaderTimeout} seconds"));
    }

    /// <summary>It ends with the next frame, as a connection that broke.</summary>
    public void Abort()
    {
        if (operation is null || IsDone || abort.IsCancellationRequested) return;
        abort.Cancel();
        FrameLoop.Post(() => Fail(new IOException("Request aborted")));
    }

    public void Dispose()
    {
        abort.Cancel();
        response?.Dispose();
        own?.Dispose();
        Handler.Dispose();
    }

    private void AnswerFrom(Func<HostRequest, HostResponse?> host)
    {
        if (IsDone || abort.IsCancellationRequested) return;
        HostResponse? answer;
        try
        {
            answer = host(new HostRequest(Method, Address, headers, body ?? []));
        }
        catch (Exception e)
        {
            Fail(e);
            return;
        }
        if (answer is null) return;                         // this host never answers
        if (answer.Status == 0)
        {
            Fail(new IOException("Cannot connect to destination host"));
            return;
        }
        var given = new Dictionary<string, string>(answer.Headers ?? new Dictionary<string, string>(), StringComparer.OrdinalIgnoreCase);
        given.TryAdd("Content-Length", answer.Body.Length.ToString(CultureInfo.InvariantCulture));
        ulong length = ulong.Parse(given["Content-Length"], CultureInfo.InvariantCulture);
        Begin(answer.Status, given, length);
        if (Method != "HEAD" && answer.Body.Length > 0)
        {
            Try(() => Handler.Store(answer.Body, answer.Body.Length));
            if (IsDone || !Receive(answer.Body, answer.Body.Length)) return;
        }
        if (Method != "HEAD" && (ulong)answer.Body.Length < length) Fail(new IOException("The response ended prematurely"));
        else End();
    }

    private async Task<HttpResponseMessage> Ask()
    {
        using var message = new HttpRequestMessage(new HttpMethod(Method), Address);
        if (body is not null) message.Content = new ByteArrayContent(body);
        foreach (var (name, value) in headers)
            if (!message.Headers.TryAddWithoutValidation(name, value)) message.Content?.Headers.TryAddWithoutValidation(name, value);
        var client = Certificates is not null ? own = Client(Certificates, DisablesCompression ? DecompressionMethods.None : DecompressionMethods.All) : DisablesCompression ? plain : shared;
        return await client.SendAsync(message, HttpCompletionOption.ResponseHeadersRead, abort.Token).ConfigureAwait(false);
    }

    private void Take(HttpResponseMessage answer)
    {
        if (IsDone)
        {
            answer.Dispose();
            return;
        }
        response = answer;
        var given = new Dictionary<string, string>(StringComparer.OrdinalIgnoreCase);
        foreach (var (name, values) in ((IEnumerable<KeyValuePair<string, IEnumerable<string>>>)answer.Headers).Concat(answer.Content.Headers)) given[name] = string.Join(", ", values);
        Begin((int)answer.StatusCode, given, (ulong)(answer.Content.Headers.ContentLength ?? 0));
        if (Method == "HEAD") End();
        else FrameLoop.Await(answer.Content.ReadAsStreamAsync(abort.Token), ReadOn, Fail);
    }

    /// <summary>A frame takes what came in a few milliseconds, so that a slow line shows progress and a fast one needs few frames.</summary>
    private void ReadOn(Stream stream)
    {
        if (IsDone) return;
        FrameLoop.Await(Gather(stream), length =>
        {
            if (IsDone) return;
            if (length == 0) End();
            else if (Receive(chunk, length)) ReadOn(stream);
        }, Fail);
    }

    private async Task<int> Gather(Stream stream)
    {
        if (breach is not null) throw breach;
        if (chunk.Length == 0) chunk = new byte[expected is > 0 and < ChunkLength ? expected : ChunkLength];
        int length = 0;
        for (double end = Clock.RealTime + gathering.TotalSeconds; length < chunk.Length && (length == 0 || Clock.RealTime < end);)
        {
            try
            {
                int read = await stream.ReadAsync(chunk.AsMemory(length), abort.Token).ConfigureAwait(false);
                if (read == 0) break;
                length += read;
            }
            catch (Exception e) when (length > 0 && !abort.IsCancellationRequested)
            {
                breach = e;                                  // what came before it is handed on first
                break;
            }
        }
        if (length > 0) Handler.Store(chunk, length);
        return length;
    }

    private void Begin(int status, IReadOnlyDictionary<string, string> given, ulong length)
    {
        (Status, ResponseHeaders, expected) = (status, given, length);
        Try(() => Handler.ReceiveContentLength(length));
    }

    private bool Receive(byte[] data, int length)
    {
        bool goesOn = false;
        Try(() => goesOn = Handler.ReceiveData(data, length));
        if (IsDone) return false;
        if (goesOn) Downloaded += (ulong)length;
        else Finish(WebResult.DataError, "The handler refused the data");
        return goesOn;
    }

    private void End()
    {
        Try(Handler.CompleteContent);
        if (IsDone) return;
        if (Status >= 400) Finish(WebResult.ProtocolError, $"HTTP/1.1 {Status} {(HttpStatusCode)Status}");
        else Finish(WebResult.Success, "");
    }

    private void Try(Action step)
    {
        try
        {
            step();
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
        (Result, Error) = (result, error);
        if (result is not WebResult.Success) abort.Cancel();
        response?.Dispose();
        Guard.Raise(Completed, this);
        operation!.Finish();
    }

    private static HttpClient Client(CertificateHandler? certificates, DecompressionMethods unpacked)
    {
        var handler = new SocketsHttpHandler { AutomaticDecompression = unpacked, PooledConnectionLifetime = TimeSpan.FromMinutes(5), UseCookies = false };
        if (certificates is not null)
            handler.SslOptions.RemoteCertificateValidationCallback = (_, certificate, _, found) => certificate is not null && certificates.Validate(certificate.GetRawCertData(), found);
        var client = new HttpClient(handler) { Timeout = Timeout.InfiniteTimeSpan };
        client.DefaultRequestHeaders.UserAgent.Add(new ProductInfoHeaderValue(Uri.EscapeDataString(App.ProductName), App.Version));
        return client;
    }
}

/// <summary>Takes an answer's body piece by piece, on the main thread.</summary>
public abstract class DownloadHandler : IDisposable
{
    /// <summary>What there is to read of it.</summary>
    public virtual byte[] Data => [];
    public string Text => System.Text.Encoding.UTF8.GetString(Data);

    /// <summary>0 to 1, when it knows better than a count of bytes.</summary>
    protected internal virtual float? Progress => null;

    /// <summary>0 when the server does not tell.</summary>
    protected internal virtual void ReceiveContentLength(ulong length) { }
    /// <summary>For what takes time, such as writing: gets each piece first, on another thread as a rule, also while the main one ends the exchange.</summary>
    protected internal virtual void Store(byte[] chunk, int length) { }
    /// <summary>False ends the exchange. The array is used again for the next piece.</summary>
    protected internal abstract bool ReceiveData(byte[] chunk, int length);
    protected internal virtual void CompleteContent() { }
    public virtual void Dispose() => GC.SuppressFinalize(this);
}

/// <summary>Keeps the body in memory, and so takes none that is too long for it: what lies on a server may be anything.</summary>
public sealed class DownloadBuffer : DownloadHandler
{
    private byte[] received = [];
    private int count;
    private ulong expected;

    public int MaxLength { get; init; } = 16 << 20;

    public override byte[] Data
    {
        get
        {
            if (received.Length != count) Array.Resize(ref received, count);
            return received;
        }
    }

    protected internal override void ReceiveContentLength(ulong length) => expected = length;

    protected internal override bool ReceiveData(byte[] chunk, int length)
    {
        if (expected > (ulong)MaxLength || length > MaxLength - count) return false;
        if (count + length > received.Length) Array.Resize(ref received, Math.Max(count + length, Math.Max((int)expected, Math.Min(MaxLength, received.Length * 2))));
        chunk.AsSpan(0, length).CopyTo(received.AsSpan(count));
        count += length;
        return true;
    }
}

/// <summary>Accepts or refuses a server by its certificate. Asked on another thread.</summary>
public abstract class CertificateHandler
{
    /// <param name="found">What the usual check has against it, the name of the host included.</param>
    protected internal abstract bool Validate(byte[] certificate, SslPolicyErrors found);
}
