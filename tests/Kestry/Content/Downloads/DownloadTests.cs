using System.Text;
using Kestry.Core;
using Kestry.Downloads;
using Kestry.Hardware;
using Kestry.Networking;
using Kestry.Pausing;
using Servers;
using SkiaSharp;
using Files = Kestry.Downloads.Files;

namespace Kestry.Tests.Content.Downloads;

/// <summary>One file, its way here, and whatever can happen to it.</summary>
public sealed class DownloadTests : IDisposable
{
    private DownloadFixture content = new();
    private Play Play => content.Play;

    public void Dispose() => content.Dispose();

    [Fact]
    public void A_file_comes_whole_and_is_kept_up_to_date()
    {
        var first = content.Serve("toys/drum.txt", "<?xml it is no <Error>");
        content.Serve("empty.txt", "");
        content.ReadLists();
        Assert.Equal(1, content.Fetch("toys/drum.txt").Progress);
        Assert.Equal(["toys/drum.txt succeeded", "toys/drum.txt completed"], content.Events);
        Assert.Equal("key=1;sign=2", content.Gets[^1].Headers["Cookie"]);
        Assert.Equal(first, DownloadFixture.Here("toys/drum.txt"));
        content.Fetch("empty.txt");
        Assert.Empty(DownloadFixture.Here("empty.txt")!);

        content.Calls.Clear();
        Assert.Equal("<?xml it is no <Error>", ((TextDownloadRequest)content.Fetch("toys/drum.txt")).GetRequestContents());
        Assert.Equal(["HEAD toys/drum.txt"], content.Calls);

        var second = content.Serve("toys/drum.txt", "a louder one");
        content.Restart();
        Assert.Equal(["toys/drum.txt"], ManifestManager.OutdatedFiles);
        ManifestManager.UpdateAllOutdated();
        Play.StepUntil(() => !ManifestManager.IsUpdating);
        Assert.Equal(second, DownloadFixture.Here("toys/drum.txt"));
        content.Restart();
        Assert.Empty(ManifestManager.OutdatedFiles);
    }

    /// <summary>A kind of files that only this app has.</summary>
    [AssetRequest(".tune")]
    private sealed class TuneRequest(string relativePath) : AssetDownloadRequest(relativePath)
    {
        public override AssetDownloadRequest Clone(string relativePath) => new TuneRequest(relativePath);
    }

    [Fact]
    public void Files_of_a_kind_of_ones_own_are_kept_up_to_date_too()
    {
        content.Serve("toys/drum.tune", "dum");
        content.ReadLists();
        Assert.IsType<TuneRequest>(content.Fetch("toys/drum.tune"));
        var second = content.Serve("toys/drum.tune", "dum dum");
        content.Restart();
        ManifestManager.UpdateAllOutdated();
        Play.StepUntil(() => !ManifestManager.IsUpdating);
        Assert.Equal(second, DownloadFixture.Here("toys/drum.tune"));
    }

    [Fact]
    public void Who_holds_a_request_can_end_it_and_try_again_with_a_copy()
    {
        content.Serve("drum.txt", "boom");
        content.ReadLists();
        var request = AssetDownloadRequest.CreateRequest("drum.txt");
        Assert.Throws<InvalidOperationException>(request.LoadAll);
        content.Listen(request, "first");
        request.StartDownload();
        Play.Step();
        Assert.Throws<InvalidOperationException>(request.LoadAll);
        Assert.True(request.AbortRequest(AssetDownloader.Instance));
        Assert.False(request.AbortRequest(AssetDownloader.Instance));
        Assert.Same(request, request.GetFailingRequest());

        var copy = request.Clone();
        Assert.IsType<TextDownloadRequest>(copy.StartDownload());
        Play.StepUntil(() => copy.IsComplete);
        copy.LoadAll();
        Assert.Null(copy.GetFailingRequest());
        Assert.Equal(["first Cancelled", "first completed"], content.Events);
        Assert.Equal("boom", File.ReadAllText(copy.GetPersistentUri()));
    }

    public static TheoryData<string, FailReason> Mishaps => new()
    {
        { "404", FailReason.InvalidResponse }, { "503 page", FailReason.InvalidResponse }, { "refused", FailReason.InvalidResponse }, { "cut", FailReason.InvalidResponse },
        { "too much", FailReason.InvalidResponse }, { "another file", FailReason.InvalidResponse }, { "nothing", FailReason.InvalidResponse }, { "silent", FailReason.TimeOut },
        { "silent after the question", FailReason.TimeOut }, { "no length", FailReason.DiskFull }, { "too long", FailReason.DiskFull }
    };

