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
        CoreServices.Set<IInventoryService>(new InventoryService(MakeAll<IItemDefinition>(), new InventoryConfiguration(), MakeAll<IItemCatalogue>().FirstOrDefault()));
        // The first reading takes long. It happens for nothing while other things start, so that nobody has to wait who asks for one.
        foreach (var id in ItemCollection.StoredIds()) FrameLoop.Work(() => ItemCollection.Load(id), static _ => { });
        OnSuccess();

        static IEnumerable<T> MakeAll<T>() => KnownTypes.FindAll(typeof(T)).Select(static type => (T)Activator.CreateInstance(type)!);
    }
}
