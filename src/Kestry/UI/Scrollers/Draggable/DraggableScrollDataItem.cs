namespace Kestry.UI.Scrollers.Draggable;

/// <summary>An item that can be dragged out of its tray.</summary>
public class DraggableScrollDataItem : ScrollDataItem
{
    [Authored] public bool IsDraggable { get; set; } = true;
}
