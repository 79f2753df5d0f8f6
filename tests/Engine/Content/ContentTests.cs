namespace Engine.Tests;

public sealed class ContentTests : IDisposable
{
    private const string Moved = "0123456789abcdef0123456789abcdef";

    private readonly TestContent _content = new();

    public ContentTests()
    {
        _content.Write("a/Props/Hut.template.json", """{"name": "Hut", "position": [1, 0, 0]}""");
        _content.Write("b/Texts/Hello.txt", "hello");
        _content.Write("b/Scenes/Isle.scene.json", """{"objects": [{"name": "Palm"}]}""");
        _content.Write("a/Catalogue.json", $$"""{"{{Moved}}": "Props/Hut", "Greeting": "Texts/Hello", "All": ["Props/Hut"]}""");
        _content.Write("b/Catalogue.json", """{"All": ["Greeting"]}""");
    }

    public void Dispose() => _content.Dispose();

    [Theory]
    [InlineData("Greeting")]
    [InlineData("Texts/Hello")]
    [InlineData("Texts/Hello.txt")]
    public void Load_handle_raises_Completed_in_a_later_frame_even_if_already_loaded(string key)
    {
        using var play = new Play();
        int callCount = 0;
        for (int i = 0; i < 2; i++)                         // the second time, the asset is already loaded
        {
            var handle = Content.Load<TextAsset>(key);
            Assert.False(handle.IsDone);
            handle.Completed += OnLoaded;
            play.Step();
            Assert.Equal(("hello", 2 * i + 1), (handle.Result?.Text, callCount));
            handle.Completed += OnLoaded;
            Assert.Equal(2 * i + 1, callCount);
            play.Step();
            Assert.Equal(2 * i + 2, callCount);
        }

        void OnLoaded(Handle<TextAsset> done)
        {
            done.Completed -= OnLoaded;
            callCount++;
        }
    }

    [Fact]
    public void WaitForCompletion_returns_the_asset_but_Completed_is_raised_in_a_later_frame()
    {
        using var play = new Play();
        var handle = Content.Load<TextAsset>("Greeting");
        bool isCalled = false;
        handle.Completed += _ => isCalled = true;
        Assert.Equal("hello", handle.WaitForCompletion()!.Text);
        Assert.False(isCalled);
        play.Step(2);
        Assert.True(isCalled);
    }

    [Fact]
    public void Loading_a_missing_asset_fails_but_an_unknown_label_returns_nothing()
    {
        using var play = new Play();
        var handle = Content.Load<TextAsset>("Texts/Bye");
        var wrongKind = Content.Load<TextAsset>("Props/Hut");
        var nothing = Content.Locations("Hats");
        play.Step(2);
        Assert.Equal((LoadStatus.Failed, null), (handle.Status, handle.Result));
        Assert.Contains("Texts/Bye", handle.Error!.Message);
        Assert.Equal(LoadStatus.Failed, wrongKind.Status);
        Assert.Equal((LoadStatus.Succeeded, null, null), (nothing.Status, nothing.Result, nothing.Error));
        Assert.Null(Content.Load<TextAsset>("Texts/Bye").WaitForCompletion());
    }

    [Fact]
    public void Content_label_combines_the_entries_of_all_content_folders()
    {
        using var play = new Play();
        var locations = Content.Locations("All");
        play.Step();
        var all = Content.LoadAll<Asset>(locations.Result!.Where(l => l.InternalId.StartsWith("Texts")).ToList());
        play.Step(2);
        Assert.Equal(["Props/Hut", "Texts/Hello"], locations.Result!.Select(l => l.InternalId));
        Assert.IsType<TextAsset>(Assert.Single(all.Result!));
    }

