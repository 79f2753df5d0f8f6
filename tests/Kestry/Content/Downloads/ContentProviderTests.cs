using Kestry.Core;
using Kestry.Downloads;
using Kestry.Hardware;
using Kestry.Timing;

namespace Kestry.Tests.Content.Downloads;

public sealed class ContentProviderTests : IDisposable
{
    private const string Server = "https://creatives.example/";

    private readonly Play _play = new();
    private readonly FakeHardware _hardware = new();
    private readonly Dictionary<string, HostResponse?> _responses = [];
    private readonly List<string> _requestedFiles = [], _events = [];
    private ContentProvider _provider = null!;

    public ContentProviderTests() => CreateProvider();

    public void Dispose() => _play.Dispose();

    private void CreateProvider()
    {
        CoreServices.Set<IHardwareService>(_hardware);
        WebHosts.Serve("creatives.example", call =>
        {
            _requestedFiles.Add(call.Address.AbsolutePath[1..]);
            return _responses.GetValueOrDefault(call.Address.AbsolutePath[1..], HostResponse.NotFound);
        });
        _provider = new ContentProvider();
        _provider.DownloadCompleted += request => _events.Add("completed " + request.RemoteUri.AbsolutePath[1..]);
        _provider.DownloadFailed += request => _events.Add("failed " + request.RemoteUri.OriginalString.Replace(Server, ""));
    }

    private void Serve(string name, byte[] content) =>
        _responses[name] = new HostResponse(200, content, new Dictionary<string, string> { ["Server"] = "toy" });

    private static byte[] CreateImage(int width = 3) => new Texture(width, 2).EncodePng();

    private static string[] GetCachedFiles()
    {
        var files = Directory.GetFiles(ContentProvider.Folder, "*", SearchOption.AllDirectories);
        return [.. files.Select(static file => Path.GetFileName(file)).Order()];
    }

    [Fact]
    public void Image_is_only_downloaded_once_and_then_available_immediately()
    {
        Serve("hats/a%20b.png", CreateImage());
        CachedDownloadRequest? download = null;
        _provider.DownloadCompleted += request => download = request;
        _provider.Download(Server + "hats/a b.png?version=1", () => _events.Add("callback"));
        Assert.Empty(_events);
        _play.StepUntil(() => _events.Count == 2);
        Assert.Equal(["callback", "completed hats/a%20b.png"], _events);
        Assert.Equal(
            (false, "toy", 200L, ""),
            (download!.LoadedFromCache, download.SeverInfo, download.ResponseCode, download.Error));
        Assert.True(_provider.IsAssetAvailable(Server + "hats/a b.png?version=1"));
        Assert.Equal(3, _provider.GetTextureForUri(Server + "hats/a%20b.png?version=1")!.Width);

        _play.Restart();
        CreateProvider();
        _events.Clear();
        _provider.Download(Server + "hats/a b.png", () => _events.Add("callback"));
        Assert.Equal(["callback", "completed hats/a%20b.png"], _events);
        Assert.Single(_requestedFiles);
    }

    [Fact]
    public void Download_queue_continues_after_a_failed_download()
    {
        var destroyedView = Objects.New("Destroyed view");
        _play.ExpectErrors();
        _responses["silent.png"] = new HostResponse(200, []);
        Serve("page.avi", "\r\n<!DOCTYPE html>"u8.ToArray());
        _responses["cut.png"] = new HostResponse(200, CreateImage(), new Dictionary<string, string> { ["Content-Length"] = "9999" });
        _responses["unreachable.png"] = HostResponse.Unreachable;
        Serve("blocked.png", CreateImage());
        Serve("last.png", CreateImage());
        Directory.CreateDirectory(Path.Combine(ContentProvider.Folder, "blocked.png.new"));            // makes writing this file fail
        Objects.Destroy(destroyedView);
        _play.Step();
        string[] names = ["missing.png", "silent.png", "page.avi", "cut.png", "unreachable.png", "blocked.png", "", "../files/SaveManager/a.png%2F..%2Fb:c", "last.png"];
        foreach (var name in names) _provider.Download(Server + name, () => _ = destroyedView.Transform);
        _provider.Download("no address", () => _events.Add("callback"));
        _play.StepUntil(() => _events.Count == names.Length + 2);
        Assert.Equal([.. names[..^1].Select(static name => "failed " + name), "completed last.png", "callback", "failed no address"], _events);
        Assert.Equal(1, _provider.TextureCount);
        Assert.Equal(["last.png"], GetCachedFiles());
    }

    [Fact]
    public void Download_without_a_response_blocks_the_queue_for_a_minute()
    {
        _responses["never.png"] = null;
        Serve("next.png", CreateImage());
        _provider.Download(Server + "never.png");
        _provider.Download(Server + "next.png");
        _play.StepUntil(() => _events.Count == 2, seconds: 62, delta: 0.5f);
        Assert.Equal(["failed never.png", "completed next.png"], _events);
    }

