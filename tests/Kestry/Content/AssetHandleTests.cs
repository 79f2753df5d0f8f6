using Kestry.AssetDelivery;
using Kestry.Assets;
using Kestry.Core;

namespace Kestry.Tests;

public sealed class AssetHandleTests : IDisposable
{
    private readonly TestContent _content = new();
    private readonly Play _play = new();

    public AssetHandleTests()
    {
        _content.Write("a/Toys/Ball.template.json", """{"name": "Ball", "components": [{"type": "AssetDependencies", "_dependencies": [{"IsHandled": true, "Path": "Toys/Bell.txt", "TypeName": "TextAsset"}, {"Path": "Toys/Drum.txt", "TypeName": "TextAsset"}]}]}""");
        _content.Write("a/Toys/Kite.template.json", """{"name": "Kite"}""");
        _content.Write("a/Toys/Bell.txt", "ding");
        _content.Write("a/Toys/Drum.txt", "boom");
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private void Pack(string file, params string[] toys)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        Bundle.Write(file, toys.Select(toy => Files.At("Toys/" + toy).Single()));
    }

    public enum Backend { Builtin, FromBundle, Addressable }

    private AssetResources CreateResources(Backend backend)
    {
        if (backend == Backend.Builtin) return new BuiltinResources("Toys");
        if (backend != Backend.FromBundle) return new AddressableResources();
        var file = Path.Combine(App.CacheFolder, "toys.bundle");
        Pack(file, "Bell", "Drum", "Ball");
        return new BundleResources(file);
    }

    private static string KeyOf(string toy, Backend backend) => backend == Backend.Addressable ? "Toys/" + toy : toy + ".txt";

    [Theory, InlineData(Backend.Builtin), InlineData(Backend.FromBundle), InlineData(Backend.Addressable)]
    public void Handle_loads_unloads_and_disposes_its_asset(Backend backend)
    {
        var resources = CreateResources(backend);
        var events = new List<string>();
        var bell = resources.GetHandle<TextAsset>(KeyOf("Bell", backend))!;
        var secondBell = resources.GetHandle<TextAsset>(KeyOf("Bell", backend))!;
        bell.Loaded += handle => events.Add("loaded " + handle.Asset!.Text);
        bell.Unloaded += _ => events.Add("unloaded");
        bell.Disposed += _ => events.Add("disposed");
        bell.Load();
        secondBell.Load();
        _play.StepUntil(() => bell.IsLoaded && secondBell.IsLoaded);
        Assert.Same(bell.Asset, secondBell.Asset);
        bell.Unload();
        Assert.Equal("ding", secondBell.Asset!.Text);
        bell.Load();
        bell.Unload();                                       // unloads the asset while it is loading
        _play.StepFor(0.5f);
        Assert.False(bell.IsLoaded);
        bell.Load();
        _play.StepUntil(() => bell.IsLoaded);
        bell.Dispose();
        secondBell.Dispose();
        Assert.Equal(["loaded ding", "unloaded"], events.Take(2));
        Assert.Equal(["loaded ding", "unloaded", "disposed"], events.TakeLast(3));
        Assert.Contains("disposed (Key=", Assert.Throws<ObjectDisposedException>(bell.Load).Message);
    }

    [Theory, InlineData(Backend.Builtin), InlineData(Backend.FromBundle), InlineData(Backend.Addressable)]
    public void Missing_asset_logs_an_error_and_disposes_its_handle(Backend backend)
    {
        _play.ExpectErrors();
        Preferences.Set("Kestry.Assets.AssetExceptions.Is_THROW_ENABLED", 0);
        var flute = CreateResources(backend).GetHandle<TextAsset>(KeyOf("Flute", backend))!;
        int disposed = 0;
        flute.Disposed += _ => disposed++;
        flute.Load();
        _play.StepFor(0.5f);
        Assert.Equal((1, 1), (disposed, _play.LogErrors.Count));
    }

    [Theory, InlineData(Backend.Builtin), InlineData(Backend.FromBundle), InlineData(Backend.Addressable)]
    public void Missing_and_disposed_assets_do_not_affect_other_handles(Backend backend)
    {
        _play.ExpectErrors();
        var resources = CreateResources(backend);
        string[] toys = ["Flute", "Bell", "Drum", "Drum"];
        var handles = toys.Select(toy => resources.GetHandle<TextAsset>(KeyOf(toy, backend))!).ToArray();
        handles[2].Loaded += _ => handles[3].Dispose();
        foreach (var handle in handles) Record.Exception(handle.Load);
        handles[1].Dispose();
        _play.StepFor(0.5f);
        Assert.Equal([false, false, true, false], handles.Select(static handle => handle.IsLoaded));
        Assert.InRange(_play.LogErrors.Count, 0, 1);            // at most one error, for the missing asset
    }

