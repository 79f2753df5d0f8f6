namespace Kestry.Inventory;

/// <summary>Defines the properties that all items with the same ID share, and creates items with this ID.</summary>
public interface IItemDefinition
{
    string? Description { get; }
    string? ID { get; }
    /// <summary>
    /// True if the inventory stores each piece separately, with its own <see cref="IItem.InstanceID"/>, instead of only
    /// counting the pieces.
    /// </summary>
    bool IsInstanced { get; }
    string? Name { get; }

    IItem? Create();
    /// <summary>Applies the item's parameters from remote configuration.</summary>
    /// <remarks>The keys are the names of the parameters.</remarks>
    void SetParameters(IDictionary? parameters);
    void AppendCustomData<T>(T data) where T : class, ICustomItemData;
    void DetachCustomData<T>() where T : class, ICustomItemData;
    T? GetCustomData<T>() where T : class, ICustomItemData;
}

/// <summary>
/// Defines items that have no C# class of their own, and are only listed in the configuration "ItemDefinitions". An app
/// can have one catalogue.
/// </summary>
[Known]
public interface IItemCatalogue
{
    /// <summary>Returns null if this version of the app does not have the item.</summary>
    IItemDefinition? Define(string id);
}

/// <summary>Marker interface for additional data that a feature can attach to an item definition.</summary>
public interface ICustomItemData;

/// <summary>Base class for item definitions.</summary>
/// <remarks>Each derived class that has a constructor without parameters is created once at startup.</remarks>
/// <typeparam name="T">The class of the items that <see cref="Create"/> returns.</typeparam>
[Known]
public abstract class ItemDefinition<T> : IItemDefinition where T : IItem, new()
{
    private readonly Dictionary<Type, object> _customData = [];

    public abstract string? ID { get; set; }
    public string? Name { get; protected set; }
    public string? Description { get; protected set; }
    public bool IsInstanced { get; protected set; }

    public virtual IItem? Create() =>
        new T { ID = ID, Quantity = 1, InstanceID = IsInstanced ? Guid.NewGuid().ToString() : null };

    public virtual void SetParameters(IDictionary? parameters) { }

    public virtual void AppendCustomData<TData>(TData data) where TData : class, ICustomItemData =>
        _customData[typeof(TData)] = data;
    public virtual void DetachCustomData<TData>() where TData : class, ICustomItemData =>
        _customData.Remove(typeof(TData));
    public virtual TData? GetCustomData<TData>() where TData : class, ICustomItemData =>
        (TData?)_customData.GetValueOrDefault(typeof(TData));
}

internal static class ItemDefinitions
{
    /// <summary>Warns that a configuration contains the ID of an item that is not defined.</summary>
    /// <param name="where">
    /// Tells developers where the ID was found, for example the name of the configuration. The log message begins with
    /// this text.
    /// </param>
    public static void WarnAboutMissing(this IEnumerable<IItemDefinition> known, string id, string where) =>
        Log.WarnOnce($"{where}: item \"{id}\" is not defined{Spelling.Hint(id, known.Select(static definition => definition.ID!))}");
}
