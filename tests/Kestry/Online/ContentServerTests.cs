using System.Text;
using Kestry.Serialization.Json;
using Servers;

namespace Kestry.Tests.Online;

public sealed class ContentServerTests : IDisposable
{
    private const string Tag = "\"3858f62230ac3c915f300c664312c63f\"";           // of "foobar"

    private readonly Play play = new();
    private readonly string folder;
    private readonly ContentServer server;
    private readonly LocalHttpServer listener;

    public ContentServerTests()
    {
        folder = Path.Combine(App.PersistentFolder, "served");
        server = new ContentServer(folder);
        File.WriteAllText(Path.Combine(folder, "songs.txt"), "foobar");
        File.WriteAllText(Path.Combine(folder, "..", "secret.txt"), "no");
        WebHosts.Fallback = null;
        listener = new LocalHttpServer(0, call => server.Answer(call, call.Address.AbsolutePath[1..]));
    }

    public void Dispose()
    {
        listener.Dispose();
        play.Dispose();
    }

    private WebRequest SendRequest(string path, string method = "GET", params (string Name, string Value)[] headers)
    {
        var address = new Uri(listener.Address, "1.0.0/dev/" + path);
        var request = method == "HEAD" ? WebRequest.Head(address) : WebRequest.Get(address);
        foreach (var (name, value) in headers) request.SetHeader(name, value);
        request.Send();
        play.StepUntil(() => request.IsDone);
        return request;
    }

    [Theory]
    [InlineData("bytes=2-", null, 206, "obar", "bytes 2-5/6"), InlineData("bytes=1-2", null, 206, "oo", "bytes 1-2/6"), InlineData("bytes=-2", null, 206, "ar", "bytes 4-5/6")]
    [InlineData("bytes=2-", Tag, 206, "obar", "bytes 2-5/6"), InlineData("bytes=2-", "\"of an older version\"", 200, "foobar", null)]
    [InlineData("bytes=6-", null, 416, "", "bytes */6"), InlineData("nonsense", null, 200, "foobar", null)]
    public void Content_server_supports_range_requests(string range, string? tag, int status, string text, string? contentRange)
    {
        using var request = SendRequest("songs.txt", "GET", tag is null ? [("Range", range)] : [("Range", range), ("If-Range", tag)]);
        Assert.Equal((status, text, contentRange), ((int)request.Status, request.Handler.Text, request.ResponseHeaders.GetValueOrDefault("Content-Range")));
    }

    [Fact]
    public void Manifest_lists_the_current_files()
    {
        using var head = SendRequest("songs.txt", "HEAD");
        Assert.Equal(("6", Tag), (head.ResponseHeaders["Content-Length"], head.ResponseHeaders["ETag"]));
        Directory.CreateDirectory(Path.Combine(folder, "Bundles"));
        File.WriteAllText(Path.Combine(folder, "Bundles", "new.txt"), "x");
        using var manifest = SendRequest("Manifest.json");
        var files = manifest.Handler.Text.HashtableFromJson();
        Assert.Equal(["Bundles/new.txt", "songs.txt"], files.Keys.Cast<string>().Order());
        Assert.Equal(Tag.Trim('"'), ((Hashtable)files["songs.txt"]!)["hash"]);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Fault_injection_cuts_off_real_and_simulated_responses(bool isReal)
    {
        var faults = new FaultInjection { MaxResponseLength = 4 };
        HostResponse Respond(HostRequest call) => faults.Apply(server.Answer(call, call.Address.AbsolutePath[1..]));
        using var cuttingListener = new LocalHttpServer(0, Respond);
        if (!isReal) WebHosts.Fallback = Respond;
        using var request = WebRequest.Get(new Uri(cuttingListener.Address, "1.0.0/dev/songs.txt"));
        request.Send();
        play.StepUntil(() => request.IsDone);
        Assert.Equal((WebResult.ConnectionError, 200L, "foob"), (request.Result, request.Status, request.Handler.Text));
    }

    [Theory, InlineData("%2e%2e%2fsecret.txt"), InlineData("..%2fsecret.txt"), InlineData("%2fetc%2fpasswd"), InlineData("a%00b"), InlineData("nothing.txt"), InlineData("")]
    public void Content_server_only_sends_existing_files_in_its_folder(string path)
    {
        using var request = SendRequest(path);
        Assert.Equal(404, request.Status);
    }
}
