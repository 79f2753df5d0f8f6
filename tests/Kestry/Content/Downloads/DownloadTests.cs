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

/// <summary>Downloads single files, with all kinds of errors.</summary>
public sealed class DownloadTests : IDisposable
{
    private DownloadFixture _content = new();
    private Play Play => _content.Play;

    public void Dispose() => _content.Dispose();

    [Fact]
    public void File_is_downloaded_and_kept_up_to_date()
    {
        var first = _content.Serve("toys/drum.txt", "<?xml it is no <Error>");
        _content.Serve("empty.txt", "");
        _content.LoadManifests();
        Assert.Equal(1, _content.Download("toys/drum.txt").Progress);
        Assert.Equal(["toys/drum.txt succeeded", "toys/drum.txt completed"], _content.Events);
        Assert.Equal("key=1;sign=2", _content.DownloadCalls[^1].Headers["Cookie"]);
        Assert.Equal(first, DownloadFixture.ReadLocalFile("toys/drum.txt"));
        _content.Download("empty.txt");
        Assert.Empty(DownloadFixture.ReadLocalFile("empty.txt")!);

        _content.Calls.Clear();
        Assert.Equal("<?xml it is no <Error>", ((TextDownloadRequest)_content.Download("toys/drum.txt")).GetRequestContents());
        Assert.Equal(["HEAD toys/drum.txt"], _content.Calls);

        var second = _content.Serve("toys/drum.txt", "a louder one");
        _content.Restart();
        Assert.Equal(["toys/drum.txt"], ManifestManager.OutdatedFiles);
        ManifestManager.UpdateAllOutdated();
        Play.StepUntil(() => !ManifestManager.IsUpdating);
        Assert.Equal(second, DownloadFixture.ReadLocalFile("toys/drum.txt"));
        _content.Restart();
        Assert.Empty(ManifestManager.OutdatedFiles);
    }

    /// <summary>A type of request that only this app has.</summary>
    [AssetRequest(".tune")]
    private sealed class TuneRequest(string relativePath) : AssetDownloadRequest(relativePath)
    {
        public override AssetDownloadRequest Clone(string relativePath) => new TuneRequest(relativePath);
    }

    [Fact]
    public void Files_of_custom_request_types_are_kept_up_to_date()
    {
        _content.Serve("toys/drum.tune", "dum");
        _content.LoadManifests();
        Assert.IsType<TuneRequest>(_content.Download("toys/drum.tune"));
        var second = _content.Serve("toys/drum.tune", "dum dum");
        _content.Restart();
        ManifestManager.UpdateAllOutdated();
        Play.StepUntil(() => !ManifestManager.IsUpdating);
        Assert.Equal(second, DownloadFixture.ReadLocalFile("toys/drum.tune"));
    }

    [Fact]
    public void Clone_of_a_cancelled_download_request_can_be_started()
    {
        _content.Serve("drum.txt", "boom");
        _content.LoadManifests();
        var request = AssetDownloadRequest.CreateRequest("drum.txt");
        Assert.Throws<InvalidOperationException>(request.LoadAll);
        _content.RecordEvents(request, "first");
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
        Assert.Equal(["first Cancelled", "first completed"], _content.Events);
        Assert.Equal("boom", File.ReadAllText(copy.GetPersistentUri()));
    }

    public static TheoryData<string, FailReason> Faults => new()
    {
        { "404", FailReason.InvalidResponse }, { "error page", FailReason.InvalidResponse }, { "refused", FailReason.InvalidResponse }, { "incomplete", FailReason.InvalidResponse },
        { "too much data", FailReason.InvalidResponse }, { "another file", FailReason.InvalidResponse }, { "empty", FailReason.InvalidResponse }, { "no response", FailReason.TimeOut },
        { "no response to GET", FailReason.TimeOut }, { "no length", FailReason.DiskFull }, { "too long", FailReason.DiskFull }, { "no space left for save data", FailReason.DiskFull }
    };

