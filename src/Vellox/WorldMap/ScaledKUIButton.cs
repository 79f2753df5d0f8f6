using Kestry.UI;

namespace Kestry.Vellox.UI;

/// <summary>Gives way a little under the finger.</summary>
public sealed class ScaledKUIButton : KUIButton
{
    [Authored] private float _normalScale = 1;
    [Authored] private float _pressedScale = 0.85f;

    /// <summary>Hidden under the finger, it hears of no release.</summary>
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

    private void Scale(bool isPressed) =>
        new PressedScale(Transform, new(_normalScale, _normalScale, 1), new(_pressedScale, _pressedScale, 1)).Show(isPressed);            // flattened, no finger would find it
}
