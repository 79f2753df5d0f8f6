namespace Kestry.UI.Scrollers.Draggable;

/// <summary>An item of a tray.</summary>
/// <remarks>The player can drag it out of the tray, unless <see cref="IsDraggable"/> is false.</remarks>
public class DraggableScrollDataItem : ScrollDataItem
{
    [Authored] public bool IsDraggable { get; set; } = true;
}