    [Theory, MemberData(nameof(Faults))]
    public void Failed_download_keeps_the_old_file_and_raises_one_failure(string fault, FailReason reason)
    {
        var oldFile = _content.Serve("drum.txt", "the good old drum");
        _content.LoadManifests();
        _content.Download("drum.txt");
        var newFile = _content.Serve("drum.txt", "a new drum");
        _content.Restart();
        long freeSpace = reason == FailReason.DiskFull ? 50_000_000 : 3_000_000_000;
        CoreServices.Set<IHardwareService>(new FakeHardware { AvailableFreeSpace = freeSpace });
        HostResponse WithLength(HostResponse response, string length)
        {
            var headers = new Dictionary<string, string>(response.Headers!) { ["Content-Length"] = length };
            return response with { Headers = headers };
        }
        _content.ResponseOverrides["drum.txt"] = (call, response) => fault switch
        {
            "404" => HostResponse.NotFound,
            "error page" when call.Method == "GET" => new HostResponse(503, "<?xml version=\"1.0\"?><Error/>"u8.ToArray()),
            "refused" => HostResponse.Unreachable,
            "incomplete" when call.Method == "GET" => response with { Body = response.Body[..4] },
            "too much data" when call.Method == "GET" => WithLength(response with { Body = [.. response.Body, 1] }, "11"),
            "another file" when call.Method == "GET" => new HostResponse(200, "a new bell"u8.ToArray()),
            "empty" when call.Method == "GET" => new HostResponse(200, []),
            "no response" => null,
            "no response to GET" when call.Method == "GET" => null,
            "no length" => call.Method == "HEAD" ? new HostResponse(405, []) : response,
            "too long" => call.Method == "HEAD" ? WithLength(response, "3000000000") : response,
            "no space left for save data" => call.Method == "HEAD" ? WithLength(response, "45000000") : response,
            _ => response
        };

        Clock.TimeScale = 0;                                 // downloads must also end while the game is paused
        var request = _content.Download("drum.txt", delta: 0.5f);
        Assert.Equal([$"drum.txt {reason}", "drum.txt completed"], _content.Events);
        Assert.True(request is { Failed: true, IsComplete: false });
        Assert.Equal(oldFile, DownloadFixture.ReadLocalFile("drum.txt"));
        Assert.InRange(DownloadFixture.ReadLocalFile("Temp/drum.txt")?.Length ?? 0, 0, newFile.Length);

        _content.ResponseOverrides.Clear();
        request.StartDownload();
        Play.StepUntil(() => !request.IsInProgress);
        Assert.Equal((true, FailReason.None), (request.IsComplete, request.FailReason));
        Assert.Equal(newFile, DownloadFixture.ReadLocalFile("drum.txt"));
    }

    [Theory, InlineData(405), InlineData(200)]
    public void File_of_unknown_length_can_be_downloaded_with_200_MB_of_free_space(int status)
    {
        _content.Serve("drum.txt", "boom");
        _content.LoadManifests();
        _content.ResponseOverrides["drum.txt"] = (call, response) => call.Method == "HEAD" ? new HostResponse(status, []) : response;
        CoreServices.Set<IHardwareService>(new FakeHardware { AvailableFreeSpace = 200_000_000 });
        Assert.Equal(FailReason.None, _content.Download("drum.txt").FailReason);
    }

    /// <summary>Some servers send a web page in place of a missing video.</summary>
    /// <remarks>But an encrypted video may begin with the same character.</remarks>
    [Theory, InlineData(false, FailReason.InvalidResponse), InlineData(true, FailReason.None)]
    public void Video_that_begins_like_a_web_page_is_only_kept_if_the_manifest_lists_it(
        bool isListed, FailReason reason)
    {
        if (!isListed) _content.LoadManifests();
        var film = _content.Serve("film.mp4", "<!DOCTYPE html>");
        if (isListed) _content.LoadManifests();
        Assert.Equal(reason, _content.Download("film.mp4").FailReason);
        Assert.Equal(isListed ? film : null, DownloadFixture.ReadLocalFile("film.mp4"));
    }

    [Fact]
    public void Partial_downloads_that_cannot_be_resumed_are_deleted_at_the_next_launch()
    {
        _content.Serve("songs/new.mp3", DownloadFixture.RandomBytes(1, 9000));
        _content.LoadManifests();
        _content.ResponseOverrides["songs/new.mp3"] = CutOff;
        Assert.True(_content.Download("songs/new.mp3").Failed);
        var parts = Path.Combine(ManifestManager.PersistentDataPath, "Temp");
        Assert.NotEmpty(Directory.GetFiles(parts, "*", SearchOption.AllDirectories));
        _content.Restart();
        Assert.Empty(Directory.GetFiles(parts, "*", SearchOption.AllDirectories));
    }

