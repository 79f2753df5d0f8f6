using System.Runtime.CompilerServices;

namespace Engine.Tests;

public sealed class BundleTests
{
    private sealed class Price : SettingsAsset
    {
        [Authored] public Price? Reduced = null;
    }

    private sealed class Shop : Component
    {
        [Authored] public Material? Felt = null;
        [Authored] public Sprite? Sign = null;
        [Authored] public AudioClip? Bell = null;
        [Authored] public Clip? Turn = null;
        [Authored] public Price[] Prices = [], All = [];
        [Authored] public SceneObject? Hat = null;
        [Authored] public AssetReference? Parcel = null;

        public EngineObject?[] Found =>
            [Felt, Felt?.MainTexture, Sign?.Texture, Bell, Turn, .. Prices, Prices[0].Reduced, .. All, Hat];
    }

    /// <param name="hasApp">True if the app itself also has files with the same paths as those in the bundles.</param>
    [Theory, InlineData(false), InlineData(true)]
    public void Assets_in_a_bundle_can_refer_to_each_other_until_it_is_closed(bool hasApp)
    {
        var bell = Files.At("Audio/SFX/GiftOpen")[0].ReadBytes();
        using var content = new TestContent();
        using var play = new Play();
        (string, byte[])[] assets =
        [
            ("Sounds/Bell.ogg", bell),
            ("Pictures/Market.png", new Texture(4, 4).EncodePng()),
            ("Models/Flag.glb", SmallModel.Make())
        ];
        foreach (var (path, file) in assets)
        {
            content.Write("a/" + path, "");
            File.WriteAllBytes(Path.Combine(content.Path, "a", path), file);
        }
        content.Write("a/Looks/Felt.asset.json", """{"type": "Material", "texture": "Pictures/Market"}""");
        content.Write("a/Prices/Hat.asset.json", """{"type": "Price", "Reduced": "Prices/Sale"}""");
        content.Write("a/Prices/Sale.asset.json", """{"type": "Price"}""");
        content.Write("a/Hats/Cap.template.json", """{"name": "Cap", "children": [{"template": "Models/Flag"}]}""");
        content.Write("a/Hats/Parcel.template.json", """{"name": "Parcel", "children": [{"template": "Hats/Cap"}]}""");
        content.Write("a/Stalls/Cheese.template.json", """{"name": "Cheese"}""");
        content.Write("a/Places/Market.template.json", """
            {"name": "Market", "children": [{"name": "Flag", "template": "Models/Flag"}, {"template": "Stalls/*"}], "components": [{"type": "Shop", "Felt": "Looks/Felt", "Sign": "Pictures/Market", "Bell": "Sounds/Bell",
             "Turn": "Models/Flag:Turn", "Prices": ["Prices/Hat"], "All": ["Prices/*"], "Hat": "Hats/Cap", "Parcel": "Hats/Parcel"}]}
            """);
        string[] files = [Path.Combine(content.Path, "one.bundle"), Path.Combine(content.Path, "two.bundle")];
        foreach (var file in files) Bundle.Write(file, Files.All);
        if (!hasApp) Directory.Delete(Path.Combine(content.Path, "a"), true);
        Files.Root = content.Path;

        var closedBundles = UseBundles();
        play.StepUntil(() =>
        {
            // Repeated, because a thread that has read a file may still refer to its bundle for a while.
            GC.Collect();
            return !Array.Exists(closedBundles, static bundle => bundle.TryGetTarget(out _));
        });

        [MethodImpl(MethodImplOptions.NoInlining)]
        WeakReference<Bundle>[] UseBundles()
        {
            var own = Resources.Load<Shop>("Places/Market");
            Bundle[] bundles = [Bundle.Load(files[0])!, Bundle.Load(files[1])!];
            var shops = Array.ConvertAll(bundles, static bundle => bundle.Load<Shop>("Market")!);
            Assert.All(shops, static shop => Assert.DoesNotContain(null, shop.Found));
            Assert.All(shops, static shop => Assert.NotNull(shop.Object.Transform.Find("Flag")!.Object.Get<Model>()));
            Assert.All(shops, static shop => Assert.Contains(shop.Prices[0], shop.All));
            Assert.All(shops, static shop => Assert.NotNull(shop.Object.Transform.Find("Cheese")));
            var found = shops[0].Found.Concat(shops[1].Found);
            Assert.Equal(2 * shops[0].Found.Distinct().Count(), found.Distinct().Count());
            Assert.Empty(shops.SelectMany(static shop => shop.Found).Intersect(own?.Found ?? []));
            Assert.Same(bundles[0].Load<Material>("Felt"), shops[0].Felt);
            Assert.Equal(hasApp, Resources.Load<Material>("Looks/Felt") is { } felt && felt == own!.Felt);

            var copies = Array.ConvertAll(shops, static shop => Objects.Copy(shop));
            var parcels = Array.ConvertAll(copies, static copy => copy.Parcel!.Load<SceneObject>());
            play.StepUntil(() => Array.TrueForAll(parcels, static parcel => parcel.IsDone));
            var expectedParcels = bundles.Select(static bundle => bundle.Load<SceneObject>("Parcel"));
            Assert.Equal(expectedParcels, parcels.Select(static parcel => parcel.Result));

            bundles[0].Unload(objects: true);
            Assert.False(Content.Has(shops[0].Parcel!));
            Assert.All(shops[0].Found, static found => Assert.True(found is Clip || found == null));
            Assert.All(shops[1].Found.Concat(own?.Found ?? []), static found => Assert.False(found == null));

            Resources.Unload(shops[1].Felt!);
            Resources.Unload(parcels[1].Result!);
            bundles[1].Unload(objects: true);
            Assert.True(shops[1].Felt == null && parcels[1].Result == null);

            bundles[1] = Bundle.Load(files[1])!;
            var reopened = bundles[1].Load<Shop>("Market")!;
            Assert.DoesNotContain(null, reopened.Found);
            var late = reopened.Parcel!.Load<SceneObject>();
            bundles[1].Unload(objects: true);                // closes the bundle while the asset is being read
            play.StepUntil(() => late.IsDone);
            Assert.Null(late.Result);
            foreach (var copy in copies) Objects.Destroy(copy.Object);
            play.Step(2);
            return Array.ConvertAll(bundles, static bundle => new WeakReference<Bundle>(bundle));
        }
    }

