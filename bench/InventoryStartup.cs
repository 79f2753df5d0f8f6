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

/// <summary>
/// The startup of the player's inventory and rewards. Run this benchmark alone: only then does the code run for the
/// first time, as it does when the game starts.
/// </summary>
public static class InventoryStartup
{
    [Measure]
    public static void New_and_returning_player()
    {
        FrameLoop.BecomeMainThread();
        FrameLoop.WaitsForWork = true;
        Kestry.StoredRecords.Register();
        Features.Register();
        DataServerClient.IsOffline = true;
        // In the game, other modules have already loaded the configuration.
        ConfigurationManager.Instance.Initialize();
        _ = Files.All;
        _ = SaveManager.Instance;
        // The first start gives a new player all free items, and saves them.
        foreach (var (player, bound) in ((string, double)[])[("new", 50), ("returning", 15)])
        {
            double inventory = Time(static () => Resources.Create<InventoryInitializer>().Initialize());
            // In the game, other modules start between the inventory and the services below.
            FrameLoop.Step(1 / 60f);
            IRewardsService rewardsService = null!;
            double services = Time(() =>
            {
                rewardsService = ShimmerReward.CreateService();
                _ = new TrayIconMappingService();
            });
            Measurements.Report($"inventory: startup for a {player} player", inventory + services, "ms", bound);
            FrameLoop.Step(1 / 60f);
            var counter = rewardsService.GetCounter("Shimmer")!;
            counter.Value = counter.Threshold - 1;
            Measurements.Report($"inventory: earning a gift as a {player} player", Time(() => counter.Value++), "ms", double.NaN);
            Measurements.Report($"inventory: claiming a gift as a {player} player", Time(() => rewardsService.ClaimEarnedRewards()), "ms", double.NaN);
            CoreServices.Remove(typeof(IInventoryService));
        }
    }

    /// <summary>
    /// Returns milliseconds, without the time of the JIT compiler: the program's code is compiled in advance.
    /// </summary>
    private static double Time(Action run)
    {
        var compilationTime = JitInfo.GetCompilationTime(currentThread: true);
        long start = Stopwatch.GetTimestamp();
        run();
        var elapsed = Stopwatch.GetElapsedTime(start);
        return (elapsed - (JitInfo.GetCompilationTime(currentThread: true) - compilationTime)).TotalMilliseconds;
    }
}
