using Kestry.Downloads;
using Kestry.Networking;
using Servers;
using Files = Kestry.Downloads.Files;

namespace Kestry.Tests.Content.Downloads;

/// <summary>What the server has, what this device has, and how the two come together again.</summary>
public sealed class ManifestTests : IDisposable
{
    private readonly DownloadFixture content = new();
    private Play Play => content.Play;

    public void Dispose() => content.Dispose();

    private void WriteHere(string path, string text)
    {
        Directory.CreateDirectory(ManifestManager.PersistentDataPath);
        File.WriteAllText(Path.Combine(ManifestManager.PersistentDataPath, path), text);
    }

    [Fact]
    public void A_start_with_a_thousand_known_files_asks_for_the_list_alone()
    {
        for (int i = 0; i < 1000; i++) content.Serve($"toys/{i}.txt", $"toy {i}");
        content.ReadLists();
        foreach (var path in ManifestManager.ServerManifest!) ManifestManager.LocalManifest!.Update(path, new(ManifestManager.ServerManifest![path]!), saveImmediate: false);
        ManifestManager.LocalManifest!.Save();
        Play.Step(2);
        content.Serve("new.txt", "nobody has asked for it");

        content.Restart();
        Play.Step(100);
        Assert.Equal(1000, ManifestManager.LocalManifest!.Count());
        Assert.Empty(ManifestManager.OutdatedFiles);
        Assert.All(content.Calls, static call => Assert.EndsWith("Manifest.json", call));
        Assert.InRange(content.Calls.Count, 1, 4);
        content.Restart();
        Assert.Equal(["HEAD Manifest.json", "HEAD Manifest.json"], content.Calls);
    }

    [Fact]
    public void What_the_server_says_of_a_file_leaves_alone_how_it_stands_here()
    {
        content.Serve("drum.txt", "boom");
        content.ReadLists();
        var local = Manifest.FromJSON<LocalManifest>("""{"old.txt": {"hash": "1", "date": "May", "exists": "True"}}""");
        local["old.txt"]!.Update(new ManifestData { Hash = "2" });
        local.AddFromServerManifest("drum.txt", saveImmediate: false);
        local.AddFromServerManifest("unknown.txt", saveImmediate: false);
        Assert.Equal(["drum.txt", "old.txt"], local);
        Assert.Equal(("2", "May", true), (local["old.txt"]!.Hash, local["old.txt"]!.Date, local["old.txt"]!.Exists));
        Assert.Equal((ManifestManager.ServerManifest!.GetHash("drum.txt"), false), (local.GetHash("drum.txt"), local["drum.txt"]!.Exists));
        Assert.Throws<ArgumentException>(() => local.Add("old.txt", new ManifestData(), saveImmediate: false));
    }

    [Theory, InlineData("no net"), InlineData("no server"), InlineData("silent"), InlineData("cut"), InlineData("ends while asked")]
    public void Where_no_newer_list_comes_the_last_one_counts_and_later_calls_ask_again(string mishap)
    {
        content.Serve("drum.txt", "boom");
        content.ReadLists();
        content.Fetch("drum.txt");
        content.Serve("drum.txt", "bang");
        Play.Restart();
        content.Begin();
        if (mishap == "no net")
        {
            App.ReachabilitySource = static () => Reachability.None;
            KestryInternetReachability.PrewarmInstance();
        }
        content.Spoil["Manifest.json"] = (call, answer) => mishap switch
        {
            "no server" => HostResponse.Unreachable,
            "silent" => null,
            "cut" when call.Method == "GET" => answer with { Body = answer.Body[..5] },
            "ends while asked" when call.Method == "GET" => null,
            _ => answer
        };
        int told = 0;
        void Count() => told++;
        ManifestManager.OnInitialized += Count;
        ManifestManager.OnInitialized += Count;
        ManifestManager.InitializeManifest();
        if (mishap == "ends while asked")
        {
            Play.Step(20);
            AssetDownloader.Instance.AbortAllRequests();
        }
        Play.StepUntil(() => !ManifestManager.IsInitializing, seconds: 200, delta: 0.5f);
        Assert.Equal((true, 1), (ManifestManager.IsInitialized, told));
        Assert.Equal(["drum.txt"], ManifestManager.ServerManifest!);
        Assert.Empty(ManifestManager.OutdatedFiles);

        content.Spoil.Clear();
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        KestryInternetReachability.Refresh();
        content.ReadLists();
        Assert.Equal(["drum.txt"], ManifestManager.OutdatedFiles);
    }