    [Fact]
    public void Losing_the_connection_ends_a_download_immediately()
    {
        _content.Serve("drum.txt", "boom");
        _content.LoadManifests();
        _content.ResponseOverrides["drum.txt"] = static (call, response) => call.Method == "GET" ? null : response;
        var request = _content.Start("drum.txt");
        Play.Step(10);
        App.ReachabilitySource = static () => Reachability.None;
        KestryInternetReachability.PrewarmInstance();
        Play.Step(2);
        Assert.Equal(FailReason.CannotConnectToInternet, request.FailReason);
    }

    [Theory, InlineData("unchanged"), InlineData("new version"), InlineData("damaged part"), InlineData("complete part"), InlineData("damaged complete part"), InlineData("new version, but resumed")]
    public void Interrupted_download_is_resumed_unless_the_version_has_changed(string state)
    {
        _content.Serve("song.mp3", DownloadFixture.RandomBytes(1, 9000));
        _content.LoadManifests();
        _content.Download("song.mp3");
        var second = _content.Serve("song.mp3", DownloadFixture.RandomBytes(2, 10_000));
        _content.Restart();
        _content.ResponseOverrides["song.mp3"] = CutOff;
        Assert.True(_content.Download("song.mp3").Failed);
        _content.ResponseOverrides.Clear();

        var part = Path.Combine(ManifestManager.PersistentDataPath, "Temp", "song.mp3");
        Assert.Equal(4000, new FileInfo(part).Length);
        if (state == "new version") second = _content.Serve("song.mp3", DownloadFixture.RandomBytes(3, 10_000));
        if (state == "damaged part") File.WriteAllBytes(part, new byte[4000]);
        if (state == "complete part") File.WriteAllBytes(part, second);
        if (state == "damaged complete part") File.WriteAllBytes(part, new byte[10_000]);
        if (state == "new version, but resumed")
        {
            second = _content.Serve("song.mp3", DownloadFixture.RandomBytes(3, 10_000));
            _content.ResponseOverrides["song.mp3"] = static (call, response) => call.Headers.ContainsKey("Range")
                ? new HostResponse(206, DownloadFixture.RandomBytes(3, 10_000)[4000..])
                : response;
        }
        _content.Restart();
        Assert.Equal(FailReason.None, _content.Download("song.mp3").FailReason);
        Assert.Equal(second, DownloadFixture.ReadLocalFile("song.mp3"));
        int expectedCalls = state is "unchanged" or "new version" or "complete part" ? 1 : 2;
        var calls = _content.DownloadCalls.Where(static call => call.Address.AbsolutePath.EndsWith("song.mp3")).ToArray();
        Assert.Equal(expectedCalls, calls.Length);
        Assert.StartsWith("bytes=", calls[0].Headers["Range"]);
        Assert.Empty(Directory.GetFiles(Path.GetDirectoryName(part)!));
    }

    [Fact]
    public void Download_repeated_after_a_crash_marks_the_file_as_up_to_date()
    {
        _content.Serve("drum.txt", "one");
        _content.LoadManifests();
        _content.Download("drum.txt");
        File.WriteAllBytes(Files.PersistentAssets.RelativeToAbsolutePath("drum.txt"), _content.Serve("drum.txt", "two"));
        _content.Restart();
        Assert.Single(ManifestManager.OutdatedFiles);
        _content.Download("drum.txt");
        _content.Restart();
        Assert.Empty(ManifestManager.OutdatedFiles);
    }

    [Fact]
    public void Download_fails_if_its_temporary_file_cannot_be_written()
    {
        _content.Serve("toys/drum.txt", "boom");
        _content.LoadManifests();
        File.WriteAllText(Path.Combine(ManifestManager.PersistentDataPath, "Temp", "toys"), "a file instead of a folder");
        Assert.Equal(FailReason.DiskFull, _content.Download("toys/drum.txt").FailReason);
    }

