using Kestry.Extensions;
using Kestry.Inventory;

namespace Kestry.Vellox.Rewards.Items;

/// <summary>
/// Defines an item of this game. Its collection and unlock order are read from the configuration "ItemDefinitions".
/// </summary>
/// <remarks>New items need no class of their own, unlike the first ones in the folder "Catalogue".</remarks>
public class VelloxItemDefinition<T> : ItemDefinition<T> where T : IItem, new()
{
    /// <param name="guid">
    /// The GUID of the item's asset. Saved games refer to the asset by this GUID, so it must not change when the file
    /// is moved.
    /// </param>
    /// <param name="textKey">
    /// Used instead of the ID in the text keys for the name and the description of the item. Null to use the ID.
    /// </param>
    public VelloxItemDefinition(string id, string? guid = null, string? textKey = null)
    {
        Description = $"Item_{textKey ?? id}_Description";
        ID = id;
        Name = $"Item_{textKey ?? id}_Name";
        Guid = guid;
    }

    public override string? ID { get; set; }
    public string? CollectionID { get; set; }
    /// <summary>Items with lower numbers are earned first.</summary>
    /// <remarks>Items with the number 0 belong to the player from the start.</remarks>
    public int UnlockOrder { get; set; }
    /// <summary>The image of the item in a tray.</summary>
    public string? IconGuid { get; set; }
    /// <summary>The model that is shown when a gift with the item is opened.</summary>
    public string? PreviewMeshGuid { get; set; }
    /// <summary>
    /// GUID of the asset that the item stands for: the template of a prop, or the texture that shows a colour or a
    /// pattern.
    /// </summary>
    public string? Guid { get; set; }

    public override IItem? Create()
    {
        if (base.Create() is not OrderedItem item) return null;
        item.CollectionID = CollectionID;
        item.UnlockOrder = UnlockOrder;
        item.IconGuid = IconGuid;
        item.PreviewMeshGuid = PreviewMeshGuid;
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
        else Log.WarnOnce($"Item \"{ID}\": UnlockOrder must not be negative, so {order} is ignored");
    }
}

/// <summary>Base class for most items that the player can put into the room.</summary>
/// <remarks>
/// It adds nothing. Items that derive directly from <see cref="VelloxItemDefinition{T}"/> can be put into the room,
/// too.
/// </remarks>
public abstract class VelloxItemDefinitionProp<T>(string id, string guid)
    : VelloxItemDefinition<T>(id, guid) where T : IItem, new();
