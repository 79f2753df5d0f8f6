using Kestry.Configurations;
using Kestry.Core;
using Kestry.Inventory;

namespace Kestry.Tests;

public sealed class InventoryInitializerTests : IDisposable
{
    private sealed class Thing : Item<ItemData>;

    private sealed class Kite : ItemDefinition<Thing>
    {
        public override string? ID { get; set; } = "Kite";
    }

    private sealed class Nameless : ItemDefinition<Thing>
    {
        public override string? ID { get; set; }
    }

    private sealed class SecondKite : ItemDefinition<Thing>
    {
        public override string? ID { get; set; } = "KITE";
    }

    private sealed class Sized(int size) : ItemDefinition<Thing>
    {
        public override string? ID { get; set; } = "Sized" + size;
    }

    private sealed class Broken : ItemDefinition<Thing>
    {
        public override string? ID { get; set; } = Resources.Load<TextAsset>("Nowhere")!.Text;
    }

    private readonly Play play = new();

    public InventoryInitializerTests() => DataServerClient.IsOffline = true;
    public void Dispose() => play.Dispose();

    [Fact]
    public void Who_defines_an_item_as_nobody_can_make_it_is_named_and_leaves_the_others_theirs()
    {
        Resources.Create<InventoryInitializer>().Initialize();
        Assert.Equal("Kite", CoreServices.Get<IInventoryService>()!.CreateItem("kite", 1)!.ID, ignoreCase: true);
        Assert.All((string[])["Nameless is passed over: it has no ID", "Kite is passed over: ", "Sized is passed over: it has no public constructor", "Broken is passed over: NullReferenceException: "],
            told => Assert.Single(play.LogLines, line => line.Contains(told)));
    }
}