    [Theory]
    [InlineData("toys/drum.txt", true), InlineData("Bundles/Android/x.unity3d", true), InlineData("Manifest.json", true), InlineData("a..b.txt", true)]
    [InlineData("", false), InlineData(null, false), InlineData("/etc/passwd.txt", false), InlineData("../SaveManager.txt", false), InlineData("toys/../../x.txt", false), InlineData("toys//x.txt", false)]
    [InlineData(@"..\x.txt", false), InlineData("C:/x.txt", false), InlineData("toys/.. /x.txt", false), InlineData("x.txt.", false), InlineData("a\0b.txt", false)]
    [InlineData("Local.json", false), InlineData("LOCAL.json", false), InlineData("Temp/x.txt", false), InlineData("manifest.JSON", false), InlineData("Manifest.json/x.txt", false)]
    public void Only_paths_inside_the_content_folder_are_accepted(string? path, bool isValid)
    {
        Assert.Equal(isValid, AssetDirectory.IsContent(path));
        if (isValid || string.IsNullOrEmpty(path)) return;
        bool isFile = path.EndsWith(".txt") || path.EndsWith(".json");
        Assert.Equal(FailReason.InvalidRequest, _content.Download(isFile ? path : path + "/y.txt").FailReason);
        Assert.Empty(_content.Calls);
    }

    [Theory, InlineData(DownloadFixture.Host), InlineData("")]
    public void Installed_files_are_available_and_never_downloaded(string host)
    {
        _content.Dispose();
        _content = new DownloadFixture(host);
        _content.Install("toys/drum.txt", "packaged");
        _content.Serve("toys/drum.txt", "served");
        _content.LoadManifests();
        Assert.Equal("packaged", ((TextDownloadRequest)_content.Download("toys/drum.txt")).GetRequestContents());
        Assert.DoesNotContain("GET toys/drum.txt", _content.Calls);
        Assert.Equal(DownloadAssetLocation.StreamingAssets, Files.GetAssetLocationOnDisk("toys/drum.txt"));

        var bundle = Files.StreamingAssets.RelativeToAbsolutePath(AssetLocator.GetBundlePath("toys.unity3d"));
        Directory.CreateDirectory(Path.GetDirectoryName(bundle)!);
        Bundle.Write(bundle, []);
        Assert.NotNull(((BundleDownloadRequest)_content.Download("toys.unity3d")).GetRequestContents());
    }

    private sealed class Archive(Dictionary<string, string> texts) : AssetDirectory
    {
        public override string PathDirectory => "/archive";
        public override bool FileExists(string path) => texts.ContainsKey(path);
        public override byte[]? FileReadAllBytes(string path) => System.Text.Encoding.UTF8.GetBytes(texts[path]);
        public override string? FileReadAllText(string path) => texts[path];
    }

    [Fact]
    public void AssetDirectory_can_contain_files_that_are_not_in_the_file_system()
    {
        var archive = new Archive(new() { ["/archive/Content/toys/drum.txt"] = "boom", ["/secret.txt"] = "hidden" });
        Assert.Equal("boom", archive.ReadAllText("toys/drum.txt"));
        Assert.Equal("boom"u8.ToArray(), archive.ReadAllBytes("toys/drum.txt"));
        Assert.Null(archive.ReadAllText("toys/bell.txt"));
        Assert.False(archive.Exists("/secret.txt"));
    }

    [Fact]
    public void Image_request_with_a_fallback_texture_always_succeeds()
    {
        var fallback = new Texture(7, 7);
        int width = 0;
        _content.Serve("hat.png", new Texture(3, 4).EncodePng());
        using var bitmap = new SKBitmap(5, 4);
        using var jpeg = bitmap.Encode(SKEncodedImageFormat.Jpeg, 95);
        // With an Exif header, like the photos of phones.
        _content.Serve("photo.jpg", [0xFF, 0xD8, 0xFF, 0xE1, 0, 8, .. "Exif\0\0"u8, .. jpeg.AsSpan()[20..]]);
        void Download(string path)
        {
            _content.Events.Clear();
            var request = RequestFactory.CreateRequest<TextureDownloadRequest>(path);
            request.SetFallbackTexture(fallback);
            _content.RecordEvents(request, "hat");
            request.OnSucceeded += _ => width = request.GetRequestContents()!.Width;
            request.StartDownload();
            Play.StepUntil(() => !request.IsInProgress);
            Assert.Equal(["hat succeeded", "hat completed"], _content.Events);
        }
        Download("missing.png");
        Assert.Equal(7, width);
        Download("hat.png");
        Assert.Equal(3, width);
        Download("photo.jpg");
        Assert.Equal(5, width);
    }

