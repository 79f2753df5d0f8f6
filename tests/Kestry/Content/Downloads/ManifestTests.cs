using Kestry.Downloads;
using Kestry.Networking;
using Servers;
using Files = Kestry.Downloads.Files;

namespace Kestry.Tests.Content.Downloads;

/// <summary>Compares the server's manifest with the local one, and updates the downloaded files.</summary>
public sealed class ManifestTests : IDisposable
{
    private readonly DownloadFixture _content = new();
    private Play Play => _content.Play;

    public void Dispose() => _content.Dispose();

    private void WriteLocalFile(string path, string text)
    {
        Directory.CreateDirectory(ManifestManager.PersistentDataPath);
        File.WriteAllText(Path.Combine(ManifestManager.PersistentDataPath, path), text);
    }

    [Fact]
    public void Launch_with_1000_known_files_only_requests_the_manifest()
    {
        for (int i = 0; i < 1000; i++) _content.Serve($"toys/{i}.txt", $"toy {i}");
        _content.LoadManifests();
        var server = ManifestManager.ServerManifest!;
        var local = ManifestManager.LocalManifest!;
        foreach (var path in server) local.Update(path, new(server[path]!), saveImmediate: false);
        local.Save();
        Play.Step(2);
        _content.Serve("new.txt", "never requested");

        _content.Restart();
        Play.Step(100);
        Assert.Equal(1000, ManifestManager.LocalManifest!.Count());
        Assert.Empty(ManifestManager.OutdatedFiles);
        Assert.All(_content.Calls, static call => Assert.EndsWith("Manifest.json", call));
        Assert.InRange(_content.Calls.Count, 1, 4);
        _content.Restart();
        Assert.Equal(["HEAD Manifest.json", "HEAD Manifest.json"], _content.Calls);
    }

    [Fact]
    public void Server_manifest_does_not_change_the_Exists_flag_of_local_entries()
    {
        _content.Serve("drum.txt", "boom");
        _content.LoadManifests();
        var local = Manifest.FromJSON<LocalManifest>("""{"old.txt": {"hash": "1", "date": "May", "exists": "True"}}""");
        local["old.txt"]!.Update(new ManifestData { Hash = "2" });
        local.AddFromServerManifest("drum.txt", saveImmediate: false);
        local.AddFromServerManifest("unknown.txt", saveImmediate: false);
        Assert.Equal(["drum.txt", "old.txt"], local);
        Assert.Equal(("2", "May", true), (local["old.txt"]!.Hash, local["old.txt"]!.Date, local["old.txt"]!.Exists));
        Assert.Equal((ManifestManager.ServerManifest!.GetHash("drum.txt"), false), (local.GetHash("drum.txt"), local["drum.txt"]!.Exists));
        Assert.Throws<ArgumentException>(() => local.Add("old.txt", new ManifestData(), saveImmediate: false));
    }

    [Theory, InlineData("offline"), InlineData("server unreachable"), InlineData("no response"), InlineData("incomplete response"), InlineData("web page"), InlineData("cancelled")]
    public void Cached_manifest_is_used_while_the_server_cannot_be_reached(string fault)
    {
        _content.Serve("drum.txt", "boom");
        _content.LoadManifests();
        _content.Download("drum.txt");
        _content.Serve("drum.txt", "bang");
        Play.Restart();
        _content.StartServer();
        if (fault == "offline")
        {
            App.ReachabilitySource = static () => Reachability.None;
            KestryInternetReachability.PrewarmInstance();
        }
        _content.ResponseOverrides["Manifest.json"] = (call, response) => fault switch
        {
            "server unreachable" => HostResponse.Unreachable,
            "no response" => null,
            "web page" => ServedFile.Of("<html>Please log in</html>"u8.ToArray(), "text/html").Answer(call),
            "incomplete response" when call.Method == "GET" => response with { Body = response.Body[..5] },
            "cancelled" when call.Method == "GET" => null,
            _ => response
        };
        int calls = 0;
        void Count() => calls++;
        ManifestManager.OnInitialized += Count;
        ManifestManager.OnInitialized += Count;
        ManifestManager.InitializeManifest();
        if (fault == "cancelled")
        {
            Play.Step(20);
            AssetDownloader.Instance.AbortAllRequests();
        }
        Play.StepUntil(() => !ManifestManager.IsInitializing, seconds: 200, delta: 0.5f);
        Assert.Equal((true, 1), (ManifestManager.IsInitialized, calls));
        Assert.Equal(["drum.txt"], ManifestManager.ServerManifest!);
        Assert.Empty(ManifestManager.OutdatedFiles);

        _content.ResponseOverrides.Clear();
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        KestryInternetReachability.Refresh();
        _content.LoadManifests();
        Assert.Equal(["drum.txt"], ManifestManager.OutdatedFiles);
    }

