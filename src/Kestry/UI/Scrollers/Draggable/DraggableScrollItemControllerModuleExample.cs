using Kestry.UI.Components;

namespace Kestry.UI.Scrollers.Draggable;

/// <summary>Shows how a tray is used: writes down what happens to it, into the scene or into the log.</summary>
public class DraggableScrollItemControllerModuleExample : ItemManager
{
    [Authored] public TextMesh? SelectedItemId;
    [Authored] public TextMesh? SelectedButtonId;

    private bool _isScrolling;

    protected override void OnItemTouchBegin(ItemContainer container)
    {
        _isScrolling = false;
        Say(SelectedItemId, "Tap Begin: " + container.ItemID, "****** DraggableScrollItemControllerModuleExample, OnItemTouchBegin: " + container.ItemID);
    }

    protected override void OnItemTouchTap(ItemContainer container) =>
        Say(SelectedItemId, "Tap End: " + container.ItemID, "****** DraggableScrollItemControllerModuleExample, OnItemTouchTap: " + container.ItemID);

    protected override void OnItemTouchDrop(ItemContainer container) =>
        Say(SelectedItemId, "Drop: " + container.ItemID, "****** DraggableScrollItemControllerModuleExample, OnItemTouchDrop: " + container.ItemID);

    protected override void OnScrollTouchMove(ScrollTouchController touch)
    {
        base.OnScrollTouchMove(touch);
        if (_isScrolling) return;
        _isScrolling = true;
        Say(SelectedItemId, "Tap Cancelled.", "****** DraggableScrollItemControllerModuleExample, OnScrollTouchMove.");
    }

    protected override void OnButtonDown(UIButton button)
    {
        base.OnButtonDown(button);
        Say(button, "Button Down: ", "OnButtonDown: ");
    }

    protected override void OnButtonUp(UIButton button)
    {
        base.OnButtonUp(button);
        Say(button, "Button Up: ", "OnButtonUp: ");
    }

    protected override void OnButtonFire(UIButton button) => Say(button, "Button Tap: ", "OnButtonTap: ");

    private void Say(UIButton button, string shown, string logged)
    {
        var who = $"{button.Name}({button.UIButtonID})";
        Say(SelectedButtonId, shown + who, $"****** ScrollItemControllerModuleExample, {logged}{who}");
    }

    private static void Say(TextMesh? mesh, string shown, string logged)
    {
        if (mesh != null) mesh.Value = shown;
        else Log.Info(logged);
    }
}