    [Fact]
    public void New_manifest_entry_replaces_the_old_one_only_after_its_file_was_downloaded()
    {
        void Serve(string version)
        {
            var file = _content.Serve("hats/straw.txt", "straw " + version);
            _content.Serve("straw.manifest", $$"""{"RelativePath": "hats/straw.txt", "AssetFileHash": "{{DownloadFixture.HashOf(file)}}", "EngineVersion": ""}""");
        }
        Serve("one");
        _content.LoadManifests();
        _content.Download("straw.manifest");
        Assert.Equal(["straw.manifest succeeded", "straw.manifest completed"], _content.Events);
        Assert.Equal("straw one"u8.ToArray(), DownloadFixture.ReadLocalFile("hats/straw.txt"));
        _content.Download("straw.manifest");
        Assert.Equal(["straw.manifest succeeded", "straw.manifest completed"], _content.Events);

        Serve("two");
        _content.Restart();
        _content.ResponseOverrides["hats/straw.txt"] = static (_, _) => HostResponse.NotFound;
        Assert.Equal(FailReason.InvalidResponse, _content.Download("straw.manifest").FailReason);
        Assert.Equal(["straw.manifest InvalidResponse", "straw.manifest completed"], _content.Events);
        Assert.Equal("straw one"u8.ToArray(), DownloadFixture.ReadLocalFile("hats/straw.txt"));
        Assert.False(ManifestEntry.LoadFromDisk("straw.manifest")!.RequiresContentDownload());

        _content.ResponseOverrides.Clear();
        _content.Download("straw.manifest");
        Assert.Equal("straw two"u8.ToArray(), DownloadFixture.ReadLocalFile("hats/straw.txt"));
        Assert.False(ManifestEntry.LoadFromDisk("straw.manifest")!.RequiresContentDownload());

        _content.Serve("out.manifest", """{"RelativePath": "../../SaveManager.txt"}""");
        Assert.Equal(FailReason.ManifestOfflineRequiresDownload, _content.Download("out.manifest").FailReason);
    }

    [Fact]
    public void File_is_unchanged_after_a_download_over_a_real_connection()
    {
        List<HostRequest> calls = [];
        using var listener = UseRealConnection(calls.Add);
        var song = _content.Serve("song.mp3", DownloadFixture.RandomBytes(1, 3_000_000));
        _content.Download("song.mp3");
        Assert.Equal(["song.mp3 succeeded", "song.mp3 completed"], _content.Events);
        Assert.Equal(song, DownloadFixture.ReadLocalFile("song.mp3"));
        Assert.All(calls, static call => Assert.False(call.Headers.ContainsKey("Accept-Encoding")));
    }

    [Fact]
    public void Manifest_without_length_and_entity_tag_is_kept_up_to_date()
    {
        using var listener = UseRealConnection(static _ => { }, isDynamic: true);
        for (int version = 1; version <= 2; version++)
        {
            var drum = _content.Serve("drum.txt", $"version {version}");
            _content.LoadManifests();
            Assert.Equal(DownloadFixture.HashOf(drum), ManifestManager.ServerManifest!.GetHash("drum.txt"));
        }
    }

    [Fact]
    public void Download_can_take_longer_than_the_timeout_while_data_arrives()
    {
        using var listener = UseRealConnection(static _ => { }, speed: 300);
        _content.Serve("song.mp3", DownloadFixture.RandomBytes(1, 1_500_000));
        FrameLoop.WaitsForWork = false;                      // otherwise, the whole file would arrive within one frame
        var request = _content.Start("song.mp3");
        double start = Clock.UnscaledTime;
        while (request.IsInProgress)
        {
            // The whole download takes three minutes of game time.
            bool isEarly = Clock.UnscaledTime < start + request.Progress * 180;
            Play.Step(1, delta: isEarly ? 5 : 1e-5f);
        }
        Assert.Equal(FailReason.None, request.FailReason);
        Assert.True(Clock.UnscaledTime > start + request.TimeoutDuration);
    }

    [Fact]
    public void Endless_response_is_aborted_and_deleted()
    {
        using var listener = UseRealConnection(static _ => { }, isEndless: true);
        _content.Serve("song.mp3", DownloadFixture.RandomBytes(1, 30_000));
        var request = _content.Start("song.mp3");
        Play.Step(100);
        request.AbortRequest(AssetDownloader.Instance);      // would add an event if the request were still running
        Assert.Equal(["song.mp3 InvalidResponse", "song.mp3 completed"], _content.Events);
        Assert.Empty(Directory.GetFiles(Path.Combine(ManifestManager.PersistentDataPath, "Temp")));
    }

