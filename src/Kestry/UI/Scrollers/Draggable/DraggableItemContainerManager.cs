namespace Kestry.UI.Scrollers.Draggable;

/// <summary>Manages the containers that were dragged out of a tray.</summary>
/// <remarks>For each of them, creates a copy that stays in the tray.</remarks>
public class DraggableItemContainerManager : Component
{
    /// <summary>Distance from a container that is dragged out of a tray to the copy that stays in the tray.</summary>
    /// <remarks>The dragged container is drawn in front.</remarks>
    public const float DraggableItemContainerZoffset = 0.01f;

    public List<SceneObject> CurrentDraggableItemContainers { get; } = [];
    public ScrollItemController? ScrollController { get; set; }

    /// <summary>Raised with the copy that stays in the tray.</summary>
    public event Action<SceneObject>? ItemCloned;

    public bool IsManaged(SceneObject? container) =>
        container != null && CurrentDraggableItemContainers.Contains(container);

    public virtual SceneObject? Clone(SceneObject? objToClone)
    {
        if (objToClone == null) return null;
        var source = objToClone.Need<ItemContainer>();
        var copy = Objects.Copy(objToClone, Transform);
        var container = copy.Need<ItemContainer>();
        copy.Name = objToClone.Name;
        copy.Transform.LocalPosition = objToClone.Transform.LocalPosition;
        copy.Transform.LocalScale = objToClone.Transform.LocalScale;
        if (source.ScrollDataItem.OrNull() is { } item)
        {
            SwapDisplayedObjects(source, container);
            container.ScrollDataItem = item;
            container.ItemID = source.ItemID;
            container.DetectButtons = source.DetectButtons;
            container.SfxTouchBegin = source.SfxTouchBegin;
            container.SfxTouchEnded = source.SfxTouchEnded;
            container.SfxTap = source.SfxTap;
            container.ScrollController = source.ScrollController;
            if (ScrollController is DraggableScrollItemController tray)
                container.HandleMultipleTouch = tray.HandleMultipleTouches;
            if (source is DraggableItemContainer dragged && container is DraggableItemContainer replacement)
                replacement.ItemContainersManager = dragged.ItemContainersManager;
        }
        objToClone.Transform.LocalPosition -= new Vector3(0, 0, DraggableItemContainerZoffset);
        OnClone(source, container);
        if (ScrollController != null) ScrollController.UpdateItemContainersList(ref copy, ref objToClone);
        if (!CurrentDraggableItemContainers.Contains(objToClone)) CurrentDraggableItemContainers.Add(objToClone);
        OnItemCloned(copy);
        return copy;
    }

    /// <summary>
    /// Exchanges the objects in the two containers, so that the item's original object stays in the tray, and the
    /// player drags a copy of it.
    /// </summary>
    /// <remarks>
    /// The dragged container can be destroyed after the drag, together with the object in it. The original object must
    /// not be lost.
    /// </remarks>
    private static void SwapDisplayedObjects(ItemContainer source, ItemContainer copy)
    {
        if (source.Item.OrNull() is not { } own || own.Transform.Parent != source.Transform) return;
        var copied = copy.Transform.Child(own.Transform.SiblingIndex).Object;
        own.Transform.SetParent(copy.Transform, keepWorld: false);
        copied.Transform.SetParent(source.Transform, keepWorld: false);
        (source.Item, copy.Item) = (copied, own);
        source.StopFollowingButtons();
    }

    protected virtual void OnClone(ItemContainer oldItemContainer, ItemContainer newItemContainer) { }
    protected virtual void OnItemCloned(SceneObject item) => Guard.Raise(ItemCloned, item);

    /// <param name="container">Null to destroy all containers that were dragged out.</param>
    public void DestroyDraggableItemContainer(SceneObject? container)
    {
        if (container == null)
        {
            foreach (var held in CurrentDraggableItemContainers) Objects.Destroy(held);
            CurrentDraggableItemContainers.Clear();
        }
        else if (CurrentDraggableItemContainers.Remove(container)) Objects.Destroy(container);
    }

    protected override void OnDestroyed()
    {
        DestroyDraggableItemContainer(null);
        ScrollController = null;
    }
}
