using Kestry.Core;
using Kestry.Inventory;
using Kestry.TouchInput;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Dollhouse.UI;
using Kestry.Vellox.Rewards.Items;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Props;

// This file contains the methods that save the prop, and those that move it out of its tray and back.
public partial class EditModeProp
{
    /// <summary>ID of the collection of characters.</summary>
    /// <remarks>
    /// Unlike furniture, a character stays in its tray while it is in the room. So it must not be added to the tray
    /// again when it leaves the room.
    /// </remarks>
    private const string CharacterCollection = "Character";

    // ---- Saving ----

    /// <summary>Moves the proxy to the position of the prop.</summary>
    /// <remarks>After that, the local position of the prop is zero again.</remarks>
    private void ApplyLocalToProxy()
    {
        if (Proxy != null) Proxy.UpdateProxyPosition();
    }

    /// <summary>Saves the prop, and all props that stand or sit on it.</summary>
    /// <remarks>Does nothing once the prop is returning to its tray.</remarks>
    public void SaveData()
    {
        if (_isReturningToTray || Proxy == null) return;
        Proxy.SaveData();
        foreach (var surface in StackingSurfaces)
            foreach (var prop in surface.ParentedProps) prop.SaveData();
        foreach (var character in CharacterPropFurniture?.GetCharacterProps() ?? []) character.SaveData();
    }

    /// <summary>Returns all props that stand or sit on this one, followed by the prop itself.</summary>
    /// <remarks>Call it only while the prop is held.</remarks>
    public IEnumerable<EditModeProp> GetStack() =>
        StackingSurfaces.SelectMany(static surface => surface.ParentedProps)
            .Concat(CharacterPropFurniture?.GetCharacterProps() ?? [])
            .SelectMany(static prop => prop.GetStack())
            .Append(this);

    /// <summary>Moves the prop to a free position near the middle of the screen, where the player sees it.</summary>
    public void PlaceInMiddle()
    {
        if (Camera.Main is not { } camera) return;
        IsAutoPlaced = true;
        var middle = EditModePropDragHandler.FindFloor(camera, camera.PixelRect.Center);
        if (FindValidPlacementInRadius(middle, MaxPlacementCheckRadius)) ApplyLocalToProxy();
        IsAutoPlaced = false;
        SaveData();
    }

    // ---- Returning to the tray ----

    public void OnDroppedInZone(IDropZone dropZone)
    {
        if (IsHeld) ReturnToInventory();
    }

    /// <summary>Returns the prop to its tray, with everything that stands or sits on it.</summary>
    /// <remarks>Props that belong to no tray stay in the room.</remarks>
    public void ReturnToInventory()
    {
        if (_isReturningToTray || CoreServices.Get<IDollhousePropService>() is not { } room || !AddToInventory())
            return;
        _isReturningToTray = true;
        foreach (var surface in StackingSurfaces)
            foreach (var prop in surface.ParentedProps) prop.ReturnToInventory();
        foreach (var character in CharacterPropFurniture?.RemoveAll() ?? []) character.ReturnToInventory();
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemReleased(Transform, useItemTransform: false);
        if (Proxy is { } proxy) room.RemoveProxy(proxy);
        else Objects.Destroy(Object);
    }

    /// <summary>
    /// Adds one to the quantity of this prop's item in its tray. Does not change the prop itself. Returns false if the
    /// item belongs to no tray.
    /// </summary>
    public bool AddToInventory()
    {
        if (GetItemCollection() is not { } collection) return false;
        if (collection.ID == CharacterCollection) return true;
        if ((collection.Get(Id) ?? CoreServices.Get<IInventoryService>()!.CreateItem(Id, 1)) is not { } item)
            return false;
        collection.Add(item);
        SaveCollection(collection);
        return true;
    }

    /// <summary>
    /// Subtracts one from the quantity of this prop's item in its tray. Does not change the prop itself. Returns false
    /// if the item belongs to no tray.
    /// </summary>
    public bool RemoveFromInventory()
    {
        if (GetItemCollection() is not { } collection) return false;
        if (collection.ID == CharacterCollection || collection.Get(Id) is not { } item) return true;
        collection.Remove(item);
        SaveCollection(collection);
        return true;
    }

    private static void SaveCollection(ItemCollection collection)
    {
        if (CoreServices.Get<IDollhousePropService>() is { CanSaveData: true }) ItemCollection.Save(collection);
    }

    /// <summary>Returns the ID of the collection that an item belongs to.</summary>
    /// <remarks>The tray of the item shows this collection.</remarks>
    public static string? FindCollectionID(string id) =>
        (CoreServices.Get<IInventoryService>()?.GetDefinition(id) as VelloxItemDefinition<OrderedItem>)?.CollectionID;

    public ItemCollection? GetItemCollection()
    {
        if (CoreServices.Get<IInventoryService>() is not { } inventory) return null;
        if (FindCollectionID(Id) is { Length: > 0 } collectionId) return inventory.GetCollection(collectionId);
        Log.Warning($"No collectionID found for object ID {Id}");
        return null;
    }

    // ---- Touches that drag the prop out of a tray ----

    /// <summary>Starts the drag of a prop that comes from a tray.</summary>
    /// <remarks>The prop has to be under the finger already.</remarks>
    public void SimulateOnTouchBegan(TouchEvent touch)
    {
        PutDown();
        // Makes OnTouchBegan accept the touch, even if another prop is under the finger.
        _isFromTray = true;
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
