using Kestry.Configurations;
using Kestry.Inventory;
using Kestry.Inventory.Configurations;

namespace Kestry.Tests;

public sealed class InventoryServiceTests : IDisposable
{
    [Known]
    private sealed class Thing : Item<ItemData>;

    private sealed class Definition : ItemDefinition<Thing>
    {
        public Definition(string id, bool isInstanced = false) => (ID, IsInstanced) = (id, isInstanced);

        public override string? ID { get; set; }
        public string? Size { get; private set; }
        public override void SetParameters(IDictionary? parameters) => Size = (string?)parameters?["Size"] ?? Size;
    }

    private sealed class Catalogue(Func<string, IItemDefinition?> define) : IItemCatalogue
    {
        public IItemDefinition? Define(string id) => define(id);
    }

    private sealed class Price : ICustomItemData
    {
        public int Coins { get; set; }
    }

    private sealed class Prices : CustomItemDataConfiguration<Price>;

    private readonly TestContent content = new();
    private readonly Play play = new();
    private readonly ItemCollection bag = new("Bag");

    public InventoryServiceTests()
    {
        DataServerClient.IsOffline = true;
        content.Write("a/Configs/ItemDefinitions.json", """{"Parameters": {"Hat": {"Size": "large"}, "hat": {"Size": "small"}}}""");
        content.Write("a/Configs/ItemPacks.json", """
            {"Packs": [{"ID": "Outfit", "Items": {"Hat": 2, "Jewels": 3, "Unknown": 1, "Scarf": -4, "Cap": "many"}}, {"ID": "Jewels", "Items": {"Ring": 2, "Outfit": 1}},
              {"ID": "Outfit", "Items": {"Cap": 9}}, {"Items": {"Cap": 1}}, 7, {"ID": "Empty"}]}
            """);
        content.Write("a/Configs/ItemExchanges.json", """{"Exchanges": [{"ID": "Sale", "Gain": {"Cap": 1}, "Loss": {"Hat": 2}}, {"ID": "Present", "Gain": {"Cap": 1}}]}""");
    }

    public void Dispose()
    {
        play.Dispose();
        content.Dispose();
    }

    private static InventoryService Begin() => new([new Definition("Hat"), null, new Definition("Cap"), new Definition("Scarf"), new Definition("Ring", isInstanced: true)], new());

    private string Held => string.Join(" ", bag.GroupBy(static item => item.ID).Select(static items => $"{items.Key}:{string.Join("+", items.Select(static item => item.Quantity))}"));

    [Fact]
    public void Packs_are_opened_into_a_collection_and_taken_out_again()
    {
        var inventory = Begin();
        var outfit = inventory.GetPack("Outfit")!;
        inventory.Redeem(bag, outfit);                      // contains itself by way of another pack, and things that nobody knows
        Assert.Equal("Hat:2 Ring:1+1", Held);
        inventory.Redeem(bag, outfit);
        Assert.Equal("Hat:4 Ring:1+1+1+1", Held);
        Assert.Equal(4, bag.GetAll("ring").Select(static ring => ring.InstanceID).Distinct().Count());
        inventory.Revoke(bag, outfit);
        inventory.Revoke(bag, outfit);
        inventory.Revoke(bag, outfit);
        Assert.Equal("Hat:-2 Ring:0+0+0+0", Held);
        inventory.Redeem(bag, inventory.GetPack("Empty")!);
        Assert.Null(inventory.GetPack("outfit"));
    }

    [Fact]
    public void Who_hears_of_a_pack_may_open_it_once_more()
    {
        var inventory = Begin();
        var (outfit, twin) = (inventory.GetPack("Outfit")!, new ItemCollection("Twin"));
        bag.ItemAdded += (_, item) =>
        {
            if (item.ID == "Hat") inventory.Redeem(twin, outfit);
        };
        inventory.Redeem(bag, outfit);
        Assert.Equal((2, 2), (bag.GetQuantity("Hat"), twin.GetQuantity("Hat")));
    }

