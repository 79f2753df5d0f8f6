namespace Engine.Tests;

public sealed class ContentTests : IDisposable
{
    private const string Moved = "0123456789abcdef0123456789abcdef";

    private readonly TestContent content = new();

    public ContentTests()
    {
        content.Write("a/Props/Hut.template.json", """{"name": "Hut", "position": [1, 0, 0]}""");
        content.Write("b/Texts/Hello.txt", "hello");
        content.Write("b/Scenes/Isle.scene.json", """{"objects": [{"name": "Palm"}]}""");
        content.Write("a/Catalogue.json", $$"""{"{{Moved}}": "Props/Hut", "Greeting": "Texts/Hello", "All": ["Props/Hut"]}""");
        content.Write("b/Catalogue.json", """{"All": ["Greeting"]}""");
    }

    public void Dispose() => content.Dispose();

    [Theory]
    [InlineData("Greeting")]
    [InlineData("Texts/Hello")]
    [InlineData("Texts/Hello.txt")]
    public void A_load_completes_in_a_later_frame_also_for_who_listens_late(string key)
    {
        using var play = new Play();
        int told = 0;
        for (int i = 0; i < 2; i++)                         // the second time it is there already
        {
            var handle = Content.Load<TextAsset>(key);
            Assert.False(handle.IsDone);
            handle.Completed += OnLoaded;
            play.Step();
            Assert.Equal(("hello", 2 * i + 1), (handle.Result?.Text, told));
            handle.Completed += OnLoaded;
            Assert.Equal(2 * i + 1, told);
            play.Step();
            Assert.Equal(2 * i + 2, told);
        }

        void OnLoaded(Handle<TextAsset> done)
        {
            done.Completed -= OnLoaded;
            told++;
        }
    }

    [Fact]
    public void Who_cannot_wait_gets_it_now_and_listeners_still_hear_it_later()
    {
        using var play = new Play();
        var handle = Content.Load<TextAsset>("Greeting");
        bool isTold = false;
        handle.Completed += _ => isTold = true;
        Assert.Equal("hello", handle.WaitForCompletion()!.Text);
        Assert.False(isTold);
        play.Step(2);
        Assert.True(isTold);
    }

    [Fact]
    public void What_is_missing_fails_with_an_error_and_a_label_without_assets_does_not()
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
    public void A_label_gathers_what_all_rooms_put_under_it()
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
    public void A_copy_stands_in_its_parent_until_it_is_released()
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
    public void A_scene_by_reference_comes_and_goes_with_its_handle()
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