    [Fact]
    public void Instantiated_asset_is_a_child_of_the_given_parent_until_it_is_released()
    {
        using var play = new Play();
        var parent = Objects.New("Parent").Transform;
        parent.Position = new(10, 0, 0);
        var reference = new AssetReference(Moved);

        var inParent = reference.Instantiate(parent);
        var inWorld = reference.Instantiate(new Vector3(3, 4, 5), Quaternion.Identity, parent);
        var orphan = reference.Instantiate(Objects.New("Gone").Transform);
        Objects.DestroyNow(Objects.Find("Gone"));
        play.Step();

        Assert.Equal(LoadStatus.Failed, orphan.Status);
        var hut = inParent.Result!;
        Assert.Equal(("Hut(Clone)", new Vector3(11, 0, 0)), (hut.Name, hut.Transform.Position));
        Assert.Equal(new Vector3(3, 4, 5), inWorld.Result!.Transform.Position);
        reference.ReleaseInstance(hut);
        reference.ReleaseInstance(hut);
        inWorld.Release();
        play.Step();
        Assert.Equal((true, 0), (hut == null, parent.ChildCount));
    }

    [Fact]
    public void Scene_reference_loads_activates_and_unloads_its_scene()
    {
        using var play = new Play();
        var reference = AssetReference.To("Scenes/Isle");
        var load = reference.LoadScene(LoadMode.Additive);
        Assert.True(reference.HasLiveHandle);
        play.Step();
        Assert.NotNull(Objects.Find("Palm"));
        Assert.NotEqual(load.Result!.Scene, Scene.Active);

        var unload = Content.UnloadScene(load.Result);
        play.Step(2);
        Assert.Equal((true, false, null), (unload.IsDone, reference.HasLiveHandle, Objects.Find("Palm")));

        var inactive = reference.LoadScene(activate: false);
        play.Step(2);
        Assert.Equal((true, null), (inactive.IsDone, Objects.Find("Palm")));
        inactive.Result!.Activate();
        Assert.NotNull(Objects.Find("Palm"));
    }

    [Fact]
    public void Conflicting_catalogue_entries_are_logged_with_both_files()
    {
        using var play = new Play().ExpectErrors();
        _content.Write("b/Catalogue.json", """{"Greeting": "Props/Hut", "Hats": ["Props/Hat"]}""");
        Assert.Equal("hello", Content.Load<TextAsset>("Greeting").WaitForCompletion()!.Text);
        Assert.Contains(play.LogErrors, e => e.Contains("a/Catalogue.json") && e.Contains("b/Catalogue.json") && e.Contains("Greeting"));
        Assert.Contains(play.LogErrors, e => e.Contains("b/Catalogue.json") && e.Contains("Props/Hat"));
    }

    [Fact]
    public void Shared_file_precedes_the_apps_own_file_with_the_same_path()
    {
        using var play = new Play();
        string own = Path.Combine(_content.Path, "a"), shared = Path.Combine(_content.Path, "b");
        foreach (var folder in (string[])[own, shared])
        {
            var texts = Directory.CreateDirectory(Path.Combine(folder, "words", "Texts"));
            File.WriteAllText(Path.Combine(texts.FullName, "Title.txt"), "");
        }
        (Files.Root, Files.SharedFolders) = (own, [Path.Combine(shared, "words")]);
        Assert.Equal([shared, own], Files.At("Texts/Title").Select(static file => file.FullName[..^"/words/Texts/Title.txt".Length]));
        Files.SharedFolders = [];
    }

    [Fact]
    public void Asset_bundle_stays_open_while_any_of_its_assets_is_in_use()
    {
        using var play = new Play();
        Directory.CreateDirectory(App.PackagedFolder);
        var file = Path.Combine(App.PackagedFolder, "far_assets_all.bundle");
        Bundle.Write(file, Files.At("Texts/Hello"));
        _content.Write("c/Catalogue.json", """{"Far": {"bundle": "far_assets_all.bundle", "asset": "hello"}}""");

        var first = Content.Load<TextAsset>("Far");
        var second = Content.Load<TextAsset>("Far");
        play.Step(3);
        Assert.Equal("hello", first.Result!.Text);
        Assert.Same(first.Result, second.Result);
        first.Release();
        first.Release();
        play.Step(2);
        Assert.Equal("far_assets_all", Assert.Single(Bundle.Loaded).Name);
        second.Release();
        Content.Load<TextAsset>("Far").Release();
        var reloaded = Content.Load<TextAsset>("Far");      // waits until the old bundle is closed
        play.Step(4);
        Assert.Equal("hello", reloaded.Result!.Text);
        reloaded.Release();
        play.Step(2);
        Assert.Empty(Bundle.Loaded);
    }