    [Fact]
    public void Invalid_manifest_entries_are_skipped()
    {
        const string hash = """{"hash": "1"}""";
        WriteLocalFile("Manifest.json", $$$"""
            {"../SaveManager.txt": {{{hash}}}, "/etc/x.txt": {{{hash}}}, "Local.json": {{{hash}}}, "Temp/x.txt": {{{hash}}}, "a.txt": "1", "b.txt": {"hash": 1}, "c.txt": [{{{hash}}}],
            "d.txt": {"hash": "2", "date": "today", "color": [1]}, "Bundles/iOS/e.unity3d": {{{hash}}}, "gone.txt": null}
            """);
        WriteLocalFile("Local.json", """
            {"../SaveManager.txt": {"hash": "0", "exists": "True"}, "d.txt": {"hash": "1", "exists": "true", "downloading": false}, "b.txt": {"hash": "1", "exists": "perhaps"},
            "dropped.txt": {"hash": "1", "exists": true}, "Bundles/iOS/e.unity3d": {"exists": "True"}}
            """);
        App.ReachabilitySource = static () => Reachability.None;
        KestryInternetReachability.PrewarmInstance();
        ManifestManager.InitializeManifest();
        Assert.Equal(["Bundles/iOS/e.unity3d", "d.txt"], ManifestManager.ServerManifest!);
        Assert.Equal(["Bundles/iOS/e.unity3d", "d.txt", "dropped.txt"], ManifestManager.LocalManifest!);
        Assert.Equal(["d.txt"], ManifestManager.OutdatedFiles);
        Assert.Equal("today", ManifestManager.ServerManifest!["d.txt"]!.Date);

        foreach (var broken in (string[])["", "[]", "{\"d.txt\": {\"ha", "\0\0\0"])
        {
            WriteLocalFile("Manifest.json", broken);
            Assert.Empty(Manifest.CreateOrLoad<ServerManifest>());
        }
    }

