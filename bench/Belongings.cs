using System.Diagnostics;
using System.Runtime;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.Rewards;
using Kestry.Saving;
using Kestry.Vellox;
using Kestry.Vellox.Rewards;
using Kestry.Vellox.Trays;

namespace Bench;

/// <summary>What the child owns, at the program's start. Measured alone, its code runs for the first time, as it does there.</summary>
public static class Belongings
{
    [Measure]
    public static void Ready()
    {
        KnownTypes.Add(typeof(CoreServices).Assembly, typeof(Features).Assembly);
        FrameLoop.BecomeMainThread();
        FrameLoop.WaitsForWork = true;
        Kestry.StoredRecords.Register();
        Features.Register();
        DataServerClient.IsOffline = true;
        ConfigurationManager.Instance.Initialize();          // others read documents before
        _ = Files.All;
        _ = SaveManager.Instance;
        // Once in their lives players are given all that is free, and it is written down.
        foreach (var (player, most) in ((string, double)[])[("new", 50), ("known", 15)])
        {
            double inventory = Time(static () => Resources.Create<InventoryInitializer>().Initialize());
            FrameLoop.Step(1 / 60f);                         // other modules start
            IRewardsService rewards = null!;
            double others = Time(() =>
            {
                rewards = ShimmerReward.CreateService();
                _ = new TrayIconMappingService();
            });
            Measurements.Report($"belongings of a {player} player: ready", inventory + others, "ms", most);
            FrameLoop.Step(1 / 60f);
            var counter = rewards.GetCounter("Shimmer")!;
            counter.Value = counter.Threshold - 1;
            Measurements.Report("belongings: a gift earned", Time(() => counter.Value++), "ms", double.NaN);
            Measurements.Report("belongings: a gift put on the disk", Time(() => rewards.ClaimEarnedRewards()), "ms", double.NaN);
            CoreServices.Remove(typeof(IInventoryService));
        }
    }

    /// <summary>Milliseconds without those in which its code is compiled: the program's was before it started.</summary>
    private static double Time(Action run)
    {
        var compiled = JitInfo.GetCompilationTime(currentThread: true);
        long begin = Stopwatch.GetTimestamp();
        run();
        return (Stopwatch.GetElapsedTime(begin) - (JitInfo.GetCompilationTime(currentThread: true) - compiled)).TotalMilliseconds;
    }
}
