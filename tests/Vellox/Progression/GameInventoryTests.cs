using Kestry.Configurations;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.Inventory.Configurations;
using Kestry.Rewards;
using Kestry.Vellox.Minigames.FlightShow;
using Kestry.Vellox.Rewards;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Tests;

/// <summary>Tests the rewards and items in the game's own configuration.</summary>
public sealed class GameInventoryTests : IDisposable
{
    /// <summary>All packs that the player can own.</summary>
    private static readonly string[] s_packs = ["CharacterTray", "CLLRRoomEditorRewards", "FlightShowRewards"];

    private readonly Play _play = new();

    public GameInventoryTests() => RegisterServices();

    private static void RegisterServices()
    {
        Features.Register();
        DataServerClient.IsOffline = true;
        Resources.Create<InventoryInitializer>().Initialize();
    }

    public void Dispose() => _play.Dispose();

    [Fact]
    public void Gifts_contain_all_items_before_they_contain_only_cupcakes()
    {
        var rewards = ShimmerReward.CreateService();
        var inventory = CoreServices.Get<IInventoryService>()!;
        var ids = s_packs.SelectMany(pack => inventory.GetPack(pack)!.Items!.Keys);
        var definitions = ids.Select(id => (VelloxItemDefinition<OrderedItem>)inventory.GetDefinition(id)!).ToArray();
        var ownedFromStart = definitions.Where(static item => item.UnlockOrder == 0);
        Assert.Equal(ownedFromStart.Select(static item => item.ID).Order(), Owned());
        var configuration = DynamicConfiguration.Create<RewardsConfiguration>();
        configuration.Load();
        int giftCount = configuration.GetTable("Shimmer")!.Count(static entry => entry!.RewardID != CupcakeReward.Id);
        var counter = rewards.GetCounter("Shimmer")!;

        bool wasPaint = false;
        int previousThreshold = 20;
        for (int gift = 1; gift <= giftCount + 3; gift++)
        {
            // A quest earns 20 points, which is enough for each of the first gifts. Later ones cost more, but never
            // more than two quests.
            Assert.InRange(counter.Threshold, previousThreshold, gift <= 12 ? 20 : 40);
            previousThreshold = counter.Threshold;
            while (!rewards.HasEarnedRewards) counter.Value++;
            var items = rewards.EarnedRewardsToItems.Single().Value;
            bool isCupcake = items is [{ ID: "Cupcake" }];
            bool isPaint = items.TrueForAll(static item => item is OrderedItem { CollectionID: "Texture" });
            Assert.Equal((gift, gift > giftCount), (gift, isCupcake));
            // The room tutorial shows the player the first gift in the furniture tray.
            if (gift == 1) Assert.Equal("Furniture", ((OrderedItem)items[0]).CollectionID);
            // These items are in the room from the start.
            if (gift <= 30)
                Assert.DoesNotContain(items, static item => item.ID is "Furniture_Armchair_01" or "Furniture_Plant_01");
            Assert.False(isPaint && wasPaint, $"gift {gift} is paint, and so was the previous one");
            wasPaint = isPaint;
            rewards.ClaimEarnedRewards();
        }
        Assert.Equal(definitions.Select(static item => item.ID).Order(), Owned());
        Assert.Equal("CupcakeReward", rewards.GetNextReward(counter, out _)?.ID);

        IEnumerable<string?> Owned()
        {
            string[] collections = ["Character", "Furniture", "Decoration", "Texture", "Move"];
            return collections.SelectMany(id => inventory.GetCollection(id)).Select(static item => item.ID).Order();
        }
    }

    [Fact]
    public void Collection_added_at_startup_is_not_replaced_by_its_saved_version()
    {
        ItemCollection.Save(new("Shop"));
        _play.Restart();
        RegisterServices();
        _play.Step(2);
        ItemCollection added = new("Shop");
        CoreServices.Get<IInventoryService>()!.Add(added);
        Assert.Same(added, CoreServices.Get<IInventoryService>()!.GetCollection("Shop"));
    }

    [Fact]
    public void Every_item_has_an_icon_and_a_texture_or_model()
    {
        var inventory = CoreServices.Get<IInventoryService>()!;
        var checkedIds = new List<string>();
        foreach (var pack in s_packs)
            foreach (var id in inventory.GetPack(pack)!.Items!.Keys)
            {
                var definition = (VelloxItemDefinition<OrderedItem>)inventory.GetDefinition(id)!;
                Assert.Equal((id, 256), (id, Load<Texture>(definition.IconGuid).Width));
                if (definition.CollectionID == "Texture") Assert.True(Load<Texture>(definition.Guid).Width >= 256, id);
                if (definition.CollectionID is "Furniture" or "Decoration")
                {
                    var center = Load<SceneObject>(definition.PreviewMeshGuid).Transform.Find("Center");
                    Assert.True(center?.LocalPosition.Y > 0, id);
                }
                if (definition.CollectionID == "Move")
                    Assert.NotNull(Load<SceneObject>(definition.PreviewMeshGuid).Get<FlownFigure>());
                checkedIds.Add(id);
            }
        var configuration = new InventoryConfiguration();
        configuration.Load();
        Assert.Equal(configuration.ItemIds.Where(static id => id != "Cupcake").Order(), checkedIds.Order());

        T Load<T>(string? guid) where T : class
        {
            var handle = new AssetReference(guid).Load<T>();
            _play.StepUntil(() => handle.IsDone);
            return handle.Result!;
        }
    }
}
