using System.Text;
using Kestry.Serialization.Json;
using Servers;

namespace Kestry.Tests.Online;

public sealed class ContentServerTests : IDisposable
{
    private const string Tag = "\"3858f62230ac3c915f300c664312c63f\"";           // of "foobar"

    private readonly Play _play = new();
    private readonly string _folder;
    private readonly ContentServer _server;
    private readonly LocalHttpServer _listener;

    public ContentServerTests()
    {
        _folder = Path.Combine(App.PersistentFolder, "served");
        _server = new ContentServer(_folder);
        File.WriteAllText(Path.Combine(_folder, "songs.txt"), "foobar");
        File.WriteAllText(Path.Combine(_folder, "..", "secret.txt"), "no");
        WebHosts.Fallback = null;
        _listener = new LocalHttpServer(0, call => _server.Answer(call, call.Address.AbsolutePath[1..]));
    }

    public void Dispose()
    {
        _listener.Dispose();
        _play.Dispose();
    }

    private WebRequest SendRequest(string path, string method = "GET", params (string Name, string Value)[] headers)
    {
        var address = new Uri(_listener.Address, "1.0.0/dev/" + path);
        var request = method == "HEAD" ? WebRequest.Head(address) : WebRequest.Get(address);
        foreach (var (name, value) in headers) request.SetHeader(name, value);
        request.Send();
        _play.StepUntil(() => request.IsDone);
        return request;
    }

    [Theory]
    [InlineData("bytes=2-", null, 206, "obar", "bytes 2-5/6"), InlineData("bytes=1-2", null, 206, "oo", "bytes 1-2/6"), InlineData("bytes=-2", null, 206, "ar", "bytes 4-5/6")]
    [InlineData("bytes=2-", Tag, 206, "obar", "bytes 2-5/6"), InlineData("bytes=2-", "\"of an older version\"", 200, "foobar", null)]
    [InlineData("bytes=6-", null, 416, "", "bytes */6"), InlineData("nonsense", null, 200, "foobar", null)]
    public void Content_server_supports_range_requests(
        string range, string? tag, int status, string text, string? contentRange)
    {
        using var request = SendRequest("songs.txt", "GET", tag is null ? [("Range", range)] : [("Range", range), ("If-Range", tag)]);
        var actualRange = request.ResponseHeaders.GetValueOrDefault("Content-Range");
        Assert.Equal((status, text, contentRange), ((int)request.Status, request.Handler.Text, actualRange));
    }

    [Fact]
    public void Manifest_lists_the_current_files()
    {
        using var head = SendRequest("songs.txt", "HEAD");
        Assert.Equal(("6", Tag), (head.ResponseHeaders["Content-Length"], head.ResponseHeaders["ETag"]));
        Directory.CreateDirectory(Path.Combine(_folder, "Bundles"));
        File.WriteAllText(Path.Combine(_folder, "Bundles", "new.txt"), "x");
        using var manifest = SendRequest("Manifest.json");
        var files = manifest.Handler.Text.HashtableFromJson();
        Assert.Equal(["Bundles/new.txt", "songs.txt"], files.Keys.Cast<string>().Order());
        Assert.Equal(Tag.Trim('"'), ((Hashtable)files["songs.txt"]!)["hash"]);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Fault_injection_cuts_off_real_and_simulated_responses(bool isReal)
    {
        var faults = new FaultInjection { MaxResponseLength = 4 };
        HostResponse Respond(HostRequest call) => faults.Apply(_server.Answer(call, call.Address.AbsolutePath[1..]));
        using var cuttingListener = new LocalHttpServer(0, Respond);
        if (!isReal) WebHosts.Fallback = Respond;
        using var request = WebRequest.Get(new Uri(cuttingListener.Address, "1.0.0/dev/songs.txt"));
        request.Send();
        _play.StepUntil(() => request.IsDone);
        Assert.Equal((WebResult.ConnectionError, 200L, "foob"), (request.Result, request.Status, request.Handler.Text));
    }

    [Theory, InlineData("%2e%2e%2fsecret.txt"), InlineData("..%2fsecret.txt"), InlineData("%2fetc%2fpasswd"), InlineData("a%00b"), InlineData("nothing.txt"), InlineData("")]
    public void Content_server_only_sends_existing_files_in_its_folder(string path)
    {
        using var request = SendRequest(path);
        Assert.Equal(404, request.Status);
    }
}
