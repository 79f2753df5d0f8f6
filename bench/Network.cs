using System.Diagnostics;
using Kestry.Advertisements;
using Kestry.Core;
using Kestry.Initialization;
using Kestry.KestryNetwork;

namespace Bench;

/// <summary>What the maker's network costs a game that has nothing to show.</summary>
public static class Network
{
    [Measure]
    public static void Start()
    {
        Begin(static (_, _) => { });                         // the game is compiled before it starts, this is not
        Statics.Reset();
        Begin(static (name, milliseconds) => Measurements.Report(name + " starts", milliseconds, "ms", 5));

        var (milliseconds, bytes) = Measurements.Time(static () =>
        {
            AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
            AdvertisementHelper.ShowAdvertisement("EnterZone");
        });
        Measurements.Report("a refused advertisement", milliseconds, "ms", 0.01);
        Measurements.Report("a refused advertisement", bytes, "B", 500);
    }

    private static void Begin(Action<string, double> say)
    {
        KnownTypes.Add(typeof(Kestry.StartHooks).Assembly, typeof(Kestry.Vellox.Features).Assembly);
        Kestry.StartHooks.Add();
        App.ReachabilitySource = static () => Reachability.None;
        foreach (var module in (string[])["SaveManager", "Platforms", "Authentication", "Permissions", "Hardware", "Configurations", "Localization", "Analytics"]) Resources.Load<ModuleInitializer>("Modules/" + module)!.Initialize();
        Measure("network", Resources.Load<ModuleInitializer>("Modules/Network")!.Initialize, static () => KestryNetworkService.User is not null);
        Measure("cross promotion", Resources.Load<ModuleInitializer>("Modules/CrossPromotion")!.Initialize, static () => CoreServices.Get<ICrossPromotionService>() is not null);
        Measure("launch telemetry", Resources.Load<ScriptableAction>("Initialization/LaunchTelemetry")!.Invoke, static () => PlayTimeTrackerEvents.PlayTimeTracking is not null);

        void Measure(string name, Action start, Func<bool> isStarted)
        {
            long begin = Stopwatch.GetTimestamp();
            start();
            say(name, Stopwatch.GetElapsedTime(begin).TotalMilliseconds);
            if (!isStarted()) throw new InvalidOperationException(name + " does not start");
        }
    }
}
