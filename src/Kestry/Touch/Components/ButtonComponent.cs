namespace Kestry.TouchInput;

public enum ButtonComponentState { ButtonIdle, ButtonDown, ButtonUp, ButtonCancel, ButtonFire }

/// <summary>Makes a press out of a finger: it may slide off and back, and counts where it is lifted.</summary>
public sealed class ButtonComponent(IButton owner) : BaseTouchComponent(owner, swallowsTouches: true, "A button must be a component.")
{
    /// <summary>Kept here for the owner, who alone sets it.</summary>
    public ButtonComponentState CurrentButtonState { get; set; }
    /// <summary>So many pixels away from where it began a finger presses no more. 0 lets it go anywhere.</summary>
    public float CancelThreshold { get; set; }
    public IButton ButtonObj { get; } = owner;
    public Vector2 FingerBeginPosition { get; private set; }

    public override bool FingerBegin(TouchEvent touch)
    {
        FingerBeginPosition = touch.Position;
        return ButtonObj.OnButtonDown();
    }

    public override void FingerMove(TouchEvent touch)
    {
        if (CancelThreshold > 0 && Vector2.Distance(FingerBeginPosition, touch.Position) >= CancelThreshold) TouchHandler.CancelAllTouches();
        foreach (int finger in TouchHandler.ClaimedTouches.Keys)
            if (IsOver(finger))
            {
                ButtonObj.OnButtonDown();
                return;
            }
        ButtonObj.OnButtonUp();
    }

    public override void FingerEnd(TouchEvent touch)
    {
        foreach (int finger in TouchHandler.ClaimedTouches.Keys)
            if (IsOver(finger)) return;                      // another one still holds it
        if (IsOver(touch.FingerId)) ButtonObj.OnButtonFire();
        else ButtonObj.OnButtonCancel();
    }

    public override void FingerCancel(TouchEvent touch) => ButtonObj.OnButtonCancel();

    private bool IsOver(int finger)
    {
        if (!TouchManager.Instance.TryGetHits(finger, out var hits)) return false;
        foreach (var hit in hits)
            if (hit.ColliderTransform is { } there && there != null && there.Object == Owner) return true;
        return false;
    }
}