    [Theory, MemberData(nameof(Mishaps))]
    public void Whatever_goes_wrong_the_old_file_stays_and_one_failure_is_told(string mishap, FailReason reason)
    {
        var old = content.Serve("drum.txt", "the good old drum");
        content.ReadLists();
        content.Fetch("drum.txt");
        var fresh = content.Serve("drum.txt", "a new drum");
        content.Restart();
        CoreServices.Set<IHardwareService>(new Drive { AvailableFreeSpace = reason == FailReason.DiskFull ? 50_000_000 : 3_000_000_000 });
        HostResponse With(HostResponse answer, string length) => answer with { Headers = new Dictionary<string, string>(answer.Headers!) { ["Content-Length"] = length } };
        content.Spoil["drum.txt"] = (call, answer) => mishap switch
        {
            "404" => HostResponse.NotFound,
            "503 page" when call.Method == "GET" => new HostResponse(503, "<?xml version=\"1.0\"?><Error/>"u8.ToArray()),
            "refused" => HostResponse.Unreachable,
            "cut" when call.Method == "GET" => answer with { Body = answer.Body[..4] },
            "too much" when call.Method == "GET" => With(answer with { Body = [.. answer.Body, 1] }, "11"),
            "another file" when call.Method == "GET" => new HostResponse(200, "a new bell"u8.ToArray()),
            "nothing" when call.Method == "GET" => new HostResponse(200, []),
            "silent" => null,
            "silent after the question" when call.Method == "GET" => null,
            "no length" => call.Method == "HEAD" ? new HostResponse(405, []) : answer,
            "too long" => call.Method == "HEAD" ? With(answer, "3000000000") : answer,
            _ => answer
        };

        Clock.TimeScale = 0;                                 // also while an app's world stands still
        var request = content.Fetch("drum.txt", delta: 0.5f);
        Assert.Equal([$"drum.txt {reason}", "drum.txt completed"], content.Events);
        Assert.True(request is { Failed: true, IsComplete: false });
        Assert.Equal(old, DownloadFixture.Here("drum.txt"));
        Assert.InRange(DownloadFixture.Here("Temp/drum.txt")?.Length ?? 0, 0, fresh.Length);

        content.Spoil.Clear();
        request.StartDownload();
        Play.StepUntil(() => !request.IsInProgress);
        Assert.Equal((true, FailReason.None), (request.IsComplete, request.FailReason));
        Assert.Equal(fresh, DownloadFixture.Here("drum.txt"));
    }

    [Fact]
    public void A_server_that_tells_no_length_does_not_need_the_whole_disk()
    {
        content.Serve("drum.txt", "boom");
        content.ReadLists();
        content.Spoil["drum.txt"] = static (call, answer) => call.Method == "HEAD" ? new HostResponse(405, []) : answer;
        CoreServices.Set<IHardwareService>(new Drive { AvailableFreeSpace = 200_000_000 });
        Assert.Equal(FailReason.None, content.Fetch("drum.txt").FailReason);
    }

    [Fact]
    public void What_was_broken_off_and_cannot_go_on_is_gone_with_the_next_start()
    {
        content.Serve("songs/new.mp3", DownloadFixture.Noise(1, 9000));
        content.ReadLists();
        content.Spoil["songs/new.mp3"] = static (call, answer) => call.Method == "GET" ? answer with { Body = answer.Body[..4000] } : answer;
        Assert.True(content.Fetch("songs/new.mp3").Failed);
        var parts = Path.Combine(ManifestManager.PersistentDataPath, "Temp");
        Assert.NotEmpty(Directory.GetFiles(parts, "*", SearchOption.AllDirectories));
        content.Restart();
        Assert.Empty(Directory.GetFiles(parts, "*", SearchOption.AllDirectories));
    }

    [Fact]
    public void Without_a_way_to_the_net_nothing_is_waited_for()
    {
        content.Serve("drum.txt", "boom");
        content.ReadLists();
        content.Spoil["drum.txt"] = static (call, answer) => call.Method == "GET" ? null : answer;
        var request = content.Ask("drum.txt");
        Play.Step(10);
        App.ReachabilitySource = static () => Reachability.None;
        KestryInternetReachability.PrewarmInstance();
        Play.Step(2);
        Assert.Equal(FailReason.CannotConnectToInternet, request.FailReason);
    }