    [Fact]
    public void Updating_files_continues_after_one_download_fails()
    {
        foreach (var name in "abc") _content.Serve($"{name}.txt", "old");
        _content.LoadManifests();
        foreach (var name in "abc") _content.Download($"{name}.txt");
        foreach (var name in "ab") _content.Serve($"{name}.txt", "new");
        _content.Restart();
        _content.ResponseOverrides["a.txt"] = static (_, _) => HostResponse.NotFound;
        int ends = 0;
        List<string> started = [];
        ManifestManager.DownloadComplete += () => ends++;
        ManifestManager.UpdateFiles(ManifestManager.OutdatedFiles, request => started.Add(request.RelativePath));
        ManifestManager.UpdateAllOutdated();                 // joins the update that is already running
        var manifest = ManifestManager.LocalManifest!;
        Assert.Equal(["a.txt", "b.txt"], manifest.Where(path => manifest[path]!.Downloading));
        Play.StepUntil(() => ends > 0);
        Play.Step(5);
        Assert.Equal((1, 0), (ends, ManifestManager.LocalManifest!.ActiveDownloadCount));
        Assert.Equal(["a.txt", "b.txt"], started);
        Assert.Equal(["a.txt"], ManifestManager.OutdatedFiles);
        Assert.Equal(("old", "new"), (Files.PersistentAssets.ReadAllText("a.txt"), Files.PersistentAssets.ReadAllText("b.txt")));

        var saved = Manifest.CreateOrLoad<LocalManifest>();
        Assert.Equal([(true, "a.txt"), (true, "b.txt"), (true, "c.txt")], saved.Select(path => (saved[path]!.Exists, path)));
        Assert.Equal(["a.txt"], saved.Where(path => !saved[path]!.IsSame(ManifestManager.ServerManifest![path])));
        ManifestManager.LocalManifest!.Remove("c.txt", saveImmediate: true);
        WriteLocalFile("stray.txt", "never listed");
        ManifestManager.LocalManifest!.Remove("stray.txt", saveImmediate: true);
        Play.Step(2);
        Assert.False(Files.Exists("stray.txt"));
        Assert.False(Files.Exists("c.txt") || Manifest.CreateOrLoad<LocalManifest>().Contains("c.txt"));
        ManifestManager.UpdateFiles([]);
        Assert.Equal(2, ends);

        // Unsaved changes are saved when an update starts, and when it ends.
        _content.ResponseOverrides["a.txt"] = static (_, _) => null;
        manifest.Remove("b.txt", saveImmediate: false);
        ManifestManager.UpdateAllOutdated();
        Play.Step(2);
        Assert.Equal(["a.txt"], Manifest.CreateOrLoad<LocalManifest>());
        manifest.AddFromServerManifest("c.txt", saveImmediate: false);
        AssetDownloader.Instance.AbortAllRequests();
        Play.Step(2);
        Assert.Equal(["a.txt", "c.txt"], Manifest.CreateOrLoad<LocalManifest>());
    }

    [Theory, InlineData("song.mp3"), InlineData("Bundles/Android/song")]
    public void Downloaded_files_are_updated_at_launch_and_when_the_app_resumes(string path)
    {
        var song = _content.Serve(path, DownloadFixture.RandomBytes(1, 9000));
        _content.Serve("drum.txt", "boom");
        _content.LoadManifests();
        _content.Download(path);
        song = _content.Serve(path, DownloadFixture.RandomBytes(2, 9000));
        Play.Restart();
        _content.StartServer();
        _content.ResponseOverrides[path] = static (call, response) => call.Method == "GET" ? null : response;
        RefreshContentAction.ExtraFile = "drum.txt";
        Resources.Create<RefreshContentAction>().Invoke();
        Play.StepUntil(() => DownloadFixture.ReadLocalFile("drum.txt") is not null);
        Play.StepUntil(() => _content.Calls[^1] == "GET " + path);
        App.SetWindowState(isVisible: false, isFocused: false);
        Play.Step(10);
        Assert.Empty(AssetDownloader.Instance.ActiveDownloadRequests);
        _content.ResponseOverrides.Clear();
        App.SetWindowState(isVisible: true, isFocused: true);
        Play.StepUntil(() => DownloadFixture.ReadLocalFile(path)!.SequenceEqual(song));
        Play.StepFor(5);
        Assert.Null(Objects.FindFirst<DownloadDisplay>());
    }

    [Fact]
    public void Wrong_hashes_in_the_manifest_do_not_replace_a_valid_file()
    {
        _content.Serve("drum.txt", "boom");
        _content.LoadManifests();
        _content.Download("drum.txt");
        _content.Serve("drum.txt", "bang");
        _content.ResponseOverrides["Manifest.json"] = (call, _) =>
        {
            var server = new ContentServer(_content.Folder) { ListsWrongHashes = true };
            return server.Answer(call, call.Address.AbsolutePath[1..]);
        };
        _content.Restart();
        Assert.Equal(FailReason.InvalidResponse, _content.Download("drum.txt").FailReason);
        Assert.Equal("boom"u8.ToArray(), DownloadFixture.ReadLocalFile("drum.txt"));
    }
}
