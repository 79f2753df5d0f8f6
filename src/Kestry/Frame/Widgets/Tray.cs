using Kestry.Patterns.Observer;
using Kestry.TouchInput;
using Kestry.UI.Components;

namespace Kestry.UI;

/// <summary>
/// Holds buttons to choose from, of the screen and of the world. Who pulls one out has chosen it, as with a tap. It does not scroll: what does has to
/// tell a pull from its own way, as the trays of things do.
/// </summary>
public sealed class Tray : Component, IInitializePotentialDragHandler, IBeginDragHandler, IDragHandler, IObserver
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

    // ---- On a screen the tray takes over each finger that moves ----

    /// <summary>However short the way is: one that only slips off a button has meant it, too.</summary>
    public void OnInitializePotentialDrag(PointerEvent e) => e.UseDragThreshold = false;

    public void OnBeginDrag(PointerEvent e)
    {
        Engine.Events.Send(e.PressObject, EventKind.Submit, e);
        Engine.Events.Send(e.PressObject, EventKind.PointerExit, e);          // or it would take the end of the press for a tap
    }

    public void OnDrag(PointerEvent e) { }

    /// <summary>In the world a button tells that the finger has slid off it.</summary>
    public void OnNotify(ISubject subject, object? args)
    {
        if (args is not ButtonComponentState.ButtonUp || subject is not UIButton button) return;
        button.CancelButton();
        button.OnButtonFire();
    }
}
