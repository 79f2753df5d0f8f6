namespace Kestry.Inventory;

/// <summary>What is stored of an item that the child owns.</summary>
[Known]
public class ItemData
{
    public string? ID { get; set; }
    /// <summary>Tells apart items of one id that are not merely counted.</summary>
    public string? InstanceID { get; set; }
    /// <summary>Earned and not looked at yet.</summary>
    public bool IsNew { get; set; }
    public int Quantity { get; set; }
}
