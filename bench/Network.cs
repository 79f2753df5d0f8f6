using System.Diagnostics;
using Kestry.Advertisements;
using Kestry.Core;
using Kestry.Initialization;
using Kestry.KestryNetwork;

namespace Bench;

/// <summary>The cost of the publisher's network services for a game that is offline and has nothing to show.</summary>
public static class Network
{
    [Measure]
    public static void Startup()
    {
        // Warm-up: the game's code is compiled in advance, but the code of this benchmark is not.
        StartServices(static (_, _) => { });
        Statics.Reset();
        StartServices(static (name, milliseconds) => Measurements.Report(name + " startup", milliseconds, "ms", 5));

        var (milliseconds, bytes) = Measurements.Time(static () =>
        {
            AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
            AdvertisementHelper.ShowAdvertisement("EnterZone");
        });
        Measurements.Report("advertising: refused advertisement", milliseconds, "ms", 0.01);
        Measurements.Report("advertising: refused advertisement, allocated", bytes, "bytes", 500);
    }

    private static void StartServices(Action<string, double> report)
    {
        Kestry.StartHooks.Add();
        App.ReachabilitySource = static () => Reachability.None;
        foreach (var module in (string[])["SaveManager", "Platforms", "Authentication", "Permissions", "Hardware", "Configurations", "Localization", "Analytics"]) Resources.Load<ModuleInitializer>("Modules/" + module)!.Initialize();
        Measure(
            "services: network",
            Resources.Load<ModuleInitializer>("Modules/Network")!.Initialize,
            static () => KestryNetworkService.User is not null);
        Measure(
            "services: cross promotion",
            Resources.Load<ModuleInitializer>("Modules/CrossPromotion")!.Initialize,
            static () => CoreServices.Get<ICrossPromotionService>() is not null);
        Measure(
            "services: launch telemetry",
            Resources.Load<ScriptableAction>("Initialization/LaunchTelemetry")!.Invoke,
            static () => PlayTimeTrackerEvents.PlayTimeTracking is not null);

        void Measure(string name, Action startService, Func<bool> isStarted)
        {
            long startTime = Stopwatch.GetTimestamp();
            startService();
            report(name, Stopwatch.GetElapsedTime(startTime).TotalMilliseconds);
            if (!isStarted()) throw new InvalidOperationException(name + " did not start.");
        }
    }
}