    private static HostResponse CutOff(HostRequest call, HostResponse response) =>
        call.Method == "GET" ? response with { Body = response.Body[..4000] } : response;

    private LocalHttpServer UseRealConnection(
        Action<HostRequest> onCall, bool isEndless = false, bool isDynamic = false, int speed = 0)
    {
        ContentServer? server = null;
        var listener = new LocalHttpServer(0, call =>
        {
            onCall(call);
            return server!.Answer(call, call.Address.AbsolutePath["/content/".Length..]);
        })
        { IsEndless = isEndless, IsDynamic = isDynamic, Speed = speed };
        _content.Dispose();
        _content = new DownloadFixture(listener.Address.Authority + "/content");
        WebHosts.Fallback = null;
        server = new ContentServer(_content.Folder);
        return listener;
    }

    [Fact]
    public void Downloads_do_not_time_out_while_the_game_is_paused()
    {
        _content.Serve("drum.txt", "boom");
        _content.LoadManifests();
        _content.ResponseOverrides["drum.txt"] = static (call, response) => call.Method == "GET" ? null : response;
        var request = _content.Start("drum.txt");
        Play.Step(10);
        PauseManager.Instance.Pause();
        Play.StepFor(300, 1);
        Assert.True(request.IsDownloading);
        PauseManager.Instance.Resume();
        Play.Step(3);
        Assert.Equal(FailReason.TimeOut, request.FailReason);
    }

    [Fact]
    public void Asset_paths_are_converted_to_URLs_bundle_names_and_request_types()
    {
        Assert.Equal($"https://{DownloadFixture.Host}/{App.Version}/dev/toys/a%20b%3F.txt", AssetLocator.GetRemoteUri("toys/a b?.txt"));
        Assert.Equal(("Bundles/Android/x.unity3d", "Bundles/Android/x.unity3d"), (AssetLocator.GetBundlePath("x.unity3d"), AssetLocator.GetBundlePath("Bundles/Android/x.unity3d")));
        Assert.Equal((true, false), (AssetLocator.IsBundle("BundlesOld/x"), AssetLocator.BundleIsForCurrentPlatform("Bundles/iOS/x")));
        Assert.Equal(("readme_en-us", "a_fr_fr.txt"), (AssetDownloader.GetLocalizedBundleName("readme", "EN-US"), AssetDownloader.GetLocalizedBundleName("a.txt.txt", "fr")));
        Assert.Throws<NotSupportedException>(() => RequestFactory.CreateRequest("hat.PNG"));
        Assert.Throws<InvalidOperationException>(() => RequestFactory.CreateRequest("a.b/hat"));
        Assert.Throws<InvalidCastException>(() => RequestFactory.CreateRequest<TextDownloadRequest>("hat.png"));
        Assert.Equal("X-Amz-Cf-Id", RequestHeaderHelper.EnumToString(RequestHeader.XAmzCfId));
        Assert.Equal("", RequestHeaderHelper.EnumToString((RequestHeader)12));
    }

    [Theory]
    [InlineData(BundleLocation.Config, "Bundles/stickers_zone.unity3d", "file:///s/stickers_zone.unity3d"), InlineData(BundleLocation.Config, "zone.unity3d", "file:///z/zone.unity3d")]
    [InlineData(BundleLocation.Config, "Zone.unity3d", "file://Zone.unity3d"), InlineData((BundleLocation)3, "zone.unity3d", ""), InlineData(BundleLocation.Ask, "zone.unity3d", null)]
    public void Development_setting_can_load_bundles_from_a_folder(
        BundleLocation location, string path, string? address)
    {
        var config = Path.GetFullPath(App.DataFolder + EditorUtils.GetLocalConfigPath());
        File.WriteAllText(config, """{"STICKERS_BUNDLE_PATH": "/s", "ZONE_BUNDLE_PATH": "/z"}""");
        AssetDownloaderPlayerSettings.BundleLocation = location;
        Assert.Equal(address ?? AssetLocator.GetRemoteUri(path), EditorUtils.GetBundleUrl(path));
        File.Delete(config);
    }
}
