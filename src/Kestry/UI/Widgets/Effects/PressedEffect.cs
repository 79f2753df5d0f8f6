namespace Kestry.UI;

/// <summary>Base class for effects that are visible for as long as the button is pressed.</summary>
public abstract class PressedEffect : KUIButtonEffect
{
    protected abstract void Show(bool isPressed);

    /// <summary>
    /// Ends the effect, because a button that is hidden while it is pressed raises no further events.
    /// </summary>
    protected override void OnDisabled()
    {
        base.OnDisabled();
        Show(false);
    }

    protected override void OnButtonPressed(IKUIButton button) => Show(true);
    protected override void OnButtonReleased(IKUIButton button) => Show(false);
    protected override void OnButtonDeselected(IKUIButton button) => Show(false);
}
