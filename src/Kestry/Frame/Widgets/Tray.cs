using Kestry.Patterns.Observer;
using Kestry.TouchInput;
using Kestry.UI.Components;

namespace Kestry.UI;

/// <summary>
/// Holds buttons to choose from, of the screen and of the world. Who pulls one out has chosen it, as with a tap. It does not scroll: what does has to
/// tell a pull from its own way, as the trays of things do.
/// </summary>
public sealed class Tray : Component, IBeginDragHandler, IDragHandler, IObserver
{
    private UIButton[] _inWorld = [];

    protected override void OnEnabled()
    {
        _inWorld = Object.AllInChildren<UIButton>(inactive: true);
        foreach (var button in _inWorld) button.RegisterObserver(this);
    }

    protected override void OnDisabled()
    {
        foreach (var button in _inWorld) button.UnregisterObserver(this);
    }

    /// <summary>On a screen the tray takes the finger over, so that the button under it hears of no tap any more.</summary>
    public void OnBeginDrag(PointerEvent e) => Engine.Events.Send(e.PressObject, EventKind.Submit, e);
    public void OnDrag(PointerEvent e) { }

    /// <summary>In the world a button tells that the finger has slid off it.</summary>
    public void OnNotify(ISubject subject, object? args)
    {
        if (args is not ButtonComponentState.ButtonUp || subject is not UIButton button) return;
        button.CancelButton();
        button.OnButtonFire();
    }
}
