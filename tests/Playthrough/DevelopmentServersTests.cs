using System.Collections.Concurrent;
using System.Net.Http;
using Kestry.Configurations;
using Servers;

namespace Playthrough.Tests;

/// <summary>The real program with the servers of its maker, both on this machine.</summary>
public sealed class DevelopmentServersTests : IDisposable
{
    private readonly string data = Directory.CreateTempSubdirectory("joined-").FullName;
    private readonly string documents, one, other;
    private readonly ConcurrentQueue<string> calls = [];
    private readonly PublisherServers servers;
    private readonly LocalHttpServer listener;

    public DevelopmentServersTests()
    {
        documents = Directory.CreateDirectory(Path.Combine(data, "source", "Documents")).FullName;
        (one, other) = (Path.Combine(data, "one"), Path.Combine(data, "other"));
        var written = Path.Combine(PlayedProgram.FindRoot(), "tests", "Servers");
        foreach (var room in (string[])["Creatives", "Pages"]) Directory.CreateSymbolicLink(Path.Combine(data, "source", room), Path.Combine(written, room));
        foreach (var file in Directory.GetFiles(Path.Combine(written, "Documents"))) File.Copy(file, Path.Combine(documents, Path.GetFileName(file)));
        DevelopmentServers.Folder = Path.Combine(data, "Kestry servers");
        servers = new PublisherServers(Path.GetDirectoryName(documents)!);
        servers.Events.Received += (name, _) => calls.Enqueue("event " + name);
        listener = servers.Open(told: Note);
    }

    private void Note(HostRequest call, HostResponse answer) => calls.Enqueue($"{call.Method} {call.Address.AbsolutePath} {answer.Status}");

    public void Dispose()
    {
        listener.Dispose();
        Directory.Delete(data, true);
    }

    [Fact]
    public void What_the_servers_say_counts_and_what_they_keep_comes_back()
    {
        App.UserFolder = one;
        Preferences.Set("FtuxCompleted", 1);
        Scribe.Finish();
        Speak("de");
        Play(one, "en", "GET /query 200", "GET /accounts 200", "PUT /accounts 200", "event FirstInstall", "event Launch");

        Speak("fr");
        servers.HasInvalidSignatures = true;
        Play(one, "de", "GET /query 200");
        Play(one, "de", "GET /query 200");

        servers.HasInvalidSignatures = false;
        Assert.True(Backup.Restore(one, other) > 1);
        Play(other, "en", "GET /query 200", "GET /accounts 200", "PUT /accounts 200", "event Reinstall", "event Launch");
        App.UserFolder = other;
        Assert.Equal(1, Preferences.GetInt("FtuxCompleted"));
    }

    [Fact]
    public void A_download_that_closing_the_game_has_broken_off_goes_on_at_the_next_start()
    {
        var song = Path.Combine(data, "source", "Content", "song.mp3");
        var here = Path.Combine(one, "files", "Content", "song.mp3");
        var part = Path.Combine(one, "files", "Content", "Temp", "song.mp3");
        File.WriteAllText(song, "a short one");
        using (var play = Begin("fetch=song.mp3"))
        {
            play.Await("Info: song.mp3: downloaded");
            play.End();
        }
        var next = new byte[30_000_000];
        new Random(1).NextBytes(next);
        File.WriteAllBytes(song, next);
        listener.Dispose();
        using var slow = servers.Open(speed: 8000, Note);
        using (var play = Begin())
        {
            Await(() => new FileInfo(part) is { Exists: true, Length: > 5_000_000 }, play);
            play.End();
        }
        Assert.InRange(new FileInfo(part).Length, 5_000_000, next.Length - 1);
        Assert.Equal("a short one", File.ReadAllText(here));
        using (var play = Begin())
        {
            Await(() => new FileInfo(here).Length == next.Length, play);
            play.End();
        }
        Assert.Equal(next, File.ReadAllBytes(here));
        Assert.Contains(calls, static call => call.StartsWith("GET /content/") && call.EndsWith("song.mp3 206"));
        Assert.False(File.Exists(part));
    }

