using Kestry.Core;
using Kestry.Rewards;
using Kestry.Serialization.MessagePack.AOT;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Stages;
using MessagePack.Formatters;

namespace Kestry.Vellox.Progression;

public sealed class ProgressionRoom : Room
{
    public override void AddRecords()
    {
        AotResolverGetFormatterHelper.Register<RewardTable, RewardTableFormatter84894318>();
        AotResolverGetFormatterHelper.Register<RewardTableEntry, RewardTableEntryFormatter35944322>();
        AotResolverGetFormatterHelper.Register<RewardsConfiguration.Data, DataFormatter2869014237>();
        AotGenericResolverGetFormatterHelper.Register<Dictionary<string, RewardTable>, DictionaryFormatter<string, RewardTable>>();
        AotGenericResolverGetFormatterHelper.Register<RewardTable, NonGenericListFormatter<RewardTable>>();
    }

    /// <summary>Shimmer lies outdoors only. Gifts wait while the child travels.</summary>
    public override void AddServices(Theatre.Stage place, ServiceCollection services)
    {
        if (place is not AdventureStage stage) return;
        stage.Loaded += ClearActivityHotspots;
        stage.Leaving += static () => Payoffs?.PausePayoffs(true);
        stage.Exited += static () => CoreServices.Get<IShimmerService>()?.OnStageExited();
        stage.Moved += static () => Payoffs?.PausePayoffs(false);
        Payoffs?.OnAdventureStageEntered();
    }

    private static IShimmerPayoffService? Payoffs => CoreServices.Get<IShimmerPayoffService>();

    private static void ClearActivityHotspots()
    {
        if (CoreServices.Get<IShimmerService>() is not { } shimmer) return;
        var hotspots = new List<SceneObject>();
        ActivitiesTags.ActivityHotspot.GetElements(hotspots);
        shimmer.HandleIntersectingShimmers(hotspots);
    }
}
