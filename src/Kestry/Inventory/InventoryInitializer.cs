using System.Reflection;
using Kestry.Core;
using Kestry.Initialization;
using Kestry.Inventory.Configurations;

namespace Kestry.Inventory;

/// <summary>Starts the inventory service with all item definitions that the app and the framework contain.</summary>
public sealed class InventoryInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => CoreServices.Get<IInventoryService>() is not null;

    protected override void InitializeModule()
    {
        var catalogue = KnownTypes.FindAll(typeof(IItemCatalogue))
            .Select(Create<IItemCatalogue>).FirstOrDefault(static instance => instance is not null);
        var definitions = CreateDefinitions(catalogue is not null);
        CoreServices.Set<IInventoryService>(new InventoryService(definitions, new InventoryConfiguration(), catalogue));
        // The first load of a collection is slow. Load all of them in the background and discard the results, so that
        // later loads are fast.
        foreach (var id in ItemCollection.StoredIds()) FrameLoop.Work(() => ItemCollection.Load(id), static _ => { });
        OnSuccess();
    }

    /// <summary>
    /// Creates an object of each definition class that has a constructor without parameters. All other items are
    /// defined by the <see cref="IItemCatalogue"/>, if there is one.
    /// </summary>
    private static IEnumerable<IItemDefinition> CreateDefinitions(bool hasCatalogue)
    {
        var definitions = new Dictionary<string, IItemDefinition>(StringComparer.OrdinalIgnoreCase);
        foreach (var type in KnownTypes.FindAll(typeof(IItemDefinition)))
        {
            if (hasCatalogue && type.GetConstructor([]) is null) continue;
            var definition = Create<IItemDefinition>(type);
            if (definition?.ID is { Length: > 0 } id)
            {
                if (!definitions.TryAdd(id, definition))
                    LogIgnored(type, $"{definitions[id].GetType().Name} already defines \"{id}\"");
            }
            else if (definition is not null && !hasCatalogue) LogIgnored(type, "it has no ID");
        }
        return definitions.Values;
    }

    /// <summary>
    /// Returns null and logs a warning if the object can't be created, so that one faulty class does not prevent the
    /// use of all others.
    /// </summary>
    private static T? Create<T>(Type type) where T : class
    {
        try
        {
            return (T)Activator.CreateInstance(type)!;
        }
        catch (MissingMethodException)
        {
            LogIgnored(type, "it has no public constructor without parameters");
        }
        catch (TargetInvocationException e)
        {
            LogIgnored(type, $"{e.InnerException!.GetType().Name}: {e.InnerException.Message}");
        }
        return null;
    }

    private static void LogIgnored(Type type, string reason) => Log.WarnOnce($"{type.FullName} is ignored: {reason}");
}
