namespace Kestry.UI;

/// <summary>Shows that the button is pressed, for as long as it is.</summary>
public abstract class PressedEffect : KUIButtonEffect
{
    protected abstract void Show(bool isPressed);

    /// <summary>Hidden under the finger, it hears of no release.</summary>
    protected override void OnDisabled()
    {
        base.OnDisabled();
        Show(false);
    }

    protected override void OnButtonPressed(IKUIButton button) => Show(true);
    protected override void OnButtonReleased(IKUIButton button) => Show(false);
    protected override void OnButtonDeselected(IKUIButton button) => Show(false);
}
