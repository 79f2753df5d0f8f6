using Kestry.Core;
using Kestry.Downloads;
using Kestry.Hardware;
using Kestry.Timing;

namespace Kestry.Tests.Content.Downloads;

public sealed class ContentProviderTests : IDisposable
{
    private const string Server = "https://creatives.example/";

    private readonly Play play = new();
    private readonly Drive drive = new();
    private readonly Dictionary<string, HostResponse?> served = [];
    private readonly List<string> asked = [], told = [];
    private ContentProvider provider = null!;

    public ContentProviderTests() => Begin();

    public void Dispose() => play.Dispose();

    private void Begin()
    {
        CoreServices.Set<IHardwareService>(drive);
        WebHosts.Serve("creatives.example", call =>
        {
            asked.Add(call.Address.AbsolutePath[1..]);
            return served.GetValueOrDefault(call.Address.AbsolutePath[1..], HostResponse.NotFound);
        });
        provider = new ContentProvider();
        provider.DownloadCompleted += request => told.Add("came " + request.RemoteUri.AbsolutePath[1..]);
        provider.DownloadFailed += request => told.Add("failed " + request.RemoteUri.OriginalString.Replace(Server, ""));
    }

    private void Serve(string name, byte[] content) => served[name] = new HostResponse(200, content, new Dictionary<string, string> { ["Server"] = "toy" });
    private static byte[] Picture(int width = 3) => new Texture(width, 2).EncodePng();

    [Fact]
    public void A_picture_comes_once_and_then_is_there_at_once()
    {
        Serve("hats/a%20b.png", Picture());
        CachedDownloadRequest? way = null;
        provider.DownloadCompleted += request => way = request;
        provider.Download(Server + "hats/a b.png?version=1", () => told.Add("callback"));
        Assert.Empty(told);
        play.StepUntil(() => told.Count == 2);
        Assert.Equal(["callback", "came hats/a%20b.png"], told);
        Assert.Equal((false, "toy", 200L, ""), (way!.LoadedFromCache, way.SeverInfo, way.ResponseCode, way.Error));
        Assert.True(provider.IsAssetAvailable(Server + "hats/a b.png?version=1"));
        Assert.Equal(3, provider.GetTextureForUri(Server + "hats/a%20b.png?version=1")!.Width);

        play.Restart();
        Begin();
        told.Clear();
        provider.Download(Server + "hats/a b.png", () => told.Add("callback"));
        Assert.Equal(["callback", "came hats/a%20b.png"], told);
        Assert.Single(asked);
    }

    [Fact]
    public void Whatever_happens_to_one_the_next_one_follows()
    {
        var gone = Objects.New("A view that is gone");
        play.ExpectErrors();
        served["silent.png"] = new HostResponse(200, []);
        served["cut.png"] = new HostResponse(200, Picture(), new Dictionary<string, string> { ["Content-Length"] = "9999" });
        served["unreachable.png"] = HostResponse.Unreachable;
        Serve("blocked.png", Picture());
        Serve("last.png", Picture());
        Directory.CreateDirectory(Path.Combine(ContentProvider.Folder, "blocked.png.new"));            // it cannot be written
        Objects.Destroy(gone);
        play.Step();
        string[] wanted = ["missing.png", "silent.png", "cut.png", "unreachable.png", "blocked.png", "", "../files/SaveManager/a.png%2F..%2Fb:c", "last.png"];
        foreach (var name in wanted) provider.Download(Server + name, () => _ = gone.Transform);
        provider.Download("no address", () => told.Add("callback"));
        play.StepUntil(() => told.Count == wanted.Length + 2);
        Assert.Equal([.. wanted[..^1].Select(static name => "failed " + name), "came last.png", "callback", "failed no address"], told);
        Assert.Equal(1, provider.TextureCount);
        Assert.Equal(["last.png"], Directory.GetFiles(ContentProvider.Folder, "*", SearchOption.AllDirectories).Select(Path.GetFileName));
    }

    [Fact]
    public void A_server_that_never_answers_holds_the_others_up_for_two_minutes_at_most()
    {
        served["never.png"] = null;
        Serve("next.png", Picture());
        provider.Download(Server + "never.png");
        provider.Download(Server + "next.png");
        play.StepUntil(() => told.Count == 2, seconds: 125, delta: 0.5f);
        Assert.Equal(["failed never.png", "came next.png"], told);
    }

