namespace Engine.Tests;

/// <summary>
/// A texture can also be loaded as a sprite, and a model as an animator controller. These derived assets have no files
/// of their own, but every way of loading content has to find them.
/// </summary>
public sealed class DerivedAssetTests : IDisposable
{
    private sealed class Album : Component
    {
        [Authored] public Sprite? Cover = null;
        [Authored] public Sprite[] Pages = [];
        [Authored] public Controller? Dance = null;
    }

    private readonly TestContent _content = new();
    private readonly Play _play = new();

    public DerivedAssetTests()
    {
        Write("Textures/Stickers/Bee.png", new Texture(4, 2).EncodePng());
        Write("Textures/Stickers/Duck.png", new Texture(4, 2).EncodePng());
        Write("Models/Flag.glb", SmallModel.Make());
        _content.Write("a/Pages/Album.template.json", """
            {"name": "Album", "components": [{"type": "Album", "Cover": "Textures/Stickers/Bee", "Pages": ["Textures/Stickers/*"], "Dance": "Models/Flag"}]}
            """);
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    public static TheoryData<Func<string, Type, object?>> LoadMethods => new()
    {
        static (path, type) => type == typeof(Sprite) ? Resources.Load<Sprite>(path) : Resources.Load<Controller>(path),
        static (path, type) =>
        {
            var request = Resources.LoadAsync(path, type);
            while (!request.IsDone) FrameLoop.Step(1 / 60f);
            return request.Asset;
        },
        static (path, type) => type == typeof(Sprite) ? Resources.LoadAll<Sprite>(path).Single() : Resources.LoadAll<Controller>(path).Single(),
        static (path, type) => type == typeof(Sprite) ? Content.Load<Sprite>(path).WaitForCompletion() : Content.Load<Controller>(path).WaitForCompletion(),
        static (path, type) => type == typeof(Sprite) ? AssetReference.To(path).Load<Sprite>().WaitForCompletion() : AssetReference.To(path).Load<Controller>().WaitForCompletion(),
        static (path, type) =>
        {
            var file = Path.Combine(Files.Root, "stickers.bundle");
            Bundle.Write(file, Files.All);
            return Bundle.Load(file)!.Load(path, type);
        }
    };

    [Theory, MemberData(nameof(LoadMethods), DisableDiscoveryEnumeration = true)]
    public void All_load_methods_create_sprites_from_images_and_controllers_from_models(
        Func<string, Type, object?> load)
    {
        var bee = Assert.IsType<Sprite>(load("Textures/Stickers/Bee", typeof(Sprite)));
        Assert.Equal(new Rect(0, 0, 4, 2), bee.Rect);
        Assert.NotNull(Assert.IsType<Controller>(load("Models/Flag", typeof(Controller))).Model);
    }

    [Fact]
    public void Content_and_code_share_the_sprite_created_from_an_image()
    {
        var album = Resources.Load<Album>("Pages/Album")!;
        Assert.Same(Resources.Load<Sprite>("Textures/Stickers/Bee"), album.Cover);
        Assert.Equal(Resources.LoadAll<Sprite>("Textures/Stickers"), album.Pages);
        Assert.Equal(["Bee", "Duck"], album.Pages.Select(static page => page.Name));
        Assert.Same(Resources.Load<Controller>("Models/Flag"), album.Dance);
    }

    [Fact]
    public void Missing_sprite_is_logged_with_the_most_similar_path()
    {
        for (int i = 0; i < 2; i++) Assert.Null(Resources.Load<Sprite>("Textures/Stickers/Be"));
        _play.Step();
        Assert.Equal(["there is no Sprite \"Textures/Stickers/Be\" (is \"Textures/Stickers/Bee\" meant?)"], _play.LogLines);
        Assert.Contains("(is \"Textures/Stickers/Duck\" meant?)", ErrorFor("Textures/Stickers/Dukc"));

        static string ErrorFor(string key)
        {
            var handle = Content.Load<Sprite>(key);
            handle.WaitForCompletion();
            return handle.Error!.Message;
        }
    }

    private void Write(string path, byte[] file)
    {
        _content.Write("a/" + path, "");
        File.WriteAllBytes(Path.Combine(_content.Path, "a", path), file);
    }
}