        var asleep = reference.LoadScene(activate: false);
        play.Step(2);
        Assert.Equal((true, null), (asleep.IsDone, Objects.Find("Palm")));
        asleep.Result!.Activate();
        Assert.NotNull(Objects.Find("Palm"));
    }

    [Fact]
    public void Rooms_that_mean_different_things_by_one_key_are_both_named()
    {
        using var play = new Play().ExpectErrors();
        content.Write("b/Catalogue.json", """{"Greeting": "Props/Hut", "Hats": ["Props/Hat"]}""");
        Assert.Equal("hello", Content.Load<TextAsset>("Greeting").WaitForCompletion()!.Text);
        Assert.Contains(play.LogErrors, e => e.Contains("a/Catalogue.json") && e.Contains("b/Catalogue.json") && e.Contains("Greeting"));
        Assert.Contains(play.LogErrors, e => e.Contains("b/Catalogue.json") && e.Contains("Props/Hat"));
    }

    [Fact]
    public void What_an_app_says_itself_comes_after_what_it_shares_wherever_that_lies()
    {
        using var play = new Play();
        string own = Path.Combine(content.Path, "a"), shared = Path.Combine(content.Path, "b");
        foreach (var folder in (string[])[own, shared]) File.WriteAllText(Path.Combine(Directory.CreateDirectory(Path.Combine(folder, "words", "Texts")).FullName, "Title.txt"), "");
        (Files.Root, Files.SharedFolders) = (own, [Path.Combine(shared, "words")]);
        Assert.Equal([shared, own], Files.At("Texts/Title").Select(static file => file.FullName[..^"/words/Texts/Title.txt".Length]));
        Files.SharedFolders = [];
    }

    [Fact]
    public void A_bundle_is_opened_for_its_first_asset_and_closed_after_its_last()
    {
        using var play = new Play();
        Directory.CreateDirectory(App.PackagedFolder);
        var file = Path.Combine(App.PackagedFolder, "far_assets_all.bundle");
        Bundle.Write(file, Files.At("Texts/Hello"));
        content.Write("c/Catalogue.json", """{"Far": {"bundle": "far_assets_all.bundle", "asset": "hello"}}""");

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
        var again = Content.Load<TextAsset>("Far");         // waits until the old one has gone
        play.Step(4);
        Assert.Equal("hello", again.Result!.Text);
        again.Release();
        play.Step(2);
        Assert.Empty(Bundle.Loaded);
    }

    [Fact]
    public void Who_blocks_on_a_bundle_does_not_wait_for_a_silent_server()
    {
        using var play = new Play();
        Directory.CreateDirectory(App.PackagedFolder);
        content.Write("c/Texts/Long.txt", string.Concat(Enumerable.Range(0, 400_000).Select(static number => $"{number * 7919L % 1_000_003} ")));
        Bundle.Write(Path.Combine(App.PackagedFolder, "far_assets_all.bundle"), Files.All);
        content.Write("c/Catalogue.json", """{"Far": {"bundle": "far_assets_all.bundle", "asset": "hello"}}""");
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
    public void A_damaged_bundle_is_refused()
    {
        using var play = new Play().ExpectErrors();
        var file = Path.Combine(content.Path, "some.bundle");
        Bundle.Write(file, Files.At("Texts/Hello"));
        var whole = File.ReadAllBytes(file);
        File.WriteAllBytes(file, [.. new byte[5], .. whole]);
        Assert.Null(Bundle.Load(file));
        Assert.NotNull(Bundle.Load(file, offset: 5));
        File.WriteAllBytes(file + "2", whole[..^3]);
        Assert.Null(Bundle.Load(file + "2"));
        Assert.Equal(2, play.LogErrors.Count);
    }

    private sealed class Courier : IBundleProvider, IBundleResource
    {
        public List<string> Said = [];
        public Bundle? Bundle;
        public BundleFetch? Wish;
        public Bundle? GetAssetBundle() => Bundle;
        public void Provide(BundleFetch request) => Said.Add($"bring {(Wish = request).Location.PrimaryKey}");
        public void Release(Location location, object? resource) => Said.Add($"take back {location.PrimaryKey}");
    }

    [Fact]
    public void A_provider_fetches_what_the_catalogue_gives_to_it_and_is_asked_again_after_a_failure()
    {
        using var play = new Play();
        var file = Path.Combine(content.Path, "some.bundle");
        Bundle.Write(file, Files.At("Texts/Hello"));
        content.Write("c/Catalogue.json", """{"Far": {"bundle": "packs/far_assets_all.bundle", "asset": "Hello", "provider": "Courier"}}""");
        var courier = new Courier();
        Content.RegisterProvider("Courier", courier);

        var lost = Content.Load<TextAsset>("Far");
        courier.Wish!.Complete(null, false);
        Assert.False(lost.IsDone);
        play.Step();
        Assert.Equal((LoadStatus.Failed, "bundle far_assets_all.bundle could not be loaded"), (lost.Status, lost.Error!.Message));

        var found = Content.Load<TextAsset>("Far");
        courier.Bundle = Bundle.Load(file);
        courier.Wish.Complete(courier, true);
        play.Step();
        Assert.Equal("hello", found.Result!.Text);
        found.Release();
        Assert.Equal(["bring far_assets_all.bundle", "bring far_assets_all.bundle", "take back far_assets_all.bundle"], courier.Said);
    }
}
