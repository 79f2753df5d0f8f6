using Kestry.Core;
using Kestry.Downloads;
using Kestry.Hardware;
using Kestry.Timing;

namespace Kestry.Tests.Content.Downloads;

public sealed class ContentProviderTests : IDisposable
{
    private const string Server = "https://creatives.example/";

    private readonly Play play = new();
    private readonly FakeHardware hardware = new();
    private readonly Dictionary<string, HostResponse?> responses = [];
    private readonly List<string> requestedFiles = [], events = [];
    private ContentProvider provider = null!;

    public ContentProviderTests() => CreateProvider();

    public void Dispose() => play.Dispose();

    private void CreateProvider()
    {
        CoreServices.Set<IHardwareService>(hardware);
        WebHosts.Serve("creatives.example", call =>
        {
            requestedFiles.Add(call.Address.AbsolutePath[1..]);
            return responses.GetValueOrDefault(call.Address.AbsolutePath[1..], HostResponse.NotFound);
        });
        provider = new ContentProvider();
        provider.DownloadCompleted += request => events.Add("completed " + request.RemoteUri.AbsolutePath[1..]);
        provider.DownloadFailed += request => events.Add("failed " + request.RemoteUri.OriginalString.Replace(Server, ""));
    }

    private void Serve(string name, byte[] content) => responses[name] = new HostResponse(200, content, new Dictionary<string, string> { ["Server"] = "toy" });
    private static byte[] CreateImage(int width = 3) => new Texture(width, 2).EncodePng();

    [Fact]
    public void Image_is_only_downloaded_once_and_then_available_immediately()
    {
        Serve("hats/a%20b.png", CreateImage());
        CachedDownloadRequest? download = null;
        provider.DownloadCompleted += request => download = request;
        provider.Download(Server + "hats/a b.png?version=1", () => events.Add("callback"));
        Assert.Empty(events);
        play.StepUntil(() => events.Count == 2);
        Assert.Equal(["callback", "completed hats/a%20b.png"], events);
        Assert.Equal((false, "toy", 200L, ""), (download!.LoadedFromCache, download.SeverInfo, download.ResponseCode, download.Error));
        Assert.True(provider.IsAssetAvailable(Server + "hats/a b.png?version=1"));
        Assert.Equal(3, provider.GetTextureForUri(Server + "hats/a%20b.png?version=1")!.Width);

        play.Restart();
        CreateProvider();
        events.Clear();
        provider.Download(Server + "hats/a b.png", () => events.Add("callback"));
        Assert.Equal(["callback", "completed hats/a%20b.png"], events);
        Assert.Single(requestedFiles);
    }

    [Fact]
    public void Download_queue_continues_after_a_failed_download()
    {
        var destroyedView = Objects.New("Destroyed view");
        play.ExpectErrors();
        responses["silent.png"] = new HostResponse(200, []);
        Serve("page.avi", "\r\n<!DOCTYPE html>"u8.ToArray());
        responses["cut.png"] = new HostResponse(200, CreateImage(), new Dictionary<string, string> { ["Content-Length"] = "9999" });
        responses["unreachable.png"] = HostResponse.Unreachable;
        Serve("blocked.png", CreateImage());
        Serve("last.png", CreateImage());
        Directory.CreateDirectory(Path.Combine(ContentProvider.Folder, "blocked.png.new"));            // makes writing this file fail
        Objects.Destroy(destroyedView);
        play.Step();
        string[] names = ["missing.png", "silent.png", "page.avi", "cut.png", "unreachable.png", "blocked.png", "", "../files/SaveManager/a.png%2F..%2Fb:c", "last.png"];
        foreach (var name in names) provider.Download(Server + name, () => _ = destroyedView.Transform);
        provider.Download("no address", () => events.Add("callback"));
        play.StepUntil(() => events.Count == names.Length + 2);
        Assert.Equal([.. names[..^1].Select(static name => "failed " + name), "completed last.png", "callback", "failed no address"], events);
        Assert.Equal(1, provider.TextureCount);
        Assert.Equal(["last.png"], Directory.GetFiles(ContentProvider.Folder, "*", SearchOption.AllDirectories).Select(Path.GetFileName));
    }

    [Fact]
    public void Download_without_a_response_blocks_the_queue_for_a_minute()
    {
        responses["never.png"] = null;
        Serve("next.png", CreateImage());
        provider.Download(Server + "never.png");
        provider.Download(Server + "next.png");
        play.StepUntil(() => events.Count == 2, seconds: 62, delta: 0.5f);
        Assert.Equal(["failed never.png", "completed next.png"], events);
    }

