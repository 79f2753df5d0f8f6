using System.Net;
using System.Net.Security;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using System.Threading;
using System.Threading.Tasks;

namespace Engine.Tests;

public sealed class WebTests
{
    private static readonly Uri s_page = new("http://toys.example/shelf/page.txt");

    [Theory]
    [InlineData(200, WebResult.Success, ""), InlineData(303, WebResult.Success, ""), InlineData(304, WebResult.Success, "")]
    [InlineData(302, WebResult.ProtocolError, "302"), InlineData(404, WebResult.ProtocolError, "404")]
    [InlineData(0, WebResult.ConnectionError, "connect")]
    public void Request_completes_in_a_later_frame_with_its_result(int status, WebResult result, string error)
    {
        using var play = new Play();
        WebHosts.Serve("toys.example", call =>
        {
            var text = $"{call.Method} {call.Headers["X-Toy"]} {Encoding.UTF8.GetString(call.Body)}";
            return new HostResponse(status, Encoding.UTF8.GetBytes(text));
        });
        using var request = WebRequest.Put(s_page, "drum"u8.ToArray(), "text/plain");
        request.SetHeader("X-Toy", "yes");
        int callCount = 0;
        request.Completed += _ => callCount++;

        var operation = request.Send();
        Assert.Equal(
            (false, -1L, WebResult.InProgress, 0),
            (operation.IsDone, request.Status, request.Result, callCount));
        play.Step();

        Assert.Equal((true, (long)status, result, 1), (operation.IsDone, request.Status, request.Result, callCount));
        Assert.Contains(error, request.Error);
        Assert.Equal(error.Length == 0, request.Error.Length == 0);
        if (status > 0) Assert.Equal("PUT yes drum", request.Handler.Text);
    }

    [Theory, InlineData(2, true), InlineData(61, false)]
    public void Request_without_a_response_times_out_after_a_minute(int seconds, bool isRunning)
    {
        using var play = new Play();
        WebHosts.Serve("toys.example", _ => null);
        using var request = WebRequest.Head(s_page);
        request.Send();
        play.StepFor(seconds);
        Assert.Equal(isRunning, !request.IsDone);
        request.Abort();
        play.Step();
        Assert.Equal((WebResult.ConnectionError, 0L), (request.Result, request.Status));
    }

    [Fact]
    public void Response_that_stops_arriving_times_out_after_two_minutes()
    {
        using var play = new Play();
        WebHosts.Fallback = null;
        // Otherwise, the first frame would wait for the whole response.
        FrameLoop.WaitsForWork = false;
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        using var request = WebRequest.Get(new Uri($"http://{listener.LocalEndpoint}/"));
        request.Send();
        using var server = listener.AcceptTcpClient();
        server.GetStream().Write("HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\n"u8);
        play.StepUntil(() => request.Status == 200, delta: 1e-5f);
        for (ulong length = 1; length < 4; length++)         // slow, but steady
        {
            play.StepFor(110);
            server.GetStream().Write("a"u8);
            play.StepUntil(() => request.Downloaded == length, delta: 1e-5f);
        }
        play.StepFor(119);
        Assert.False(request.IsDone);
        play.StepFor(2);
        Assert.Equal(WebResult.ConnectionError, request.Result);
    }

    [Fact]
    public void Simulated_host_serves_no_files_outside_of_its_folder()
    {
        using var play = new Play();
        var folder = Directory.CreateDirectory(Path.Combine(App.PersistentFolder, "pages", "shelf")).Parent!.FullName;
        File.WriteAllText(Path.Combine(folder, "shelf", "page.txt"), "drum");
        File.WriteAllText(Path.Combine(folder, "..", "secret.txt"), "no");
        WebHosts.ServeFolder("toys.example", folder);
        using var found = WebRequest.Get(s_page);
        using var secret = WebRequest.Get(new Uri("http://toys.example/shelf/%2e%2e%2f%2e%2e%2fsecret.txt"));
        found.Send();
        secret.Send();
        play.Step();
        Assert.Equal("drum", found.Handler.Text);
        Assert.Equal(404, secret.Status);
    }

    private sealed class Counter(int stopAfter) : DownloadHandler
    {
        public ulong Expected { get; private set; }
        public int Received { get; private set; }
        public bool IsComplete { get; private set; }
        protected override void ReceiveContentLength(ulong length) => Expected = length;
        protected override bool ReceiveData(byte[] chunk, int length) => (Received += length) <= stopAfter;
        protected override void CompleteContent() => IsComplete = true;
    }

