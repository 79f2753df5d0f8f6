using System.Globalization;
using System.Net;
using System.Net.Sockets;
using System.Threading;
using System.Threading.Tasks;

namespace Servers;

/// <summary>An HTTP server that only accepts requests from this machine.</summary>
public sealed class LocalHttpServer : IDisposable
{
    private const int ChunkLength = 1 << 16;

    private HttpListener _listener = null!;
    private readonly Lock _handlerLock = new();
    private readonly Func<HostRequest, HostResponse?> _handler;

    /// <param name="port">If it is 0 or already in use, a free port is used instead.</param>
    /// <param name="handler">
    /// Returns the response to a request, or null to never respond. Only one request is handled at a time.
    /// </param>
    public LocalHttpServer(int port, Func<HostRequest, HostResponse?> handler)
    {
        _handler = handler;
        while (port == 0 || !TryOpen(port)) port = FindFreePort();
        Address = new Uri($"http://127.0.0.1:{port}/");
        _ = Task.Run(Listen);
    }

    public Uri Address { get; }
    /// <summary>In kilobytes per second. 0 means no limit.</summary>
    public int Speed { get; init; }
    /// <summary>Sends the body again and again, regardless of the length in the header.</summary>
    public bool IsEndless { get; init; }

    /// <summary>Sends neither the length nor an entity tag, like many servers that generate their responses.</summary>
    public bool IsDynamic { get; init; }

    public void Dispose() => _listener.Close();

    private bool TryOpen(int port)
    {
        _listener = new HttpListener();
        _listener.Prefixes.Add($"http://127.0.0.1:{port}/");
        try
        {
            _listener.Start();
            return true;
        }
        catch (HttpListenerException)
        {
            return false;
        }
    }

    private static int FindFreePort()
    {
        using var probe = new TcpListener(IPAddress.Loopback, 0);
        probe.Start();
        return ((IPEndPoint)probe.LocalEndpoint).Port;
    }

    private async Task Listen()
    {
        while (_listener.IsListening)
            try
            {
                var context = await _listener.GetContextAsync();
                _ = Task.Run(() => Answer(context));
            }
            catch (Exception e) when (e is HttpListenerException or ObjectDisposedException)
            {
                // The listener was closed, or the client has disconnected.
            }
    }

    private async Task Answer(HttpListenerContext context)
    {
        var (request, response) = (context.Request, context.Response);
        try
        {
            var body = new MemoryStream();
            await request.InputStream.CopyToAsync(body);
            var headers = request.Headers.AllKeys
                .OfType<string>()
                .ToDictionary(static name => name, name => request.Headers[name]!, StringComparer.OrdinalIgnoreCase);
            var hostRequest = new HostRequest(request.HttpMethod, request.Url!, headers, body.ToArray());
            HostResponse? result;
            lock (_handlerLock) result = _handler(hostRequest);
            if (result is null) return;                       // simulates a server that never responds
            await Write(response, result, request.HttpMethod == "HEAD");
        }
        catch (Exception e) when (e is IOException or HttpListenerException or ObjectDisposedException)
        {
            response.Abort();                                // the client has disconnected
        }
        catch (Exception e)
        {
            Console.Error.WriteLine($"{request.HttpMethod} {request.Url!.AbsolutePath}: {e}");
            response.StatusCode = 500;
            response.Close();
        }
    }

    private async Task Write(HttpListenerResponse response, HostResponse result, bool isHead)
    {
        response.StatusCode = result.Status;
        response.ContentLength64 = result.Body.Length;
        foreach (var (name, value) in result.Headers ?? new Dictionary<string, string>())
            if (name == "Content-Length") response.ContentLength64 = long.Parse(value, CultureInfo.InvariantCulture);
            else if (name != "ETag" || !IsDynamic) response.Headers[name] = value;
        response.SendChunked = IsDynamic || IsEndless && !isHead;
        if (!isHead)
            do await Send(response, result.Body);
            while (IsEndless);
        if (!isHead && result.Body.Length < response.ContentLength64) response.Abort();
        else response.Close();
    }

    private async Task Send(HttpListenerResponse response, byte[] body)
    {
        for (int at = 0; at < body.Length; at += ChunkLength)
        {
            var chunk = body.AsMemory(at, Math.Min(ChunkLength, body.Length - at));
            await response.OutputStream.WriteAsync(chunk);
            if (Speed > 0) await Task.Delay(TimeSpan.FromSeconds(chunk.Length / 1024.0 / Speed));
        }
    }
}
