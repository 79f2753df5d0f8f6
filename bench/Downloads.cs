using System.Diagnostics;
using Kestry.Configurations;
using Kestry.Downloads;
using Playthrough.Tests;

namespace Bench;

/// <summary>What somebody notices who plays in the town while 300 MB arrive: nothing, if all goes well. Needs a screen, as <see cref="PlayedTown"/> does.</summary>
public static class Downloads
{
    private const long Length = 300_000_000;

    [Measure]
    public static void WhilePlaying()
    {
        var folder = Directory.CreateTempSubdirectory().FullName;
        var source = Directory.CreateDirectory(Path.Combine(folder, "source", "Content")).Parent!.FullName;
        using (var song = File.Create(Path.Combine(source, "Content", "song.mp3"))) song.SetLength(Length);
        DevelopmentServers.Folder = Path.Combine(folder, Path.GetFileName(DevelopmentServers.Folder));
        // In a program of its own: its memory is not the game's.
        using var server = Process.Start(new ProcessStartInfo("dotnet", [typeof(Servers.PublisherServers).Assembly.Location, "source=" + source])
        {
            Environment = { ["XDG_DATA_HOME"] = folder }, RedirectStandardOutput = true
        })!;
        try
        {
            server.StandardOutput.ReadLine();
            App.UserFolder = Path.Combine(folder, "player");
            using var window = PlayedTown.Begin(640, 360);
            PlayedTown.GoThere();
            FrameLoop.WaitsForWork = false;
            WebHosts.Fallback = null;
            DevelopmentServers.Connect();

            Play("the town, nothing arrives", static () => false, 15);
            var request = RequestFactory.CreateRequest("song.mp3");
            request.StartDownload();
            double seconds = Play("the town, 300 MB arrive", () => !request.IsComplete && !request.Failed, 0);
            Measurements.Report("300 MB from this machine", request.IsComplete ? seconds : double.NaN, "s", double.NaN);
        }
        finally
        {
            server.Kill();
            server.WaitForExit();
            Directory.Delete(folder, recursive: true);
        }
    }

    /// <summary>At its real speed, without a picture.</summary>
    private static double Play(string name, Func<bool> goesOn, double atLeast)
    {
        GC.Collect();
        long before = Environment.WorkingSet, most = before;
        int frames = 0, tooLong = 0;
        double longest = 0;
        var whole = Stopwatch.StartNew();
        while (goesOn() || whole.Elapsed.TotalSeconds < atLeast)
        {
            long begin = Stopwatch.GetTimestamp();
            FrameLoop.Step(1 / 60f);
            double milliseconds = Stopwatch.GetElapsedTime(begin).TotalMilliseconds;
            longest = Math.Max(longest, milliseconds);
            if (milliseconds > 20) tooLong++;
            if (frames++ % 10 == 0) most = Math.Max(most, Environment.WorkingSet);
            if (milliseconds < 1000 / 60.0) PlayedProgram.Pause((1000 / 60.0 - milliseconds) / 1000);
        }
        Measurements.Report(name + ": frames above 20 ms", 1000.0 * tooLong / frames, "in 1000", double.NaN);
        Measurements.Report(name + ": longest frame", longest, "ms", double.NaN);
        Measurements.Report(name + ": more memory", (most - before) / 1e6, "MB", 20);
        return whole.Elapsed.TotalSeconds;
    }
}
