using System.Reflection;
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
        var catalogue = KnownTypes.FindAll(typeof(IItemCatalogue)).Select(Make<IItemCatalogue>).FirstOrDefault(static made => made is not null);
        CoreServices.Set<IInventoryService>(new InventoryService(MakeDefinitions(catalogue is not null), new InventoryConfiguration(), catalogue));
        // The first reading takes long. It happens for nothing while other things start, so that nobody has to wait who asks for one.
        foreach (var id in ItemCollection.StoredIds()) FrameLoop.Work(() => ItemCollection.Load(id), static _ => { });
        OnSuccess();
    }

    /// <summary>One of each class that says by itself what it defines. All others are for the catalogue to make.</summary>
    private static IEnumerable<IItemDefinition> MakeDefinitions(bool hasCatalogue)
    {
        var made = new Dictionary<string, IItemDefinition>(StringComparer.OrdinalIgnoreCase);
        foreach (var type in KnownTypes.FindAll(typeof(IItemDefinition)))
        {
            if (hasCatalogue && type.GetConstructor([]) is null) continue;
            var definition = Make<IItemDefinition>(type);
            if (definition?.ID is { Length: > 0 } id)
            {
                if (!made.TryAdd(id, definition)) PassOver(type, $"{made[id].GetType().Name} defines \"{id}\", too");
            }
            else if (definition is not null && !hasCatalogue) PassOver(type, "it has no ID");
        }
        return made.Values;
    }

    /// <summary>Null for one that cannot be made: it leaves the others theirs.</summary>
    private static T? Make<T>(Type type) where T : class
    {
        try
        {
            return (T)Activator.CreateInstance(type)!;
        }
        catch (MissingMethodException)
        {
            PassOver(type, "it has no public constructor without parameters");
        }
        catch (TargetInvocationException e)
        {
            PassOver(type, $"{e.InnerException!.GetType().Name}: {e.InnerException.Message}");
        }
        return null;
    }

    private static void PassOver(Type type, string reason) => Log.WarnOnce($"{type.FullName} is passed over: {reason}");
}