    [Fact]
    public void A_full_disk_costs_only_what_comes_while_it_is_full()
    {
        Serve("a.png", Picture());
        Serve("b.png", Picture());
        drive.AvailableFreeSpace = 1_000_000;
        provider.Download(Server + "a.png");
        play.StepUntil(() => told.Count == 1);
        drive.AvailableFreeSpace = 1_000_001;
        provider.Download(Server + "b.png");
        play.StepUntil(() => told.Count == 2);
        Assert.Equal(["failed a.png", "came b.png"], told);
        Assert.False(provider.IsAssetAvailable(Server + "a.png"));
    }

    [Fact]
    public void There_is_no_picture_of_what_is_no_picture()
    {
        Serve("Hat_MASK.png", Picture());
        Serve("film.png", "RIFF"u8.ToArray());
        Serve("broken.png", Picture()[..20]);
        Serve("half.png", Picture(3000)[..^40]);
        foreach (var name in served.Keys) provider.Download(Server + name);
        play.StepUntil(() => told.Count == 4);
        Assert.Equal((TextureFormat.Alpha8, TextureWrap.Clamp), (provider.GetTextureForUri(Server + "Hat_MASK.png")!.Format, provider.GetTextureForUri(Server + "Hat_MASK.png")!.Wrap));
        Assert.Null(provider.GetTextureForUri(Server + "film.png"));
        Assert.Null(provider.GetTextureForUri(Server + "broken.png"));
        Assert.Null(provider.GetTextureForUri(Server + "half.png"));
        Assert.Equal(["Hat_MASK.png"], Directory.GetFiles(ContentProvider.Folder).Select(Path.GetFileName));          // the others come anew at the next start
        Assert.Null(provider.GetTextureForUri(Server + "never asked for.png"));
        Assert.Null(provider.GetTextureForRemoteUri(""));
        Assert.Throws<ArgumentNullException>(() => provider.GetTextureForUri(""));
    }

    [Fact]
    public void What_nobody_uses_any_more_goes_once_all_have_named_theirs()
    {
        foreach (var name in (string[])["prod/old.png", "prod/new.png", "prod/Zwei%20F%C3%BCchse.png", "prod/deeper/other.png"]) Serve(name, Picture());
        foreach (var name in served.Keys) provider.Download(Server + name);
        play.StepUntil(() => told.Count == 4);

        string[] Left(int owners)
        {
            play.Restart();
            Begin();
            for (int i = 0; i < owners; i++) provider.RequiresCachedAssetCleanup();
            provider.Download(Server + "prod/new.png", null, new(Server + "prod/{0}"));
            provider.QueueCachedAssetsCleanup(new(Server + "prod/{0}") { Uri = Server + "prod/Zwei Füchse.png" });
            play.Restart();
            return [.. Directory.GetFiles(ContentProvider.Folder, "*", SearchOption.AllDirectories).Select(static file => Path.GetFileName(file)).Order()];
        }
        Assert.Equal(["new.png", "old.png", "other.png", "Zwei Füchse.png"], Left(owners: 3));
        Assert.Equal(["new.png", "other.png", "Zwei Füchse.png"], Left(owners: 2));
    }

    [Fact]
    public void One_service_keeps_its_hands_off_anothers_pictures()
    {
        foreach (var name in (string[])["prod/hat.png", "prod/drum.png", "prod/old.png"]) Serve(name, Picture());
        foreach (var name in served.Keys) provider.Download(Server + name);
        play.StepUntil(() => told.Count == 3);
        play.Restart();
        Begin();
        foreach (var (service, name) in new[] { (provider, "prod/hat.png"), (new ContentProvider(), "prod/drum.png") })
        {
            service.RequiresCachedAssetCleanup();
            service.QueueCachedAssetsCleanup(new(Server + "prod/") { Uri = Server + name });
        }
        play.Restart();
        Assert.Equal(["drum.png", "hat.png"], Directory.GetFiles(ContentProvider.Folder, "*", SearchOption.AllDirectories).Select(Path.GetFileName).Order());
    }

    [Fact]
    public void Durations_are_measured_on_the_calendars_clock()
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
