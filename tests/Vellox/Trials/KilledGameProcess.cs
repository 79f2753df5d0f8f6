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
/// The tests are a program, too: "dotnet Vellox.Tests.dll FOLDER SEED" plays with the saved game of that folder, as quickly as a child, and tells all that has
/// changed, until somebody ends it.
/// </summary>
internal static class KilledGameProcess
{
    /// <summary>What it says once it has told everything.</summary>
    public const string Plays = "plays";
    /// <summary>Ten times a second it tells that it is still there.</summary>
    public const string Time = "time";

    private static readonly Dictionary<string, string> told = [];

    public static Process Start(string folder, int seed) => ChildProcess.Start(typeof(KilledGameProcess), folder, $"{seed}");

    private static void Main(string[] args)
    {
        ChildProcess.EndWithTest();
        using var play = new Play().ExpectErrors();
        App.UserFolder = args[0];
        if (Preferences.Has("FtuxCompleted"))
        {
            play.Begin();
            play.AwaitScreen("LandingPage");
        }
        else play.Start();
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        if (CoreServices.Get<ICharactersService>()!.ActiveCharacter is null) play.Tap("Tansy");
        play.StepFor(2);

        // From now on as on a desk: nobody waits for a disk, and a second takes a second.
        FrameLoop.WaitsForWork = false;
        var pace = Stopwatch.StartNew();
        FrameLoop.Draw = () =>
        {
            TellChanges();
#pragma warning disable RS0030 // nobody sets the pace here but the clock
            while (pace.Elapsed.TotalSeconds < 1 / 60f) System.Threading.Thread.Sleep(1);
#pragma warning restore RS0030
            pace.Restart();
        };
        play.Step();
        Tell(Plays, "now");
        for (var whim = new Random(int.Parse(args[1]));; play.StepFor(whim.NextSingle())) DoSomething(play, whim.Next(4));
    }

    private static void DoSomething(Play play, int what)
    {
        var points = CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!;
        var lessons = CoreServices.Get<IFtuxService>()!;
        switch (what)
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
                play.Tap(told["language"] == "de" ? "fr" : "de");
                play.Step(2);
                play.Hand.PressKey(Key.Escape);
                play.AwaitScreen("WorldMap");
                play.Hand.PressKey(Key.Escape);
                play.Arrive("SaltmereBay");
                break;
            default:
                lessons.SetDollhouseFtuxCompleted(!lessons.IsDollhouseFtuxCompleted);
                break;
        }
    }

    private static void TellChanges()
    {
        Tell(Time, $"{Clock.UnscaledTime:0.0}");
        Tell("points", $"{CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value}");
        foreach (var tray in (string[])["Furniture", "Decoration", "Texture", "Move"])
            foreach (var thing in CoreServices.Get<IInventoryService>()!.GetCollection(tray)) Tell(thing.ID!, $"{thing.Quantity}");
        Tell("music", $"{!AudioManager.Instance.IsMusicMuted}");
        Tell("language", CoreServices.Get<ILocalizationService>()!.Locale!.ID);
        Tell("lesson", $"{CoreServices.Get<IFtuxService>()!.IsDollhouseFtuxCompleted}");
    }

    private static void Tell(string what, string how)
    {
        if (told.GetValueOrDefault(what) == how) return;
        told[what] = how;
        Console.Out.WriteLine($"{what}: {how}: {Clock.UnscaledTime:0.00}");
    }
}
