using Kestry;
using Kestry.Flow;

namespace Bench;

internal static class Game
{
    private const string MeasuredMachine = "5f0c2f6e-3d57-4a0b-9a53-2b7b8f0c61de";

    /// <summary>Up to the landing page, as somebody who knows the town and the room.</summary>
    public static void Start()
    {
        FrameLoop.WaitsForWork = true;
        WebHosts.Fallback = static _ => HostResponse.Unreachable;
        KnownTypes.Add(typeof(StartHooks).Assembly, typeof(Kestry.Vellox.Features).Assembly);
        Kestry.Vellox.Features.Register();
        StartHooks.Add();
        foreach (var seen in (string[])["Intro_WasShown", "FtuxCompleted", "FtuxDollhouseCompleted"]) Preferences.Set(seen, 1);
        Preferences.Set(MeasuredMachine, "20000000");        // no time is spent on finding out how fast it is
        Scene.LoadAsync("0");
        AwaitView("LandingPage");
    }

    public static void AwaitView(string name) =>
        Measurements.StepUntil(() => !FlowManager.IsInstanceNull && FlowManager.Instance is { IsBusy: false } flow && flow.CurrentView?.Name == name);
}
