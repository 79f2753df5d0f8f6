using Playthrough.Tests;

namespace Bench;

/// <summary>Starts the real program on a display of its own, and enters the town.</summary>
/// <remarks>Uses the quality level "Low".</remarks>
public static class Startup
{
    [Measure]
    public static void Into_town()
    {
        GameProcess.UsesDoubleSpeed = Measurements.IsOnce;
        var userFolder = GameProcess.CreatePlayerFolder();
        try
        {
            // The first run builds the game and rates the machine, which only happens once.
            using (var firstRun = new GameProcess(userFolder))
            {
                firstRun.AwaitView("LANDING_PAGE");
                firstRun.Terminate();
            }
            int runs = Measurements.Times(5);
            double[] firstFrame = new double[runs], landingPage = new double[runs];
            double[] town = new double[runs], memory = new double[runs];
            for (int i = 0; i < runs; i++)
            {
                using var game = new GameProcess(userFolder);
                game.AwaitFirstFrame();
                firstFrame[i] = game.ElapsedSeconds;
                game.AwaitView("LANDING_PAGE");
                landingPage[i] = game.ElapsedSeconds;
                game.AwaitStill("Play");
                double start = game.ElapsedSeconds;
                game.Tap("Play");
                game.AwaitLocation("SaltmereBay");
                town[i] = game.ElapsedSeconds - start;
                game.Tap("FriendTray/Tansy");
                game.Await("friend: Tansy");
                game.Await("step: stands");
                memory[i] = game.PeakMegabytes;
            }
            Report("startup: first frame", firstFrame, "s", 0.8);
            Report("startup: landing page", landingPage, "s", 4);
            // 1.3 s of this are the animation of the loading screen.
            Report("startup: from the landing page to town", town, "s", 2.8);
            // Without a GPU, 65 MB of this are used by the software renderer.
            Report("startup: peak memory with the town loaded", memory, "MB", 460);
        }
        finally
        {
            Directory.Delete(userFolder, recursive: true);
        }

        static void Report(string name, double[] values, string unit, double bound)
        {
            Array.Sort(values);
            Measurements.Report(name, values[values.Length / 2], unit, bound);
        }
    }
}
