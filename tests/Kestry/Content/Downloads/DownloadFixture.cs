using System.Security.Cryptography;
using System.Text;
using Kestry.Core;
using Kestry.Downloads;
using Servers;
using Files = Kestry.Downloads.Files;

namespace Kestry.Tests.Content.Downloads;

/// <summary>A device with downloaded content, and a content server with a folder of files.</summary>
internal sealed class DownloadFixture : IDisposable
{
    public const string Host = "content.example";

    private readonly TestContent _settings = new();
    private readonly ContentServer _server;

    public DownloadFixture(string host = Host)
    {
        _settings.Write("a/AssetDownloader/AssetDownloaderConfiguration.asset.json", $$"""{"type": "AssetDownloaderConfiguration", "_remoteHost": "{{host}}", "_signedCookiePairs": ["key=1", "sign=2"]}""");
        Folder = Directory.CreateDirectory(Path.Combine(App.UserFolder, "served")).FullName;
        _server = new ContentServer(Folder);
        StartServer();
    }

    public Play Play { get; } = new();
    public string Folder { get; }
    /// <summary>Changes the server's responses, by the path of the requested file.</summary>
    /// <remarks>Null stands for no response.</remarks>
    public Dictionary<string, Func<HostRequest, HostResponse, HostResponse?>> ResponseOverrides { get; } = [];
    public List<string> Calls { get; } = [];
    public List<HostRequest> DownloadCalls { get; } = [];
    /// <summary>The events of all requests, since the last call of <see cref="Download"/>.</summary>
    public List<string> Events { get; } = [];

    public void Dispose()
    {
        _settings.Dispose();
        Play.Dispose();
    }

    public void StartServer()
    {
        WebHosts.Serve(Host, call =>
        {
            var path = call.Address.AbsolutePath[1..];
            var name = Uri.UnescapeDataString(path.Split('/', 3)[^1]);
            Calls.Add($"{call.Method} {name}");
            if (call.Method == "GET") DownloadCalls.Add(call);
            var response = _server.Answer(call, path);
            return ResponseOverrides.TryGetValue(name, out var change) ? change(call, response) : response;
        });
    }

    /// <summary>Restarts the game and loads both manifests.</summary>
    public void Restart()
    {
        Play.Restart();
        StartServer();
        Calls.Clear();
        DownloadCalls.Clear();
        LoadManifests();
    }

    public void LoadManifests()
    {
        ManifestManager.InitializeManifest();
        Play.StepUntil(() => !ManifestManager.IsInitializing);
    }

    public byte[] Serve(string path, byte[] content)
    {
        var file = Path.Combine(Folder, path);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllBytes(file, content);
        return content;
    }

    /// <summary>Adds a file that was installed together with the app, and not downloaded.</summary>
    public void Install(string path, string text) => _settings.Write("packaged/Content/" + path, text);

    public byte[] Serve(string path, string text) => Serve(path, Encoding.UTF8.GetBytes(text));

    public static byte[] RandomBytes(int seed, int length)
    {
        var bytes = new byte[length];
        new Random(seed).NextBytes(bytes);
        return bytes;
    }

    public AssetDownloadRequest Start(string path)
    {
        var request = RequestFactory.CreateRequest(path);
        RecordEvents(request, path);
        request.StartDownload();
        return request;
    }

    public void RecordEvents(AssetDownloadRequest request, string name)
    {
        request.OnSucceeded += _ => Events.Add($"{name} succeeded");
        request.OnFailed += failed => Events.Add($"{name} {failed.FailReason}");
        request.OnCompleted += _ => Events.Add($"{name} completed");
    }

    /// <summary>Downloads a file, and waits until the request has ended.</summary>
    public AssetDownloadRequest Download(string path, float delta = 1 / 60f)
    {
        Events.Clear();
        var request = Start(path);
        Play.StepUntil(() => !request.IsInProgress, seconds: 400, delta);
        return request;
    }

    public static byte[]? ReadLocalFile(string path) => Files.PersistentAssets.ReadAllBytes(path);
    public static string HashOf(byte[] content) => Convert.ToHexStringLower(MD5.HashData(content));
}
