using System.Diagnostics;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Inventory;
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
        KnownTypes.Add(typeof(CoreServices).Assembly, typeof(Rooms).Assembly);
        FrameLoop.BecomeMainThread();
        FrameLoop.WaitsForWork = true;
        Kestry.StoredRecords.Register();
        Rooms.Open();
        DataServerClient.IsOffline = true;
        ConfigurationManager.Instance.Initialize();          // others read documents before
        _ = Files.All;
        _ = SaveManager.Instance;
        // Once in their lives players are given all that is free, and it is written down. Here all code is compiled first, unlike in the program.
        foreach (var (player, most) in ((string, double)[])[("new", 100), ("known", 25)])
        {
            long begin = Stopwatch.GetTimestamp();
            Resources.Create<InventoryInitializer>().Initialize();
            double inventory = Stopwatch.GetElapsedTime(begin).TotalMilliseconds;
            FrameLoop.Step(1 / 60f);                         // other modules start
            begin = Stopwatch.GetTimestamp();
            var rewards = ShimmerReward.CreateService();
            _ = new TrayIconMappingService();
            Measurements.Say($"belongings of a {player} player: ready", inventory + Stopwatch.GetElapsedTime(begin).TotalMilliseconds, "ms", most);
            FrameLoop.Step(1 / 60f);
            var counter = rewards.GetCounter("Shimmer")!;
            counter.Value = counter.Threshold - 1;
            begin = Stopwatch.GetTimestamp();
            counter.Value++;
            Measurements.Say("belongings: a gift earned", Stopwatch.GetElapsedTime(begin).TotalMilliseconds, "ms", double.NaN);
            begin = Stopwatch.GetTimestamp();
            rewards.ClaimEarnedRewards();
            Measurements.Say("belongings: a gift put on the disk", Stopwatch.GetElapsedTime(begin).TotalMilliseconds, "ms", double.NaN);
            CoreServices.Remove(typeof(IInventoryService));
        }
    }
}
