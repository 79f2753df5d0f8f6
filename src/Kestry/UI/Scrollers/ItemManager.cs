using Kestry.Patterns.Observer;
using Kestry.TouchInput;
using Kestry.UI.Components;

namespace Kestry.UI.Scrollers;

/// <summary>Observes a list and says what happens to it in plain words. Those who use a list derive from it.</summary>
public class ItemManager : SubjectObserver
{
    [Authored] public ScrollData? ScrollData;

    private UIButton? _heldButton;
    private ItemContainerTouchSubStates _lastItemSubState;

    public override void OnNotify(ISubject subject, object? args)
    {
        if (subject is not BaseItemController controller) return;
        switch (args)
        {
            case ScrollTouchController touch: Hear(touch); break;
            case ItemContainer container: Hear(container); break;
            case UIButton button: Hear(button); break;
            case ScrollItemNotifyState.ItemSelected: OnScrollSelectItem(controller.GetSelectedComponent()); break;
            case ScrollItemNotifyState.ItemSnapped: OnItemSnap(controller.GetSelectedComponent()); break;
            case ScrollItemNotifyState.ScrollStarted: OnScrollStarted(controller.GetSelectedComponent()); break;
            case ScrollItemNotifyState.ScrollFinished: OnScrollFinished(); break;
        }
    }

    private void Hear(ScrollTouchController touch)
    {
        switch (touch.TouchState, touch.TouchSubState)
        {
            case (ScrollTouchStates.TouchStart, _):
                _lastItemSubState = ItemContainerTouchSubStates.TouchFail;
                OnScrollTouchBegin(touch);
                break;
            case (ScrollTouchStates.TouchMove, ScrollTouchSubStates.TouchScroll): OnScrollTouchMove(touch); break;
            case (ScrollTouchStates.TouchEnd, ScrollTouchSubStates.TouchScroll): OnScrollTouchEnd(touch); break;
            case (ScrollTouchStates.TouchEnd, _) when _lastItemSubState == ItemContainerTouchSubStates.TouchFail: OnScrollTouchCancel(touch); break;
        }
    }

    private void Hear(ItemContainer container)
    {
        _lastItemSubState = container.TouchSubState;
        switch (container.TouchState, container.TouchSubState)
        {
            case (ItemContainerTouchStates.TouchStart, _): OnItemTouchBegin(container); break;
            case (ItemContainerTouchStates.TouchMove, ItemContainerTouchSubStates.TouchDrag): OnItemTouchDrag(container); break;
            case (ItemContainerTouchStates.TouchEnd, ItemContainerTouchSubStates.TouchTap): OnItemTouchTap(container); break;
            case (ItemContainerTouchStates.TouchEnd, ItemContainerTouchSubStates.TouchDrag): OnItemTouchDrop(container); break;
            case (ItemContainerTouchStates.TouchEnd, _): OnItemTouchCancel(container); break;
        }
    }

    private void Hear(UIButton button)
    {
        switch (button.ButtonComponentState)
        {
            case ButtonComponentState.ButtonDown: OnButtonDown(button); break;
            case ButtonComponentState.ButtonUp or ButtonComponentState.ButtonCancel: OnButtonUp(button); break;
            case ButtonComponentState.ButtonFire: OnButtonFire(button); break;
        }
    }

    protected virtual void OnButtonDown(UIButton button) => _heldButton = button;
    protected virtual void OnButtonUp(UIButton button) => _heldButton = null;

    /// <summary>A list that moves takes the finger away from a button within it.</summary>
    protected virtual void OnScrollTouchMove(ScrollTouchController touch)
    {
        var held = _heldButton;
        _heldButton = null;
        if (held != null) held.CancelButton();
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
