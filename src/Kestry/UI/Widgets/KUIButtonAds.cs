namespace Kestry.UI;

/// <summary>A button over something that takes fingers for itself: a finger that did not come down on it, but is left over from there, does not press it.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public class KUIButtonAds : KUIButton
{
    private bool _wasButtonPressed;

    private static bool IsPressBeginning => Input.MousePressed(0) || Input.TouchCount > 0 && Input.GetTouch(0).Phase == TouchPhase.Began;

    public override void OnPointerDown(PointerEvent e)
    {
        _wasButtonPressed = IsPressBeginning;
        if (_wasButtonPressed) base.OnPointerDown(e);
    }

    public override void OnPointerUp(PointerEvent e)
    {
        if (_wasButtonPressed) base.OnPointerUp(e);
    }

    public override void OnPointerClick(PointerEvent e)
    {
        if (_wasButtonPressed) base.OnPointerClick(e);
    }

    public override void OnPointerEnter(PointerEvent e)
    {
        if (_wasButtonPressed || IsPressBeginning) base.OnPointerEnter(e);
    }

    public override void OnPointerExit(PointerEvent e)
    {
        if (_wasButtonPressed) base.OnPointerExit(e);
    }
}