    [Fact]
    public void WaitForCompletion_of_a_bundled_asset_does_not_wait_for_pending_web_requests()
    {
        using var play = new Play();
        Directory.CreateDirectory(App.PackagedFolder);
        var numbers = Enumerable.Range(0, 400_000).Select(static number => $"{number * 7919L % 1_000_003} ");
        _content.Write("c/Texts/Long.txt", string.Concat(numbers));
        Bundle.Write(Path.Combine(App.PackagedFolder, "far_assets_all.bundle"), Files.All);
        _content.Write("c/Catalogue.json", """{"Far": {"bundle": "far_assets_all.bundle", "asset": "hello"}}""");
        (FrameLoop.WaitsForWork, WebHosts.Fallback) = (false, null);
        using var server = new System.Net.Sockets.TcpListener(System.Net.IPAddress.Loopback, 0);
        server.Start();
        using var request = WebRequest.Get(new Uri($"http://{server.LocalEndpoint}/"));
        request.Send();

        long begin = Environment.TickCount64;
        Assert.Equal("hello", Content.Load<TextAsset>("Far").WaitForCompletion()!.Text);
        Assert.InRange(Environment.TickCount64 - begin, 0, 20_000);
    }

    [Fact]
    public void Damaged_bundle_is_not_loaded()
    {
        using var play = new Play().ExpectErrors();
        var file = Path.Combine(_content.Path, "some.bundle");
        Bundle.Write(file, Files.At("Texts/Hello"));
        var whole = File.ReadAllBytes(file);
        File.WriteAllBytes(file, [.. new byte[5], .. whole]);
        Assert.Null(Bundle.Load(file));
        Assert.NotNull(Bundle.Load(file, offset: 5));
        File.WriteAllBytes(file + "2", whole[..^3]);
        Assert.Null(Bundle.Load(file + "2"));
        Assert.Equal(2, play.LogErrors.Count);
    }

    private sealed class RecordingProvider : IBundleProvider, IBundleResource
    {
        public List<string> Events = [];
        public Bundle? Bundle;
        public BundleFetch? Request;
        public Bundle? GetAssetBundle() => Bundle;
        public void Provide(BundleFetch request) => Events.Add($"provide {(Request = request).Location.PrimaryKey}");
        public void Release(Location location, object? resource) => Events.Add($"release {location.PrimaryKey}");
    }

    [Fact]
    public void Bundle_provider_is_called_again_after_a_failure()
    {
        using var play = new Play();
        var file = Path.Combine(_content.Path, "some.bundle");
        Bundle.Write(file, Files.At("Texts/Hello"));
        _content.Write("c/Catalogue.json", """{"Far": {"bundle": "packs/far_assets_all.bundle", "asset": "Hello", "provider": "Courier"}}""");
        var provider = new RecordingProvider();
        Content.RegisterProvider("Courier", provider);

        var failed = Content.Load<TextAsset>("Far");
        provider.Request!.Complete(null, false);
        Assert.False(failed.IsDone);
        play.Step();
        Assert.Equal((LoadStatus.Failed, "bundle far_assets_all.bundle could not be loaded"), (failed.Status, failed.Error!.Message));

        var found = Content.Load<TextAsset>("Far");
        provider.Bundle = Bundle.Load(file);
        provider.Request.Complete(provider, true);
        play.Step();
        Assert.Equal("hello", found.Result!.Text);
        found.Release();
        Assert.Equal(["provide far_assets_all.bundle", "provide far_assets_all.bundle", "release far_assets_all.bundle"], provider.Events);
    }
}