    [Fact]
    public void Bundle_stays_open_until_its_last_handle_is_disposed()
    {
        var resources = CreateResources(Backend.FromBundle);
        var otherResources = new BundleResources(Path.Combine(App.CacheFolder, "toys.bundle")) { DestroyAssetsOnUnload = true };
        IAssetHandle<TextAsset> bell = resources.GetHandle<TextAsset>("Bell")!, drum = otherResources.GetHandle<TextAsset>("Drum")!;
        bell.Load();
        drum.Load();
        _play.StepUntil(() => bell.IsLoaded && drum.IsLoaded);
        drum.Dispose();
        var secondDrum = resources.GetHandle<TextAsset>("Drum")!;
        secondDrum.Load();
        _play.StepUntil(() => secondDrum.IsLoaded);
        Assert.Equal(("ding", "boom"), (bell.Asset!.Text, secondDrum.Asset!.Text));
        Assert.False(bell.Asset == null);
        bell.Dispose();
        secondDrum.Dispose();
        Assert.Empty(Bundle.Loaded);
    }

    [Fact]
    public void Loading_bundle_resources_twice_needs_only_one_Unload()
    {
        var resources = (BundleResources)CreateResources(Backend.FromBundle);
        resources.Load();
        var bundle = Bundle.Load(Path.Combine(App.CacheFolder, "toys.bundle"))!;
        resources.Load();
        _play.StepUntil(() => resources.AssetBundle is not null && !resources.IsLoading);
        resources.Unload();
        bundle.Unload(objects: true);
        Assert.Empty(Bundle.Loaded);
    }

    [Fact]
    public void Disposing_a_template_handle_in_its_Loaded_event_closes_the_bundle()
    {
        var ball = CreateResources(Backend.FromBundle).GetHandle<SceneObject>("Ball")!;
        int loaded = 0;
        ball.Loaded += _ =>
        {
            if (++loaded == 2) ball.Dispose();
        };
        ball.Load();
        _play.StepFor(0.2f);
        ball.Unload();
        ball.Load();
        _play.StepFor(0.2f);
        Assert.Equal(2, loaded);
        Assert.Empty(Bundle.Loaded);
    }

    [Fact]
    public void Template_loads_its_dependencies_and_destroys_its_copies()
    {
        var resources = new BuiltinResources("Toys");
        var ball = resources.GetHandle<SceneObject>("Ball")!;
        ball.Load();
        _play.StepUntil(() => ball.IsLoaded);
        _play.Step();
        Assert.Equal(["Ball", "Bell.txt"], resources.LoadOperations.Keys.Order());
        var copy = ball.Instantiate()!;
        ball.Dispose();
        _play.Step();
        Assert.True(copy == null);
        Assert.Empty(resources.LoadOperations);
    }

    [Fact]
    public void Disposing_a_reloaded_template_unloads_its_dependencies()
    {
        var ball = CreateResources(Backend.FromBundle).GetHandle<SceneObject>("Ball")!;
        for (int i = 0; i < 2; i++)
        {
            ball.Unload();
            ball.Load();
            _play.StepUntil(() => ball.IsLoaded);
        }
        ball.Dispose();
        Assert.Empty(Bundle.Loaded);
    }

    [Theory, InlineData(Backend.Builtin), InlineData(Backend.Addressable)]
    public void Template_with_a_missing_dependency_can_be_loaded_and_disposed(Backend backend)
    {
        _play.ExpectErrors();
        _content.Write("a/Toys/Band.template.json", """{"name": "Band", "components": [{"type": "AssetDependencies", "_dependencies": [{"IsHandled": true, "Path": "Toys/Flute.txt", "TypeName": "TextAsset"}]}]}""");
        var events = new List<string>();
        var band = CreateResources(backend).GetHandle<SceneObject>(KeyOf("Band", backend).Replace(".txt", ""))!;
        band.Loaded += _ => events.Add("loaded");
        band.Unloaded += _ => events.Add("unloaded");
        band.Disposed += _ => events.Add("disposed");
        band.Load();
        _play.StepFor(0.5f);
        band.Dispose();
        Assert.Equal(["loaded", "unloaded", "disposed"], events);
        Assert.Contains("Flute", Assert.Single(_play.LogErrors));
    }

