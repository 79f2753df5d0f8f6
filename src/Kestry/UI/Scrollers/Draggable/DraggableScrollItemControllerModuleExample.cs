using Kestry.UI.Components;

namespace Kestry.UI.Scrollers.Draggable;

/// <summary>
/// Example of how to use a list whose items can be dragged out. Writes its events to text objects in the scene or, if
/// there are none, to the log.
/// </summary>
public class DraggableScrollItemControllerModuleExample : ItemManager
{
    [Authored] public TextMesh? SelectedItemId;
    [Authored] public TextMesh? SelectedButtonId;

    private bool _isScrolling;

    protected override void OnItemTouchBegin(ItemContainer container)
    {
        _isScrolling = false;
        Report(SelectedItemId, "Tap Begin: " + container.ItemID, "****** DraggableScrollItemControllerModuleExample, OnItemTouchBegin: " + container.ItemID);
    }

    protected override void OnItemTouchTap(ItemContainer container) =>
        Report(SelectedItemId, "Tap End: " + container.ItemID, "****** DraggableScrollItemControllerModuleExample, OnItemTouchTap: " + container.ItemID);

    protected override void OnItemTouchDrop(ItemContainer container) =>
        Report(SelectedItemId, "Drop: " + container.ItemID, "****** DraggableScrollItemControllerModuleExample, OnItemTouchDrop: " + container.ItemID);

    protected override void OnScrollTouchMove(ScrollTouchController touch)
    {
        base.OnScrollTouchMove(touch);
        if (_isScrolling) return;
        _isScrolling = true;
        Report(SelectedItemId, "Tap Cancelled.", "****** DraggableScrollItemControllerModuleExample, OnScrollTouchMove.");
    }

    protected override void OnButtonDown(UIButton button)
    {
        base.OnButtonDown(button);
        Report(button, "Button Down: ", "OnButtonDown: ");
    }

    protected override void OnButtonUp(UIButton button)
    {
        base.OnButtonUp(button);
        Report(button, "Button Up: ", "OnButtonUp: ");
    }

    protected override void OnButtonFire(UIButton button) => Report(button, "Button Tap: ", "OnButtonTap: ");

    private void Report(UIButton button, string shown, string logged)
    {
        var description = $"{button.Name}({button.UIButtonID})";
        Report(SelectedButtonId, shown + description, $"****** ScrollItemControllerModuleExample, {logged}{description}");
    }

    private static void Report(TextMesh? mesh, string shown, string logged)
    {
        if (mesh != null) mesh.Value = shown;
        else Log.Info(logged);
    }
}
