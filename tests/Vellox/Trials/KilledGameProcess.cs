using System.Diagnostics;
using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.Localization;
using Kestry.Rewards;
using Kestry.UI;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Tests.Parents;

namespace Kestry.Vellox.Tests.Trials;

/// <summary>
/// The Main method of the test assembly, which runs the game in a process that can be killed: "dotnet Vellox.Tests.dll
/// FOLDER SEED" plays with the save data in that folder, at the pace of a child. It writes each changed value to the
/// output until the process ends.
/// </summary>
internal static class KilledGameProcess
{
    /// <summary>Reported as soon as all initial values have been reported.</summary>
    public const string Started = "plays";
    /// <summary>Reported ten times a second, as a sign of life.</summary>
    public const string Time = "time";

    private static readonly Dictionary<string, string> s_reportedValues = [];

    public static Process Start(string folder, int seed) =>
        ChildProcess.Start(typeof(KilledGameProcess), folder, $"{seed}");

    private static void Main(string[] args)
    {
        ChildProcess.EndWithTest();
        using var play = new Play().ExpectErrors();
        App.UserFolder = args[0];
        if (Preferences.Has("FtuxCompleted"))
        {
            play.Begin();
            play.AwaitView("LandingPage");
        }
        else play.Start();
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        if (CoreServices.Get<ICharactersService>()!.ActiveCharacter is null) play.Tap("Tansy");
        play.StepFor(2);

        // From now on the game runs as on a player's device: in real time, and without waiting for the disk.
        FrameLoop.WaitsForWork = false;
        var frameTimer = Stopwatch.StartNew();
        FrameLoop.Draw = () =>
        {
            ReportChanges();
#pragma warning disable RS0030 // waits for the next frame in real time
            while (frameTimer.Elapsed.TotalSeconds < 1 / 60f) System.Threading.Thread.Sleep(1);
#pragma warning restore RS0030
            frameTimer.Restart();
        };
        play.Step();
        Report(Started, "now");
        var random = new Random(int.Parse(args[1]));
        while (true)
        {
            DoSomething(play, random.Next(4));
            play.StepFor(random.NextSingle());
        }
    }

    private static void DoSomething(Play play, int action)
    {
        var points = CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!;
        var tutorials = CoreServices.Get<IFtuxService>()!;
        switch (action)
        {
            case 0:
                for (int i = 0; i < 5; i++, play.StepFor(0.1f)) points.Value++;
                break;
            case 1:
                points.Value = points.Threshold;
                play.StepUntil(static () => Objects.Find("GodRays") is not null);
                for (int i = 0; i < 3; i++, play.StepFor(0.3f)) play.Hand.Tap(Display.Main.RenderingSize / 2);
                play.StepUntil(static () => Objects.FindFirst<ShimmerPayoffController>() is null, seconds: 20);
                break;
            case 2:
                play.OpenMap();
                play.OpenSettings();
                play.Hand.Tap(Play.PointOf(Objects.Find("Row00Music")!.Transform.FindBelow("Switch")!.Object));
                play.Tap(s_reportedValues["language"] == "de" ? "fr" : "de");
                play.Step(2);
                play.Hand.PressKey(Key.Escape);
                play.AwaitView("WorldMap");
                play.Hand.PressKey(Key.Escape);
                play.Arrive("SaltmereBay");
                break;
            default:
                tutorials.SetDollhouseFtuxCompleted(!tutorials.IsDollhouseFtuxCompleted);
                break;
        }
    }

    private static void ReportChanges()
    {
        Report(Time, $"{Clock.UnscaledTime:0.0}");
        Report("points", $"{CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value}");
        foreach (var tray in (string[])["Furniture", "Decoration", "Texture", "Move"])
            foreach (var item in CoreServices.Get<IInventoryService>()!.GetCollection(tray))
                Report(item.ID!, $"{item.Quantity}");
        Report("music", $"{!AudioManager.Instance.IsMusicMuted}");
        Report("language", CoreServices.Get<ILocalizationService>()!.Locale!.ID);
        Report("tutorial", $"{CoreServices.Get<IFtuxService>()!.IsDollhouseFtuxCompleted}");
    }

    private static void Report(string name, string value)
    {
        if (s_reportedValues.GetValueOrDefault(name) == value) return;
        s_reportedValues[name] = value;
        Console.Out.WriteLine($"{name}: {value}: {Clock.UnscaledTime:0.00}");
    }
}
