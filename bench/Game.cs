using Kestry;
using Kestry.Flow;

namespace Bench;

internal static class Game
{
    private const string BenchmarkResultKey = "5f0c2f6e-3d57-4a0b-9a53-2b7b8f0c61de";

    /// <summary>
    /// Starts the game up to the landing page, for a player who has completed the tutorials of the town and the room.
    /// </summary>
    public static void Start()
    {
        FrameLoop.WaitsForWork = true;
        WebHosts.Fallback = static _ => HostResponse.Unreachable;
        KnownTypes.Add(typeof(StartHooks).Assembly, typeof(Kestry.Vellox.Features).Assembly);
        Kestry.Vellox.Features.Register();
        StartHooks.Add();
        foreach (var key in (string[])["Intro_WasShown", "FtuxCompleted", "FtuxDollhouseCompleted"]) Preferences.Set(key, 1);
        // Skips the benchmark that rates the machine. It would run if there were no result, or if the result belonged
        // to another graphics card.
        Preferences.Set(BenchmarkResultKey, "20000000");
        Preferences.Set("Benchmark graphics card", $"{Device.GraphicsCard}");
        Scene.LoadAsync("0");
        AwaitView("LandingPage");
    }

    public static void AwaitView(string name) =>
        Measurements.StepUntil(() => !FlowManager.IsInstanceNull && FlowManager.Instance is { IsBusy: false } flow && flow.CurrentView?.Name == name);
}
