using Kestry.Core;
using Kestry.Inventory;
using Kestry.TouchInput;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Rewards.Items;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Props;

// What is stored of it, and its way into its tray and out of it.
public partial class EditModeProp
{
    /// <summary>Friends are never taken out of their tray, and nobody becomes two.</summary>
    private const string FriendsCollection = "Character";

    // ---- What is stored ----

    /// <summary>The proxy always stands where the thing does.</summary>
    private void ApplyLocalToProxy()
    {
        if (Proxy != null) Proxy.UpdateProxyPosition();
    }

    /// <summary>With what stands and sits on it. What is on its way out is not written any more.</summary>
    public void SaveData()
    {
        if (_isLeaving || Proxy == null) return;
        Proxy.SaveData();
        foreach (var surface in StackingSurfaces)
            foreach (var rider in surface.ParentedProps) rider.SaveData();
        foreach (var sitter in CharacterPropFurniture?.GetCharacterProps() ?? []) sitter.SaveData();
    }

    /// <summary>While it is held: whoever stands and sits on it, and itself.</summary>
    public IEnumerable<EditModeProp> WithAllOnIt() =>
        StackingSurfaces.SelectMany(static surface => surface.ParentedProps).Concat(CharacterPropFurniture?.GetCharacterProps() ?? []).SelectMany(static rider => rider.WithAllOnIt()).Append(this);

    // ---- Back into its tray ----

    public void OnDroppedInZone(IDropZone dropZone)
    {
        if (IsHeld) ReturnToInventory();
    }

    /// <summary>With all that stands and sits on it. What belongs into no tray stays.</summary>
    public void ReturnToInventory()
    {
        if (_isLeaving || CoreServices.Get<IDollhousePropService>() is not { } room || !AddToInventory()) return;
        _isLeaving = true;
        foreach (var surface in StackingSurfaces)
            foreach (var rider in surface.ParentedProps) rider.ReturnToInventory();
        foreach (var sitter in CharacterPropFurniture?.TakeAll() ?? []) sitter.ReturnToInventory();
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemReleased(Transform, useItemTransform: false);
        if (Proxy is { } proxy) room.RemoveProxy(proxy);
        else Objects.Destroy(Object);
    }

    /// <summary>One of its kind more lies in its tray. The thing itself stays as it is.</summary>
    public bool AddToInventory()
    {
        if (GetItemCollection() is not { } collection) return false;
        if (collection.ID == FriendsCollection) return true;
        if ((collection.Get(Id) ?? CoreServices.Get<IInventoryService>()!.CreateItem(Id, 1)) is not { } item) return false;
        collection.Add(item);
        Keep(collection);
        return true;
    }

    /// <summary>The other way round.</summary>
    public bool RemoveFromInventory()
    {
        if (GetItemCollection() is not { } collection) return false;
        if (collection.ID == FriendsCollection || collection.Get(Id) is not { } item) return true;
        collection.Remove(item);
        Keep(collection);
        return true;
    }

    private static void Keep(ItemCollection collection)
    {
        if (CoreServices.Get<IDollhousePropService>() is { CanSaveData: true }) ItemCollection.Save(collection);
    }

    /// <summary>To which tray an item belongs.</summary>
    public static string? FindCollectionID(string id) => (CoreServices.Get<IInventoryService>()?.GetDefinition(id) as VelloxItemDefinition<OrderedItem>)?.CollectionID;

    public ItemCollection? GetItemCollection()
    {
        if (CoreServices.Get<IInventoryService>() is not { } inventory) return null;
        if (FindCollectionID(Id) is { Length: > 0 } collectionId) return inventory.GetCollection(collectionId);
        Log.Warning($"No collectionID found for object ID {Id}");
        return null;
    }

    // ---- A finger that took it out of a tray ----

    /// <summary>It lies under the finger already.</summary>
    public void SimulateOnTouchBegan(TouchEvent touch)
    {
        PutDown();
        _isFromTray = true;                                  // it is meant, whoever stands there
        if (DraggableComponent.FingerBegin(touch) && IsTouched) BeginDrag();
        _isFromTray = IsHeld;
    }

    public void SimulateOnTouchMoved(TouchEvent touch)
    {
        if (_isFromTray) DraggableComponent.FingerMove(touch);
    }

    public void SimulateOnTouchEnded(TouchEvent touch)
    {
        if (_isFromTray) DraggableComponent.FingerEnd(touch);
    }
}
