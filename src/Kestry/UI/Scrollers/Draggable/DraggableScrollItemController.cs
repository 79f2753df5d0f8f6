namespace Kestry.UI.Scrollers.Draggable;

/// <summary>A tray: a list whose items can be dragged out of it.</summary>
public class DraggableScrollItemController : ScrollItemController
{
    /// <summary>
    /// How far a touch has to move at right angles to the tray before it drags an item out, in world units: x for
    /// vertical trays, y for horizontal ones.
    /// </summary>
    [Authored] public Vector2 ItemDragDeltaTolerance { get; set; } = new(30);
    /// <summary>If null, items cannot be dragged out of the tray.</summary>
    [Authored] public DraggableItemContainerManager? ItemContainersManager { get; set; }
    [Authored] public bool ItemContainerIsDraggable { get; set; } = true;
    /// <inheritdoc cref="DraggableItemContainer.AutoDestroy"/>
    [Authored] public bool AutoDestroyDraggableItemContainer { get; set; } = true;
    /// <inheritdoc cref="DraggableItemContainer.HandleTouchesOutOfBounds"/>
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
        var parent = ItemContainersManager == null ? Transform : ItemContainersManager.Transform;
        var container = Objects.New(name, parent).Add<DraggableItemContainer>();
        container.DragDeltaTolerance = ItemDragDeltaTolerance;
        container.ItemContainersManager = ItemContainersManager;
        container.AutoDestroy = AutoDestroyDraggableItemContainer;
        container.HandleTouchesOutOfBounds = HandleTouchesOutOfBounds;
        Adopt(container);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        ItemContainersManager = null;
    }
}
