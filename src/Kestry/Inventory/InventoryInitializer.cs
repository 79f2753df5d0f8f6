using Kestry.Core;
using Kestry.Initialization;
using Kestry.Inventory.Configurations;

namespace Kestry.Inventory;

/// <summary>Everything that is defined anywhere in the program can be owned.</summary>
public sealed class InventoryInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => CoreServices.Get<IInventoryService>() is not null;

    protected override void InitializeModule()
    {
        var definitions = KnownTypes.FindAll(typeof(IItemDefinition)).ConvertAll(static type => (IItemDefinition)Activator.CreateInstance(type)!);
        CoreServices.Set<IInventoryService>(new InventoryService(definitions, new InventoryConfiguration()));
        // The first reading takes long. It happens for nothing while other things start, so that nobody has to wait who asks for one.
        foreach (var id in ItemCollection.StoredIds()) FrameLoop.Work(() => ItemCollection.Load(id), static _ => { });
        OnSuccess();
    }
}