    [Theory, InlineData("same"), InlineData("newer"), InlineData("damaged"), InlineData("whole"), InlineData("whole but damaged"), InlineData("newer behind my back")]
    public void What_was_broken_off_goes_on_where_it_stopped_unless_it_is_of_another_version(string then)
    {
        content.Serve("song.mp3", DownloadFixture.Noise(1, 9000));
        content.ReadLists();
        content.Fetch("song.mp3");
        var second = content.Serve("song.mp3", DownloadFixture.Noise(2, 10_000));
        content.Restart();
        content.Spoil["song.mp3"] = static (call, answer) => call.Method == "GET" ? answer with { Body = answer.Body[..4000] } : answer;
        Assert.True(content.Fetch("song.mp3").Failed);
        content.Spoil.Clear();

        var part = Path.Combine(ManifestManager.PersistentDataPath, "Temp", "song.mp3");
        Assert.Equal(4000, new FileInfo(part).Length);
        if (then == "newer") second = content.Serve("song.mp3", DownloadFixture.Noise(3, 10_000));
        if (then == "damaged") File.WriteAllBytes(part, new byte[4000]);
        if (then == "whole") File.WriteAllBytes(part, second);
        if (then == "whole but damaged") File.WriteAllBytes(part, new byte[10_000]);
        if (then == "newer behind my back")
        {
            second = content.Serve("song.mp3", DownloadFixture.Noise(3, 10_000));
            content.Spoil["song.mp3"] = static (call, answer) => call.Headers.ContainsKey("Range") ? new HostResponse(206, DownloadFixture.Noise(3, 10_000)[4000..]) : answer;
        }
        content.Restart();
        Assert.Equal(FailReason.None, content.Fetch("song.mp3").FailReason);
        Assert.Equal(second, DownloadFixture.Here("song.mp3"));
        Assert.Equal(then is "same" or "newer" or "whole" ? 1 : 2, content.Gets.Count(static call => call.Address.AbsolutePath.EndsWith("song.mp3")));
        Assert.StartsWith("bytes=", content.Gets.First(static call => call.Address.AbsolutePath.EndsWith("song.mp3")).Headers["Range"]);
        Assert.Empty(Directory.GetFiles(Path.GetDirectoryName(part)!));
    }

    [Fact]
    public void A_file_that_had_its_place_already_when_the_program_was_killed_is_not_asked_for_each_time()
    {
        content.Serve("drum.txt", "one");
        content.ReadLists();
        content.Fetch("drum.txt");
        File.WriteAllBytes(Files.PersistentAssets.RelativeToAbsolutePath("drum.txt"), content.Serve("drum.txt", "two"));
        content.Restart();
        Assert.Single(ManifestManager.OutdatedFiles);
        content.Fetch("drum.txt");
        content.Restart();
        Assert.Empty(ManifestManager.OutdatedFiles);
    }

    [Fact]
    public void A_disk_that_takes_no_more_keeps_no_part_either()
    {
        content.Serve("toys/drum.txt", "boom");
        content.ReadLists();
        File.WriteAllText(Path.Combine(ManifestManager.PersistentDataPath, "Temp", "toys"), "in the way");
        Assert.Equal(FailReason.DiskFull, content.Fetch("toys/drum.txt").FailReason);
    }

    [Theory]
    [InlineData("toys/drum.txt", true), InlineData("Bundles/Android/x.unity3d", true), InlineData("Manifest.json", true), InlineData("a..b.txt", true)]
    [InlineData("", false), InlineData(null, false), InlineData("/etc/passwd.txt", false), InlineData("../SaveManager.txt", false), InlineData("toys/../../x.txt", false), InlineData("toys//x.txt", false)]
    [InlineData(@"..\x.txt", false), InlineData("C:/x.txt", false), InlineData("toys/.. /x.txt", false), InlineData("x.txt.", false), InlineData("a\0b.txt", false)]
    [InlineData("Local.json", false), InlineData("LOCAL.json", false), InlineData("Temp/x.txt", false), InlineData("manifest.JSON", false), InlineData("Manifest.json/x.txt", false)]
    public void Only_paths_below_the_content_name_a_file(string? path, bool isSo)
    {
        Assert.Equal(isSo, AssetDirectory.IsContent(path));
        if (isSo || string.IsNullOrEmpty(path)) return;
        Assert.Equal(FailReason.InvalidRequest, content.Fetch(path.EndsWith(".txt") || path.EndsWith(".json") ? path : path + "/y.txt").FailReason);
        Assert.Empty(content.Calls);
    }

