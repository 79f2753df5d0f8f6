using Kestry.AssetDelivery;
using Kestry.Assets;
using Kestry.Core;

namespace Kestry.Tests;

public sealed class AssetHandleTests : IDisposable
{
    private readonly TestContent content = new();
    private readonly Play play = new();

    public AssetHandleTests()
    {
        content.Write("a/Toys/Ball.template.json", """{"name": "Ball", "components": [{"type": "AssetDependencies", "_dependencies": [{"IsHandled": true, "Path": "Toys/Bell.txt", "TypeName": "TextAsset"}, {"Path": "Toys/Drum.txt", "TypeName": "TextAsset"}]}]}""");
        content.Write("a/Toys/Kite.template.json", """{"name": "Kite"}""");
        content.Write("a/Toys/Bell.txt", "ding");
        content.Write("a/Toys/Drum.txt", "boom");
    }

    public void Dispose()
    {
        play.Dispose();
        content.Dispose();
    }

    private void Pack(string file, params string[] toys)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        Bundle.Write(file, toys.Select(toy => Files.At("Toys/" + toy).Single()));
    }

    public enum Backend { Builtin, FromBundle, Addressable }

    private AssetResources Make(Backend backend)
    {
        if (backend != Backend.FromBundle) return backend == Backend.Builtin ? new BuiltinResources("Toys") : new AddressableResources();
        var file = Path.Combine(App.CacheFolder, "toys.bundle");
        Pack(file, "Bell", "Drum", "Ball");
        return new BundleResources(file);
    }

    private static string KeyOf(string toy, Backend backend) => backend == Backend.Addressable ? "Toys/" + toy : toy + ".txt";

    [Theory, InlineData(Backend.Builtin), InlineData(Backend.FromBundle), InlineData(Backend.Addressable)]
    public void An_asset_is_there_from_loading_to_letting_go(Backend backend)
    {
        var toys = Make(backend);
        var told = new List<string>();
        var bell = toys.GetHandle<TextAsset>(KeyOf("Bell", backend))!;
        var again = toys.GetHandle<TextAsset>(KeyOf("Bell", backend))!;
        bell.Loaded += handle => told.Add("loaded " + handle.Asset!.Text);
        bell.Unloaded += _ => told.Add("unloaded");
        bell.Disposed += _ => told.Add("disposed");
        bell.Load();
        again.Load();
        play.StepUntil(() => bell.IsLoaded && again.IsLoaded);
        Assert.Same(bell.Asset, again.Asset);
        bell.Unload();
        Assert.Equal("ding", again.Asset!.Text);
        bell.Load();
        bell.Unload();                                       // before it came
        play.StepFor(0.5f);
        Assert.False(bell.IsLoaded);
        bell.Load();
        play.StepUntil(() => bell.IsLoaded);
        bell.Dispose();
        again.Dispose();
        Assert.Equal(["loaded ding", "unloaded"], told.Take(2));
        Assert.Equal(["loaded ding", "unloaded", "disposed"], told.TakeLast(3));
        Assert.Contains("disposed (Key=", Assert.Throws<ObjectDisposedException>(bell.Load).Message);
    }

    [Theory, InlineData(Backend.Builtin), InlineData(Backend.FromBundle), InlineData(Backend.Addressable)]
    public void What_is_not_there_is_an_error_and_ends_its_handle(Backend backend)
    {
        play.ExpectErrors();
        Preferences.Set("Kestry.Assets.AssetExceptions.Is_THROW_ENABLED", 0);
        var flute = Make(backend).GetHandle<TextAsset>(KeyOf("Flute", backend))!;
        int disposed = 0;
        flute.Disposed += _ => disposed++;
        flute.Load();
        play.StepFor(0.5f);
        Assert.Equal((1, 1), (disposed, play.LogErrors.Count));
    }

    [Theory, InlineData(Backend.Builtin), InlineData(Backend.FromBundle), InlineData(Backend.Addressable)]
    public void One_that_is_missing_or_let_go_on_its_way_leaves_the_others_theirs(Backend backend)
    {
        play.ExpectErrors();
        var toys = Make(backend);
        var handles = ((string[])["Flute", "Bell", "Drum", "Drum"]).Select(toy => toys.GetHandle<TextAsset>(KeyOf(toy, backend))!).ToArray();
        handles[2].Loaded += _ => handles[3].Dispose();
        foreach (var handle in handles) Record.Exception(handle.Load);
        handles[1].Dispose();
        play.StepFor(0.5f);
        Assert.Equal([false, false, true, false], handles.Select(static handle => handle.IsLoaded));
        Assert.InRange(play.LogErrors.Count, 0, 1);             // only of the missing one
    }

    [Fact]
    public void A_bundle_stays_open_until_nobody_uses_it_any_more()
    {
        var ours = Make(Backend.FromBundle);
        var theirs = new BundleResources(Path.Combine(App.CacheFolder, "toys.bundle")) { DestroyAssetsOnUnload = true };
        IAssetHandle<TextAsset> bell = ours.GetHandle<TextAsset>("Bell")!, drum = theirs.GetHandle<TextAsset>("Drum")!;
        bell.Load();
        drum.Load();
        play.StepUntil(() => bell.IsLoaded && drum.IsLoaded);
        drum.Dispose();
        var another = ours.GetHandle<TextAsset>("Drum")!;
        another.Load();
        play.StepUntil(() => another.IsLoaded);
        Assert.Equal(("ding", "boom"), (bell.Asset!.Text, another.Asset!.Text));
        Assert.False(bell.Asset == null);
        bell.Dispose();
        another.Dispose();
        Assert.Empty(Bundle.Loaded);
    }

    [Fact]
    public void Who_asks_twice_for_a_bundle_that_somebody_else_opens_meanwhile_holds_it_once()
    {
        var toys = (BundleResources)Make(Backend.FromBundle);
        toys.Load();
        var theirs = Bundle.Load(Path.Combine(App.CacheFolder, "toys.bundle"))!;
        toys.Load();
        play.StepUntil(() => toys.AssetBundle is not null && !toys.IsLoading);
        toys.Unload();
        theirs.Unload(objects: true);
        Assert.Empty(Bundle.Loaded);
    }

    [Fact]
    public void A_template_that_was_loaded_twice_closes_its_bundle_while_what_it_needs_is_on_its_way()
    {
        var ball = Make(Backend.FromBundle).GetHandle<SceneObject>("Ball")!;
        int loaded = 0;
        ball.Loaded += _ =>
        {
            if (++loaded == 2) ball.Dispose();
        };
        ball.Load();
        play.StepFor(0.2f);
        ball.Unload();
        ball.Load();
        play.StepFor(0.2f);
        Assert.Equal(2, loaded);
        Assert.Empty(Bundle.Loaded);
    }

    [Fact]
    public void A_template_brings_what_it_needs_and_takes_its_copies_along()
    {
        var toys = new BuiltinResources("Toys");
        var ball = toys.GetHandle<SceneObject>("Ball")!;
        ball.Load();
        play.StepUntil(() => ball.IsLoaded);
        play.Step();
        Assert.Equal(["Ball", "Bell.txt"], toys.LoadOperations.Keys.Order());
        var copy = ball.Instantiate()!;
        ball.Dispose();
        play.Step();
        Assert.True(copy == null);
        Assert.Empty(toys.LoadOperations);
    }

    [Fact]
    public void What_a_template_needs_goes_with_it_however_often_it_was_loaded()
    {
        var ball = Make(Backend.FromBundle).GetHandle<SceneObject>("Ball")!;
        for (int i = 0; i < 2; i++)
        {
            ball.Unload();
            ball.Load();
            play.StepUntil(() => ball.IsLoaded);
        }
        ball.Dispose();
        Assert.Empty(Bundle.Loaded);
    }

    [Theory, InlineData(Backend.Builtin), InlineData(Backend.Addressable)]
    public void A_template_comes_and_goes_also_when_something_that_it_needs_is_missing(Backend backend)
    {
        play.ExpectErrors();
        content.Write("a/Toys/Band.template.json", """{"name": "Band", "components": [{"type": "AssetDependencies", "_dependencies": [{"IsHandled": true, "Path": "Toys/Flute.txt", "TypeName": "TextAsset"}]}]}""");
        var told = new List<string>();
        var band = Make(backend).GetHandle<SceneObject>(KeyOf("Band", backend).Replace(".txt", ""))!;
        band.Loaded += _ => told.Add("loaded");
        band.Unloaded += _ => told.Add("unloaded");
        band.Disposed += _ => told.Add("disposed");
        band.Load();
        play.StepFor(0.5f);
        band.Dispose();
        Assert.Equal(["loaded", "unloaded", "disposed"], told);
        Assert.Contains("Flute", Assert.Single(play.LogErrors));
    }

    [Fact]
    public void A_template_of_the_catalogue_brings_what_it_needs()
    {
        var toys = new AddressableResources();
        var ball = toys.GetHandle<SceneObject>("Toys/Ball")!;
        int loaded = 0;
        ball.Loaded += _ => loaded++;
        ball.Load();
        play.StepUntil(() => loaded == 1);
        play.StepFor(0.5f);                                  // an error would be heard of
        ball.Dispose();
    }

    [Theory, InlineData(Backend.Builtin, true), InlineData(Backend.Builtin, false), InlineData(Backend.FromBundle, true), InlineData(Backend.FromBundle, false)]
    public void One_key_gives_a_template_to_one_and_its_component_to_another(Backend backend, bool templateFirst)
    {
        var toys = Make(backend);
        var template = toys.GetHandle<SceneObject>("Ball")!;
        var component = toys.GetHandle<AssetDependencies>("Ball")!;
        foreach (var handle in templateFirst ? (IAssetHandle[])[template, component] : [component, template])
        {
            handle.Load();
            play.StepUntil(() => handle.IsLoaded);
        }
        Assert.Same(template.Asset, component.Asset?.Object);
    }

    [Fact]
    public void Copies_by_the_catalogue_come_later_and_stay_until_the_handle_is_disposed()
    {
        var kite = (AddressableAssetHandle<SceneObject>)new AddressableResources().GetHandle<SceneObject>("Toys/Kite")!;
        int unloaded = 0;
        kite.Unloaded += _ => unloaded++;
        SceneObject? first = null, second = null;
        kite.Load();
        play.StepUntil(() => kite.IsLoaded);
        kite.InstantiateAsync(made => first = made);
        kite.InstantiateAsync(made => second = made);
        kite.Unload();                                       // both are still to come
        Assert.Equal(0, unloaded);
        play.StepUntil(() => first is not null && second is not null);
        Assert.Equal((1, false), (unloaded, kite.IsLoaded));
        Assert.True(first != null && second != null);
        kite.Destroy(first);
        play.Step();
        Assert.True(first == null && second != null);
        kite.Dispose();
        play.Step();
        Assert.True(second == null);
    }

    [Fact]
    public void Blocking_loads_hold_what_they_loaded_once()
    {
        Assert.Throws<InvalidOperationException>(() => SyncAddressables.LoadAsset<TextAsset>("Toys/Bell"));
        SyncAddressables.Init();
        play.Step();
        var bell = SyncAddressables.LoadAsset<TextAsset>("Toys/Bell");
        Assert.Same(bell, SyncAddressables.LoadAsset<TextAsset>("Toys/Bell"));
        Assert.StartsWith("Sync LoadAsset has null result Toys/Flute Exception:", Assert.Throws<InvalidOperationException>(() => SyncAddressables.LoadAsset<TextAsset>("Toys/Flute")).Message);
        SyncAddressables.Release("Toys/Bell");
        play.ExpectErrors();
        SyncAddressables.Release("Toys/Bell");
        Assert.Equal("No Handle found for key Toys/Bell, nothing will be released.", Assert.Single(play.LogErrors));
    }

    /// <summary>Shows a text of the content.</summary>
    private sealed class Sign : AssetHandlerBehaviour<TextAsset>
    {
        public string? Text { get; private set; }

        public void Show(AssetResourcesAsset resources, string key)
        {
            (_resources, _key) = (resources, key);
            RefreshHandle();
        }

        protected override void HandleAsset(TextAsset? asset) => Text = asset?.Text;
    }

    [Theory, InlineData(Backend.Builtin), InlineData(Backend.Addressable)]
    public void A_thing_shows_its_asset_while_it_is_there_also_after_a_wrong_key(Backend backend)
    {
        play.ExpectErrors();
        content.Write("a/Toys.asset.json", backend == Backend.Builtin ? """{"type": "BuiltinResourcesAsset", "_path": "Toys"}""" : """{"type": "AddressableResourcesAsset"}""");
        var toys = Resources.Load<AssetResourcesAsset>("Toys")!;
        var sign = Objects.New("Sign").Add<Sign>();
        Record.Exception(() => sign.Show(toys, KeyOf("Flute", backend)));
        play.StepFor(0.5f);
        Assert.Null(sign.Text);

        sign.Show(toys, KeyOf("Bell", backend));
        sign.Object.SetActive(false);
        sign.Object.SetActive(true);                         // still on its way
        play.StepFor(0.5f);
        Assert.Equal("ding", sign.Text);
        sign.Object.SetActive(false);
        Assert.Null(sign.Text);
        Objects.DestroyNow(sign.Object);
        Assert.InRange(play.LogErrors.Count, 0, 1);             // only of the wrong key
    }

    // ---- Packs ----

    [Fact]
    public void Packs_are_fetched_in_order_and_one_that_fails_does_not_stop_the_start()
    {
        play.ExpectErrors();
        content.Write("a/Configs/PlayAssetPackConfig.json", """
            {"assetBundles": [{"name": "Later", "deliveryMode": "OnDemand"}, {"name": "Here", "deliveryMode": "OnDemand"}, {"name": "Never", "deliveryMode": "DoNotPackage"}, 7, {"name": "Odd", "deliveryMode": "Soon"}],
             "assetPacks": [{"name": "Fast", "deliveryMode": "2"}, {"name": "AddressableAssets", "deliveryMode": "InstallTime"}]}
            """);
        content.Write("a/Configs/PlayAddressableAssets.json", """["Toys"]""");
        content.Write("a/Catalogue.json", """{"Far/Bell": {"bundle": "AddressableAssets/toys_assets_all.bundle", "asset": "Bell", "provider": "Kestry/Asset Delivery/Async Bundle Provider"}}""");
        Pack(Path.Combine(App.PackagedFolder, "AddressableAssets", "toys_assets_all.bundle"), "Bell");
        Directory.CreateDirectory(Path.Combine(App.PackagedFolder, "Here"));

        KestryAssetBundleProvider.Register();
        var service = Objects.New("Delivery").Add<AssetDeliveryService>();
        CoreServices.Set<IAssetDeliveryService>(service);
        service.StartTask(service.DownloadAssetPacks());
        play.Step(3);
        Assert.Equal(["AddressableAssets", "Fast", "Here"], play.LogLines.Where(line => line.StartsWith("Retrieving Pack - ")).Select(line => line[18..]));
        Assert.Contains("Error Downloading Pack \"Fast\".\nError: PackUnavailable", play.LogErrors);
        Assert.Equal("ding", service.GetAddressableBundle("toys_assets_all.bundle")!.Load<TextAsset>("Bell")!.Text);
        Assert.Null(service.GetAssetBundle("Here", "../AddressableAssets/toys_assets_all.bundle"));
        Bundle.Loaded.Single().Unload(true);

        var bell = Engine.Content.Load<TextAsset>("Far/Bell");
        play.StepUntil(() => bell.IsDone);
        Assert.Equal("ding", bell.Result?.Text);
        bell.Release();
        play.Step(2);
        Assert.Empty(Bundle.Loaded);
    }

    [Fact]
    public void A_sample_comes_out_of_its_pack_and_goes_again()
    {
        content.Write("a/Capsule.template.json", """{"name": "Capsule"}""");
        var pack = Path.Combine(App.PackagedFolder, "capsule_bundle");
        Directory.CreateDirectory(pack);
        Bundle.Write(Path.Combine(pack, "capsule_bundle"), Files.At("Capsule"));
        CoreServices.Set<IAssetDeliveryService>(Objects.New("Delivery").Add<AssetDeliveryService>());
        var view = Objects.New("Samples").Add<SampleView>();
        for (int i = 0; i < 2; i++)
        {
            view.ToggleSample("Capsule");
            view.ToggleSample("Capsule");                   // an impatient finger, while it is on its way
            play.StepUntil(() => Objects.Find("Capsule(Clone)") is not null);
            Assert.Empty(Bundle.Loaded);
            view.ToggleSample("Capsule");
            play.Step();
            Assert.Null(Objects.Find("Capsule(Clone)"));
        }
    }

    [Theory]
    [InlineData("cylinder_assets_all.bundle", "/data/AddressableAssetPack/cylinder_assets_all.bundle", "cylinder", "AddressableAssetPack", "cylinder_assets_all.bundle")]
    [InlineData("toys/Hats_SCENES_all.bundle", "/data/pack/toys/Hats_SCENES_all.bundle", "Hats", "toys", "Hats_SCENES_all.bundle")]
    [InlineData("plain.bundle", "/data/plain.bundle", "", "/data/plain.bundle", "")]
    public void A_bundles_place_in_its_pack_follows_from_its_names(string key, string id, string group, string folder, string inPack)
    {
        var location = new AssetDeliveryLocation(id, key);
        Assert.Equal((group, folder, inPack), (location.AddressableGroupName, location.AssetPackFolderName, location.BundleLocationInAssetPack));
    }

    [Theory, InlineData(0, true), InlineData(1, false), InlineData(-1, false), InlineData(-1000, false)]
    public void A_bundle_is_whole_when_it_is_as_long_as_it_says(int more, bool isWhole)
    {
        var file = Path.Combine(App.CacheFolder, "toys.bundle");
        Pack(file, "Bell");
        var bytes = File.ReadAllBytes(file);
        Array.Resize(ref bytes, Math.Max(10, bytes.Length + more));
        File.WriteAllBytes(file, bytes);
        Assert.Equal(isWhole, new AssetBundleInfo(file).IsValid);
    }

    private readonly record struct Label(bool IsWhole, char Letter, int Number);

    [Fact]
    public void A_structure_is_read_as_it_lies_in_memory()
    {
        var (first, second) = (new Label(true, 'ß', 7), new Label(false, 'a', -1));
        using var reader = new BinaryReader(new MemoryStream(System.Runtime.InteropServices.MemoryMarshal.AsBytes<Label>([first, second]).ToArray()));
        Assert.Equal((first, second), (reader.ReadStructure<Label>(), reader.ReadStructure<Label>()));
    }

    [Theory, InlineData("toys"), InlineData("toys/")]
    public void A_folder_tells_its_files(string folder)
    {
        var file = Path.Combine(Kestry.Downloads.Files.PersistentAssets.Path, "toys", "bell.txt");
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllText(file, "ding");
        Assert.Equal([file], Kestry.Downloads.Files.PersistentAssets.GetFileListing(folder, "*.txt", recursive: false));
    }
}
