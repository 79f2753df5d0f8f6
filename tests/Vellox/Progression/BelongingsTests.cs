using Kestry.Configurations;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.Rewards;
using Kestry.Vellox.Minigames.FlightShow;
using Kestry.Vellox.Rewards;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Tests;

/// <summary>What the game's own documents give.</summary>
public sealed class BelongingsTests : IDisposable
{
    private readonly Play play = new();

    public BelongingsTests() => Begin();

    private static void Begin()
    {
        Features.Register();
        DataServerClient.IsOffline = true;
        Resources.Create<InventoryInitializer>().Initialize();
    }

    public void Dispose() => play.Dispose();

    [Fact]
    public void Fifty_seven_full_bars_bring_all_there_is_and_then_cupcakes()
    {
        var rewards = ShimmerReward.CreateService();
        var inventory = CoreServices.Get<IInventoryService>()!;
        string[] trays = ["Furniture", "Decoration", "Texture", "Move"];
        Assert.Equal((5, 29), (inventory.GetCollection("Character").Count, trays.Sum(tray => inventory.GetCollection(tray).Count)));
        var counter = rewards.GetCounter("Shimmer")!;

        bool wasPaint = false;
        for (int gift = 1; gift <= 60; gift++)
        {
            Assert.Equal(20, counter.Threshold);            // as many as a quest pays
            while (!rewards.HasEarnedRewards) counter.Value++;
            var items = rewards.EarnedRewardsToItems.Single().Value;
            bool isCupcake = items is [{ ID: "Cupcake" }], isPaint = items.TrueForAll(static item => item is OrderedItem { CollectionID: "Texture" });
            Assert.Equal(gift > 57, isCupcake);
            if (gift == 1) Assert.Equal("Furniture", ((OrderedItem)items[0]).CollectionID);     // whoever furnishes for the first time is shown what it has won, in that tray
            Assert.False(isPaint && wasPaint, $"gift {gift} is paint again");
            wasPaint = isPaint;
            rewards.ClaimEarnedRewards();
        }
        Assert.Equal(111, trays.Sum(tray => inventory.GetCollection(tray).Count));
        Assert.Equal("CupcakeReward", rewards.GetNextReward(counter, out _)?.ID);
    }

    [Fact]
    public void Who_fills_a_collection_anew_at_each_start_is_not_hindered_by_yesterdays()
    {
        ItemCollection.Save(new("Shop"));
        play.Restart();
        Begin();
        play.Step(2);
        ItemCollection today = new("Shop");
        CoreServices.Get<IInventoryService>()!.Add(today);
        Assert.Same(today, CoreServices.Get<IInventoryService>()!.GetCollection("Shop"));
    }

    [Fact]
    public void Whatever_can_be_owned_can_be_seen()
    {
        var inventory = CoreServices.Get<IInventoryService>()!;
        int seen = 0;
        foreach (var pack in (string[])["CharacterTray", "CLLRRoomEditorRewards", "FlightShowRewards"])
            foreach (var id in inventory.GetPack(pack)!.Items!.Keys)
            {
                var definition = (VelloxItemDefinition<OrderedItem>)inventory.GetDefinition(id)!;
                Assert.Equal((id, 256), (id, Load<Texture>(definition.IconGuid).Width));
                if (definition.CollectionID == "Texture") Assert.True(Load<Texture>(definition.Guid).Width >= 256, id);
                if (definition.CollectionID is "Furniture" or "Decoration") Assert.True(Load<SceneObject>(definition.PreviewMeshGuid).Transform.Find("Center")?.LocalPosition.Y > 0, id);
                if (definition.CollectionID == "Move") Assert.NotNull(Load<SceneObject>(definition.PreviewMeshGuid).Get<FlownFigure>());
                seen++;
            }
        Assert.Equal(116, seen);

        T Load<T>(string? guid) where T : class
        {
            var handle = new AssetReference(guid).Load<T>();
            play.StepUntil(() => handle.IsDone);
            return handle.Result!;
        }
    }
}
