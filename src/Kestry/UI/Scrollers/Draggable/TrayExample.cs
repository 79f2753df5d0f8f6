using Kestry.TouchInput;
using Kestry.UI.Components;
using Kestry.UI.Components.Text;

namespace Kestry.UI.Scrollers.Draggable;

/// <summary>Shows, too, how trays stand before a camera of their own, how what is pulled out is put onto a table, and how a roll of names begins.</summary>
public sealed class TrayExample : DraggableScrollItemControllerModuleExample
{
    [Authored] private Camera? _camera = null;
    /// <summary>It can be emptied onto the table.</summary>
    [Authored] private BaseItemController? _tray = null;
    [Authored] private Transform? _table = null;
    [Authored] private Credits? _roll = null;
    /// <summary>Around what was touched last.</summary>
    [Authored] private ScalableBox? _box = null;

    private const float EndsOfBox = 120;                     // with some air beside the words
    private string? _boxed;

    protected override void OnWake()
    {
        if (_camera != null) TouchManager.Instance.AddCamera(_camera);                 // it must be there before anything wants to be touched
    }

    protected override void OnStart()
    {
        if (_tray != null) _tray.RegisterObserver(this);
        if (_roll != null) _roll.StartCredits(null);
    }

    protected override void LateUpdate()
    {
        if (_box == null || SelectedItemId == null || SelectedItemId.Value == _boxed) return;
        _boxed = SelectedItemId.Value;
        _box.UpdateBoxSize(SelectedItemId.WorldBounds.Size.X + EndsOfBox);
    }

    protected override void OnItemTouchDrop(ItemContainer container)
    {
        base.OnItemTouchDrop(container);
        var piece = Objects.New(container.ItemID, _table);
        piece.Transform.Position = container.Transform.Position;
        piece.Add<DroppedItem>().LoadDropItem(container.ItemID);
    }
}
