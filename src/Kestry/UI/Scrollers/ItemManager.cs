using Kestry.Patterns.Observer;
using Kestry.TouchInput;
using Kestry.UI.Components;

namespace Kestry.UI.Scrollers;

/// <summary>Observes a list, and calls a separate method for each of its events.</summary>
/// <remarks>Override these methods to use the list.</remarks>
public class ItemManager : SubjectObserver
{
    [Authored] public ScrollData? ScrollData;

    private UIButton? _pressedButton;
    private ItemContainerTouchSubStates _lastItemSubState;

    public override void OnNotify(ISubject subject, object? args)
    {
        if (subject is not BaseItemController controller) return;
        switch (args)
        {
            case ScrollTouchController touch: Handle(touch); break;
            case ItemContainer container: Handle(container); break;
            case UIButton button: Handle(button); break;
            case ScrollItemNotifyState.ItemSelected: OnScrollSelectItem(controller.GetSelectedComponent()); break;
            case ScrollItemNotifyState.ItemSnapped: OnItemSnap(controller.GetSelectedComponent()); break;
            case ScrollItemNotifyState.ScrollStarted: OnScrollStarted(controller.GetSelectedComponent()); break;
            case ScrollItemNotifyState.ScrollFinished: OnScrollFinished(); break;
        }
    }

    private void Handle(ScrollTouchController touch)
    {
        switch (touch.TouchState, touch.TouchSubState)
        {
            case (ScrollTouchStates.TouchStart, _):
                _lastItemSubState = ItemContainerTouchSubStates.TouchFail;
                OnScrollTouchBegin(touch);
                break;
            case (ScrollTouchStates.TouchMove, ScrollTouchSubStates.TouchScroll):
                OnScrollTouchMove(touch);
                break;
            case (ScrollTouchStates.TouchEnd, ScrollTouchSubStates.TouchScroll):
                OnScrollTouchEnd(touch);
                break;
            case (ScrollTouchStates.TouchEnd, _) when _lastItemSubState == ItemContainerTouchSubStates.TouchFail:
                OnScrollTouchCancel(touch);
                break;
        }
    }

    private void Handle(ItemContainer container)
    {
        _lastItemSubState = container.TouchSubState;
        switch (container.TouchState, container.TouchSubState)
        {
            case (ItemContainerTouchStates.TouchStart, _):
                OnItemTouchBegin(container);
                break;
            case (ItemContainerTouchStates.TouchMove, ItemContainerTouchSubStates.TouchDrag):
                OnItemTouchDrag(container);
                break;
            case (ItemContainerTouchStates.TouchEnd, ItemContainerTouchSubStates.TouchTap):
                OnItemTouchTap(container);
                break;
            case (ItemContainerTouchStates.TouchEnd, ItemContainerTouchSubStates.TouchDrag):
                OnItemTouchDrop(container);
                break;
            case (ItemContainerTouchStates.TouchEnd, _):
                OnItemTouchCancel(container);
                break;
        }
    }

    private void Handle(UIButton button)
    {
        switch (button.ButtonComponentState)
        {
            case ButtonComponentState.ButtonDown: OnButtonDown(button); break;
            case ButtonComponentState.ButtonUp or ButtonComponentState.ButtonCancel: OnButtonUp(button); break;
            case ButtonComponentState.ButtonFire: OnButtonFire(button); break;
        }
    }

    protected virtual void OnButtonDown(UIButton button) => _pressedButton = button;
    protected virtual void OnButtonUp(UIButton button) => _pressedButton = null;

    /// <summary>Called when a touch scrolls the list.</summary>
    /// <remarks>If a button in the list is still pressed, cancels the press.</remarks>
    protected virtual void OnScrollTouchMove(ScrollTouchController touch)
    {
        var pressed = _pressedButton;
        _pressedButton = null;
        if (pressed != null) pressed.CancelButton();
    }

    protected virtual void OnItemTouchBegin(ItemContainer container) { }
    protected virtual void OnItemTouchTap(ItemContainer container) { }
    protected virtual void OnItemTouchDrop(ItemContainer container) { }
    protected virtual void OnItemTouchDrag(ItemContainer container) { }
    protected virtual void OnItemTouchCancel(ItemContainer container) { }
    protected virtual void OnButtonFire(UIButton button) { }
    protected virtual void OnScrollTouchBegin(ScrollTouchController touch) { }
    protected virtual void OnScrollTouchEnd(ScrollTouchController touch) { }
    protected virtual void OnScrollTouchCancel(ScrollTouchController touch) { }
    protected virtual void OnScrollSelectItem(ScrollDataItem? item) { }
    protected virtual void OnItemSnap(ScrollDataItem? item) { }
    protected virtual void OnScrollStarted(ScrollDataItem? item) { }
    protected virtual void OnScrollFinished() { }
}
