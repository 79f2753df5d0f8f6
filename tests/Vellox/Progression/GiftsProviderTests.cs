using Kestry.Configurations;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.Inventory.Configurations;
using Kestry.Vellox.Rewards;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Tests;

public sealed class GiftsProviderTests : IDisposable
{
    private static readonly HashSet<string> s_none = [];

    private readonly TestContent _content = new();
    private readonly Play _play = new();

    public GiftsProviderTests()
    {
        _content.Write("a/Configs/ItemDefinitions.json", """
            {"Parameters": {
              "Furniture_Sofa_01": {"CollectionID": "Furniture"}, "Decor_Globe": {"CollectionID": "Decoration"},
              "Furniture_Sofa_02": {"CollectionID": "Furniture", "UnlockOrder": 3}, "T_Pattern_Dots_01": {"CollectionID": "Texture", "UnlockOrder": 3},
              "Furniture_Telescope": {"CollectionID": "Furniture", "UnlockOrder": 5}, "Decor_FruitBowl": {"CollectionID": "Kitchen", "UnlockOrder": 1},
              "Bow": {"CollectionID": "Move", "UnlockOrder": 1}, "Star": {"CollectionID": "Move", "UnlockOrder": 2}, "Cupcake": {"CollectionID": "Cupcake"}}}
            """);
        _content.Write("a/Configs/ItemPacks.json", """
            {"Packs": [
              {"ID": "CLLRRoomEditorRewards", "Items": {"Furniture_Telescope": 1, "Furniture_Sofa_02": 2, "Decor_Globe": 1, "Furniture_Sofa_01": 2, "Decor_FruitBowl": 1, "Unknown": 1, "Papers": 1}},
              {"ID": "Papers", "Items": {"T_Pattern_Dots_01": 1, "CLLRRoomEditorRewards": 1}},
              {"ID": "FlightShowRewards", "Items": {"Star": 1, "Bow": 1}}]}
            """);
        Restart();
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private void Restart()
    {
        _play.Restart();
        Features.Register();
        DataServerClient.IsOffline = true;
        var types = KnownTypes.FindAll(typeof(VelloxItemDefinition<OrderedItem>));
        var definitions = types.Select(static type => (IItemDefinition)Activator.CreateInstance(type)!);
        CoreServices.Set<IInventoryService>(new InventoryService(definitions, new InventoryConfiguration()));
    }

    private static string Owned => string.Join(" ",
        from id in (string[])["Furniture", "Decoration", "Texture", "Move", "Kitchen", "Cupcake"]
        from item in CoreServices.Get<IInventoryService>()!.GetCollection(id)
        select $"{item.ID}:{item.Quantity}{(item.IsNew ? "!" : "")}");

    private static string OpenGift(GiftsProvider gifts)
    {
        var items = gifts.GetItems(new ShimmerReward("A"), s_none);
        gifts.ClaimItems(items);
        return string.Join(" ", items.Select(static item => $"{item.ID}:{item.Quantity}").Order());
    }

    [Fact]
    public void Gifts_alternate_between_item_packs_until_only_cupcakes_are_left()
    {
        var gifts = new GiftsProvider();
        Assert.Equal("Furniture_Sofa_01:2 Decor_Globe:1", Owned);
        // No pack fills the collection "Kitchen".
        Assert.Contains(_play.LogLines, static line => line.Contains("\"Decor_FruitBowl\"") && line.Contains("\"Kitchen\""));
        Assert.Equal("Furniture_Sofa_02:2 T_Pattern_Dots_01:1", OpenGift(gifts));
        Restart();
        gifts = new();
        Assert.Equal("Bow:1", OpenGift(gifts));
        Assert.Equal("Furniture_Telescope:1", OpenGift(gifts));
        Assert.Equal("Star:1", OpenGift(gifts));
        const string all = "Furniture_Sofa_01:2 Furniture_Sofa_02:2! Furniture_Telescope:1! Decor_Globe:1 T_Pattern_Dots_01:1! Bow:1! Star:1!";
        Assert.Equal(all, Owned);
        Assert.Equal("Cupcake:1", OpenGift(gifts));
        Restart();
        Assert.Equal(all, Owned);

        gifts = new();
        gifts.Reset();
        Assert.Equal("Furniture_Sofa_01:2 Decor_Globe:1 T_Pattern_Dots_01:1!", Owned);      // Reset keeps the items of nested packs
    }

    [Fact]
    public void Gifts_added_to_the_configuration_can_be_earned()
    {
        var gifts = Enumerable.Range(1, 70).Select(static i => $$"""{"RewardID": "ShimmerReward{{i}}", "Threshold": 1}""");
        _content.Write("a/Configs/Rewards.json", $$$"""{"Tables": {"Shimmer": [{{{string.Join(", ", gifts)}}}]}}""");
        Restart();
        var rewards = ShimmerReward.CreateService();
        var counter = rewards.GetCounter("Shimmer")!;
        for (int gift = 1; gift < 70; gift++)
        {
            counter.Value++;
            rewards.ClaimEarnedRewards();
        }
        Assert.Equal("ShimmerReward70", rewards.GetNextReward(counter, out _)?.ID);
    }

    /// <summary>The configuration lists one gift, and then cupcakes.</summary>
    /// <remarks>As long as other items are left, gifts must contain them instead of cupcakes.</remarks>
    [Fact]
    public void New_items_can_be_earned_after_all_gifts_have_been_opened()
    {
        _content.Write("a/Configs/Rewards.json", """{"Tables": {"Shimmer": [{"RewardID": "ShimmerReward1", "Threshold": 1}, {"RewardID": "CupcakeReward", "Threshold": 1}]}}""");
        Restart();
        for (int i = 1; i <= 57; i++) new ShimmerReward($"ShimmerReward{i}").IsClaimed = true;
        var rewards = ShimmerReward.CreateService();
        // Reads the same configuration again.
        DataServerClient.Instance.Initialize(new(), null, DataServerCallbackMode.Additive);
        var counter = rewards.GetCounter("Shimmer")!;
        for (int gift = 0; gift < 4; gift++)
        {
            counter.Value++;
            rewards.ClaimEarnedRewards();
        }
        Assert.Equal("Furniture_Sofa_01:2 Furniture_Sofa_02:2! Furniture_Telescope:1! Decor_Globe:1 T_Pattern_Dots_01:1! Bow:1! Star:1!", Owned);
        Assert.Equal(CupcakeReward.Id, rewards.GetNextReward(counter, out _)?.ID);
    }

    [Fact]
    public void Items_of_an_unclaimed_gift_are_not_offered_again()
    {
        var gifts = new GiftsProvider();
        var unclaimed = gifts.GetItems(new ShimmerReward("A"), s_none);
        gifts.ClaimItems(gifts.GetItems(new ShimmerReward("B"), s_none));
        var unclaimedIDs = unclaimed.Select(static item => item.ID!).ToHashSet();
        var next = gifts.GetItems(new ShimmerReward("C"), unclaimedIDs);
        Assert.Equal(["Furniture_Telescope"], next.Select(static item => item.ID));
        Assert.Equal(["Cupcake"], gifts.GetItems(new CupcakeReward(), s_none).Select(static item => item.ID));
        Assert.False(GiftsProvider.IsOwned(unclaimed[0]));
        gifts.ClaimItems(unclaimed);
        Assert.True(GiftsProvider.IsOwned(unclaimed[0]));
    }

    [Fact]
    public void Item_definition_sets_name_collection_and_unlock_order()
    {
        var inventory = CoreServices.Get<IInventoryService>()!;
        var definition = (VelloxItemDefinition<OrderedItem>)inventory.GetDefinition("Bow")!;
        Assert.Equal(("Item_Move_01_Name", null), (inventory.GetDefinition("bow")!.Name, definition.Guid));
        var bow = (OrderedItem)inventory.CreateItem("Bow", 1)!;
        Assert.Equal(("Move", 1, 1), (bow.CollectionID, bow.UnlockOrder, bow.Quantity));
        definition.SetParameters(new Hashtable { ["CollectionID"] = "Dance", ["UnlockOrder"] = -4.0 });
        var other = (OrderedItem)inventory.CreateItem("Bow", 1)!;
        Assert.Equal(("Dance", 1), (other.CollectionID, other.UnlockOrder));
    }
}
