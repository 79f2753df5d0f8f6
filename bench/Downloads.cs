using System.Diagnostics;
using Kestry.Configurations;
using Kestry.Downloads;
using Playthrough.Tests;

namespace Bench;

/// <summary>How much a download of 300 MB disturbs the game in town.</summary>
/// <remarks>Needs a display, as <see cref="TownGameplay"/> does.</remarks>
public static class Downloads
{

    [Measure]
    public static void While_playing()
    {
        var folder = Directory.CreateTempSubdirectory().FullName;
        var source = Directory.CreateDirectory(Path.Combine(folder, "source", "Content")).Parent!.FullName;
        int songLength = Measurements.IsOnce ? 1_000_000 : 300_000_000;
        using (var song = File.Create(Path.Combine(source, "Content", "song.mp3"))) song.SetLength(songLength);
        DevelopmentServers.Folder = Path.Combine(folder, Path.GetFileName(DevelopmentServers.Folder));
        // The server runs in a process of its own, so that its memory does not count as the game's.
        string[] arguments = [typeof(Servers.PublisherServers).Assembly.Location, "--source", source];
        using var server = Process.Start(new ProcessStartInfo("dotnet", arguments)
        {
            Environment = { ["XDG_DATA_HOME"] = folder }, RedirectStandardOutput = true
        })!;
        try
        {
            server.StandardOutput.ReadLine();
            App.UserFolder = Path.Combine(folder, "player");
            using var window = TownGameplay.CreateWindow(640, 360);
            TownGameplay.EnterTown();
            FrameLoop.WaitsForWork = false;
            WebHosts.Fallback = null;
            DevelopmentServers.Connect();

            Play("downloads: town without a download", static () => false, Measurements.IsOnce ? 0.1 : 15);
            var request = RequestFactory.CreateRequest("song.mp3");
            request.StartDownload();
            double seconds = Play("downloads: town while 300 MB arrive", () => !request.IsComplete && !request.Failed, 0);
            Measurements.Report("downloads: 300 MB from this machine", request.IsComplete ? seconds : double.NaN, "s", double.NaN);
        }
        finally
        {
            server.Kill();
            server.WaitForExit();
            Directory.Delete(folder, recursive: true);
        }
    }

    /// <summary>Runs the game in real time and without rendering, for at least <paramref name="minSeconds"/>.</summary>
    /// <remarks>Returns the elapsed seconds.</remarks>
    private static double Play(string name, Func<bool> isRunning, double minSeconds)
    {
        GC.Collect();
        long before = Environment.WorkingSet, peak = before;
        int frames = 0, slowFrames = 0;
        double longestFrame = 0;
        var total = Stopwatch.StartNew();
        while (isRunning() || total.Elapsed.TotalSeconds < minSeconds)
        {
            long start = Stopwatch.GetTimestamp();
            FrameLoop.Step(1 / 60f);
            double milliseconds = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
            longestFrame = Math.Max(longestFrame, milliseconds);
            if (milliseconds > 20) slowFrames++;
            if (frames++ % 10 == 0) peak = Math.Max(peak, Environment.WorkingSet);
            if (milliseconds < 1000 / 60.0) GameProcess.Pause((1000 / 60.0 - milliseconds) / 1000);
        }
        Measurements.Report(name + ", frames above 20 ms", 1000.0 * slowFrames / frames, "in 1000", double.NaN);
        Measurements.Report(name + ", longest frame", longestFrame, "ms", double.NaN);
        Measurements.Report(name + ", memory growth", (peak - before) / 1e6, "MB", 20);
        return total.Elapsed.TotalSeconds;
    }
}