    [Fact]
    public void What_came_with_the_program_is_there_and_never_fetched()
    {
        content.Package("toys/drum.txt", "packaged");
        content.Serve("toys/drum.txt", "served");
        content.ReadLists();
        Assert.Equal("packaged", ((TextDownloadRequest)content.Fetch("toys/drum.txt")).GetRequestContents());
        Assert.DoesNotContain("GET toys/drum.txt", content.Calls);
        Assert.Equal(DownloadAssetLocation.StreamingAssets, Files.GetAssetLocationOnDisk("toys/drum.txt"));

        var bundle = Files.StreamingAssets.RelativeToAbsolutePath(AssetLocator.GetBundlePath("toys.unity3d"));
        Directory.CreateDirectory(Path.GetDirectoryName(bundle)!);
        Bundle.Write(bundle, []);
        Assert.NotNull(((BundleDownloadRequest)content.Fetch("toys.unity3d")).GetRequestContents());
    }

    [Fact]
    public void A_picture_with_a_fallback_always_succeeds()
    {
        var fallback = new Texture(7, 7);
        int width = 0;
        content.Serve("hat.png", new Texture(3, 4).EncodePng());
        using var bitmap = new SKBitmap(5, 4);
        using var jpeg = bitmap.Encode(SKEncodedImageFormat.Jpeg, 95);
        content.Serve("photo.jpg", [0xFF, 0xD8, 0xFF, 0xE1, 0, 8, .. "Exif\0\0"u8, .. jpeg.AsSpan()[20..]]);         // as telephones begin theirs
        void Fetch(string path)
        {
            content.Events.Clear();
            var request = RequestFactory.CreateRequest<TextureDownloadRequest>(path);
            request.SetFallbackTexture(fallback);
            content.Listen(request, "hat");
            request.OnSucceeded += _ => width = request.GetRequestContents()!.Width;
            request.StartDownload();
            Play.StepUntil(() => !request.IsInProgress);
            Assert.Equal(["hat succeeded", "hat completed"], content.Events);
        }
        Fetch("missing.png");
        Assert.Equal(7, width);
        Fetch("hat.png");
        Assert.Equal(3, width);
        Fetch("photo.jpg");
        Assert.Equal(5, width);
    }

    [Fact]
    public void An_entry_leads_to_its_file_and_counts_once_that_has_come()
    {
        void Serve(string version)
        {
            var file = content.Serve("hats/straw.txt", "straw " + version);
            content.Serve("straw.manifest", $$"""{"RelativePath": "hats/straw.txt", "AssetFileHash": "{{DownloadFixture.HashOf(file)}}", "EngineVersion": ""}""");
        }
        Serve("one");
        content.ReadLists();
        content.Fetch("straw.manifest");
        Assert.Equal(["straw.manifest succeeded", "straw.manifest completed"], content.Events);
        Assert.Equal("straw one"u8.ToArray(), DownloadFixture.Here("hats/straw.txt"));
        content.Fetch("straw.manifest");
        Assert.Equal(["straw.manifest succeeded", "straw.manifest completed"], content.Events);

        Serve("two");
        content.Restart();
        content.Spoil["hats/straw.txt"] = static (_, _) => HostResponse.NotFound;
        Assert.Equal(FailReason.InvalidResponse, content.Fetch("straw.manifest").FailReason);
        Assert.Equal(["straw.manifest InvalidResponse", "straw.manifest completed"], content.Events);
        Assert.Equal("straw one"u8.ToArray(), DownloadFixture.Here("hats/straw.txt"));
        Assert.False(ManifestEntry.LoadFromDisk("straw.manifest")!.RequiresContentDownload());

        content.Spoil.Clear();
        content.Fetch("straw.manifest");
        Assert.Equal("straw two"u8.ToArray(), DownloadFixture.Here("hats/straw.txt"));
        Assert.False(ManifestEntry.LoadFromDisk("straw.manifest")!.RequiresContentDownload());

        content.Serve("out.manifest", """{"RelativePath": "../../SaveManager.txt"}""");
        Assert.Equal(FailReason.ManifestOfflineRequiresDownload, content.Fetch("out.manifest").FailReason);
    }

    [Fact]
    public void Over_a_real_line_the_file_comes_as_it_lies_there()
    {
        List<HostRequest> calls = [];
        using var line = TakeRealLine(calls.Add);
        var song = content.Serve("song.mp3", DownloadFixture.Noise(1, 3_000_000));
        content.Fetch("song.mp3");
        Assert.Equal(["song.mp3 succeeded", "song.mp3 completed"], content.Events);
        Assert.Equal(song, DownloadFixture.Here("song.mp3"));
        Assert.All(calls, static call => Assert.False(call.Headers.ContainsKey("Accept-Encoding")));
    }

