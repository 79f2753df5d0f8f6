using Playthrough.Tests;

namespace Bench;

/// <summary>The real program on a screen of its own, from its start into the town, at the level "Low".</summary>
public static class Start
{
    [Measure]
    public static void Into_the_town()
    {
        PlayedProgram.Hurries = false;
        var player = PlayedProgram.NewPlayer();
        try
        {
            using (var first = new PlayedProgram(player))    // builds it, and finds out how fast the machine is
            {
                first.AwaitScreen("LANDING_PAGE");
                first.End();
            }
            const int times = 5;
            double[] picture = new double[times], landing = new double[times], town = new double[times], memory = new double[times];
            for (int i = 0; i < times; i++)
            {
                using var play = new PlayedProgram(player);
                play.AwaitPicture();
                picture[i] = play.Seconds;
                play.AwaitScreen("LANDING_PAGE");
                landing[i] = play.Seconds;
                play.AwaitStill("Play");
                double begin = play.Seconds;
                play.Tap("Play");
                play.AwaitPlace("SaltmereBay");
                town[i] = play.Seconds - begin;
                play.Tap("FriendTray/Tansy");
                play.Await("friend: Tansy");
                play.Await("step: stands");
                memory[i] = play.PeakMegabytes;
            }
            Say("start: until the first picture", picture, "s", 0.8);
            Say("start: until the landing page", landing, "s", 4);
            Say("start: from there into the town", town, "s", 2.8);          // 1.3 of them are the waves that come and go
            Say("start: peak memory with the town loaded", memory, "MB", 460);            // 65 of them belong to the processor's way to draw, where no graphics card does
        }
        finally
        {
            Directory.Delete(player, recursive: true);
        }

        static void Say(string name, double[] values, string unit, double bound)
        {
            Array.Sort(values);
            Measurements.Report(name, values[values.Length / 2], unit, bound);
        }
    }
}
