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

        App.SetWindowState(isVisible: true, isFocused: false);
        Assert.Equal(["Old focused False", "Young focused False"], Take());
        App.SetWindowState(isVisible: false, isFocused: false);
        Assert.Equal(["Old paused True", "Young paused True"], Take());
        App.SetWindowState(isVisible: true, isFocused: true);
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
        using var content = new TestContent();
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
        Preferences.Set("Patience", float.PositiveInfinity);
        Preferences.Set("Name", "Tansy");
        Preferences.Set("Gone", 1);
        Preferences.Delete("Gone");
        App.SetWindowState(isVisible: false, isFocused: false);

        App.UserFolder += "";                               // as after a new start
        Assert.Equal((3, 1f, "Tansy"), (Preferences.GetInt("Coins"), Preferences.GetFloat("Volume"), Preferences.GetText("Name")));
        Assert.Equal(float.PositiveInfinity, Preferences.GetFloat("Patience"));
        Assert.Equal((1f, null, false), (Preferences.Get("Volume"), Preferences.Get("Gone"), Preferences.Has("Gone")));
        Assert.Equal((7, "none"), (Preferences.GetInt("Volume", 7), Preferences.GetText("Coins", "none")));
        Assert.Equal(id, App.DeviceId);
    }

    [Theory, InlineData("Preferences.json"), InlineData("DeviceId")]
    public void What_must_last_has_a_second_copy(string name)
    {
        using var play = new Play();
        Preferences.Set("Coins", 3);
        play.StepFor(31, 0.5f);
        var (file, id) = (Path.Combine(App.PersistentFolder, name), App.DeviceId);
        foreach (var fate in (string?[])["{\"Whole\"", "", null])
        {
            if (fate is null) File.Delete(file);
            else File.WriteAllText(file, fate);
            App.UserFolder += "";                           // as after a new start
            Assert.Equal((3, id), (Preferences.GetInt("Coins"), App.DeviceId));
        }
    }

    [Fact]
    public void Damaged_preferences_without_a_copy_begin_anew_and_are_kept_aside()
    {
        using var play = new Play();
        var file = Path.Combine(App.PersistentFolder, "Preferences.json");
        File.WriteAllText(file, "{\"Whole\"");
        Assert.Equal(0, Preferences.GetInt("Coins"));
        Assert.Equal("{\"Whole\"", File.ReadAllText(file + ".broken"));
        Assert.Single(play.LogLines);
    }

    [Fact]
    public void A_preference_that_was_emptied_by_hand_keeps_no_other_from_being_saved()
    {
        using var play = new Play();
        File.WriteAllText(Path.Combine(App.PersistentFolder, "Preferences.json"), """{"Whole": {"Coins": 3}, "Numbers": {}, "Texts": {"Name": null}}""");
        Preferences.Set("Bells", 2);
        App.SetWindowState(isVisible: false, isFocused: false);
        App.UserFolder += "";                               // as after a new start
        Assert.Equal((3, 2, "none"), (Preferences.GetInt("Coins"), Preferences.GetInt("Bells"), Preferences.GetText("Name", "none")));
    }

    [Fact]
    public void Where_no_folder_can_be_made_all_goes_on_in_memory_is_told_once_and_tried_again()
    {
        using var play = new Play();
        Directory.CreateDirectory(App.UserFolder);
        var inTheWay = Path.Combine(App.UserFolder, "files");
        File.WriteAllText(inTheWay, "");
        var id = App.DeviceId;
        Preferences.Set("Coins", 3);
        play.StepFor(100, 0.5f);
        Assert.Equal((3, id), (Preferences.GetInt("Coins"), App.DeviceId));
        Assert.Single(play.LogLines);

        File.Delete(inTheWay);
        play.StepFor(31, 0.5f);
        App.UserFolder += "";
        Assert.Equal(3, Preferences.GetInt("Coins"));
    }

    [Fact]
    public void A_file_is_written_only_when_it_changes_and_a_failed_one_leaves_nothing_behind()
    {
        using var play = new Play();
        var file = Path.Combine(App.PersistentFolder, "Song");
        SafeFile.Write(file, "la");
        File.SetLastWriteTimeUtc(file, DateTime.UnixEpoch);
        SafeFile.Write(file, "la");
        Assert.Equal(DateTime.UnixEpoch, File.GetLastWriteTimeUtc(file));
        SafeFile.Write(file, "li");
        Assert.Equal("li", File.ReadAllText(file));

        Directory.CreateDirectory(Path.Combine(App.PersistentFolder, "Shelf", "Drum"));
        Assert.ThrowsAny<Exception>(() => SafeFile.Write(Path.Combine(App.PersistentFolder, "Shelf"), "la"));
        Assert.Equal([file], Directory.GetFiles(App.PersistentFolder));
    }
}
