using Kestry.TouchInput;
using Kestry.UI.Components;
using Kestry.UI.Components.Text;

namespace Kestry.UI.Scrollers.Draggable;

/// <summary>An example of how to use a tray.</summary>
/// <remarks>
/// Extends another example by a separate camera for the trays, a table on which items can be dropped, and rolling
/// credits.
/// </remarks>
public sealed class TrayExample : DraggableScrollItemControllerModuleExample
{
    private const float BoxMargins = 120;                    // sum of the margins on both sides of the text
    [Authored] private Camera? _camera = null;
    /// <summary>The tray whose items can be dropped on the table.</summary>
    [Authored] private BaseItemController? _tray = null;
    [Authored] private Transform? _table = null;
    [Authored] private Credits? _roll = null;
    /// <summary>A box around the text that shows the name of the last touched item.</summary>
    [Authored] private ScalableBox? _box = null;

    private string? _boxedText;

    protected override void OnWake()
    {
        // Register the camera before the touchable objects register themselves in OnStart.
        if (_camera != null) TouchManager.Instance.AddCamera(_camera);
    }

    protected override void OnStart()
    {
        if (_tray != null) _tray.RegisterObserver(this);
        if (_roll != null) _roll.StartCredits(null);
    }

    protected override void LateUpdate()
    {
        if (_box == null || SelectedItemId == null || SelectedItemId.Value == _boxedText) return;
        _boxedText = SelectedItemId.Value;
        _box.UpdateBoxSize(SelectedItemId.WorldBounds.Size.X + BoxMargins);
    }

    protected override void OnItemTouchDrop(ItemContainer container)
    {
        base.OnItemTouchDrop(container);
        var piece = Objects.New(container.ItemID, _table);
        piece.Transform.Position = container.Transform.Position;
        piece.Add<DroppedItem>().LoadDropItem(container.ItemID);
    }
}
