using System.Collections.Concurrent;
using System.Net.Http;
using Kestry.Configurations;
using Servers;

namespace Playthrough.Tests;

/// <summary>Runs the real game together with the publisher's servers, all on this machine.</summary>
public sealed class DevelopmentServersTests : IDisposable
{
    private readonly string _testFolder = Directory.CreateTempSubdirectory("joined-").FullName;
    private readonly string _documents, _firstDevice, _secondDevice;
    private readonly ConcurrentQueue<string> _events = [];
    private readonly PublisherServers _servers;
    private readonly LocalHttpServer _listener;

    public DevelopmentServersTests()
    {
        _documents = Directory.CreateDirectory(Path.Combine(_testFolder, "source", "Documents")).FullName;
        (_firstDevice, _secondDevice) = (Path.Combine(_testFolder, "one"), Path.Combine(_testFolder, "other"));
        var serverFiles = Path.Combine(GameProcess.FindRoot(), "tests", "Servers");
        foreach (var folder in (string[])["Creatives", "Pages"])
        {
            var link = Path.Combine(_testFolder, "source", folder);
            Directory.CreateSymbolicLink(link, Path.Combine(serverFiles, folder));
        }
        foreach (var file in Directory.GetFiles(Path.Combine(serverFiles, "Documents")))
            File.Copy(file, Path.Combine(_documents, Path.GetFileName(file)));
        DevelopmentServers.Folder = Path.Combine(_testFolder, "Kestry servers");
        _servers = new PublisherServers(Path.GetDirectoryName(_documents)!);
        _servers.Events.Received += (name, _) => _events.Enqueue("event " + name);
        _listener = _servers.Open(told: AddEvent);
    }

    private void AddEvent(HostRequest request, HostResponse response) =>
        _events.Enqueue($"{request.Method} {request.Address.AbsolutePath} {response.Status}");

    public void Dispose()
    {
        _listener.Dispose();
        Directory.Delete(_testFolder, true);
    }

    [Fact]
    public void Server_configuration_is_applied_and_progress_restored_on_a_second_device()
    {
        App.UserFolder = _firstDevice;
        Preferences.Set("FtuxCompleted", 1);
        Scribe.Finish();
        SetLanguage("de");
        PlayUntil(_firstDevice, "en", "GET /query 200", "GET /accounts 200", "PUT /accounts 200", "event FirstInstall", "event Launch");

        SetLanguage("fr");
        _servers.HasInvalidSignatures = true;
        PlayUntil(_firstDevice, "de", "GET /query 200");
        PlayUntil(_firstDevice, "de", "GET /query 200");

        _servers.HasInvalidSignatures = false;
        Assert.True(Backup.Restore(_firstDevice, _secondDevice) > 1);
        PlayUntil(_secondDevice, "en", "GET /query 200", "GET /accounts 200", "PUT /accounts 200", "event Reinstall", "event Launch");
        App.UserFolder = _secondDevice;
        Assert.Equal(1, Preferences.GetInt("FtuxCompleted"));
    }

    [Fact]
    public void Interrupted_download_resumes_at_the_next_start()
    {
        var song = Path.Combine(_testFolder, "source", "Content", "song.mp3");
        var downloadedFile = Path.Combine(_firstDevice, "files", "Content", "song.mp3");
        var partialFile = Path.Combine(_firstDevice, "files", "Content", "Temp", "song.mp3");
        File.WriteAllText(song, "a short one");
        using (var game = StartGame("--fetch", "song.mp3"))
        {
            game.Await("Info: song.mp3: downloaded");
            game.Terminate();
        }
        var newSong = new byte[30_000_000];
        new Random(1).NextBytes(newSong);
        File.WriteAllBytes(song, newSong);
        _listener.Dispose();
        using var slowListener = _servers.Open(speed: 8000, AddEvent);
        using (var game = StartGame())
        {
            Await(() => new FileInfo(partialFile) is { Exists: true, Length: > 5_000_000 }, game);
            game.Terminate();
        }
        Assert.InRange(new FileInfo(partialFile).Length, 5_000_000, newSong.Length - 1);
        Assert.Equal("a short one", File.ReadAllText(downloadedFile));
        using (var game = StartGame())
        {
            Await(() => new FileInfo(downloadedFile).Length == newSong.Length, game);
            game.Terminate();
        }
        Assert.Equal(newSong, File.ReadAllBytes(downloadedFile));
        Assert.Contains(_events, static entry => entry.StartsWith("GET /content/") && entry.EndsWith("song.mp3 206"));
        Assert.False(File.Exists(partialFile));
    }

