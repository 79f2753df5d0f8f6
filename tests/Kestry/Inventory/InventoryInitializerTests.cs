using Kestry.Configurations;
using Kestry.Core;
using Kestry.Inventory;

namespace Kestry.Tests;

public sealed class InventoryInitializerTests : IDisposable
{
    private sealed class TestItem : Item<ItemData>;

    private sealed class Kite : ItemDefinition<TestItem>
    {
        public override string? ID { get; set; } = "Kite";
    }

    private sealed class Nameless : ItemDefinition<TestItem>
    {
        public override string? ID { get; set; }
    }

    private sealed class SecondKite : ItemDefinition<TestItem>
    {
        public override string? ID { get; set; } = "KITE";
    }

    private sealed class Sized(int size) : ItemDefinition<TestItem>
    {
        public override string? ID { get; set; } = "Sized" + size;
    }

    private sealed class Broken : ItemDefinition<TestItem>
    {
        public override string? ID { get; set; } = Resources.Load<TextAsset>("Nowhere")!.Text;
    }

    private readonly Play _play = new();

    public InventoryInitializerTests() => DataServerClient.IsOffline = true;
    public void Dispose() => _play.Dispose();

    [Fact]
    public void Faulty_item_definitions_are_logged_and_do_not_affect_others()
    {
        Resources.Create<InventoryInitializer>().Initialize();
        Assert.Equal("Kite", CoreServices.Get<IInventoryService>()!.CreateItem("kite", 1)!.ID, ignoreCase: true);
        Assert.All((string[])["Nameless is ignored: it has no ID", "Kite is ignored: ", "Sized is ignored: it has no public constructor", "Broken is ignored: NullReferenceException: "],
            reason => Assert.Single(_play.LogLines, line => line.Contains(reason)));
    }
}
