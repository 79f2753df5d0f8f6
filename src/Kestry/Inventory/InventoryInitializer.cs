using Kestry.Core;
using Kestry.Initialization;
using Kestry.Inventory.Configurations;
using Kestry.Serialization.MessagePack;

namespace Kestry.Inventory;

/// <summary>Everything that is defined anywhere in the program can be owned.</summary>
public sealed class InventoryInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => CoreServices.Get<IInventoryService>() is not null;

    protected override void InitializeModule()
    {
        // The first record takes long, whoever wants it: so nobody does, while other modules start.
        FrameLoop.Work(static () => new MessagePackSerializer().ToBytes(new ItemData()), static _ => { });
        var definitions = KnownTypes.FindAll(typeof(IItemDefinition)).ConvertAll(static type => (IItemDefinition)Activator.CreateInstance(type)!);
        CoreServices.Set<IInventoryService>(new InventoryService(definitions, new InventoryConfiguration()));
        OnSuccess();
    }
}