    [Fact]
    public void Who_sends_without_end_is_left_soon_and_nothing_of_it_stays()
    {
        using var line = TakeRealLine(static _ => { }, isEndless: true);
        content.Serve("song.mp3", DownloadFixture.Noise(1, 30_000));
        var request = content.Ask("song.mp3");
        Play.Step(100);
        request.AbortRequest(AssetDownloader.Instance);      // should it still be at it
        Assert.Equal(["song.mp3 InvalidResponse", "song.mp3 completed"], content.Events);
        Assert.Empty(Directory.GetFiles(Path.Combine(ManifestManager.PersistentDataPath, "Temp")));
    }

    private Listener TakeRealLine(Action<HostRequest> hear, bool isEndless = false)
    {
        ContentServer? server = null;
        var line = new Listener(0, call =>
        {
            hear(call);
            return server!.Answer(call, call.Address.AbsolutePath["/content/".Length..]);
        }) { IsEndless = isEndless };
        content.Dispose();
        content = new DownloadFixture(line.Address.Authority + "/content");
        WebHosts.Fallback = null;
        server = new ContentServer(content.Folder);
        return line;
    }

    [Fact]
    public void A_paused_game_still_downloads_but_gives_nothing_up()
    {
        content.Serve("drum.txt", "boom");
        content.ReadLists();
        content.Spoil["drum.txt"] = static (call, answer) => call.Method == "GET" ? null : answer;
        var request = content.Ask("drum.txt");
        Play.Step(10);
        PauseManager.Instance.Pause();
        Play.StepFor(300, 1);
        Assert.True(request.IsDownloading);
        PauseManager.Instance.Resume();
        Play.Step(3);
        Assert.Equal(FailReason.TimeOut, request.FailReason);
    }

    [Fact]
    public void Names_tell_where_things_lie()
    {
        Assert.Equal($"https://{DownloadFixture.Host}/{App.Version}/dev/toys/a%20b%3F.txt", AssetLocator.GetRemoteUri("toys/a b?.txt"));
        Assert.Equal(("Bundles/Android/x.unity3d", "Bundles/Android/x.unity3d"), (AssetLocator.GetBundlePath("x.unity3d"), AssetLocator.GetBundlePath("Bundles/Android/x.unity3d")));
        Assert.Equal((true, false), (AssetLocator.IsBundle("BundlesOld/x"), AssetLocator.BundleIsForCurrentPlatform("Bundles/iOS/x")));
        Assert.Equal(("readme_en-us", "a_fr_fr.txt"), (AssetDownloader.GetLocalizedBundleName("readme", "EN-US"), AssetDownloader.GetLocalizedBundleName("a.txt.txt", "fr")));
        Assert.Throws<NotSupportedException>(() => RequestFactory.CreateRequest("hat.PNG"));
        Assert.Throws<InvalidOperationException>(() => RequestFactory.CreateRequest("a.b/hat"));
        Assert.Throws<InvalidCastException>(() => RequestFactory.CreateRequest<TextDownloadRequest>("hat.png"));
        Assert.Equal(("X-Amz-Cf-Id", ""), (RequestHeaderHelper.EnumToString(RequestHeader.XAmzCfId), RequestHeaderHelper.EnumToString((RequestHeader)12)));
    }

    [Theory]
    [InlineData(BundleLocation.Config, "Bundles/stickers_zone.unity3d", "file:///s/stickers_zone.unity3d"), InlineData(BundleLocation.Config, "zone.unity3d", "file:///z/zone.unity3d")]
    [InlineData(BundleLocation.Config, "Zone.unity3d", "file://Zone.unity3d"), InlineData((BundleLocation)3, "zone.unity3d", ""), InlineData(BundleLocation.Ask, "zone.unity3d", null)]
    public void Who_makes_bundles_can_try_them_from_a_folder(BundleLocation location, string path, string? address)
    {
        var config = Path.GetFullPath(App.DataFolder + EditorUtils.GetLocalConfigPath());
        File.WriteAllText(config, """{"STICKERS_BUNDLE_PATH": "/s", "ZONE_BUNDLE_PATH": "/z"}""");
        AssetDownloaderPlayerSettings.BundleLocation = location;
        Assert.Equal(address ?? AssetLocator.GetRemoteUri(path), EditorUtils.GetBundleUrl(path));
        File.Delete(config);
    }
}