    [Fact]
    public void Template_from_the_catalogue_loads_its_dependencies()
    {
        var resources = new AddressableResources();
        var ball = resources.GetHandle<SceneObject>("Toys/Ball")!;
        int loaded = 0;
        ball.Loaded += _ => loaded++;
        ball.Load();
        _play.StepUntil(() => loaded == 1);
        _play.StepFor(0.5f);                                 // leaves time for an error, which would fail the test
        ball.Dispose();
    }

    [Theory, InlineData(Backend.Builtin, true), InlineData(Backend.Builtin, false), InlineData(Backend.FromBundle, true), InlineData(Backend.FromBundle, false)]
    public void Template_and_its_component_can_be_loaded_with_the_same_key(Backend backend, bool templateFirst)
    {
        var resources = CreateResources(backend);
        var template = resources.GetHandle<SceneObject>("Ball")!;
        var component = resources.GetHandle<AssetDependencies>("Ball")!;
        foreach (var handle in templateFirst ? (IAssetHandle[])[template, component] : [component, template])
        {
            handle.Load();
            _play.StepUntil(() => handle.IsLoaded);
        }
        Assert.Same(template.Asset, component.Asset?.Object);
    }

    [Fact]
    public void InstantiateAsync_copies_exist_until_destroyed_or_the_handle_is_disposed()
    {
        var kite = (AddressableAssetHandle<SceneObject>)new AddressableResources().GetHandle<SceneObject>("Toys/Kite")!;
        int unloaded = 0;
        kite.Unloaded += _ => unloaded++;
        SceneObject? first = null, second = null;
        kite.Load();
        _play.StepUntil(() => kite.IsLoaded);
        kite.InstantiateAsync(copy => first = copy);
        kite.InstantiateAsync(copy => second = copy);
        kite.Unload();                                       // both copies are still loading
        Assert.Equal(0, unloaded);
        _play.StepUntil(() => first is not null && second is not null);
        Assert.Equal((1, false), (unloaded, kite.IsLoaded));
        Assert.True(first != null && second != null);
        kite.Destroy(first);
        _play.Step();
        Assert.True(first == null && second != null);
        kite.Dispose();
        _play.Step();
        Assert.True(second == null);
    }

    [Fact]
    public void Synchronous_loads_with_the_same_key_share_the_asset()
    {
        Assert.Throws<InvalidOperationException>(() => SyncAddressables.LoadAsset<TextAsset>("Toys/Bell"));
        SyncAddressables.Init();
        _play.Step();
        var bell = SyncAddressables.LoadAsset<TextAsset>("Toys/Bell");
        Assert.Same(bell, SyncAddressables.LoadAsset<TextAsset>("Toys/Bell"));
        var error = Assert.Throws<InvalidOperationException>(static () => SyncAddressables.LoadAsset<TextAsset>("Toys/Flute"));
        Assert.StartsWith("Sync LoadAsset has null result Toys/Flute Exception:", error.Message);
        SyncAddressables.Release("Toys/Bell");
        _play.ExpectErrors();
        SyncAddressables.Release("Toys/Bell");
        Assert.Equal("No Handle found for key Toys/Bell, nothing will be released.", Assert.Single(_play.LogErrors));
    }

    private sealed class TextDisplay : AssetHandlerBehaviour<TextAsset>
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
    public void AssetHandlerBehaviour_uses_its_asset_only_while_enabled(Backend backend)
    {
        _play.ExpectErrors();
        _content.Write("a/Toys.asset.json", backend == Backend.Builtin ? """{"type": "BuiltinResourcesAsset", "_path": "Toys"}""" : """{"type": "AddressableResourcesAsset"}""");
        var resources = Resources.Load<AssetResourcesAsset>("Toys")!;
        var display = Objects.New("Sign").Add<TextDisplay>();
        Record.Exception(() => display.Show(resources, KeyOf("Flute", backend)));
        _play.StepFor(0.5f);
        Assert.Null(display.Text);

        display.Show(resources, KeyOf("Bell", backend));
        display.Object.SetActive(false);
        display.Object.SetActive(true);                         // while the asset is loading
        _play.StepFor(0.5f);
        Assert.Equal("ding", display.Text);
        display.Object.SetActive(false);
        Assert.Null(display.Text);
        Objects.DestroyNow(display.Object);
        Assert.InRange(_play.LogErrors.Count, 0, 1);            // at most one error, for the wrong key
    }