    [Fact]
    public void What_is_no_record_is_left_out_and_the_others_count()
    {
        const string hash = """{"hash": "1"}""";
        WriteHere("Manifest.json", $$$"""
            {"../SaveManager.txt": {{{hash}}}, "/etc/x.txt": {{{hash}}}, "Local.json": {{{hash}}}, "Temp/x.txt": {{{hash}}}, "a.txt": "1", "b.txt": {"hash": 1}, "c.txt": [{{{hash}}}],
            "d.txt": {"hash": "2", "date": "today", "color": [1]}, "Bundles/iOS/e.unity3d": {{{hash}}}, "gone.txt": null}
            """);
        WriteHere("Local.json", """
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
            WriteHere("Manifest.json", broken);
            Assert.Empty(Manifest.CreateOrLoad<ServerManifest>());
        }
    }

    [Fact]
    public void An_update_brings_what_it_can_and_notes_what_has_come()
    {
        foreach (var name in "abc") content.Serve($"{name}.txt", "old");
        content.ReadLists();
        foreach (var name in "abc") content.Fetch($"{name}.txt");
        foreach (var name in "ab") content.Serve($"{name}.txt", "new");
        content.Restart();
        content.Spoil["a.txt"] = static (_, _) => HostResponse.NotFound;
        int ends = 0;
        List<string> begun = [];
        ManifestManager.DownloadComplete += () => ends++;
        ManifestManager.UpdateFiles(ManifestManager.OutdatedFiles, request => begun.Add(request.RelativePath));
        ManifestManager.UpdateAllOutdated();                 // the same, which is under way
        Assert.Equal(["a.txt", "b.txt"], ManifestManager.LocalManifest!.Where(static path => ManifestManager.LocalManifest![path]!.Downloading));
        Play.StepUntil(() => ends > 0);
        Play.Step(5);
        Assert.Equal((1, 0), (ends, ManifestManager.LocalManifest!.ActiveDownloadCount));
        Assert.Equal(["a.txt", "b.txt"], begun);
        Assert.Equal(["a.txt"], ManifestManager.OutdatedFiles);
        Assert.Equal(("old", "new"), (Files.PersistentAssets.ReadAllText("a.txt"), Files.PersistentAssets.ReadAllText("b.txt")));

        var kept = Manifest.CreateOrLoad<LocalManifest>();
        Assert.Equal([(true, "a.txt"), (true, "b.txt"), (true, "c.txt")], kept.Select(path => (kept[path]!.Exists, path)));
        Assert.Equal(["a.txt"], kept.Where(path => !kept[path]!.IsSame(ManifestManager.ServerManifest![path])));
        ManifestManager.LocalManifest!.Remove("c.txt", saveImmediate: true);
        WriteHere("stray.txt", "never listed");
        ManifestManager.LocalManifest!.Remove("stray.txt", saveImmediate: true);
        Play.Step(2);
        Assert.False(Files.Exists("stray.txt"));
        Assert.False(Files.Exists("c.txt") || Manifest.CreateOrLoad<LocalManifest>().Contains("c.txt"));
        ManifestManager.UpdateFiles([]);
        Assert.Equal(2, ends);
    }

    [Theory, InlineData("song.mp3"), InlineData("Bundles/Android/song")]
    public void What_was_downloaded_is_refreshed_at_the_start_and_when_the_window_comes_back(string path)
    {
        var song = content.Serve(path, DownloadFixture.Noise(1, 9000));
        content.Serve("drum.txt", "boom");
        content.ReadLists();
        content.Fetch(path);
        song = content.Serve(path, DownloadFixture.Noise(2, 9000));
        Play.Restart();
        content.Begin();
        content.Spoil[path] = static (call, answer) => call.Method == "GET" ? null : answer;
        RefreshContentAction.ExtraFile = "drum.txt";
        Resources.Create<RefreshContentAction>().Invoke();
        Play.StepUntil(() => DownloadFixture.Here("drum.txt") is not null);
        Play.StepUntil(() => content.Calls[^1] == "GET " + path);
        App.SetWindowState(isVisible: false, isFocused: false);
        Play.Step(10);
        Assert.Empty(AssetDownloader.Instance.ActiveDownloadRequests);
        content.Spoil.Clear();
        App.SetWindowState(isVisible: true, isFocused: true);
        Play.StepUntil(() => DownloadFixture.Here(path)!.SequenceEqual(song));
        Play.StepFor(5);
        Assert.Null(Objects.FindFirst<FetchedFile>());
    }

    [Fact]
    public void Wrong_hashes_in_the_list_cost_no_good_file()
    {
        content.Serve("drum.txt", "boom");
        content.ReadLists();
        content.Fetch("drum.txt");
        content.Serve("drum.txt", "bang");
        content.Spoil["Manifest.json"] = (call, _) => new ContentServer(content.Folder) { ListsWrongHashes = true }.Answer(call, call.Address.AbsolutePath[1..]);
        content.Restart();
        Assert.Equal(FailReason.InvalidResponse, content.Fetch("drum.txt").FailReason);
        Assert.Equal("boom"u8.ToArray(), DownloadFixture.Here("drum.txt"));
    }
}