    [Fact]
    public void A_parent_comes_from_the_map_to_the_page_of_another_toy_and_back()
    {
        App.UserFolder = one;
        Preferences.Set("FtuxCompleted", 1);
        Scribe.Finish();
        using (var play = Begin())
        {
            play.AwaitScreen("LEGAL_PROMPT");
            play.Tap("Yes");
            play.GoOutWith("Tansy");
            play.Tap("MapButton");
            play.AwaitScreen("WORLD_MAP");

            play.Tap("Toys/Face");
            play.AwaitScreen("MORE_APPS_BUTTON_VERIFICATION");
            play.AnswerNumbers(isRight: true);
            play.AwaitStill("Shelf/Close");
            play.Keep("shelf");
            play.Tap("MGA/Icon");
            play.AwaitScreen("AGE_GATE");
            play.AnswerShirts(isRight: true);
            Check(play.AwaitPage(), "Moss Garage");
            play.Tap("Shelf/Close");
            play.AwaitStill("Toys/Face");                    // it is back, and so is the map
            play.Tap("WorldMap/Beach");
            play.AwaitPlace("Beach");
            play.End();
        }
        using (var play = Begin())
        {
            play.AwaitScreen("LANDING_PAGE");
            play.Tap("Tray/Tab");
            play.AwaitStill("Tray/PPO");
            play.Keep("drawer");
            play.Tap("Tray/PPO");
            play.AwaitScreen("AGE_GATE");
            play.AnswerShirts(isRight: false);
            play.Press("Escape");
            play.AwaitScreen("LANDING_PAGE");
            play.Tap("Tray/PPO");
            play.AwaitScreen("AGE_GATE");
            play.AnswerShirts(isRight: true);
            Check(play.AwaitPage(), "Pebble Post");
            listener.Dispose();
            play.AwaitGone("Tray/Tab");                      // without the servers there is nothing to show
            play.Tap("Play");
            play.AwaitPlace("SaltmereBay");
            play.CheckForErrors();
        }
    }

    private static void Check(string address, string toy)
    {
        using var browser = new HttpClient();
        var page = browser.GetStringAsync(address).GetAwaiter().GetResult();
        Assert.Contains($"<h1>{toy}</h1>", page);
        Assert.Contains("This is an example.", page);
    }

    private PlayedProgram Begin(params string[] options)
    {
        calls.Clear();
        return new PlayedProgram(data, ["servers=yes", "player=" + one, .. options]);
    }

    private void Await(Func<bool> isSo, PlayedProgram play)
    {
        play.Await(isSo, "it did not happen");
        play.CheckForErrors();
    }

    /// <summary>The document by which the game chooses its language.</summary>
    private void Speak(string language) => File.WriteAllText(Path.Combine(documents, "SaveManager.json"),
        $$$"""{"SaveManagerOverrides": {"com.kestry.saving.cloud.CloudSavingActive": 1, "Kestry.Localization.Configurations.UserPreferences.PreferredLocale": "{{{language}}}"}}""");

    private void Play(string player, string language, params string[] awaited)
    {
        calls.Clear();
        using var play = new PlayedProgram(data, "servers=yes", "player=" + player);
        play.Await("language: " + language);
        if (awaited.Any(IsEvent))
        {
            play.AwaitScreen("LEGAL_PROMPT");
            Assert.DoesNotContain(calls, IsEvent);           // events stay on the device until a parent has confirmed the notice
            play.Tap("Yes");
        }
        foreach (var call in awaited) Await(() => calls.Contains(call), play);
        PlayedProgram.Pause(0.5);                            // the last answer arrives
        play.End();
    }

    private static bool IsEvent(string call) => call.StartsWith("event ", StringComparison.Ordinal);
}