    // ---- Packs ----

    [Fact]
    public void Asset_packs_are_retrieved_in_order_even_if_one_fails()
    {
        _play.ExpectErrors();
        _content.Write("a/Configs/PlayAssetPackConfig.json", """
            {"assetBundles": [{"name": "Later", "deliveryMode": "OnDemand"}, {"name": "Here", "deliveryMode": "OnDemand"}, {"name": "Never", "deliveryMode": "DoNotPackage"}, 7, {"name": "Odd", "deliveryMode": "Soon"}],
             "assetPacks": [{"name": "Fast", "deliveryMode": "2"}, {"name": "AddressableAssets", "deliveryMode": "InstallTime"}]}
            """);
        _content.Write("a/Configs/PlayAddressableAssets.json", """["Toys"]""");
        _content.Write("a/Catalogue.json", """{"Far/Bell": {"bundle": "AddressableAssets/toys_assets_all.bundle", "asset": "Bell", "provider": "Kestry/Asset Delivery/Async Bundle Provider"}}""");
        Pack(Path.Combine(App.PackagedFolder, "AddressableAssets", "toys_assets_all.bundle"), "Bell");
        Directory.CreateDirectory(Path.Combine(App.PackagedFolder, "Here"));

        KestryAssetBundleProvider.Register();
        var service = Objects.New("Delivery").Add<AssetDeliveryService>();
        CoreServices.Set<IAssetDeliveryService>(service);
        service.StartTask(service.DownloadAssetPacks());
        _play.Step(3);
        Assert.Equal(["AddressableAssets", "Fast", "Here"], _play.LogLines.Where(line => line.StartsWith("Retrieving Pack - ")).Select(line => line[18..]));
        Assert.Contains("Error Downloading Pack \"Fast\".\nError: PackUnavailable", _play.LogErrors);
        Assert.Equal("ding", service.GetAddressableBundle("toys_assets_all.bundle")!.Load<TextAsset>("Bell")!.Text);
        Assert.Null(service.GetAssetBundle("Here", "../AddressableAssets/toys_assets_all.bundle"));
        Bundle.Loaded.Single().Unload(true);

        var bell = Engine.Content.Load<TextAsset>("Far/Bell");
        _play.StepUntil(() => bell.IsDone);
        Assert.Equal("ding", bell.Result?.Text);
        bell.Release();
        _play.Step(2);
        Assert.Empty(Bundle.Loaded);

        // A pack takes several frames to load. Synchronous calls only fail until then.
        SyncAddressables.Init();
        _play.Step();
        var error = Assert.Throws<InvalidOperationException>(static () => SyncAddressables.LoadAsset<TextAsset>("Far/Bell"));
        Assert.Equal("Sync LoadAsset failed to load in a sync way! Far/Bell", error.Message);
        _play.StepUntil(() => Bundle.Loaded.Any());
        for (int i = 0; i < 2; i++)
        {
            Assert.Equal("ding", SyncAddressables.LoadAsset<TextAsset>("Far/Bell").Text);
            SyncAddressables.Release("Far/Bell");
            _play.Step(2);
        }
    }

    [Fact]
    public void Sample_view_loads_and_destroys_samples()
    {
        _content.Write("a/Capsule.template.json", """{"name": "Capsule"}""");
        var pack = Path.Combine(App.PackagedFolder, "capsule_bundle");
        Directory.CreateDirectory(pack);
        Bundle.Write(Path.Combine(pack, "capsule_bundle"), Files.At("Capsule"));
        CoreServices.Set<IAssetDeliveryService>(Objects.New("Delivery").Add<AssetDeliveryService>());
        var view = Objects.New("Samples").Add<SampleView>();
        for (int i = 0; i < 2; i++)
        {
            view.ToggleSample("Capsule");
            view.ToggleSample("Capsule");                   // tapped twice while the sample is loading
            _play.StepUntil(() => Objects.Find("Capsule(Clone)") is not null);
            Assert.Empty(Bundle.Loaded);
            view.ToggleSample("Capsule");
            _play.Step();
            Assert.Null(Objects.Find("Capsule(Clone)"));
        }
    }

