namespace Kestry.Inventory;

/// <summary>What an item is, whoever owns one.</summary>
public interface IItemDefinition
{
    string? Description { get; }
    string? ID { get; }
    /// <summary>Each unit is an item by itself.</summary>
    bool IsInstanced { get; }
    string? Name { get; }

    IItem? Create();
    /// <summary>What can be tuned, by name.</summary>
    void SetParameters(IDictionary? parameters);
    void AppendCustomData<T>(T data) where T : class, ICustomItemData;
    void DetachCustomData<T>() where T : class, ICustomItemData;
    T? GetCustomData<T>() where T : class, ICustomItemData;
}

/// <summary>Defines items that only the document "ItemDefinitions" names. An app may have one.</summary>
[Known]
public interface IItemCatalogue
{
    /// <summary>Null for what this program does not have.</summary>
    IItemDefinition? Define(string id);
}

/// <summary>Marks what others may hang onto a definition.</summary>
public interface ICustomItemData;

/// <summary>One of each is made at the start, by a constructor without parameters.</summary>
/// <typeparam name="T">What its items are made of.</typeparam>
[Known]
public abstract class ItemDefinition<T> : IItemDefinition where T : IItem, new()
{
    private readonly Dictionary<Type, object> _customData = [];

    public abstract string? ID { get; set; }
    public string? Name { get; protected set; }
    public string? Description { get; protected set; }
    public bool IsInstanced { get; protected set; }

    public virtual IItem? Create() => new T { ID = ID, Quantity = 1, InstanceID = IsInstanced ? Guid.NewGuid().ToString() : null };

    public virtual void SetParameters(IDictionary? parameters) { }

    public virtual void AppendCustomData<TData>(TData data) where TData : class, ICustomItemData => _customData[typeof(TData)] = data;
    public virtual void DetachCustomData<TData>() where TData : class, ICustomItemData => _customData.Remove(typeof(TData));
    public virtual TData? GetCustomData<TData>() where TData : class, ICustomItemData => (TData?)_customData.GetValueOrDefault(typeof(TData));
}

internal static class ItemDefinitions
{
    /// <summary>For an id that a document names, and that nobody defines.</summary>
    /// <param name="where">In which document, or what in it.</param>
    public static void WarnAboutMissing(this IEnumerable<IItemDefinition> known, string id, string where) =>
        Log.WarnOnce($"{where}: nobody defines an item \"{id}\"{Spelling.Hint(id, known.Select(static definition => definition.ID!))}");
}
