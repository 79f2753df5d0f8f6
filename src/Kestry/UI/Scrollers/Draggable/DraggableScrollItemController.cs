namespace Kestry.UI.Scrollers.Draggable;

/// <summary>A tray: a list whose items can be pulled out of it with a finger.</summary>
public class DraggableScrollItemController : ScrollItemController
{
    /// <summary>How far across the tray a finger pulls before the item comes out: x for a tray that stands, y for one that lies.</summary>
    [Authored] public Vector2 ItemDragDeltaTolerance { get; set; } = new(30);
    /// <summary>Without one nothing can be pulled out.</summary>
    [Authored] public DraggableItemContainerManager? ItemContainersManager { get; set; }
    [Authored] public bool ItemContainerIsDraggable { get; set; } = true;
    [Authored] public bool AutoDestroyDraggableItemContainer { get; set; } = true;
    [Authored] public bool HandleTouchesOutOfBounds { get; set; } = true;

    public bool HandleMultipleTouches => HandleMultipleTouch;

    public override void Initialize(bool force)
    {
        if ((force || !IsInitialized) && ItemContainersManager != null) ItemContainersManager.ScrollController = this;
        base.Initialize(force);
    }

    protected override void CreateItemContainer(string name)
    {
        if (!ItemContainerIsDraggable)
        {
            base.CreateItemContainer(name);
            return;
        }
        var container = Objects.New(name, ItemContainersManager == null ? Transform : ItemContainersManager.Transform).Add<DraggableItemContainer>();
        (container.DragDeltaTolerance, container.ItemContainersManager) = (ItemDragDeltaTolerance, ItemContainersManager);
        (container.AutoDestroy, container.HandleTouchesOutOfBounds) = (AutoDestroyDraggableItemContainer, HandleTouchesOutOfBounds);
        Adopt(container);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        ItemContainersManager = null;
    }
}