    [Theory]
    [InlineData("cylinder_assets_all.bundle", "/data/AddressableAssetPack/cylinder_assets_all.bundle", "cylinder", "AddressableAssetPack", "cylinder_assets_all.bundle")]
    [InlineData("toys/Hats_SCENES_all.bundle", "/data/pack/toys/Hats_SCENES_all.bundle", "Hats", "toys", "Hats_SCENES_all.bundle")]
    [InlineData("plain.bundle", "/data/plain.bundle", "", "/data/plain.bundle", "")]
    public void AssetDeliveryLocation_derives_group_and_folder_from_the_bundle_path(
        string key, string id, string group, string folder, string inPack)
    {
        var location = new AssetDeliveryLocation(id, key);
        Assert.Equal(
            (group, folder, inPack),
            (location.AddressableGroupName, location.AssetPackFolderName, location.BundleLocationInAssetPack));
    }

    /// <param name="group">
    /// Null stands for the folder in which the app is installed. "dress" is a part of the pack's name.
    /// </param>
    [Theory, InlineData(null), InlineData("packaged"), InlineData("dress")]
    public void AssetDeliveryLocation_finds_groups_whose_names_other_folders_contain(string? group)
    {
        group ??= Path.GetFileName(Path.GetDirectoryName(App.PackagedFolder));
        foreach (var path in (string[])[$"{group}_assets_all.bundle", $"{group}/{group}_assets_all.bundle"])
        {
            var id = Path.Combine(App.PackagedFolder, "AddressableAssets/" + path);
            var location = new AssetDeliveryLocation(id, Path.GetFileName(path));
            Assert.Equal(
                ("AddressableAssets", path), (location.AssetPackFolderName, location.BundleLocationInAssetPack));
        }
    }

    [Theory, InlineData(0, true), InlineData(1, false), InlineData(-1, false), InlineData(-1000, false)]
    public void Bundle_file_is_invalid_if_its_length_differs_from_its_header(int additionalBytes, bool isValid)
    {
        var file = Path.Combine(App.CacheFolder, "toys.bundle");
        Pack(file, "Bell");
        var bytes = File.ReadAllBytes(file);
        Array.Resize(ref bytes, Math.Max(10, bytes.Length + additionalBytes));
        File.WriteAllBytes(file, bytes);
        Assert.Equal(isValid, new AssetBundleInfo(file).IsValid);
    }

    [Fact]
    public void Bundle_headers_contain_the_versions_that_packed_the_file()
    {
        var file = Path.Combine(App.CacheFolder, "toys.bundle");
        Pack(file, "Bell");
        var streamed = BinaryReaderExtensions.BytesToStructure<StreamedBundleHeader>(File.ReadAllBytes(file));
        Assert.Equal(FileSignatures.Streamed, streamed.FileSignature);
        Assert.Equal(("1.x.x", "1.0.0"), (streamed.PlayerVersion, streamed.EngineVersion));

        byte[] bytes =
        [
            .. "RawSatch"u8, 7, 0, 0, 0, .. new byte[12], 3, 0, 0, 0,
            .. "3.x.x\0"u8, .. "3.5.7"u8, 0xDF, 0, 0, 0, 0, 0, 46
        ];
        File.WriteAllBytes(file, bytes);
        var raw = BinaryReaderExtensions.BytesToStructure<RawBundleHeader>(bytes);
        Assert.Equal((FileSignatures.Raw, 7), (raw.FileSignature, raw.FileType));
        Assert.Equal(("3.x.x", "3.5.7ß"), (raw.PlayerVersion, raw.EngineVersion));
        _play.ExpectErrors();
        var info = new AssetBundleInfo(file);
        Assert.Equal((AssetBundleFormat.Format35To40, true), (info.Format, info.IsValid));
        Assert.Contains("deprecated raw format", Assert.Single(_play.LogErrors));
    }

    private readonly record struct Label(bool IsWhole, char Letter, int Number);

    [Fact]
    public void ReadStructure_restores_structures_from_their_bytes()
    {
        var (first, second) = (new Label(true, 'ß', 7), new Label(false, 'a', -1));
        var bytes = System.Runtime.InteropServices.MemoryMarshal.AsBytes<Label>([first, second]).ToArray();
        using var reader = new BinaryReader(new MemoryStream(bytes));
        Assert.Equal((first, second), (reader.ReadStructure<Label>(), reader.ReadStructure<Label>()));
    }

    [Theory, InlineData("toys"), InlineData("toys/")]
    public void File_listing_accepts_folders_with_or_without_a_slash(string folder)
    {
        var file = Path.Combine(Kestry.Downloads.Files.PersistentAssets.Path, "toys", "bell.txt");
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllText(file, "ding");
        Assert.Equal([file], Kestry.Downloads.Files.PersistentAssets.GetFileListing(folder, "*.txt", recursive: false));
    }
}