    [Theory]
    [InlineData(int.MaxValue, WebResult.Success)]
    [InlineData(1000, WebResult.DataError)]
    public void Response_of_a_real_server_is_received_in_chunks(int stopAfter, WebResult result)
    {
        using var play = new Play();
        WebHosts.Fallback = null;
        const int length = 3_000_000;
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        var server = Serve(listener, $"HTTP/1.1 206 Partial Content\r\nContent-Length: {length}\r\nETag: \"toy\"", new byte[length]);
        var counter = new Counter(stopAfter);
        using var request = WebRequest.Get(new Uri($"http://127.0.0.1:{((IPEndPoint)listener.LocalEndpoint).Port}/"));
        request.Handler = counter;

        request.Send();
        play.StepUntil(() => request.IsDone);

        Assert.Equal(
            (result, 206L, (ulong)length, "\"toy\""),
            (request.Result, request.Status, counter.Expected, request.ResponseHeaders["etag"]));
        Assert.Equal(result == WebResult.Success, counter.IsComplete);
        if (counter.IsComplete) Assert.Equal((length, 1f), (counter.Received, request.Progress));
        server.Join();
    }

    [Theory, InlineData(4_000_000, WebResult.Success), InlineData(2_000_000, WebResult.DataError)]
    public void Download_buffer_refuses_responses_above_its_maximum_length(int maxLength, WebResult result)
    {
        using var play = new Play();
        WebHosts.Fallback = null;
        var body = new byte[3_000_000];
        new Random(1).NextBytes(body);
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        // The response has no Content-Length, so its size is not known in advance.
        var server = Serve(listener, "HTTP/1.1 200 OK", body);
        using var request = WebRequest.Get(new Uri($"http://{listener.LocalEndpoint}/"));
        request.Handler = new DownloadBuffer { MaxLength = maxLength };

        request.Send();
        play.StepUntil(() => request.IsDone);

        Assert.Equal(result, request.Result);
        if (result == WebResult.Success) Assert.True(body.AsSpan().SequenceEqual(request.Handler.Data));
        server.Join();
    }

    /// <summary>Responds to a single request on another thread, and then closes the connection.</summary>
    private static Thread Serve(TcpListener listener, string head, byte[] body)
    {
        listener.Start();
        var server = new Thread(() =>
        {
            using var client = listener.AcceptTcpClient();
            using var stream = client.GetStream();
            _ = stream.Read(new byte[4096]);
            try
            {
                stream.Write(Encoding.ASCII.GetBytes(head + "\r\nConnection: close\r\n\r\n"));
                stream.Write(body);
            }
            catch (IOException)
            {
                // The client has closed the connection, as some test cases expect.
            }
        });
        server.Start();
        return server;
    }

    /// <summary>
    /// The expected call is the one that the server receives after the redirect. "key" stands for the Authorization
    /// header.
    /// </summary>
    [Theory]
    [InlineData("GET", "302 Found", "/new", "GET /new key "), InlineData("GET", "302 Found", "http://OTHER/new", "GET /new ")]
    [InlineData("POST", "301 Moved Permanently", "/new", "POST /new key drum"), InlineData("POST", "308 Permanent Redirect", "/new", "POST /new key drum")]
    [InlineData("POST", "302 Found", "http://OTHER/toys?a=1", "POST /toys?a=1 drum")]
    [InlineData("POST", "302 Found", "/toys?a=1", "GET /toys?a=1 key "), InlineData("POST", "302 Found", "http://OTHER/toys", "GET /toys ")]
    [InlineData("POST", "303 See Other", "/new", "GET /new key ")]
    public void Redirected_request_only_repeats_its_body_if_the_server_has_moved(
        string method,
        string status,
        string location,
        string expectedCall)
    {
        using var play = new Play();
        WebHosts.Fallback = null;
        static string Echo(string call) => Respond("200 OK", $"{call.Split(" HTTP")[0]} {(call.Contains("Authorization: key") ? "key " : "")}{call.Split("\r\n\r\n")[1]}");
        int calls = 0;
        using var other = Serve(Echo);
        using var server = Serve(call =>
        {
            if (calls++ > 0) return Echo(call);
            var newAddress = location.Replace("OTHER", $"{other.LocalEndpoint}");
            return Respond($"{status}\r\nLocation: {newAddress}", "");
        });
        var address = new Uri($"http://{server.LocalEndpoint}/toys?a=1");
        using var request = method == "GET" ? WebRequest.Get(address) : WebRequest.Post(address, "drum"u8.ToArray(), "text/plain");
        request.SetHeader("Authorization", "key");
        request.Send();
        play.StepUntil(() => request.IsDone);
        Assert.Equal((WebResult.Success, expectedCall), (request.Result, request.Handler.Text));
    }

    [Theory, InlineData("/missing"), InlineData("http://127.0.0.1:9/unreachable")]
    public void Received_data_counts_as_delivered_even_if_the_result_page_fails(string location)
    {
        using var play = new Play();
        WebHosts.Fallback = null;
        using var server = Serve(call => call.StartsWith("POST") ? Respond($"303 See Other\r\nLocation: {location}", "") : Respond("404 Not Found", ""));
        using var request = WebRequest.Post(new Uri($"http://{server.LocalEndpoint}/"), "drum"u8.ToArray(), "text/plain");
        request.Send();
        play.StepUntil(() => request.IsDone);
        Assert.Equal((WebResult.Success, ""), (request.Result, request.Error));
    }

