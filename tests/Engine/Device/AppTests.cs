namespace Engine.Tests;

public sealed class AppTests
{
    private sealed class EventRecorder : Component
    {
        public List<string> Events = [];
        protected override void OnPaused(bool paused) => Events.Add($"{Name} paused {paused}");
        protected override void OnFocused(bool focused) => Events.Add($"{Name} focused {focused}");
        protected override void OnQuit() => Events.Add($"{Name} quit");
        protected override void OnDestroyed() => Events.Add($"{Name} destroyed {App.IsQuitting}");
    }

    [Fact]
    public void Components_are_notified_in_order_when_the_window_state_changes()
    {
        using var play = new Play();
        var old = Objects.New("Old").Add<EventRecorder>();
        var young = Objects.New("Young").Add<EventRecorder>();
        young.Events = old.Events;
        old.Object.KeepAcrossScenes();
        App.Quitting += () => old.Events.Add("quitting");

        App.SetWindowState(isVisible: true, isFocused: false);
        Assert.Equal(["Old focused False", "Young focused False"], TakeEvents());
        App.SetWindowState(isVisible: false, isFocused: false);
        Assert.Equal(["Old paused True", "Young paused True"], TakeEvents());
        App.SetWindowState(isVisible: true, isFocused: true);
        Assert.Equal(["Old paused False", "Young paused False", "Old focused True", "Young focused True"], TakeEvents());

        App.Quit();
        Assert.Empty(TakeEvents());
        play.Step();
        Assert.Equal(["Old focused False", "Young focused False", "Old paused True", "Young paused True", "Young quit", "Old quit", "quitting",
            "Young destroyed True", "Old destroyed True"], TakeEvents());
        Assert.True(App.HasQuit);

        string[] TakeEvents()
        {
            var events = old.Events.ToArray();
            old.Events.Clear();
            return events;
        }
    }

    private sealed class Painting : Component
    {
        protected override void OnPaused(bool paused)
        {
            if (paused) Scribe.Write(Path.Combine(App.PersistentFolder, Name), [1], SafeFile.Write);
        }
    }

    /// <summary>The computer may be switched off while the question is open.</summary>
    [Fact]
    public void Game_is_saved_before_the_player_answers_whether_to_quit()
    {
        using var play = new Play();
        Objects.New("Painting").Add<Painting>();
        App.QuitQuestion = static () => true;
        App.Close();
        play.Step();
        Assert.True(File.Exists(Path.Combine(App.PersistentFolder, "Painting")));
        Assert.False(App.IsPaused || App.IsQuitting);
    }

    [Fact]
    public void Starting_is_raised_before_and_Started_after_loading_the_first_scene()
    {
        using var content = new TestContent();
        using var play = new Play();
        content.Write("a/Scenes/First.scene.json", """{"objects": [{"name": "Hello"}]}""");
        var events = new List<string>();
        App.Starting += () => events.Add($"{Scene.Active.Name} {Objects.Find("Hello") is not null}");
        App.Started += () => events.Add($"{Scene.Active.Name} {Objects.Find("Hello") is not null}");
        play.Load("First");
        play.Load("First");
        Assert.Equal(["First False", "First True"], events);
    }

    [Theory]
    [InlineData("https://toys.example/a", true)]
    [InlineData("mailto:somebody@toys.example", true)]
    [InlineData("file:///etc/passwd", false)]
    [InlineData("javascript:alert(1)", false)]
    [InlineData("/etc/passwd", false)]
    [InlineData("toys.example", false)]
    public void OpenUrl_only_opens_web_pages_and_e_mails(string address, bool isOpened)
    {
        using var play = new Play();
        Uri? opened = null;
        App.UrlOpener = url => opened = url;
        App.OpenUrl(address);
        Assert.Equal(isOpened, opened is not null);
    }

    [Fact]
    public void Preferences_and_device_ID_survive_a_restart()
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

        App.UserFolder += "";                               // discards the values in memory, like a restart
        Assert.Equal((3, 1f, "Tansy"), (Preferences.GetInt("Coins"), Preferences.GetFloat("Volume"), Preferences.GetText("Name")));
        Assert.Equal(float.PositiveInfinity, Preferences.GetFloat("Patience"));
        Assert.Equal((1f, null, false), (Preferences.Get("Volume"), Preferences.Get("Gone"), Preferences.Has("Gone")));
        Assert.Equal((7, "none"), (Preferences.GetInt("Volume", 7), Preferences.GetText("Coins", "none")));
        Assert.Equal(id, App.DeviceId);
    }

    [Theory, InlineData("Preferences.json"), InlineData("DeviceId")]
    public void Preferences_and_device_ID_are_restored_from_their_backup(string name)
    {
        using var play = new Play();
        Preferences.Set("Coins", 3);
        play.StepFor(31, 0.5f);
        var (file, id) = (Path.Combine(App.PersistentFolder, name), App.DeviceId);
        foreach (var damage in (string?[])["{\"Whole\"", "", null])
        {
            if (damage is null) File.Delete(file);
            else File.WriteAllText(file, damage);
            App.UserFolder += "";                           // discards the values in memory, like a restart
            Assert.Equal((3, id), (Preferences.GetInt("Coins"), App.DeviceId));
        }
    }

    [Fact]
    public void Damaged_preferences_without_a_backup_are_reset_and_the_file_is_kept()
    {
        using var play = new Play();
        var file = Path.Combine(App.PersistentFolder, "Preferences.json");
        File.WriteAllText(file, "{\"Whole\"");
        Assert.Equal(0, Preferences.GetInt("Coins"));
        Assert.Equal("{\"Whole\"", File.ReadAllText(file + ".broken"));
        Assert.Single(play.LogLines);
    }

    [Fact]
    public void Invalid_preference_does_not_keep_others_from_being_saved()
    {
        using var play = new Play();
        File.WriteAllText(Path.Combine(App.PersistentFolder, "Preferences.json"), """{"Whole": {"Coins": 3}, "Numbers": {}, "Texts": {"Name": null}}""");
        Preferences.Set("Bells", 2);
        App.SetWindowState(isVisible: false, isFocused: false);
        App.UserFolder += "";                               // discards the values in memory, like a restart
        Assert.Equal((3, 2, "none"), (Preferences.GetInt("Coins"), Preferences.GetInt("Bells"), Preferences.GetText("Name", "none")));
    }

    [Fact]
    public void Failure_to_create_the_user_folder_is_logged_once_and_retried()
    {
        using var play = new Play();
        Directory.CreateDirectory(App.UserFolder);
        var blockingFile = Path.Combine(App.UserFolder, "files");
        File.WriteAllText(blockingFile, "");
        var id = App.DeviceId;
        Preferences.Set("Coins", 3);
        play.StepFor(100, 0.5f);
        Assert.Equal((3, id), (Preferences.GetInt("Coins"), App.DeviceId));
        Assert.Single(play.LogLines);

        File.Delete(blockingFile);
        play.StepFor(31, 0.5f);
        App.UserFolder += "";
        Assert.Equal(3, Preferences.GetInt("Coins"));
    }

    [Fact]
    public void File_is_only_written_if_it_changes_and_a_failure_leaves_no_files()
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