    [Fact]
    public void Downloads_fail_while_the_disk_is_full_and_work_afterwards()
    {
        Serve("a.png", CreateImage());
        Serve("b.png", CreateImage());
        hardware.AvailableFreeSpace = 1_000_000;
        provider.Download(Server + "a.png");
        play.StepUntil(() => events.Count == 1);
        hardware.AvailableFreeSpace = 1_000_001;
        provider.Download(Server + "b.png");
        play.StepUntil(() => events.Count == 2);
        Assert.Equal(["failed a.png", "completed b.png"], events);
        Assert.False(provider.IsAssetAvailable(Server + "a.png"));
    }

    [Fact]
    public void Invalid_downloaded_images_are_deleted()
    {
        Serve("Hat_MASK.png", CreateImage());
        Serve("film.png", "RIFF"u8.ToArray());
        Serve("broken.png", CreateImage()[..20]);
        Serve("half.png", CreateImage(3000)[..^40]);
        foreach (var name in responses.Keys) provider.Download(Server + name);
        play.StepUntil(() => events.Count == 4);
        Assert.Equal((TextureFormat.Alpha8, TextureWrap.Clamp), (provider.GetTextureForUri(Server + "Hat_MASK.png")!.Format, provider.GetTextureForUri(Server + "Hat_MASK.png")!.Wrap));
        Assert.Null(provider.GetTextureForUri(Server + "film.png"));
        Assert.Null(provider.GetTextureForUri(Server + "broken.png"));
        Assert.Null(provider.GetTextureForUri(Server + "half.png"));
        // The invalid images were deleted, so they are downloaded again in the next session.
        Assert.Equal(["Hat_MASK.png"], Directory.GetFiles(ContentProvider.Folder).Select(Path.GetFileName));
        Assert.Null(provider.GetTextureForUri(Server + "never asked for.png"));
        Assert.Null(provider.GetTextureForRemoteUri(""));
        Assert.Throws<ArgumentNullException>(() => provider.GetTextureForUri(""));
    }

    [Fact]
    public void Cache_clean_up_waits_until_every_owner_has_listed_its_files()
    {
        foreach (var name in (string[])["prod/old.png", "prod/new.png", "prod/Zwei%20F%C3%BCchse.png", "prod/deeper/other.png"]) Serve(name, CreateImage());
        foreach (var name in responses.Keys) provider.Download(Server + name);
        play.StepUntil(() => events.Count == 4);

        string[] GetFilesAfterCleanUp(int owners)
        {
            play.Restart();
            CreateProvider();
            for (int i = 0; i < owners; i++) provider.RequiresCachedAssetCleanup();
            provider.Download(Server + "prod/new.png", null, new(Server + "prod/{0}"));
            provider.QueueCachedAssetsCleanup(new(Server + "prod/{0}") { Uri = Server + "prod/Zwei Füchse.png" });
            play.Restart();
            return [.. Directory.GetFiles(ContentProvider.Folder, "*", SearchOption.AllDirectories).Select(static file => Path.GetFileName(file)).Order()];
        }
        Assert.Equal(["new.png", "old.png", "other.png", "Zwei Füchse.png"], GetFilesAfterCleanUp(owners: 3));
        Assert.Equal(["new.png", "other.png", "Zwei Füchse.png"], GetFilesAfterCleanUp(owners: 2));
    }

    [Fact]
    public void Cache_clean_up_keeps_the_files_of_all_providers()
    {
        foreach (var name in (string[])["prod/hat.png", "prod/drum.png", "prod/old.png"]) Serve(name, CreateImage());
        foreach (var name in responses.Keys) provider.Download(Server + name);
        play.StepUntil(() => events.Count == 3);
        play.Restart();
        CreateProvider();
        foreach (var (service, name) in new[] { (provider, "prod/hat.png"), (new ContentProvider(), "prod/drum.png") })
        {
            service.RequiresCachedAssetCleanup();
            service.QueueCachedAssetsCleanup(new(Server + "prod/") { Uri = Server + name });
        }
        play.Restart();
        Assert.Equal(["drum.png", "hat.png"], Directory.GetFiles(ContentProvider.Folder, "*", SearchOption.AllDirectories).Select(Path.GetFileName).Order());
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
        Assert.Equal((Timestamp.GetUnixTimestamp(), Timestamp.GetUnixTimestampMilliseconds()), (seconds.End(), milliseconds.EndInMilliseconds()));
    }
}