    [Fact]
    public void Endless_redirects_end_after_a_few_requests()
    {
        using var play = new Play();
        WebHosts.Fallback = null;
        int calls = 0;
        using var server = Serve(_ => Respond($"302 Found\r\nLocation: /{++calls}", "login page"));
        using var request = WebRequest.Get(new Uri($"http://{server.LocalEndpoint}/"));
        request.Send();
        play.StepUntil(() => request.IsDone);
        Assert.Equal((WebResult.ProtocolError, 6), (request.Result, calls));
    }

    private sealed class AcceptedCertificate : CertificateHandler
    {
        protected override bool Validate(byte[] certificate, SslPolicyErrors errors) => true;
    }

    [Fact]
    public void Data_sent_over_HTTPS_is_never_repeated_over_HTTP()
    {
        using var play = new Play();
        WebHosts.Fallback = null;
        using var key = RSA.Create(2048);
        var template = new CertificateRequest("CN=toys", key, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
        var start = DateTimeOffset.UnixEpoch;
        using var certificate = template.CreateSelfSigned(start, start.AddYears(200));
        string received = "";
        using var unencrypted = Serve(call => Respond("200 OK", received = call));
        using var server = Serve(_ => Respond($"308 Permanent Redirect\r\nLocation: http://{unencrypted.LocalEndpoint}/", ""), certificate);
        using var request = WebRequest.Post(new Uri($"https://{server.LocalEndpoint}/"), "drum"u8.ToArray(), "text/plain");
        request.Certificates = new AcceptedCertificate();
        request.Send();
        play.StepUntil(() => request.IsDone);
        Assert.Equal((WebResult.ProtocolError, 308L, ""), (request.Result, request.Status, received));
    }

    private static string Respond(string status, string body) => $"HTTP/1.1 {status}\r\nContent-Length: {body.Length}\r\nConnection: close\r\n\r\n{body}";

    /// <summary>Responds to all requests on another thread, until the listener is disposed.</summary>
    /// <param name="certificate">Encrypts the connections, if it isn't null.</param>
    private static TcpListener Serve(Func<string, string> respond, X509Certificate? certificate = null)
    {
        var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        new Thread(() =>
        {
            try
            {
                while (true)
                {
                    using var client = listener.AcceptTcpClient();
                    using var encrypted = certificate is null ? null : new SslStream(client.GetStream());
                    encrypted?.AuthenticateAsServer(certificate!);
                    var stream = encrypted ?? (Stream)client.GetStream();
                    var call = new byte[4096];
                    int length = stream.Read(call);
                    stream.Write(Encoding.ASCII.GetBytes(respond(Encoding.ASCII.GetString(call, 0, length))));
                }
            }
            catch (Exception e) when (e is SocketException or InvalidOperationException)
            {
                // The listener was disposed, either while it was waiting for the next request or before.
            }
        }).Start();
        return listener;
    }

    /// <summary>The silent addresses accept no connection, and don't refuse it either.</summary>
    [Theory, InlineData("::1", 200, true), InlineData("127.0.0.2", 5, true), InlineData("127.0.0.2", 200, false)]
    public async Task Server_with_dead_addresses_is_reached_within_seconds(string address, int count, bool isSilent)
    {
        using var server = new TcpListener(IPAddress.Loopback, 0);
        server.Start();
        var dead = new IPEndPoint(IPAddress.Parse(address), ((IPEndPoint)server.LocalEndpoint).Port);
        using var silent = new TcpListener(dead);
        using var waiting = new TcpClient(dead.AddressFamily);
        if (isSilent)
        {
            silent.Start(0);
            // Fills the queue of this server, which then ignores further connections.
            await waiting.ConnectAsync(dead);
        }
        using var timeout = new CancellationTokenSource(TimeSpan.FromSeconds(15));
        IPAddress[] addresses = [.. Enumerable.Repeat(dead.Address, count), IPAddress.Loopback];
        using var connection = await ServerConnection.Connect(addresses, dead.Port, timeout.Token);
        Assert.Equal(server.LocalEndpoint, connection.RemoteEndPoint);
        // The remaining attempts would otherwise last until the timeout, and only then return the connection.
        Assert.False(timeout.IsCancellationRequested);
    }

    [Fact]
    public void Refused_connection_is_a_connection_error()
    {
        using var play = new Play();
        WebHosts.Fallback = null;
        using var request = WebRequest.Get(new Uri("http://127.0.0.1:9/"));
        request.Send();
        play.StepUntil(() => request.IsDone);
        Assert.Equal((WebResult.ConnectionError, 0L), (request.Result, request.Status));
        Assert.NotEmpty(request.Error);
    }
}