    [Fact]
    public void Downloads_fail_while_the_disk_is_full_and_work_afterwards()
    {
        Serve("a.png", CreateImage());
        Serve("b.png", CreateImage());
        _hardware.AvailableFreeSpace = 1_000_000;
        _provider.Download(Server + "a.png");
        _play.StepUntil(() => _events.Count == 1);
        _hardware.AvailableFreeSpace = 1_000_001;
        _provider.Download(Server + "b.png");
        _play.StepUntil(() => _events.Count == 2);
        Assert.Equal(["failed a.png", "completed b.png"], _events);
        Assert.False(_provider.IsAssetAvailable(Server + "a.png"));
    }

    [Fact]
    public void Invalid_downloaded_images_are_deleted()
    {
        Serve("Hat_MASK.png", CreateImage());
        Serve("film.png", "RIFF"u8.ToArray());
        Serve("broken.png", CreateImage()[..20]);
        Serve("half.png", CreateImage(3000)[..^40]);
        foreach (var name in _responses.Keys) _provider.Download(Server + name);
        _play.StepUntil(() => _events.Count == 4);
        var mask = _provider.GetTextureForUri(Server + "Hat_MASK.png")!;
        Assert.Equal((TextureFormat.Alpha8, TextureWrap.Clamp), (mask.Format, mask.Wrap));
        Assert.Null(_provider.GetTextureForUri(Server + "film.png"));
        Assert.Null(_provider.GetTextureForUri(Server + "broken.png"));
        Assert.Null(_provider.GetTextureForUri(Server + "half.png"));
        // The invalid images were deleted, so they are downloaded again in the next session.
        Assert.Equal(["Hat_MASK.png"], Directory.GetFiles(ContentProvider.Folder).Select(Path.GetFileName));
        Assert.Null(_provider.GetTextureForUri(Server + "never asked for.png"));
        Assert.Null(_provider.GetTextureForRemoteUri(""));
        Assert.Throws<ArgumentNullException>(() => _provider.GetTextureForUri(""));
    }

    [Fact]
    public void Cache_clean_up_waits_until_every_owner_has_listed_its_files()
    {
        foreach (var name in (string[])["prod/old.png", "prod/new.png", "prod/Zwei%20F%C3%BCchse.png", "prod/deeper/other.png"]) Serve(name, CreateImage());
        foreach (var name in _responses.Keys) _provider.Download(Server + name);
        _play.StepUntil(() => _events.Count == 4);

        string[] GetFilesAfterCleanUp(int owners)
        {
            _play.Restart();
            CreateProvider();
            for (int i = 0; i < owners; i++) _provider.RequiresCachedAssetCleanup();
            _provider.Download(Server + "prod/new.png", null, new(Server + "prod/{0}"));
            _provider.QueueCachedAssetsCleanup(new(Server + "prod/{0}") { Uri = Server + "prod/Zwei Füchse.png" });
            _play.Restart();
            return GetCachedFiles();
        }
        Assert.Equal(["new.png", "old.png", "other.png", "Zwei Füchse.png"], GetFilesAfterCleanUp(owners: 3));
        Assert.Equal(["new.png", "other.png", "Zwei Füchse.png"], GetFilesAfterCleanUp(owners: 2));
    }

    [Fact]
    public void Cache_clean_up_keeps_the_files_of_all_providers()
    {
        foreach (var name in (string[])["prod/hat.png", "prod/drum.png", "prod/old.png"]) Serve(name, CreateImage());
        foreach (var name in _responses.Keys) _provider.Download(Server + name);
        _play.StepUntil(() => _events.Count == 3);
        _play.Restart();
        CreateProvider();
        foreach (var (service, name) in new[] { (_provider, "prod/hat.png"), (new ContentProvider(), "prod/drum.png") })
        {
            service.RequiresCachedAssetCleanup();
            service.QueueCachedAssetsCleanup(new(Server + "prod/") { Uri = Server + name });
        }
        _play.Restart();
        Assert.Equal(["drum.png", "hat.png"], GetCachedFiles());
    }

    [Fact]
    public void Duration_trackers_use_the_calendar_clock()
    {
        var now = new DateTime(2030, 1, 1, 0, 0, 0, DateTimeKind.Utc);
        Clock.CalendarSource = () => now;
        DurationTracker seconds = new(), milliseconds = new();
        seconds.Begin();
        milliseconds.BeginInMilliseconds();
        now = now.AddSeconds(1.75);
        Assert.Equal((1, 1750), (seconds.End(), milliseconds.EndInMilliseconds()));
        Assert.Equal(
            (Timestamp.GetUnixTimestamp(), Timestamp.GetUnixTimestampMilliseconds()),
            (seconds.End(), milliseconds.EndInMilliseconds()));
    }
}