    [Fact]
    public void An_exchange_gives_and_takes_whether_it_can_be_paid_or_not()
    {
        var inventory = Begin();
        var sale = inventory.GetExchange("SALE")!;
        Assert.False(sale.IsSatisfied(bag));
        Assert.True(inventory.GetExchange("Present")!.IsSatisfied(bag));
        bag.Add(inventory.CreateItem("hat", 1)!);
        bag.Add(new Thing { ID = "Hat", InstanceID = "old", Quantity = 1 });
        Assert.True(sale.IsSatisfied(bag));
        inventory.Exchange(bag, sale);
        Assert.Equal("Hat:-1+1 Cap:1", Held);
        inventory.Exchange(bag, new ItemExchange { ID = "Newer", Gain = new Dictionary<string, int> { ["Cap"] = 1, ["Lantern"] = 1 }, Loss = sale.Loss });
        Assert.Equal("Hat:-1+1 Cap:1", Held);                // what is not there costs nothing

        Assert.Null(inventory.GetExchange("Presnet"));
        Assert.Contains("there is no exchange \"Presnet\" (is \"Present\" meant?)", play.LogLines);
    }

    /// <param name="exchange">What the document says beside its ID.</param>
    [Theory]
    [InlineData("""  "Gain": {"Cap": 1}, "Loss": {"Hat": 3}  """, "Hat:2 Cap:1", null)]
    [InlineData("""  "Gain": {"Cap": 1}, "Loss": {"Hat": 3}, "Names": {"en": "A new cap"}  """, "Hat:2 Cap:1", null)]
    [InlineData("""  "Gain": {"Lantern": 1}, "Loss": {"Hat": 3}  """, "Hat:5", "exchange \"Swap\": nobody defines an item \"Lantern\"")]
    [InlineData("""  "Gain": {"Jewels": 1, "Outfit": 1}, "Loss": {"Hat": 3}  """, "Hat:5", "pack \"Outfit\": nobody defines an item \"Unknown\"")]
    [InlineData("""  "Gain": {"Cap": 1}, "Loss": {"Hta": 3}  """, "Hat:5", "exchange \"Swap\": nobody defines an item \"Hta\" (is \"Hat\" meant?)")]
    [InlineData("""  "Gain": {"Cap": 1}, "Loss": {"Hat": "three"}  """, "Hat:5", "document \"ItemExchanges\": \"Swap\", whose \"Loss\" is not understood, is passed over")]
    [InlineData("""  "Gain": {"Cap": 1}, "Loss": 3  """, "Hat:5", "document \"ItemExchanges\": \"Swap\", whose \"Loss\" is not understood, is passed over")]
    [InlineData("""  "Gains": {"Cap": 1}, "Loss": {"Hat": 3}  """, "Hat:5", "document \"ItemExchanges\": Exchanges[0]: nobody reads \"Gains\" (is \"Gain\" meant?)")]
    [InlineData("""  "Gain": {"Cap": 1}, "Price": {"Hat": 3}  """, "Hat:5", "document \"ItemExchanges\": \"Swap\", whose \"Price\" is not understood, is passed over")]
    public void Nobody_pays_for_nothing_or_gets_for_nothing_what_has_a_price(string exchange, string held, string? told)
    {
        content.Write("a/Configs/ItemExchanges.json", $$"""{"Exchanges": [{"ID": "Swap", {{exchange}}}]}""");
        var inventory = Begin();
        if (told is not null) Assert.Single(play.LogLines, told);
        bag.Add(inventory.CreateItem("Hat", 5)!);
        if (inventory.GetExchange("Swap") is { } swap && swap.IsSatisfied(bag)) inventory.Exchange(bag, swap);
        Assert.Equal(held, Held);
    }

