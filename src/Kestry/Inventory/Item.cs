using Kestry.Serialization;
using Newtonsoft.Json;

namespace Kestry.Inventory;

/// <summary>What somebody can own.</summary>
[Known]
public interface IItem
{
    string? ID { get; set; }
    /// <summary>Tells apart items of one id that are not merely counted.</summary>
    string? InstanceID { get; set; }
    /// <summary>Earned and not looked at yet.</summary>
    bool IsNew { get; set; }
    /// <summary>0 for what was taken out of its collection and may come back.</summary>
    int Quantity { get; set; }

    /// <summary>It is not new.</summary>
    IItem Clone();
    void Read(ISerializer serializer, Stream stream);
    void Write(ISerializer serializer, Stream stream);
}

/// <summary>What is stored of an item.</summary>
[Known]
public class ItemData
{
    public string? ID { get; set; }
    public string? InstanceID { get; set; }
    public bool IsNew { get; set; }
    public int Quantity { get; set; }
}

/// <summary>An item that is as its record says.</summary>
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
        _data = serializer.ReadObject<TData>(stream) ?? throw new InvalidDataException("an item without a record");
    }

    public virtual void Write(ISerializer serializer, Stream stream)
    {
        ArgumentNullException.ThrowIfNull(serializer);
        ArgumentNullException.ThrowIfNull(stream);
        serializer.WriteObject(stream, _data);
    }
}