    [Fact]
    public void Parent_opens_web_pages_of_promoted_apps_and_returns_to_the_game()
    {
        App.UserFolder = _firstDevice;
        Preferences.Set("FtuxCompleted", 1);
        Scribe.Finish();
        using (var game = StartGame())
        {
            game.AwaitView("LEGAL_PROMPT");
            game.Tap("Yes");
            game.EnterTownWith("Tansy");
            game.Tap("MapButton");
            game.AwaitView("WORLD_MAP");

            game.Tap("Toys/Face");
            game.AwaitView("MORE_APPS_BUTTON_VERIFICATION");
            game.AnswerNumbers(isRight: true);
            game.AwaitStill("Shelf/Close");
            game.SaveScreenshot("shelf");
            game.Tap("Shelf/MGA/Icon");
            game.AwaitView("AGE_GATE");
            game.AnswerShirts(isRight: true);
            CheckWebPage(game.AwaitWebPage(), "Moss Garage");
            game.Tap("Shelf/Close");
            game.AwaitStill("Toys/Face");                    // the button and the map are visible again
            game.Tap("WorldMap/Beach");
            game.AwaitLocation("Beach");
            game.Terminate();
        }
        using (var game = StartGame())
        {
            game.AwaitView("LANDING_PAGE");
            game.Tap("Tray/Tab");
            game.AwaitStill("Tray/PPO");
            game.SaveScreenshot("drawer");
            game.Tap("Tray/PPO");
            game.AwaitView("AGE_GATE");
            game.AnswerShirts(isRight: false);
            game.PressKey("Escape");
            game.AwaitView("LANDING_PAGE");
            game.Tap("Tray/PPO");
            game.AwaitView("AGE_GATE");
            game.AnswerShirts(isRight: true);
            CheckWebPage(game.AwaitWebPage(), "Pebble Post");
            _listener.Dispose();
            // The tray with other apps disappears when the servers cannot be reached.
            game.AwaitHidden("Tray/Tab");
            game.Tap("Play");
            game.AwaitLocation("SaltmereBay");
            game.CheckForErrors();
        }
    }

    private static void CheckWebPage(string address, string title)
    {
        using var client = new HttpClient();
        var page = client.GetStringAsync(address).GetAwaiter().GetResult();
        Assert.Contains($"<h1>{title}</h1>", page);
        Assert.Contains("This is an example.", page);
    }

    private GameProcess StartGame(params string[] options)
    {
        _events.Clear();
        return new GameProcess(_testFolder, ["--servers", "--save-folder", _firstDevice, .. options]);
    }

    private void Await(Func<bool> condition, GameProcess game)
    {
        game.Await(condition, "The expected change did not happen");
        game.CheckForErrors();
    }

    /// <summary>Writes the remote configuration that sets the language of the game.</summary>
    private void SetLanguage(string language) => File.WriteAllText(Path.Combine(_documents, "SaveManager.json"),
        $$$"""{"SaveManagerOverrides": {"com.kestry.saving.cloud.CloudSavingActive": 1, "Kestry.Localization.Configurations.UserPreferences.PreferredLocale": "{{{language}}}"}}""");

    private void PlayUntil(string userFolder, string language, params string[] expectedEvents)
    {
        _events.Clear();
        using var game = new GameProcess(_testFolder, "--servers", "--save-folder", userFolder);
        game.Await("language: " + language);
        if (expectedEvents.Any(IsEvent))
        {
            game.AwaitView("LEGAL_PROMPT");
            // Events stay on the device until a parent has accepted the legal notice.
            Assert.DoesNotContain(_events, IsEvent);
            game.Tap("Yes");
        }
        foreach (var entry in expectedEvents) Await(() => _events.Contains(entry), game);
        GameProcess.Pause(0.5);                            // so that the last response can arrive
        game.Terminate();
    }

    private static bool IsEvent(string entry) => entry.StartsWith("event ", StringComparison.Ordinal);
}
