using Kestry.Configurations;
using Kestry.Inventory;
using Kestry.Inventory.Configurations;

namespace Kestry.Tests;

public sealed class InventoryServiceTests : IDisposable
{
    [Known]
    private sealed class TestItem : Item<ItemData>;

    private sealed class Definition : ItemDefinition<TestItem>
    {
        public Definition(string id, bool isInstanced = false) => (ID, IsInstanced) = (id, isInstanced);

        public override string? ID { get; set; }
        public string? Size { get; private set; }
        public override void SetParameters(IDictionary? parameters) => Size = (string?)parameters?["Size"] ?? Size;
        public override void AppendCustomData<T>(T data)
        {
            if (ID == "Scarf") throw new InvalidOperationException("on purpose");
            base.AppendCustomData(data);
        }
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

    private readonly TestContent _content = new();
    private readonly Play _play = new();
    private readonly ItemCollection _bag = new("Bag");

    public InventoryServiceTests()
    {
        DataServerClient.IsOffline = true;
        _content.Write("a/Configs/ItemDefinitions.json", """{"Parameters": {"Hat": {"Size": "large"}, "hat": {"Size": "small"}}}""");
        _content.Write("a/Configs/ItemPacks.json", """
            {"Packs": [{"ID": "Outfit", "Items": {"Hat": 2, "Jewels": 3, "Unknown": 1, "Scarf": -4, "Cap": "many"}}, {"ID": "Jewels", "Items": {"Ring": 2, "Outfit": 1}},
              {"ID": "Outfit", "Items": {"Cap": 9}}, {"Items": {"Cap": 1}}, 7, {"ID": "Empty"}]}
            """);
        _content.Write("a/Configs/ItemExchanges.json", """{"Exchanges": [{"ID": "Sale", "Gain": {"Cap": 1}, "Loss": {"Hat": 2}}, {"ID": "Present", "Gain": {"Cap": 1}}]}""");
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private static InventoryService CreateInventory()
    {
        var ring = new Definition("Ring", isInstanced: true);
        return new([new Definition("Hat"), null, new Definition("Cap"), new Definition("Scarf"), ring], new());
    }

    private string BagContent => string.Join(" ", _bag
        .GroupBy(static item => item.ID)
        .Select(static items => $"{items.Key}:{string.Join("+", items.Select(static item => item.Quantity))}"));

    [Fact]
    public void Redeeming_and_revoking_a_pack_changes_the_quantities_of_its_items()
    {
        var inventory = CreateInventory();
        var outfit = inventory.GetPack("Outfit")!;
        // "Outfit" contains an undefined item and the pack "Jewels", which in turn contains "Outfit".
        inventory.Redeem(_bag, outfit);
        Assert.Equal("Hat:2 Ring:1+1", BagContent);
        inventory.Redeem(_bag, outfit);
        Assert.Equal("Hat:4 Ring:1+1+1+1", BagContent);
        Assert.Equal(4, _bag.GetAll("ring").Select(static ring => ring.InstanceID).Distinct().Count());
        inventory.Revoke(_bag, outfit);
        inventory.Revoke(_bag, outfit);
        inventory.Revoke(_bag, outfit);
        Assert.Equal("Hat:-2 Ring:0+0+0+0", BagContent);
        inventory.Redeem(_bag, inventory.GetPack("Empty")!);
        Assert.Null(inventory.GetPack("outfit"));
    }

    [Fact]
    public void Pack_can_be_redeemed_again_in_an_event_handler()
    {
        var inventory = CreateInventory();
        var (outfit, twin) = (inventory.GetPack("Outfit")!, new ItemCollection("Twin"));
        _bag.ItemAdded += (_, item) =>
        {
            if (item.ID == "Hat") inventory.Redeem(twin, outfit);
        };
        inventory.Redeem(_bag, outfit);
        Assert.Equal((2, 2), (_bag.GetQuantity("Hat"), twin.GetQuantity("Hat")));
    }

    [Fact]
    public void Exchange_replaces_items_unless_it_contains_an_unknown_item()
    {
        var inventory = CreateInventory();
        var sale = inventory.GetExchange("SALE")!;
        Assert.False(sale.IsSatisfied(_bag));
        Assert.True(inventory.GetExchange("Present")!.IsSatisfied(_bag));
        _bag.Add(inventory.CreateItem("hat", 1)!);
        _bag.Add(new TestItem { ID = "Hat", InstanceID = "old", Quantity = 1 });
        Assert.True(sale.IsSatisfied(_bag));
        inventory.Exchange(_bag, sale);
        Assert.Equal("Hat:-1+1 Cap:1", BagContent);
        var gain = new Dictionary<string, int> { ["Cap"] = 1, ["Lantern"] = 1 };
        inventory.Exchange(_bag, new ItemExchange { ID = "Newer", Gain = gain, Loss = sale.Loss });
        // The exchange contains an unknown item, so nothing is added or removed.
        Assert.Equal("Hat:-1+1 Cap:1", BagContent);

        Assert.Null(inventory.GetExchange("Presnet"));
        Assert.Contains("there is no exchange \"Presnet\" (is \"Present\" meant?)", _play.LogLines);
    }

    /// <param name="exchange">The members of the exchange besides its ID.</param>
    [Theory]
    [InlineData("""  "Gain": {"Cap": 1}, "Loss": {"Hat": 3}  """, "Hat:2 Cap:1", null)]
    [InlineData("""  "Gain": {"Cap": 1}, "Loss": {"Hat": 3}, "Names": {"en": "A new cap"}  """, "Hat:2 Cap:1", null)]
    [InlineData("""  "Gain": {"Lantern": 1}, "Loss": {"Hat": 3}  """, "Hat:5", "exchange \"Swap\": item \"Lantern\" is not defined")]
    [InlineData("""  "Gain": {"Jewels": 1, "Outfit": 1}, "Loss": {"Hat": 3}  """, "Hat:5", "pack \"Outfit\": item \"Unknown\" is not defined")]
    [InlineData("""  "Gain": {"Cap": 1}, "Loss": {"Hta": 3}  """, "Hat:5", "exchange \"Swap\": item \"Hta\" is not defined (is \"Hat\" meant?)")]
    [InlineData("""  "Gain": {"Cap": 1}, "Loss": {"Hat": "three"}  """, "Hat:5", "document \"ItemExchanges\": exchange \"Swap\" (invalid \"Loss\") is ignored")]
    [InlineData("""  "Gain": {"Cap": 1}, "Loss": 3  """, "Hat:5", "document \"ItemExchanges\": exchange \"Swap\" (invalid \"Loss\") is ignored")]
    [InlineData("""  "Gains": {"Cap": 1}, "Loss": {"Hat": 3}  """, "Hat:5", "document \"ItemExchanges\": Exchanges[0]: \"Gains\" has no effect (is \"Gain\" meant?)")]
    [InlineData("""  "Gain": {"Cap": 1}, "Price": {"Hat": 3}  """, "Hat:5", "document \"ItemExchanges\": exchange \"Swap\" (invalid \"Price\") is ignored")]
    public void Invalid_item_exchanges_have_no_effect(string exchange, string expected, string? message)
    {
        _content.Write("a/Configs/ItemExchanges.json", $$"""{"Exchanges": [{"ID": "Swap", {{exchange}}}]}""");
        var inventory = CreateInventory();
        if (message is not null) Assert.Single(_play.LogLines, message);
        _bag.Add(inventory.CreateItem("Hat", 5)!);
        if (inventory.GetExchange("Swap") is { } swap && swap.IsSatisfied(_bag)) inventory.Exchange(_bag, swap);
        Assert.Equal(expected, BagContent);
    }

    [Fact]
    public void Undefined_items_are_logged_after_all_configurations_were_received()
    {
        DataServerClient.IsOffline = false;
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        _ = new FakeDataServer(_content)
        {
            Documents =
            {
                ["ItemExchanges"] = """{"Exchanges": [{"ID": "Bag", "Gain": {"Bag": 1}}, {"ID": "Lantern", "Gain": {"Lantern": 1}}]}""",
                ["ItemPacks"] = """{"Packs": [{"ID": "Bag", "Items": {"Cap": 3}}]}"""
            }
        };
        DataServerClient.Instance.Initialize(new(), null, DataServerCallbackMode.Additive);
        var inventory = CreateInventory();
        _play.StepUntil(() => _play.LogLines.Contains("exchange \"Lantern\": item \"Lantern\" is not defined"));
        Assert.DoesNotContain(_play.LogLines, static line => line.Contains("\"Bag\""));
        Assert.Equal(
            (true, false),
            (inventory.GetExchange("Bag")!.IsSatisfied(_bag), inventory.GetExchange("Lantern")!.IsSatisfied(_bag)));
    }

    [Fact]
    public void Item_collection_is_loaded_once_and_found_in_any_letter_case()
    {
        _bag.Add(new TestItem { ID = "Hat", Quantity = 1 });
        var inventory = CreateInventory();
        var empty = inventory.GetCollection("Chest");
        Assert.Same(empty, inventory.GetCollection("CHEST"));
        inventory.Add(_bag);
        Assert.Same(_bag, inventory.GetCollection("bag"));
        inventory.Remove(_bag);
        Assert.Empty(inventory.GetCollection("Bag"));
        Assert.Throws<ArgumentException>(() => inventory.Add(_bag));
        ItemCollection.Save(_bag);
        Scribe.Finish();
        Assert.Single(CreateInventory().GetCollection("BAG"));
    }

    [Fact]
    public void Configuration_file_sets_the_parameters_of_item_definitions()
    {
        _play.ExpectErrors();                                // an error: the size of the cap is not a string
        var configuration = new InventoryConfiguration("Test");
        _content.Write("a/Configs/ItemDefinitionsTest.json", """{"Parameters": {"Cap": {"Size": 7}, "Hat": {"Size": "tiny"}}}""");
        Assert.Equal("large", ((Definition)CreateInventory().GetDefinition("HAT")!).Size);
        var inventory = new InventoryService([new Definition("Cap"), new Definition("Hat")], configuration);
        Assert.Equal("tiny", ((Definition)inventory.GetDefinition("Hat")!).Size);
        Assert.Null(CreateInventory().CreateItem("Crown", 1));
        Assert.Equal(0, CreateInventory().CreateItem("Hat", 0)!.Quantity);
    }

    [Fact]
    public void Failing_item_definition_does_not_affect_others()
    {
        _play.ExpectErrors();
        _content.Write("a/Configs/ItemDefinitions.json", """{"Parameters": {"Broken": {}, "Foreign": {}, "Nameless": {}, "Hat": {"Size": "large", "Colour": "red"}, "Newer": {}}}""");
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
        Assert.Contains("document \"ItemDefinitions\": Hat: \"Colour\" has no effect; known names: Size", _play.LogLines);
    }

    [Fact]
    public void Custom_data_can_be_added_to_item_definitions_and_removed()
    {
        _content.Write("a/Configs/Custom_Price.json", """{"CustomData": {"hat": {"Coins": 5}, "Crown": {"Coins": 900}}}""");
        var inventory = CreateInventory();
        int completed = 0;
        inventory.AppendCustomItemDataAsync<Prices, Price>(() => completed++);
        Assert.Contains("document \"Custom_Price\": item \"Crown\" is not defined", _play.LogLines);
        Assert.Equal((1, 5), (completed, inventory.GetDefinition("Hat")!.GetCustomData<Price>()?.Coins));
        Assert.Null(inventory.GetDefinition("Cap")!.GetCustomData<Price>());
        inventory.DetachCustomItemData<Price>();
        Assert.Null(inventory.GetDefinition("Hat")!.GetCustomData<Price>());
    }

    [Fact]
    public void Item_definition_that_rejects_custom_data_does_not_affect_others()
    {
        _play.ExpectErrors();
        _content.Write("a/Configs/Custom_Price.json", """{"CustomData": {"Cap": {"Coins": 1}, "Scarf": {"Coins": 2}, "Hat": {"Coins": 3}}}""");
        var inventory = CreateInventory();
        int completed = 0;
        inventory.AppendCustomItemDataAsync<Prices, Price>(() => completed++);
        var prices = ((string[])["Cap", "Scarf", "Hat"]).Select(id => inventory.GetDefinition(id)!.GetCustomData<Price>()?.Coins);
        Assert.Equal((int?[])[1, null, 3], prices);
        Assert.Equal((1, 1), (completed, _play.LogErrors.Count));
    }

    [Fact]
    public void Custom_data_is_added_even_if_its_document_was_already_requested()
    {
        _content.Write("a/Configs/Custom_Price.json", """{"CustomData": {"Hat": {"Coins": 5}}}""");
        DataServerClient.IsOffline = false;
        DataServerClient.PrewarmInstance();
        int completed = 0;
        foreach (var inventory in (InventoryService[])[CreateInventory(), CreateInventory()])
        {
            inventory.AppendCustomItemDataAsync<Prices, Price>(() => completed++);
            Assert.Equal(5, inventory.GetDefinition("Hat")!.GetCustomData<Price>()?.Coins);
        }
        Assert.Equal(2, completed);
    }

    [Theory, InlineData("""{"CustomData": {"Hat": {"Coins": "many"}}}"""), InlineData("{}")]
    public void Adding_custom_data_completes_once_if_the_document_has_none_that_can_be_used(string document)
    {
        _content.Write("a/Configs/Custom_Price.json", document);
        int completed = 0;
        CreateInventory().AppendCustomItemDataAsync<Prices, Price>(() => completed++);
        DataServerClient.Instance.Initialize(new(), null, DataServerCallbackMode.Additive);
        _play.StepFor(1);
        Assert.Equal(1, completed);
    }
}
