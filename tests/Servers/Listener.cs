using System.Globalization;
using System.Net;
using System.Net.Sockets;
using System.Threading;
using System.Threading.Tasks;

namespace Servers;

/// <summary>Gives calls from this machine, and from no other one, to whoever answers them.</summary>
public sealed class Listener : IDisposable
{
    private const int PieceLength = 1 << 16;

    private HttpListener listener = null!;
    private readonly Lock turn = new();
    private readonly Func<HostRequest, HostResponse?> answer;

    /// <param name="port">Another one is taken when it is not free, or 0.</param>
    public Listener(int port, Func<HostRequest, HostResponse?> answer)
    {
        this.answer = answer;
        while (port == 0 || !TryOpen(port)) port = FindFreePort();
        Address = new Uri($"http://127.0.0.1:{port}/");
        _ = Task.Run(Listen);
    }

    public Uri Address { get; }
    /// <summary>In kilobytes a second; 0 for no limit.</summary>
    public int Speed { get; init; }
    /// <summary>Sends the body again and again, whatever length it told before.</summary>
    public bool IsEndless { get; init; }

    public void Dispose() => listener.Close();

    private bool TryOpen(int port)
    {
        listener = new HttpListener();
        listener.Prefixes.Add($"http://127.0.0.1:{port}/");
        try
        {
            listener.Start();
            return true;
        }
        catch (HttpListenerException)
        {
            return false;
        }
    }

    private static int FindFreePort()
    {
        using var attempt = new TcpListener(IPAddress.Loopback, 0);
        attempt.Start();
        return ((IPEndPoint)attempt.LocalEndpoint).Port;
    }

    private async Task Listen()
    {
        while (listener.IsListening)
            try
            {
                var call = await listener.GetContextAsync();
                _ = Task.Run(() => Answer(call));
            }
            catch (Exception e) when (e is HttpListenerException or ObjectDisposedException)
            {
                // It was closed, or somebody has hung up.
            }
    }

    private async Task Answer(HttpListenerContext context)
    {
        var (request, response) = (context.Request, context.Response);
        try
        {
            var body = new MemoryStream();
            await request.InputStream.CopyToAsync(body);
            var headers = request.Headers.AllKeys.OfType<string>().ToDictionary(static name => name, name => request.Headers[name]!, StringComparer.OrdinalIgnoreCase);
            HostResponse? given;
            lock (turn) given = answer(new HostRequest(request.HttpMethod, request.Url!, headers, body.ToArray()));
            if (given is null) return;                       // it never answers
            await Write(response, given, request.HttpMethod == "HEAD");
        }
        catch (Exception e) when (e is IOException or HttpListenerException or ObjectDisposedException)
        {
            response.Abort();                                // nobody listens any more
        }
        catch (Exception e)
        {
            Console.Error.WriteLine($"{request.HttpMethod} {request.Url!.AbsolutePath}: {e}");
            response.StatusCode = 500;
            response.Close();
        }
    }

    private async Task Write(HttpListenerResponse response, HostResponse given, bool isHead)
    {
        response.StatusCode = given.Status;
        response.ContentLength64 = given.Body.Length;
        foreach (var (name, value) in given.Headers ?? new Dictionary<string, string>())
            if (name == "Content-Length") response.ContentLength64 = long.Parse(value, CultureInfo.InvariantCulture);
            else response.Headers[name] = value;
        response.SendChunked = IsEndless && !isHead;
        if (!isHead)
            do await Send(response, given.Body);
            while (IsEndless);
        if (!isHead && given.Body.Length < response.ContentLength64) response.Abort();
        else response.Close();
    }

    private async Task Send(HttpListenerResponse response, byte[] body)
    {
        for (int at = 0; at < body.Length; at += PieceLength)
        {
            var piece = body.AsMemory(at, Math.Min(PieceLength, body.Length - at));
            await response.OutputStream.WriteAsync(piece);
            if (Speed > 0) await Task.Delay(TimeSpan.FromSeconds(piece.Length / 1024.0 / Speed));
        }
    }
}
