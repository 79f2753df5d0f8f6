using Playthrough.Tests;

namespace Bench;

/// <summary>The real program on a screen of its own, from its start into the town, at the level "Low".</summary>
public static class Start
{
    [Measure]
    public static void Into_the_town()
    {
        var player = Directory.CreateTempSubdirectory("player-").FullName;
        try
        {
            using (var first = new PlayedProgram(player))    // builds it, and finds out how fast the machine is
            {
                first.Await("screen: VIDEO_PLAYER", 120);
                first.Press("Escape");
                first.Await("screen: LANDING_PAGE");
                first.Press("Escape");
                first.Await("screen: DIALOG_PROMPT");
                PlayedProgram.Pause(1);
                first.Click(0.575, 0.535);
                first.AwaitEnd();
            }
            const int times = 5;
            double[] picture = new double[times], landing = new double[times], town = new double[times], memory = new double[times];
            for (int i = 0; i < times; i++)
            {
                using var play = new PlayedProgram(player);
                play.AwaitPicture();
                picture[i] = play.Seconds;
                play.Await("screen: LANDING_PAGE");
                landing[i] = play.Seconds;
                PlayedProgram.Pause(1);                      // until its buttons have arrived
                double begin = play.Seconds;
                play.Click(0.5, 0.78);
                play.Await("stage: SaltmereBay", 20);
                play.Await("loading screen: hidden");
                town[i] = play.Seconds - begin;
                play.Click(0.06, 0.1);
                play.Await("friend: Tansy");
                play.Await("step: stands");
                memory[i] = play.PeakMegabytes;
            }
            Say("start: until the first picture", picture, "s", 0.8);
            Say("start: until the landing page", landing, "s", 4);
            Say("start: from there into the town", town, "s", double.NaN);
            Say("start: peak memory with the town loaded", memory, "MB", 400);
        }
        finally
        {
            Directory.Delete(player, recursive: true);
        }

        static void Say(string name, double[] values, string unit, double bound)
        {
            Array.Sort(values);
            Measurements.Say(name, values[values.Length / 2], unit, bound);
        }
    }
}