    [Theory, InlineData("Hat", "on top"), InlineData("Cards/Hat", "a card"), InlineData("Cards/Hat.txt", "a card")]
    public void Bundle_finds_each_of_several_assets_with_the_same_file_name(string asset, string text)
    {
        using var content = new TestContent();
        using var play = new Play();
        content.Write("a/Hat.txt", "on top");
        content.Write("a/Cards/Hat.txt", "a card");
        content.Write("a/Props/Hat.template.json", """{"name": "Hat"}""");
        var file = Path.Combine(content.Path, "hats.bundle");
        Bundle.Write(file, Files.In(Path.Combine(content.Path, "a")));
        var bundle = Bundle.Load(file)!;
        Assert.Equal(text, bundle.Load<TextAsset>(asset)!.Text);
        Assert.Equal("Hat", bundle.Load<SceneObject>(asset)?.Name);
        bundle.Unload(objects: true);
    }

    [Fact]
    public void Bundle_is_shared_until_all_its_users_have_unloaded_it()
    {
        using var content = new TestContent();
        using var play = new Play();
        content.Write("a/Texts/Hello.txt", "hello");
        content.Write("a/Texts/Bye.txt", "bye");
        Files.Root = content.Path;
        var file = Path.Combine(content.Path, "some.bundle");
        Bundle.Write(file, Files.At("Texts/Hello"));
        long second = new FileInfo(file).Length;
        Bundle.Write(file + "2", Files.At("Texts/Bye"));
        File.AppendAllBytes(file, File.ReadAllBytes(file + "2"));

        BundleRequest[] opening = [Bundle.LoadAsync(file), Bundle.LoadAsync(file)];
        play.StepUntil(() => Array.TrueForAll(opening, static one => one.IsDone));
        Bundle one = opening[0].Bundle!, another = opening[1].Bundle!;
        var hello = one.Load<TextAsset>("Hello")!;
        var closing = one.UnloadAsync(objects: true);
        play.StepUntil(() => closing.IsDone);
        Assert.Same(hello, another.Load<TextAsset>("Hello"));
        Assert.Equal("hello", hello.Text);
        // A file can contain several bundles.
        Assert.Equal("bye", Bundle.Load(file, (ulong)second)!.Load<TextAsset>("Bye")!.Text);
        another.Unload(objects: true);
        Assert.True(hello == null);
        Assert.Single(Bundle.Loaded);
    }
}
