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
        var inventory = new InventoryService(definitions, new InventoryConfiguration());
        inventory.ReadAhead();
        CoreServices.Set<IInventoryService>(inventory);
        OnSuccess();
    }
}