    [Fact]
    public void What_the_server_sells_and_this_version_does_not_have_is_told_once_all_documents_are_there()
    {
        DataServerClient.IsOffline = false;
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        _ = new DataServer(content)
        {
            Documents =
            {
                ["ItemExchanges"] = """{"Exchanges": [{"ID": "Bag", "Gain": {"Bag": 1}}, {"ID": "Lantern", "Gain": {"Lantern": 1}}]}""",
                ["ItemPacks"] = """{"Packs": [{"ID": "Bag", "Items": {"Cap": 3}}]}"""
            }
        };
        DataServerClient.Instance.Initialize(new(), null, DataServerCallbackMode.Additive);
        var inventory = Begin();
        play.StepUntil(() => play.LogLines.Contains("exchange \"Lantern\": nobody defines an item \"Lantern\""));
        Assert.DoesNotContain(play.LogLines, static line => line.Contains("\"Bag\""));
        Assert.Equal((true, false), (inventory.GetExchange("Bag")!.IsSatisfied(bag), inventory.GetExchange("Lantern")!.IsSatisfied(bag)));
    }

    [Fact]
    public void Collections_are_read_once_and_found_by_any_letter_case()
    {
        bag.Add(new Thing { ID = "Hat", Quantity = 1 });
        var inventory = Begin();
        var empty = inventory.GetCollection("Chest");
        Assert.Same(empty, inventory.GetCollection("CHEST"));
        inventory.Add(bag);
        Assert.Same(bag, inventory.GetCollection("bag"));
        inventory.Remove(bag);
        Assert.Empty(inventory.GetCollection("Bag"));
        Assert.Throws<ArgumentException>(() => inventory.Add(bag));
        ItemCollection.Save(bag);
        Scribe.Finish();
        Assert.Single(Begin().GetCollection("BAG"));
    }

    [Fact]
    public void Definitions_are_tuned_by_a_document_and_again_when_that_changes()
    {
        play.ExpectErrors();                                 // of the cap, whose size is none
        var configuration = new InventoryConfiguration("Test");
        content.Write("a/Configs/ItemDefinitionsTest.json", """{"Parameters": {"Cap": {"Size": 7}, "Hat": {"Size": "tiny"}}}""");
        Assert.Equal("large", ((Definition)Begin().GetDefinition("HAT")!).Size);
        Assert.Equal("tiny", ((Definition)new InventoryService([new Definition("Cap"), new Definition("Hat")], configuration).GetDefinition("Hat")!).Size);
        Assert.Null(Begin().CreateItem("Crown", 1));
        Assert.Equal(0, Begin().CreateItem("Hat", 0)!.Quantity);
    }

    [Fact]
    public void A_catalogue_that_fails_for_one_item_has_the_others()
    {
        play.ExpectErrors();
        content.Write("a/Configs/ItemDefinitions.json", """{"Parameters": {"Broken": {}, "Foreign": {}, "Nameless": {}, "Hat": {"Size": "large", "Colour": "red"}, "Newer": {}}}""");
        var inventory = new InventoryService([], new(), new Catalogue(static id => id switch
        {
            "Broken" => throw new InvalidDataException("no picture"),
            "Foreign" => new Definition("Hat"),
            "Nameless" => new Definition(null!),
            "Hat" => new Definition("Hat"),
            _ => null
        }));
        Assert.Equal("large", ((Definition)inventory.GetDefinition("Hat")!).Size);
        Assert.All((string[])["Broken", "Foreign", "Nameless", "Newer"], id => Assert.Null(inventory.GetDefinition(id)));
        Assert.Contains("document \"ItemDefinitions\": Hat: nobody reads \"Colour\"; it knows Size", play.LogLines);
    }

    [Fact]
    public void Others_may_know_more_about_items()
    {
        content.Write("a/Configs/Custom_Price.json", """{"CustomData": {"hat": {"Coins": 5}, "Crown": {"Coins": 900}}}""");
        var inventory = Begin();
        int completed = 0;
        inventory.AppendCustomItemDataAsync<Prices, Price>(() => completed++);
        Assert.Contains("document \"Custom_Price\": nobody defines an item \"Crown\"", play.LogLines);
        Assert.Equal((1, 5, null), (completed, inventory.GetDefinition("Hat")!.GetCustomData<Price>()?.Coins, inventory.GetDefinition("Cap")!.GetCustomData<Price>()));
        inventory.DetachCustomItemData<Price>();
        Assert.Null(inventory.GetDefinition("Hat")!.GetCustomData<Price>());
    }
}
