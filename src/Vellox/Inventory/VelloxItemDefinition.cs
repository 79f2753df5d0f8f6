using Kestry.Extensions;
using Kestry.Inventory;

namespace Kestry.Vellox.Rewards.Items;

/// <summary>What a thing of this game is. Where it belongs and when it is earned comes with the document "ItemDefinitions".</summary>
public class VelloxItemDefinition<T> : ItemDefinition<T> where T : IItem, new()
{
    /// <param name="guid">Saves name the item's asset by it: it stays, wherever the file goes.</param>
    /// <param name="textKey">Where its texts go by another name than it does.</param>
    public VelloxItemDefinition(string id, string? guid = null, string? textKey = null)
    {
        Description = $"Item_{textKey ?? id}_Description";
        ID = id;
        Name = $"Item_{textKey ?? id}_Name";
        Guid = guid;
    }

    public override string? ID { get; set; }
    public string? CollectionID { get; set; }
    /// <summary>The lowest come first; 0 is there from the start.</summary>
    public int UnlockOrder { get; set; }
    /// <summary>Its picture in a tray.</summary>
    public string? IconGuid { get; set; }
    /// <summary>What is seen when a gift with it opens.</summary>
    public string? PreviewMeshGuid { get; set; }
    /// <summary>The template of a thing, the texture of a paint.</summary>
    public string? Guid { get; set; }

    public override IItem? Create()
    {
        if (base.Create() is not OrderedItem item) return null;
        (item.CollectionID, item.UnlockOrder, item.IconGuid, item.PreviewMeshGuid) = (CollectionID, UnlockOrder, IconGuid, PreviewMeshGuid);
        return item;
    }

    public override void SetParameters(IDictionary? parameters)
    {
        base.SetParameters(parameters);
        if (parameters is null) return;
        CollectionID = parameters.GetValue(nameof(CollectionID), CollectionID);
        IconGuid = parameters.GetValue(nameof(IconGuid), IconGuid);
        PreviewMeshGuid = parameters.GetValue(nameof(PreviewMeshGuid), PreviewMeshGuid);
        int order = parameters.GetValue(nameof(UnlockOrder), UnlockOrder);
        if (order >= 0) UnlockOrder = order;
        else Log.WarnOnce($"\"{ID}\" has the order {order}, which is passed over");
    }
}

/// <summary>Something that is put into the room and does something there.</summary>
public abstract class VelloxItemDefinitionProp<T>(string id, string guid) : VelloxItemDefinition<T>(id, guid) where T : IItem, new();
