using System.Security.Cryptography;
using System.Text;
using Kestry.Core;
using Kestry.Downloads;
using Servers;
using Files = Kestry.Downloads.Files;

namespace Kestry.Tests.Content.Downloads;

/// <summary>A device, and the maker's server with a folder of content.</summary>
internal sealed class DownloadFixture : IDisposable
{
    public const string Host = "content.example";

    private readonly TestContent settings = new();
    private readonly ContentServer server;

    public DownloadFixture(string host = Host)
    {
        settings.Write("a/AssetDownloader/AssetDownloaderConfiguration.asset.json", $$"""{"type": "AssetDownloaderConfiguration", "_remoteHost": "{{host}}", "_signedCookiePairs": ["key=1", "sign=2"]}""");
        Folder = Directory.CreateDirectory(Path.Combine(App.UserFolder, "served")).FullName;
        server = new ContentServer(Folder);
        Begin();
    }

    public Play Play { get; } = new();
    public string Folder { get; }
    /// <summary>What goes wrong with a file, by its path.</summary>
    public Dictionary<string, Func<HostRequest, HostResponse, HostResponse?>> Spoil { get; } = [];
    public List<string> Calls { get; } = [];
    public List<HostRequest> Gets { get; } = [];
    /// <summary>What the last request told.</summary>
    public List<string> Events { get; } = [];

    public void Dispose()
    {
        settings.Dispose();
        Play.Dispose();
    }

    public void Begin()
    {
        WebHosts.Serve(Host, call =>
        {
            var path = call.Address.AbsolutePath[1..];
            var name = Uri.UnescapeDataString(path.Split('/', 3)[^1]);
            Calls.Add($"{call.Method} {name}");
            if (call.Method == "GET") Gets.Add(call);
            var answer = server.Answer(call, path);
            return Spoil.TryGetValue(name, out var spoil) ? spoil(call, answer) : answer;
        });
    }

    /// <summary>Closes the game and starts it again, with its lists read.</summary>
    public void Restart()
    {
        Play.Restart();
        Begin();
        Calls.Clear();
        Gets.Clear();
        ReadLists();
    }

    public void ReadLists()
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

    public void Package(string path, string text) => settings.Write("packaged/Content/" + path, text);

    public byte[] Serve(string path, string text) => Serve(path, Encoding.UTF8.GetBytes(text));

    public static byte[] Noise(int seed, int length)
    {
        var bytes = new byte[length];
        new Random(seed).NextBytes(bytes);
        return bytes;
    }

    public AssetDownloadRequest Ask(string path)
    {
        var request = RequestFactory.CreateRequest(path);
        Listen(request, path);
        request.StartDownload();
        return request;
    }

    public void Listen(AssetDownloadRequest request, string name)
    {
        request.OnSucceeded += _ => Events.Add($"{name} succeeded");
        request.OnFailed += failed => Events.Add($"{name} {failed.FailReason}");
        request.OnCompleted += _ => Events.Add($"{name} completed");
    }

    /// <summary>Until it has ended.</summary>
    public AssetDownloadRequest Fetch(string path, float delta = 1 / 60f)
    {
        Events.Clear();
        var request = Ask(path);
        Play.StepUntil(() => !request.IsInProgress, seconds: 400, delta);
        return request;
    }

    public static byte[]? Here(string path) => Files.PersistentAssets.ReadAllBytes(path);
    public static string HashOf(byte[] content) => Convert.ToHexStringLower(MD5.HashData(content));
}
