namespace Kestry.TouchInput;

public enum ButtonComponentState { ButtonIdle, ButtonDown, ButtonUp, ButtonCancel, ButtonFire }

/// <summary>Turns touches into button presses.</summary>
/// <remarks>A touch may slide off the button and back: the button fires if the touch ends on it.</remarks>
public sealed class ButtonComponent(IButton owner)
    : BaseTouchComponent(owner, swallowsTouches: true, "The owner of a ButtonComponent must be a component.")
{
    /// <summary>The owner can store its state here. This component does not use it.</summary>
    public ButtonComponentState CurrentButtonState { get; set; }
    /// <summary>
    /// Cancels the press when the touch has moved this many pixels away from its start. 0 disables this.
    /// </summary>
    public float CancelThreshold { get; set; }
    public IButton ButtonObj { get; } = owner;
    /// <summary>Position where the latest touch on the button began.</summary>
    public Vector2 FingerBeginPosition { get; private set; }

    public override bool FingerBegin(TouchEvent touch)
    {
        FingerBeginPosition = touch.Position;
        return ButtonObj.OnButtonDown();
    }

    public override void FingerMove(TouchEvent touch)
    {
        // Don't use FingerBeginPosition here: another touch may have begun since.
        if (CancelThreshold > 0 && TouchHandler.ClaimedTouches.TryGetValue(touch.FingerId, out var start)
            && Vector2.Distance(start.Position, touch.Position) >= CancelThreshold) TouchHandler.CancelAllTouches();
        foreach (int touchId in TouchHandler.ClaimedTouches.Keys)
            if (IsOver(touchId))
            {
                ButtonObj.OnButtonDown();
                return;
            }
        ButtonObj.OnButtonUp();
    }

    public override void FingerEnd(TouchEvent touch)
    {
        foreach (int touchId in TouchHandler.ClaimedTouches.Keys)
            if (IsOver(touchId)) return;                     // the button is still pressed by another touch
        if (IsOver(touch.FingerId)) ButtonObj.OnButtonFire();
        else ButtonObj.OnButtonCancel();
    }

    public override void FingerCancel(TouchEvent touch) => ButtonObj.OnButtonCancel();

    private bool IsOver(int touchId)
    {
        if (!TouchManager.Instance.TryGetHits(touchId, out var hits)) return false;
        foreach (var hit in hits)
            if (hit.ColliderTransform.OrNull() is { } target && target.Object == Owner) return true;
        return false;
    }
}
