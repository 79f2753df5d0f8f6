using System.Collections.Concurrent;
using System.Diagnostics;
using Kestry.Configurations;
using Servers;

namespace Playthrough.Tests;

/// <summary>The real program with the servers of its maker, both on this machine.</summary>
public sealed class MakersServersTests : IDisposable
{
    private readonly string data = Directory.CreateTempSubdirectory("joined-").FullName;
    private readonly string documents, one, other;
    private readonly ConcurrentQueue<string> calls = [];
    private readonly MakersServers servers;
    private readonly Listener listener;

    public MakersServersTests()
    {
        documents = Directory.CreateDirectory(Path.Combine(data, "source", "Documents")).FullName;
        (one, other) = (Path.Combine(data, "one"), Path.Combine(data, "other"));
        foreach (var file in Directory.GetFiles(Path.Combine(PlayedProgram.FindRoot(), "tests", "Servers", "Documents"))) File.Copy(file, Path.Combine(documents, Path.GetFileName(file)));
        TrialServers.Folder = Path.Combine(data, "Trotlings servers");
        servers = new MakersServers(Path.GetDirectoryName(documents)!);
        listener = servers.Open(told: (call, answer) => calls.Enqueue($"{call.Method} {call.Address.AbsolutePath} {answer.Status}"));
    }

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
        Preferences.Save();
        Speak("de");
        Play(one, "en", "GET /query 200", "GET /accounts 200", "PUT /accounts 200");

        Speak("fr");
        servers.Forges = true;
        Play(one, "de", "GET /query 200");
        Play(one, "de", "GET /query 200");

        servers.Forges = false;
        Assert.Equal(2, Backup.Restore(one, other));
        Play(other, "en", "GET /query 200", "GET /accounts 200", "PUT /accounts 200");
        App.UserFolder = other;
        Assert.Equal(1, Preferences.GetInt("FtuxCompleted"));
    }

    /// <summary>The document by which the game chooses its language.</summary>
    private void Speak(string language) => File.WriteAllText(Path.Combine(documents, "SaveManager.json"),
        $$$"""{"SaveManagerOverrides": {"com.kestry.saving.cloud.CloudSavingActive": 1, "Kestry.Localization.Configurations.UserPreferences.PreferredLocale": "{{{language}}}"}}""");

    private void Play(string player, string language, params string[] awaited)
    {
        calls.Clear();
        using var play = new PlayedProgram(data, "servers=yes", "player=" + player);
        play.Await("language: " + language, 120);            // it may have to be built first
        foreach (var call in awaited)
            for (var clock = Stopwatch.StartNew(); !calls.Contains(call); PlayedProgram.Pause(0.05))
                Assert.True(clock.Elapsed.TotalSeconds < 20, $"\"{call}\" did not come; what came: {string.Join(", ", calls)}");
        PlayedProgram.Pause(0.5);                            // the last answer arrives
        play.End();
    }
}
