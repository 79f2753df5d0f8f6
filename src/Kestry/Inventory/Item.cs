using Kestry.Serialization;
using Newtonsoft.Json;

namespace Kestry.Inventory;

/// <summary>An item that the player can own.</summary>
/// <remarks>Several units of the same item are usually a single object with a <see cref="Quantity"/>.</remarks>
[Known]
public interface IItem
{
    string? ID { get; set; }
    /// <summary>Distinguishes items with the same <see cref="ID"/>.</summary>
    /// <remarks>Null if these are stored as a single item with a quantity.</remarks>
    string? InstanceID { get; set; }
    /// <summary>True until the player has looked at the item.</summary>
    bool IsNew { get; set; }
    /// <summary>0 if all units were removed. The item stays in its collection in case it is added again.</summary>
    int Quantity { get; set; }

    /// <summary>Returns a copy that is not marked as new.</summary>
    IItem Clone();
    void Read(ISerializer serializer, Stream stream);
    void Write(ISerializer serializer, Stream stream);
}

/// <summary>The part of an item that is saved. Items with additional data use a derived class.</summary>
[Known]
public class ItemData
{
    public string? ID { get; set; }
    public string? InstanceID { get; set; }
    public bool IsNew { get; set; }
    public int Quantity { get; set; }
}

/// <summary>Base class for items whose properties are stored in a data object.</summary>
public class Item<TData> : IItem where TData : ItemData, new()
{
    [JsonProperty] private TData _data = new();

    protected TData Data => _data;

    public virtual string? ID { get => _data.ID; set => _data.ID = value; }
    public virtual string? InstanceID { get => _data.InstanceID; set => _data.InstanceID = value; }
    public virtual bool IsNew { get => _data.IsNew; set => _data.IsNew = value; }
    public virtual int Quantity { get => _data.Quantity; set => _data.Quantity = value; }

    public virtual IItem Clone()
    {
        var clone = (Item<TData>)Activator.CreateInstance(GetType())!;
        (clone.ID, clone.InstanceID, clone.Quantity) = (ID, InstanceID, Quantity);
        return clone;
    }

    public virtual void Read(ISerializer serializer, Stream stream)
    {
        ArgumentNullException.ThrowIfNull(serializer);
        ArgumentNullException.ThrowIfNull(stream);
        _data = serializer.ReadObject<TData>(stream) ?? throw new InvalidDataException("The item has no data.");
    }

    public virtual void Write(ISerializer serializer, Stream stream)
    {
        ArgumentNullException.ThrowIfNull(serializer);
        ArgumentNullException.ThrowIfNull(stream);
        serializer.WriteObject(stream, _data);
    }
}
