namespace Engine.Tests;

public sealed class AppTests
{
    private sealed class Listener : Component
    {
        public List<string> Heard = [];
        protected override void OnPaused(bool paused) => Heard.Add($"{Name} paused {paused}");
        protected override void OnFocused(bool focused) => Heard.Add($"{Name} focused {focused}");
        protected override void OnQuit() => Heard.Add($"{Name} quit");
        protected override void OnDestroyed() => Heard.Add($"{Name} destroyed {App.IsQuitting}");
    }

    [Fact]
    public void The_window_s_life_reaches_the_components_in_order()
    {
        using var play = new Play();
        var old = Objects.New("Old").Add<Listener>();
        var young = Objects.New("Young").Add<Listener>();
        young.Heard = old.Heard;
        old.Object.KeepAcrossScenes();
        App.Quitting += () => old.Heard.Add("quitting");

        App.Follow(isVisible: true, isFocused: false);
        Assert.Equal(["Old focused False", "Young focused False"], Take());
        App.Follow(isVisible: false, isFocused: false);
        Assert.Equal(["Old paused True", "Young paused True"], Take());
        App.Follow(isVisible: true, isFocused: true);
        Assert.Equal(["Old paused False", "Young paused False", "Old focused True", "Young focused True"], Take());

        App.Quit();
        Assert.Empty(Take());
        play.Step();
        Assert.Equal(["Old focused False", "Young focused False", "Old paused True", "Young paused True", "Young quit", "Old quit", "quitting",
            "Young destroyed True", "Old destroyed True"], Take());
        Assert.True(App.HasQuit);

        string[] Take()
        {
            var heard = old.Heard.ToArray();
            old.Heard.Clear();
            return heard;
        }
    }

    [Fact]
    public void Hooks_run_around_the_first_scene()
    {
        using var content = new ContentFolder();
        using var play = new Play();
        content.Write("a/Scenes/First.scene.json", """{"objects": [{"name": "Hello"}]}""");
        var said = new List<string>();
        App.Starting += () => said.Add($"{Scene.Active.Name} {Objects.Find("Hello") is not null}");
        App.Started += () => said.Add($"{Scene.Active.Name} {Objects.Find("Hello") is not null}");
        play.Load("First");
        play.Load("First");
        Assert.Equal(["First False", "First True"], said);
    }

    [Theory]
    [InlineData("https://toys.example/a", true)]
    [InlineData("mailto:somebody@toys.example", true)]
    [InlineData("file:///etc/passwd", false)]
    [InlineData("javascript:alert(1)", false)]
    [InlineData("/etc/passwd", false)]
    [InlineData("toys.example", false)]
    public void Only_pages_and_letters_are_opened(string address, bool isOpened)
    {
        using var play = new Play();
        Uri? opened = null;
        App.UrlOpener = url => opened = url;
        App.OpenUrl(address);
        Assert.Equal(isOpened, opened is not null);
    }

    [Fact]
    public void Preferences_and_the_device_id_outlast_the_program()
    {
        using var play = new Play();
        var id = App.DeviceId;
        Preferences.Set("Coins", 3);
        Preferences.Set("Volume", 1f);
        Preferences.Set("Name", "Tansy");
        Preferences.Set("Gone", 1);
        Preferences.Delete("Gone");
        App.Follow(isVisible: false, isFocused: false);

        App.UserFolder += "";                               // as after a new start
        Assert.Equal((3, 1f, "Tansy"), (Preferences.GetInt("Coins"), Preferences.GetFloat("Volume"), Preferences.GetText("Name")));
        Assert.Equal((typeof(float), null, false), (Preferences.TypeOf("Volume"), Preferences.TypeOf("Gone"), Preferences.Has("Gone")));
        Assert.Equal((7, "none"), (Preferences.GetInt("Volume", 7), Preferences.GetText("Coins", "none")));
        Assert.Equal(id, App.DeviceId);
    }

    [Fact]
    public void Changes_are_saved_in_good_time_and_a_damaged_file_is_kept_aside()
    {
        using var play = new Play().ExpectErrors();
        Preferences.Set("Coins", 3);
        play.StepFor(31, 0.5f);
        var file = Directory.GetFiles(App.PersistentFolder, "Preferences*").Single();
        Assert.Contains("Coins", File.ReadAllText(file));

        File.WriteAllText(file, "{\"Whole\"");
        App.UserFolder += "";
        Assert.Equal(0, Preferences.GetInt("Coins"));
        Assert.True(File.Exists(file + ".broken"));
        Assert.Single(play.Errors);
    }
}
