using Kestry.UI;

namespace Kestry.Vellox.UI;

/// <summary>A button that shrinks a little while it is pressed.</summary>
public sealed class ScaledKUIButton : KUIButton
{
    [Authored] private float _normalScale = 1;
    [Authored] private float _pressedScale = 0.85f;

    /// <summary>
    /// Restores the scale, since a button that is hidden while it is pressed receives no release event.
    /// </summary>
    protected override void OnDisabled()
    {
        base.OnDisabled();
        Scale(false);
    }

    public override void OnPointerDown(PointerEvent e)
    {
        base.OnPointerDown(e);
        Scale(true);
    }

    public override void OnPointerUp(PointerEvent e)
    {
        base.OnPointerUp(e);
        Scale(false);
    }

    public override void OnPointerClick(PointerEvent e)
    {
        base.OnPointerClick(e);
        Scale(false);
    }

    public override void OnSubmit(EventData e)
    {
        base.OnSubmit(e);
        Scale(false);
    }

    /// <summary>The Z scale is always 1. With a scale of 0, the button would receive no touches.</summary>
    private void Scale(bool isPressed)
    {
        var normal = new Vector3(_normalScale, _normalScale, 1);
        var pressed = new Vector3(_pressedScale, _pressedScale, 1);
        new PressedScale(Transform, normal, pressed).Show(isPressed);
    }
}
